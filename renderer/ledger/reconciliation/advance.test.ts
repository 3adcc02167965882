/*
 * Checks how an advance is recognized in a bank's text and turned into an invoice line.
 */
import { expect, test } from "vitest";
import { advanceInvoice, saysAdvance } from "./advance";

test("an advance that the bank names is billed to the cent of what came in", () => {
  expect(["VIR LE PHARE ACOMPTE 30%", "VIR MOREL ARRHES", "VIR ACOMPTA"].map(saysAdvance)).toEqual([
    true,
    true,
    false,
  ]);
  // 500 / 1.2 is 416.6667 at four decimals, and with 20% VAT that rounds to 500.00 again.
  expect(advanceInvoice({ amount: 500 }, 20)).toMatchObject({
    is_deposit: true,
    lines: [{ unit_price: 416.6667, vat_rate: 20 }],
  });
});
