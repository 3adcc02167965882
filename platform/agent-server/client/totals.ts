import type { Message } from "./records";

/** The size and the price of a conversation, or of a part of it. */
export interface Totals {
  readonly messages: number;
  readonly answers: number;
  /** In US dollars; unknown where a model has no known price. */
  readonly cost?: number;
}

export function totalsOf(messages: readonly Message[]): Totals {
  const answers = messages.filter((message) => message.role === "assistant");
  const isPriced = answers.every(({ hasUnknownPrice }) => !hasUnknownPrice);
  return {
    messages: messages.length,
    answers: answers.length,
    ...(isPriced && { cost: answers.reduce((sum, { cost }) => sum + cost, 0) }),
  };
}
