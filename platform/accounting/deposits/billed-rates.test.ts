/*
 * Checks when a deposit takes over the VAT rates of what was billed, and when it keeps its own.
 */
import { expect, test } from "vitest";
import type { AmountLine } from "../pieces/facts";
import { type Cents, share } from "../records/money";
import { atRatesOf } from "./billed-rates";

const linesAt = (...nets: readonly (readonly [vatRate: number, net: number])[]): AmountLine[] =>
  nets.map(([vatRate, net]) => ({
    description: undefined,
    category: undefined,
    vatRate,
    net: net as Cents,
    vat: share(net as Cents, vatRate),
  }));

test.each([
  ["its bill", linesAt([20, 10_500]), linesAt([20, -10_500])],
  // What is cumulated was billed at these rates by several invoices.
  ["the invoice, which takes off more", linesAt([20, 5000]), linesAt([10, -11_000], [20, -416])],
])("a deposit comes off at the rates of %s", (_, billed, expected) => {
  // In cents with VAT, this is about 12,599: next to the 12,600 of the first bill, but far from
  // the 6,000 of the second.
  const deposit = linesAt([10, -11_000], [20, -416]);
  expect(atRatesOf(billed, deposit)).toEqual(expected);
});
