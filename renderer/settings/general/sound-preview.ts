import { playSoundById } from "../../state/notifications/sounds";

/** Whoever runs over the list hears only the sound on which they rest. */
const REST_MS = 100;

let end: (() => void) | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let run = 0;

/** Ends the sound that is playing, or about to. */
export function stopDemoSound(): void {
  run++;
  clearTimeout(timer);
  end?.();
  end = undefined;
}

export function playDemoSound(id: string | undefined): void {
  stopDemoSound();
  if (!id) return;
  const own = run;
  timer = setTimeout(async () => {
    const stop = await playSoundById(id);
    if (own === run) end = stop;
    else stop?.();
  }, REST_MS);
}
