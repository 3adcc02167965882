/*
 * Joins parser and cleaner into one reader, made at first use and kept in the context's place for
 * later callers; parsed HTML leaves it only through `clean`.
 */
import { clean } from "./clean";
import { type MarkdownReader, useMarkedPlace } from "./context";
import { createParser } from "./parser";

function createReader(): MarkdownReader {
  const parser = createParser();
  return {
    // The parser's own defaults carry its extensions, so a display formula is cut out as one block
    // here too.
    blocks: (markdown) => new parser.Lexer(parser.defaults).blockTokens(markdown),
    parse: (markdown) => clean(parser.parse(markdown, { async: false })),
  };
}

export function useMarked(): MarkdownReader {
  const place = useMarkedPlace();
  place.reader ??= createReader();
  return place.reader;
}
