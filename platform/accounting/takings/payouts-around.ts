import type { Reader } from "../core/database";
import { answerSql } from "../pieces/answers";
import { meansOf, type Named, namedBy, signsOf } from "../records/bank-texts";
import type { Day } from "../records/days";
import type { ToldMeans } from "../records/takings";

/** Sales that a till or a platform counts, or that it bought itself. */
export interface Closing {
  readonly id: string;
  readonly name: string;
  readonly sold: number;
  readonly left: number;
  readonly means: ToldMeans;
}

/** Money that came in, with what somebody told as kept from it, and the closings that it paid. */
export interface Payout {
  /** Empty until somebody tells what it was for. */
  readonly group_id: string;
  readonly day: Day;
  readonly label: string;
  /** Who paid, in these words. */
  readonly payer: string | null;
  /** Whose account it reached. */
  readonly bank: string | null;
  readonly amount: number;
  readonly fees: readonly { readonly id: string; readonly amount: number }[];
  readonly closings: readonly Closing[];
  /** A part of a bill of the same party. */
  readonly has_paid_bill: boolean;
}

export interface FeeBill {
  readonly id: string;
  readonly date: Day;
  readonly name: string | null;
  readonly open: number;
  readonly answer: string | null;
  readonly is_own: boolean;
  readonly is_kept: boolean;
  readonly is_debited: boolean;
}

/** Asked of each purchase, before all payouts are read. A platform bills a commission as what it likes, but under its name. */
export const mayBeKept = async (tx: Reader, bill: string) =>
  (await tx.first(
    `SELECT 1 FROM document bill WHERE id = $1
       AND amount > (SELECT coalesce(sum(amount), 0) FROM reconciliation_item WHERE doc_id = bill.id)
       AND (bills_fees(bill) OR EXISTS (
         SELECT FROM third_party party
         JOIN bank_transaction txn ON txn.amount > 0 AND value_date BETWEEN bill.doc_date - 100 AND bill.doc_date + 40
           AND strpos(lower(txn.label), lower(split_part(party.name, ' ', 1))) > 0
         JOIN reconciliation_group recon ON txn_id = txn.id
         JOIN reconciliation_item item ON group_id = recon.id AND item.role = 'FEE'
         WHERE party.id = bill.third_party_id))`,
    [bill],
  )) !== undefined;

export const payoutsAround = (tx: Reader, bill: string) =>
  tx.all<Payout>(
    `SELECT coalesce(recon.id, '') AS group_id, value_date AS day, txn.label, payer_words(txn.label) AS payer, bank_name AS bank, txn.amount,
       (SELECT coalesce(jsonb_agg(jsonb_build_object('id', id, 'amount', abs(amount))), '[]')
        FROM reconciliation_item WHERE group_id = recon.id AND role = 'FEE') AS fees,
       (SELECT coalesce(jsonb_agg(jsonb_build_object('id', closing.id, 'sold', closing.amount, 'left', left_to_pay,
          'name', coalesce(closing.metadata->>'invoice_number', party.name), 'means', closing_means(closing))), '[]')
        FROM reconciliation_item JOIN document closing ON closing.id = doc_id
        JOIN third_party party ON party.id = closing.third_party_id
          AND (is_of_till(party.name) OR party.id = bill.third_party_id)
        JOIN v_open_doc_balance balance ON balance.id = closing.id
        WHERE group_id = recon.id AND closing.nature = 'FACTURE_CLIENT'
          AND closing.doc_date BETWEEN bill.doc_date - 62 AND bill.doc_date + 10) AS closings,
       EXISTS (
         SELECT FROM reconciliation_item JOIN document other ON other.id = doc_id
         WHERE group_id = recon.id AND other.nature = 'FACTURE_FOURNISSEUR'
           AND other.third_party_id = bill.third_party_id) AS has_paid_bill
     FROM document bill
     JOIN bank_transaction txn ON txn.amount > 0 AND value_date BETWEEN bill.doc_date - 100 AND bill.doc_date + 40
     LEFT JOIN bank_account account ON account.id = txn.bank_account_id
     LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     WHERE bill.id = $1 ORDER BY day, txn.id`,
    [bill],
  );

export const feeBillsAround = (tx: Reader, bill: string) =>
  tx.all<FeeBill>(
    `SELECT other.id, other.doc_date AS date, party.name, coalesce(left_to_pay, 0) AS open,
       ${answerSql("other", "fees_withheld")} AS answer,
       other.third_party_id = bill.third_party_id AS is_own,
       coalesce(is_kept, false) AS is_kept, coalesce(is_debited, false) AS is_debited
     FROM document bill
     JOIN fee_bills() other ON other.id <> bill.id
       AND other.doc_date BETWEEN bill.doc_date - 100 AND bill.doc_date + 100
     LEFT JOIN third_party party ON party.id = other.third_party_id
     LEFT JOIN v_open_doc_balance balance ON balance.id = other.id
     CROSS JOIN LATERAL (
       SELECT bool_or(txn.amount > 0 AND role <> 'REFUND') AS is_kept, bool_or(txn.amount < 0) AS is_debited
       FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id WHERE doc_id = other.id) AS payment
     WHERE bill.id = $1 ORDER BY other.doc_date, other.id`,
    [bill],
  );

export const awaitedClosings = (tx: Reader, date: Day) =>
  tx.all<Closing>(
    `SELECT closing.id, party.name, closing.amount AS sold, left_to_pay AS left, closing_means(closing) AS means
     FROM document closing JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
     JOIN v_open_doc_balance balance ON balance.id = closing.id AND left_to_pay > 0
     WHERE closing.nature = 'FACTURE_CLIENT' AND counts(closing) AND doc_date > $1::date - 62
     -- A platform's tell none.
     ORDER BY closing_means(closing)->'vouchers' = 'null', doc_date, closing.id`,
    [date],
  );

export interface PayoutsOf {
  readonly payouts: readonly Payout[];
  /** He pays out under his own name. */
  readonly isNamed: boolean;
}

/**
 * Whose payouts a bill may be about. A payer whom no bill names may send them under another name, as the service of an
 * online shop does; who pays out under his own kept no others, nor did an issuer of vouchers anything of cards, nor a
 * bank anything but of its own terminal's, which names nobody.
 */
export function ownersOf(payouts: readonly Payout[], billers: readonly Named["thirdParty"][]) {
  const isFrom = ({ label }: Payout, thirdParty: Named["thirdParty"]) =>
    namedBy(label, { thirdParty }) !== undefined;
  return (biller: Named["thirdParty"]): PayoutsOf => {
    const named = payouts.filter((one) => isFrom(one, biller));
    if (named.length > 0) return { payouts: named, isNamed: true };
    const means = meansOf(biller ?? "");
    const isOfBank = ({ bank, label }: Payout) =>
      signsOf(label).length > 0 && namedBy(bank ?? "", { thirdParty: biller }) !== undefined;
    const free = payouts.filter(
      (one) =>
        meansOf(one.label) === means &&
        !isOfBank(one) &&
        !billers.some((name) => isFrom(one, name)),
    );
    return { payouts: free, isNamed: false };
  };
}
