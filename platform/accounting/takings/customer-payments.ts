import type { Transaction } from "../core/database";
import type { Piece } from "../pieces/facts";
import { removeExplanations, removeGroups } from "../pieces/settlements";
import { namedBy } from "../records/bank-texts";
import { addsUp } from "./counted-by-source";
import { passPayoutsOn } from "./same-sales";

/** What was told to an invoice pays what counts its sale; what that has no room for is open again. */
export async function payTakings(tx: Transaction, invoice: string, papers: readonly string[]) {
  if (!(await tx.first("SELECT FROM reconciliation_item WHERE doc_id = $1", [invoice]))) return;
  const others = await tx.all<{ readonly id: string }>(
    `SELECT other.id FROM document paper JOIN document other USING (third_party_id)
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

/** What a customer transferred for his invoice pays it again, once nothing else counts its sale. */
export async function takeTransferBack(tx: Transaction, { id }: Piece): Promise<void> {
  const paid = await tx.all<{
    readonly group_id: string;
    readonly label: string;
    readonly party: string;
  }>(
    `SELECT recon.id AS group_id, txn.label, party.name AS party
     FROM document mine JOIN third_party party ON party.id = mine.third_party_id
     JOIN bank_transaction txn ON txn.amount = mine.amount AND value_date BETWEEN mine.doc_date - 10 AND mine.doc_date + 90
     JOIN reconciliation_group recon ON txn_id = txn.id
     WHERE mine.id = $1 AND EXISTS (SELECT FROM reconciliation_item WHERE group_id = recon.id) AND NOT EXISTS (
       SELECT FROM reconciliation_item item LEFT JOIN document paper ON paper.id = doc_id
       LEFT JOIN third_party source ON source.id = paper.third_party_id
       WHERE group_id = recon.id AND is_of_till(source.name) IS NOT TRUE)
     ORDER BY value_date, txn.id`,
    [id],
  );
  const own = paid.find(({ label, party }) => namedBy(label, { thirdParty: party }));
  if (!own) return;
  await tx.run(
    `DELETE FROM reconciliation_item item WHERE group_id = $1
       AND item_no > (SELECT min(item_no) FROM reconciliation_item WHERE group_id = $1)`,
    [own.group_id],
  );
  await tx.run(
    `UPDATE reconciliation_item SET doc_id = $2, amount = (SELECT amount FROM document WHERE id = $2) WHERE group_id = $1`,
    [own.group_id, id],
  );
}
