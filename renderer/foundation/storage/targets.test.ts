/*
 * Pins the store names and targets that the builders compute: as literal names where files on disk
 * depend on them, by comparison where it matters that two folders share a store or don't. No
 * storage is opened.
 */
import { expect, test } from "vitest";
import { checksum, draftStorage, legacyWorkspaceStorage, Persist } from "./targets";

test("store names keep to the form on users' disks", () => {
  expect(checksum("abc")).toBe("7aigaz");
  expect(draftStorage("")).toBe("ferrolin.draft.draft.0.dat");
  expect(Persist.workspace("", "view").storage).toBe("ferrolin.workspace.workspace.0.dat");
});

test("one folder written in two ways has one store, and knows the stores of older releases", () => {
  const windows = Persist.workspace("C:\\Users\\Ana\\books", "view");
  expect(Persist.workspace("C:/Users/Ana/books/", "view").storage).toBe(windows.storage);
  // The path as written and the backslash form of its key are the same text here, so one older
  // name remains.
  expect(legacyWorkspaceStorage("C:\\Users\\Ana\\books")).toHaveLength(1);
  expect(legacyWorkspaceStorage("/home/ana/books")).toBeUndefined();
});

test("a remote server's values stand apart and read nothing of the local ones", () => {
  // `["old"]` is passed in so that the last check can see it dropped for a remote scope.
  const remote = Persist.serverWorkspace("http://b", "/books", "view", ["old"]);
  expect(remote.storage).not.toBe(Persist.workspace("/books", "view").storage);
  expect([remote.legacy, remote.legacyStorageNames]).toEqual([undefined, undefined]);
});
