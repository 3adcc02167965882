/** Lets the page go on for a while; without a time, for one turn of its other work. */
export const pause = (ms = 0) => new Promise<void>((done) => setTimeout(done, ms));

const READING_MS = 700;

/**
 * Gives what was just told its time: whoever clicks on, or holds Enter, means what he saw before. Ends once
 * he has stopped.
 */
export async function untilRead(): Promise<void> {
  let left = READING_MS;
  const onPress = (event: Event) => {
    if (!(event instanceof KeyboardEvent) || event.key === "Enter") left = READING_MS;
  };
  for (const type of ["pointerdown", "keydown"]) window.addEventListener(type, onPress, true);
  for (; left > 0; left -= 50) await pause(50);
  for (const type of ["pointerdown", "keydown"]) window.removeEventListener(type, onPress, true);
}
