import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import type { Day } from "../records/days";
import { type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { type Movement, replaceItems } from "./groups";
import { type Item, refuseMisfits } from "./items";

/** Money that somebody paid too much, or for a piece that was taken back since. */
export interface Credit {
  readonly id: string;
  readonly label: string;
  readonly date: Day;
  /** What is free of the movement, with its sign. */
  readonly amount: number;
  /** Ids of what it settles so far. */
  readonly items: readonly string[];
}

/**
 * In SQL: what is free of a payment. Of 150 for an invoice of 120 it is 30, whether somebody told 120 as its
 * payment ("beside") or all 150 ("spare"), as far as none of it went back.
 */
const free = `CROSS JOIN LATERAL (
    SELECT least(untold, greatest(-left_to_pay, abs(open_balance_eur - party_balance_eur))) AS beside
  ) AS untaken
  CROSS JOIN LATERAL (
    SELECT greatest(least(payment.amount, -left_to_pay - beside), 0) AS spare) AS needless`;

/** What the third party of a piece has paid, or got, beyond all that it was for; of two payments of a piece the last was one too many. */
export const findCredits = (tx: Reader, documentId: string) =>
  tx.all<Credit>(
    `SELECT txn.id, txn.label, value_date AS date,
       sign(txn.amount) * sum(beside + spare) AS amount,
       ARRAY(SELECT id FROM reconciliation_item WHERE group_id = recon.id) AS items
     FROM document piece
     JOIN document paid ON paid.third_party_id = piece.third_party_id AND paid.id <> piece.id
       AND payment_sign(paid) = payment_sign(piece)
     JOIN v_open_doc_balance balance ON balance.id = paid.id
     JOIN v_doc_payment payment ON doc_id = paid.id AND payment.amount > 0
     ${free}
     JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document statement ON statement.id = txn.document_id
     WHERE piece.id = $1 AND counts(statement)
     GROUP BY txn.id, recon.id HAVING sum(beside + spare) > 0
     ORDER BY min(paid.doc_date), date DESC, txn.id`,
    [documentId],
  );

/** The same for each piece that is examined: most third parties have nothing that was taken back. */
export async function findReversedPayments(tx: Reader, documentId: string) {
  const reversed = await tx.first(
    `SELECT FROM document piece JOIN document paid USING (third_party_id)
     WHERE piece.id = $1 AND paid.stage = 'reversed'
       AND EXISTS (SELECT FROM reconciliation_item WHERE doc_id = paid.id)`,
    [documentId],
  );
  return reversed ? findCredits(tx, documentId) : [];
}

/** What was paid in vain comes with a reversal, and goes to one of the pieces that wait for a payment. */
export const creditTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("reconciliation_item").values("doc_id"),
      ...changed.where(({ op }) => op === "update").telling("document", "stage").ids,
    ],
    `SELECT document.id FROM document paid JOIN document USING (third_party_id)
     WHERE paid.id = ANY ($) AND ${inWork}
       AND EXISTS (SELECT FROM reconciliation_item WHERE doc_id = paid.id)
       AND document.blocking_reasons @? '$[*].code ? (@ == "no_match" || @ == "ambiguous_match")'`,
  ],
];

/** Gives a piece so much of what is free of a movement; what it paid besides stays. */
export async function payFromCredit(
  call: ChangeCall,
  groupId: string,
  movement: Movement,
  payment: readonly Item[],
): Promise<void> {
  const { tx } = call;
  const parts = await tx.all<
    Item & { readonly spare: number | null; readonly beside: number | null }
  >(
    `SELECT item.role, item.amount, item.doc_id, item.metadata, beside, spare
     FROM reconciliation_item item LEFT JOIN (
       SELECT payment.id, beside, spare
       FROM v_doc_payment payment JOIN v_open_doc_balance balance ON balance.id = doc_id ${free}
       WHERE group_id = $1) AS paid ON paid.id = item.id
     WHERE item.group_id = $1 ORDER BY item_no`,
    [groupId],
  );
  const wanted = total(payment.map(({ amount }) => amount));
  const beside = total(parts.map((part) => part.beside));
  let missing = Math.max(subtract(wanted, beside), noCents) as Cents;
  const kept = parts.flatMap(({ spare, beside: _, ...item }): Item[] => {
    const taken = Math.min(missing, toCents(spare ?? 0)) as Cents;
    missing = subtract(missing, taken);
    const amount = toEuros(subtract(toCents(item.amount), taken));
    return amount === 0 ? [] : [{ ...item, amount }];
  });
  const items = [...kept, ...payment];
  await refuseMisfits(tx, movement, items);
  await replaceItems(call, groupId, items, {});
}
