/*
 * Checks how a newly chosen invoice is found among the lines of an entry, and when the proposed
 * ending may replace those lines.
 */
import { expect, test } from "vitest";
import { chosenInvoice, endingInstead } from "./ended-invoice";

const lines = (...accounts: readonly string[]) => accounts.map((compte) => ({ compte }));
const ending = lines("654", "44571", "411");

test("the invoice that is chosen in a line is the one to end, by what was typed there", () => {
  const before = [
    { compte: "654", debit: "300" },
    { compte: "411", credit: "300" },
  ];
  // `with` makes a copy, so `before` still lacks the invoice; that difference is how the line is
  // found.
  const rows = before.with(1, { compte: "411", credit: "300", document_id: "F-1" } as never);
  const column = "document_id";
  expect(chosenInvoice(column, before, rows)).toEqual({ document_id: "F-1", montant: 300 });
  expect(chosenInvoice(column, rows, rows)).toBeUndefined();
});

// Lines give way when they are no more than the ending's three and each has an empty account or
// one of its accounts. 491 is none of them, so that entry stays.
test.each([
  ["the two that were proposed", lines("654", "411"), true],
  ["one without its account", lines("", "411"), true],
  ["one of somebody's own", lines("491", "411"), false],
])("its entry takes the place of lines such as %s", (_, rows, isReplaced) => {
  const told = endingInstead(rows, ending, "Perte")?.map(({ compte }) => compte);
  expect(told).toEqual(isReplaced ? ["654", "44571", "411"] : undefined);
});
