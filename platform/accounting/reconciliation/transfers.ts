/*
 * Pairs two movements of the company's accounts, so that each one is explained by the other, and
 * watches that they stay equal. Pairing writes both sides within one call. Later the link is read
 * back from the metadata of either movement's group, to ask about amounts that differ and to find
 * the statement that a change on the other side touches.
 */
import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { TiesOf } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import { type Raised, raise } from "../pieces/blocking";
import { changesMovement } from "../pieces/movements";
import { abs, formatAmount, toCents } from "../records/money";
import { explainMovement, findMovement, type Movement } from "./groups";

/** Explains a movement by another one, on a second account of the company. */
export async function matchTransfer(
  call: ChangeCall,
  one: string,
  other: string,
  justification: string,
) {
  const from = await findMovement(call.tx, one);
  const to = await findMovement(call.tx, other);
  // Only the directions are compared, and zero counts as an outflow. Sizes may differ: -500 with
  // 480 passes, and unevenTransfers asks about it.
  if (from.amount > 0 === to.amount > 0) {
    throw new Refusal("Un virement entre comptes a une sortie et une entrée.");
  }
  const explain = (movement: Movement, paired_txn_id: string) =>
    explainMovement(
      call,
      movement,
      [{ role: "TXN_TO_TXN", amount: Math.abs(movement.amount), metadata: { paired_txn_id } }],
      { mode: "TXN_TO_TXN", paired_txn_id, justification },
    );
  // Both sides must be explained, each with its own full amount. The caller gets the group of the
  // first one alone.
  const group_id = await explain(from, other);
  await explain(to, one);
  return { group_id };
}

interface UnevenTransfer {
  readonly id: string;
  readonly label: string;
  /**
   * Both amounts keep their signs: -550 here and 550 in the other is an even pair.
   */
  readonly amount: number;
  readonly other: number;
}

/** An amount may be put right on one side alone: the difference would stay on 580 for good. */
export async function unevenTransfers(tx: Reader, statementId: string): Promise<Raised[]> {
  // A movement with an approved entry is left out, even if its amount differs from the other
  // one's.
  const uneven = await tx.all<UnevenTransfer>(
    `SELECT txn.id, txn.label, txn.amount, other.amount AS other
     FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN bank_transaction other ON other.id = recon.metadata->>'paired_txn_id'
     WHERE txn.document_id = $1 AND txn.amount <> -other.amount AND NOT EXISTS (
       SELECT 1 FROM journal_entry_header WHERE source_txn_id = txn.id AND decision = 'APPROVED')
     ORDER BY txn.extract_index, txn.id`,
    [statementId],
  );
  if (uneven.length === 0) return [];
  const euros = (amount: number) => formatAmount(abs(toCents(amount)));
  const told = uneven.map(
    ({ label, amount, other }) =>
      `Le virement «\u00a0${label}\u00a0» est de ${euros(amount)}, mais de ${euros(other)} sur l’autre compte.`,
  );
  return [
    raise(
      "transfer_uneven",
      `${told.join(" ")} Corrigez le montant mal lu, ou supprimez ce rapprochement.`,
      {
        about: uneven.map(({ id, amount, other }) => `${id} ${amount} ${other}`),
        skip_consequence: "La différence restera sur le compte 580.",
      },
    ),
  ];
}

/**
 * Since each side names the other, a change to either movement leads to the statement of its
 * counterpart.
 */
export const transferTies: TiesOf = (changed) => [
  [
    changed.where(changesMovement).ids,
    `SELECT other.document_id FROM reconciliation_group recon
     JOIN bank_transaction other ON other.id = recon.metadata->>'paired_txn_id'
     WHERE txn_id = ANY ($)`,
  ],
];
