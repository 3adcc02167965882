import type { Reader } from "../core/database";
import type { Day } from "../records/days";
import type { DepositsCounted, InvoicesCounted, SourceKind } from "../records/sales-sources";
import type { ToldMeans } from "../records/takings";
import { cashTold, isOfCustomer } from "../takings/sources-around";

interface Sold {
  readonly id: string;
  readonly name: string;
  /** It may have been put aside, since another paper counts the same sales. */
  readonly is_counted: boolean;
  /** Below zero where it was given back. */
  readonly amount: number;
  /** All that came for it by bank, also beyond its amount. */
  readonly paid: number;
  readonly paid_on: Day | null;
}

/** What adds up sales: of a till, a card service, a platform or a shop. */
export interface SoldInAll extends Sold {
  readonly source: string;
  readonly kind: SourceKind;
  readonly since: Day;
  readonly until: Day;
  readonly cash: number;
  readonly means: ToldMeans;
  /** Whose sales it was said to tell once more, or not: with a paper of that one. */
  readonly holder: {
    readonly says: "same" | "other";
    readonly name: string;
    readonly doc_id: string;
  } | null;
  readonly invoices: InvoicesCounted | null;
  readonly deposits: DepositsCounted | null;
}

/** An invoice, a deposit or a credit note that a customer got. */
export interface SoldToOne extends Sold {
  /** What of it never passed the bank. */
  readonly cash: number;
  readonly is_deposit: boolean;
  readonly day: Day;
  readonly term: Day | null;
  readonly label: string | null;
  /** What counts it, where it was put aside. */
  readonly source: string | null;
  /** Of one that was put aside. */
  readonly owed: number;
}

/** What the books count as sold in a period and the month before, and what customers paid for it. */
export interface SoldAndPaid {
  readonly since: Day;
  readonly until: Day;
  readonly added_up: readonly SoldInAll[];
  readonly billed: readonly SoldToOne[];
  /** Money that nobody has explained yet, or what is left of it. */
  readonly unexplained: number;
  /** Told as other income, without a piece: it may have been for these sales. */
  readonly other_income: number;
}

/** In SQL: put aside, since another paper counts the same sales. */
export const isAside = (piece: string, code: string) =>
  `${piece}.stage IN ('rejected', 'reversed') AND ${piece}.metadata #>> '{answers,${code},answer}' = 'reject'`;

export const soldAndPaid = (tx: Reader, periodId: string) =>
  tx.first<SoldAndPaid>(
    `WITH span AS MATERIALIZED (
       SELECT (date_trunc('month', start_date) - interval '1 month')::date AS since, end_date AS until
       FROM period WHERE id = $1
     ), added_up AS MATERIALIZED (
       SELECT paper.id, piece_name(paper) AS name, counts(paper) AS is_counted, paper.amount,
         told.paid, told.paid_on, greatest(told.cash, printed.cash, 0) AS cash,
         own.id AS source, own.kind, days.since, sold_until AS until,
         means, holder, source_says(own, 'invoices', sold_until) AS invoices, source_says(own, 'deposits', sold_until) AS deposits
       FROM span JOIN document paper ON sold_until >= span.since AND paper.doc_date <= span.until + 62
       JOIN sales_source own ON own.id = sales_source_id
       CROSS JOIN LATERAL (SELECT sold_since(paper) AS since) AS days
       CROSS JOIN LATERAL closing_means(paper) AS means
       CROSS JOIN LATERAL (
         SELECT coalesce(sum(sign(txn.amount) * item.amount), 0) AS paid, max(value_date) AS paid_on,
           sum(item.amount) FILTER (WHERE txn.id IS NULL) AS cash
         FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
         LEFT JOIN bank_transaction txn ON txn.id = txn_id WHERE doc_id = paper.id) AS told
       LEFT JOIN LATERAL (SELECT ${cashTold} AS cash FROM source_file WHERE id = paper.source_file_id) AS printed ON true
       LEFT JOIN LATERAL (
         SELECT jsonb_build_object('says', says, 'name', piece_name(other), 'doc_id', other.id) AS holder
         FROM sales_source another CROSS JOIN LATERAL (SELECT source_says(own, another.id, paper.sold_until) AS says) AS told
         CROSS JOIN LATERAL (
           SELECT * FROM document WHERE sales_source_id = another.id AND counts(document)
             AND sold_until BETWEEN span.since AND span.until + 31 ORDER BY sold_until DESC, id LIMIT 1) AS other
         WHERE says IS NOT NULL ORDER BY says = 'same' DESC, other.sold_until DESC LIMIT 1) AS held ON true
       WHERE days.since <= span.until AND (counts(paper) OR ${isAside("paper", "sales_told_twice")})
     ), billed AS MATERIALIZED (
       SELECT invoice.id, piece_name(invoice) AS name, counts(invoice) AS is_counted, way * invoice.amount AS amount,
         way * (invoice.amount - coalesce(left_to_pay, invoice.amount)) AS paid, balance.paid_on,
         way * coalesce((SELECT sum(item.amount) FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
           WHERE doc_id = invoice.id AND txn_id IS NULL), 0) AS cash,
         invoice.nature = 'ACOMPTE_CLIENT' AS is_deposit, invoice.doc_date AS day, invoice.due_date AS term, invoice.label,
         paper.sales_source_id AS source, coalesce(held.open_balance, 0) AS owed
       FROM span JOIN document invoice ON invoice.doc_date BETWEEN span.since AND span.until AND ${isOfCustomer("invoice")}
       CROSS JOIN LATERAL (SELECT CASE invoice.nature WHEN 'AVOIR_CLIENT' THEN -1 ELSE 1 END AS way) AS direction
       LEFT JOIN v_open_doc_balance balance ON balance.id = invoice.id
       LEFT JOIN v_counted_invoice held ON held.id = invoice.id
       LEFT JOIN document paper ON NOT counts(invoice) AND paper.id = invoice.metadata #>> '{answers,invoices_counted,about,0}'
       WHERE counts(invoice) OR ${isAside("invoice", "invoices_counted")}
     ), moved AS MATERIALIZED (
       SELECT txn.amount - coalesce((SELECT sum(amount) FROM reconciliation_item WHERE group_id = recon.id), 0) AS rest,
         recon.id AS told FROM span JOIN bank_transaction txn ON value_date BETWEEN span.since AND span.until
         AND txn.amount > 0 LEFT JOIN reconciliation_group recon ON txn_id = txn.id
     )
     SELECT since, until,
       (SELECT coalesce(jsonb_agg(one ORDER BY until, id), '[]') FROM added_up AS one) AS added_up,
       (SELECT coalesce(jsonb_agg(one ORDER BY day, id), '[]') FROM billed AS one) AS billed,
       (SELECT coalesce(sum(greatest(rest, 0)), 0) FROM moved) AS unexplained,
       (SELECT coalesce(sum(item.amount), 0) FROM moved JOIN reconciliation_item item ON group_id = told AND role = 'DIRECT'
        JOIN ref_fiscal_category ON category_type = 'accounting_category' AND code = item.metadata->>'direct_category'
        WHERE counter_account_code LIKE '7%') AS other_income
     FROM span`,
    [periodId],
  );
