/*
 * Marks the instalments of commitments as paid, or as open again, by what is reconciled in the
 * bank. It first reopens those whose payment no longer counts, then runs three searches from
 * strict to lenient: the exact amount, loan payments slightly off, and near amounts on other
 * contracts. Each search skips what an earlier one has written to paid_at and paid_txn_id, so
 * their order matters. All of them return pairs ranked by closeness, from which settle picks
 * greedily.
 */
import type { Transaction } from "../core/database";
import { namedBy } from "../records/bank-texts";

/**
 * A candidate, not yet a decision: an instalment or a movement can stand in several pairs, and
 * settle keeps the first that is still free.
 */
interface Pair {
  readonly instalment: number;
  readonly txn_id: string;
}

/**
 * Payments of loans that miss their instalment by some cents, or by the insurance that is paid apart. Where
 * nothing is due, no payment is read.
 */
const inexactLoanPayments = `
  WITH due AS MATERIALIZED (
    SELECT part.id, due_date, part.amount, coalesce((
      SELECT (told->>'montant_assurance')::numeric
      FROM document JOIN source_file file ON file.id = source_file_id
      CROSS JOIN jsonb_array_elements(extract_json->'echeances') AS told
      WHERE document.id = source_doc_id AND told->>'date_echeance' = due_date::text LIMIT 1), 0) AS insurance
    FROM commitment_schedule part JOIN commitment ON commitment.id = commitment_id
    WHERE type = 'LOAN' AND source_doc_id IS NOT NULL AND paid_at IS NULL AND status <> 'CANCELLED'
      AND due_date <= current_date + 10)
  SELECT due.id AS instalment, txn.id AS txn_id
  FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
  JOIN bank_transaction txn ON txn.id = txn_id
  JOIN due ON value_date BETWEEN due_date - 10 AND due_date + 20
    AND least(abs(due.amount + txn.amount), abs(due.amount - insurance + txn.amount)) <= 0.10
  WHERE EXISTS (SELECT 1 FROM due) AND item.metadata->>'direct_category' = 'emprunt_versement'
    AND NOT EXISTS (SELECT 1 FROM commitment_schedule WHERE paid_txn_id = txn.id)
  ORDER BY abs(value_date - due_date), due_date, due.id, txn.id`;

/**
 * Payments of a lease or another regular contract that come near to its instalment. Those without a piece, as
 * insurers take them, belong to whom the bank names.
 */
const contractPayments = `
  WITH due AS MATERIALIZED (
    SELECT part.id, due_date, part.amount, third_party_id, party.name
    FROM commitment_schedule part JOIN commitment ON commitment.id = commitment_id
    JOIN third_party party ON party.id = third_party_id
    WHERE type <> 'LOAN' AND paid_at IS NULL AND status <> 'CANCELLED'
      AND due_date <= current_date + 10)
  SELECT DISTINCT due.id AS instalment, txn.id AS txn_id, txn.label,
    CASE WHEN doc_id IS NULL THEN due.name END AS party,
    abs(due.amount + txn.amount) AS gap, abs(value_date - due.due_date) AS days
  FROM due JOIN bank_transaction txn ON value_date BETWEEN due.due_date - 10 AND due.due_date + 20
    AND fits_instalment(-txn.amount, due.amount)
  JOIN reconciliation_group recon ON recon.txn_id = txn.id
  JOIN reconciliation_item item ON group_id = recon.id
  LEFT JOIN document ON document.id = doc_id
  WHERE EXISTS (SELECT 1 FROM due) AND (document.third_party_id = due.third_party_id
      OR doc_id IS NULL AND item.metadata ? 'direct_category')
    AND recon.metadata->>'mode' IS DISTINCT FROM 'WAITING_471'
    AND NOT EXISTS (SELECT 1 FROM commitment_schedule WHERE paid_txn_id = txn.id)
  ORDER BY gap, days, due.id, txn.id`;

/**
 * Keeps the instalments of commitments in line with the bank: a reconciled payment to the same
 * party, of the same amount and near its day, settles one. Loans are paid without piece.
 */
export async function settleInstalments(tx: Transaction): Promise<void> {
  // Reopening goes first, so that an instalment whose movement lost its group, or whose group now
  // waits in WAITING_471, can find another payment in the same run. Instalments paid without a
  // paid_txn_id stay as they are. IS DISTINCT FROM lets a group without any mode count as
  // reconciled.
  await tx.run(
    `UPDATE commitment_schedule SET paid_at = NULL, paid_txn_id = NULL
     WHERE paid_txn_id IS NOT NULL AND NOT EXISTS (
       SELECT 1 FROM reconciliation_group WHERE txn_id = paid_txn_id
         AND metadata->>'mode' IS DISTINCT FROM 'WAITING_471')`,
  );
  // Money that leaves is negative in the bank and positive in the schedule: an instalment of 500
  // looks for a movement of -500, valued from 10 days before its due date to 20 days after.
  const pairs = await tx.all<Pair>(
    `SELECT part.id AS instalment, txn.id AS txn_id
     FROM commitment_schedule part JOIN commitment ON commitment.id = commitment_id
     JOIN bank_transaction txn ON txn.amount = -part.amount
       AND value_date BETWEEN due_date - 10 AND due_date + 20
     JOIN reconciliation_group recon ON txn_id = txn.id
       AND recon.metadata->>'mode' IS DISTINCT FROM 'WAITING_471'
     WHERE paid_at IS NULL AND status <> 'CANCELLED'
       AND NOT EXISTS (SELECT 1 FROM commitment_schedule WHERE paid_txn_id = txn.id)
       AND EXISTS (
         SELECT 1 FROM reconciliation_item item LEFT JOIN document ON document.id = doc_id
         WHERE group_id = recon.id AND (document.third_party_id = commitment.third_party_id
           OR type = 'LOAN' AND item.metadata->>'direct_category' = 'emprunt_versement'))
     ORDER BY abs(value_date - due_date), due_date, part.id, txn.id`,
  );
  // Exact matches are written before the lenient queries read, or a payment some cents off could
  // take an instalment whose exact payment is there.
  await settle(tx, pairs);
  await settle(tx, await tx.all<Pair>(inexactLoanPayments));
  const near = await tx.all<Pair & { label: string; party: string | null }>(contractPayments);
  // Party is null where the payment has a piece, whose third party the query has compared already.
  // Otherwise the bank's label must name the party. The filter keeps the ranking by gap and days
  // that settle relies on.
  await settle(
    tx,
    near.filter(({ label, party }) => !party || namedBy(label, { thirdParty: party })),
  );
}

/**
 * Pairs must come best first. From (1, a), (1, b), (2, a), (2, b) it settles 1 with a and 2 with
 * b, and passes over the two between.
 */
async function settle(tx: Transaction, pairs: readonly Pair[]): Promise<void> {
  // One set holds both kinds of id: instalments are numbers and movements strings, which a Set
  // never takes for equal.
  const taken = new Set<unknown>();
  for (const { instalment, txn_id } of pairs) {
    if (taken.has(instalment) || taken.has(txn_id)) continue;
    taken.add(instalment).add(txn_id);
    // The day of payment is the value date of the movement, not the day of this run.
    await tx.run(
      `UPDATE commitment_schedule SET paid_txn_id = txn.id, paid_at = value_date
       FROM bank_transaction txn WHERE commitment_schedule.id = $1 AND txn.id = $2`,
      [instalment, txn_id],
    );
  }
}
