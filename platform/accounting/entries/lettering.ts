/*
 * Ties the debits and credits of third parties together in lettering groups, each with a code of
 * letters that counts up by account. Lines are read from the database, grouped into debts and
 * handed to one function that compares them with the stored groups, deletes those that no longer
 * fit and writes new ones. How far a debt is covered is worked out in whole cents without the
 * database. Lettering by piece comes first; a second pass then takes the accounts that have come
 * to zero, and relies on what the first has written.
 */
import { isDeepStrictEqual } from "node:util";
import { accounts, isKeptByThirdParty } from "../core/accounts";
import { json, type Transaction } from "../core/database";
import { findCredits } from "../reconciliation/credits";
import { groupBy } from "../records/group";
import { abs, add, type Cents, subtract, toCents, toEuros } from "../records/money";
import { readLine, type StoredEntry } from "./store";

/** A final line on the account of a third party: debits count up, credits down. */
interface OpenLine {
  readonly id: string;
  readonly account: string;
  readonly thirdPartyId: string | null;
  /**
   * Debit minus credit, in cents: an unpaid supplier invoice of 120 euros is -12000.
   */
  readonly amount: Cents;
}

interface Lettering {
  readonly account: string;
  readonly thirdPartyId: string | null;
  /** False while a part of one of these lines is still open. */
  readonly balanced: boolean;
  /**
   * Amounts here are in cents and without a sign, for debits and credits alike.
   */
  readonly parts: readonly { readonly line: string; readonly amount: Cents }[];
}

/** Ties debits and credits of one debt together, as far as they cover each other. */
export function letter(lines: readonly OpenLine[]): Lettering | undefined {
  // Account and party are taken from the first line alone, so callers must group by both
  // beforehand.
  const [first] = lines;
  const sideOf = (sign: 1 | -1) => lines.filter(({ amount }) => amount * sign > 0);
  const sizeOf = (side: readonly OpenLine[]) => abs(add(...side.map(({ amount }) => amount)));
  const debits = sideOf(1);
  const credits = sideOf(-1);
  // The smaller side limits what can be tied. With an invoice of -12000 and payments of 10000 and
  // 5000, 12000 is covered: the payments give 10000 and 2000, the invoice 12000.
  const covered = Math.min(sizeOf(debits), sizeOf(credits)) as Cents;
  // With no lines, or with lines on one side only, there is nothing to tie and so no lettering.
  if (!first || covered === 0) return undefined;
  const parts = [...fill(debits, covered), ...fill(credits, covered)];
  // Balanced means that each line with a part is used up whole. A line that got no part isn't
  // looked at: a second payment of 12000 on an invoice of 12000 stays outside, and the group is
  // still balanced.
  return {
    account: first.account,
    thirdPartyId: first.thirdPartyId,
    balanced: parts.every(({ line, amount }) =>
      lines.some((one) => one.id === line && Math.abs(one.amount) === amount),
    ),
    parts,
  };
}

/**
 * Spends the covered amount line by line in the order given, so earlier lines are used up first
 * and the last one reached may get only a part. Lines after that are left out instead of getting a
 * part of zero.
 */
function fill(lines: readonly OpenLine[], whole: Cents): Lettering["parts"] {
  let left = whole;
  return lines.flatMap(({ id, amount }) => {
    const part = Math.min(left, Math.abs(amount)) as Cents;
    left = subtract(left, part);
    return part > 0 ? [{ line: id, amount: part }] : [];
  });
}

/** AA, AB … AZ, BA … ZZ, AAA. */
export function codeAfter(code: string | undefined): string {
  if (!code) return "AA";
  const last = code.at(-1) ?? "Z";
  if (last !== "Z") return code.slice(0, -1) + String.fromCharCode(last.charCodeAt(0) + 1);
  // A final Z turns into A and carries to the letters before it: AZ gives BA. A lone Z becomes AA,
  // which is what makes the code longer: ZZ gives AAA.
  return code.length === 1 ? "AA" : `${codeAfter(code.slice(0, -1))}A`;
}

interface PieceLine {
  readonly piece: string;
  readonly id: string;
  readonly account_code: string;
  readonly third_party_id: string | null;
  /**
   * Debit minus credit in euros, as the database has it.
   */
  readonly amount: number;
}

/**
 * Letters what was approved of pieces and of their payments, with these parties or all: opening balances are those of
 * many, and what one pays of them leaves the others' as it is.
 */
