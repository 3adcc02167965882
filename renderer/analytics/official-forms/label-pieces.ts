import { cleanLabel, footnoteMark, footnoteOf } from "./labels";

interface LabelPiece {
  readonly text: string;
  /** The footnote that it refers to. */
  readonly footnote?: string | undefined;
}

const marks = new RegExp(`\\s*(${footnoteMark.source})`, "g");

/** A label with its references to footnotes; those that aren't on show are left out. */
export function labelPieces(label: string, hidden: ReadonlySet<string>): LabelPiece[] {
  return cleanLabel(label)
    .replace(marks, (text, mark) => (hidden.has(footnoteOf(mark)) ? "" : text))
    .split(new RegExp(`(${footnoteMark.source})`))
    .map((text, index) => (index % 2 === 0 ? { text } : { text, footnote: footnoteOf(text) }))
    .filter(({ text }) => text !== "");
}
