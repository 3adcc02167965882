import type { Session, ToolPart } from "../client/records";
import type { Conversations } from "../host";
import { textOf, toolParts } from "./conversation";
import type { Turn } from "./turn";

interface TaskEnd {
  readonly state: "completed" | "error";
  readonly text: string;
}

interface Task {
  readonly parent: Session;
  readonly agent: string;
  readonly description: string;
  readonly prompt: string;
  /** Of the turn that waits for the task; without it the task goes on in the background. */
  readonly signal?: AbortSignal;
}

/** Pages read these tags to know whether a task still runs. */
export function taskTag(sessionID: string, state: TaskEnd["state"] | "running", text = ""): string {
  return `<task id="${sessionID}" state="${state}">${text && `\n${text}\n`}</task>`;
}

export class SubAgents {
  constructor(
    private readonly conversations: Conversations,
    private readonly runtime: {
      start(session: Session, agent: string, prompt: string): Turn;
      /** The server waits for the job before it stops. */
      keep(job: Promise<void>): void;
    },
  ) {}

  start(task: Task): { sessionID: string; end: Promise<TaskEnd> } {
    const { parent, agent, description, prompt, signal } = task;
    const session = this.conversations.createSession({
      directory: parent.directory,
      parentID: parent.id,
      title: `${description} (@${agent} subagent)`,
    });
    const turn = this.runtime.start(session, agent, prompt);
    signal?.addEventListener("abort", () => turn.stop(), { once: true });
    const end = turn.done.then((ending) => this.end(session.id, ending === "answered"));
    if (!signal) this.runtime.keep(end.then((end) => this.report(parent.id, session.id, end)));
    return { sessionID: session.id, end };
  }

  /** A background task that a crash cut off would seem to run for ever. */
  tellInterrupted(sessionID: string): void {
    const parentID = this.conversations.session(sessionID)?.parentID;
    if (!parentID) return;
    this.report(parentID, sessionID, { state: "error", text: "La tâche a été interrompue." });
  }

  private end(sessionID: string, answered: boolean): TaskEnd {
    const last = this.conversations.messages(sessionID).at(-1);
    const text = last ? textOf(last) : "";
    if (answered) return { state: "completed", text };
    const error = last?.info.role === "assistant" ? last.info.error?.data.message : undefined;
    return { state: "error", text: [text, error].filter(Boolean).join("\n\n") };
  }

  /** Adds the end to the answer that started the task: pages and agent read it there. */
  private report(parentID: string, sessionID: string, { state, text }: TaskEnd): void {
    const message = this.conversations
      .messages(parentID)
      .find((entry) => toolParts(entry).some((part) => startedInBackground(part, sessionID)));
    if (!message) return;
    this.conversations.savePart({
      id: this.conversations.nextPartID(parentID),
      messageID: message.info.id,
      sessionID: parentID,
      type: "text",
      text: taskTag(sessionID, state),
      metadata: { taskResult: taskTag(sessionID, state, text) },
    });
  }
}

function startedInBackground({ state }: ToolPart, sessionID: string): boolean {
  if (state.status !== "completed") return false;
  return state.metadata.sessionId === sessionID && state.metadata.background === true;
}
