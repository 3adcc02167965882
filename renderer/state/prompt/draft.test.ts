/*
 * Drives the context items of one draft session through adding, updating, removing and replacing,
 * then compares prompts by value. The items build on each other within the first test, so the
 * order of its calls matters.
 */
import { expect, test } from "vitest";
import { desktopWith, underPlatform } from "../../foundation/testing/under-platform";
import type { ContextItemInput } from "./context-items";
import { createPromptSession } from "./draft";
import { isPromptEqual, type PromptPart } from "./parts";

const lines = (startLine: number, fields: Partial<ContextItemInput> = {}): ContextItemInput => ({
  type: "file",
  path: "a.md",
  selection: { startLine, startChar: 0, endLine: startLine, endChar: 0 },
  ...fields,
});

test("lines are attached once, and once for each comment on them", async () => {
  const draft = underPlatform(desktopWith({}), () => createPromptSession("local", { dir: "YQ" }));
  await draft.ready.promise;
  const { context } = draft;
  const said = () =>
    context.items().map(({ comment = "", selection }) => `${selection?.startLine}${comment}`);
  // Keys use the trimmed comment, so undefined and " " share one, as do "!" and "! ". Five
  // additions leave three items, and the first of each pair stays.
  for (const comment of [undefined, " ", "!", "! ", "?"]) context.add(lines(1, { comment }));
  expect(said()).toEqual(["1", "1!", "1?"]);

  context.add(lines(2, { comment: "!", commentID: "c1" }));
  // With a commentID the key holds the id instead of the text, so this second addition is refused
  // and "!" stays until the update.
  context.add(lines(2, { comment: "?", commentID: "c1" }));
  context.updateComment("a.md", "c1", { comment: "!!" });
  expect(said()).toEqual(["1", "1!", "1?", "2!!"]);
  context.removeComment("a.md", "c1");
  context.replaceComments([lines(3, { comment: "!" })]);
  expect(said()).toEqual(["1", "3!"]);
});

const file = (fields: Partial<PromptPart> = {}) =>
  ({ type: "file", path: "a.md", content: "@a.md", start: 0, end: 5, ...fields }) as PromptPart;
const selection = { startLine: 1, startChar: 0, endLine: 2, endChar: 0 };

test("prompts are the same when they say the same", () => {
  // Offsets aren't compared, only path and selection.
  expect(isPromptEqual([file()], [file({ start: 9 })])).toBe(true);
  expect(isPromptEqual([file({ selection })], [file({ selection: { ...selection } })])).toBe(true);
  expect(isPromptEqual([file({ selection })], [file()])).toBe(false);
  expect(isPromptEqual([file()], [file(), file()])).toBe(false);
});
