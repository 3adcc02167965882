import type { Token } from "marked";
import { createSimpleContext } from "../../kit/context";
import { clean } from "./clean";
import { createParser } from "./parser";

export interface MarkdownReader {
  /** Cuts a text into the blocks that can be parsed one by one. */
  readonly blocks: (markdown: string) => Token[];
  /**
   * Elements that are safe to show, whoever wrote the text. Code and formulas stand in them as plain
   * text, for `showCode` and `showFormula`.
   */
  readonly parse: (markdown: string) => DocumentFragment;
}

const marked = createSimpleContext<MarkdownReader>({
  name: "Marked",
  gate: false,
  init() {
    const parser = createParser();
    return {
      blocks: (markdown) => new parser.Lexer(parser.defaults).blockTokens(markdown),
      parse: (markdown) => clean(parser.parse(markdown, { async: false })),
    };
  },
});

/** The one reader of markdown that a window has. */
export const MarkedProvider = marked.provider;
export const useMarked = marked.use;
