import { formsWithEmployedManager } from "../../../platform/accounting/records/company";
import type { VatPart } from "../../../platform/accounting/records/given-up";
import { monthlyPrefix, usualPrefix } from "../../../platform/accounting/records/invoice-mentions";
import { numbersGiven } from "../../../platform/accounting/records/invoice-numbers";
import type { Nature } from "../../../platform/accounting/records/labels";
import { mayBeTwin } from "../../../platform/accounting/records/pieces";
import type { Payer, ToldMeans } from "../../../platform/accounting/records/takings";
import { sql } from "../../foundation/sql";

export interface OpenMovement {
  readonly id: string;
  readonly date: string | null;
  readonly label: string;
  /** Negative for what leaves the account. */
  readonly amount: number;
  /** The account and, where a statement has several parts, its part. */
  readonly place: string;
  readonly bank: string | null;
  /** On the suspense account, until its piece comes. */
  readonly waits: boolean;
}

/** Movements that nothing explains yet. */
export const OPEN_MOVEMENTS_SQL = sql<OpenMovement>`SELECT txn.id,
    txn.value_date::text AS date, txn.label, txn.amount,
    concat_ws(' ', txn.bank_account_id, txn.metadata->>'poste') AS place, account.label AS bank,
    recon.id IS NOT NULL AS waits
  FROM bank_transaction txn
  LEFT JOIN bank_account account ON account.id = txn.bank_account_id
  JOIN document statement ON statement.id = txn.document_id
  LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
  WHERE (recon.id IS NULL OR recon.metadata->>'mode' = 'WAITING_471' AND NOT EXISTS (
      SELECT FROM reconciliation_item WHERE group_id = recon.id AND doc_id IS NOT NULL))
    AND counts(statement) AND NOT ${mayBeTwin}
  ORDER BY date DESC NULLS LAST, txn.id`;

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

export interface PayablePiece {
  /** Of opening balances, which hold the debts of many, with the id of the third party and, of several, its account. */
  readonly id: string;
  readonly nature: Nature;
  readonly date: string | null;
  readonly party: string | null;
  readonly number: string | null;
  readonly file: string | null;
  readonly category: string | null;
  /** What a closing tells of whose sales it counts. */
  readonly says?: string | null;
  /** And of how its customers paid. */
  readonly means?: ToldMeans | null;
  readonly open: number;
  /** What was paid of it, and may come back. */
  readonly paid: number;
  /** What is open has to come back. */
  readonly is_overpaid: boolean;
  readonly is_foreign: boolean;
  /** An entry ended it, as a lost debt or a discount: money that comes now belongs to what it gave up. */
  readonly is_given_up?: boolean;
  /** 1 when money comes in for it, -1 when it goes out. */
  readonly sign: number;
  /** Ids of the items that settle it. */
  readonly items: readonly string[];
}

interface Movement {
  readonly id: string;
  readonly amount: number;
}

/**
 * Pieces that a movement may pay: the open ones, those that it may give money back for, those that it pays
 * twice, and those that it pays already. What was owed when the books began has no pieces of its own; what was only
 * awaited then (408, 418) is owed by the bill that comes.
 */
