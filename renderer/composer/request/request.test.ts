/*
 * Round trips between the prompt in the field and the parts of a message: prompts and context
 * items go through `buildRequestParts`, and the result is read back with `extractPromptFromParts`,
 * `parseCommentNote` and `readCommentMetadata`. The fixtures are shared, and their stored places
 * are all zero, so any place expected here has been worked out from the lengths of the contents.
 * The later tables check the two text formats on their own, a comment's note and a file's address,
 * including input that has to give undefined.
 */
import { expect, test } from "vitest";
import type { Part } from "../../../platform/agent-server/client";
import { type ContextItemInput, withKey } from "../../state/prompt/context-items";
import type { Prompt } from "../../state/prompt/parts";
import { parseCommentNote, readCommentMetadata } from "./comment-notes";
import { selectionFromFileUrl } from "./file-address";
import { buildRequestParts } from "./request-parts";
import { extractPromptFromParts } from "./sent-prompt";

const lines = (startLine: number, endLine: number) => ({
  startLine,
  startChar: 0,
  endLine,
  endChar: 0,
});

const build = (prompt: Prompt, context: ContextItemInput[] = []) =>
  buildRequestParts({
    prompt,
    context: context.map(withKey),
    sessionID: "ses_1",
    messageID: "msg_1",
    sessionDirectory: "/w/",
  });

const said = (content: string) => ({ type: "text" as const, content, start: 0, end: 0 });
const releve = {
  type: "file" as const,
  path: "a b/releve.csv",
  content: "@a b/releve.csv",
  selection: lines(2, 9),
  start: 0,
  end: 0,
};
const annotator = {
  type: "agent" as const,
  name: "lecteur",
  content: "@lecteur",
  start: 0,
  end: 0,
};
const photo = {
  type: "image" as const,
  id: "prt_photo",
  filename: "ticket.png",
  mime: "image/png",
  dataUrl: "data:image/png;base64,AA==",
};

// Places add up over the contents: 8 characters of text, then 15 of the file's pill make 23, 6
// more make 29, and the agent's 8 end at 37.
test("a prompt comes back from its message as it was written", () => {
  const prompt = [said("Corrige "), releve, said(" avec "), annotator, photo];
  const { requestParts, optimisticParts } = build(prompt);
  expect(requestParts.map((part) => ("url" in part ? part.url : part.type))).toEqual([
    "text",
    "file:///w/a%20b/releve.csv?start=2&end=9",
    "agent",
    photo.dataUrl,
  ]);
  // The directory has no slash at its end here, while the parts were built with one; both must
  // lead to the same relative path.
  const back = extractPromptFromParts(optimisticParts, { directory: "/w" });
  expect(back).toEqual([
    { ...said("Corrige "), end: 8 },
    { ...releve, start: 8, end: 23 },
    { ...said(" avec "), start: 23, end: 29 },
    { ...annotator, start: 29, end: 37 },
    { ...photo, id: requestParts.at(-1)?.id },
  ]);
});

test("pills are found again when the text has moved, and dropped when it lacks them", () => {
  const { optimisticParts } = build([said("Lis "), releve, annotator]);
  // The file's pill was stored at 4 to 19, but in the new text its content begins at 9. The
  // agent's content is gone from it, so that pill is left out.
  const moved = optimisticParts.map((part) =>
    part.type === "text" ? { ...part, text: `Bon, lis ${releve.content} vite` } : part,
  );
  expect(extractPromptFromParts(moved, { directory: "/w" })).toMatchObject([
    { content: "Bon, lis " },
    { type: "file", start: 9, end: 24 },
    { content: " vite" },
  ]);
  // A data address without a source is read as an image. With no text part at all, the prompt
  // still begins with an empty text.
  const other = { ...photo, type: "file", url: photo.dataUrl } as unknown as Part;
  expect(extractPromptFromParts([other])).toMatchObject([{ content: "" }, { type: "image" }]);
});

test("lines go once, and once more with each comment, with the files that it names", () => {
  const { selection, path } = releve;
  const comment = "voir @notes/a.md, (@b.txt) et b@c.fr.";
  const { requestParts } = build(
    [releve],
    [
      { type: "file", path, selection },
      { type: "file", path: "x.csv", selection: lines(5, 3) },
      { type: "file", path: "x.csv", selection: lines(5, 3), preview: "…" },
      { type: "file", path: "x.csv", selection: lines(5, 3), comment: ` ${comment} ` },
      { type: "file", path: "/w/b.txt" },
    ],
  );
  // The note puts the lines in ascending order, whereas the address and the metadata keep 5 to 3
  // as selected. Reading the note back therefore gives 3 to 5.
  const note = `The user made the following comment regarding lines 3 through 5 of x.csv: ${comment}`;
  expect(
    requestParts.map((part) => ("url" in part ? part.url : "text" in part && part.text)),
  ).toEqual([
    releve.content,
    "file:///w/a%20b/releve.csv?start=2&end=9",
    "file:///w/x.csv?start=5&end=3",
    note,
    "file:///w/x.csv?start=5&end=3",
    "file:///w/notes/a.md",
    "file:///w/b.txt",
  ]);
  const carried = requestParts.find((part) => "metadata" in part);
  expect(readCommentMetadata(carried && "metadata" in carried && carried.metadata)).toEqual({
    path: "x.csv",
    selection: lines(5, 3),
    comment,
  });
  expect(parseCommentNote(note)).toEqual({ path: "x.csv", selection: lines(3, 5), comment });
});

// The path ends at the first colon, so a comment may hold colons and line breaks of its own.
test.each([
  ["line 4 of a: b: c\nd", { path: "a", selection: lines(4, 4), comment: "b: c\nd" }],
  ["this file of a.md: b", { path: "a.md", comment: "b" }],
  ["line x of a: b", undefined],
])("a note on %j", (rest, read) => {
  expect(parseCommentNote(`The user made the following comment regarding ${rest}`)).toEqual(read);
});

test.each([
  ["file:///a?start=2&end=9", lines(2, 9)],
  ["file:///a?start=x", undefined],
  ["file:///a", undefined],
])("%s names lines", (url, selection) => {
  expect(selectionFromFileUrl(url)).toEqual(selection);
});
