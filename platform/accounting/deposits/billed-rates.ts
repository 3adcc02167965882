import type { AmountLine } from "../pieces/facts";
import { groupBy } from "../records/group";
import { add, type Cents, negate, subtract } from "../records/money";
import { rounding } from "./open";

export const netOf = (lines: readonly AmountLine[]): Cents => add(...lines.map(({ net }) => net));
export const priceOf = (lines: readonly AmountLine[]): Cents =>
  add(...lines.flatMap(({ net, vat }) => [net, vat]));

/** The lines of each deposit: what was one price has a line for each rate, under the same words. */
export function byDeposit(lines: readonly AmountLine[]): readonly (readonly AmountLine[])[] {
  const deposits: AmountLine[][] = [];
  for (const line of lines) {
    const last = deposits.at(-1);
    const isOfLast = last?.every(
      ({ description, vatRate }) => description === line.description && vatRate !== line.vatRate,
    );
    if (isOfLast) last?.push(line);
    else deposits.push([line]);
  }
  return deposits;
}

/** A deposit comes off at the rates of its bill: else some of its VAT would count twice, or never. */
export function atRatesOf(
  billed: readonly AmountLine[],
  deposit: readonly AmountLine[],
): readonly AmountLine[] {
  const [first] = deposit;
  // Cumulated invoices take off more than the last one billed.
  if (!first || Math.abs(add(priceOf(billed), priceOf(deposit))) > rounding) return deposit;
  const parts = [...groupBy(billed, ({ vatRate }) => vatRate)].map(([vatRate, own]) => {
    const net = negate(netOf(own));
    return { ...first, vatRate, net, vat: subtract(negate(priceOf(own)), net) };
  });
  const isSame = parts.every(({ vatRate, net }) =>
    deposit.some(
      (line) => line.vatRate === vatRate && Math.abs(subtract(line.net, net)) <= rounding,
    ),
  );
  return isSame ? deposit : parts;
}
