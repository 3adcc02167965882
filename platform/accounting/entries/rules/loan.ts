import { accounts } from "../../core/accounts";
import type { LoanInstalment } from "../../pieces/facts";
import { type Day, daysBetween } from "../../records/days";
import { abs, add, type Cents, negate, noCents, subtract } from "../../records/money";
import type { PaymentItem } from "./payment";

export interface LoanPayment {
  readonly id: string;
  readonly day: Day;
  /** Below zero for money that left. */
  readonly moved: Cents;
}

/** A part of an instalment: many banks debit its insurance apart. */
interface Due {
  readonly instalment: LoanInstalment;
  readonly interest: Cents;
  readonly insurance: Cents;
  readonly total: Cents;
}

interface Paid extends LoanPayment {
  readonly due: Due;
}

/** What a debit may differ by from the table of its contract; the capital bears it. */
const mostRounding = 10;

/** A bank gives back what its client refuses within eight weeks. */
const longestRefusal = 60;

/**
 * Loans are paid back with interest and insurance, as their contracts tell: of each payment, in the order
 * of their days, what it holds. Each instalment is paid once. What comes back frees its instalment, and
 * takes its interest along. Payments that no instalment explains are left out.
 */
export function splitLoanPayments(
  payments: readonly LoanPayment[],
  instalments: readonly LoanInstalment[],
): ReadonlyMap<string, readonly PaymentItem[]> {
  const open = new Set(instalments);
  const uninsured = new Set(instalments);
  const paid: Paid[] = [];
  const split = new Map<string, readonly PaymentItem[]>();
  for (const payment of payments) {
    const refused = payment.moved > 0 ? refusedBy(payment, paid) : undefined;
    const due = refused?.due ?? nearest(payment, [...partsDue(open, uninsured)]);
    if (!due) continue;
    const { instalment, insurance, total } = due;
    if (refused) {
      paid.splice(paid.indexOf(refused), 1);
      if (total > insurance) open.add(instalment);
      if (insurance > 0) uninsured.add(instalment);
    } else {
      paid.push({ ...payment, due });
      if (total > insurance) open.delete(instalment);
      if (insurance > 0) uninsured.delete(instalment);
    }
    split.set(payment.id, itemsOf(due, abs(payment.moved)));
  }
  return split;
}

function refusedBy({ moved, day }: LoanPayment, paid: readonly Paid[]): Paid | undefined {
  return paid.findLast(
    (one) => one.moved === negate(moved) && daysBetween(one.day, day) <= longestRefusal,
  );
}

function* partsDue(
  open: ReadonlySet<LoanInstalment>,
  uninsured: ReadonlySet<LoanInstalment>,
): Generator<Due> {
  for (const instalment of open) {
    const { interest, insurance, total } = instalment;
    if (uninsured.has(instalment)) yield { instalment, interest, insurance, total };
    if (insurance > 0) {
      yield { instalment, interest, insurance: noCents, total: subtract(total, insurance) };
    }
  }
  for (const instalment of uninsured) {
    const { insurance } = instalment;
    if (insurance > 0) yield { instalment, interest: noCents, insurance, total: insurance };
  }
}

/** The part of that amount whose day is nearest. Debits come late rather than early. */
function nearest({ moved, day }: LoanPayment, parts: readonly Due[]): Due | undefined {
  const gap = ({ total }: Due) => Math.abs(total + moved);
  const distance = ({ instalment }: Due) => {
    const late = daysBetween(instalment.date, day);
    return late < 0 ? -4 * late : late;
  };
  return parts
    .filter((part) => part.total > 0 && gap(part) <= mostRounding && distance(part) <= 40)
    .toSorted((one, other) => distance(one) - distance(other) || gap(one) - gap(other))[0];
}

function itemsOf({ interest, insurance }: Due, amount: Cents): PaymentItem[] {
  const parts: readonly (readonly [account: string, amount: Cents])[] = [
    [accounts.loan, subtract(amount, add(interest, insurance))],
    [accounts.interest, interest],
    [accounts.insurance, insurance],
  ];
  return parts.flatMap(([account, part]) =>
    part !== 0 ? [{ kind: "account", account, amount: part }] : [],
  );
}
