import type { AssistantMessage, Part } from "../client/records";
import type { Conversations } from "../host";

/** Closes the answers that a stopped program left open, as if the user had stopped them. */
export function closeOpenAnswers(conversations: Conversations, sessionID: string): void {
  for (const { info, parts } of conversations.messages(sessionID)) {
    if (info.role !== "assistant" || info.time.completed) continue;
    for (const part of parts) {
      const closed = closedPart(part);
      if (closed) conversations.savePart(closed);
    }
    const completed: AssistantMessage = {
      ...info,
      time: { ...info.time, completed: Date.now() },
      error: { name: "MessageAbortedError", data: { message: "Arrêté." } },
    };
    conversations.saveMessage(completed);
  }
}

function closedPart(part: Part): Part | undefined {
  const end = Date.now();
  if (part.type === "tool") {
    const { state } = part;
    if (state.status !== "pending" && state.status !== "running") return undefined;
    const start = state.status === "running" ? state.time.start : end;
    const metadata = state.status === "running" ? state.metadata : undefined;
    const error = "Interrompu par l’arrêt de l’application. Vérifiez avant de recommencer.";
    return {
      ...part,
      state: {
        status: "error",
        input: state.input,
        error,
        ...(metadata && { metadata }),
        time: { start, end },
      },
    };
  }
  if ((part.type === "text" || part.type === "reasoning") && part.time && !part.time.end) {
    return { ...part, time: { ...part.time, end } };
  }
  return undefined;
}
