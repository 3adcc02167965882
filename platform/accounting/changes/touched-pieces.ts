import type { Reader } from "../core/database";
import { changedColumns, type RowChange, rowOf } from "./recorded";

/** What every piece in work is judged by. */
const settings: Readonly<Record<string, readonly string[]>> = {
  company: ["siren", "name", "legal_form", "metadata"],
  fiscal_settings: ["assujetti_tva", "caisse_retraite", "zone_geo", "metadata"],
  qualification_rule: ["enabled", "priority", "conditions", "tva_deductible", "default_rate"],
};

function changesSettings(change: RowChange): boolean {
  const columns = settings[change.table] ?? [];
  return change.op === "update"
    ? changedColumns(change.before, change.after).some((column) => columns.includes(column))
    : columns.length > 0;
}

const pieceColumns = ["doc_id", "document_id", "source_doc_id", "child_id", "parent_id"];

/**
 * The pieces whose state may follow from these changes, deleted ones left out, with the statements
 * that pay them: the entry of a payment depends on what it pays.
 */
export async function touchedPieces(tx: Reader, changes: readonly RowChange[]): Promise<string[]> {
  const rows = changes.flatMap((change) =>
    change.op === "update" ? [change.before, change.after] : [rowOf(change)],
  );
  const idsOf = (table: string) =>
    changes.filter((change) => change.table === table).map((change) => change.id);
  const values = (names: readonly string[]) =>
    rows.flatMap((row) => names.flatMap((name) => (row[name] ? [String(row[name])] : [])));
  const found = await tx.all<{ id: string }>(
    `WITH touched AS (
       SELECT id FROM document
       WHERE id = ANY ($1) OR source_file_id = ANY ($2)
         OR id IN (SELECT doc_id FROM reconciliation_item WHERE group_id = ANY ($3))
         OR id IN (SELECT document_id FROM bank_transaction WHERE id = ANY ($4))
         -- These wait for a period to be there, or open.
         OR ($5 AND blocking_reasons @? '$[*].code ? (@ == "period_mismatch" || @ == "posting_error")')
         -- A new movement may be the payment that they wait for.
         OR (stage = 'qualified' AND amount = ANY ($7))
         OR ($6 AND stage IN ('extracted', 'validated', 'qualified', 'reconciled', 'posted')))
     SELECT id FROM touched
     UNION SELECT document_id FROM touched JOIN reconciliation_item ON doc_id = touched.id
       JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id WHERE document_id IS NOT NULL
     ORDER BY id`,
    [
      [...idsOf("document"), ...values(pieceColumns)],
      idsOf("source_file"),
      [...idsOf("reconciliation_group"), ...values(["group_id"])],
      values(["txn_id", "source_txn_id"]),
      idsOf("period").length > 0,
      changes.some(changesSettings),
      changes.flatMap((change) =>
        change.table === "bank_transaction" && change.op === "insert"
          ? Math.abs(Number(change.after.amount))
          : [],
      ),
    ],
  );
  return found.map(({ id }) => id);
}
