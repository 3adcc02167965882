import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { changedColumns, type Row, type RowChange, rowOf } from "../core/recorded";
import { isStatement } from "../records/pieces";
import { isEnded } from "../records/stages";
import { plainNumber } from "./twins";

/** What every piece in work is judged by. */
const settings: Readonly<Record<string, readonly string[]>> = {
  company: ["siren", "name", "legal_form", "metadata"],
  fiscal_settings: [
    "assujetti_tva",
    "caisse_retraite",
    "regime_imposition",
    "tva_depuis",
    "zone_geo",
    "metadata",
  ],
  qualification_rule: [
    "enabled",
    "priority",
    "conditions",
    "requires_validation",
    "tva_deductible",
    "deduction_mode",
    "default_rate",
    "bracket_floor",
    "bracket_ceiling",
  ],
};

function changesSettings(change: RowChange): boolean {
  const columns = settings[change.table] ?? [];
  return change.op === "update"
    ? changedColumns(judging(change.before), judging(change.after)).some((column) =>
        columns.includes(column),
      )
    : columns.length > 0;
}

/** Vehicles stand among the company's data too, and no piece is judged by them. */
function judging(row: Row): Row {
  return row.metadata ? { ...row, metadata: { ...row.metadata, vehicles: undefined } } : row;
}

function changesLocks(change: RowChange): boolean {
  if (change.table !== "period") return false;
  return (
    change.op !== "update" ||
    changedColumns(change.before, change.after).some((column) =>
      ["closed_at", "managed_externally"].includes(column),
    )
  );
}

/** More than that a third party is a client too. */
function changesIdentity(change: RowChange): boolean {
  if (change.table !== "third_party") return false;
  return (
    change.op !== "update" ||
    changedColumns(change.before, change.after).some((column) =>
      ["name", "registration_number", "vat_number"].includes(column),
    )
  );
}

/** More than that a movement got its entry. */
export function changesMovement(change: RowChange): boolean {
  if (change.table !== "bank_transaction") return false;
  return (
    change.op !== "update" ||
    changedColumns(change.before, change.after).some((column) => column !== "header_id")
  );
}

const advances: readonly unknown[] = [
  accounts.clientAdvance,
  accounts.supplierAdvance,
  accounts.softwareAdvance,
  accounts.equipmentAdvance,
];

/** What is left of a deposit is told by the entries, which are written after all pieces were examined. */
export function changesAdvance(change: RowChange): boolean {
  return change.table === "journal_entry_line" && advances.includes(rowOf(change).account_code);
}

function dropsStatement(change: RowChange): boolean {
  return (
    change.table === "document" &&
    change.op === "update" &&
    isStatement(change.after.nature) &&
    (change.before.stage === "reversed") !== (change.after.stage === "reversed")
  );
}

/** Not with each change: a party may have hundreds of invoices that wait. */
function dropsInvoice(change: RowChange): boolean {
  return (
    change.table === "document" &&
    change.op !== "insert" &&
    String(change.before.nature).startsWith("FACTURE_") &&
    (change.op === "delete" || isEnded(change.before.stage) !== isEnded(change.after.stage))
  );
}

const pieceColumns = ["doc_id", "document_id", "source_doc_id", "child_id", "parent_id"];
const inWork = "document.stage IN ('extracted', 'validated', 'qualified', 'reconciled', 'posted')";

function rowsBehind(change: RowChange): Row[] {
  return change.op === "update" ? [change.before, change.after] : [rowOf(change)];
}

/** Amount with day and with number: a piece that shares one of these may be a double. */
function doubleKeys({ extract_json }: Row): string[] {
  const data = Object(extract_json);
  const amount = Number(data.montants?.ttc ?? data.net_a_payer ?? data.montant_a_payer);
  if (!Number.isFinite(amount)) return [];
  const { date_facture, date_frais, date_emission, periode, numero_facture, numero_ticket } = data;
  const number = numero_facture ?? numero_ticket;
  return [date_facture ?? date_frais ?? date_emission ?? periode, number && plain(String(number))]
    .filter(Boolean)
    .map((mark) => `${Math.abs(amount).toFixed(2)} ${mark}`);
}

