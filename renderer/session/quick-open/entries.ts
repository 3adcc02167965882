import type { FilterRules } from "../../kit/list/filter";
import { findsWords, wordsText } from "../../kit/plain-text";

/** A row of the quick-open list. */
export interface OpenEntry {
  readonly kind: "file" | "piece" | "analytics" | "session";
  /** What the row leads to: a path below the company's folder, or a session's id. */
  readonly id: string;
  readonly title: string;
  readonly group: string;
  readonly icon?: string;
  /** Of a view or report. */
  readonly description?: string;
  /** Of a session. */
  readonly updated?: number;
  readonly piece?: EntryPiece;
}

/** By what one tells a piece from others. */
export interface EntryPiece {
  readonly name: string;
  readonly thirdParty?: string | undefined;
  readonly day: string;
  readonly amount: string;
  readonly searchText: string;
}

const SHOWN_AT_FIRST = 5;

export const isFile = ({ kind }: OpenEntry) => kind === "file" || kind === "piece";

/** A piece that is open as a file too is listed once. */
export function uniqueEntries(entries: readonly OpenEntry[]): OpenEntry[] {
  const known = new Map<string, OpenEntry>();
  for (const entry of entries) if (!known.has(entry.id)) known.set(entry.id, entry);
  return [...known.values()];
}

/** A few of each group, before anything is searched. */
export function limitByGroup(entries: readonly OpenEntry[]): OpenEntry[] {
  const counts = new Map<string, number>();
  return entries.filter(({ group }) => {
    const count = (counts.get(group) ?? 0) + 1;
    counts.set(group, count);
    return count <= SHOWN_AT_FIRST;
  });
}

/** Whether all words stand somewhere in what is known of the entry, with or without accents. */
export function matches({ id, title, piece, description = "" }: OpenEntry, query: string): boolean {
  return findsWords(query)(piece?.searchText ?? wordsText(`${title} ${id} ${description}`));
}

/** How the list orders what was found: whatever is called so comes first. */
export const listRules = {
  filterKeys: ["title", "group", "description"],
  skipFilter: isFile,
} satisfies FilterRules<OpenEntry>;
