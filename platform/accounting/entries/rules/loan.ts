import { accounts } from "../../core/accounts";
import type { LoanInstalment } from "../../pieces/facts";
import { addDays, type Day } from "../../records/days";
import { add, type Cents, negate, subtract } from "../../records/money";
import type { PaymentItem } from "./payment";

/**
 * A loan is paid back with interest and insurance, as its contract tells: the instalment of that
 * amount nearest to the day of the payment. `moved` is below zero for money that left.
 */
export function loanPayment(
  moved: Cents,
  day: Day,
  instalments: readonly LoanInstalment[],
): PaymentItem[] | undefined {
  const distance = ({ date }: LoanInstalment) => Math.abs(Date.parse(date) - Date.parse(day));
  const [due] = instalments
    .filter(
      ({ total, date }) =>
        total === negate(moved) && addDays(date, -10) <= day && day <= addDays(date, 20),
    )
    .toSorted((one, other) => distance(one) - distance(other));
  if (!due) return undefined;
  const { total, interest, insurance } = due;
  const parts: readonly (readonly [account: string, amount: Cents])[] = [
    [accounts.loan, subtract(total, add(interest, insurance))],
    [accounts.interest, interest],
    [accounts.insurance, insurance],
  ];
  return parts.flatMap(([account, amount]) =>
    amount > 0 ? [{ kind: "account", account, amount }] : [],
  );
}
