/** How long typed letters count as one word. */
const WORD_MS = 700;

/** Remembers the letters that one types to find a row. */
export function createTypedWord() {
  let letters = "";
  let last = 0;
  return {
    /** The word as it stands with one more letter. */
    add(letter: string, at: number) {
      letters = at - last > WORD_MS ? letter : letters + letter;
      last = at;
      return letters;
    },
    isGoingOn: (at: number) => letters !== "" && at - last <= WORD_MS,
    forget() {
      letters = "";
    },
  };
}

/** Whether a key writes something, the space bar included. */
export const isLetter = (event: KeyboardEvent) =>
  event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
