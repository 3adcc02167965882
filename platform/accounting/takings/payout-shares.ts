import type { Reader } from "../core/database";
import type { Item } from "../reconciliation/items";
import { namedBy } from "../records/bank-texts";
import type { Day } from "../records/days";
import { add, subtract, toCents, toEuros } from "../records/money";
import type { Payer } from "../records/takings";
import { lessPayment, type TillReport, type TillShare, waysToCount } from "../records/till-reports";

/** Money of a card service, a platform or the bank's terminal, with what is known of who sent it. */
export interface PaidOut extends Payer {
  readonly id: string;
  readonly label: string;
  readonly amount: number;
  readonly date: Day;
}

export interface NamedReport extends TillReport {
  readonly name: string;
}

/**
 * What may count these payouts: card services pay within days, some platforms within a week or more. With the closings
 * that they were told for, and without what was written for them.
 */
export async function closingsAround(
  tx: Reader,
  payouts: readonly Pick<PaidOut, "date">[],
  { invoice, told = [] }: { readonly invoice?: string; readonly told?: readonly string[] } = {},
): Promise<readonly NamedReport[]> {
  const found = await tx.all<Omit<NamedReport, "open"> & { readonly open: number }>(
    `SELECT closing.id, closing.doc_date AS date, greatest(left_to_pay, 0) AS open,
       piece_name(closing) AS name, closing_says(closing) AS says,
       closing_means(closing) AS means
     FROM document closing JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
     JOIN v_open_doc_balance balance ON balance.id = closing.id
     WHERE closing.nature = 'FACTURE_CLIENT' AND counts(closing) AND closing.id IS DISTINCT FROM $1
       -- Who bills payouts to "Clients" has written no closing by it.
       AND NOT EXISTS (SELECT FROM document invoice
         WHERE invoice.id = $1 AND closing.metadata ? 'sequence' AND invoice.third_party_id = closing.third_party_id)
       AND (closing.id = ANY ($4) OR left_to_pay > 0
         AND closing.doc_date BETWEEN $2::date - 10 AND date_trunc('month', $3::date) + interval '1 month - 1 day')
     ORDER BY closing.doc_date, closing.id`,
    [invoice, payouts[0]?.date, payouts.at(-1)?.date, told],
  );
  return found.map((one) => ({ ...one, open: toCents(one.open) }));
}

export interface OpenFeeBill {
  readonly id: string;
  readonly open: number;
  readonly name: string;
}

/** What those who pay out have billed, and kept. */
export const openFees = (tx: Reader, payouts: readonly Pick<PaidOut, "date">[]) =>
  tx.all<OpenFeeBill>(
    `SELECT bill.id, left_to_pay AS open, party.name FROM fee_bills() bill
     JOIN third_party party ON party.id = third_party_id
     JOIN v_open_doc_balance balance ON balance.id = bill.id AND left_to_pay > 0
     WHERE doc_date BETWEEN $1::date - 45 AND $2::date + 45 ORDER BY doc_date, bill.id`,
    [payouts[0]?.date, payouts.at(-1)?.date],
  );

/** What a payout pays of closings, as it is told to the books. */
export interface CountedPayout {
  readonly parts: readonly TillShare[];
  readonly items: readonly Item[];
  /** It pays all that these customers paid in this way. */
  readonly isWhole: boolean;
  /** Others are known to pay these out. */
  readonly isOthers: boolean;
}

/** Undefined where the closings count less than was paid out. */
export function countedIn(
  payout: PaidOut,
  closings: readonly NamedReport[],
  bills: readonly OpenFeeBill[],
): CountedPayout | undefined {
  const { date, label } = payout;
  const amount = toCents(payout.amount);
  const [way] = waysToCount({ amount, date, label, payer: payout }, closings);
  const told: readonly TillShare[] = way?.shares ?? [];
  const [first] = told;
  if (!first || !way || way.isPart) return undefined;
  // Platforms keep a third or more, and bill it.
  const kept = subtract(first.closing.open, amount);
  const bill = bills.find(
    ({ open, name }) => toCents(open) === kept && namedBy(label, { thirdParty: name }),
  );
  const parts = bill ? [{ ...first, amount: first.closing.open }] : told;
  const fee = subtract(add(...parts.map((part) => part.amount)), amount);
  return {
    parts,
    isWhole: parts.every((part) => part.amount === part.closing.open),
    isOthers: way.isOthers,
    items: [
      ...parts.map((part) => ({
        role: "PAYMENT" as const,
        doc_id: part.closing.id,
        amount: toEuros(part.amount),
      })),
      ...(bill ? [{ role: "PAYMENT" as const, doc_id: bill.id, amount: bill.open }] : []),
      ...(fee > 0 && !bill ? [{ role: "FEE" as const, amount: -toEuros(fee) }] : []),
    ],
  };
}

/** What it leaves to those that come after it. */
export const afterPayout = (
  closings: readonly NamedReport[],
  { label }: Pick<PaidOut, "label">,
  { parts }: CountedPayout,
): readonly NamedReport[] =>
  closings.map((one) => {
    const part = parts.find(({ closing }) => closing.id === one.id);
    return part ? lessPayment(one, part.amount, { label }) : one;
  });
