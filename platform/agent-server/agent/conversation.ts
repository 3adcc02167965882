import type { Message, Part, Session, ToolPart, UserMessage } from "../client/records";

export interface Entry {
  readonly info: Message;
  readonly parts: readonly Part[];
}

/** Leaves out what the user has taken back. */
export function standing(entries: readonly Entry[], revert: Session["revert"]): Entry[] {
  const end = entries.findIndex(({ info }) => info.id === revert?.messageID);
  return entries.slice(0, end < 0 ? undefined : end);
}

export interface Recent {
  /** Of everything before, when it was summed up. */
  readonly summary?: string;
  readonly entries: readonly Entry[];
}

/** What the model still gets word for word: all that follows the last finished summary. */
export function recent(entries: readonly Entry[]): Recent {
  const start = entries.findLastIndex(
    (entry, index) => isCompaction(entry) && summaryOf(entries[index + 1]) !== undefined,
  );
  if (start < 0) return { entries };
  const summary = summaryOf(entries[start + 1]);
  const after = entries.slice(start + 2);
  // A summary in the middle of the work: what the user asked for goes on, in their own words.
  const asked = after.some(isRequest) ? undefined : entries.slice(0, start).findLast(isRequest);
  return { ...(summary && { summary }), entries: asked ? [asked, ...after] : after };
}

function isCompaction({ parts }: Entry): boolean {
  return parts.some(({ type }) => type === "compaction");
}

export function isRequest(entry: Entry): boolean {
  return entry.info.role === "user" && !isCompaction(entry);
}

function summaryOf(answer: Entry | undefined): string | undefined {
  if (answer?.info.role !== "assistant" || answer.info.error || !answer.info.time.completed) {
    return undefined;
  }
  return textOf(answer) || undefined;
}

export function textOf({ parts }: Entry): string {
  return parts.flatMap((part) => (part.type === "text" ? [part.text] : [])).join("\n\n");
}

export function toolParts({ parts }: Entry): ToolPart[] {
  return parts.filter((part) => part.type === "tool");
}

export function lastUserMessage(entries: readonly Entry[]): UserMessage | undefined {
  const info = entries.findLast(({ info }) => info.role === "user")?.info;
  return info?.role === "user" ? info : undefined;
}
