import { accounts } from "../core/accounts";
import type { Day } from "../core/days";
import { credit, debit, type Entry, type Line } from "../entries/rules/entry";
import { add, type Cents, negate, noCents, subtract } from "../money";

/** Amounts of a VAT return, and what stands on the accounts behind it (debits count up). */
export interface DeclaredVat {
  readonly accounts: readonly { readonly account: string; readonly amount: Cents }[];
  /** Credit of the return before, used in this one. */
  readonly broughtForward: Cents;
  readonly toPay: Cents;
  readonly carriedOn: Cents;
  readonly askedBack: Cents;
  /** Instalments that the yearly return takes off. */
  readonly instalments: Cents;
}

/** What an entry for the rounding of boxes may hold; more is no rounding. */
const mostRounding = 1_000 as Cents;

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
    credit(accounts.vatInstalments, vat.instalments),
    credit(accounts.vatToPay, vat.toPay),
  ];
  const rest = subtract(noCents, add(...lines.map(({ amount }) => amount)));
  if (Math.abs(rest) > mostRounding) return undefined;
  lines.push(debit(rest > 0 ? accounts.otherCharges : accounts.otherIncome, rest));
  const kept = lines.filter(({ amount }) => amount !== 0);
  if (kept.length < 2) return undefined;
  return {
    journal: "OD",
    date,
    label,
    reference: "Déclaration de TVA",
    voucherDate: date,
    lines: kept,
  };
}
