/** A text as it was drawn, with the sources of its blocks. */
interface KeptDrawing {
  readonly sources: readonly string[];
  readonly places: readonly Element[];
}

const MAX_CHARACTERS = 300_000;

/** The latest last. */
const kept = new Map<string, KeptDrawing>();
let characters = 0;

function drop(text: string) {
  if (kept.delete(text)) characters -= text.length;
}

/** Keeps what leaves the page: a conversation that is scrolled through brings it back soon. */
export function keepDrawing(text: string, drawing: KeptDrawing) {
  drop(text);
  kept.set(text, drawing);
  characters += text.length;
  for (const oldest of kept.keys()) {
    if (characters <= MAX_CHARACTERS) return;
    drop(oldest);
  }
}

export function takeDrawing(text: string): KeptDrawing | undefined {
  const drawing = kept.get(text);
  drop(text);
  return drawing;
}

/** Nobody scrolls back in a conversation that was left. */
export function forgetDrawings() {
  kept.clear();
  characters = 0;
}