export async function letterPieces(
  tx: Transaction,
  pieceIds: readonly string[],
  parties?: readonly string[],
): Promise<void> {
  // A payment has one line for each piece, in the order of its items.
  const found = await tx.all<PieceLine>(
    `WITH settlement AS (
       SELECT recon.id, txn_id, metadata->>'entry_id' AS entry_id FROM reconciliation_group recon
       WHERE id IN (SELECT group_id FROM reconciliation_item WHERE doc_id = ANY ($1))
     ), paid AS (
       SELECT settlement.id, doc_id, item.amount, third_party_id, nature, row_number() OVER (
         PARTITION BY settlement.id, third_party_id, item.amount ORDER BY item_no) AS place
       FROM settlement JOIN reconciliation_item item ON group_id = settlement.id
       JOIN document ON document.id = doc_id
     ), payment AS (
       SELECT settlement.id, line.id AS line_id, account_code, third_party_id, debit - credit AS amount,
         entry_date, row_number() OVER (PARTITION BY settlement.id, third_party_id, debit + credit
                            ORDER BY header.created_at, line_no) AS place
       FROM settlement JOIN standing_entries() header
         ON source_txn_id = txn_id OR header.id = settlement.entry_id
       JOIN journal_entry_line line ON header_id = header.id
       WHERE third_party_id IS NOT NULL AND decision = 'APPROVED'
     )
     SELECT doc_id AS piece, line_id AS id, account_code, payment.third_party_id, payment.amount,
       entry_date
     FROM paid JOIN payment USING (id, place)
     WHERE doc_id = ANY ($1) AND paid.amount = abs(payment.amount)
       -- Opening balances and former books belong to nobody, their lines do.
       AND (paid.third_party_id = payment.third_party_id
         OR nature = 'OPENING_BALANCES' OR nature LIKE 'FEC_%')
     UNION ALL
     SELECT coalesce(settled_doc_id, source_doc_id), line.id, account_code, third_party_id, debit - credit, entry_date
     FROM standing_entries() header JOIN journal_entry_line line ON header_id = header.id
     WHERE (settled_doc_id = ANY ($1) OR source_doc_id = ANY ($1) AND settled_doc_id IS NULL)
       AND source_txn_id IS NULL AND third_party_id IS NOT NULL
       AND header.id NOT IN (SELECT entry_id FROM settlement WHERE entry_id IS NOT NULL)
       AND decision = 'APPROVED'
     ORDER BY entry_date, id`,
    [pieceIds],
  );
  // The first half of the query pairs payment lines with items by amount and place: where one
  // payment settles two invoices of 120 euros of the same party, the first item gets the first
  // such line and the second the next. The other half adds the entries of the pieces themselves
  // and those that settle them without a bank transaction, except entries that a reconciliation
  // names, as these came with the first half.
  const lines = found.filter(
    ({ third_party_id: party }) => !parties || (party !== null && parties.includes(party)),
  );
  // One piece may owe on several accounts or to several parties, and each of these is a debt of
  // its own.
  const debts = groupBy(lines, ({ piece, account_code, third_party_id }) =>
    [piece, account_code, third_party_id].join(" "),
  );
  // Rows come sorted by entry date, so the oldest lines are covered first.
  await replaceLetterings(
    tx,
    [...debts.values()].map((debt) => debt.map(openLine)),
  );
  // Has to run after the letterings above are written: its query skips lines that already stand in
  // a balanced group.
  await letterCleared(tx, [...new Set(lines.flatMap((line) => line.third_party_id ?? []))]);
}

/**
 * Whose account holds nothing any more owes nothing, whatever ended the debt: a credit note, or an entry
 * that gives it up.
 */
