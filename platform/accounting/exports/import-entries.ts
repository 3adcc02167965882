import { randomUUID } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { json, type Transaction } from "../core/database";
import { addFile, digest } from "../core/files";
import { notFound, Refusal } from "../core/refusal";
import { isReversed } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { letterPieces } from "../entries/lettering";
import { hasOpening } from "../periods/has-opening";
import { addParties } from "../pieces/add-parties";
import { nameOfFile, placeFor } from "../pieces/storage";
import { counted } from "../records/counted";
import { type Day, formatDay, startOfMonth } from "../records/days";
import { groupBy } from "../records/group";
import { negate, noCents, toEuros } from "../records/money";
import { datedAtOpening, type FileEntry, groupEntries, isOpening } from "./group-entries";
import { openingPiece } from "./import-opening";
import {
  addAccounts,
  addJournals,
  exerciseOf,
  type FileExercise,
  joinedAccounts,
  withOurAccounts,
} from "./import-targets";
import { type FileLine, readEntries } from "./read-entries";

type ImportMode = "OPENING_ONLY" | "FULL" | "DIFF";

/** Brings in the books of another program: all of the file, or nothing. */
export async function importEntries(
  call: ChangeCall,
  path: string,
  mode: ImportMode,
  otherCompany: boolean,
) {
  const { tx, detail } = call;
  const found = isAbsolute(path) ? await stat(path).catch(() => undefined) : undefined;
  if (!found?.isFile()) throw notFound("Ce fichier n’existe pas. Donnez son chemin complet.");
  const sha256 = await digest(path);
  await refuseKnown(tx, sha256);
  const filename = nameOfFile(path);
  if (!otherCompany) await refuseOthers(tx, filename);
  const { readText } = await import("./read-text");
  const given = readEntries(readText(await readFile(path)));
  const read = await withOurAccounts(tx, given);
  if (read.length === 0) throw new Refusal("Ce fichier ne contient aucune écriture.");
  const exercise = await exerciseOf(tx, read, mode === "OPENING_ONLY" ? "balances" : "entries");
  const lines = datedAtOpening(read, exercise.start);
  const to_check: string[] = [];
  const joined = joinedAccounts(given);
  if (joined.length > 0) {
    const shown = `${joined.slice(0, 5).join(", ")}${joined.length > 5 ? "…" : ""}`;
    to_check.push(
      `Un numéro de compte a ici dix caractères au plus\u00a0: des comptes du fichier ont été réunis (${shown}). Vérifiez leurs soldes.`,
    );
  }

  const file = async (
    nature: "OPENING_BALANCES" | "FEC_IMPORT_MANIFEST" | "FEC_IMPORT_UPDATE",
    day: Day,
  ) => {
    const storage_url = await placeFor(call, day, nature, filename);
    await addFile(call, storage_url, path);
    return {
      filename,
      storage_url,
      sha256,
      type: "FEC",
      mime_type: "text/plain",
      size: found.size,
      metadata: { fec_import: true, state: "done", mode, imported_lines: lines.length },
    };
  };
  if (mode === "OPENING_ONLY") {
    const { day, data } = await openingPiece(tx, lines, exercise);
    if (await hasOpening(tx, day)) {
      throw new Refusal(
        `L’exercice qui commence le ${formatDay(day)} a déjà ses à-nouveaux\u00a0: ils seraient en double. Supprimez-les ou contrepassez-les avant d’importer ceux-ci.`,
      );
    }
    const source_file_id = await tx.insert("source_file", {
      ...(await file("OPENING_BALANCES", day)),
      extract_json: data,
    });
    const id = await tx.insert("document", {
      source_file_id,
      nature: "OPENING_BALANCES",
      label: `Balance d’ouverture, ${filename}`,
      doc_date: day,
    });
    detail(`${counted(data.lignes.length, "solde")} au ${formatDay(day)}`);
    to_check.push(...leftOut(lines, exercise, day));
    return { id, imported_lines: data.lignes.length, ...(to_check.length > 0 && { to_check }) };
  }

  const entries = groupEntries(lines);
  const unknown = mode === "DIFF" ? await unknownEntries(tx, entries, exercise) : entries;
  if (mode === "FULL") await refuseDoubling(tx, exercise);
  const fresh = (await hasOpening(tx, exercise.start))
    ? unknown.filter(({ lines }) => !lines.some(isOpening))
    : unknown;
  const count = await book(tx, fresh, exercise);
  // It may have paid what was owed when the books began.
  const openings = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'OPENING_BALANCES'",
  );
  await letterPieces(
    tx,
    openings.map(({ id }) => id),
  );
  const nature = mode === "DIFF" ? "FEC_IMPORT_UPDATE" : "FEC_IMPORT_MANIFEST";
  const source = await file(nature, exercise.end);
  const source_file_id = await tx.insert("source_file", {
    ...source,
    extract_json: {},
    metadata: { ...source.metadata, imported_lines: count },
  });
  const id = await tx.insert("document", {
    source_file_id,
    nature,
    label: filename,
    doc_date: exercise.end,
  });
  detail(`${counted(fresh.length, "écriture")}, ${counted(count, "ligne")}`);
  if (fresh.length < unknown.length) {
    to_check.push(
      `${exercise.label} a déjà ses à-nouveaux\u00a0: ceux du fichier n’ont pas été importés. Vérifiez que les soldes concordent.`,
    );
  }
  const twins = await countWaitingTwins(tx, exercise);
  if (twins > 0) {
    to_check.push(
      `Des écritures en attente (${twins}) ont la date et le montant d’écritures importées\u00a0: validées, elles compteraient en double.`,
    );
  }
  return { id, imported_lines: count, ...(to_check.length > 0 && { to_check }) };
}

