import type { PeriodRecord } from "../periods/load";
import {
  addDays,
  addMonths,
  type Day,
  daysBetween,
  earlier,
  endOfMonth,
  later,
  startOfMonth,
} from "../records/days";
import { groupBy } from "../records/group";
import { total } from "../records/money";
import { outerBalances } from "../records/statement-balances";
import type { AccountRecord, Matter, StatementRecord, WorkFacts } from "./facts";

/** The months of open exercises that no statement of an account tells to their end. */
export function missingStatements({ accounts, periods, booksBegin, today }: WorkFacts): Matter[] {
  const exercises = periods.filter(
    ({ type, stage, managed_externally }) =>
      type === "EXERCICE" && stage === "open" && !managed_externally,
  );
  return accounts.flatMap((account) =>
    exercises
      .flatMap((exercise) => untoldMonths(account, exercise, today))
      .filter(({ first_day }) => first_day >= startOfMonth(booksBegin))
      .map((month) => ({
        ...month,
        kind: "statement",
        id: account.id,
        document_id: null,
        concerns_vat: true,
        code: "statement_missing",
        name: account.label,
        amount: null,
        question: null,
        blocking: false,
      })),
  );
}

/** What no statement tells of a month. */
interface Untold {
  readonly first_day: Day;
  readonly last_day: Day;
}

function untoldMonths(
  account: AccountRecord,
  { start_date, end_date }: PeriodRecord,
  today: Day,
): Untold[] {
  const { statements, off_since, told_since } = account;
  // Who changes his bank has no older statements; where there are some, the first one opens with unknown money.
  const opened = statements.map(({ first }) => first).sort()[0] ?? told_since;
  const months: Untold[] = [];
  let month = startOfMonth(opened && opened > start_date ? opened : start_date);
  const end = off_since && off_since <= end_date ? addDays(off_since, -1) : end_date;
  while (month <= end && endOfMonth(month) < today) {
    const last_day = earlier(endOfMonth(month), end);
    const first_day = firstUntold(account, month, last_day);
    if (first_day) months.push({ first_day, last_day });
    month = addMonths(month, 1);
  }
  return months;
}

const toldUntil = ({ last, balance_on }: StatementRecord): Day => later(last, balance_on ?? last);

/** Amid a month where the last statement was made before its end; another one after it tells by its balance. */
function firstUntold(
  { statements, longest_pause }: AccountRecord,
  month: Day,
  end: Day,
): Day | undefined {
  if (!statements.some((told) => told.first <= end && toldUntil(told) >= month)) {
    return isQuiet(month, statements) ? undefined : month;
  }
  const moved = statements.map(({ last }) => last).reduce(later);
  const told = statements.map(toldUntil).reduce(later);
  // Banks close a month on a working day, or on the 28th.
  if (daysBetween(told, end) < 5) return undefined;
  // An export tells no end of its own: maybe nothing moved since.
  if (told === moved && daysBetween(moved, end) <= (longest_pause ?? 31)) return undefined;
  // The balance may be that of the day on which the month before was printed.
  return moved < month ? month : addDays(told, 1);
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