async function letterCleared(tx: Transaction, thirdPartyIds: readonly string[]): Promise<void> {
  // An account counts as cleared when its approved lines add up to zero. Lines in balanced groups
  // are then left out, which keeps the sum at zero because such groups hold whole lines that
  // cancel out. Lines in partial groups stay in and are lettered anew with the rest.
  const lines = await tx.all<Omit<PieceLine, "piece">>(
    `WITH line AS (
       SELECT line.id, account_code, third_party_id, debit - credit AS amount, entry_date, source_doc_id, decision
       FROM journal_entry_line line JOIN standing_entries() header ON header.id = header_id
       WHERE third_party_id = ANY ($1) AND account_code ~ '^4[01]'
         AND header.id NOT IN (SELECT repeated_balances())
     ), final AS (SELECT * FROM line WHERE decision = 'APPROVED'
     ), cleared AS (
       SELECT account_code, third_party_id FROM final
       GROUP BY account_code, third_party_id HAVING sum(amount) = 0 AND NOT EXISTS (
         -- A piece and its own payment end each other: while one of them waits for approval, nothing else does.
         SELECT FROM line own JOIN reconciliation_item ON doc_id = own.source_doc_id
         JOIN reconciliation_group recon ON recon.id = group_id
         JOIN standing_entries() payment ON source_txn_id = txn_id OR payment.id = recon.metadata->>'entry_id'
         -- Balances taken over are those of many.
         JOIN journal_entry_line paid ON paid.header_id = payment.id AND paid.third_party_id = own.third_party_id
         WHERE own.third_party_id = final.third_party_id AND own.account_code = final.account_code
           AND payment.decision <> own.decision))
     SELECT final.id, account_code, third_party_id, amount, entry_date FROM cleared JOIN final USING (account_code, third_party_id)
     WHERE NOT EXISTS (
       SELECT 1 FROM lettering_item JOIN lettering_group lettered ON lettered.id = group_id
       WHERE entry_line_id = final.id AND is_balanced)
     ORDER BY entry_date, id`,
    [thirdPartyIds],
  );
  const debts = groupBy(lines, (line) => `${line.account_code} ${line.third_party_id}`);
  const ended: OpenLine[][] = [];
  for (const debt of debts.values()) {
    // A debt held back here keeps the letterings it has.
    if (!(await isServicePaidInAdvance(tx, debt))) ended.push(debt.map(openLine));
  }
  await replaceLetterings(tx, ended);
}

/**
 * VAT on services is due with their payment: money that was paid too much before has to be told as theirs, or
 * no return would ever count it.
 */
async function isServicePaidInAdvance(
  tx: Transaction,
  lines: readonly Omit<PieceLine, "piece">[],
): Promise<boolean> {
  // Picks the documents behind these lines that still have something left to pay, are not in a
  // foreign currency and whose entry has a line on the account for waiting VAT.
  const services = await tx.all<{ id: string }>(
    `SELECT DISTINCT document.id
     FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
     JOIN document ON document.id = source_doc_id
     JOIN v_open_doc_balance balance ON balance.id = document.id
     WHERE line.id = ANY ($1) AND left_to_pay > 0 AND original_currency IS NULL AND EXISTS (
       SELECT 1 FROM journal_entry_line WHERE header_id = header.id AND account_code = $2)`,
    [lines.map(({ id }) => id), accounts.vatWaiting],
  );
  for (const { id } of services) {
    // One document with a credit to set against it is enough to hold back the whole debt.
    if ((await findCredits(tx, id)).length > 0) return true;
  }
  return false;
}

/**
 * Cents are whole numbers, so sums and the comparison with a full line are exact.
 */
function openLine(line: Omit<PieceLine, "piece">): OpenLine {
  return {
    id: line.id,
    account: line.account_code,
    thirdPartyId: line.third_party_id,
    amount: toCents(line.amount),
  };
}

/** An entry and its reversal cover each other; what the entry was lettered with is open again. */
export async function letterReversals(
  tx: Transaction,
  reversals: readonly StoredEntry[],
): Promise<void> {
  // Each reversal brings its own lines and those of the entry it reverses, all marked with the
  // reversal's id.
  const rows = await tx.all<{ pair: string; id: string; line: StoredEntry["lines"][number] }>(
    `SELECT reversal.id AS pair, line.id, to_jsonb(line) AS line FROM journal_entry_header reversal
     JOIN journal_entry_line line ON header_id IN (reversal.id, reversal_of_header_id)
     WHERE reversal.id = ANY ($1) ORDER BY header_id, line_no`,
    [reversals.map(({ id }) => id)],
  );
  const lines = rows.map(({ pair, id, line }) => {
    const { account, amount, thirdPartyId = null } = readLine(line);
    return { pair, id, account, amount, thirdPartyId };
  });
  // The pair is part of the key so that two reversals on the same account and party don't cover
  // each other's entries. Lines without a party share one group per pair and account.
  const debts = groupBy(
    lines.filter(({ account }) => isKeptByThirdParty(account)),
    ({ pair, account, thirdPartyId }) => [pair, account, thirdPartyId].join(" "),
  );
  // A payment lettered with the reversed entry becomes open here, because its old group is deleted
  // for holding one of these lines and the new one holds only the pair.
  await replaceLetterings(tx, [...debts.values()]);
}

interface StoredLettering {
  readonly id: string;
  readonly code: string;
  readonly balanced: boolean;
  /** Amounts by line. */
  readonly parts: Readonly<Record<string, number>>;
}

