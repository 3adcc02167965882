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

  get hasText(): boolean {
    return [...this.streaming.values()].some(({ type, text }) => type === "text" && text.trim());
  }

  /** Forgets half an answer before the next try. The message keeps its place. */
  restart(): void {
    for (const part of [...this.streaming.values(), ...this.calls.values()]) {
      this.conversations.removePart(part);
    }
    this.streaming.clear();
    this.calls.clear();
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
    this.conversations.savePart(closed);
    this.streaming.set(key, closed);
  }

  call(toolCallId: string, tool: string, state: ToolState): ToolPart {
    const known = this.calls.get(toolCallId);
    const part = { ...(known ?? { ...this.place(), type: "tool", toolCallId }), tool, state };
    this.conversations.savePart(part);
    this.calls.set(toolCallId, part);
    return part;
  }

  /** Closes a call that can't be carried out. */
  refuse(toolCallId: string, tool: string, input: Record<string, unknown>, error: string): void {
    const now = Date.now();
    const time = { start: now, end: now };
    this.call(toolCallId, tool, { status: "error", input, error, time });
  }

  /** What the answer cost, for its last word. */
  measure(usage: Pick<AssistantMessage, "tokens" | "cost" | "hasUnknownPrice">): void {
    this.message = { ...this.message, ...usage };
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

  /** The last word on this answer: nothing of it stays open. May be said again if it failed. */
  complete(error?: AssistantMessage["error"]): void {
    this.message = {
      ...this.message,
      ...(error && { error }),
      time: { ...this.message.time, completed: Date.now() },
    };
    for (const key of this.streaming.keys()) this.closeStream(key);
    for (const { toolCallId, tool, state } of this.open) {
      this.refuse(toolCallId, tool, state.input, "Arrêté.");
    }
    this.conversations.saveMessage(this.message);
  }

  private place() {
    const { id: messageID, sessionID } = this.message;
    return { id: this.conversations.nextPartID(sessionID), messageID, sessionID };
  }
}
