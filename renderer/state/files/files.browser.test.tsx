/*
 * Checks file contents, tree and views together through FileProvider, against a server played by a
 * plain record of paths. Most steps follow one pattern: alter the record, tell the watcher event
 * that would go with it, then wait for the state to catch up. Altering the record alone changes
 * nothing on the page, because the stores read again only on an event or a load. Counts of server
 * calls show which events led to a read and which were passed over.
 */
import { createEffect, createRoot, type ParentProps } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import type { FileEntry } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { pause } from "../../foundation/pause";
import { listen } from "../../foundation/window-events";
import { SDKProvider } from "../../sync/bundles/contexts";
import { LayoutProvider, useLayout } from "../layout/context";
import { openState } from "../testing/open-state";
import { createFileContents } from "./contents";
import { FileProvider, useFile } from "./context";
import { createFileTreeStore } from "./tree";

const folder = "/w/123456789";
/**
 * The route holds the folder in base64, then the session; the last test swaps ses_1 for ses_2 to
 * change session in the same folder.
 */
const path = `/${base64Encode(folder)}/session/ses_1`;

const Sdk = (props: ParentProps) => <SDKProvider directory={folder}>{props.children}</SDKProvider>;

/** A folder on the server, by path; null stands for a folder in it. */
async function open(disk: Record<string, string | null>, items: Record<string, string> = {}) {
  const window = await openState({
    providers: [LayoutProvider, Sdk, FileProvider],
    use: () => ({ file: useFile(), layout: useLayout() }),
    items,
    path,
    answers: {
      "file.read": ({ path }) => {
        // The record is looked up at each call, so a test can change the answer after opening. An
        // empty string is still a file; null and an absent path both give a 404.
        const content = disk[String(path)];
        if (typeof content === "string") return { type: "text", content };
        const data = { message: "Fichier introuvable" };
        return Response.json({ name: "NotFoundError", data }, { status: 404 });
      },
      "file.list": ({ path: parent }): FileEntry[] =>
        Object.entries(disk).flatMap(([path, content]) => {
          // Splits "vues/tva/a.mdx" into the name "a.mdx" and the parent "vues/tva"; the second
          // reverse puts the parent's segments back in order. For "b.md" nothing is left above,
          // which joins to "", the root.
          const [name = "", ...above] = path.split("/").reverse();
          if (above.reverse().join("/") !== parent) return [];
          return [{ path, name, type: content === null ? "directory" : "file" }];
        }),
      "find.files": ({ query }) => Object.keys(disk).filter((path) => path.includes(String(query))),
    },
  });
  // Tests emit events through tell, so the window is handed out only once it is connected.
  await vi.waitFor(() => expect(window.connected()).toBe(true));
  const tell = (file: string, event: "add" | "change" | "unlink") =>
    window.emit({
      // The server may know the folder by another form of its path.
      directory: `${folder}/`,
      payload: { type: "file.watcher.updated", properties: { file, event } },
    });
  return { ...window, ...window.state, tell };
}

test("a view that was written like any other file is told to those who list them", async () => {
  const { tell, close } = await open({});
  const told = vi.fn();
  onTestFinished(listen("tolvo-views-changed", told));
  // The second path ends in .mdx too but lies outside views and reports, so one announcement is
  // expected for the two events.
  for (const path of ["views/ventes.mdx", "notes/a.mdx"]) tell(`${folder}/${path}`, "add");
  const change = { path: "views/ventes.mdx", action: "created" };
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[change]]));
  close();
});

test("a file is read once for all who show it, and again when it changes", async () => {
  const disk: Record<string, string> = { "notes/a.md": "un" };
  const { file, callsOf, tell, close } = await open(disk);
  const shown = () => file.get("notes/a.md")?.content?.content;
  // The two loads run at the same time and name the same file in two forms, so they must share one
  // read. The third finds the file loaded and asks for nothing.
  await Promise.all([file.load("notes/a.md"), file.load(`file://${folder}/notes/a.md`)]);
  await file.load("./notes/a.md");
  expect([shown(), callsOf("file.read").length]).toEqual(["un", 1]);

  disk["notes/a.md"] = "deux";
  // An event from .git must cause no read; the second call counted below belongs to a.md alone.
  tell(`${folder}/.git/index`, "change");
  tell(`${folder}/notes/a.md`, "change");
  await vi.waitFor(() => expect(shown()).toBe("deux"));
  expect(callsOf("file.read")).toHaveLength(2);
  close();
});

test("what changes while it is read is read once more", async () => {
  let name = "half";
  // The answer is fixed when read is called and handed out after the pause. A read begun before
  // the name changes therefore still brings "half".
  async function read<Answer>(answer: Answer): Promise<Answer> {
    await pause();
    return answer;
  }
  const report = String;
  const contents = createFileContents({
    read: () => read({ type: "text", content: name }),
    report,
  });
  const tree = createFileTreeStore({
    list: () => read([{ path: name, name, type: "file" }]),
    report,
  });
  // These two are left running on purpose: the forced reads below must start while they are still
  // under way, and the later answer must win.
  void contents.load("a");
  void tree.list("");
  name = "whole";
  await Promise.all([contents.load("a", { force: true }), tree.refresh("")]);
  expect(contents.get("a")?.content?.content).toBe("whole");
  expect(tree.children("").map(({ path }) => path)).toEqual(["whole"]);
});

