import type { SelectedLineRange } from "@pierre/diffs";
import { clonePrompt, isPromptEqual, type Prompt, promptText } from "../../state/prompt/parts";
import { uuid } from "../../sync/records/identifier";

/** A line comment that went with a prompt. */
export interface PromptHistoryComment {
  readonly id: string;
  readonly path: string;
  readonly selection: SelectedLineRange;
  readonly comment: string;
  readonly time: number;
  readonly origin?: "review" | "file";
  readonly preview?: string;
}

export interface PromptHistoryEntry {
  readonly prompt: Prompt;
  readonly comments: readonly PromptHistoryComment[];
}

/** By its id an entry is known again without its text. Earlier releases kept the parts alone. */
export type StoredEntry = (PromptHistoryEntry & { readonly id?: string }) | Prompt;

export const MAX_HISTORY = 100;

const copyEntry = ({ prompt, comments }: PromptHistoryEntry): PromptHistoryEntry => ({
  prompt: clonePrompt(prompt),
  comments: comments.map((comment) => ({ ...comment, selection: { ...comment.selection } })),
});

const isBare = (entry: StoredEntry): entry is Prompt => Array.isArray(entry);

const normalizePromptHistoryEntry = (entry: StoredEntry): PromptHistoryEntry =>
  copyEntry(isBare(entry) ? { prompt: entry, comments: [] } : entry);

/** What a comment says, whenever it was said. */
const commentText = ({ path, comment, origin, preview, selection }: PromptHistoryComment) => {
  const { start, end, side, endSide } = selection;
  return JSON.stringify([path, comment, origin, preview, start, end, side, endSide]);
};

function isSameEntry(a: PromptHistoryEntry, b: PromptHistoryEntry): boolean {
  const [one, other] = [a, b].map(({ comments }) => comments.map(commentText).join());
  return one === other && isPromptEqual(a.prompt, b.prompt);
}

/** The list with a prompt on top, or the same list when that would add nothing. */
export function prependHistoryEntry(
  entries: readonly StoredEntry[],
  entry: PromptHistoryEntry,
): readonly StoredEntry[] {
  const { prompt, comments } = entry;
  const isEmpty =
    !promptText(prompt).trim() &&
    prompt.every(({ type }) => type !== "image") &&
    comments.every(({ comment }) => !comment.trim());
  const [newest] = entries;
  if (isEmpty || (newest && isSameEntry(normalizePromptHistoryEntry(newest), entry)))
    return entries;
  return [{ id: uuid(), ...copyEntry(entry) }, ...entries].slice(0, MAX_HISTORY);
}

/** Where the user is in the history: the entry on show, and what was being written before. */
export interface Browsing {
  readonly index: number;
  readonly saved: PromptHistoryEntry;
}

export type Direction = "up" | "down";

interface Step {
  /** Nothing once the user is back at what they were writing. */
  readonly browsing: Browsing | undefined;
  readonly entry: PromptHistoryEntry;
}

/** The next step through the history; nothing where it ends. */
export function navigatePromptHistory(input: {
  readonly direction: Direction;
  readonly entries: readonly StoredEntry[];
  readonly browsing: Browsing | undefined;
  readonly current: PromptHistoryEntry;
}): Step | undefined {
  const { direction, entries, current } = input;
  // The list of the other mode may be shorter.
  const browsing =
    input.browsing && input.browsing.index < entries.length ? input.browsing : undefined;
  const index = (browsing?.index ?? -1) + (direction === "up" ? 1 : -1);
  const saved = browsing?.saved ?? copyEntry(current);
  if (index === -1) return { browsing: undefined, entry: saved };
  const entry = entries[index];
  return entry && { browsing: { index, saved }, entry: normalizePromptHistoryEntry(entry) };
}

/** Whether an arrow key means the history here, and not a line of the text. */
export function canNavigateHistoryAtCursor(
  direction: Direction,
  { length, cursor, browsing }: { length: number; cursor: number; browsing: boolean },
): boolean {
  if (browsing) return cursor <= 0 || cursor >= length;
  return direction === "up" ? length === 0 : cursor >= length;
}
