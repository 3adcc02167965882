import { accounts } from "../core/accounts";
import { credit, debit, type Entry, type Line } from "../entries/rules/entry";
import type { Day } from "../records/days";
import { abs, add, type Cents, negate, noCents, subtract } from "../records/money";

interface Held {
  readonly account: string;
  readonly amount: Cents;
}

/** Amounts of a VAT return, and what stands on the accounts behind it (debits count up). */
export interface DeclaredVat {
  readonly accounts: readonly Held[];
  /** Credit of the return before, used in this one. */
  readonly broughtForward: Cents;
  readonly toPay: Cents;
  /** Paid with it: that on company cars. */
  readonly vehicleTax: Cents;
  readonly carriedOn: Cents;
  readonly askedBack: Cents;
  /** Instalments that the yearly return takes off, paid or still owed. */
  readonly instalments: Cents;
  /** The accounts that hold the paid ones (44551, 44581). */
  readonly paid: readonly Held[];
  /** Only a part of what the accounts hold is deducted. */
  readonly isShared: boolean;
}

/** Boxes are in whole euros: up to this sum, in cents, what is left is their rounding. */
const mostRounding = 1_000 as Cents;

/** Instalments that were taken off without being paid remain owed on 44551, where their payment will go. */
function owedApart({ instalments, paid }: DeclaredVat): Cents {
  const rest = subtract(instalments, add(...paid.map(({ amount }) => amount)));
  return Math.abs(rest) < 100 ? noCents : rest;
}

/**
 * Empties the VAT accounts of a period into what is owed or kept, as it was declared. None when the
 * return holds amounts that the accounts don't know: nobody can tell where they belong.
 */
export function settleVat(
  vat: DeclaredVat,
  { date, label }: { readonly date: Day; readonly label: string },
): Entry | undefined {
  const lines: Line[] = [
    ...vat.accounts.map(({ account, amount }) => debit(account, negate(amount))),
    credit(accounts.vatCarried, vat.broughtForward),
    debit(accounts.vatCarried, vat.carriedOn),
    debit(accounts.vatAskedBack, vat.askedBack),
    ...vat.paid.map(({ account, amount }) => credit(account, amount)),
    credit(accounts.vatToPay, owedApart(vat)),
    credit(accounts.vatToPay, add(vat.toPay, vat.vehicleTax)),
    debit(accounts.vehicleTax, vat.vehicleTax),
  ];
  const rest = subtract(noCents, add(...lines.map(({ amount }) => amount)));
  const deductible = vat.accounts.filter(({ account }) => account.startsWith("4456"));
  const leftOut = vat.isShared ? add(...deductible.map(({ amount }) => abs(amount))) : noCents;
  if (Math.abs(rest) > mostRounding + leftOut) return undefined;
  const other = rest > 0 ? accounts.otherCharges : accounts.otherIncome;
  lines.push(debit(vat.isShared ? accounts.vatNotDeducted : other, rest));
  return {
    journal: "OD",
    date,
    label,
    reference: "Déclaration de TVA",
    voucherDate: date,
    lines: lines.filter(({ amount }) => amount !== 0),
  };
}
