import type { AssistantMessage, Part, ToolPart } from "../../../platform/agent-server/client";
import { isPending } from "../../message/grouping/grouping";
import { hasTerminalTaskResult, taskOutputState } from "../../message/tools/task";
import { textIn } from "../../message/tools/tool-info";

type PartsByMessage = Readonly<Record<string, readonly Part[] | undefined>>;

/** The user typed a command: its output is the answer. */
const isOwnCommand = (part: ToolPart, answer: AssistantMessage) =>
  part.toolCallId === answer.parentID;

/** The calls that the conversation shows: the user's own commands, and tasks still at work elsewhere. */
export function isShownCall(
  part: ToolPart,
  answer: AssistantMessage,
  answers: readonly AssistantMessage[],
  parts: PartsByMessage,
): boolean {
  if (isOwnCommand(part, answer)) return true;
  const { state } = part;
  const metadata = "metadata" in state ? state.metadata : undefined;
  if (part.tool !== "task" || metadata?.background !== true) return false;
  const sessionID = textIn(metadata, "sessionId");
  if (!sessionID || hasTerminalTaskResult(answers, parts, sessionID)) return false;
  const output = "output" in state ? state.output : undefined;
  return isPending(part) || taskOutputState(output, sessionID) === "running";
}
