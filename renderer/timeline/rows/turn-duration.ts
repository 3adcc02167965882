import type { AssistantMessage, UserMessage } from "../../../platform/agent-server/client";

/** From the question to the end of the last answer. */
export function turnDurationMs(
  question: UserMessage | undefined,
  answers: readonly AssistantMessage[],
): number | undefined {
  const ends = answers.flatMap(({ time }) => time.completed ?? []);
  if (!question || ends.length === 0) return undefined;
  const duration = Math.max(...ends) - question.time.created;
  return duration < 0 ? undefined : duration;
}