/** Balances alone tell nothing of a running year, nor of months that the file of an ended one lacks. */
function leftOut(lines: readonly FileLine[], { start, end }: FileExercise, day: Day): string[] {
  const last = lines
    .flatMap((line) => (isOpening(line) ? [] : line.date))
    .sort()
    .at(-1);
  if (!last) return [];
  if (day === start) {
    return [
      `Les écritures de ce fichier, jusqu’au ${formatDay(last)}, n’ont pas été importées\u00a0: sans elles, ces mois manquent à l’exercice. Importez le fichier entier.`,
    ];
  }
  if (last >= startOfMonth(end)) return [];
  return [
    `Ce fichier s’arrête au ${formatDay(last)}\u00a0: ce qui s’est passé ensuite, jusqu’au ${formatDay(end)}, manque dans ces soldes.`,
  ];
}

/** Balances that were taken back can come from the same file again. */
async function refuseKnown(tx: Transaction, sha256: string): Promise<void> {
  await tx.run(
    `UPDATE source_file file SET sha256 = NULL
     WHERE sha256 = $1 AND type = 'FEC' AND EXISTS (
       SELECT 1 FROM document WHERE source_file_id = file.id AND NOT counts(document))`,
    [sha256],
  );
  if (await tx.first("SELECT 1 FROM source_file WHERE sha256 = $1", [sha256])) {
    throw new Refusal("Ce fichier a déjà été importé.");
  }
}

/** Pieces that were read here before the other program's books came are often in these too. */
async function countWaitingTwins(tx: Transaction, { id }: FileExercise): Promise<number> {
  const found = await tx.first<{ count: number }>(
    `SELECT count(*)::int AS count FROM journal_entry_header waiting
     WHERE exercise_id = $1 AND decision = 'PENDING' AND (entry_date, total_debit) IN (
       SELECT entry_date, total_debit FROM journal_entry_header
       WHERE exercise_id = $1 AND decision = 'APPROVED'
         AND source_doc_id IS NULL AND source_txn_id IS NULL)`,
    [id],
  );
  return found?.count ?? 0;
}

