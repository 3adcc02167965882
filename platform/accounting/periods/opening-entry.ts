import { resultAccount } from "../core/accounts";
import type { Columns, Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { addDays, type Day } from "../records/days";
import { exerciseHolding } from "../records/exercise";
import { add, type Cents, negate, noCents, toCents, toEuros } from "../records/money";
import { addExercise } from "./plan";
import { calendarRules, loadSettings } from "./settings";

/** What an account holds, by third party and bank account: debits count up, credits down. */
interface Balance {
  readonly account_code: string;
  readonly third_party_id: string | null;
  readonly bank_account_id: string | null;
  readonly amount: Cents;
}

/**
 * What a new exercise begins with: the accounts of the balance sheet go on, charges and income
 * end in the year's result. Nobody decides on a sole trader's: with what he paid in and took out it
 * is his capital from then on.
 */
export function openingBalances(closing: readonly Balance[], soleTrader = false): Balance[] {
  const inClasses = (classes: string) =>
    closing.filter(({ account_code }) => classes.includes(account_code.charAt(0)));
  const result = add(...inClasses("67").map(({ amount }) => amount));
  const opening = [
    ...inClasses("12345"),
    {
      account_code: resultAccount(result),
      third_party_id: null,
      bank_account_id: null,
      amount: result,
    },
  ];
  const isOwn = ({ account_code }: Balance) => soleTrader && /^(108|12)/.test(account_code);
  return sumUp(
    opening.map((balance) =>
      isOwn(balance) ? { ...balance, account_code: "101", third_party_id: null } : balance,
    ),
  );
}

function sumUp(balances: readonly Balance[]): Balance[] {
  const sums = new Map<string, Balance>();
  for (const balance of balances) {
    const { account_code, third_party_id, bank_account_id } = balance;
    const key = JSON.stringify([account_code, third_party_id, bank_account_id]);
    sums.set(key, { ...balance, amount: add(sums.get(key)?.amount ?? noCents, balance.amount) });
  }
  return [...sums.values()]
    .filter(({ amount }) => amount !== 0)
    .sort((one, other) => one.account_code.localeCompare(other.account_code));
}

interface Exercise {
  readonly id: string;
  readonly end_date: Day;
  readonly label: string;
}

/**
 * Writes what the next exercise still lacks of its opening balances, as an entry to approve. After
 * a reopened exercise that is the difference with what was approved before.
 */
export async function carryForward(tx: Transaction, exercise: Exercise): Promise<void> {
  const start = addDays(exercise.end_date, 1);
  const next = await exerciseFrom(tx, start);
  if (!next || (await opensElsewhere(tx, next.id))) return;
  await tx.run(
    `DELETE FROM journal_entry_header
     WHERE exercise_id = $1 AND journal_code = 'AN' AND decision = 'PENDING' AND source_doc_id IS NULL`,
    [next.id],
  );
  const owner = await tx.first<{ alone: boolean }>("SELECT is_sole_trader($1) AS alone", [
    exercise.end_date,
  ]);
  const missing = sumUp([
    ...openingBalances(await approvedBalances(tx, exercise.id), owner?.alone),
    ...(await approvedBalances(tx, next.id, "AN")).map((balance) => ({
      ...balance,
      amount: negate(balance.amount),
    })),
  ]);
  if (missing.length === 0) return;
  if (next.stage === "closed") {
    throw new Refusal("L’exercice suivant est déjà clôturé. Rouvrez-le d’abord.");
  }
  const sum = toEuros(add(...missing.map(({ amount }) => (amount > 0 ? amount : noCents))));
  const label = `À-nouveaux ${exercise.label}`;
  const header = await tx.insert("journal_entry_header", {
    exercise_id: next.id,
    journal_code: "AN",
    entry_date: start,
    label,
    piece_ref: "À-nouveaux",
    piece_date: start,
    total_debit: sum,
    total_credit: sum,
  });
  for (const [index, balance] of missing.entries()) {
    await tx.insert("journal_entry_line", {
      header_id: header,
      line_no: index + 1,
      label,
      ...entryColumns(balance),
    });
  }
}

/** Opening balances that came as a piece follow a year that another program kept. */
async function opensElsewhere(tx: Transaction, exerciseId: string): Promise<boolean> {
  const piece = await tx.first(
    `SELECT 1 FROM journal_entry_header JOIN document ON document.id = source_doc_id
     WHERE exercise_id = $1 AND journal_code = 'AN' AND decision <> 'REJECTED'
       AND counts(document) LIMIT 1`,
    [exerciseId],
  );
  return piece !== undefined;
}

function entryColumns({ amount, ...account }: Balance): Columns {
  return amount > 0
    ? { ...account, debit: toEuros(amount) }
    : { ...account, credit: toEuros(negate(amount)) };
}

/** The exercise that begins on this day; added when the calendar does not reach so far. */
export async function exerciseFrom(
  tx: Transaction,
  start: Day,
): Promise<{ id: string; stage: string } | undefined> {
  const next = await tx.first<{ id: string; stage: string }>(
    "SELECT id, stage FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [start],
  );
  if (next) return next;
  const settings = await loadSettings(tx);
  if (!settings) return undefined;
  const { end } = exerciseHolding(start, calendarRules(settings));
  return { id: await addExercise(tx, { start, end }, settings), stage: "open" };
}

async function approvedBalances(
  tx: Transaction,
  exerciseId: string,
  journal?: string,
): Promise<Balance[]> {
  const rows = await tx.all<Omit<Balance, "amount"> & { amount: number }>(
    `SELECT account_code, third_party_id, bank_account_id, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE exercise_id = $1 AND decision = 'APPROVED' AND journal_code = coalesce($2, journal_code)
     GROUP BY account_code, third_party_id, bank_account_id`,
    [exerciseId, journal ?? null],
  );
  return rows.map((row) => ({ ...row, amount: toCents(row.amount) }));
}
