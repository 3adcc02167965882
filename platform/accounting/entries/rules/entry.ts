import type { Journal } from "../../core/accounts";
import { Refusal } from "../../core/refusal";
import type { Day } from "../../records/days";
import { abs, add, type Cents, formatAmount, negate, toEuros } from "../../records/money";

/** What a return on VAT reads off a line. */
interface VatBase {
  /** Percent. */
  readonly rate: number;
  /** Net amount, above zero for what is owed on. */
  readonly net: Cents;
  /** Special operation; none for an ordinary sale. */
  readonly operation?: string | undefined;
}

export interface Line {
  readonly account: string;
  /** Debits count up, credits down. */
  readonly amount: Cents;
  /** The entry's own label without one. */
  readonly label?: string | undefined;
  readonly thirdPartyId?: string | null;
  /** The invoice that it ends without a payment. */
  readonly settles?: string | null;
  readonly bankAccountId?: string | null;
  readonly vatBase?: VatBase | undefined;
  /** Fiscal categories by their kind. */
  readonly categories?: Readonly<Record<string, string>> | undefined;
  readonly foreign?: { readonly currency: string; readonly amount: Cents } | undefined;
}

export interface Entry {
  readonly journal: Journal;
  readonly date: Day;
  readonly label: string;
  /** Number and day of the voucher behind it. */
  readonly reference: string;
  readonly voucherDate: Day | null;
  readonly lines: readonly Line[];
}

type Details = Omit<Line, "account" | "amount">;

export function debit(account: string, amount: Cents, details: Details = {}): Line {
  return { account, amount, ...details };
}

export function credit(account: string, amount: Cents, details: Details = {}): Line {
  return { account, amount: negate(amount), ...details };
}

export function balanceOf(lines: readonly Line[]): Cents {
  return add(...lines.map(({ amount }) => amount));
}

/** The same on the other side, as a credit note or a reversal needs it. */
export function mirrored(line: Line): Line {
  const { vatBase } = line;
  return {
    ...line,
    amount: negate(line.amount),
    ...(vatBase && { vatBase: { ...vatBase, net: negate(vatBase.net) } }),
  };
}

/** One line for each account, third party and kind of VAT, in order of first appearance. */
export function mergeLines(lines: readonly Line[]): Line[] {
  const merged = new Map<string, Line>();
  for (const line of lines) {
    const { account, thirdPartyId, bankAccountId, label, vatBase, categories, foreign } = line;
    const key = JSON.stringify([
      account,
      thirdPartyId,
      bankAccountId,
      label,
      vatBase && [vatBase.rate, vatBase.operation],
      categories,
      foreign?.currency,
    ]);
    const known = merged.get(key);
    merged.set(key, known ? sumOf(known, line) : line);
  }
  return [...merged.values()].filter(({ amount }) => amount !== 0);
}

function sumOf(one: Line, other: Line): Line {
  return {
    ...one,
    amount: add(one.amount, other.amount),
    ...(one.vatBase &&
      other.vatBase && {
        vatBase: { ...one.vatBase, net: add(one.vatBase.net, other.vatBase.net) },
      }),
    ...(one.foreign &&
      other.foreign && {
        foreign: { ...one.foreign, amount: add(one.foreign.amount, other.foreign.amount) },
      }),
  };
}

/** Refuses what the books could not hold, before the database does. */
export function refuseUnbalanced({ label, lines }: Entry): void {
  const gap = balanceOf(lines);
  if (gap !== 0) {
    throw new Refusal(
      `L’écriture «\u00a0${label}\u00a0» n’est pas équilibrée\u00a0: il y a ${formatAmount(abs(gap))} de trop au ${gap > 0 ? "débit" : "crédit"}.`,
    );
  }
  if (lines.length < 2) {
    throw new Refusal(`L’écriture «\u00a0${label}\u00a0» doit avoir au moins deux lignes.`);
  }
}

/** Sum of one side, in euros. */
export function totalOf({ lines }: Entry): number {
  return toEuros(add(...lines.flatMap(({ amount }) => (amount > 0 ? amount : []))));
}

/** Whether a VAT return counts it. */
export function bearsVat(lines: readonly Line[]): boolean {
  return lines.some(({ account, vatBase }) => vatBase !== undefined || /^445[267]/.test(account));
}
