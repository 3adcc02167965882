/*
 * Checks which icon a path gets, for files and for folders closed and open, and then that the
 * sprite and the name tables agree. The sprite is read as raw text, so no browser is needed.
 */
import { expect, test } from "vitest";
import sprite from "../../public/icons/file-icons.svg?raw";
import { chooseIconName, ICON_MAPS } from "./file-icon-name";

// Covers both slashes, capitals, endings of several parts and a bare "csv", which counts as an
// ending. A name such as "constructor" has to find nothing, as it would not in a plain object.
test.each([
  ["C:\\projects\\README.md", "Readme"],
  ["src/App.TSX", "React_ts"],
  ["types.d.ts", "TypescriptDef"],
  ["app.js.map", "JavascriptMap"],
  ["foo.test.ts", "TestTs"],
  ["archive.tar.gz", "Zip"],
  ["report.xlsx", "Document"],
  ["Dockerfile", "Docker"],
  ["csv", "Table"],
  [".env.local", "Tune"],
  [".env.staging", "Document"],
  ["notes.", "Document"],
  ["constructor", "Document"],
  ["", "Document"],
])("file %s has the icon %s", (path, icon) => {
  expect(chooseIconName(path, "file")).toBe(icon);
});

// A slash at the end doesn't hide the folder's name, and an unknown or empty name gets the plain
// folder.
test.each([
  ["a/github", "FolderGithub", "FolderGithubOpen"],
  ["Src/", "FolderSrc", "FolderSrcOpen"],
  ["tests", "FolderTest", "FolderTestOpen"],
  ["@types", "FolderTypescript", "FolderTypescriptOpen"],
  ["pieces", "Folder", "FolderOpen"],
  ["", "Folder", "FolderOpen"],
])("folder %s has the icon %s, open %s", (path, closed, open) => {
  expect(chooseIconName(path, "directory")).toBe(closed);
  expect(chooseIconName(path, "directory", true)).toBe(open);
});

test("every icon that a name can have is drawn, folders also open", () => {
  const { fileNames, fileExtensions, folderNames, defaults } = ICON_MAPS;
  const folders = [...folderNames.values()];
  const wanted = new Set([
    ...fileNames.values(),
    ...fileExtensions.values(),
    ...folders,
    ...folders.map((icon) => `${icon}Open`),
    ...Object.values(defaults),
  ]);
  const drawn = Array.from(sprite.matchAll(/<symbol id="([^"]+)"/g), ([, id]) => id);

  // The count catches a symbol drawn twice, which the sets below would hide; their equality
  // catches both missing and surplus drawings.
  expect(drawn).toHaveLength(315);
  expect(new Set(drawn)).toEqual(wanted);
});
