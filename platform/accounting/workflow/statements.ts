import type { PeriodRecord } from "../periods/load";
import { addMonths, type Day, endOfMonth, startOfMonth } from "../records/days";
import type { AccountRecord, Matter, WorkFacts } from "./facts";

/** The months of open exercises that no statement of an account tells. */
export function missingStatements({ accounts, periods, booksBegin, today }: WorkFacts): Matter[] {
  const exercises = periods.filter(
    ({ type, stage, managed_externally }) =>
      type === "EXERCICE" && stage === "open" && !managed_externally,
  );
  return accounts.flatMap((account) =>
    exercises
      .flatMap((exercise) => untoldMonths(account, exercise, today))
      .filter((month) => month >= startOfMonth(booksBegin))
      .map((month) => ({
        kind: "statement",
        id: account.id,
        document_id: null,
        first_day: month,
        last_day: endOfMonth(month),
        concerns_vat: true,
        code: "statement_missing",
        name: account.label,
        amount: null,
        question: null,
        blocking: false,
      })),
  );
}

function untoldMonths(
  { statements }: AccountRecord,
  { start_date, end_date }: PeriodRecord,
  today: Day,
): Day[] {
  const opened = statements.map(({ first }) => first).sort()[0];
  const months: Day[] = [];
  let month = startOfMonth(opened && opened > start_date ? opened : start_date);
  while (month <= end_date && endOfMonth(month) < today) {
    const last = endOfMonth(month);
    if (!statements.some((told) => told.first <= last && told.last >= month)) months.push(month);
    month = addMonths(month, 1);
  }
  return months;
}
