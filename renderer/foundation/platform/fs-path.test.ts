/*
 * Checks that the base alone decides the separator, a mixed one getting a slash, and that joints
 * are not doubled.
 */
import { expect, test } from "vitest";
import { joinFsPath } from "./fs-path";

test.each([
  ["/home/ana/books/", ["/views", "a.mdx"], "/home/ana/books/views/a.mdx"],
  ["C:\\Users\\Ana\\", ["views", "a.mdx"], "C:\\Users\\Ana\\views\\a.mdx"],
  ["C:/Users\\Ana", ["views"], "C:/Users\\Ana/views"],
])("%s with %o is %s", (base, segments, path) => {
  expect(joinFsPath(base, ...segments)).toBe(path);
});