export const payablePiecesSql = ({ id, amount }: Movement) => sql<PayablePiece>`WITH own AS (
    SELECT doc_id, item.metadata->>'third_party_id' AS party FROM reconciliation_item item
    JOIN reconciliation_group recon ON recon.id = item.group_id WHERE txn_id = '${id}'),
    balance AS MATERIALIZED (SELECT id, left_to_pay FROM v_open_doc_balance),
    alike AS (
      SELECT doc_id FROM bank_transaction txn
      JOIN reconciliation_group recon ON recon.txn_id = txn.id
      JOIN reconciliation_item item ON item.group_id = recon.id
      WHERE txn.amount = ${amount})
  SELECT document.id,
    document.nature, document.doc_date::text AS date, party.name AS party,
    document.metadata->>'invoice_number' AS number, file.filename AS file,
    document.metadata->>'accounting_category' AS category,
    CASE WHEN left_to_pay > 0 AND is_of_till(party.name) THEN closing_says(document) END AS says,
    CASE WHEN left_to_pay > 0 AND is_of_till(party.name) THEN closing_means(document) END AS means,
    abs(coalesce(left_to_pay, 0)) AS open,
    CASE WHEN left_to_pay < 0 THEN 0 ELSE coalesce(document.amount - left_to_pay, 0) END AS paid,
    coalesce(left_to_pay < 0, false) AS is_overpaid,
    document.original_currency IS NOT NULL AS is_foreign,
    left_to_pay = 0 AND document.id IN (SELECT doc_id FROM v_given_up) AS is_given_up,
    payment_sign(document) * CASE WHEN left_to_pay < 0 THEN -1 ELSE 1 END AS sign,
    ARRAY(SELECT id FROM reconciliation_item WHERE doc_id = document.id) AS items
  FROM document
  JOIN balance ON balance.id = document.id
  LEFT JOIN third_party party ON party.id = document.third_party_id
  LEFT JOIN source_file file ON file.id = document.source_file_id
  WHERE document.stage IN ('validated', 'qualified', 'reconciled', 'posted', 'done', 'reversed')
    AND (left_to_pay > 0
      OR left_to_pay = 0
        AND (document.amount = ${Math.abs(amount)} OR document.id IN (SELECT doc_id FROM alike)
          OR payment_sign(document) * ${amount} > 0 AND document.id IN (SELECT doc_id FROM v_given_up))
      OR payment_sign(document) * ${amount} < 0
        AND (left_to_pay < 0 OR document.amount > ${Math.abs(amount)})
      OR document.id IN (SELECT doc_id FROM own))
  UNION ALL
  SELECT concat_ws(' ', document.id, party.id, account), document.nature, document.doc_date::text, party.name,
    'Balance d’ouverture', NULL, NULL, NULL, NULL, abs(debt.open), greatest(abs(debt.owed) - abs(debt.open), 0), false, false, false,
    sign(debt.owed)::int,
    ARRAY(SELECT id FROM reconciliation_item WHERE doc_id = document.id)
  FROM document
  JOIN journal_entry_header header ON header.source_doc_id = document.id AND decision <> 'REJECTED'
  CROSS JOIN LATERAL (
    SELECT third_party_id, account_code, CASE WHEN count(*) OVER (PARTITION BY third_party_id) > 1 THEN account_code END AS account,
      sum(debit - credit) AS owed,
      sum(debit - credit) + coalesce((SELECT sum(paid.debit - paid.credit)
        FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = item.group_id
        JOIN standing_entries() payment ON payment.source_txn_id = recon.txn_id
        JOIN journal_entry_line paid ON paid.header_id = payment.id
        WHERE item.doc_id = document.id AND paid.account_code = line.account_code
          AND paid.third_party_id = line.third_party_id), 0)
        + coalesce((SELECT sum(ended.debit - ended.credit)
        FROM journal_entry_line ended JOIN standing_entries() entry ON entry.id = ended.header_id
        WHERE ended.settled_doc_id = document.id AND ended.account_code = line.account_code
          AND ended.third_party_id = line.third_party_id), 0) AS open
    FROM journal_entry_line line
    WHERE line.header_id = header.id AND account_code ~ '^4[01]' AND third_party_id IS NOT NULL
    GROUP BY account_code, third_party_id
  ) AS debt
  JOIN third_party party ON party.id = debt.third_party_id
  WHERE document.nature = 'OPENING_BALANCES'
    AND counts(document)
    AND (debt.open * debt.owed > 0 AND account_code !~ '^4[01]8'
      OR (document.id, party.id) IN (SELECT own.doc_id, own.party FROM own))
  UNION ALL
  SELECT concat_ws(' ', document_id, party.id, account), nature, day::text, party.name, 'Ancienne comptabilité', NULL, NULL, NULL, NULL,
    abs(open), greatest(abs(owed) - abs(open), 0), false, false, false, sign(owed)::int,
    ARRAY(SELECT id FROM reconciliation_item WHERE doc_id = document_id)
  FROM (SELECT *, CASE WHEN count(*) OVER (PARTITION BY third_party_id) > 1 THEN account_code END AS account
    FROM v_former_debt) debt JOIN third_party party ON party.id = third_party_id
  WHERE open * owed > 0 OR (document_id, party.id) IN (SELECT own.doc_id, own.party FROM own)
  ORDER BY date DESC NULLS LAST, party`;

