import type { EntryFacts } from "../pieces/facts";
import { namedBy } from "../records/bank-texts";
import {
  abs,
  add,
  type Cents,
  negate,
  noCents,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import { plainName } from "../records/names";

export type Side = "purchase" | "sale";

/** A bill that an entry counts before it is there: on 408 what a supplier will bill, on 418 what is still to be billed. */
export interface ExpectedBill {
  readonly side: Side;
  readonly amount: Cents;
  /** Without VAT told, its amount may be one with it or one without. */
  readonly hasVat: boolean;
  /** The charge or income; unknown in balances that were taken over. */
  readonly account: string | undefined;
  /** Whose it is, where the entry says so. */
  readonly party: string | undefined;
  readonly text: string;
  /** What the lines of the entry hold of it, by their places: debits count up. */
  readonly held: ReadonlyMap<number, Cents>;
}

/** A bill, as far as one can have expected it. */
export interface ComingBill {
  readonly side: Side;
  readonly total: Cents;
  readonly net: Cents;
  readonly party: string | null;
  readonly accounts: readonly string[];
}

interface Placed {
  readonly place: number;
  readonly account: string;
  readonly amount: Cents;
}

/** The bills that an entry expects: often one, at a year's end maybe several. */
export function expectedIn({ label, lines }: EntryFacts): readonly ExpectedBill[] {
  const placed = lines.map(({ account, debit, credit }, place): Placed => {
    return { place, account, amount: subtract(debit, credit) };
  });
  return (["purchase", "sale"] as const).flatMap((side) => {
    const [owed, way] = side === "purchase" ? ["408", -1] : ["418", 1];
    const own = placed.filter((line) => line.account.startsWith(owed) && line.amount * way > 0);
    const others = placed.filter((line) => line.amount * way < 0);
    const vat = others.filter(({ account }) => account.startsWith("445"));
    const sources = others.filter(({ account }) => /^[267]/.test(account));
    return parted(own, sources, vat).map((parts) => {
      const texts = parts.map(({ place }) => lines[place]);
      const owes = parts.filter(({ account }) => account.startsWith(owed));
      return {
        side,
        amount: abs(add(...owes.map(({ amount }) => amount))),
        hasVat: parts.some(({ account }) => account.startsWith("445")),
        account: parts.find(({ account }) => /^[267]/.test(account))?.account,
        party: texts.find((line) => line?.thirdParty)?.thirdParty,
        text: [label, ...texts.map((line) => line?.label)].join(" "),
        held: new Map(parts.map(({ place, amount }) => [place, amount])),
      };
    });
  });
}

/** Which lines belong together: each bill with its charge, and its VAT where that makes up the difference. */
function parted(
  own: readonly Placed[],
  sources: readonly Placed[],
  vat: readonly Placed[],
): readonly (readonly Placed[])[] {
  const [only] = own;
  if (!only) return [];
  const whole = [[...own, ...sources, ...vat]];
  if (own.length === 1 && sources.length > 1 && vat.length === 0) {
    return sources.map((source) => [{ ...only, amount: negate(source.amount) }, source]);
  }
  const left = new Set([...sources, ...vat]);
  const pairs = own.map((owed) => {
    const free = [...left];
    const fits = (...parts: readonly Placed[]) =>
      add(owed.amount, ...parts.map(({ amount }) => amount)) === 0;
    const alone = free.find((one) => sources.includes(one) && fits(one));
    const taxed = free.flatMap((one) => {
      const tax = sources.includes(one) && vat.find((other) => left.has(other) && fits(one, other));
      return tax ? [[one, tax]] : [];
    })[0];
    const parts = alone ? [alone] : (taxed ?? []);
    for (const part of parts) left.delete(part);
    return [owed, ...parts];
  });
  return left.size === 0 && pairs.every(({ length }) => length > 1) ? pairs : whole;
}

/**
 * How far a bill is from the expected one, as a share of that; undefined where it must be another one. Estimates
 * aren't exact, least of all those that name their supplier.
 */
export function distance(expected: ExpectedBill, bill: ComingBill): number | undefined {
  if (expected.side !== bill.side) return undefined;
  const sums = expected.hasVat ? [bill.total] : [bill.total, bill.net];
  const away = Math.min(...sums.map((sum) => Math.abs(sum - expected.amount) / expected.amount));
  const { party, text, account } = expected;
  const isNamed =
    plainName(party ?? "") === plainName(bill.party ?? "-") ||
    namedBy(`${party ?? ""} ${text}`, { thirdParty: bill.party }) !== undefined;
  const isAlike = account && bill.accounts.some((one) => one.slice(0, 3) === account.slice(0, 3));
  if (party && !isNamed && !isAlike) return undefined;
  const most = isNamed ? 0.5 : isAlike && !party ? 0.15 : 0;
  return away <= most ? away : undefined;
}

interface Written {
  readonly debit?: number | null;
  readonly credit?: number | null;
}

/** The lines of an entry that no longer expects this bill. */
export function without<Line extends Written>(
  lines: readonly Line[],
  { held }: Pick<ExpectedBill, "held">,
): Line[] {
  return lines.flatMap((line, place) => {
    const amount = subtract(toCents(line.debit ?? 0), toCents(line.credit ?? 0));
    const left = subtract(amount, held.get(place) ?? noCents);
    if (left === 0) return [];
    const euros = toEuros(abs(left));
    return [{ ...line, debit: left > 0 ? euros : null, credit: left < 0 ? euros : null }];
  });
}
