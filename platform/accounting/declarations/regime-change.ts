import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Day } from "../records/days";

/** Sales that were billed under one regime and paid under the next, in euros without VAT. */
export interface SalesAcross {
  readonly since: Day;
  /** Unpaid when the micro regime ended, which counts what came in. */
  readonly never_taxed: number;
  /** Paid in the first year of the micro regime, and taxed when they were billed. */
  readonly taxed_twice: number;
}

/** Of the first exercise after a change alone: each sale is taxed once. */
export const salesAcross = (tx: Reader, periodId: string): Promise<SalesAcross | undefined> =>
  tx.first(
    `WITH changed AS MATERIALIZED (
       SELECT start_date, end_date, now.regime_fiscal <> 'MICRO' AS leaves_micro
       FROM period, settings_on(end_date) AS now, settings_on(start_date - 1) AS before
       WHERE period.id = $1 AND (now.regime_fiscal = 'MICRO') <> (before.regime_fiscal = 'MICRO')
         -- Who goes on counting what was paid lacks nothing.
         AND (is_taxed_on_accruals(end_date) OR is_taxed_on_accruals(start_date - 1)))
     SELECT start_date AS since,
       coalesce(sum(net * (1 - paid_before / amount)) FILTER (WHERE leaves_micro), 0) AS never_taxed,
       coalesce(sum(net * paid_within / amount) FILTER (WHERE NOT leaves_micro), 0) AS taxed_twice
     FROM changed
     CROSS JOIN LATERAL (
       SELECT document.id, document.amount, min(entry_date) AS billed, sum(credit - debit) AS net
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       JOIN document ON document.id = source_doc_id
       WHERE journal_code = 'VE' AND entry_date < start_date AND decision = 'APPROVED'
         AND is_turnover(account_code) AND NOT ${isReversed("header.id")} AND document.amount <> 0
       GROUP BY document.id) AS sale
     CROSS JOIN LATERAL (
       SELECT coalesce(sum(payment.amount) FILTER (WHERE day < start_date), 0) AS paid_before,
         coalesce(sum(payment.amount) FILTER (WHERE day BETWEEN start_date AND end_date), 0) AS paid_within
       FROM v_doc_payment payment JOIN reconciliation_group settled ON settled.id = group_id
       LEFT JOIN bank_transaction txn ON txn.id = txn_id
       CROSS JOIN LATERAL coalesce(value_date, (settled.metadata->>'paid_on')::date, billed) AS day
       WHERE doc_id = sale.id) AS payments
     GROUP BY start_date`,
    [periodId],
  );
