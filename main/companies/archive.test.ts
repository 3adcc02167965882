/*
 * Checks that localPath replaces a colon on Windows and keeps it on a Mac.
 */
import { expect, test } from "vitest";
import { localPath } from "./archive";

test.each([
  ["darwin", "pieces/Facture 12:2025.pdf"],
  ["win32", "pieces/Facture 12_2025.pdf"],
] as const)("on %s a file of an archive comes to %s", (platform, path) => {
  expect(localPath("pieces/Facture 12:2025.pdf", platform)).toBe(path);
});
