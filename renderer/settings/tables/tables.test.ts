/*
 * Checks the helpers for rules, bank accounts and periods by calling them directly, without a
 * window or stored data. The cases lean on the edges: titles without letters, missing values and
 * dates, and account numbers one digit too long.
 */
import { expect, test } from "vitest";
import { FEC_ACCOUNT_PATTERN, normalizeIban } from "./banks";
import { buildListCondition, conditionListValues, formatValue, generateKey } from "./conditions";
import {
  compareIsoAsc,
  containsPeriod,
  initializePeriodMonthLabel,
  periodStateManagementLabel,
} from "./periods";

// Signs between words leave no trace of their own: " & " becomes a single underscore, and the last
// "!" adds none.
test.each([
  ["Frais de réception", "frais_de_reception"],
  ["Été 2025 & Noël !", "ete_2025_noel"],
  ["!!!", "custom_rule"],
])("the rule %s is kept as %s", (title, key) => {
  expect(generateKey(title)).toBe(key);
});

test("a condition's values are one or many, as its operator wants", () => {
  expect(buildListCondition("type", ["a", "b"]).value).toBe("a");
  const many = buildListCondition("type", ["a", "b"], "any");
  expect([conditionListValues(many), conditionListValues({})]).toEqual([["a", "b"], []]);
  // 0 is there because a test for falsy values would turn it into empty text.
  expect([true, undefined, ["a", "b"], 0].map(formatValue)).toEqual(["Oui", "", "a, b", "0"]);
});

test("an IBAN may be typed as it is printed; the account is one of the banks'", () => {
  // The no-break space counts as whitespace for `\s`, so it goes like the plain ones.
  expect(normalizeIban(" fr76 3000\u00a04000 ")).toBe("FR7630004000");
  // After 512 come at most five digits: eight in all pass, nine don't.
  const accounts = ["512", "51200000", "512000000", "411"];
  expect(accounts.map((code) => FEC_ACCOUNT_PATTERN.test(code))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test("periods stand under their exercise, and say who looks after them", () => {
  // The missing end counts as 9999-12-31, so a period that ends on 2025-06-30 lies within. The VAT
  // period doesn't contain itself, though its dates fit, because its type is not EXERCICE.
  const exercise = { id: "1", type: "EXERCICE", start_date: "2025-01-01", end_date: null };
  const vat = { id: "2", type: "TVA", start_date: "2025-04-01", end_date: "2025-06-30" };
  expect([containsPeriod(exercise, vat), containsPeriod(vat, vat)]).toEqual([true, false]);
  expect(compareIsoAsc(undefined, "2025-01-01")).toBe(1);
  expect(initializePeriodMonthLabel("2024-03")).toBe("mars 2024");
  // Management elsewhere wins over the stage, so the second text doesn't say that the period is
  // closed.
  const states = [false, true].map((managed_externally) =>
    periodStateManagementLabel({ stage: "closed", managed_externally, is_undecided: false }),
  );
  expect(states).toEqual(["Clôturée, gérée par Tolvo", "Écartée du workflow, gérée ailleurs"]);
});
