import { add, type Cents, noCents, share, subtract, toCents, toEuros } from "./money";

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

/** What costs 99.99 with VAT at 20 % costs no whole cents without it: 83.33 would make 100.00, and 83.32 99.98. */
export function priceWithin(gross: Cents, vat_rate: number): number {
  const net = share(gross, 10_000 / (100 + vat_rate));
  return add(net, share(net, vat_rate)) === gross
    ? toEuros(net)
    : Number((toEuros(gross) / (1 + vat_rate / 100)).toFixed(4));
}

/** What VAT is to be worked out from; a price within another one has its own. */
function taxOf(line: InvoiceLine): { readonly base: Cents; readonly vat: Cents } {
  const { quantity, unit_price, vat_rate } = line;
  const net = lineNet(line);
  const gross = toCents((quantity * unit_price * (100 + vat_rate)) / 100);
  const isWithin =
    Math.abs(quantity) === 1 &&
    toEuros(toCents(unit_price)) !== unit_price &&
    priceWithin(gross, vat_rate) === quantity * unit_price;
  return isWithin ? { base: noCents, vat: subtract(gross, net) } : { base: net, vat: noCents };
}

/** VAT is worked out once for each rate, so that the total is the one that returns count. */
export function totalsOf(lines: readonly InvoiceLine[]): Totals {
  const rates = [...new Set(lines.map(({ vat_rate }) => vat_rate))]
    .sort((one, other) => other - one)
    .map((rate) => {
      const own = lines.filter(({ vat_rate }) => vat_rate === rate);
      const taxes = own.map(taxOf);
      const base = add(...taxes.map((one) => one.base));
      const vat = add(share(base, rate), ...taxes.map((one) => one.vat));
      return { rate, net: add(...own.map(lineNet)), vat };
    });
  const net = add(...rates.map((one) => one.net));
  const vat = add(...rates.map((one) => one.vat));
  return { net, vat, gross: add(net, vat), rates };
}
