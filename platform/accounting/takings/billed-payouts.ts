import type { Reader } from "../core/database";
import { endsOrReturns, type TiesOf } from "../core/ties";
import { answeredAbout } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { runsFor } from "../proposals/card-orders";
import type { Item } from "../reconciliation/items";
import { isRemittance, meansOf } from "../records/bank-texts";
import { toCents, toEuros } from "../records/money";
import { paysOutTakings, usualFee } from "../records/takings";
import {
  afterPayout,
  closingsAround,
  countedIn,
  type NamedReport,
  type OpenFeeBill,
  openFees,
  type PaidOut,
} from "./payout-shares";

/** Money that an invoice was written for, though it pays out what a till or a platform sold. */
interface BilledPayout extends PaidOut {
  readonly group_id: string | null;
  /** A closing that it was told for already. */
  readonly counted_by: string | null;
}

export interface BilledPayouts {
  readonly payouts: readonly BilledPayout[];
  /** What counts these sales too; none as long as no closing of these days is there. */
  readonly closings: readonly NamedReport[];
  /** What each payout is of them, where that isn't told yet. */
  readonly shares: readonly PayoutShares[];
}

interface PayoutShares {
  readonly payout: BilledPayout;
  readonly items: readonly Item[];
}

/**
 * Invoices are written before they are paid. One that bears the day of its payment, or a later one, was written for
 * the money: when that comes from a card service or a platform, its sales may stand in a closing as well.
 */
export async function findBilledPayouts(
  tx: Reader,
  { id, facts }: Pick<Piece, "id" | "facts">,
): Promise<BilledPayouts | undefined> {
  if (facts.kind !== "invoice" || facts.side !== "sale" || facts.variant === "credit_note") {
    return undefined;
  }
  const moved = await tx.all<BilledPayout & { readonly is_of_till: boolean }>(
    `WITH invoice AS MATERIALIZED (
       SELECT document.*, is_of_till(party.name) AS is_of_till
       FROM document LEFT JOIN third_party party ON party.id = third_party_id
       -- A closing that was read from its paper is what others are compared with.
       WHERE document.id = $1 AND (document.metadata ? 'sequence' OR NOT is_of_till(party.name))),
     moved AS MATERIALIZED (
       SELECT txn.*, is_of_till FROM invoice
       JOIN reconciliation_item item ON doc_id = invoice.id
       JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id AND txn.amount = item.amount
       WHERE value_date BETWEEN doc_date - 62 AND doc_date
       UNION ALL
       -- Written once the money was there, and not matched with it yet.
       SELECT txn.*, is_of_till FROM invoice
       JOIN bank_transaction txn ON txn.amount = invoice.amount AND value_date = doc_date
         AND txn.created_at < invoice.created_at
       JOIN document statement ON statement.id = txn.document_id AND counts(statement)
       WHERE invoice.metadata ? 'sequence'
         AND NOT EXISTS (SELECT FROM reconciliation_item WHERE doc_id = invoice.id))
     SELECT moved.id, moved.label, moved.amount, value_date AS date, recon.id AS group_id, others, payer.*, is_of_till,
       (SELECT closing.id FROM reconciliation_item JOIN document closing ON closing.id = doc_id
        JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
        WHERE group_id = recon.id AND closing.id <> $1 LIMIT 1) AS counted_by
     FROM moved LEFT JOIN reconciliation_group recon ON txn_id = moved.id
     JOIN other_senders(ARRAY(SELECT id FROM moved)) ON movement = moved.id
     CROSS JOIN payer_known(moved.label, value_date) AS payer ORDER BY value_date, moved.id`,
    [id],
  );
  const payouts = moved.filter((one) => paysOutTakings(one.label, one) || paysForPatients(one));
  const [first] = payouts;
  if (!first) return undefined;
  const byInvoices = await ordersPaid(tx, id, payouts);
  if (byInvoices) return { payouts, ...byInvoices };
  const told = payouts.flatMap(({ counted_by }) => counted_by ?? []);
  const all = await closingsAround(tx, payouts, { invoice: id, told });
  const shares = sharesOf(payouts, all, await openFees(tx, payouts));
  const counting = new Set([
    ...payouts.map(({ counted_by }) => counted_by),
    ...(shares ?? []).flatMap(({ items }) => items.map(({ doc_id }) => doc_id)),
  ]);
  const closings = shares ? all.filter((one) => counting.has(one.id)) : [];
  // Banks pay out in full, also what customers with an invoice of their own paid by card or cheque.
  const isUsual =
    first.is_of_till || isRemittance(first.label) || !paysOutTakings(first.label, first);
  if (closings.length === 0 && isUsual) return undefined;
  return { payouts, closings, shares: shares ?? [] };
}

/** A practice may bill the insurer whose money came, and have a list of the month that counts these sales too. */
const paysForPatients = ({ label, told }: BilledPayout) =>
  told === null && meansOf(label) === "insurer";

