/*
 * Checks the prompt history as plain data: what gets stored, how the arrow keys step through it,
 * and when they mean the history at all. Small builders make prompts, comments and entries; lists
 * run from newest to oldest and mix bare prompts with full entries, since both forms can be
 * stored.
 */
import { expect, test } from "vitest";
import type { Prompt } from "../../state/prompt/parts";
import {
  type Browsing,
  canNavigateHistoryAtCursor,
  type Direction,
  MAX_HISTORY,
  navigatePromptHistory,
  type PromptHistoryComment,
  prependHistoryEntry,
  type StoredEntry,
} from "./entries";

const said = (content: string): Prompt => [{ type: "text", content, start: 0, end: 0 }];
const comment = (fields: Partial<PromptHistoryComment> = {}): PromptHistoryComment => ({
  id: "c1",
  path: "a.csv",
  selection: { start: 1, end: 2 },
  comment: "Faux",
  time: 1,
  ...fields,
});
const entry = (text: string, comments: PromptHistoryComment[] = []) => ({
  prompt: said(text),
  comments,
});

test("a prompt is kept unless it is empty or was just sent", () => {
  const add = (entries: readonly StoredEntry[], next: ReturnType<typeof entry>) =>
    prependHistoryEntry(entries, next);
  // The bare prompt is read as an entry without comments, so sending "A" again hands back the same
  // array, which `toBe` checks by identity. Only the newest entry is compared: after "B", "A" is
  // added once more.
  const bare: StoredEntry[] = [said("A")];
  expect(add(bare, entry("A"))).toBe(bare);
  expect(add(bare, entry(" \n"))).toBe(bare);
  expect(add(add(bare, entry("B")), entry("A"))).toHaveLength(3);

  const commented = add(bare, entry("", [comment()]));
  expect(commented).toHaveLength(2);
  // Id and time don't count when comments are compared, but the selected lines do.
  expect(add(commented, entry("", [comment({ id: "c2", time: 2 })]))).toBe(commented);
  expect(add(commented, entry("", [comment({ selection: { start: 1, end: 3 } })]))).toHaveLength(3);

  // The entries run from "0" to "99"; one more on top pushes out "99", so "98" comes last.
  const full = Array.from({ length: MAX_HISTORY }, (_, index) => entry(String(index)));
  expect(add(full, entry("neuf")).at(-1)).toEqual(entry("98"));
});

test("the keys walk to the oldest prompt and back to what was being written", () => {
  const entries = [entry("B"), said("A")];
  const current = entry("", [comment()]);
  let browsing: Browsing | undefined;
  const walk = (direction: Direction) => {
    const step = navigatePromptHistory({ direction, entries, browsing, current });
    if (step) browsing = step.browsing;
    return step?.entry;
  };
  // Index by index: -2 gives nothing, then 0, 1, nothing at 2, back to 0, and -1 returns what was
  // saved. A step that gives nothing leaves `browsing` as it was.
  expect((["down", "up", "up", "up", "down", "down", "down"] as const).map(walk)).toEqual([
    undefined,
    entry("B"),
    entry("A"),
    undefined,
    entry("B"),
    current,
    undefined,
  ]);
  // Index 7 lies beyond the two entries, so the walk starts afresh at 0.
  browsing = { index: 7, saved: current };
  expect(walk("up")).toEqual(entry("B"));
});

test.each([
  ["up", { length: 0, cursor: 0, browsing: false }, true],
  ["up", { length: 3, cursor: 0, browsing: false }, false],
  ["down", { length: 3, cursor: 3, browsing: false }, true],
  ["down", { length: 3, cursor: 1, browsing: false }, false],
  ["down", { length: 3, cursor: 0, browsing: true }, true],
  ["up", { length: 3, cursor: 1, browsing: true }, false],
] as const)("%s means the history with %o: %s", (direction, place, means) => {
  expect(canNavigateHistoryAtCursor(direction, place)).toBe(means);
});
