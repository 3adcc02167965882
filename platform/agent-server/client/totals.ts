/*
 * Counts messages and answers, and sums the cost only where no answer has an unknown price; an
 * empty list costs 0.
 */
import type { Message, Totals } from "./records";

export function totalsOf(messages: readonly Message[]): Totals {
  const answers = messages.filter((message) => message.role === "assistant");
  const isPriced = answers.every(({ hasUnknownPrice }) => !hasUnknownPrice);
  return {
    messages: messages.length,
    answers: answers.length,
    ...(isPriced && { cost: answers.reduce((sum, { cost }) => sum + cost, 0) }),
  };
}
