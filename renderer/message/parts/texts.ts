import type {
  AssistantMessage,
  Message,
  ModelRef,
  Part,
  UserMessage,
} from "../../../platform/agent-server/client";
import type { DirectoryReader } from "../../sync/stores/directory-store";
import { isAnswerText } from "../grouping/grouping";

type TextBearer = Extract<Part, { type: "text" | "reasoning" }>;

/** What a part says so far: text on its way stands beside the part until that is complete. */
export const readPartText = (
  accumulated: Readonly<Record<string, string | undefined>>,
  part: TextBearer,
) => (accumulated[part.id] ?? part.text).trim();

/** The part under which a message's copy bar stands. */
export const lastTextPartID = (parts: readonly Part[] = []) => parts.findLast(isAnswerText)?.id;

/** A finished text may stand before a question: its last words are needed for the answer. */
export const isStreaming = (message: Message, part: TextBearer) =>
  message.role === "assistant" &&
  message.time.completed === undefined &&
  part.time?.end === undefined;

/** As the provider calls it; one that it no longer lists keeps its id. */
export const modelName = (store: DirectoryReader, { providerID, modelID }: ModelRef) =>
  store.provider.all.get(providerID)?.models[modelID]?.name ?? modelID;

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

/** How long an answer took, in whole seconds. */
export function answerSeconds(message: Message, turnDurationMs: number | undefined) {
  if (message.role !== "assistant") return undefined;
  const { created, completed } = message.time;
  const duration = turnDurationMs ?? (completed === undefined ? -1 : completed - created);
  return duration < 0 ? undefined : Math.round(duration / 1_000);
}
