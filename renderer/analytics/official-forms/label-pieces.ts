import { cleanLabel } from "./labels";

export interface LabelPiece {
  readonly text: string;
  /** The footnote that it refers to. */
  readonly footnote?: number | undefined;
}

/** A label with its references to footnotes; those that aren't on show are left out. */
export function labelPieces(label: string, hidden: ReadonlySet<number>): LabelPiece[] {
  return cleanLabel(label)
    .split(/(\s*\(\d+\))/)
    .map((text, index) =>
      index % 2 === 0 ? { text } : { text, footnote: Number(text.replace(/\D/g, "")) },
    )
    .filter(({ text, footnote }) => text !== "" && !(footnote && hidden.has(footnote)));
}
