import { createStore, type SetStoreFunction } from "solid-js/store";
import { expect, test } from "vitest";
import { desktopWith, underPlatform } from "../testing/under-platform";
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
  change(set);
  await ready.promise;
  return {
    state: JSON.parse(JSON.stringify(state)),
    ready: ready(),
    written: items["default.dat:layout"],
  };
}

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
