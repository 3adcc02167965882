/*
 * Checks what an unfinished invoice comes to, in cents, and which addresses it still lacks.
 */
import { expect, test } from "vitest";
import { invoiceTotals, missingAddresses } from "./invoice-total";

const amounts = (values: Parameters<typeof invoiceTotals>[0]) => {
  const totals = invoiceTotals(values);
  // Passes undefined on, so that a total that can't be told differs from zeros.
  return totals && [totals.net, totals.vat, totals.gross];
};
const line = { quantity: "3", unit_price: "33,33", vat_rate: null };

// In the first case 3 × 33,33 is 99,99 and a line without quantity counts once: 109,99. A null
// rate is taxed at 20 %, so VAT is 20,00 + 0,55.
test.each([
  [{ lines: [line, { unit_price: 10, vat_rate: "5,5" }] }, [109_99, 20_55, 130_54]],
  [{ lines: [line], charges_vat: false }, [99_99, 0, 99_99]],
  [{ lines: [line, { unit_price: "12,5x" }] }, undefined],
  [{ lines: [] }, [0, 0, 0]],
])("an invoice of %j comes to %j while it is typed", (values, told) => {
  expect(amounts(values)).toEqual(told);
});

test.each([
  [{ buyer_name: "Hôtel Bellevue", seller_is_addressed: true }, ["l’adresse du client"]],
  [{ seller_is_addressed: false }, ["l’adresse de votre société"]],
  [{ buyer_name: "Hôtel Bellevue", buyer_city: "Brest" }, []],
])("an invoice with %j lacks %j", (values, missing) => {
  expect(missingAddresses(values)).toEqual(missing);
});
