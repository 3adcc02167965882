import { goods } from "../core/accounts";
import { anyOf, type Reader, type Transaction } from "../core/database";
import { isReversed } from "../core/reversed";
import { sumPaid } from "../reconciliation/settlement";
import { type Day, todayIso } from "../records/days";
import { toCents } from "../records/money";
import { saveGeneratedPiece } from "./generated-piece";
import { dayWithinReach } from "./ledger";
import { type Entry, mergeLines, mirrored } from "./rules/entry";
import { releasedVat } from "./rules/vat";
import { readLine, type StoredEntry, savePending } from "./store";
import { loadCompanyRules, loadWork, type Work } from "./work";

interface Due {
  readonly id: string;
  readonly amount: number;
  readonly paid: number;
  /** Of its VAT, however much is paid. */
  readonly due: "all" | "goods" | "none";
  /** Since when. */
  readonly day: Day | null;
  /** What was brought due already, the newest first. */
  readonly before: readonly { readonly day: Day; readonly line: StoredEntry["lines"][number] }[];
}

/**
 * VAT on services is due with their payment, and something else may settle the rest. A credit note does: of an
 * invoice of 1,200 for work and parts, paid with 900 and a credit note on parts, a quarter of the VAT on work
 * would never be due. So does the payment of another piece: who pays 2,520 for an invoice that takes off his unpaid
 * deposit of 960 pays both. VAT on goods waits where they were paid ahead, and is due without that money once they are
 * delivered. Gives the entries to approve; where what had settled it is taken back, its VAT waits again.
 */
export async function bringClearedVatDue(
  tx: Transaction,
  parties: readonly string[],
): Promise<string[]> {
  const pieces = [
    ...(await findCleared(tx, parties)).map((piece) => ({ ...piece, justification: wasCleared })),
    ...(await findDelivered(tx, parties)).map((piece) => ({
      ...piece,
      justification: wasDelivered,
    })),
  ];
  if (pieces.length === 0) return [];
  const ids = pieces.map(({ id }) => id);
  const work = await loadWork(tx, ids, await loadCompanyRules(tx));
  if (!work) return [];
  const written: string[] = [];
  for (const piece of pieces) {
    const entry = await dueNow(tx, piece, work);
    if (!entry) continue;
    const source_doc_id = await saveGeneratedPiece(tx, {
      entry,
      kind: "reclassement",
      justification: piece.justification,
      metadata: { brings_due: piece.id },
    });
    written.push(await savePending(tx, entry, { source_doc_id, source_txn_id: null }));
  }
  return written;
}

const wasCleared = "TVA d’une pièce soldée par un avoir ou par le paiement d’une autre";
const wasDelivered = "TVA de marchandises livrées, payées d’avance par une somme qui n’est plus là";

const waits = (piece: string) => `EXISTS (
  SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
  WHERE source_doc_id = ${piece} AND account_code = '4458' AND decision = 'APPROVED')`;

/** In SQL, of a payment: its movement is understood anew. */
const isTakenBack = isReversed("txn.header_id");

const isCleared = `(EXISTS (SELECT FROM v_open_doc_balance balance WHERE balance.id = piece.id AND left_to_pay = 0)
  AND NOT EXISTS (SELECT FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
    JOIN bank_transaction txn ON txn.id = txn_id WHERE doc_id = piece.id AND ${isTakenBack}))`;

const isOfGoods = `account_code ~ '${goods.source}'`;

/**
 * In SQL: goods were sold, and all of their VAT waits for money that had come before them. That on services beside them
 * is due as well once the invoice is cleared.
 */
const isPaidAhead = `(piece.nature = 'FACTURE_CLIENT' AND coalesce((
  SELECT bool_or(${isOfGoods}) AND bool_and(account_code NOT LIKE '4457%')
    AND (bool_and(${isOfGoods}) FILTER (WHERE account_code LIKE '7%') OR NOT ${isCleared})
  FROM standing_entries() header JOIN journal_entry_line ON header_id = header.id
  WHERE source_doc_id = piece.id AND journal_code = 'VE'), false)
  AND NOT EXISTS (SELECT FROM third_party WHERE id = piece.third_party_id AND is_of_till(name)))`;

const paidOfPiece = sumPaid("piece.amount");

const toldBefore = `
  SELECT coalesce(jsonb_agg(jsonb_build_object('day', entry_date, 'line', to_jsonb(line))
    ORDER BY entry_date DESC), '[]') AS before
  FROM document due JOIN journal_entry_header header ON source_doc_id = due.id AND NOT ${isReversed("header.id")}
  JOIN journal_entry_line line ON header_id = header.id
  WHERE due.metadata->>'brings_due' = piece.id`;