const plain = (number: string) => number.toLowerCase().replace(/[^a-z0-9]/g, "");

/** Pieces that were asked about because they look like one of these. */
const doublesOf = (ids: string) => `SELECT id FROM document
  WHERE jsonb_path_query_array(blocking_reasons, '$[*].details.context.other_document_id') ?| ${ids}
    AND blocking_reasons IS NOT NULL`;

/** Pieces that other payments than these movements settle, too. */
const paidBesides = (movements: string) => `SELECT item.doc_id FROM reconciliation_group recon
  JOIN reconciliation_item item ON item.group_id = recon.id
  JOIN reconciliation_item other ON other.doc_id = item.doc_id AND other.group_id <> recon.id
  WHERE txn_id = ANY (${movements})`;

/** What ties pieces to changed rows: values of those rows, and the pieces that "$" finds by them. */
type Tie = readonly [values: readonly unknown[], pieces: string];

function tiesOf(changes: readonly RowChange[]): Tie[] {
  const rowsOf = (table?: string) =>
    changes.filter((change) => !table || change.table === table).flatMap(rowsBehind);
  const idsOf = (table: string) =>
    changes.flatMap((change) => (change.table === table ? change.id : []));
  const valuesOf = (names: readonly string[], table?: string) =>
    rowsOf(table).flatMap((row) => names.flatMap((name) => row[name] ?? []));
  const pieces = [...idsOf("document"), ...valuesOf(pieceColumns)];
  const movements = changes.filter(changesMovement).flatMap(rowsBehind);
  return [
    [pieces, "SELECT id FROM document WHERE id = ANY ($)"],
    [idsOf("source_file"), "SELECT id FROM document WHERE source_file_id = ANY ($)"],
    [
      [...idsOf("reconciliation_group"), ...valuesOf(["group_id"])],
      "SELECT doc_id FROM reconciliation_item WHERE group_id = ANY ($)",
    ],
    [
      valuesOf(["txn_id", "source_txn_id"]),
      "SELECT document_id FROM bank_transaction WHERE id = ANY ($)",
    ],
    // A movement whose amount was corrected pays its pieces anew.
    [
      changes.filter(changesMovement).map(({ id }) => id),
      `SELECT doc_id FROM reconciliation_group recon JOIN reconciliation_item ON group_id = recon.id
       WHERE txn_id = ANY ($)`,
    ],
    // VAT that falls due with the payments of a piece depends on their order.
    [valuesOf(["source_txn_id"]), paidBesides("$")],
    [
      valuesOf(["reversal_of_header_id"]),
      // The correction of a movement stands with a piece of its own.
      `SELECT source_doc_id FROM journal_entry_header WHERE id = ANY ($)
       UNION SELECT document_id FROM bank_transaction txn JOIN journal_entry_header header
         ON source_txn_id = txn.id WHERE header.id = ANY ($)
       UNION ${paidBesides("ARRAY(SELECT source_txn_id FROM journal_entry_header WHERE id = ANY ($))")}`,
    ],
    // Their double may be gone, or may have come.
    [pieces, doublesOf("$::text[]")],
    [
      idsOf("source_file"),
      doublesOf("ARRAY(SELECT id FROM document WHERE source_file_id = ANY ($))"),
    ],
    [
      rowsOf("source_file").flatMap(doubleKeys),
      `SELECT id FROM document WHERE ${inWork} AND (amount || ' ' || doc_date = ANY ($)
         OR amount || ' ' || ${plainNumber("metadata->>'invoice_number'")} = ANY ($))`,
    ],
    [
      movements.flatMap(({ bank_account_id }) => bank_account_id ?? []),
      `SELECT document_id FROM bank_transaction JOIN document ON document.id = document_id
       WHERE bank_account_id = ANY ($) AND ${inWork}`,
    ],
    // A statement that left out what another one told may have to tell it after all.
    [
      movements.flatMap(({ operation_date }) => operation_date ?? []),
      `SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
       WHERE document.metadata @> '{"answers": {"duplicate_suspect": "drop"}}'
         AND jsonb_path_query_array(extract_json, '$.operations[*].date_operation') ?| $::text[]`,
    ],
    // A movement that came, went or was given to another piece may be the payment they wait for.
    [
      movements.map(({ amount }) => Math.abs(Number(amount))),
      "SELECT id FROM document WHERE stage = 'qualified' AND amount = ANY ($)",
    ],
    [
      valuesOf(["txn_id"], "reconciliation_group"),
      `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = abs(txn.amount)
       WHERE txn.id = ANY ($) AND stage = 'qualified'`,
    ],
    // Nor do they wait any more for what a statement told that was put aside or taken back.
    [
      changes.flatMap((change) => (dropsStatement(change) ? change.id : [])),
      `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = abs(txn.amount)
       WHERE txn.document_id = ANY ($) AND stage = 'qualified'`,
    ],
    // Closing a period locks what is dated in it; others wait for one to be there, or open.
    [
      changes.flatMap((change) => (changesLocks(change) ? change.id : [])),
      `SELECT document.id FROM document JOIN period ON
         (doc_date BETWEEN start_date AND end_date AND ${inWork})
         OR document.blocking_reasons @? '$[*].code ? (@ == "period_mismatch" || @ == "posting_error")'
       WHERE period.id = ANY ($)`,
    ],
    // Payslips owe contributions and tax, contracts tell what a loan's payments hold.
    [
      [
        ...valuesOf(["nature"], "document"),
        ...rowsOf("source_file").map(({ extract_json }) => Object(extract_json).type_engagement),
      ].filter((kind) => kind === "BULLETIN_PAIE" || kind === "ENGAGEMENT" || kind === "emprunt"),
      `SELECT document_id FROM journal_entry_header header
       JOIN bank_transaction txn ON txn.id = source_txn_id
       JOIN reconciliation_group recon ON txn_id = txn.id
       JOIN reconciliation_item item ON group_id = recon.id
       WHERE cardinality($::text[]) > 0 AND (item.metadata->>'direct_category' = 'emprunt_versement'
         OR header.decision = 'PENDING'
           AND item.metadata->>'direct_category' IN ('urssaf', 'prelevement_obligatoire'))
       UNION SELECT id FROM document
       WHERE 'BULLETIN_PAIE' = ANY ($) AND nature = 'AVIS_FISCAL' AND ${inWork}`,
    ],
    // Of two payments to the funds the same sum is the manager's own, once one was approved as such.
    [
      valuesOf(["source_txn_id"]),
      `SELECT txn.document_id FROM bank_transaction told JOIN bank_transaction txn USING (amount)
       JOIN journal_entry_header header ON source_txn_id = txn.id AND header.decision = 'PENDING'
       JOIN reconciliation_group recon ON recon.txn_id = txn.id
       JOIN reconciliation_item item ON group_id = recon.id
       WHERE told.id = ANY ($) AND item.metadata->>'direct_category' = 'urssaf'`,
    ],
    // A later file of another program may hold the debt that was paid.
    [
      valuesOf(["nature"], "document").filter((nature) => String(nature).startsWith("FEC_")),
      "SELECT id FROM document WHERE cardinality($::text[]) > 0 AND nature LIKE 'FEC_%'",
    ],
    // A deposit may be taken off the invoices that wait.
    [
      rowsOf("document").flatMap(({ nature, third_party_id }) =>
        String(nature).startsWith("ACOMPTE_") ? (third_party_id ?? []) : [],
      ),
      `SELECT id FROM document WHERE ${inWork} AND nature LIKE 'FACTURE_%'
         AND third_party_id = ANY ($)`,
    ],
    // One that was taken off an invoice which is gone has to come off the next one.
    [
      changes.flatMap((change) =>
        dropsInvoice(change) ? (rowOf(change).third_party_id ?? []) : [],
      ),
      `SELECT id FROM document WHERE ${inWork} AND nature LIKE 'FACTURE_%'
         AND third_party_id = ANY ($) AND EXISTS (SELECT 1 FROM document deposit
           WHERE nature LIKE 'ACOMPTE_%' AND deposit.third_party_id = document.third_party_id)`,
    ],
    [
      changes.filter(changesAdvance).map((change) => rowOf(change).header_id),
      `SELECT document.id FROM journal_entry_header header
       JOIN document told ON told.id = source_doc_id
       JOIN document ON document.third_party_id = told.third_party_id
       WHERE header.id = ANY ($) AND document.nature LIKE 'FACTURE_%' AND ${inWork}`,
    ],
    // Of whom something is an asset, credit notes take that back, and no charge.
    [
      valuesOf(["source_doc_id"], "fixed_asset"),
      `SELECT document.id FROM document JOIN document bill USING (third_party_id)
       WHERE bill.id = ANY ($) AND document.nature = 'AVOIR_FOURNISSEUR' AND ${inWork}`,
    ],
    // Somebody may have told which asset an invoice sells.
    [
      idsOf("fixed_asset"),
      `SELECT id FROM document WHERE cardinality($::text[]) > 0
         AND blocking_reasons @> '[{"code": "asset_sold_pending"}]'`,
    ],
    // A rate remembered for a supplier answers for its other pieces too.
    [
      valuesOf(["supplier"], "qualification_pattern"),
      `SELECT id FROM document WHERE ${inWork} AND metadata->'qualification'->>'supplier' = ANY ($)`,
    ],
    // Pending entries bear the names of their parties, and one choice less may settle a question.
    [
      changes.flatMap((change) => (changesIdentity(change) ? change.id : [])),
      `SELECT id FROM document WHERE ${inWork} AND (third_party_id = ANY ($)
         OR blocking_reasons @> '[{"code": "counterparty_ambiguous"}]')
       UNION SELECT coalesce(txn.document_id, source_doc_id) FROM journal_entry_header header
       JOIN journal_entry_line line ON header_id = header.id
       LEFT JOIN bank_transaction txn ON txn.id = source_txn_id
       WHERE decision = 'PENDING' AND third_party_id = ANY ($)`,
    ],
    [
      changes.some(changesSettings) ? ["all"] : [],
      `SELECT id FROM document WHERE ${inWork} AND 'all' = ANY ($)`,
    ],
  ];
}

/**
 * The pieces whose state may follow from these changes, deleted ones left out, with the statements
 * that pay them and the corrections that follow from them.
 */
export async function touchedPieces(tx: Reader, changes: readonly RowChange[]): Promise<string[]> {
  const ties = tiesOf(changes).filter(([values]) => values.length > 0);
  if (ties.length === 0) return [];
  const touched = ties.map(([, pieces], index) => pieces.replace(/\$(?=[:)])/g, `$${index + 1}`));
  const found = await tx.all<{ id: string }>(
    `WITH touched (id) AS (${touched.join(" UNION ")})
     SELECT id FROM touched WHERE id IS NOT NULL
     UNION SELECT document_id FROM touched JOIN reconciliation_item ON doc_id = touched.id
       JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id WHERE document_id IS NOT NULL
     UNION SELECT child_id FROM touched JOIN document_link ON parent_id = touched.id
       WHERE kind IN ('CLEARING', 'ADJUSTMENT')
     ORDER BY id`,
    ties.map(([values]) => values),
  );
  return found.map(({ id }) => id);
}
