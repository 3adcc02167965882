/*
 * Works out which pieces must be judged again after a set of row changes. Ids, amounts and flags
 * are gathered from the changes in memory, then a single query finds the pieces they reach and
 * adds related ones. Changes of settings or of period locks widen the search beyond the pieces
 * that were touched directly.
 */
import type { Reader } from "../core/database";
import { changedColumns, type RowChange, rowOf } from "./recorded";

/** What every piece in work is judged by. */
const settings: Readonly<Record<string, readonly string[]>> = {
  company: ["siren", "name", "legal_form", "metadata"],
  fiscal_settings: ["assujetti_tva", "caisse_retraite", "zone_geo", "metadata"],
  qualification_rule: ["enabled", "priority", "conditions", "tva_deductible", "default_rate"],
};

/**
 * An update counts only if a listed column changed, while an inserted or deleted row of a listed
 * table counts at once. Other tables have no columns here and so never count.
 */
function changesSettings(change: RowChange): boolean {
  const columns = settings[change.table] ?? [];
  return change.op === "update"
    ? changedColumns(change.before, change.after).some((column) => columns.includes(column))
    : columns.length > 0;
}

/**
 * Closing or reopening shows in closed_at; a period that appears or disappears counts too, as
 * pieces may wait for it.
 */
function changesLocks(change: RowChange): boolean {
  if (change.table !== "period") return false;
  return (
    change.op !== "update" || changedColumns(change.before, change.after).includes("closed_at")
  );
}

/**
 * Looked for in changed rows of every table, so a link, an entry or a movement leads to its
 * pieces.
 */
const pieceColumns = ["doc_id", "document_id", "source_doc_id", "child_id", "parent_id"];

/**
 * The pieces whose state may follow from these changes, deleted ones left out, with the statements
 * that pay them and the corrections that follow from them.
 */
export async function touchedPieces(tx: Reader, changes: readonly RowChange[]): Promise<string[]> {
  const rowsOf = (table?: string) =>
    changes.flatMap((change) => {
      if (table && change.table !== table) return [];
      // An update gives both sides: a movement moved from one piece to another leads to the one
      // that lost it as well as the one that got it.
      return change.op === "update" ? [change.before, change.after] : [rowOf(change)];
    });
  const rows = rowsOf();
  const idsOf = (table: string) =>
    changes.filter((change) => change.table === table).map((change) => change.id);
  const values = (names: readonly string[]) =>
    rows.flatMap((row) => names.flatMap((name) => (row[name] ? [String(row[name])] : [])));
  // Amounts are compared without sign: a movement corrected from -120 to -150 reaches qualified
  // pieces of 120 and of 150. A change of settings sets $6 and takes in all pieces of the listed
  // stages. The statements and corrections are added one step from the touched pieces, not
  // followed further, and UNION removes duplicates.
  const found = await tx.all<{ id: string }>(
    `WITH touched AS (
       SELECT id FROM document
       WHERE id = ANY ($1) OR source_file_id = ANY ($2)
         OR id IN (SELECT doc_id FROM reconciliation_item WHERE group_id = ANY ($3))
         OR id IN (SELECT document_id FROM bank_transaction WHERE id = ANY ($4))
         OR id IN (SELECT source_doc_id FROM journal_entry_header WHERE id = ANY ($9))
         -- Their double may be gone.
         OR blocking_reasons @? '$[*].details.context.other_document_id'
           AND EXISTS (SELECT 1 FROM jsonb_path_query(blocking_reasons,
             '$[*].details.context.other_document_id') AS other WHERE other #>> '{}' = ANY ($1))
         -- These wait for a period to be there, or open; others were caught by its closing.
         OR (cardinality($5::text[]) > 0
             AND blocking_reasons @? '$[*].code ? (@ == "period_mismatch" || @ == "posting_error")')
         OR (stage IN ('extracted', 'validated', 'qualified', 'reconciled', 'posted') AND EXISTS (
           SELECT 1 FROM period WHERE id = ANY ($5) AND doc_date BETWEEN start_date AND end_date))
         -- A movement that came, went or was given to another piece may be their payment.
         OR (stage = 'qualified' AND amount IN (
           SELECT unnest($7::numeric[])
           UNION SELECT abs(txn.amount) FROM bank_transaction txn WHERE id = ANY ($8)))
         OR ($6 AND stage IN ('extracted', 'validated', 'qualified', 'reconciled', 'posted')))
     SELECT id FROM touched
     UNION SELECT document_id FROM touched JOIN reconciliation_item ON doc_id = touched.id
       JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id WHERE document_id IS NOT NULL
     UNION SELECT child_id FROM touched JOIN document_link ON parent_id = touched.id
       WHERE kind IN ('CLEARING', 'ADJUSTMENT')
     ORDER BY id`,
    [
      [...idsOf("document"), ...values(pieceColumns)],
      idsOf("source_file"),
      [...idsOf("reconciliation_group"), ...values(["group_id"])],
      values(["txn_id", "source_txn_id"]),
      changes.flatMap((change) => (changesLocks(change) ? change.id : [])),
      changes.some(changesSettings),
      rowsOf("bank_transaction").map(({ amount }) => Math.abs(Number(amount))),
      rowsOf("reconciliation_group").flatMap(({ txn_id }) => txn_id ?? []),
      values(["reversal_of_header_id"]),
    ],
  );
  return found.map(({ id }) => id);
}
