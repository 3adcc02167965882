/** Lets the page go on for a while; without a time, for one turn of its other work. */
export const pause = (ms = 0) => new Promise<void>((done) => setTimeout(done, ms));

const READING_MS = 700;

/** Ends once none of these has come for a while; of keys only Enter acts. */
async function untilNone(types: readonly (keyof WindowEventMap)[]): Promise<void> {
  let left = READING_MS;
  const onEvent = (event: Event) => {
    if (!(event instanceof KeyboardEvent) || event.key === "Enter") left = READING_MS;
  };
  for (const type of types) window.addEventListener(type, onEvent, true);
  for (; left > 0; left -= 50) await pause(50);
  for (const type of types) window.removeEventListener(type, onEvent, true);
}

/**
 * Gives what was just told its time: whoever clicks on, or holds Enter, means what he saw before. Ends once
 * he has stopped.
 */
export const untilRead = () => untilNone(["pointerdown", "keydown"]);

/** Nothing may move under a pointer that is on its way to it. */
export const untilStill = () => untilNone(["pointerdown", "keydown", "pointermove"]);
