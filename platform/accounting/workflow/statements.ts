import type { PeriodRecord } from "../periods/load";
import { addDays, addMonths, type Day, endOfMonth, startOfMonth } from "../records/days";
import { groupBy } from "../records/group";
import { total } from "../records/money";
import { outerBalances } from "../records/statement-balances";
import type { AccountRecord, Matter, StatementRecord, WorkFacts } from "./facts";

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
  { statements, off_since, told_since }: AccountRecord,
  { start_date, end_date }: PeriodRecord,
  today: Day,
): Day[] {
  // Who changes his bank has no older statements; where there are some, the first one opens with unknown money.
  const opened = statements.map(({ first }) => first).sort()[0] ?? told_since;
  const months: Day[] = [];
  let month = startOfMonth(opened && opened > start_date ? opened : start_date);
  const end = off_since && off_since <= end_date ? addDays(off_since, -1) : end_date;
  while (month <= end && endOfMonth(month) < today) {
    const last = endOfMonth(month);
    const isTold = statements.some((told) => told.first <= last && told.last >= month);
    if (!isTold && !isQuiet(month, statements)) months.push(month);
    month = addMonths(month, 1);
  }
  return months;
}

/** Banks send nothing for months without movement: the next statement begins where the last one ended. */
function isQuiet(month: Day, statements: readonly StatementRecord[]): boolean {
  const left = balanceOf(
    statements.findLast(({ last }) => last < month),
    "closing",
  );
  const found = balanceOf(
    statements.find(({ first }) => first > month),
    "opening",
  );
  return left !== undefined && left === found;
}

/** Of all its parts together; none where one of them doesn't tell it. */
function balanceOf(statement: StatementRecord | undefined, side: "opening" | "closing") {
  const parts = [...groupBy(statement?.balances ?? [], ({ poste }) => poste).values()];
  const amounts = parts.flatMap((balances) => outerBalances(balances)[side]?.amount ?? []);
  return amounts.length > 0 && amounts.length === parts.length ? total(amounts) : undefined;
}
