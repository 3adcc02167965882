import { Marked, type MarkedExtension } from "marked";
import { frenchSigns } from "../../foundation/french-signs";
import { formulas } from "./formulas";
import { encodeLocalPathSpaces } from "./local-links";

/** Short rows are filled up to the width of the head: a few kilobytes could become a page of gigabytes. */
function isFlood(source: string): boolean {
  const columns = source.slice(0, source.indexOf("\n")).split("|").length;
  if (columns < 3) return false;
  const end = source.indexOf("\n\n");
  const table = end < 0 ? source : source.slice(0, end);
  return columns * table.split("\n").length > Math.max(table.length, 400);
}

const tables: MarkedExtension = {
  tokenizer: {
    // `false` hands the text on to the parser's own rule; nothing at all says that it is no table.
    table: (source) => (isFlood(source) ? undefined : false),
  },
};

const typography: MarkedExtension = {
  walkTokens(token) {
    if (token.type === "text" && !token.tokens) token.text = frenchSigns(token.text);
  },
};

type MarkdownParser = Marked;

export const createParser = (): MarkdownParser =>
  new Marked(formulas, tables, typography, { hooks: { preprocess: encodeLocalPathSpaces } });