async function refuseOthers(tx: Transaction, filename: string): Promise<void> {
  const named = /(\d{9})FEC/i.exec(filename)?.[1];
  const company = await tx.first<{ siren: string }>("SELECT siren FROM company");
  if (named && company && named !== company.siren) {
    throw new Refusal(
      `Le nom de ce fichier porte le SIREN ${named}, qui n’est pas celui de la société. Confirmez qu’il s’agit bien de ses comptes avant de l’importer.`,
    );
  }
}

async function refuseDoubling(tx: Transaction, { id, label }: FileExercise): Promise<void> {
  const there = await tx.first(
    "SELECT 1 FROM journal_entry_header WHERE exercise_id = $1 AND decision = 'APPROVED' LIMIT 1",
    [id],
  );
  if (!there) return;
  throw new Refusal(
    `${label} contient déjà des écritures validées\u00a0: elles seraient en double. Importez seulement les écritures qui manquent.`,
  );
}

/** The same entry comes back with another number, but on its day, in its journal, with its sums. */
async function unknownEntries(
  tx: Transaction,
  entries: readonly FileEntry[],
  exercise: FileExercise,
): Promise<FileEntry[]> {
  const stored = await tx.all<{ key: string }>(
    `SELECT concat_ws('|', journal_code, entry_date, total_debit::numeric(14,2),
       (SELECT string_agg(code || ' ' || (debit - credit)::numeric(14,2), ','
          ORDER BY code COLLATE "C", debit - credit)
        FROM journal_entry_line,
          -- Earlier imports left this one as it came.
          LATERAL (SELECT regexp_replace(account_code, '^4551$', '455') AS code) AS ours
        WHERE header_id = header.id)) AS key
     FROM journal_entry_header header WHERE exercise_id = $1 AND decision = 'APPROVED'
       -- Any other entry that was taken back was wrong, and stays so in the file.
       AND NOT (journal_code = 'AN' AND ${isReversed("header.id")})`,
    [exercise.id],
  );
  const left = new Map<string, number>();
  for (const { key } of stored) left.set(key, (left.get(key) ?? 0) + 1);
  return entries.filter((entry) => {
    const key = keyOf(entry.lines);
    const known = left.get(key) ?? 0;
    if (known > 0) left.set(key, known - 1);
    return known === 0;
  });
}

function keyOf(lines: readonly FileLine[]): string {
  const [first] = lines;
  const debit = lines.reduce((sum, { amount }) => sum + Math.max(amount, 0), 0) / 100;
  const accounts = [...lines]
    .sort((one, other) =>
      one.account === other.account
        ? one.amount - other.amount
        : one.account < other.account
          ? -1
          : 1,
    )
    .map(({ account, amount }) => `${account} ${toEuros(amount).toFixed(2)}`);
  return [first?.journal, first?.date, debit.toFixed(2), accounts.join(",")].join("|");
}

