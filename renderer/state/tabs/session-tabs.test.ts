/*
 * Checks the rules that turn one record of side-panel tabs into the next, and the clean-up of
 * stored records. `tabs` parses a short notation into a record, so a table row reads as the state
 * before, the action and the state after. The functions under test take and return plain records,
 * so no store, window or reactive root is set up.
 */
import { expect, test } from "vitest";
import { base64Encode } from "../../foundation/base64";
import {
  nextTolvoSessionTabsForActive,
  nextTolvoSessionTabsForClose,
  nextTolvoSessionTabsForOpen,
  normalizeStoredSessionTabs,
  normalizeTolvoSessionTabHistory,
  renameTab,
  type SessionTabs,
} from "./session-tabs";

/** "a b* c < b a": open tabs with the active one marked, then the history. */
function tabs(text: string): SessionTabs {
  // Without a "<" the past stays empty and no history is set. An empty text gives an empty list
  // with nothing active.
  const [open = "", past = ""] = text.split("<").map((side) => side.trim());
  const names = open.split(" ").filter(Boolean);
  const active = names.find((name) => name.endsWith("*"))?.slice(0, -1);
  // "review* a b" gives the active tab "review" but the list a, b, since the review is never
  // listed.
  const all = names.map((name) => name.replace("*", "")).filter((name) => name !== "review");
  return { all, active, ...(past && { history: past.split(" ") }) };
}

test.each([
  ["a context b*", "context", "context* a b < b"],
  ["a b*", "review", "review* a b < b"],
  ["a b* < a", "a", "a* b < b"],
  ["a*", "b", "a b* < a"],
])("with %s, opening %s gives %s", (before, tab, after) => {
  expect(nextTolvoSessionTabsForOpen(tabs(before), tab)).toEqual(tabs(after));
});

// With nothing active at first, choosing a leaves no history; b then adds a, and c adds b.
test("the tabs seen before are remembered in the order in which they were left", () => {
  const visited = ["a", "b", "c"].reduce<SessionTabs>(nextTolvoSessionTabsForActive, tabs("a b c"));
  expect(visited).toEqual(tabs("a b c* < a b"));
  expect(nextTolvoSessionTabsForActive(visited, "a")).toEqual(tabs("a* b c < b c"));
  // Choosing no tab at all doesn't count as leaving c, so the history stays a b.
  expect(nextTolvoSessionTabsForActive(visited, undefined)).toEqual(tabs("a b c < a b"));
});

// The latest tab of the history comes next, then the left neighbour, then the right one. An
// unlisted active tab such as the review has no place in the row, so the first tab follows it.
test.each([
  ["a b c* < a b", "c", "a b* < a"],
  ["a b c*", "c", "a b*"],
  ["a* b c", "a", "b* c"],
  ["a*", "a", ""],
  ["a b* c < c a", "a", "b* c < c"],
  ["x y review*", "review", "x* y"],
  ["context* x", "review", "context* x"],
])("with %s, closing %s leaves %s", (before, tab, after) => {
  expect(nextTolvoSessionTabsForClose(tabs(before), tab)).toEqual(tabs(after));
});

// In the last row x is open already: a x b becomes a x x, and then a x.
test.each([
  ["a b* < a", "b", "a x* < a"],
  ["a b* < a", "a", "x b* < x"],
  ["a x b* < a", "b", "a x* < a"],
])("with %s, a piece of the tab %s filed as x gives %s", (before, tab, after) => {
  expect(renameTab(tabs(before), tab, "x")).toEqual(tabs(after));
});

test("a history keeps each open tab once, where it was left last", () => {
  // Read from its end, the history gives gone, c, a, b. The unlisted "gone" and the active c fall
  // out, and turning the rest round gives b, a.
  const record = { all: ["a", "b", "c"], active: "c", history: ["a", "b", "a", "c", "gone"] };
  expect(normalizeTolvoSessionTabHistory(record)).toEqual(["b", "a"]);
});

test("stored tabs of one file become one, relative to the session's folder", () => {
  // The folder that paths are made relative to comes from the base64 segment of the session key.
  const key = `local\0${base64Encode("/w/123456789")}/ses_1`;
  const [whole, relative] = ["file:///w/123456789/pi%C3%A8ces/a.pdf", "file://pi%C3%A8ces/a.pdf"];
  const source = `${relative}?mode=code`;
  const stored = { all: [whole, relative, `${whole}?mode=code`], active: whole, history: [source] };
  const record = { all: [relative, source], active: relative, history: [source] };
  expect(normalizeStoredSessionTabs(key, stored)).toEqual(record);
});
