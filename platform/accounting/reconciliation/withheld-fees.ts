import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import { type Cents, negate, subtract, toCents, toEuros } from "../records/money";
import { loadSettlementState } from "./settlement";

const bankFees = "services_bancaires";

export interface WithheldFees {
  /** First day of their month. */
  readonly month: Day;
  readonly amount: number;
  readonly count: number;
}

/** In SQL: fees that were kept from money before it came in. */
const withheld = `SELECT item.id, group_id, abs(item.amount) AS amount, coalesce(operation_date, value_date) AS day
  FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
  JOIN reconciliation_item item ON group_id = recon.id AND role = 'FEE'
  WHERE txn.amount > 0`;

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
    `SELECT month, sum(amount) AS amount, count(*)::int AS count
     FROM (SELECT date_trunc('month', $1::date - 10)::date AS month) AS billed
     JOIN (${withheld}) fee ON date_trunc('month', day) = month
     GROUP BY month HAVING abs(sum(amount) - $2) <= 0.15 * $2`,
    [facts.date, toEuros(facts.total)],
  );
  if (!found) return undefined;
  const { settled, candidates } = await loadSettlementState(tx, piece);
  return settled === 0 && candidates.length === 0 ? found : undefined;
}

/**
 * They pay the bill, and what it costs, and the VAT that its buyer owes, follow from it alone. Fees of the month
 * before are the last ones: they have a bill, and maybe a year, of their own.
 */
export async function payByFees(tx: Transaction, bill: string): Promise<void> {
  const fees = await tx.all<{ id: string; group_id: string; amount: number; due: number }>(
    `SELECT fee.id, group_id, fee.amount, document.amount AS due
     FROM document JOIN (${withheld}) fee
       ON day BETWEEN date_trunc('month', doc_date - 10)::date - 10 AND doc_date + 10
     WHERE document.id = $1 ORDER BY day < date_trunc('month', doc_date - 10), day, fee.id`,
    [bill],
  );
  let left = toCents(fees[0]?.due ?? 0);
  for (const { id, group_id, amount } of fees) {
    const part = Math.min(left, toCents(amount)) as Cents;
    if (part === 0) return;
    left = subtract(left, part);
    await tx.update("reconciliation_item", id, {
      role: "PAYMENT",
      doc_id: bill,
      amount: toEuros(part),
    });
    const rest = subtract(toCents(amount), part);
    if (rest === 0) continue;
    await tx.run(
      `INSERT INTO reconciliation_item (group_id, item_no, role, amount)
       SELECT group_id, max(item_no) + 1, 'FEE', $2 FROM reconciliation_item WHERE group_id = $1
       GROUP BY group_id`,
      [group_id, toEuros(negate(rest))],
    );
  }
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
