import { lineData, netByRate } from "../pieces/amount-lines";
import type { AmountLine, Data, InvoiceFacts } from "../pieces/facts";
import { add, type Cents, inProportion, noCents, share, subtract, toEuros } from "../records/money";

/** The rate that an answer tells, in percent; not a number where it tells none. */
export const rateWithin = (answer = "") => Number(/^included_(.+)/.exec(answer)?.[1]);

/** VAT that a price holds: 1 000 of 6 000 at 20 %. */
export const vatWithin = (gross: Cents, rate: number): Cents =>
  subtract(gross, share(gross, 10_000 / (100 + rate)));

/** A part of a price, as large as its size beside the others. */
export interface TaxedPart {
  readonly vatRate: number;
  readonly size: number;
}

/**
 * What an invoice says once its price is known to hold VAT. What it takes off for a deposit was received without:
 * of 8 000 less 2 000, only 6 000 hold some. Where it is told of some lines alone, these hold it as a whole.
 */
export function withVatInside(
  { lines, total = noCents }: Pick<InvoiceFacts, "lines" | "total">,
  taxed: readonly TaxedPart[],
  told?: readonly AmountLine[],
): Data {
  const sold = told ?? lines.filter(({ net }) => net > 0);
  const part = told ? 100 : (100 * total) / add(...sold.map(({ net }) => net));
  const parts = lines.flatMap((line): AmountLine[] => {
    if (!sold.includes(line)) return [line];
    const gross = share(line.net, part);
    const rest = subtract(line.net, gross);
    const prices = inProportion(
      gross,
      taxed.map(({ size }) => size),
    );
    const own = taxed.map(({ vatRate }, place) => {
      const price = prices[place] ?? noCents;
      const vat = vatWithin(price, vatRate);
      return { ...line, net: subtract(price, vat), vat, vatRate };
    });
    return [...own, ...(rest > 0 ? [{ ...line, net: rest }] : [])];
  });
  return {
    montants: {
      ttc: toEuros(total),
      has_taxes: true,
      // Tills round the VAT of each article: theirs stays.
      ...(told && { tva: toEuros(add(...parts.map(({ vat }) => vat))) }),
      ...netByRate(parts),
    },
    lignes_economiques: parts.map(lineData),
  };
}
