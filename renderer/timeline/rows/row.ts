import type { FileDiff } from "../../../platform/agent-server/client";
import { sameList } from "../../foundation/values";

/** What every row but the last tells: whose turn it is part of, and what stands above it. */
interface Placed {
  readonly userMessageID: string;
  /** The first row of a turn is where links to its question lead. */
  readonly place: "opens-turn" | "after-question" | "after-answer";
}

type Kind =
  | { readonly _tag: "CommentStrip" }
  | { readonly _tag: "UserMessage" }
  | { readonly _tag: "TurnDivider"; readonly label: "compaction" | "interrupted" }
  | { readonly _tag: "AssistantPart"; readonly messageID: string; readonly partID: string }
  | { readonly _tag: "Thinking"; readonly reasoningHeading: string | undefined }
  | { readonly _tag: "Waiting"; readonly reason: string }
  | { readonly _tag: "Retry" }
  | { readonly _tag: "DiffSummary"; readonly diffs: readonly FileDiff[] }
  | { readonly _tag: "Error"; readonly text: string };

/** One line of the conversation's list. Rows hold no texts of messages: their views read these. */
export type TimelineRow = Kind & Placed;
export type RowContent = Kind;
export type RowOf<Tag extends TimelineRow["_tag"]> = Extract<TimelineRow, { _tag: Tag }>;

/** The same for a row as long as it shows the same thing. */
export function rowKey(row: TimelineRow): string {
  const turn = row.userMessageID;
  switch (row._tag) {
    case "TurnDivider":
      return `${row._tag}:${turn}:${row.label}`;
    case "AssistantPart":
      return `${row._tag}:${turn}:${row.partID}`;
    default:
      return `${row._tag}:${turn}`;
  }
}

function sameContent(a: TimelineRow, b: TimelineRow): boolean {
  if (a._tag === "Thinking" && b._tag === "Thinking") {
    return a.reasoningHeading === b.reasoningHeading;
  }
  if (a._tag === "Waiting" && b._tag === "Waiting") return a.reason === b.reason;
  if (a._tag === "DiffSummary" && b._tag === "DiffSummary") return sameList(a.diffs, b.diffs);
  if (a._tag === "Error" && b._tag === "Error") return a.text === b.text;
  return true;
}

const sameRow = (a: TimelineRow, b: TimelineRow) =>
  rowKey(a) === rowKey(b) && a.place === b.place && sameContent(a, b);

/** The new rows, with the old object for each that says the same: those aren't drawn again. */
export function reuseTimelineRows(
  previous: readonly TimelineRow[] | undefined,
  next: readonly TimelineRow[],
): readonly TimelineRow[] {
  if (!previous) return next;
  const known = new Map(previous.map((row) => [rowKey(row), row]));
  const rows = next.map((row) => {
    const old = known.get(rowKey(row));
    return old && sameRow(old, row) ? old : row;
  });
  return sameList(previous, rows) ? previous : rows;
}