test("a file that went isn't read again: who shows it keeps it, who opens it later is told", async () => {
  const disk: Record<string, string> = { "a.md": "un", "b.md": "deux" };
  const { file, tell, callsOf, close } = await open(disk);
  const textOf = (path: string) => file.get(path)?.content?.content;
  await Promise.all(Object.keys(disk).map((path) => file.load(path)));
  // The effect stands for a screen that shows a.md: reading the content inside it joins the file's
  // audience until leave disposes the root.
  const leave = createRoot((dispose) => {
    createEffect(() => textOf("a.md"));
    return dispose;
  });
  delete disk["a.md"];
  disk["b.md"] = "trois";
  tell("a.md", "unlink");
  tell("b.md", "change");
  await vi.waitFor(() => expect(textOf("b.md")).toBe("trois"));
  // Three reads are the two first loads and the one for the changed b.md. The removed a.md keeps
  // "un" because the effect still shows it.
  expect([textOf("a.md"), callsOf("file.read").length]).toEqual(["un", 3]);

  // With the effect gone, the second unlink drops the content and sets loaded to false. That lets
  // the next plain load ask the server again, which answers 404 and sets isMissing.
  leave();
  tell("a.md", "unlink");
  await vi.waitFor(() => expect(textOf("a.md")).toBeUndefined());
  await file.load("a.md");
  expect(file.get("a.md")).toMatchObject({ isMissing: true });
  close();
});

test("contents read longest ago make room for the 41st", async () => {
  // One more than the 40 entries the cache holds; the texts are far too short to reach its limit
  // in bytes.
  const names = Array.from({ length: 41 }, (_, index) => `${index}.md`);
  const { file, close } = await open(Object.fromEntries(names.map((name) => [name, name])));
  for (const name of names.slice(0, 40)) await file.load(name);
  // More than a check: get moves 0.md to the end of the cache's order, which leaves 1.md as the
  // oldest when 40.md comes in.
  expect(file.get("0.md")?.loaded).toBe(true);
  await file.load("40.md");
  expect(["0.md", "1.md", "2.md"].map((name) => file.get(name)?.loaded)).toEqual([
    true,
    false,
    true,
  ]);
  close();
});

test("the tree follows the folders that are open, and forgets what went with a folder", async () => {
  const disk: Record<string, string | null> = {
    vues: null,
    "vues/tva": null,
    "vues/tva/a.mdx": "",
    "b.md": "",
  };
  const { file, tell, callsOf, close } = await open(disk);
  const names = (dir: string) => file.tree.children(dir).map(({ name }) => name);
  // Three listings, one for each level; "vues/" is asked for with a slash and read back below as
  // "vues".
  for (const dir of ["", "vues/", "vues/tva"]) await file.tree.list(dir);
  expect([names(""), names("vues"), names("vues/tva")]).toEqual([
    ["vues", "b.md"],
    ["tva"],
    ["a.mdx"],
  ]);

  disk["vues/c.mdx"] = "";
  tell("vues/c.mdx", "add");
  // Neither "pieces/new" nor anything above it but the root was listed, so this event causes no
  // request. The four listings are the three first ones and the refresh of "vues".
  tell("pieces/new/d.pdf", "add");
  await vi.waitFor(() => expect(names("vues")).toEqual(["tva", "c.mdx"]));
  expect(callsOf("file.list")).toHaveLength(4);

  for (const path of Object.keys(disk)) if (path.startsWith("vues")) delete disk[path];
  // One event for the folder is enough: its parent, the root, is listed again, and the entries
  // below "vues" go with it. The old listing of "vues/tva" may still name a.mdx, but children
  // skips paths that have no entry.
  tell("vues", "unlink");
  await vi.waitFor(() => expect(names("")).toEqual(["b.md"]));
  expect(names("vues/tva")).toEqual([]);
  close();
});

test("a file that can't be read says why; the next try may succeed", async () => {
  const disk: Record<string, string> = {};
  const { file, close } = await open(disk);
  await file.load("a.md");
  expect(file.get("a.md")).toMatchObject({
    loading: false,
    error: expect.stringContaining("introuvable"),
  });
  disk["a.md"] = "là";
  // No force is needed, since a failed read never set loaded. The error is cleared as the new read
  // starts.
  await file.load("a.md");
  expect(file.get("a.md")).toMatchObject({ loaded: true });
  expect(file.get("a.md")?.error).toBeUndefined();
  expect(await file.searchFiles("a.")).toEqual(["a.md"]);
  close();
});

test("selected lines are kept from the first to the last, for each session", async () => {
  const items: Record<string, string> = {};
  const { file, go, close } = await open({}, items);
  file.setSelectedLines("a.md", { start: 9, end: 3, side: "deletions", endSide: "additions" });
  file.setScrollTop("a.md", 120);
  const lines = { start: 3, end: 9, side: "additions", endSide: "deletions" };
  expect(file.selectedLines(`${folder}/a.md`)).toEqual(lines);
  go(path.replace("ses_1", "ses_2"));
  await vi.waitFor(() => expect(file.selectedLines("a.md")).toBeUndefined());
  // The items stand for the storage; the views must have reached them before the window closes, as
  // the next one is opened on the same record.
  await vi.waitFor(() => expect(JSON.stringify(items)).toContain("a.md"));
  close();

  const next = await open({}, items);
  await vi.waitFor(() => expect(next.file.selectedLines("a.md")).toEqual(lines));
  expect(next.file.scrollTop("a.md")).toBe(120);
  next.close();
});