/** Writes the entries as final ones; the number of their lines. */
async function book(
  tx: Transaction,
  entries: readonly FileEntry[],
  exercise: FileExercise,
): Promise<number> {
  const lines = entries.flatMap((entry) => entry.lines);
  await addJournals(tx, lines);
  await addAccounts(tx, lines);
  const partyOf = await addParties(tx, lines);
  const numbers = await freeNumbers(tx, entries, exercise);
  const headers = entries.map((entry, index) => ({ ...entry, ...headerOf(entry, numbers[index]) }));
  await tx.run(
    `INSERT INTO journal_entry_header (id, exercise_id, journal_code, entry_date, label, piece_ref,
       piece_date, total_debit, total_credit)
     SELECT id, $1, journal, date, label, reference, piece_date, total, total
     FROM jsonb_to_recordset($2) AS entry (id text, journal text, date date, label text,
       reference text, piece_date date, total numeric)`,
    [exercise.id, json(headers.map(({ header }) => header))],
  );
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
  await tx.run(
    `UPDATE journal_entry_header header SET decision = 'APPROVED', ecriture_num = entry.number,
       approved_at = coalesce((approved_on + time '12:00') AT TIME ZONE 'Europe/Paris', now())
     FROM jsonb_to_recordset($1) AS entry (id text, number text, approved_on date)
     WHERE header.id = entry.id`,
    [json(headers.map(({ header }) => header))],
  );
  await letter(tx, rows);
  // What follows would read each of thousands of rows for each other one, until the server counts them.
  await tx.run("ANALYZE journal_entry_header, journal_entry_line, lettering_group, lettering_item");
  return rows.length;
}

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
  const taken = new Set(used.map(({ key }) => key));
  const own = entries.map(({ number, lines }) => number && `${lines[0]?.journal} ${number}`);
  if (own.every((key) => key && !taken.has(key))) return entries.map(({ number }) => number);
  const last = await tx.first<{ number: number }>(
    `SELECT coalesce(max(ecriture_num::bigint), 0) AS number FROM journal_entry_header
     WHERE exercise_id = $1 AND ecriture_num ~ '^[0-9]{1,15}$'`,
    [exercise.id],
  );
  return entries.map((_, index) => `${(last?.number ?? 0) + index + 1}`);
}

interface LetteredRow {
  readonly id: string;
  readonly account: string;
  readonly party: string | null;
  readonly lettering: string;
  readonly lettered_on: Day;
  readonly debit: number;
  readonly credit: number;
}

/** A group may go on in another exercise: it needs no balance here. */
async function letter(tx: Transaction, rows: readonly LetteredRow[]): Promise<void> {
  const groups = groupBy(
    rows.filter(({ lettering }) => lettering),
    ({ account, party, lettering }) => `${account}\n${party}\n${lettering}`,
  );
  const known = await tx.all<{ account: string; code: string }>(
    "SELECT account_code AS account, code FROM lettering_group WHERE account_code = ANY ($1)",
    [[...new Set(rows.map(({ account }) => account))]],
  );
  const taken = new Set(known.map(({ account, code }) => `${account} ${code}`));
  const turns = new Map<string, number>();
  // Other programs give each third party codes of its own, and begin anew each year; ours are those of an account.
  const freeCode = (account: string, lettering: string): string => {
    const turn = (turns.get(`${account} ${lettering}`) ?? 0) + 1;
    turns.set(`${account} ${lettering}`, turn);
    const code = turn > 1 ? `${lettering}-${turn}` : lettering;
    return taken.has(`${account} ${code}`) ? freeCode(account, lettering) : code;
  };
  const listed = [...groups.values()].map((group) => {
    const [{ account = "", party = null, lettering = "" } = {}] = group;
    const rest = group.reduce(
      (sum, { debit, credit }) => sum + Math.round((debit - credit) * 100),
      0,
    );
    return {
      id: `lg_${randomUUID().replaceAll("-", "")}`,
      account,
      party,
      code: freeCode(account, lettering),
      balanced: rest === 0,
      day: group
        .map(({ lettered_on }) => lettered_on)
        .sort()
        .at(-1),
      lines: group.map(({ id, debit, credit }) => ({ id, amount: debit + credit })),
    };
  });
  await tx.run(
    `WITH given AS (
       SELECT * FROM jsonb_to_recordset($1) AS lettered (id text, account text, party text, code text,
         balanced boolean, day date, lines jsonb)
     ), made AS (
       INSERT INTO lettering_group (id, account_code, third_party_id, code, is_balanced, lettered_at)
       SELECT id, account, party, code, balanced, day FROM given RETURNING id
     )
     INSERT INTO lettering_item (group_id, entry_line_id, amount)
     SELECT given.id, line->>'id', (line->>'amount')::numeric
     FROM made JOIN given USING (id), jsonb_array_elements(lines) AS line`,
    [json(listed)],
  );
}
