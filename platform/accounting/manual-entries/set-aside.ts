import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { abs, add, type Cents, subtract, toCents } from "../records/money";
import { billedAfter, prepaidAfter, type TimedBill } from "./prepaid-charges";

/** What an entry at a year's end has set aside, for bills that it doesn't name. */
export interface SetAside extends Pick<TimedBill, "exercise_id" | "is_late"> {
  /** First three digits of the account of the charge or income. */
  readonly kind: string;
  readonly amount: number;
  readonly party: string | null;
}

export interface BillOfYear extends TimedBill {
  readonly end_date: Day;
  readonly party: string | null;
}

/** What one bill has on accounts of one kind. */
interface Charge extends Pick<SetAside, "kind"> {
  readonly bill: BillOfYear;
  readonly size: Cents;
}

const kindOf = ({ account }: { readonly account: string }) => account.slice(0, 3);

/** Bills with the charges that no entry has set aside yet: one entry says nothing of the next bill on its account. */
export function notSetAside(
  bills: readonly BillOfYear[],
  entries: readonly SetAside[],
): readonly TimedBill[] {
  const left = new Set(bills.flatMap(chargesOf));
  for (const entry of entries) {
    for (const charge of heldBy(entry, [...left])) left.delete(charge);
  }
  return bills.flatMap((bill) => {
    const own = [...left].filter((one) => one.bill === bill).map(({ kind }) => kind);
    const charges = bill.charges.filter((charge) => own.includes(kindOf(charge)));
    return charges.length > 0 ? { ...bill, charges } : [];
  });
}

function chargesOf(bill: BillOfYear): readonly Charge[] {
  const part = (bill.is_late ? billedAfter : prepaidAfter)(bill.end_date, bill);
  return [...groupBy(part?.parts ?? [], kindOf)].map(([kind, alike]) => {
    return { bill, kind, size: abs(add(...alike.map(({ amount }) => amount))) };
  });
}

/** Of its party or its very sum; else as many as it is enough for, since estimates aren't exact. */
function heldBy(entry: SetAside, charges: readonly Charge[]): readonly Charge[] {
  const alike = charges.filter(
    ({ kind, bill }) =>
      kind === entry.kind &&
      bill.exercise_id === entry.exercise_id &&
      bill.is_late === entry.is_late,
  );
  let left = toCents(entry.amount);
  const own = alike.filter(({ bill }) => entry.party && bill.party === entry.party);
  const exact = [...own, ...alike].find(({ size }) => size === left);
  if (exact) return [exact];
  return (entry.party ? own : alike).filter(({ size }) => {
    const isHeld = 2 * left >= size;
    if (isHeld) left = subtract(left, size);
    return isHeld;
  });
}
