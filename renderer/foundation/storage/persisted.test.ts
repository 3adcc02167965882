import { createComponent, createRoot } from "solid-js";
import { createStore, type SetStoreFunction } from "solid-js/store";
import { expect, test } from "vitest";
import { PlatformProvider } from "../platform/context";
import type { Platform } from "../platform/platform";
import { persisted } from "./persisted";

interface Layout {
  width: number;
  open: string[];
}

/** Changes a store before the desktop has answered what it keeps of it. */
async function changeEarly(stored: string | null, change: (set: SetStoreFunction<Layout>) => void) {
  const written: string[] = [];
  const storage = () => ({
    getItem: async () => stored,
    setItem: async (_key: string, text: string) => void written.push(text),
    removeItem: async () => {},
  });
  const value = { platform: "desktop", storage } as unknown as Platform;
  const bind = () => persisted("layout", createStore<Layout>({ width: 1, open: [] }));
  const binding = createRoot(() => {
    let bound: ReturnType<typeof bind> | undefined;
    const Screen = () => {
      bound = bind();
      return null;
    };
    const children = { get: () => createComponent(Screen, {}) };
    const props = Object.defineProperty({ value }, "children", children);
    const draw = createComponent(PlatformProvider, props) as unknown;
    if (typeof draw === "function") draw();
    return bound;
  });
  if (!binding) throw new Error("nothing was bound");
  const [state, set, , ready] = binding;
  change(set);
  await ready.promise;
  return { state: JSON.parse(JSON.stringify(state)), ready: ready(), written: written.at(-1) };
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
