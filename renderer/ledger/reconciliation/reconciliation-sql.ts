import type { Movement, PayablePiece } from "../../../platform/accounting/proposals/known";
import type { VatPart } from "../../../platform/accounting/records/given-up";
import { monthlyPrefix, usualPrefix } from "../../../platform/accounting/records/invoice-mentions";
import { numbersGiven } from "../../../platform/accounting/records/invoice-numbers";
import { sql } from "../../foundation/sql";

/** Side of the money that pays a piece: 1 for what comes in, -1 for what goes out, 0 for none. */
export const paymentSignSql = (docId: string) =>
  sql<{ readonly sign: number }>`SELECT payment_sign(document) AS sign FROM document
    WHERE id = '${docId}'`;

export interface Balances {
  readonly cash: number;
  /** Above zero what the company owes the manager. */
  readonly manager: number;
  /** On which the books keep what the manager paid: sole traders are nobody's partner. */
  readonly account: "455" | "108";
}

export const OUTSIDE_BALANCES_SQL = sql<Balances>`SELECT own.account,
    coalesce(sum(debit - credit) FILTER (WHERE account_code = '530'), 0) AS cash,
    coalesce(sum(credit - debit) FILTER (WHERE account_code = own.account), 0) AS manager
  FROM (SELECT CASE WHEN is_sole_trader() THEN '108' ELSE '455' END AS account) own
  LEFT JOIN journal_entry_line ON account_code IN ('530', '455', '108')
    AND header_id NOT IN (SELECT repeated_balances())
  GROUP BY own.account`;

/** The VAT in what nobody pays of an invoice. */
export const vatWithinSql = (part: {
  readonly piece: Pick<PayablePiece, "id">;
  readonly left: number;
}) => sql<VatPart>`SELECT account, amount FROM vat_within('${part.piece.id}', ${part.left})`;

export interface UnfinishedClosing {
  readonly name: string;
  readonly says: string;
}

/** Closings that may count money of this day once somebody has answered what they ask. */
export const unfinishedClosingsSql = (day: string) => sql<UnfinishedClosing>`
  SELECT coalesce(document.metadata->>'invoice_number', filename, label) AS name, closing_says(document) AS says FROM document
  JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
  LEFT JOIN source_file file ON file.id = source_file_id
  WHERE stage = 'extracted' AND nature = 'FACTURE_CLIENT'
    AND doc_date BETWEEN '${day}'::date - 10 AND '${day}'::date + 31 ORDER BY doc_date, document.id`;

/** The last days of the invoices that one for a payment of this day may follow. */
export interface LastInvoices {
  readonly usual: string | null;
  /** In the series that the month of the payment has for itself. */
  readonly of_month: string | null;
  /** Where this payer's last invoice was a rent, or else the last one of this amount, the rate on it. */
  readonly rent_rate?: number | null;
}

export function lastInvoicesSql({
  id,
  day,
  amount,
}: Pick<Movement, "id" | "amount"> & { readonly day: string }) {
  const last = (prefix: string) =>
    `(SELECT max(day)::text FROM (${numbersGiven(`'${prefix}'`, `'${day.slice(0, 4)}'`)}) AS given)`;
  return sql<LastInvoices>`SELECT ${last(usualPrefix)} AS usual, ${last(monthlyPrefix(day))} AS of_month,
    (SELECT CASE WHEN metadata->>'accounting_category' = 'revenus_immeubles' THEN vat_rate::float8 END
     FROM document LEFT JOIN last_rent(third_party_id) ON true
     CROSS JOIN LATERAL (SELECT document.id IN (
       SELECT doc_id FROM bank_transaction own
       JOIN bank_transaction txn ON payer_words(txn.label) = payer_words(own.label)
       JOIN reconciliation_group settled ON txn_id = txn.id
       JOIN reconciliation_item ON group_id = settled.id WHERE own.id = '${id}') AS is_his) AS payer
     WHERE nature = 'FACTURE_CLIENT' AND (is_his OR amount = ${amount})
     ORDER BY is_his DESC, doc_date DESC LIMIT 1) AS rent_rate`;
}

/** What remarks on a movement go by. */
export const booksSql = (day: string) => sql<{
  /** The usual one of that day's sales. */
  readonly vat_rate: number;
  readonly has_loan_table: boolean;
  readonly sells_vouchers: boolean;
  /** Somebody else kept the books until then, and his last customers still pay. */
  readonly are_new: boolean;
}>`SELECT CASE WHEN charges_vat('${day}') THEN usual_vat_rate()::float8 ELSE 0 END AS vat_rate,
    EXISTS (SELECT FROM commitment WHERE type = 'LOAN' AND source_doc_id IS NOT NULL) AS has_loan_table,
    EXISTS (SELECT FROM journal_entry_line WHERE account_code LIKE '4197%') AS sells_vouchers,
    coalesce('${day}' < taken_over_on() + 92, false) AS are_new`;
