/** The number that is shown: whole, and never below zero. */
export const shownCount = (value: number) =>
  Number.isFinite(value) ? Math.max(Math.round(value), 0) : 0;

/** A digit's strip holds 0 to 9 three times; at rest it stands in the middle copy. */
export const TRACK = Array.from({ length: 30 }, (_, cell) => cell % 10);
export const restingStep = (digit: number) => (((digit % 10) + 10) % 10) + 10;

/** The strip's next place: the way that the number counts, and never past the ends of the strip. */
export function rolledStep(step: number, from: number, to: number, direction: 1 | -1): number {
  const roll = direction * ((direction * (to - from) + 10) % 10);
  const isOnStrip = step + roll >= 0 && step + roll < TRACK.length;
  return (isOnStrip ? step : restingStep(step)) + roll;
}

/** The parts of a label around the place of its count. */
function split(text: string): { before: string; after: string } {
  const match = /\{\{\s*count\s*\}\}/.exec(text);
  if (!match) return { before: "", after: text };
  return { before: text.slice(0, match.index), after: text.slice(match.index + match[0].length) };
}

function commonStart(a: string, b: string): string {
  const others = [...b];
  const characters = [...a];
  const end = characters.findIndex((character, index) => character !== others[index]);
  return characters.slice(0, end === -1 ? undefined : end).join("");
}

/** A label in pieces: of a plural that only adds to the singular, the tail stands alone. */
export function labelParts(count: number, one: string, other: string) {
  const [singular, plural] = [split(one), split(other)];
  const active = Math.round(count) === 1 ? singular : plural;
  const stem = commonStart(singular.after, plural.after);
  const isSuffix =
    singular.before === plural.before && (stem === singular.after || stem === plural.after);
  return isSuffix
    ? { before: active.before, stem, tail: active.after.slice(stem.length) }
    : { before: active.before, stem: active.after, tail: "" };
}
