/*
 * Checks how a company's folder receives the application's files and keeps its user's changes. The
 * first test provisions a folder in memory several times and records each path written. The second
 * calls the planner directly and feeds the manifest of one release into the next. The last one
 * searches the text of the views themselves.
 */
import { expect, test } from "vitest";
import { folderInMemory } from "../testing/folder";
import { loadFactoryRows } from "./factory";
import { planFactorySync, provisionFactoryAnalyses } from "./provision";

test("a company gets every file once, and keeps what its user made of them", async () => {
  // The folder in memory works on this very object, so changing it directly plays the part of the
  // user.
  const files: Record<string, string> = { "/c/views/mine.mdx": "mine" };
  const written: string[] = [];
  const platform = folderInMemory(files, (path) => written.push(path));
  await provisionFactoryAnalyses(platform, "/c");
  const [views, reports] = [await loadFactoryRows("views"), await loadFactoryRows("reports")];
  // Files other than documents are written too, such as the order of the folders.
  const documents = written.filter((path) => path.endsWith(".mdx"));
  expect(documents).toHaveLength(views.length + reports.length);
  expect(files["/c/views/tiers.mdx"]).toBe(views.find(({ name }) => name === "tiers")?.content);
  expect(files["/c/views/.order.json"]).toContain('{"folders":["Pilotage",');
  expect(files["/c/reports/.order.json"]).toBe('{"folders":[]}');

  // The callback pushes into this same array, so it is emptied in place.
  written.length = 0;
  await provisionFactoryAnalyses(platform, "/c");
  expect(written).toEqual([]);

  // The changed file is left alone, and the deleted one is the only one written again.
  files["/c/views/tiers.mdx"] = "changed";
  delete files["/c/views/od.mdx"];
  await provisionFactoryAnalyses(platform, "/c");
  expect(written).toEqual(["/c/views/od.mdx"]);
  expect(files["/c/views/mine.mdx"]).toBe("mine");
});

test("a later release renews and takes away what nobody changed", async () => {
  const row = (name: string, content: string) => ({ name, title: name, content });
  const first = await planFactorySync({
    rows: ["kept", "renewed", "changed", "retired", "edited"].map((name) => row(name, "1")),
    manifest: {},
    files: new Map(),
  });
  const files = new Map(first.writes.map(({ name, content }) => [name, content]));
  // "other" has the same content as the application's files but isn't in the manifest, so it must
  // not be deleted.
  files.set("changed", "own").set("edited", "own").set("other", "1");
  const next = await planFactorySync({
    rows: [row("kept", "1"), row("renewed", "2"), row("changed", "2")],
    manifest: first.manifest,
    files,
  });
  // "kept" is already up to date, and "changed" holds the user's text.
  expect(next.writes.map(({ name }) => name)).toEqual(["renewed"]);
  // "edited" has left the release as well, but its user changed it, so it stays.
  expect(next.deletes).toEqual(["retired"]);
  expect(Object.keys(next.manifest)).toEqual(["kept", "renewed", "changed", "edited"]);
  // Changed back, a file is the application's again.
  const back = { rows: [row("changed", "3")], manifest: next.manifest };
  // The manifest still remembers the "1" that was first written, so a file holding "1" again
  // counts as untouched and receives "3".
  const { writes } = await planFactorySync({ ...back, files: new Map([["changed", "1"]]) });
  expect(writes).toHaveLength(1);
});

test("no total adds what comes in to what goes out", async () => {
  const views = await loadFactoryRows("views");
  const tables = views.flatMap(({ content }) => content.match(/<Table\b[^>]*>/g) ?? []);
  const both = tables.filter((table) => table.includes("direction:Sens"));
  // Without this check, a search that found no table would let the next line pass for nothing.
  expect(both).not.toEqual([]);
  expect(both.filter((table) => table.includes("footer="))).toEqual([]);
});
