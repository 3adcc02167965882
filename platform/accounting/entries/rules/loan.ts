import { addDays, type Day } from "../../core/days";
import type { Cents } from "../../money";
import type { LoanInstalment } from "../../pieces/facts";

/** The instalment that a payment settles: of its amount, and near its day. */
export function instalmentPaid(
  amount: Cents,
  day: Day,
  instalments: readonly LoanInstalment[],
): LoanInstalment | undefined {
  const distance = ({ date }: LoanInstalment) => Math.abs(Date.parse(date) - Date.parse(day));
  return instalments
    .filter(
      ({ total, date }) =>
        total === amount && addDays(date, -10) <= day && day <= addDays(date, 20),
    )
    .toSorted((one, other) => distance(one) - distance(other))[0];
}