/** Its payment bounced, or was told to be for something else. */
const findDelivered = (tx: Reader, parties: readonly string[]) =>
  tx.all<Due>(
    `SELECT piece.id, piece.amount, CASE stage WHEN 'reversed' THEN 'none' ELSE 'goods' END AS due,
       greatest(doc_date, moved.day) AS day, moved.paid, before
     FROM document piece
     CROSS JOIN LATERAL (
       SELECT ${paidOfPiece} AS paid, max(value_date) AS day
       FROM v_doc_payment payment JOIN reconciliation_group recon ON recon.id = group_id
       LEFT JOIN bank_transaction txn ON txn.id = txn_id
       WHERE doc_id = piece.id AND NOT ${isTakenBack}) AS moved
     CROSS JOIN LATERAL (${toldBefore}) AS told
     WHERE third_party_id = ${anyOf("$1")} AND ${waits("piece.id")} AND ${isPaidAhead}
       AND (moved.paid < piece.amount OR before <> '[]')`,
    [parties],
  );

/** What somebody gave up has its VAT in the entry that says so, and counts as paid here. */
const findCleared = (tx: Reader, parties: readonly string[]) =>
  tx.all<Due>(
    `WITH open AS MATERIALIZED (
       SELECT id FROM document piece
       WHERE third_party_id = ${anyOf("$1")} AND nature ~ '^(FACTURE|AVOIR|ACOMPTE)_' AND ${waits("piece.id")}
         AND NOT ${isPaidAhead}
         AND (amount > (SELECT ${paidOfPiece} FROM v_doc_payment payment WHERE doc_id = piece.id)
           -- An invoice whose deposit was more gives back money and VAT.
           OR metadata ? 'is_refund'
           OR id IN (SELECT metadata->>'brings_due' FROM document WHERE metadata ? 'brings_due')))
     SELECT piece.id, piece.amount, CASE WHEN left_to_pay = 0 AND stage <> 'reversed' THEN 'all' ELSE 'none' END AS due,
       settled.day, before,
       (SELECT ${paidOfPiece} FROM v_doc_payment payment WHERE doc_id = piece.id)
         - coalesce((SELECT debited FROM v_given_up WHERE doc_id = piece.id) * payment_sign(piece), 0) AS paid
     FROM open JOIN document piece USING (id) LEFT JOIN v_open_doc_balance balance ON balance.id = piece.id
     CROSS JOIN LATERAL (
       SELECT max(other.entry_date) AS day
       FROM journal_entry_header header JOIN journal_entry_line line ON header_id = header.id
       JOIN lettering_item own ON own.entry_line_id = line.id
       JOIN lettering_item beside ON beside.group_id = own.group_id
       JOIN journal_entry_line settling ON settling.id = beside.entry_line_id
       JOIN journal_entry_header other ON other.id = settling.header_id
       WHERE header.source_doc_id = piece.id
         -- Money that went back has made the VAT wait again, until a credit note ended that.
         OR header.source_txn_id IN (SELECT txn_id FROM v_doc_payment JOIN reconciliation_group recon ON recon.id = group_id
           WHERE doc_id = piece.id AND gives_back)) AS settled
     CROSS JOIN LATERAL (${toldBefore}) AS told
     WHERE settled.day IS NOT NULL OR before <> '[]'`,
    [parties],
  );

async function dueNow(
  tx: Reader,
  { id, amount, paid, due, day, before }: Due,
  work: Work,
): Promise<Entry | undefined> {
  const piece = work.pieces.get(id);
  if (!piece) return undefined;
  const { waiting, label, reference } = work.booked(piece);
  const total = toCents(amount);
  const owed = due === "all" ? waiting : due === "goods" ? work.waitingAhead(piece) : [];
  const rest = { before: toCents(paid), after: total, total };
  const lines = mergeLines(
    [...releasedVat(owed, rest), ...before.map(({ line }) => mirrored(readLine(line)))].map(
      ({ label: _, ...line }) => line,
    ),
  );
  if (lines.length === 0) return undefined;
  const since = owed.length > 0 ? day : before[0]?.day;
  return {
    journal: "OD",
    date: await dayWithinReach(tx, since ?? todayIso(), true, todayIso()),
    label: `TVA exigible ${label}`,
    reference,
    voucherDate: piece.facts.date ?? null,
    lines,
  };
}
