import type { AssistantMessage, ToolPart } from "../../../platform/agent-server/client";
import { textIn } from "../../message/tools/tool-info";

/** The user typed a command: its output is the answer. */
const isOwnCommand = (part: ToolPart, answer: AssistantMessage) =>
  part.toolCallId === answer.parentID;

/** Another agent works, or has worked, in a session of its own: the call is the way there. */
const leadsToSession = ({ tool, state }: ToolPart) =>
  tool === "task" && "metadata" in state && textIn(state.metadata ?? {}, "sessionId") !== undefined;

/** The user's own words stand in the answer, and what was left open when the agent stopped can't be read elsewhere. */
const isQuestion = ({ tool, state }: ToolPart, { error }: AssistantMessage) =>
  tool === "question" && (state.status === "completed" || error?.name === "MessageAbortedError");

/** Of all tool calls the conversation shows these. */
export const isShownCall = (part: ToolPart, answer: AssistantMessage): boolean =>
  isOwnCommand(part, answer) || leadsToSession(part) || isQuestion(part, answer);