/** The VAT in what nobody pays of an invoice. */
export const vatWithinSql = (part: {
  readonly piece: Pick<PayablePiece, "id">;
  readonly left: number;
}) => sql<VatPart>`SELECT account, amount FROM vat_within('${part.piece.id}', ${part.left})`;

export interface UnfinishedPiece {
  readonly name: string;
}

/** Pieces of just this amount that can't be paid yet, since something is missing in them. */
export const unfinishedPiecesSql = ({ amount }: Pick<Movement, "amount">) => sql<UnfinishedPiece>`
  SELECT coalesce(filename, label) AS name FROM document
  LEFT JOIN source_file file ON file.id = source_file_id
  WHERE stage = 'extracted' AND document.amount = ${Math.abs(amount)}
    AND payment_sign(document) * ${amount} > 0 ORDER BY doc_date, document.id`;

export interface UnfinishedClosing extends UnfinishedPiece {
  readonly says: string;
}

/** Closings that may count money of this day once somebody has answered what they ask. */
export const unfinishedClosingsSql = (day: string) => sql<UnfinishedClosing>`
  SELECT coalesce(document.metadata->>'invoice_number', filename, label) AS name, closing_says(document) AS says FROM document
  JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
  LEFT JOIN source_file file ON file.id = source_file_id
  WHERE stage = 'extracted' AND nature = 'FACTURE_CLIENT'
    AND doc_date BETWEEN '${day}'::date - 10 AND '${day}'::date + 31 ORDER BY doc_date, document.id`;

export interface UsualCategory {
  readonly category: string;
  readonly date: string;
  /** That one is given back by this one. */
  readonly is_undone: boolean;
}

/**
 * What the last movement with the same words was recorded as: fees and taxes come back each month. One that is
 * given back has some words more: "ANNULATION FRAIS".
 */
export const usualCategorySql = (txnId: string) => sql<UsualCategory>`WITH told AS (
    SELECT id, amount, sign(amount) AS way, value_date::text AS date, payer_words(label) AS words
    FROM bank_transaction WHERE id = '${txnId}'
      OR id IN (SELECT txn_id FROM reconciliation_group WHERE metadata ? 'direct_category'))
  SELECT recon.metadata->>'direct_category' AS category, other.date, other.way <> own.way AS is_undone
  FROM told own JOIN told other ON other.words = own.words AND other.way = own.way
    OR other.amount = -own.amount AND other.date <= own.date
      AND own.words LIKE '% ' || other.words
  JOIN reconciliation_group recon ON recon.txn_id = other.id
  WHERE own.id = '${txnId}' AND other.id <> own.id AND recon.metadata ? 'direct_category'
  ORDER BY other.date DESC LIMIT 1`;

export interface TaxDebt {
  readonly category: "tva_paiement" | "impot_benefice";
  readonly sum: number;
  /** What is owed of this tax altogether, and not what one return says. */
  readonly is_all: boolean;
}

/** Taxes that a movement may pay: returns of just its amount, and what is owed on its day. */
export const taxDebtsSql = ({
  amount,
  operation_date,
}: {
  readonly amount: number;
  readonly operation_date?: string | null | undefined;
}) => sql<TaxDebt>`SELECT CASE WHEN form_code LIKE '257_' THEN 'impot_benefice' ELSE 'tva_paiement' END AS category,
    payable AS sum, false AS is_all
  FROM fiscal_declaration
  WHERE form_code IN ('CA3', 'CA12', '3514', '2571', '2572') AND state <> 'ARCHIVED' AND payable = ${-amount}
  UNION
  SELECT CASE left(account_code, 4) WHEN '4455' THEN 'tva_paiement' ELSE 'impot_benefice' END,
    sum(credit - debit), true
  FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
  WHERE account_code ~ '^44(4|551)' AND decision <> 'REJECTED'
    AND entry_date <= '${operation_date ?? "9999-12-31"}' AND header_id NOT IN (SELECT repeated_balances())
  GROUP BY 1 HAVING sum(credit - debit) > 0`;

