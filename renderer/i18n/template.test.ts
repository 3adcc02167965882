/*
 * Pins how placeholders are filled: spaces inside the braces don't matter, a missing value leaves
 * nothing, null is written out, and filled-in text isn't searched again.
 */
import { expect, test } from "vitest";
import { resolveTemplate } from "./template";

test.each([
  ["in {{seconds}}s", { seconds: 0 }, "in 0s"],
  ["in {{ seconds }}s", { seconds: 5 }, "in 5s"],
  ["in {{seconds}}s", {}, "in s"],
  ["in {{seconds}}s", undefined, "in {{seconds}}s"],
  [
    "{{line}} - attempt #{{attempt}}",
    { line: "{{attempt}}", attempt: null },
    "{{attempt}} - attempt #null",
  ],
])("%s with %o", (text, values, filled) => {
  expect(resolveTemplate(text, values)).toBe(filled);
});
