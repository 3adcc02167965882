import { add, type Cents, share, toCents } from "./money";

export interface InvoiceLine {
  readonly description: string;
  readonly quantity: number;
  /** Euros without VAT. */
  readonly unit_price: number;
  /** Percent. */
  readonly vat_rate: number;
  /** What it sells, where that isn't what the whole invoice sells: its VAT may be due on another day. */
  readonly category?: string | undefined;
}

interface Totals {
  readonly net: Cents;
  readonly vat: Cents;
  readonly gross: Cents;
  /** Highest rate first. */
  readonly rates: readonly { readonly rate: number; readonly net: Cents; readonly vat: Cents }[];
}

export function lineNet({ quantity, unit_price }: InvoiceLine): Cents {
  return toCents(quantity * unit_price);
}

/** VAT is worked out once for each rate, so that the total is the one that returns count. */
export function totalsOf(lines: readonly InvoiceLine[]): Totals {
  const rates = [...new Set(lines.map(({ vat_rate }) => vat_rate))]
    .sort((one, other) => other - one)
    .map((rate) => {
      const net = add(...lines.filter(({ vat_rate }) => vat_rate === rate).map(lineNet));
      return { rate, net, vat: share(net, rate) };
    });
  const net = add(...rates.map((one) => one.net));
  const vat = add(...rates.map((one) => one.vat));
  return { net, vat, gross: add(net, vat), rates };
}
