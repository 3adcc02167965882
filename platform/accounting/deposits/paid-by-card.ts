/*
 * Finds the payouts of card services that may have been the deposit a sales invoice takes off, and
 * settles on the one that fits. The query gathers earlier payouts that no settlement, former books
 * or other invoice's deposit explains. The choice then weighs what each one lacks against the fee
 * of its service, and what was kept is told in euros by payout id. Prices go to the query in euros
 * and its amounts come back as cents.
 */
import type { Reader } from "../core/database";
import { isInFormerBooks } from "../core/taken-over";
import { takesOff } from "../pieces/amount-lines";
import type { Piece } from "../pieces/facts";
import { add, type Cents, negate, subtract, toCents, toEuros } from "../records/money";
import { isUsualFee, type Payer, paysOutInvoices, usualFee } from "../records/takings";
import { depositsOfOthers, type EarlyPayment } from "./taken-off";

/** Who pays his deposit by card isn't named, and what comes of it within so many days is less. */
export async function findPayouts(
  tx: Reader,
  { id, read }: Piece,
  days: number,
): Promise<readonly EarlyPayment[]> {
  if (read.kind !== "invoice" || read.side !== "sale" || read.foreign) return [];
  // Lines that take off are negative, so the sign is turned: -300 and its VAT of -60 give a price
  // of 360, and the query then takes amounts from 252 up to, but not including, 360.
  const prices = read.lines.filter(takesOff).map(({ net, vat }) => toEuros(negate(add(net, vat))));
  if (prices.length === 0) return [];
  const payouts = await tx.all<Payer & { id: string; label: string; amount: number }>(
    `WITH free AS MATERIALIZED (
       SELECT txn.* FROM bank_transaction txn JOIN document statement ON statement.id = document_id
       WHERE value_date BETWEEN $1::date - ${days} AND $1::date - 1 AND counts(statement)
         -- No platform keeps more.
         AND EXISTS (SELECT FROM unnest($2::numeric[]) AS price WHERE txn.amount >= price * 0.7 AND txn.amount < price)
         AND NOT EXISTS (SELECT FROM reconciliation_group WHERE txn_id = txn.id) AND NOT ${isInFormerBooks("txn")}
         AND txn.id <> ALL (ARRAY(${depositsOfOthers("$3")})))
     SELECT free.id, label, amount, payer.* FROM free CROSS JOIN payer_known(label, value_date) AS payer
     ORDER BY value_date DESC, free.id`,
    [read.date, prices, id],
  );
  return payouts.flatMap(({ id: payout, label, amount, ...service }) =>
    paysOutInvoices(label, service)
      ? { id: payout, label, amount: toCents(amount), isOwn: false, isNamed: false, service }
      : [],
  );
}

/** The payout that lacks to a deposit about what its service keeps of other sales. */
export function paidByCard(deposit: Cents, paid: readonly EarlyPayment[]): readonly EarlyPayment[] {
  // With a kept share of 0.015, a payout of 354.60 for a deposit of 360 differs by 0, and one of
  // 349 by about 0.016. Without a known share all differ by 0, and the stable sort leaves them in
  // the order they came.
  const differs = ({ amount, service }: EarlyPayment) =>
    service?.kept ? Math.abs(1 - amount / deposit - service.kept) : 0;
  return paid
    .filter(
      ({ label, amount, service }) =>
        service && isUsualFee(subtract(deposit, amount), deposit, usualFee(label, service)),
    )
    .toSorted((one, other) => differs(one) - differs(other))
    .slice(0, 1);
}

/** What services kept of a deposit, by their payouts. */
export const keptOf = (deposit: Cents, found: readonly EarlyPayment[]) =>
  Object.fromEntries(
    found.flatMap(({ id, amount, service }) =>
      service ? [[id, toEuros(subtract(deposit, amount))] as const] : [],
    ),
  );
