import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { findEntries } from "../entries/approve";
import {
  formerEntry,
  loadFormerBooks,
  loadFormerPayments,
  waitingVat,
} from "../entries/former-books";
import {
  noFormerBooks,
  openingDebts,
  vatOfOpenBills,
  type WaitingVat,
} from "../entries/rules/former-debts";
import { readLine } from "../entries/store";
import type { Day } from "../records/days";
import { add, subtract, toEuros } from "../records/money";
import type { ReturnFacts } from "./return-facts";

/** Opening balances, with the payments and the entries by hand that bring due what waits in them. */
const openingEntry = `source_doc_id IN (SELECT id FROM document WHERE nature = 'OPENING_BALANCES')
    AND NOT ${isReversed("header.id")}
  OR reversal_of_header_id IS NULL AND source_txn_id IS NULL AND NOT ${isReversed("header.id")}
    AND source_doc_id IN (SELECT id FROM document WHERE nature = 'OD') AND EXISTS (
      -- A claim that is given up takes both off the same side: nothing falls due.
      SELECT 1 FROM journal_entry_line waiting JOIN journal_entry_line due USING (header_id)
      WHERE header_id = header.id AND waiting.account_code LIKE '4458%'
        AND due.account_code ~ '^445[67]' AND (waiting.debit > 0) = (due.credit > 0))
  OR source_txn_id IN (
    SELECT txn_id FROM reconciliation_group recon JOIN reconciliation_item ON group_id = recon.id
    JOIN document paid ON paid.id = doc_id
    WHERE paid.nature = 'OPENING_BALANCES' OR paid.nature LIKE 'FEC_%')`;

/**
 * VAT that waits since the books of before, as far as no payment brings it due by itself. What those
 * books still settled after that day is theirs.
 */
export async function vatTakenOver(
  tx: Reader,
  day: Day,
): Promise<NonNullable<ReturnFacts["vat_taken_over"]>> {
  const goesOn = await tx.first(
    `SELECT 1 FROM journal_entry_header header
     WHERE entry_date > $1 AND decision = 'APPROVED' AND ${formerEntry} LIMIT 1`,
    [day],
  );
  const entries = goesOn ? openingEntry : `${openingEntry} OR ${formerEntry}`;
  const held = await waitingVat(tx, `entry_date <= $1 AND (${entries})`, [day]);
  const known = [
    vatOfOpenBills(goesOn ? noFormerBooks : await loadFormerBooks(tx, day)),
    ...(await vatOfOpenings(tx, day)),
  ];
  const left = (side: keyof WaitingVat) =>
    toEuros(subtract(held[side], add(...known.map((one) => one[side]))));
  const open = await tx.all<{ direction: "CLIENT" | "FOURNISSEUR" }>(
    "SELECT DISTINCT direction FROM v_former_invoices WHERE open_balance > 0",
  );
  return {
    owed: left("owed"),
    deductible: left("deductible"),
    unpaid: open.map(({ direction }) => direction),
  };
}

/**
 * Balances from amid an exercise bring along what was earned and spent before them, but not the VAT on it: the
 * returns of those months have settled that. A return of the whole year finds it in them.
 */
export const vatBeforeBalances = (
  tx: Reader,
  periodId: string,
): Promise<ReturnFacts["vat_before_balances"]> =>
  tx.first(
    `SELECT doc_date AS since, ARRAY(
       SELECT cell_ref FROM fiscal_input
       WHERE period_id = period.id AND form_code = '2033D' AND amount IS NOT NULL) AS told
     FROM period JOIN document balances ON doc_date > start_date AND doc_date <= end_date
     WHERE period.id = $1 AND nature = 'OPENING_BALANCES' AND counts(balances)
       AND (charges_vat(start_date) OR charges_vat(doc_date - 1))
       AND NOT EXISTS (
         SELECT FROM period vat
         WHERE vat.type = 'TVA' AND vat.start_date = period.start_date AND vat.end_date = period.end_date)
       AND EXISTS (
         SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
         WHERE source_doc_id = balances.id AND decision = 'APPROVED' AND account_code ~ '^[67]')
     ORDER BY doc_date DESC LIMIT 1`,
    [periodId],
  );

/** Where opening balances tell whose VAT waits, his payment brings it due. */
async function vatOfOpenings(tx: Reader, day: Day): Promise<WaitingVat[]> {
  const openings = await findEntries(
    tx,
    `decision = 'APPROVED' AND entry_date <= $1 AND NOT ${isReversed("header.id")}
     AND source_doc_id IN (SELECT id FROM document WHERE nature = 'OPENING_BALANCES')`,
    [day],
  );
  if (openings.length === 0) return [];
  const payments = await loadFormerPayments(
    tx,
    "nature = 'OPENING_BALANCES' AND value_date <= $1",
    [day],
  );
  const lines = openings.flatMap((entry) => openingDebts(entry.lines.map(readLine)));
  return [vatOfOpenBills({ lines, payments })];
}
