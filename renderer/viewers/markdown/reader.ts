import type { Token } from "marked";
import { clean } from "./clean";
import { useMarkedPlace } from "./context";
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

function createReader(): MarkdownReader {
  const parser = createParser();
  return {
    blocks: (markdown) => new parser.Lexer(parser.defaults).blockTokens(markdown),
    parse: (markdown) => clean(parser.parse(markdown, { async: false })),
  };
}

export function useMarked(): MarkdownReader {
  const place = useMarkedPlace();
  place.reader ??= createReader();
  return place.reader;
}
