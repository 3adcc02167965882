/*
 * Splits the input tokens counted by the provider among the system prompt, the user, the assistant
 * and the tools. Text lengths give a rough estimate for each; the estimates are scaled down if
 * they exceed the count, and what they don't explain becomes "other".
 */
import type { Message, Part, ToolPart } from "../../../platform/agent-server/client";

const CHARACTERS_PER_TOKEN = 4;
/** An argument of a call, with its name and punctuation. */
const ARGUMENT_CHARACTERS = 16;

type Source = "system" | "user" | "assistant" | "tool";

export interface BreakdownSegment {
  readonly key: Source | "other";
  readonly tokens: number;
  /** Of the input, in per cent. */
  readonly share: number;
}

/**
 * Arguments count by number, not by size: three of them make 48 characters. The output is
 * preferred, then the error, then the raw text; an empty output still counts as output.
 */
function callCharacters({ state }: ToolPart): number {
  const told = "output" in state ? state.output : undefined;
  const said = told ?? ("error" in state ? state.error : "raw" in state ? state.raw : "");
  return Object.keys(state.input).length * ARGUMENT_CHARACTERS + said.length;
}

function askedCharacters(part: Part): number {
  if (part.type === "text") return part.text.length;
  if (part.type === "file") return part.source?.text.value.length ?? 0;
  return part.type === "agent" ? (part.source?.value.length ?? 0) : 0;
}

/** Estimates what fills the input of a model, from the lengths of what is known to be in it. */
export function estimateSessionContextBreakdown(input: {
  messages: readonly Message[];
  parts: Readonly<Record<string, readonly Part[] | undefined>>;
  /** Tokens that the provider counted. */
  input: number;
  systemPrompt: string | undefined;
}): BreakdownSegment[] {
  const total = input.input;
  // Without a count there is nothing to share out, and the division for the shares would fail.
  if (!total) return [];
  const characters: Record<Source, number> = {
    system: input.systemPrompt?.length ?? 0,
    user: 0,
    assistant: 0,
    tool: 0,
  };
  for (const { id, role } of input.messages) {
    for (const part of input.parts[id] ?? []) {
      if (role === "user") characters.user += askedCharacters(part);
      else if (part.type === "tool") characters.tool += callCharacters(part);
      else if ("text" in part) characters.assistant += part.text.length;
    }
  }

  const estimates = Object.entries(characters).map(
    ([key, count]) => [key as Source, Math.ceil(count / CHARACTERS_PER_TOKEN)] as const,
  );
  const estimated = estimates.reduce((sum, [, tokens]) => sum + tokens, 0);
  // Only ever shrinks. With nothing estimated the quotient is Infinity and the scale stays 1.
  const scale = Math.min(1, total / estimated);
  // Rounding down keeps the sum within the total, so "other" can't be negative. Estimates of 300,
  // 200 and 12 against 400 scale by 0.78125 to 234, 156 and 9, leaving 1.
  const known = estimates.map(([key, tokens]) => ({ key, tokens: Math.floor(tokens * scale) }));
  const other = total - known.reduce((sum, { tokens }) => sum + tokens, 0);
  return [...known, { key: "other" as const, tokens: other }]
    .filter(({ tokens }) => tokens > 0)
    .map((segment) => ({ ...segment, share: (segment.tokens / total) * 100 }));
}
