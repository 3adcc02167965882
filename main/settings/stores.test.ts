/*
 * Tests the settings stores on real temporary folders: what survives reopening, what a failed
 * write leaves behind, which names are refused and what happens to damaged files. A second
 * settingsStores call stands for a restart, since it begins with no open stores and has to read
 * the files.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { settingsStores } from "./stores";

const folder = () => {
  const path = mkdtempSync(join(tmpdir(), "tolvo-settings-"));
  onTestFinished(() => rmSync(path, { recursive: true }));
  return path;
};

test("settings survive a restart, each key whole", () => {
  const home = folder();
  const store = settingsStores(home).open();
  store.set("a.b", { c: 1 });
  store.set("gone", true);
  store.delete("gone");

  // Opening without a name and opening "ferrolin.settings" lead to the same file.
  const reopened = settingsStores(home).open("ferrolin.settings");
  expect(reopened.keys()).toEqual(["a.b"]);
  expect(reopened.get("a.b")).toEqual({ c: 1 });
});

test("a value that cannot be written changes neither the file nor what is read", () => {
  const home = folder();
  const store = settingsStores(home).open("default.dat");
  store.set("key", "old");
  const loop: Record<string, unknown> = {};
  // JSON cannot hold a cycle, so stringify throws before the draft is written and before the
  // values in memory are replaced.
  loop.self = loop;

  expect(() => store.set("key", loop)).toThrow();
  expect(store.get("key")).toBe("old");
  expect(JSON.parse(readFileSync(join(home, "default.dat"), "utf8"))).toEqual({ key: "old" });
});

test.each(["../outside", "a/b", "a\\b", "..", ""])("the store name %j is refused", (name) => {
  expect(() => settingsStores(folder()).open(name)).toThrow("Invalid settings store name");
});

// "{" fails to parse, while "null" parses but has no entries to list. Neither error carries a
// system code, so both files count as damaged and are renamed.
test.each(["{", "null"])(
  "a damaged file (%s) is set aside, and the store begins anew",
  (content) => {
    const home = folder();
    writeFileSync(join(home, "default.dat"), content);
    const store = settingsStores(home).open("default.dat");
    store.set("key", "new");
    expect(settingsStores(home).open("default.dat").get("key")).toBe("new");
    expect(readFileSync(join(home, "default.dat.damaged"), "utf8")).toBe(content);
  },
);