/** Customers of a web shop may have invoices of their own, which this money pays. */
async function ordersPaid(
  tx: Reader,
  invoice: string,
  payouts: readonly BilledPayout[],
): Promise<Omit<BilledPayouts, "payouts"> | undefined> {
  const open = await tx.all<Omit<NamedReport, "open"> & { readonly open: number }>(
    `SELECT sale.id, sale.doc_date AS date, left_to_pay AS open,
       piece_name(sale) AS name
     FROM document sale JOIN third_party party ON party.id = third_party_id AND NOT is_of_till(party.name)
     JOIN v_open_doc_balance balance ON balance.id = sale.id AND left_to_pay > 0
     WHERE sale.nature = 'FACTURE_CLIENT' AND counts(sale) AND sale.id <> $1 AND original_currency IS NULL
       AND sale.doc_date BETWEEN $2::date - 62 AND $3::date ORDER BY sale.doc_date, sale.id`,
    [invoice, payouts[0]?.date, payouts.at(-1)?.date],
  );
  const told = new Set<string>();
  const shares = payouts.flatMap((payout): readonly PayoutShares[] => {
    const before = open.filter((one) => !told.has(one.id) && (one.date ?? "") <= payout.date);
    const [run] = runsFor(toCents(payout.amount), before, usualFee(payout.label, payout));
    for (const { id } of run?.orders ?? []) told.add(id);
    const paid = run?.orders.map((one) => ({
      role: "PAYMENT" as const,
      doc_id: one.id,
      amount: one.open,
    }));
    const fee = run && run.fee > 0 ? [{ role: "FEE" as const, amount: -toEuros(run.fee) }] : [];
    return paid && !payout.counted_by ? [{ payout, items: [...paid, ...fee] }] : [];
  });
  const closings = open.filter(({ id }) => told.has(id));
  return shares.length === payouts.length
    ? { shares, closings: closings.map((one) => ({ ...one, open: toCents(one.open) })) }
    : undefined;
}

/** What each payout pays of the closings; undefined where they count less than was paid out. */
function sharesOf(
  payouts: readonly BilledPayout[],
  closings: readonly NamedReport[],
  bills: readonly OpenFeeBill[],
): readonly PayoutShares[] | undefined {
  let left = closings;
  const shares: PayoutShares[] = [];
  for (const payout of payouts.filter(({ counted_by }) => !counted_by)) {
    const found = countedIn(payout, left, bills);
    if (!found) return undefined;
    left = afterPayout(left, payout, found);
    shares.push({ payout, items: found.items });
  }
  return shares;
}

/** Whether the money that a piece was put aside for still pays a closing. */
export async function isStillCounted(tx: Reader, about: readonly string[]): Promise<boolean> {
  const free = await tx.first(
    `SELECT 1 FROM bank_transaction txn WHERE id = ANY ($1) AND NOT EXISTS (
       SELECT FROM reconciliation_group recon JOIN reconciliation_item ON group_id = recon.id
       JOIN document closing ON closing.id = doc_id AND counts(closing)
       WHERE txn_id = txn.id)`,
    [about],
  );
  return free === undefined;
}

/** Closings and bills of fees may come after the invoice, and somebody may tell who the payer is. */
export const billedPayoutTies: TiesOf = (changed) => [
  [
    [
      ...changed.telling("document", "amount", "doc_date", "nature", "third_party_id").ids,
      ...changed.in("document").where(endsOrReturns).ids,
      ...changed.telling("source_file", "extract_json").ids,
      ...changed.in("reconciliation_item").values("doc_id"),
    ],
    `SELECT invoice.id FROM document told JOIN third_party party ON party.id = told.third_party_id
     JOIN document invoice ON invoice.nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') AND counts(invoice)
       AND invoice.doc_date BETWEEN told.doc_date - 45 AND told.doc_date + 45
     JOIN reconciliation_item item ON doc_id = invoice.id
     JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id AND value_date <= invoice.doc_date
     WHERE (told.id = ANY ($) OR told.source_file_id = ANY ($)) AND (told.nature = 'FACTURE_CLIENT' OR bills_fees(told))`,
  ],
  // Who a payer is, his last money tells as well.
  [
    [
      ...changed.telling("document", "metadata").ids,
      ...changed.in("reconciliation_group").values("txn_id"),
    ],
    `SELECT id FROM document WHERE cardinality($::text[]) > 0
       AND blocking_reasons @> '[{"code": "payout_billed"}]'`,
  ],
  [
    changed.in("reconciliation_group").values("txn_id"),
    `SELECT invoice.id FROM bank_transaction told
     JOIN bank_transaction txn ON txn.amount > 0
       AND strpos(lower(txn.label), split_part(payer_words(told.label), ' ', 1)) > 0
       AND payer_words(txn.label) = payer_words(told.label)
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item ON group_id = recon.id
     JOIN document invoice ON invoice.id = doc_id AND txn.value_date <= doc_date AND counts(invoice)
     WHERE told.id = ANY ($) AND told.amount > 0`,
  ],
  [changed.in("reconciliation_group").values("txn_id"), answeredAbout("$::text[]")],
];
