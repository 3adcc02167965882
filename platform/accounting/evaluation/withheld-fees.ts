import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { loadSettlementState } from "../reconciliation/settlement";
import type { Day } from "../records/days";
import { toEuros } from "../records/money";

const bankFees = "services_bancaires";

export interface WithheldFees {
  /** First day of their month. */
  readonly month: Day;
  readonly amount: number;
  readonly count: number;
}

/**
 * Card services keep their fees from what they pay out, and bill them all once more when the month is over.
 * Their month may end on another day than that of the bank.
 */
export async function findWithheldFees(
  tx: Reader,
  piece: Piece,
): Promise<WithheldFees | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.category !== bankFees || !facts.total) return undefined;
  if (facts.side !== "purchase" || facts.variant === "credit_note") return undefined;
  const found = await tx.first<WithheldFees>(
    `SELECT month, sum(abs(item.amount)) AS amount, count(*)::int AS count
     FROM (SELECT date_trunc('month', $1::date - 10)::date AS month) AS billed
     JOIN bank_transaction txn ON txn.amount > 0
       AND date_trunc('month', coalesce(operation_date, value_date)) = month
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id AND role = 'FEE'
     GROUP BY month HAVING abs(sum(abs(item.amount)) - $2) <= 0.15 * $2`,
    [facts.date, toEuros(facts.total)],
  );
  const { settled, candidates } = await loadSettlementState(tx, piece);
  return settled === 0 && candidates.length === 0 ? found : undefined;
}

export const feeTies: TiesOf = (changed) => [
  [
    changed
      .in("reconciliation_item")
      .values("role")
      .filter((role) => role === "FEE"),
    `SELECT id FROM document WHERE 'FEE' = ANY ($) AND ${inWork}
       AND metadata->>'accounting_category' = '${bankFees}'`,
  ],
];
