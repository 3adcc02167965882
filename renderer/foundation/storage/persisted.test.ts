/*
 * Runs persisted on a desktop platform whose stores keep their texts in a plain items object, to
 * check that changes survive slow reads, other windows and failed writes. The tests change the
 * layout through the setter that persisted returns and compare what items holds in the end. Writes
 * finish later, so the outcome is waited for.
 */
import { createStore, type SetStoreFunction } from "solid-js/store";
import { expect, test, vi } from "vitest";
import type { Platform } from "../platform/platform";
import { desktopWith, underPlatform } from "../testing/under-platform";
import { sendWaiting } from "./change-writer";
import { persisted } from "./persisted";

interface Layout {
  width: number;
  open: string[];
}

/** Changes a store before the desktop has answered what it keeps of it. */
async function changeEarly(stored: string | null, change: (set: SetStoreFunction<Layout>) => void) {
  const items: Record<string, string> = stored === null ? {} : { "default.dat:layout": stored };
  const [state, set, , ready] = underPlatform(desktopWith(items), () =>
    persisted("layout", createStore<Layout>({ width: 1, open: [] })),
  );
  // The read hasn't been awaited, so ready is still false: persisted applies the change at once
  // and also queues it, to apply it again over the stored value.
  change(set);
  await ready.promise;
  return {
    state: JSON.parse(JSON.stringify(state)),
    ready: ready(),
    written: items["default.dat:layout"],
  };
}

// The second case would show a change applied twice: with nothing stored the queue isn't replayed,
// so open ends with one c and not two.
test.each<[string, string | null, (set: SetStoreFunction<Layout>) => void, Layout]>([
  [
    "is laid over the stored value",
    '{"width":2,"open":["a","b"]}',
    (set) => set("open", ["c"]),
    { width: 2, open: ["c"] },
  ],
  [
    "is made once where nothing is stored",
    null,
    (set) => set("open", (open) => [...open, "c"]),
    { width: 1, open: ["c"] },
  ],
])("a change made while the value is read %s", async (_what, stored, change, expected) => {
  const { state, ready, written } = await changeEarly(stored, change);
  expect(ready).toBe(true);
  expect(state).toEqual(expected);
  expect(JSON.parse(written ?? "")).toEqual(expected);
});

/** A window's hold on the layout that all windows store. */
async function openLayout(desktop: Platform) {
  const [state, set, , ready] = underPlatform(desktop, () =>
    persisted("layout", createStore<Layout>({ width: 1, open: [] })),
  );
  await ready.promise;
  return { state, set };
}

test.each([
  ["from the first start on", {}],
  ["that were used before", { "default.dat:layout": '{"width":1,"open":[]}' }],
])(
  "two windows %s never undo what the other stored",
  async (_when, items: Record<string, string>) => {
    const desktop = desktopWith(items);
    // Both windows have read the layout before either changes it, so each goes on from width 1 and
    // an empty list.
    const [first, second] = [await openLayout(desktop), await openLayout(desktop)];
    const stored = () => JSON.parse(items["default.dat:layout"] ?? "{}");
    first.set("width", 5);
    first.set("open", ["a"]);
    await vi.waitFor(() => expect(stored()).toEqual({ width: 5, open: ["a"] }));
    // The second window has never seen a. It sends only what it changed itself, the added b, and
    // the stored a stays beside it.
    second.set("open", (open) => [...open, "b"]);
    await vi.waitFor(() => expect(stored()).toEqual({ width: 5, open: ["b", "a"] }));
    // Likewise the first window takes away only the a it knows of, and b stays.
    first.set("open", []);
    await vi.waitFor(() => expect(stored()).toEqual({ width: 5, open: ["b"] }));
    // The target isn't live, so the second window's own state hears nothing of the stored 5.
    expect(second.state.width).toBe(1);
  },
);

test("what is undone while it is being written doesn't come back", async () => {
  const items: Record<string, string> = {};
  const { set } = await openLayout(desktopWith(items));
  set("open", ["a"]);
  // The write of a is still under way, so this change waits until sendWaiting sends it. The writer
  // already counts a as known, so the empty list is seen as a removal and not as no change.
  set({ width: 5, open: [] });
  sendWaiting();
  await vi.waitFor(() => expect(items["default.dat:layout"]).toContain("5"));
  set("open", ["b"]);
  const text = '{"width":5,"open":["b"]}';
  await vi.waitFor(() => expect(items["default.dat:layout"]).toBe(text));
});

test("what could not be stored goes with the next change", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const items: Record<string, string> = {};
  const desktop = desktopWith(items);
  const storage = desktop.storage();
  const changeItem = vi.spyOn(storage, "changeItem").mockRejectedValueOnce(new Error("disk full"));
  // Hands out the one adapter that is spied on, whichever store is asked for.
  const { set } = await openLayout({ ...desktop, storage: () => storage });
  set("width", 5);
  await vi.waitFor(() => expect(log).toHaveBeenCalled());
  expect(changeItem).toHaveBeenCalledOnce();
  // After the failure the writer went back to the value it knew before, so width 5 still counts as
  // changed and is sent along from here.
  set("open", ["a"]);
  set("open", ["a", "b"]);
  const text = '{"width":5,"open":["a","b"]}';
  await vi.waitFor(() => expect(items["default.dat:layout"]).toBe(text));
  log.mockRestore();
});
