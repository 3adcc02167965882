import type { Transaction } from "../core/database";
import { loadPieces } from "../pieces/load";
import { summingUpTo } from "../proposals/summing-up";
import { isInTakings, note } from "../reconciliation/on-account";
import { namedBy, signsOf } from "../records/bank-texts";
import type { Day } from "../records/days";
import { toCents } from "../records/money";
import { isPaidThere, namePayment, paysTill } from "./customer-payments";

interface Unpaid {
  readonly id: string;
  readonly party: string;
  readonly date: Day;
  readonly open: number;
  readonly sign: number;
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
    await tx.run(
      `UPDATE document SET metadata = jsonb_set(metadata, '{answers,invoices_counted,paidThere}', $2::jsonb) WHERE id = $1`,
      [piece.id, JSON.stringify(paidThere ?? false)],
    );
    if (!paidThere) await namePayment(tx, piece.id);
  }
  await nameSums(tx);
}

/** Who paid several at once. */
async function nameSums(tx: Transaction): Promise<void> {
  const unpaid = await tx.all<Unpaid>(
    `SELECT id, third_party_name AS party, doc_date AS date, abs(unpaid) AS open, sign(unpaid)::int AS sign
     FROM v_counted_invoice WHERE open_balance <> 0 ORDER BY doc_date, id`,
  );
  const parties = [...new Set(unpaid.map(({ party }) => party))];
  const transfers = await tx.all<{
    readonly id: string;
    readonly label: string;
    readonly amount: number;
    readonly day: Day;
  }>(
    `SELECT recon.id, label, amount, value_date AS day FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     WHERE amount > 0 AND NOT recon.metadata ? 'on_account' AND lower(label) LIKE ANY ($1) AND ${paysTill("recon")}
     ORDER BY value_date, txn.id`,
    [parties.flatMap(signsOf).map((sign) => `%${sign}%`)],
  );
  const named = new Set<string>();
  for (const { id, label, amount, day } of transfers) {
    const own = unpaid.filter(
      (one) => !named.has(one.id) && one.date <= day && namedBy(label, { thirdParty: one.party }),
    );
    const together = summingUpTo(own, toCents(amount), 1) ?? [];
    for (const one of together) named.add(one.id);
    const noted = together.map((one) => [one.id, one.open * one.sign] as const);
    if (noted.length > 0) await note(tx, id, Object.fromEntries(noted));
  }
}
