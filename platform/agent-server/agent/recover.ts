/*
 * Brings assistant messages that never got a completion time to an orderly end. The entry is
 * copied with a completion time and an abort error, its open parts are closed, and what changed is
 * saved. Whatever needs no change is returned as the same object, and the saving relies on that
 * identity to tell what to write.
 */
import type { AssistantMessage, Part } from "../client/records";
import type { Conversations } from "../host";
import type { Entry } from "./conversation";

/** Closes the answers that a stopped program left open, as if the user had stopped them. */
export function closeOpenAnswers(conversations: Conversations, sessionID: string): void {
  const reason = "Interrompu par l’arrêt de l’application. Vérifiez avant de recommencer.";
  for (const entry of conversations.messages(sessionID)) {
    const { info, parts } = ended(entry, reason);
    if (info === entry.info) continue;
    for (const [index, part] of parts.entries()) {
      if (part !== entry.parts[index]) conversations.savePart(part);
    }
    // Saved after its parts, because the completion time marks the entry as done: if the program
    // stops in between, the next run finds it still open and closes the rest.
    conversations.saveMessage(info);
  }
}

/** The entry as it stands, with nothing in it that goes on; `reason` is told of open calls. */
export function ended(entry: Entry, reason: string): Entry {
  const { info, parts } = entry;
  if (info.role !== "assistant" || info.time.completed) return entry;
  const completed: AssistantMessage = {
    ...info,
    time: { ...info.time, completed: Date.now() },
    error: { name: "MessageAbortedError", data: { message: "Arrêté." } },
  };
  return { info: completed, parts: parts.map((part) => closedPart(part, reason)) };
}

function closedPart(part: Part, error: string): Part {
  const end = Date.now();
  if (part.type === "tool") {
    const { state } = part;
    if (state.status !== "pending" && state.status !== "running") return part;
    // A pending call has no start yet, so it gets its end as its start and lasts 0 ms.
    const start = state.status === "running" ? state.time.start : end;
    const metadata = state.status === "running" ? state.metadata : undefined;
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
  // Text that has no time at all is left as it is.
  if ((part.type === "text" || part.type === "reasoning") && part.time && !part.time.end) {
    return { ...part, time: { ...part.time, end } };
  }
  return part;
}
