import type { Token, Tokens } from "marked";
import { complete, completeCode } from "./complete";

/** Longer addresses are no addresses, and every block that names them would carry them. */
const MAX_DEFINITION = 2_000;

const isDefinition = (token: Token): token is Tokens.Def => token.type === "def";
const isShown = (token: Token) => token.type !== "space" && token.type !== "def";

/** Gives a block the addresses that it names and that stand elsewhere in the text. */
function withDefinitions(source: string, definitions: readonly Tokens.Def[]): string {
  if (definitions.length === 0 || !source.includes("[")) return source;
  const labels = source.replace(/\s+/g, " ").toLowerCase();
  const named = definitions.filter(({ tag }) => labels.includes(`[${tag}]`));
  return [source, ...named.map(({ raw }) => raw)].join("\n\n");
}

/**
 * The sources of the blocks that a text consists of. Each can be parsed by itself, so a text that
 * grows costs no more than its last block. `live` text may break off anywhere.
 */
export function stream(
  text: string,
  live: boolean,
  blocksOf: (markdown: string) => readonly Token[],
): string[] {
  const tokens = blocksOf(text.replace(/\r\n?/g, "\n"));
  const definitions = tokens.filter(isDefinition).filter(({ raw }) => raw.length <= MAX_DEFINITION);
  const open = live ? tokens.at(-1) : undefined;
  return tokens.filter(isShown).map((token) => {
    if (token.type === "code") return token === open ? completeCode(token.raw) : token.raw;
    return withDefinitions(token === open ? complete(token.raw) : token.raw, definitions);
  });
}