/** What the books say of who sent the money of a movement. */
export const payerSql = (txnId: string) => sql<Payer>`SELECT payer.* FROM bank_transaction txn
  CROSS JOIN payer_known(label, value_date) payer WHERE txn.id = '${txnId}'`;

export interface Manager {
  readonly name: string;
  /** Gets payslips, as staff do. */
  readonly is_employed: boolean;
}

/** A sole trader who doesn't say who manages is his company. */
export const managersSql = (day: string) => sql<Manager>`SELECT told.name,
    known.legal_form IN (${formsWithEmployedManager.map((form) => `'${form}'`).join()}) IS TRUE AS is_employed
  FROM settings_on('${day}') known CROSS JOIN company CROSS JOIN LATERAL (
    SELECT person->>'full_name' FROM jsonb_path_query(metadata, '$.company.representatives[*]') AS person
    UNION SELECT company.name WHERE known.legal_form = 'Entrepreneur individuel' AND known.manager IS NULL
  ) AS told (name) WHERE told.name <> ''`;

/** Capital of the statutes that partners of a new company haven't paid in yet, as far as its books know. */
export const UNPAID_CAPITAL_SQL = sql<{ readonly left: number }>`SELECT
    capital - subscribed + uncalled + called - waiting AS left
  FROM company, capital_held() WHERE capital > 0 AND founding_day() IS NOT NULL`;

/** In the first weeks after the micro regime the last contributions of its last year are paid: that is the year. */
export const companySql = (day: string) => sql<{
  readonly name: string | null;
  readonly micro_year: string | null;
  readonly has_till: boolean;
  readonly has_staff: boolean;
}>`SELECT name, EXISTS (SELECT FROM journal_entry_line JOIN standing_entries() entry ON entry.id = header_id
    WHERE account_code LIKE '53%') AS has_till,
    EXISTS (SELECT FROM journal_entry_line WHERE account_code ~ '^4[23]1') AS has_staff,
    (SELECT to_char(start_date - 1, 'YYYY') FROM period
    WHERE type = 'EXERCICE' AND '${day}' BETWEEN start_date AND start_date + 40
      AND is_sole_trader('${day}') AND is_taxed_on_accruals('${day}')
      AND (SELECT regime_fiscal = 'MICRO' FROM settings_on(start_date - 1))) AS micro_year
  FROM company`;

/** The last days of the invoices that one for a payment of this day may follow. */
export interface LastInvoices {
  readonly usual: string | null;
  /** In the series that the month of the payment has for itself. */
  readonly of_month: string | null;
  /** At which the last rent of this amount was billed; none before there is one. */
  readonly rent_rate?: number | null;
}

export function lastInvoicesSql({
  day,
  amount,
}: {
  readonly day: string;
  readonly amount: number;
}) {
  const last = (prefix: string) =>
    `(SELECT max(day)::text FROM (${numbersGiven(`'${prefix}'`, `'${day.slice(0, 4)}'`)}) AS given)`;
  return sql<LastInvoices>`SELECT ${last(usualPrefix)} AS usual, ${last(monthlyPrefix(day))} AS of_month,
    (SELECT vat_rate::float8 FROM document, last_rent(third_party_id)
     WHERE nature = 'FACTURE_CLIENT' AND amount = ${amount} ORDER BY doc_date DESC LIMIT 1) AS rent_rate`;
}

/** What remarks on a movement go by. */
export const booksSql = (day: string) => sql<{
  /** The usual one of that day's sales. */
  readonly vat_rate: number;
  readonly has_loan_table: boolean;
  readonly sells_vouchers: boolean;
}>`SELECT CASE WHEN charges_vat('${day}') THEN usual_vat_rate()::float8 ELSE 0 END AS vat_rate,
    EXISTS (SELECT FROM commitment WHERE type = 'LOAN' AND source_doc_id IS NOT NULL) AS has_loan_table,
    EXISTS (SELECT FROM journal_entry_line WHERE account_code LIKE '4197%') AS sells_vouchers`;
