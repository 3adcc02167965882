/*
 * Checks names by form code, with stray blanks, small letters, unknown codes and absent ones.
 */
import { expect, test } from "vitest";
import {
  getFiscalFormActionTargetLabel,
  getFiscalFormShortLabel,
  summarizeFiscalFormCodes,
} from "./fiscal-forms";

test("forms are named in French, unknown ones by their code", () => {
  expect([" ca3 ", "xyz", null].map(getFiscalFormShortLabel)).toEqual(["TVA (CA3)", "XYZ", ""]);
  expect(getFiscalFormActionTargetLabel("XYZ")).toBe("la déclaration XYZ");
  // The repeated group and the absent code fall out; the first-seen order stays.
  expect(summarizeFiscalFormCodes(["CA3", "3514", "2571", undefined, "CA3"])).toEqual([
    "TVA",
    "Acompte IS",
  ]);
});
