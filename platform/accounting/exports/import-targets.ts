/*
 * Prepares what the lines of a file are booked on: the exercise, the journals and the accounts.
 * Numbers are translated to those used here before the exercise is looked up, and what the books
 * lack is then added without changing what they have. Numbers that are cut to the same account are
 * reported from the untranslated lines, because the translated ones no longer show the difference.
 */
import { isKeptByThirdParty, ourAccount } from "../core/accounts";
import { json, type Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { addExercise } from "../periods/plan";
import { calendarRules, loadSettings } from "../periods/settings";
import { type Day, formatDay } from "../records/days";
import { exerciseHolding } from "../records/exercise";
import { groupBy } from "../records/group";
import { isOpening } from "./group-entries";
import type { FileLine } from "./read-entries";

export interface FileExercise {
  readonly id: string;
  readonly label: string;
  readonly start: Day;
  /**
   * The last day still belongs to the exercise, so the next one starts a day later.
   */
  readonly end: Day;
}

/**
 * The exercise that the entries of a file belong to; one that is missing is added. When only its last
 * balances come, somebody else kept it.
 */
export async function exerciseOf(
  tx: Transaction,
  lines: readonly FileLine[],
  brings: "entries" | "balances",
): Promise<FileExercise> {
  // An opening can carry the date of another year, so its lines count only when the file has
  // nothing else.
  const days = lines.filter((line) => !isOpening(line)).map(({ date }) => date);
  const dated = (days.length > 0 ? days : lines.map(({ date }) => date)).sort();
  const last = dated.at(-1) ?? "";
  // Run a second time after an exercise is added, so a new one goes through the same checks as one
  // that was there.
  const find = () =>
    tx.first<FileExercise & { closed: boolean }>(
      `SELECT id, metadata->>'label' AS label, start_date AS start, end_date AS "end",
         stage = 'closed' AS closed
       FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date`,
      [last],
    );
  let exercise = await find();
  if (!exercise) {
    const settings = await loadSettings(tx);
    if (!settings) throw new Refusal("Renseignez d’abord le régime fiscal de la société.");
    const id = await addExercise(tx, exerciseHolding(last, calendarRules(settings)), settings);
    if (brings === "balances") await tx.update("period", id, { managed_externally: true });
    exercise = await find();
  }
  if (!exercise) throw new Refusal("Aucun exercice ne peut recevoir ces écritures.");
  if (exercise.closed) {
    throw new Refusal(
      `${exercise.label} est clôturé\u00a0: rouvrez-le pour y importer des écritures.`,
    );
  }
  const { start } = exercise;
  // The exercise was found by the last day and the days are sorted, so checking the first one
  // covers all between them.
  if ((dated[0] ?? start) < start) {
    throw new Refusal(
      `Ce fichier contient des écritures de plusieurs exercices (du ${formatDay(dated[0] ?? "")} au ${formatDay(last)}). Importez un fichier par exercice.`,
    );
  }
  return exercise;
}

export async function addJournals(tx: Transaction, lines: readonly FileLine[]): Promise<void> {
  // A journal that appears with several labels keeps the last one of the file, and a journal that
  // is here already keeps its own.
  const journals = new Map(lines.map(({ journal, journalLabel }) => [journal, journalLabel]));
  await tx.run(
    `INSERT INTO ref_journal (code, label)
     SELECT code, label FROM jsonb_to_recordset($1) AS journal (code text, label text)
     ON CONFLICT DO NOTHING`,
    [json([...journals].map(([code, label]) => ({ code, label })))],
  );
}

/** The chart has no longer numbers. */
const longestAccount = 10;

/** Accounts of a file that become one here, with nothing that tells their lines apart. */
export function joinedAccounts(lines: readonly FileLine[]): string[] {
  // Two lines with the same key end on the same account. 625700000001 and 625700000002 both give
  // 6257, while accounts kept by third party add the party and so stay apart.
  const kept = ({ account, party }: FileLine) =>
    `${account.slice(0, longestAccount).replace(/0+$/, "")} ${isKeptByThirdParty(account) ? party : ""}`;
  return [...groupBy(lines, kept).values()].flatMap((group) => {
    // Numbers that differ only in zeros at the end, such as 512 and 512000, are one account and
    // aren't reported. The numbers returned are written as in the file.
    const accounts = new Set(group.map(({ account }) => account.replace(/0+$/, "")));
    return accounts.size > 1 ? [...new Set(group.map(({ account }) => account))] : [];
  });
}

/** Other programs fill numbers up with zeros: their 512000 is the account 512, unless it is one here too. */
export async function withOurAccounts(
  tx: Transaction,
  lines: readonly FileLine[],
): Promise<FileLine[]> {
  // The chart has fixed assets a second time, with a zero (2750 beside 275): only who was booked there goes on so.
  const chart = await tx.all<{ code: string }>(
    `SELECT code FROM ref_account
     WHERE code !~ '^2..0$' OR EXISTS (SELECT FROM journal_entry_line WHERE account_code = code)`,
  );
  const codes = new Set(chart.map(({ code }) => code));
  // Takes off one zero at a time and stops at the first number in the chart: 275000, 27500, 2750,
  // then 275. At least three digits stay. If none is found, the number is kept at its cut length.
  const ours = (account: string): string | undefined => {
    if (codes.has(account)) return account;
    return /^\d{3,}0$/.test(account) ? ours(account.slice(0, -1)) : undefined;
  };
  return lines.map((line) => {
    const account = line.account.slice(0, longestAccount);
    return { ...line, account: ourAccount(ours(account) ?? account) };
  });
}

interface NamedAccount {
  readonly account: string;
  readonly accountLabel: string;
}

/**
 * A new account takes its sens_calc from the longest number in the chart that it starts with, so a
 * close relative wins over a general one. Accounts that exist keep their label.
 */
export async function addAccounts(tx: Transaction, lines: readonly NamedAccount[]): Promise<void> {
  const accounts = new Map(lines.map(({ account, accountLabel }) => [account, accountLabel]));
  await tx.run(
    `INSERT INTO ref_account (code, label, sens_calc, is_added)
     SELECT code, label, (SELECT sens_calc FROM ref_account near
         WHERE added.code LIKE near.code || '%' ORDER BY length(near.code) DESC LIMIT 1), true
     FROM jsonb_to_recordset($1) AS added (code text, label text)
     ON CONFLICT DO NOTHING`,
    [json([...accounts].map(([code, label]) => ({ code, label })))],
  );
}