/** Letters each of these debts anew; no line is in two of them. */
async function replaceLetterings(
  tx: Transaction,
  debts: readonly (readonly OpenLine[])[],
): Promise<void> {
  if (debts.length === 0) return;
  // Finds each group that touches one of these lines, with all its parts, including those of lines
  // outside these debts.
  const stored = await tx.all<StoredLettering>(
    `SELECT lettered.id, code, is_balanced AS balanced,
       (SELECT jsonb_object_agg(entry_line_id, amount) FROM lettering_item
        WHERE group_id = lettered.id) AS parts
     FROM lettering_group lettered
     WHERE id IN (SELECT group_id FROM lettering_item WHERE entry_line_id = ANY ($1)) ORDER BY id`,
    [debts.flat().map(({ id }) => id)],
  );
  // A line that is only partly used can stand in several groups, hence a list for each.
  const ofLine = groupBy(
    stored.flatMap((one) => Object.keys(one.parts).map((line) => ({ line, one }))),
    ({ line }) => line,
  );
  // Shared by all debts: where an old group spans two of them, the first one replaces it and takes
  // over its code, and the second gets a new code.
  const gone = new Set<StoredLettering>();
  const written = debts.flatMap((lines) => {
    const next = letter(lines);
    const found = lines.flatMap(({ id }) => (ofLine.get(id) ?? []).map(({ one }) => one));
    const before = [...new Set(found)].filter((one) => !gone.has(one));
    const [known] = before;
    // Back to euros, the unit of the stored amounts, so that both can be compared.
    const parts = Object.fromEntries(
      (next?.parts ?? []).map(({ line, amount }) => [line, toEuros(amount)]),
    );
    const isSame = known?.balanced === next?.balanced && isDeepStrictEqual(known?.parts, parts);
    // An unchanged lettering keeps its row and its date. Where several groups hold these lines,
    // they are replaced by one even if the first fits.
    if (isSame && before.length === 1) return [];
    for (const one of before) gone.add(one);
    // A debt that no longer has two sides loses its old groups and gets none in return.
    return next ? [{ ...next, parts, code: known?.code }] : [];
  });
  await tx.run("DELETE FROM lettering_group WHERE id = ANY ($1)", [[...gone].map(({ id }) => id)]);
  if (written.length === 0) return;
  // The old groups are deleted by now, so the codes to be used again are passed along; else a new
  // lettering could be given one of them.
  const codes = await lastCodes(tx, written);
  const lettered = written.map((one) => {
    const code = one.code ?? codeAfter(codes.get(one.account));
    // Moves the count on within this batch: after AB, two new letterings on one account get AC and
    // AD.
    if (!one.code) codes.set(one.account, code);
    return { ...one, code };
  });
  // The new ids find their parts again through account and code, so that pair must name a single
  // row of the batch.
  await tx.run(
    `WITH given AS MATERIALIZED (
       SELECT * FROM jsonb_to_recordset($1) AS given (account text, "thirdPartyId" text, code text, balanced boolean, parts jsonb)
     ), lettered AS (
       INSERT INTO lettering_group (account_code, third_party_id, code, is_balanced, lettered_at)
       SELECT account, "thirdPartyId", code, balanced, current_date FROM given RETURNING id, account_code, code)
     INSERT INTO lettering_item (group_id, entry_line_id, amount)
     SELECT lettered.id, line, amount::numeric FROM given JOIN lettered ON account_code = account AND lettered.code = given.code
     CROSS JOIN jsonb_each_text(parts) AS part (line, amount)`,
    [json(lettered)],
  );
}

/** By account, those that are about to be written again included. Other programs have codes of their own: "az", "AA-2". */
async function lastCodes(
  tx: Transaction,
  written: readonly { readonly account: string; readonly code: string | undefined }[],
): Promise<Map<string, string>> {
  // Length is compared before the letters, since AAA comes after ZZ here but before it as text.
  // The two arrays are read in step, and a lettering without a code drops out at the pattern.
  const last = await tx.all<{ account: string; code: string }>(
    `SELECT DISTINCT ON (account) account, code FROM (
       SELECT account_code AS account, code FROM lettering_group WHERE account_code = ANY ($1)
       UNION ALL SELECT * FROM unnest($2::text[], $3::text[])) AS known (account, code)
     WHERE code ~ '^[A-Z]+$' ORDER BY account, length(code) DESC, code DESC`,
    [
      [...new Set(written.map(({ account }) => account))],
      written.map(({ account }) => account),
      written.map(({ code = null }) => code),
    ],
  );
  // An account without such a code is missing from the map, and its first one will be AA.
  return new Map(last.map(({ account, code }) => [account, code]));
}
