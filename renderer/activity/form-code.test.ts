/*
 * Checks that a code is trimmed and put in capitals, that a single visible form replaces a group's
 * code while several don't, and that nothing gives null.
 */
import { expect, test } from "vitest";
import { declarationPresentationFormCode } from "./form-code";

test.each([
  [{ form_code: " ca3 " }, "CA3"],
  [{ form_code: "CA3", params: { visible_forms: "2033-A" } }, "CA3"],
  [{ form_code: "LIASSE_RSI", params: { visible_forms: ["2033-a"] } }, "2033-A"],
  [{ form_code: "LIASSE_RSI", params: { visible_forms: "2033-A, 2033-B" } }, "LIASSE_RSI"],
  [{ params: { visible_forms: "2065," } }, "2065"],
  [{}, null],
])("%o is the form %s", (presentation, code) => {
  expect(declarationPresentationFormCode(presentation)).toBe(code);
});
