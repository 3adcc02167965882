/*
 * Checks which boxes of the simplified annual return the user is still asked to fill in, and that
 * a question goes away once its box is answered. Facts are built with only the fields that the
 * tested questions read, hence the casts; the questions left out stay silent because their fields
 * are undefined.
 */
import { expect, test } from "vitest";
import { amountsToTell } from "./amounts-to-tell";
import type { ReturnFacts } from "./return-facts";

test.each([
  [0, ["divers"]],
  [980, []],
])("sales that no year has taxed are asked for until they are added: %i", (amount, expected) => {
  // With 0 in the box, less than the 980 is added and it is asked for; at 980 nothing is missing.
  const facts = {
    form_code: "LIASSE_RSI",
    income_category: "BIC",
    cells: [{ form_code: "2033B", cell_ref: "divers", amount }],
    sales_across: { since: "2027-01-01", never_taxed: 980, taxed_twice: 0 },
  } as unknown as ReturnFacts;
  expect(amountsToTell(facts).map(({ cell_ref }) => cell_ref)).toEqual(expected);
});

test("the year's VAT is asked for where balances came within it, box by box", () => {
  const asked = (told: readonly string[]) => {
    const vat_before_balances = { since: "2026-10-01", told };
    const facts = { form_code: "LIASSE_RSI", cells: [], vat_before_balances };
    return amountsToTell(facts as unknown as ReturnFacts).map(({ cell_ref }) => cell_ref);
  };
  expect([asked([]), asked(["374"]), asked(["374", "378"])]).toEqual([["374", "378"], ["378"], []]);
});

test("who holds the company, and what it holds, is asked for until it is told", () => {
  const asked = (...told: readonly string[]) => {
    const cells = [
      ...["901", "902", "903", "904"].map((cell_ref) => ["2033F", cell_ref]),
      ["2033G", "905"],
    ].map(([form_code, cell_ref = ""]) => ({
      form_code,
      cell_ref,
      amount: told.includes(cell_ref) ? 1 : null,
    }));
    const facts = { form_code: "LIASSE_RSI", cells, has_partners: true };
    return amountsToTell(facts as unknown as ReturnFacts).map(({ cell_ref }) => cell_ref);
  };
  // Persons come before companies, and the holdings last. Once 903 and 904 are told, companies are
  // no longer asked for.
  expect(asked()).toEqual(["903", "904", "901", "902", "905"]);
  expect([asked("903", "904"), asked("903", "904", "905")]).toEqual([["905"], []]);
  // How many there are is half an answer.
  expect(asked("903", "905")).toEqual(["904"]);
});
