/*
 * Checks what the prefixed adapter does when local storage is full or gone, with a fake storage of
 * fixed capacity in place of the page's. The module's cache and its set of failed scopes outlive a
 * test, so each test uses prefixes of its own.
 */
import { expect, test, vi } from "vitest";
import { localStorageWithPrefix } from "./local-storage";

/** A page's storage that holds so many characters. */
function storageOf(capacity: number, items: Record<string, string>) {
  const size = () => Object.values(items).join("").length;
  return {
    get length() {
      return Object.keys(items).length;
    },
    key: (index: number) => Object.keys(items)[index] ?? null,
    getItem: (name: string) => items[name] ?? null,
    removeItem: (name: string) => void delete items[name],
    setItem(name: string, text: string) {
      // The text being replaced is subtracted, so overwriting needs room only for what is added.
      if (size() - (items[name]?.length ?? 0) + text.length > capacity) {
        throw new DOMException("full", "QuotaExceededError");
      }
      items[name] = text;
    },
  };
}

test("a full storage gives up the largest of our values, and nothing of others", () => {
  const items: Record<string, string> = {
    "ferrolin.a:view": "a".repeat(20),
    "ferrolin.b:view": "b".repeat(40),
    other: "o".repeat(40),
  };
  vi.stubGlobal("localStorage", storageOf(100, items));
  // The storage is full at 100 characters. Evicting the 40 of b, the largest under our prefix,
  // leaves 60, and the new 30 fit.
  localStorageWithPrefix("ferrolin.c").setItem("view", "c".repeat(30));
  expect(Object.keys(items)).toEqual(["ferrolin.a:view", "other", "ferrolin.c:view"]);
});

test("where storage is refused, the page goes on with what it read", () => {
  const storage = storageOf(100, { "ferrolin.d:view": "d" });
  vi.stubGlobal("localStorage", storage);
  const adapter = localStorageWithPrefix("ferrolin.d");
  expect(adapter.getItem("view")).toBe("d");
  vi.stubGlobal("localStorage", undefined);
  // This write fails before it reaches the cache, so the next read still answers d.
  adapter.setItem("view", "e");
  expect(adapter.getItem("view")).toBe("d");
  adapter.removeItem("view");
  expect(adapter.getItem("view")).toBeNull();
});
