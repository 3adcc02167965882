import { json, type Reader, type Transaction } from "../core/database";
import { meansOf, namedBy } from "../records/bank-texts";
import { addDays, type Day, endOfMonth } from "../records/days";
import { type Cents, subtract, toCents, toEuros, total } from "../records/money";
import { isUsualFee, type ToldMeans, unknownPayer, usualFee } from "../records/takings";
import { forPayer } from "../records/till-reports";
import { monthOf, spendFees } from "./withheld-fees";

interface Payout {
  readonly label: string;
  readonly day: Day;
  readonly amount: number;
  readonly group_id: string;
  /** Its part of a closing, and what is left of that one; none of it yet where vouchers were kept. */
  readonly item: string | null;
  readonly closing: string;
  readonly left: number;
  readonly means: ToldMeans;
  /** What was told as kept from it. */
  readonly fee_id: string | null;
  readonly fee: number | null;
}

/** What each payout of a month kept, by its share of them. */
export interface SharedFee extends Payout {
  readonly part: Cents;
}

interface Bill {
  readonly id: string;
  readonly date: Day;
  readonly biller: string | undefined;
  readonly open: Cents;
}

/**
 * Where closings don't tell how they were paid, vouchers that are still to come hide the fees in what is left of them.
 * A card service keeps the same share of all its payouts: the bill tells which.
 */
export async function findSharedFees(
  tx: Reader,
  { id, date, biller: thirdParty, open }: Bill,
): Promise<readonly SharedFee[]> {
  const month = monthOf(date);
  const last = addDays(endOfMonth(month), 3);
  const found = await tx.all<Payout>(
    `SELECT txn.label, value_date AS day, txn.amount, recon.id AS group_id, paid.*, kept.id AS fee_id, abs(kept.amount) AS fee
     FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
     CROSS JOIN LATERAL (
       SELECT item.id AS item, closing.id AS closing, left_to_pay AS left, closing_means(closing) AS means
       FROM reconciliation_item item
       JOIN document closing ON closing.id = doc_id AND closing.nature = 'FACTURE_CLIENT'
       JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
       JOIN v_open_doc_balance balance ON balance.id = closing.id
       WHERE group_id = recon.id ORDER BY left_to_pay DESC LIMIT 1) AS paid
     LEFT JOIN reconciliation_item kept ON kept.group_id = recon.id AND kept.role = 'FEE'
     WHERE txn.amount > 0 AND value_date BETWEEN $2 AND greatest($3::date, $4::date)
       -- Who takes the money for his bills keeps nothing.
       AND NOT EXISTS (
         SELECT FROM document other JOIN reconciliation_item item ON doc_id = other.id
         JOIN reconciliation_group payment ON payment.id = item.group_id
         JOIN bank_transaction taken ON taken.id = payment.txn_id AND taken.amount < 0
         WHERE bills_fees(other) AND other.third_party_id = (SELECT third_party_id FROM document WHERE id = $1))
       -- What it kept of this one is told already.
       AND NOT EXISTS (
         SELECT FROM reconciliation_item item JOIN document other ON other.id = doc_id
         WHERE group_id = recon.id AND other.nature = 'FACTURE_FOURNISSEUR'
           AND other.third_party_id = (SELECT third_party_id FROM document WHERE id = $1))
     ORDER BY value_date, txn.id`,
    [id, addDays(month, 1), last, date],
  );
  const named = found.filter(({ label }) => namedBy(label, { thirdParty }));
  const [first] = named;
  if (!first) return [];
  const isOfVouchers = meansOf(first.label) === "vouchers";
  // Their issuers bill each payout as it is made, or those of a month.
  const ofDay = named.filter(({ day }) => isOfVouchers && day === date);
  const payouts = ofDay.length > 0 ? ofDay : named.filter(({ day }) => day <= last);
  const paid = total(payouts.map(({ amount }) => amount));
  const most = usualFee(first.label, unknownPayer);
  if (paid === 0 || !isUsualFee(open, (paid + open) as Cents, most)) return [];
  const shares = sharesOf(payouts, open, paid);
  if (isOfVouchers) return awaitedVouchers(tx, shares, date);
  return keptOfCards(shares);
}

