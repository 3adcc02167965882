import type { Token } from "marked";

type Lexer = (markdown: string) => Token[];

/** What comes later may still join or part the last blocks of a text, so that many are read again. */
const OPEN_BLOCKS = 2;

/** Up to where blocks stand for good: a blank line with enough of them behind it. */
function settled(tokens: Token[]): Token[] {
  let open = 0;
  const end = tokens.findLastIndex(({ type }) => {
    if (type !== "space") open++;
    return type === "space" && open >= OPEN_BLOCKS;
  });
  return tokens.slice(0, end + 1);
}

const lengthOf = (tokens: readonly Token[]) =>
  tokens.reduce((length, { raw }) => length + raw.length, 0);

/** A lexer for a text that grows: it goes on where it was, instead of reading everything again. */
export function createGrowingLexer(lex: Lexer): Lexer {
  let text = "";
  let known: Token[] = [];
  return (next) => {
    const before = next.startsWith(text) ? known : [];
    const tokens = [...before, ...lex(next.slice(lengthOf(before)))];
    text = next;
    // Some blocks lose signs of their source: such a text is always read from its beginning.
    known = lengthOf(tokens) === next.length ? settled(tokens) : [];
    return tokens;
  };
}
