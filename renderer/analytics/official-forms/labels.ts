import { plainText } from "../../kit/plain-text";

/** Asterisks refer to notes on the paper form that aren't here; what stands in brackets stays. */
export const cleanLabel = (label: string) =>
  label
    .replace(/\([^()]*\)| *\*+ */g, (found) => (found.startsWith("(") ? found : " "))
    .replace(/ {2,}/g, " ")
    .trim();

const smallWords = new Set("a au aux avec d de des du en et l la le les par pour sur".split(" "));

function singular(word: string): string {
  if (word === "totaux") return "total";
  return word.length > 4 && word.endsWith("s") ? word.slice(0, -1) : word;
}

/** What a label says, whichever way it is written. */
export const labelWords = (label: string) =>
  plainText(cleanLabel(label))
    .split(/[^a-z0-9]+/)
    .map(singular)
    .filter((word) => word !== "" && !smallWords.has(word));

export function sameLabel(one: string, other: string): boolean {
  const words = labelWords(one).join(" ");
  return words !== "" && words === labelWords(other).join(" ");
}

export const isTotal = (label: string) => labelWords(label).includes("total");

/** "(1)" or "(6 bis)", which leads to a footnote. */
export const footnoteMark = /\(\d+(?: ?(?:bis|ter))?\)/;

export const footnoteOf = (mark: string) => mark.replace(/[ ()]/g, "");

/** The number that a footnote begins with. */
export function ownFootnote(label: string): string | undefined {
  const mark = footnoteMark.exec(label.trimStart());
  return mark?.index === 0 ? footnoteOf(mark[0]) : undefined;
}
