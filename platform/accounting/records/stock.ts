import { abs, add, type Cents, formatAmount, noCents, subtract, toCents } from "./money";

/** A kind of stock as the books hold it on a day, by the first digits of its accounts. */
export interface HeldStock {
  readonly kind: string;
  readonly name: string;
  /** In euros. */
  readonly amount: number;
  readonly bought: number;
}

export interface CountedStock {
  /** An account, or the first digits of its kind. */
  readonly compte: string;
  /** The worth of all that was there, in euros. */
  readonly montant: number;
}

/** Entries for which somebody tells what he counted: what is left on a day, and what an exercise began with. */
export const stockEntries: readonly string[] = ["variation_stock", "stock_depart"];

/** A kind that nobody counted stays as it is. */
export function compareStock<Held extends HeldStock>(
  counted: readonly CountedStock[],
  held: readonly Held[],
): readonly (Held & { readonly difference: Cents })[] {
  return held.flatMap((one) => {
    const own = counted.filter(({ compte }) => compte.startsWith(one.kind));
    if (own.length === 0) return [];
    const sum = add(...own.map(({ montant }) => toCents(montant)));
    return { ...one, difference: subtract(sum, toCents(one.amount)) };
  });
}

/** What an entry makes of a count, for who made it. */
export function differenceText({ name, amount }: HeldStock, difference: Cents): string {
  const before = `${name}\u00a0: ${formatAmount(toCents(amount))} dans les comptes`;
  if (difference === noCents) return `${before}, rien à changer.`;
  const way = difference > 0 ? "ajoute" : "retire";
  return `${before}, l’écriture ${way} ${formatAmount(abs(difference))}.`;
}

/** What there is to count: the kinds that the books hold, else the one that was bought most. */
export function stockToCount<Held extends HeldStock>(held: readonly Held[]): readonly Held[] {
  const there = held.filter(({ amount }) => amount !== 0);
  const [most] = held.filter(({ bought }) => bought > 0).toSorted((a, b) => b.bought - a.bought);
  return there.length > 0 || !most ? there : [most];
}
