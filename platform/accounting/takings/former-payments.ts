/*
 * Settles which payments belong to the invoices and credit notes of former books, and writes that
 * into the database. Documents are first tried one by one; what is still open is then matched with
 * incoming transfers whose labels name the customer. The matching steps share one map of the cents
 * left per invoice, so what an earlier transfer pays is no longer open for a later one.
 */
import type { Transaction } from "../core/database";
import { loadPieces } from "../pieces/load";
import { summingUpTo } from "../proposals/summing-up";
import { isInTakings, note } from "../reconciliation/on-account";
import { namedBy, signsOf } from "../records/bank-texts";
import type { Day } from "../records/days";
import { type Cents, noCents, subtract, toCents, toEuros } from "../records/money";
import { isPaidThere, namePayment, paysTill } from "./customer-payments";

interface Unpaid {
  readonly id: string;
  readonly party: string;
  readonly date: Day;
  readonly open: number;
  readonly sign: number;
}

interface Transfer {
  readonly id: string;
  readonly label: string;
  readonly amount: number;
  readonly day: Day;
}

/**
 * Books of former versions don't tell which invoices were paid where a till counts their sales: each would seem owed. The
 * bank names their customers.
 */
export async function nameFormerPayments(tx: Transaction): Promise<void> {
  const found = await tx.all<{ readonly id: string }>(
    `SELECT id FROM document WHERE ${isInTakings} AND (due_date > doc_date OR nature = 'AVOIR_CLIENT') ORDER BY doc_date, id`,
  );
  const ids = found.map(({ id }) => id);
  for (const piece of await loadPieces(tx, ids)) {
    const paidThere = await isPaidThere(tx, piece);
    // jsonb_set adds the last key of a path but not its missing parents, so the invoices_counted
    // answer has to be there already. An undefined result is stored as false, since
    // JSON.stringify(undefined) gives no JSON.
    await tx.run(
      `UPDATE document SET metadata = jsonb_set(metadata, '{answers,invoices_counted,paidThere}', $2::jsonb) WHERE id = $1`,
      [piece.id, JSON.stringify(paidThere ?? false)],
    );
    if (!paidThere) await namePayment(tx, piece.id);
  }
  await nameSums(tx);
}

/** Who paid several at once, or in parts. */
async function nameSums(tx: Transaction): Promise<void> {
  const unpaid = await tx.all<Unpaid>(
    `SELECT id, third_party_name AS party, doc_date AS date, abs(unpaid) AS open, sign(unpaid)::int AS sign
     FROM v_counted_invoice WHERE open_balance <> 0 ORDER BY doc_date, id`,
  );
  const parties = [...new Set(unpaid.map(({ party }) => party))];
  // LIKE only narrows the transfers down to labels that hold a sign of some party; namedBy decides
  // later for the single invoice.
  const transfers = await tx.all<Transfer>(
    `SELECT recon.id, label, amount, value_date AS day FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     WHERE amount > 0 AND NOT recon.metadata ? 'on_account' AND lower(label) LIKE ANY ($1) AND ${paysTill("recon")}
     ORDER BY value_date, txn.id`,
    [parties.flatMap(signsOf).map((sign) => `%${sign}%`)],
  );
  const left = new Map(unpaid.map(({ id, open }) => [id, toCents(open)]));
  // Computed anew for each transfer: an invoice drops out once its rest is zero, and one dated
  // after the transfer can't be paid by it.
  const owedBy = ({ label, day }: Transfer) =>
    unpaid.filter(
      ({ id, date, party }) => left.get(id) && date <= day && namedBy(label, { thirdParty: party }),
    );
  const pay = async ({ id }: Transfer, parts: readonly (readonly [Unpaid, Cents])[]) => {
    for (const [one, part] of parts) left.set(one.id, subtract(left.get(one.id) ?? noCents, part));
    // Parts are counted as positive cents, and a credit note gets its minus sign back here.
    const noted = parts.map(([one, part]) => [one.id, toEuros(part) * one.sign] as const);
    if (noted.length > 0) await note(tx, id, Object.fromEntries(noted));
  };

  const inParts: Transfer[] = [];
  for (const transfer of transfers) {
    // Exact sums go first, so that a transfer without one can't use up an invoice that another
    // pays in full.
    const together = summingUpTo(owedBy(transfer), toCents(transfer.amount), 1);
    if (!together) inParts.push(transfer);
    else
      await pay(
        transfer,
        together.map((one) => [one, toCents(one.open)] as const),
      );
  }
  // What comes to no sum pays the oldest first.
  for (const transfer of inParts) {
    let rest = toCents(transfer.amount);
    const parts = owedBy(transfer).flatMap((one) => {
      // With 300 and 400 open, a transfer of 500 pays 300 of the older and 200 of the next, which
      // keeps 200 open. Credit notes take no part.
      const part = one.sign < 0 ? noCents : (Math.min(rest, left.get(one.id) ?? noCents) as Cents);
      rest = subtract(rest, part);
      return part > 0 ? [[one, part] as const] : [];
    });
    await pay(transfer, parts);
  }
}
