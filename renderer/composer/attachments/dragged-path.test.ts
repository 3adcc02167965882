/*
 * Checks the two pure steps from a dropped file to the prompt: reading a path out of a "file:"
 * address, and adding a reference with the caret kept in the right place.
 */
import { expect, test } from "vitest";
import { tolvoChatDropReference } from "../../state/prompt/dropped-files";
import { promptText } from "../../state/prompt/parts";
import { tolvoFileUriToPath } from "./dragged-path";
import { appendTolvoChatDropReference } from "./reference";

// The bare "100%" is no valid escape and must come through as it is. Another scheme gives
// undefined, not a path.
test.each([
  ["file:///C:/Users/a/x.pdf", "C:/Users/a/x.pdf"],
  ["file://srv/share/x.pdf", "//srv/share/x.pdf"],
  ["file:///home/a/b%20c.txt", "/home/a/b c.txt"],
  ["file:C:\\x.pdf", "C:\\x.pdf"],
  ["file:exports/remise 100%.csv", "exports/remise 100%.csv"],
  ["https://a.fr/x.pdf", undefined],
])("%s is the file %s", (address, path) => {
  expect(tolvoFileUriToPath(address)).toBe(path);
});

const zip = tolvoChatDropReference({ path: "/d/a.zip", kind: "archive", extractedPath: "/d/a" });

// In the empty field the caret ends at zip.length + 1: past the reference and its line feed.
test.each([
  ["in a sentence", "Voici la ", 9, `Voici la \n${zip}`, 9],
  ["on an empty last line", "Voici :\n", 8, `Voici :\n${zip}\n`, 8 + zip.length + 1],
  ["in an empty field", "", 0, `${zip}\n`, zip.length + 1],
])("with the caret %s a file stands on a line of its own", (_, text, caret, whole, after) => {
  const before = [{ type: "text" as const, content: text, start: 0, end: text.length }];
  const next = appendTolvoChatDropReference(before, zip, caret);
  expect(promptText(next.prompt)).toBe(whole);
  expect(next.caret).toBe(after);
});
