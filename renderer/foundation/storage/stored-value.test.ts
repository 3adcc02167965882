/*
 * Checks how stored values are laid over defaults, and how readStored finds a value, moves it from
 * older keys and sets aside what it can't parse. The adapters work on plain objects, so a test can
 * compare what each place holds afterwards. Some cases run both with immediate answers and with
 * promises, as readStored drives both through one generator.
 */
import { expect, test } from "vitest";
import { changedText } from "../../../bridge/stored-changes";
import type { StorageAdapter } from "./local-storage";
import { mergeDefaults, readStored } from "./stored-value";

const inMemory = (items: Record<string, string>, later = false): StorageAdapter => ({
  // Only reads can be made to answer later; writes and removals act at once.
  getItem: (key) => (later ? Promise.resolve(items[key] ?? null) : (items[key] ?? null)),
  setItem: (key, value) => {
    items[key] = value;
  },
  changeItem(key, changes, whole) {
    items[key] = changedText(items[key] ?? null, changes) ?? whole();
  },
  removeItem: (key) => {
    delete items[key];
  },
});

test.each([
  ["a new field gets its default", { a: 2 }, { a: 1, b: true }, { a: 2, b: true }],
  ["a list replaces the default list", { a: [2] }, { a: [1, 1] }, { a: [2] }],
  ["a record in a list's place is not taken", { a: {} }, { a: [1] }, { a: [1] }],
  ["a null stays", { a: null }, { a: { b: 1 } }, { a: null }],
  ["an unknown field is kept", { z: 1 }, { a: 1 }, { a: 1, z: 1 }],
])("%s", (_what, value, defaults, merged) => {
  expect(mergeDefaults(value, defaults)).toEqual(merged);
});

test.each([false, true])(
  "a value of an older release moves to its new place (later: %s)",
  async (later) => {
    const current: Record<string, string> = {};
    // The keys are tried in the order given: settings.v1 can't be parsed and is set aside, then
    // the search goes on to settings.v2.
    const legacy: Record<string, string> = { "settings.v1": "not json", "settings.v2": '{"a":2}' };
    const text = await readStored(
      { key: "settings.v3", legacy: ["settings.v1", "settings.v2"] },
      { a: 1, b: 1 },
      { current: inMemory(current, later), legacy: inMemory(legacy, later), legacyStores: [] },
    );
    expect(text).toBe('{"a":2,"b":1}');
    expect(current).toEqual({ "settings.v3": text });
    // The text of settings.v2 is gone from here because its copy was stored first.
    expect(legacy).toEqual({ "settings.v1.unreadable": "not json" });
  },
);

test.each([false, true])(
  "a store that takes no change gives what it holds (old: %s)",
  async (old) => {
    const items = { [old ? "old" : "layout"]: '{"width":9}' };
    const refuse = () => Promise.reject(new Error("disk full"));
    const store: StorageAdapter = { ...inMemory(items, true), setItem: refuse, changeItem: refuse };
    const sources = { current: store, legacy: store, legacyStores: [] };
    const text = await readStored({ key: "layout", legacy: ["old"] }, { open: true }, sources);
    // Fields of the defaults come first in a merged value, so open stands before width.
    expect(text).toBe('{"open":true,"width":9}');
    // A refused write still gives the merged text to the caller but leaves the stored one as it
    // was. Under the old key it also holds back the removal, which waits for a stored copy.
    expect(Object.values(items)).toEqual(['{"width":9}']);
  },
);

test("an unreadable value is kept aside and gives way to the defaults alone", () => {
  const current: Record<string, string> = { layout: '{"width":' };
  const legacy: Record<string, string> = { old: '{"width":9}' };
  // These adapters answer at once, so the result is a plain value and needs no await.
  const text = readStored(
    { key: "layout", legacy: ["old"] },
    {},
    { current: inMemory(current), legacy: inMemory(legacy), legacyStores: [] },
  );
  expect(text).toBeNull();
  expect(current).toEqual({ "layout.unreadable": '{"width":' });
  // A text found under the current key ends the search even if it can't be read, so the old width
  // 9 is neither used nor moved.
  expect(legacy).toEqual({ old: '{"width":9}' });
});
