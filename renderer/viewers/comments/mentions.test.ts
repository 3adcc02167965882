/*
 * Checks how a mention is found before the caret and how a picked path replaces it.
 */
import { expect, test } from "vitest";
import { currentMention, selectMention } from "./mentions";

// The last "@" counts, even inside a word, and a space ends the mention.
test.each([
  ["voir @exports/no", { query: "exports/no", start: 5, end: 16 }],
  ["a@b", { query: "b", start: 1, end: 3 }],
  ["@", { query: "", start: 0, end: 1 }],
  ["@a@b", { query: "b", start: 2, end: 4 }],
  ["voir @notes ", undefined],
  ["voir", undefined],
])("with the caret at the end of %j", (text, mention) => {
  expect(currentMention(text, text.length)).toEqual(mention);
});

test("a picked path takes the place of what was typed, and what follows stays", () => {
  const text = "voir @no, puis payer";
  const mention = currentMention(text, 8);
  if (!mention) throw new Error("no mention");
  expect(selectMention(text, mention, "notes.txt")).toEqual({
    text: "voir @notes.txt , puis payer",
    caret: 16,
  });
});
