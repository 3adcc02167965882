import { anyOf, type Transaction } from "../core/database";
import { type Cents, subtract, toCents, toEuros } from "../records/money";

/** What money may pay of a piece: all that is owed of it, where nothing else is told. */
interface Owed {
  readonly id: string;
  readonly part?: Cents;
}

/** Its payouts, with the fees that were kept from them, pay what counts its sales. */
export async function passPayoutsOn(tx: Transaction, statement: string, to: readonly Owed[]) {
  const payments = await tx.all<{ id: string; group_id: string; amount: number }>(
    `SELECT item.id, group_id, item.amount FROM reconciliation_item item
     JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
     WHERE doc_id = $1 ORDER BY value_date, txn.id`,
    [statement],
  );
  const owed = await tx.all<{ id: string; left: number }>(
    `SELECT id, left_to_pay AS left FROM v_open_doc_balance JOIN document USING (id)
     WHERE id = ${anyOf("$1")} AND left_to_pay > 0 ORDER BY doc_date, id`,
    [to.map(({ id }) => id)],
  );
  const parts = new Map(to.map(({ id, part }) => [id, part]));
  const open = owed.map(({ id, left }) => {
    const all = toCents(left);
    return { id, left: Math.min(all, parts.get(id) ?? all) as Cents };
  });
  for (const { id, group_id, amount } of payments) {
    let rest = toCents(amount);
    for (const piece of open) {
      const part = Math.min(rest, piece.left) as Cents;
      if (part === 0) continue;
      piece.left = subtract(piece.left, part);
      rest = subtract(rest, part);
      await tx.run(
        `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount)
         SELECT group_id, max(item_no) + 1, 'PAYMENT', $2, $3 FROM reconciliation_item WHERE group_id = $1
         GROUP BY group_id`,
        [group_id, piece.id, toEuros(part)],
      );
    }
    // What nobody owes stays with the statement, whose end opens it again.
    if (rest > 0)
      await tx.run("UPDATE reconciliation_item SET amount = $2 WHERE id = $1", [id, toEuros(rest)]);
    else await tx.run("DELETE FROM reconciliation_item WHERE id = $1", [id]);
  }
}
