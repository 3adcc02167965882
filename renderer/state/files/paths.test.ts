/*
 * Pins how paths are recognised in the forms that users, addresses, tabs and git give them, and
 * how they are written back as addresses.
 */
import { expect, test } from "vitest";
import { createPathHelpers, encodeFilePath, unquoteGitPath } from "./paths";

// Each row holds root, input and expected path. "/w/1234567890/x" only shares its first characters
// with the root, so it isn't cut there and loses just its leading slash. A Windows root is
// compared without regard to case, but the rest keeps the input's capitals.
test.each([
  ["/w/123456789", "/w/123456789/pieces/a.pdf", "pieces/a.pdf"],
  ["/w/123456789", "file:///w/123456789/pieces/a.pdf", "pieces/a.pdf"],
  ["/w/123456789", "./pieces/a.pdf", "pieces/a.pdf"],
  ["/w/123456789", "pieces/a.pdf?mode=code#L3", "pieces/a.pdf"],
  ["/w/123456789", "file://vues/synth%C3%A8se?mode=code", "vues/synthèse"],
  ["/w/123456789", "/w/1234567890/x", "w/1234567890/x"],
  ["/w/123456789", "/w/123456789", ""],
  ["/w/123456789", "pieces/Facture #12.pdf", "pieces/Facture #12.pdf"],
  ["/w/123456789", "pieces/Inv.No#1234.pdf", "pieces/Inv.No#1234.pdf"],
  ["/w/123456789", "pieces/Inv.No#1234.pdf#L3", "pieces/Inv.No#1234.pdf"],
  ["/w/123456789", "pieces/100 % remise?.pdf", "pieces/100 % remise?.pdf"],
  ["/w/123456789", "pieces/Facture%20mai.pdf", "pieces/Facture%20mai.pdf"],
  ["C:\\Users\\X", "c:/users/x/Docs/A.txt", "Docs/A.txt"],
  ["C:\\Users\\X", "file:///C:/Users/X/Docs/a%20b.txt", "Docs/a b.txt"],
])("in %s, %s is the file %s", (root, input, path) => {
  expect(createPathHelpers(() => root).normalize(input)).toBe(path);
});

// The tab encodes "%", "#" and "?", so cutting the query and decoding once gives the name back
// unchanged.
test("a file's tab gives back its path, whatever signs its name holds", () => {
  const { tab, pathFromTab, normalize } = createPathHelpers(() => "/w/123456789");
  const path = "pièces/Facture%20n #12 ?.pdf";
  expect(pathFromTab(tab(`/w/123456789/${path}`))).toBe(path);
  expect(normalize(path)).toBe(path);
  expect(pathFromTab("doc://12")).toBeUndefined();
});

test.each([
  ["C:\\a b\\c", "/C:/a%20b/c"],
  ["pieces/a b.pdf", "pieces/a%20b.pdf"],
])("%s is addressed as %s", (path, address) => {
  expect(encodeFilePath(path)).toBe(address);
});

// Octal escapes are bytes: \303\250 together make one "è". Text without surrounding quotes keeps
// its backslashes.
test.each([
  ['"pi\\303\\250ces/a\\tb.pdf"', "pièces/a\tb.pdf"],
  ['"é \\"x\\" \\\\ y"', 'é "x" \\ y'],
  ['"a\\"', "a\\"],
  ["a\\303", "a\\303"],
])("git's %s names %s", (quoted, path) => {
  expect(unquoteGitPath(quoted)).toBe(path);
});
