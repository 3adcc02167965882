import { anyOf, type Reader, type Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { removeExplanations, removeGroups } from "../pieces/settlements";
import {
  addItem,
  isInTakings,
  note,
  type OnAccount,
  payOtherwise,
  payPapers,
} from "../reconciliation/on-account";
import { namedBy } from "../records/bank-texts";
import { abs, add, type Cents, subtract, toCents, toEuros } from "../records/money";
import { creditedInvoice } from "./credited-sales";
import { passPayoutsOn } from "./pass-payouts";
import { addsUp, paidThrough, wasPaidThere } from "./sources-around";

/** Who buys on account owes his invoice until he pays it; what is given back of it goes with it. */
export async function isPaidThere(tx: Reader, piece: Piece): Promise<boolean | undefined> {
  const isInvoice = piece.nature === "FACTURE_CLIENT";
  const { facts, data, answers } = isInvoice
    ? piece
    : ((await creditedInvoice(tx, piece)) ?? piece);
  if (answers.sold_at_till?.answer === "reject") return true;
  if (facts.kind !== "invoice") return undefined;
  // A platform's guests owe nothing either.
  return (
    paidThrough.test(facts.label ?? "") || wasPaidThere(facts, { kind: "till", says: "" }, data)
  );
}

/** What was paid for invoices pays the papers of the till, once that one was said to count them. */
export async function payPapersInstead(
  tx: Transaction,
  invoices: readonly string[],
): Promise<void> {
  const groups = await tx.all<{ readonly id: string }>(
    `SELECT group_id AS id FROM reconciliation_item JOIN document ON document.id = doc_id
     WHERE doc_id = ${anyOf("$1")} GROUP BY group_id ORDER BY min(document.created_at), min(doc_id), group_id`,
    [invoices],
  );
  if (groups.length === 0) return;
  await payPapers(
    tx,
    groups.map(({ id }) => id),
    { isTold: false },
  );
}

/** A transfer that was told to the till's papers alone paid the invoice, where it names its customer and has just its sum. */
export async function namePayment(tx: Transaction, invoice: string): Promise<void> {
  const paid = await tx.all<{
    readonly id: string;
    readonly label: string;
    readonly party: string;
    readonly amount: number;
  }>(
    `SELECT recon.id, txn.label, party.name AS party, txn.amount
     FROM document mine JOIN third_party party ON party.id = mine.third_party_id
     JOIN bank_transaction txn ON txn.amount = mine.amount AND value_date BETWEEN mine.doc_date - 60 AND mine.doc_date + 200
     JOIN reconciliation_group recon ON txn_id = txn.id AND NOT recon.metadata ? 'on_account'
     WHERE mine.id = $1 AND mine.nature = 'FACTURE_CLIENT' AND NOT EXISTS (
         SELECT FROM reconciliation_group WHERE metadata ? 'on_account' AND metadata->'on_account' ? mine.id)
       AND ${paysTill("recon")}
     ORDER BY value_date, txn.id`,
    [invoice],
  );
  const own = paid.find(({ label, party }) => namedBy(label, { thirdParty: party }));
  if (own) await note(tx, own.id, { [invoice]: own.amount });
}

/** In SQL: a reconciliation is for papers of tills, and for nothing else. */
export const paysTill = (
  group: string,
) => `EXISTS (SELECT FROM reconciliation_item WHERE group_id = ${group}.id)
  AND NOT EXISTS (
    SELECT FROM reconciliation_item item LEFT JOIN document paper ON paper.id = doc_id
    LEFT JOIN third_party source ON source.id = paper.third_party_id
    WHERE group_id = ${group}.id AND is_of_till(source.name) IS NOT TRUE)`;

/** What a customer paid for his invoice is its own again, once nothing else counts its sale. */
export async function takePaymentsBack(tx: Transaction, { id, nature }: Piece): Promise<void> {
  const groups = await tx.all<{ readonly id: string; readonly noted: OnAccount }>(
    `SELECT id, metadata->'on_account' AS noted FROM reconciliation_group
     WHERE metadata ? 'on_account' AND metadata->'on_account' ? $1 ORDER BY id`,
    [id],
  );
  for (const { id: group, noted } of groups) {
    const { [id]: own = 0, ...others } = noted;
    const amount = toCents(own);
    await takeOffPapers(tx, group, amount, Object.keys(others).length > 0);
    const isTakenOff = nature === "AVOIR_CLIENT";
    await addItem(tx, group, id, amount, isTakenOff ? "CREDIT_NOTE" : undefined);
    await note(tx, group, others);
    await payOtherwise(tx, group);
  }
}

/** The till's papers keep what this money paid of other invoices. */
async function takeOffPapers(tx: Transaction, group: string, amount: Cents, hasOthers: boolean) {
  const items = await tx.all<{
    readonly id: string;
    readonly role: string;
    readonly amount: number;
  }>(
    `SELECT item.id, item.role, item.amount FROM reconciliation_item item JOIN document ON document.id = doc_id
     JOIN third_party ON third_party.id = third_party_id AND is_of_till(name)
     WHERE group_id = $1 ORDER BY item_no DESC`,
    [group],
  );
  const isRefund = items.some(({ role }) => role === "REFUND");
  // Without the credit note more of it is for the invoice.
  let left = isRefund ? abs(amount) : amount;
  for (const item of items) {
    if (left < 0 && !hasOthers) return;
    const kept = Math.max(0, subtract(toCents(item.amount), left)) as Cents;
    left = add(left, subtract(kept, toCents(item.amount)));
    if (kept === 0) await tx.run("DELETE FROM reconciliation_item WHERE id = $1", [item.id]);
    else
      await tx.run("UPDATE reconciliation_item SET amount = $2 WHERE id = $1", [
        item.id,
        toEuros(kept),
      ]);
    if (left === 0) return;
  }
}

/**
 * What was told to a card service's statement, or to an invoice that stays for its deposit, pays what counts these sales; what
 * that has no room for is open again.
 */
export async function payTakings(tx: Transaction, invoice: string, papers: readonly string[]) {
  if (!(await tx.first("SELECT FROM reconciliation_item WHERE doc_id = $1", [invoice]))) return;
  const others = await tx.all<{ readonly id: string }>(
    `SELECT other.id FROM document paper JOIN document other USING (sales_source_id)
     WHERE paper.id = $1 AND ${addsUp("other")}`,
    [papers[0]],
  );
  for (const to of [papers, others.map(({ id }) => id)]) {
    const open = to.map((id) => ({ id, name: "" }));
    await passPayoutsOn(tx, invoice, open);
  }
  // The till's cash is in its closing.
  await removeGroups(
    tx,
    "txn_id IS NULL AND id IN (SELECT group_id FROM reconciliation_item WHERE doc_id = $1)",
    [invoice],
  );
  const left = await tx.all<{ readonly id: string }>(
    `SELECT txn_id AS id FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
     WHERE doc_id = $1 AND NOT EXISTS (
       SELECT FROM standing_entries() entry WHERE source_txn_id = txn_id AND decision = 'APPROVED')`,
    [invoice],
  );
  const open = left.map(({ id }) => id);
  if (open.length > 0) await removeExplanations(tx, open);
  // What was approved stays explained: there was paid more than was sold.
  await tx.run("UPDATE reconciliation_item SET doc_id = $2 WHERE doc_id = $1", [
    invoice,
    papers[0],
  ]);
}

/** Somebody may tell a customer's transfer to the till's papers by hand: it pays his invoice all the same. */
export const customerPaymentTies: TiesOf = (changed) => [
  [
    changed.in("reconciliation_group").values("txn_id"),
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = txn.amount
     WHERE txn.id = ANY ($) AND ${isInTakings}`,
  ],
];
