import type { Token, Tokens } from "marked";
import { complete, completeCode } from "./complete";

/** One piece of a text that is drawn by itself. */
export interface Block {
  /** Markdown with all that it needs from elsewhere in the text. */
  readonly source: string;
  /** Set when the block is nothing but code, which needs no parsing. */
  readonly code?: { readonly language: string; readonly text: string };
}

/** Longer addresses are no addresses, and every block that names them would carry them. */
const MAX_DEFINITION = 2_000;

const isDefinition = (token: Token): token is Tokens.Def => token.type === "def";
const isCode = (token: Token): token is Tokens.Code => token.type === "code";
const isShown = (token: Token) => token.type !== "space" && token.type !== "def";

/** Gives a block the addresses that it names and that stand elsewhere in the text. */
function withDefinitions(source: string, definitions: readonly Tokens.Def[]): string {
  if (definitions.length === 0 || !source.includes("[")) return source;
  const labels = source.replace(/\s+/g, " ").toLowerCase();
  const named = definitions.filter(({ tag }) => labels.includes(`[${tag}]`));
  return [source, ...named.map(({ raw }) => raw)].join("\n\n");
}

function codeBlock({ raw, text, lang = "" }: Tokens.Code, isOpen: boolean): Block {
  const language = lang.trim().split(/\s/, 1)[0] ?? "";
  return { source: raw, code: { language, text: isOpen ? completeCode(text) : text } };
}

/**
 * The blocks of a text, from its tokens. Each can be drawn by itself, so a text that grows costs no
 * more than its last block. `live` text may break off anywhere.
 */
export function stream(tokens: readonly Token[], live: boolean): Block[] {
  const definitions = tokens.filter(isDefinition).filter(({ raw }) => raw.length <= MAX_DEFINITION);
  const open = live ? tokens.at(-1) : undefined;
  return tokens.filter(isShown).map((token) => {
    const isOpen = token === open;
    if (isCode(token)) return codeBlock(token, isOpen);
    return { source: withDefinitions(isOpen ? complete(token.raw) : token.raw, definitions) };
  });
}
