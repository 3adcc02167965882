import type { Token } from "marked";
import { createSimpleContext } from "../../kit/context";

export interface MarkdownReader {
  /** Cuts a text into the blocks that can be parsed one by one. */
  readonly blocks: (markdown: string) => Token[];
  /**
   * Elements that are safe to show, whoever wrote the text. Code and formulas stand in them as plain
   * text, for `showCode` and `showFormula`.
   */
  readonly parse: (markdown: string) => DocumentFragment;
}

/** A window's one reader of markdown. It is made, and fetched, for the first screen that needs it. */
export const { provider: MarkedProvider, use: useMarkedPlace } = createSimpleContext({
  name: "Marked",
  gate: false,
  init: (): { reader?: MarkdownReader } => ({}),
});
