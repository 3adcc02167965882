/**
 * Amounts travel as numbers of euros (rows, arguments, answers) and are added up as whole
 * cents only, so that no sum ever drifts.
 */
export type Cents = number & { readonly unit: "cents" };

export const noCents = 0 as Cents;

/** Rounds half away from zero on the decimal digits, as an accountant does: 1.005 is 1.01. */
export function toCents(euros: number | string): Cents {
  const value = typeof euros === "string" ? Number(euros.trim().replace(",", ".")) : euros;
  if (!Number.isFinite(value) || Math.abs(value) >= 1e12) {
    throw new RangeError("Montant impossible");
  }
  // What a product of decimals has behind its fifteenth digit is its own error.
  const size = Number(Math.abs(value).toPrecision(15));
  // Shifting the printed digits avoids the error that a multiplication by 100 brings in.
  const cents = size < 1e-6 ? 0 : Math.round(Number(`${size}e2`));
  return (value < 0 && cents > 0 ? -cents : cents) as Cents;
}

export function toEuros(cents: Cents): number {
  return cents / 100;
}

export function add(...amounts: readonly Cents[]): Cents {
  return amounts.reduce((sum, amount) => sum + amount, 0) as Cents;
}

export function subtract(from: Cents, amount: Cents): Cents {
  return (from - amount) as Cents;
}

export function negate(amount: Cents): Cents {
  return (amount === 0 ? 0 : -amount) as Cents;
}

export function abs(amount: Cents): Cents {
  return Math.abs(amount) as Cents;
}

/** Sum of euro amounts, as cents. */
export function total(euros: Iterable<number | null | undefined>): Cents {
  let sum = 0;
  for (const amount of euros) sum += toCents(amount ?? 0);
  return sum as Cents;
}

/** Part of an amount, rounded to the cent: `share(x, 20)` is 20 % of it. */
export function share(amount: Cents, percent: number): Cents {
  const exact = Number((Math.abs(amount) * percent).toPrecision(15)) / 100;
  const rounded = Math.round(exact);
  return (amount < 0 && rounded !== 0 ? -rounded : rounded) as Cents;
}

/** An amount in parts as large as these beside each other, which come to it to the cent. */
export function inProportion(amount: Cents, sizes: readonly number[]): readonly Cents[] {
  const whole = sizes.reduce((sum, size) => sum + size, 0);
  let reached = 0;
  let given = noCents;
  return sizes.map((size, place) => {
    reached += size;
    const isLast = place === sizes.length - 1;
    const part = subtract(isLast ? amount : share(amount, (100 * reached) / whole), given);
    given = add(given, part);
    return part;
  });
}

const grouped = new Intl.NumberFormat("fr-FR", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});

/** "1 234,56 €", for sentences; below zero with the sign that tables have. */
export function formatAmount(amount: Cents): string {
  return `${grouped.format(toEuros(amount)).replace("-", "\u2212")}\u00a0€`;
}
