/** A last word of this length stays whole: "F-10482.pdf". */
const LONGEST_WORD = 12;
const LAST_LETTERS = 9;

/** What of a file's name may give way, and its end, which tells names apart. */
export function splitName(name: string): [start: string, end: string] {
  const word = name.length - (name.lastIndexOf(" ") + 1);
  const kept = word <= LONGEST_WORD ? word : LAST_LETTERS;
  return [name.slice(0, -kept), name.slice(-kept)];
}
