import type { Reader } from "../core/database";
import type { RowChange } from "../core/recorded";
import { isInFormerBooks } from "../core/taken-over";
import { inWork, type TiesOf } from "../core/ties";
import { changesMovement } from "../pieces/movements";
import type { Day } from "../records/days";
import { toCents, toEuros } from "../records/money";
import { isStatement, mayBeTwin } from "../records/pieces";
import { type Debt, type FreeMovement, type Match, matchMovements } from "./matching";

export interface Candidate extends FreeMovement {
  readonly label: string;
  /** Set while the movement waits for its piece on 471, the suspense account. */
  readonly waitingGroup: string | null;
}

interface MovementRow {
  readonly id: string;
  readonly label: string;
  readonly reference: string | null;
  readonly date: Day;
  readonly amount: number;
  readonly group_id: string | null;
}

/** The movements that may settle a debt, those that wait for a piece included. */
export async function findCandidates(
  tx: Reader,
  debt: Debt,
  { exact = false } = {},
): Promise<Match<Candidate>[]> {
  const rows = await tx.all<MovementRow>(
    `SELECT txn.id, txn.label, reference, value_date AS date, txn.amount,
       recon.id AS group_id
     FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN document statement ON statement.id = document_id
     WHERE counts(statement) AND NOT ${isInFormerBooks("txn")}
       AND ($2 OR NOT ${mayBeTwin})
       AND ($2 AND txn.amount = $1 OR NOT $2 AND sign(txn.amount) = sign($1::numeric))
       AND value_date IS NOT NULL
       AND (recon.id IS NULL OR (recon.metadata @> '{"mode": "WAITING_471"}' AND NOT EXISTS (
         SELECT 1 FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL)))
     ORDER BY date, txn.id`,
    [toEuros(debt.open), exact],
  );
  const movements = rows.map(({ id, label, reference, date, amount, group_id }) => ({
    id,
    label,
    date,
    text: `${label} ${reference ?? ""}`,
    amount: toCents(amount),
    waitingGroup: group_id,
  }));
  return matchMovements(debt, movements);
}

function dropsStatement(change: RowChange): boolean {
  return (
    change.table === "document" &&
    change.op === "update" &&
    isStatement(change.after.nature) &&
    (change.before.stage === "reversed") !== (change.after.stage === "reversed")
  );
}

/** Pieces wait for a payment: it may come, go, be told without them, or be given to another piece. */
export const candidateTies: TiesOf = (changed) => [
  [
    changed.where(changesMovement).rows.map(({ amount }) => Math.abs(Number(amount))),
    `SELECT id FROM document WHERE ${inWork} AND amount = ANY ($)`,
  ],
  [
    changed.in("reconciliation_group").values("txn_id"),
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = abs(txn.amount)
     WHERE txn.id = ANY ($) AND ${inWork}`,
  ],
  [
    changed.in("reconciliation_item").values("group_id"),
    `SELECT document.id FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document ON document.amount = abs(txn.amount) WHERE recon.id = ANY ($) AND ${inWork}`,
  ],
  [
    changed.where(dropsStatement).ids,
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = abs(txn.amount)
     WHERE txn.document_id = ANY ($) AND ${inWork}`,
  ],
];
