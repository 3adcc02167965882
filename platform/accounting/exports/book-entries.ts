/*
 * Writes the entries of an accounting file into one exercise, all within the caller's transaction.
 * Journals, accounts and parties come first because headers and lines refer to them. Headers are
 * then inserted without number or approval, lines follow under ids made here, and only then are
 * the headers approved and numbered. Lettering comes last, as it works on the finished rows.
 */
import { randomUUID } from "node:crypto";
import { json, type Transaction } from "../core/database";
import { addParties } from "../pieces/add-parties";
import { negate, noCents, toEuros } from "../records/money";
import type { FileEntry } from "./group-entries";
import { addAccounts, addJournals, type FileExercise } from "./import-targets";
import { keepLettering } from "./imported-lettering";

/** Writes the entries as final ones; the number of their lines. */
export async function bookEntries(
  tx: Transaction,
  entries: readonly FileEntry[],
  exercise: FileExercise,
): Promise<number> {
  const lines = entries.flatMap((entry) => entry.lines);
  await addJournals(tx, lines);
  await addAccounts(tx, lines);
  const partyOf = await addParties(tx, lines);
  // One number for each entry, in the same order, so the index pairs them below.
  const numbers = await freeNumbers(tx, entries, exercise);
  const headers = entries.map((entry, index) => ({ ...entry, ...headerOf(entry, numbers[index]) }));
  // The one total fills both debit and credit, which relies on each entry being balanced.
  await tx.run(
    `INSERT INTO journal_entry_header (id, exercise_id, journal_code, entry_date, label, piece_ref,
       piece_date, total_debit, total_credit)
     SELECT id, $1, journal, date, label, reference, piece_date, total, total
     FROM jsonb_to_recordset($2) AS entry (id text, journal text, date date, label text,
       reference text, piece_date date, total numeric)`,
    [exercise.id, json(headers.map(({ header }) => header))],
  );
  // Amounts are signed cents: -1250 becomes a debit of 0 and a credit of 12.50. The foreign amount
  // loses its sign, since the side already tells it. Lines without a lettering date fall back on
  // their own date.
  const rows = headers.flatMap(({ header, lines }) =>
    lines.map((line, index) => ({
      id: `jel_${randomUUID().replaceAll("-", "")}`,
      header_id: header.id,
      line_no: index + 1,
      account: line.account,
      label: line.label,
      debit: toEuros(line.amount > 0 ? line.amount : noCents),
      credit: toEuros(line.amount < 0 ? negate(line.amount) : noCents),
      party: partyOf(line),
      currency: line.foreign?.currency ?? null,
      foreign: line.foreign ? Math.abs(toEuros(line.foreign.amount)) : null,
      lettering: line.lettering,
      lettered_on: line.letteredOn ?? line.date,
    })),
  );
  // The lateral join yields at most one bank account, so no line is inserted twice, and lines of
  // other accounts stay with a null bank.
  await tx.run(
    `INSERT INTO journal_entry_line (id, header_id, line_no, account_code, label, debit, credit,
       third_party_id, bank_account_id, currency, currency_amount)
     SELECT line.id, header_id, line_no, account, line.label, debit, credit, party, bank.id,
       currency, "foreign"
     FROM jsonb_to_recordset($1) AS line (id text, header_id text, line_no smallint, account text,
       label text, debit numeric, credit numeric, party text, currency text, "foreign" numeric)
     -- Former versions let two accounts have one number.
     LEFT JOIN LATERAL (
       SELECT id FROM bank_account WHERE fec_account = account ORDER BY created_at, id LIMIT 1) bank ON true`,
    [json(rows)],
  );
  // Noon in Paris keeps the approval on the same calendar day in UTC too. Entries without an
  // approval date count as approved now.
  await tx.run(
    `UPDATE journal_entry_header header SET decision = 'APPROVED', ecriture_num = entry.number,
       approved_at = coalesce((approved_on + time '12:00') AT TIME ZONE 'Europe/Paris', now())
     FROM jsonb_to_recordset($1) AS entry (id text, number text, approved_on date)
     WHERE header.id = entry.id`,
    [json(headers.map(({ header }) => header))],
  );
  await keepLettering(tx, rows);
  // What follows would read each of thousands of rows for each other one, until the server counts them.
  await tx.run("ANALYZE journal_entry_header, journal_entry_line, lettering_group, lettering_item");
  return rows.length;
}

/**
 * The first line speaks for the whole entry in journal, dates, label and reference. The total adds
 * up the debits only: 12000, -10000 and -2000 cents give 120 euros. An empty reference is stored
 * as null.
 */
function headerOf({ lines }: FileEntry, number: string | undefined) {
  const [first] = lines;
  const total = lines.reduce((sum, { amount }) => sum + Math.max(amount, 0), 0) / 100;
  return {
    header: {
      id: `jeh_${randomUUID().replaceAll("-", "")}`,
      journal: first?.journal,
      date: first?.date,
      label: first?.label,
      reference: first?.reference || null,
      piece_date: first?.pieceDate ?? null,
      approved_on: first?.approvedOn ?? null,
      total,
      number,
    },
  };
}

/** The file's own numbers where they tell entries apart, else the next ones of the exercise. */
async function freeNumbers(
  tx: Transaction,
  entries: readonly FileEntry[],
  exercise: FileExercise,
): Promise<(string | undefined)[]> {
  const used = await tx.all<{ key: string }>(
    `SELECT journal_code || ' ' || ecriture_num AS key FROM journal_entry_header
     WHERE exercise_id = $1 AND ecriture_num IS NOT NULL`,
    [exercise.id],
  );
  // A number is unique only together with its journal, so both form the key.
  const taken = new Set(used.map(({ key }) => key));
  const own = entries.map(({ number, lines }) => number && `${lines[0]?.journal} ${number}`);
  // It is all or nothing: one entry without a number, or with one already taken in its journal,
  // renumbers the whole file, so old and new numbers never mix.
  if (own.every((key) => key && !taken.has(key))) return entries.map(({ number }) => number);
  // Only purely numeric numbers of up to 15 digits count, so the cast to bigint can't fail on
  // others. With 41 as the highest, the entries get 42, 43 and so on across all journals; an
  // exercise without any starts at 1.
  const last = await tx.first<{ number: number }>(
    `SELECT coalesce(max(ecriture_num::bigint), 0) AS number FROM journal_entry_header
     WHERE exercise_id = $1 AND ecriture_num ~ '^[0-9]{1,15}$'`,
    [exercise.id],
  );
  return entries.map((_, index) => `${(last?.number ?? 0) + index + 1}`);
}
