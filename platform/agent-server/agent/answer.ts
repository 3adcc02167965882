import type { AssistantMessage, Part, ToolPart, ToolState } from "../client/records";
import type { Conversations } from "../host";

type Streamed = Extract<Part, { type: "text" | "reasoning" }>;

/** Records one answer of the model while it comes in. */
export class Answer {
  private readonly streaming = new Map<string, Streamed>();
  private readonly calls = new Map<string, ToolPart>();

  constructor(
    private readonly conversations: Conversations,
    private message: AssistantMessage,
  ) {
    conversations.saveMessage(message);
  }

  get info(): AssistantMessage {
    return this.message;
  }

  get isEmpty(): boolean {
    return this.streaming.size + this.calls.size === 0;
  }

  /** Opens the part with its first letter: models announce texts that stay empty. */
  stream(kind: Streamed["type"], id: string, delta: string): void {
    if (!delta) return;
    const key = `${kind}:${id}`;
    const part = { ...(this.streaming.get(key) ?? this.opened(kind)) };
    part.text += delta;
    this.streaming.set(key, part);
    this.conversations.appendText(part, delta);
  }

  private opened(type: Streamed["type"]): Streamed {
    const part = { ...this.place(), type, text: "", time: { start: Date.now() } };
    this.conversations.savePart(part);
    return part;
  }

  endStream(kind: Streamed["type"], id: string): void {
    this.closeStream(`${kind}:${id}`);
  }

  private closeStream(key: string): void {
    const part = this.streaming.get(key);
    if (!part?.time || part.time.end) return;
    const closed = { ...part, time: { ...part.time, end: Date.now() } };
    this.streaming.set(key, closed);
    this.conversations.savePart(closed);
  }

  call(toolCallId: string, tool: string, state: ToolState): ToolPart {
    const known = this.calls.get(toolCallId);
    const part = { ...(known ?? { ...this.place(), type: "tool", toolCallId }), tool, state };
    this.calls.set(toolCallId, part);
    this.conversations.savePart(part);
    return part;
  }

  /** Calls that are still to be carried out, in the model's order. */
  get open(): ToolPart[] {
    return [...this.calls.values()].filter(
      ({ state }) => state.status === "pending" || state.status === "running",
    );
  }

  get hasCalls(): boolean {
    return this.calls.size > 0;
  }

  /** The last word on this answer: nothing of it stays open. */
  complete(change: Partial<Pick<AssistantMessage, "tokens" | "cost" | "error">>): void {
    for (const key of this.streaming.keys()) this.closeStream(key);
    const end = Date.now();
    for (const { toolCallId, tool, state } of this.open) {
      const start = "time" in state ? state.time.start : end;
      const { input } = state;
      this.call(toolCallId, tool, {
        status: "error",
        input,
        error: "Arrêté.",
        time: { start, end },
      });
    }
    this.message = {
      ...this.message,
      ...change,
      time: { ...this.message.time, completed: end },
    };
    this.conversations.saveMessage(this.message);
  }

  private place() {
    const { id: messageID, sessionID } = this.message;
    return { id: this.conversations.nextPartID(sessionID), messageID, sessionID };
  }
}