/** Vouchers may have filled up a closing since that tells no cards: what these left is then open on another one. */
function keptOfCards(shares: readonly SharedFee[]): readonly SharedFee[] {
  const left = new Map(shares.map((share) => [share.closing, toCents(share.left)]));
  const untold = shares.filter(({ means }) => means.card === null);
  const placed = shares.flatMap((share): SharedFee[] => {
    const { fee, part } = share;
    if (fee !== null) return toCents(fee) >= part ? [share] : [];
    const places = untold.includes(share) ? [share, ...untold] : [share];
    const place = places.find(({ closing }) => (left.get(closing) ?? 0) >= part);
    if (!place) return [];
    const { closing } = place;
    left.set(closing, subtract(left.get(closing) ?? part, part));
    return [closing === share.closing ? share : { ...share, item: null, closing }];
  });
  return placed.length === shares.length ? placed : [];
}

/** Payouts of vouchers fill up the oldest closings: what was kept seems to be still to come of later ones. */
async function awaitedVouchers(
  tx: Reader,
  shares: readonly SharedFee[],
  date: Day,
): Promise<readonly SharedFee[]> {
  const closings = await tx.all<{ id: string; open: number; means: ToldMeans }>(
    `SELECT closing.id, left_to_pay AS open, closing_means(closing) AS means FROM document closing
     JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     JOIN v_open_doc_balance balance ON balance.id = closing.id AND left_to_pay > 0
     WHERE closing.nature = 'FACTURE_CLIENT' AND counts(closing) AND doc_date > $1::date - 62
     ORDER BY doc_date, closing.id`,
    [date],
  );
  const left = new Map<string, Cents>();
  const placed = shares.flatMap((share): SharedFee[] => {
    const openOf = ({ id, open, means }: (typeof closings)[number]) =>
      left.get(id) ?? forPayer(share.label, { open: toCents(open), means }).open;
    const closing = closings.find((one) => openOf(one) >= share.part);
    if (!closing) return [];
    left.set(closing.id, subtract(openOf(closing), share.part));
    return [{ ...share, item: null, closing: closing.id }];
  });
  return placed.length === shares.length ? placed : [];
}

/** In whole cents, which add up. */
function sharesOf(payouts: readonly Payout[], open: Cents, paid: Cents): readonly SharedFee[] {
  let [before, told] = [0, 0];
  return payouts.map((payout) => {
    before += toCents(payout.amount);
    const sum = Math.round((open * before) / paid);
    const part = (sum - told) as Cents;
    told = sum;
    return { ...payout, part };
  });
}

/** Each payout then was for as much more. */
export async function payBySharedFees(
  tx: Transaction,
  bill: string,
  shares: readonly SharedFee[],
): Promise<void> {
  for (const { group_id, item, closing, fee_id, fee, part } of shares) {
    const amount = toEuros(part);
    if (item === null) {
      await addPayment(tx, group_id, { doc_id: closing, amount });
      await addPayment(tx, group_id, { doc_id: bill, amount, metadata: keptFee });
    } else if (fee_id && fee !== null) {
      await spendFees(tx, bill, [{ id: fee_id, group_id, amount: fee }], part);
    } else {
      await payByRest(tx, bill, { id: item, group_id, amount });
    }
  }
}

/** A payout was for this much more of its closing, which the service kept for its bill. */
export async function payByRest(
  tx: Transaction,
  bill: string,
  {
    id,
    group_id,
    amount,
  }: { readonly id: string; readonly group_id: string; readonly amount: number },
): Promise<void> {
  await tx.run("UPDATE reconciliation_item SET amount = amount + $2 WHERE id = $1", [id, amount]);
  await addPayment(tx, group_id, { doc_id: bill, amount, metadata: keptFee });
}

const keptFee = { is_fee: true };

const addPayment = (
  tx: Transaction,
  group_id: string,
  {
    doc_id,
    amount,
    metadata = {},
  }: { readonly doc_id: string; readonly amount: number; readonly metadata?: object },
) =>
  tx.run(
    `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount, metadata)
     SELECT group_id, max(item_no) + 1, 'PAYMENT', $2, $3, $4
     FROM reconciliation_item WHERE group_id = $1 GROUP BY group_id`,
    [group_id, doc_id, amount, json(metadata)],
  );
