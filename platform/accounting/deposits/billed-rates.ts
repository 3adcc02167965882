import type { AmountLine } from "../pieces/facts";
import { groupBy } from "../records/group";
import { add, type Cents, inProportion, noCents, subtract } from "../records/money";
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
  const rates = [...groupBy(billed, ({ vatRate }) => vatRate)].filter(
    ([, own]) => priceOf(own) > 0,
  );
  if (!first || rates.length === 0) return deposit;
  const prices = inProportion(
    priceOf(deposit),
    rates.map(([, own]) => priceOf(own)),
  );
  const parts = rates.map(([vatRate, own], place) => {
    const price = prices[place] ?? noCents;
    const net = Math.round((netOf(own) * price) / priceOf(own)) as Cents;
    return { ...first, vatRate, net, vat: subtract(price, net) };
  });
  const isSame =
    parts.length === deposit.length &&
    parts.every(({ vatRate, net }) =>
      deposit.some(
        (line) => line.vatRate === vatRate && Math.abs(subtract(line.net, net)) <= rounding,
      ),
    );
  return isSame ? deposit : parts;
}
