import { isGoodsSold } from "../core/accounts";
import type { Reader } from "../core/database";
import type { AmountLine } from "../pieces/facts";
import { type Cents, noCents, subtract } from "../records/money";
import type { TaxedPart } from "./vat-inside";

/** Told of goods that were bought without VAT to be sold again: their margin alone bears some. */
export const secondHand = "second_hand";

/** Among the answers to what was sold without VAT, where it was goods. */
export async function secondHandChoice(tx: Reader, lines: readonly AmountLine[]) {
  const goods = await tx.first(
    `SELECT 1 FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND code = ANY ($1) AND ${isGoodsSold("counter_account_code")}`,
    [lines.map(({ category }) => category)],
  );
  return goods ? [{ value: secondHand, label: "Biens d’occasion achetés à des particuliers" }] : [];
}

/** A price in what it brought beyond the cost, and the rest. Who sold at a loss owes no VAT, and gets none back. */
export function partsOnMargin(price: Cents, cost: Cents, vatRate: number): readonly TaxedPart[] {
  const margin = price > cost ? subtract(price, cost) : noCents;
  const parts = [
    { vatRate, size: margin },
    { vatRate: 0, size: subtract(price, margin) },
  ];
  return parts.filter(({ size }) => size > 0);
}
