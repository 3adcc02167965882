/*
 * Gathers what still keeps the books from being complete and describes each gap for the owner.
 * missingWork is a SQL union whose branches match by position, so a new branch has to give its six
 * columns in the order of the first. loadMissingWork wraps that union and joins each row back to
 * its document, movement, entry, asset or till to find a code, a name, an amount and a question.
 * refuseIncomplete passes the rows through missingFrom before a period closes. The SQL pieces lean
 * on each other's aliases: releasedVat only works where recon is in scope.
 */
import type { Reader } from "../core/database";
import { entryAmount } from "../core/entry-amount";
import { isInFormerBooks } from "../core/taken-over";
import { isUnbilled } from "../core/unbilled";
import { askedOfHabits } from "../records/blockings";
import { isPaidOnline } from "../records/sales-sources";
import { unreadyStages } from "../records/stages";
import type { MissingWork } from "./missing-work";
import { unbookedAssets } from "./unbooked-assets";
import { unexplainedCash } from "./unexplained-cash";

/** What the founder bought before the company is there counts on its first day. */
export const bookedDay = (day: string) => `CASE
  WHEN ${day} BETWEEN (SELECT founding_day() - interval '1 year') AND (SELECT founding_day())
  THEN (SELECT founding_day()) ELSE ${day} END`;

/**
 * What the books lack, a row each: `kind`, `id`, `document_id`, `first_day`, `last_day`,
 * `concerns_vat`. A statement that is understood is looked at movement by movement.
 */
export const missingWork = `
  SELECT 'piece' AS kind, document.id, document.id AS document_id,
    coalesce(span.first_day, doc_date) AS first_day,
    coalesce(span.last_day, ${bookedDay("doc_date")}) AS last_day,
    nature NOT IN ('BULLETIN_PAIE', 'AVIS_FISCAL', 'OPENING_BALANCES') AS concerns_vat
  FROM document LEFT JOIN LATERAL (
    SELECT min(value_date) AS first_day, max(value_date) AS last_day
    FROM bank_transaction txn
    WHERE nature = 'RELEVE_BANCAIRE' AND txn.document_id = document.id) span ON true
  WHERE stage IN ${unreadyStages}
    AND nature NOT IN ('ENGAGEMENT', 'FEC_IMPORT_MANIFEST', 'FEC_IMPORT_UPDATE')
    -- Deliveries count with their bill.
    AND NOT ${isUnbilled("document")}
  UNION ALL
  -- A closing of 1 April may have March's invoices.
  SELECT 'piece', id, id, least(doc_date, (blocking_reasons #>> '{0,details,context,sold_on}')::date),
    ${bookedDay("doc_date")}, true
  FROM document
  WHERE blocking_reasons IS NOT NULL AND nature <> 'RELEVE_BANCAIRE'
    AND stage NOT IN ${unreadyStages}
    AND (blocking_reasons @? '$[*].code ? (@ == "payment_method_undetermined"
        || @ == "posting_error" || @ == "accounting_blocked" || @ == "accounting_validation_rejected")'
      -- Its sale, and others, may count twice. What was billed for a payout asks that first, and the return names it.
      OR blocking_reasons #>> '{0,code}' IN ('${askedOfHabits.join("', '")}', 'sold_at_till',
        -- It says itself that its sum is wrong.
        'part_changed'))
  UNION ALL
  -- Equipment that came to light after its sale was approved, and VAT that the profit holds or lacks.
  SELECT 'piece', id, id, doc_date, doc_date, false
  FROM document WHERE blocking_reasons IS NOT NULL AND stage IN ('posted', 'done')
    AND blocking_reasons @? '$[*].code ? (@ == "asset_sold_pending"
      || @ == "booked_in_franchise" || @ == "taxed_in_franchise")'
  UNION ALL
  SELECT 'movement', txn.id, txn.document_id, value_date,
    value_date, true
  FROM (
    SELECT * FROM bank_transaction own WHERE header_id IS NULL AND NOT ${isInFormerBooks("own")}
    UNION ALL
    SELECT reversed.* FROM journal_entry_header reversal
    JOIN bank_transaction reversed ON reversed.header_id = reversal_of_header_id
    WHERE reversal_of_header_id IS NOT NULL AND decision = 'APPROVED') txn
  JOIN document statement ON statement.id = txn.document_id
  WHERE is_ready(statement)
  UNION ALL
  SELECT 'entry', header.id, source_doc_id, entry_date, entry_date,
    -- An invoice belongs to its return even while its VAT waits for the payment.
    journal_code IN ('AC', 'VE') OR EXISTS (
      SELECT 1 FROM journal_entry_line WHERE header_id = header.id AND account_code LIKE '445%')
  FROM journal_entry_header header WHERE decision = 'PENDING'
    -- Once approved, a piece is no longer asked how it was paid.
    AND NOT EXISTS (SELECT 1 FROM document WHERE document.id = source_doc_id
      AND blocking_reasons @? '$[*].code ? (@ == "payment_method_undetermined")')
  UNION ALL
  SELECT CASE WHEN bank_account_id IS NULL THEN 'month' ELSE 'statement' END,
    coalesce(bank_account_id, exercise_id), NULL, first_day, last_day, true
  FROM missing_months()
  UNION ALL
  SELECT 'equipment', id, NULL, end_date, end_date, false FROM (${unbookedAssets}) unbooked
  UNION ALL
  SELECT 'till', id, document_id, day, day, true FROM (${unexplainedCash}) cash`;

/** VAT that the payment of services makes due, below zero where it is deducted. */
const releasedVat = `
  SELECT round(sum(item.amount / abs(paid.amount) * (
    SELECT sum(credit - debit) FROM journal_entry_line JOIN journal_entry_header own
      ON own.id = header_id
    WHERE source_doc_id = paid.id AND source_txn_id IS NULL AND own.decision <> 'REJECTED'
      AND account_code LIKE '4458%')), 2)
  FROM reconciliation_item item JOIN document paid ON paid.id = doc_id
  WHERE group_id = recon.id AND paid.amount <> 0`;

/** In SQL: "REMISE CB DU 29/06" */
const ofTerminal = "'\\m(remises?|rem) ?(cb|cartes?)\\M'";

/** Everything that the books lack, the oldest first. */
export function loadMissingWork(tx: Reader): Promise<MissingWork[]> {
  // The first matching case decides the code of a movement. Reconciled with a piece that isn't
  // ready, it is accounting_blocked; reconciled without an entry, posting_error; otherwise its
  // sign decides, so -50 is unreconciled_outflow and 50 unreconciled_inflow. recon is joined only
  // while the movement has no entry, so one whose entry was reversed falls through to the sign. A
  // piece takes its first question other than accounting_validation_pending, or extraction_failed
  // if it has none. The lateral joins stop at one row, which keeps a gap from being listed twice.
  // Rows without a first day come last, and the id settles ties.
  return tx.all(
    `SELECT kind, missing.id, missing.document_id, first_day, last_day, concerns_vat,
       CASE kind
         WHEN 'movement' THEN CASE
           WHEN unread.id IS NOT NULL THEN 'accounting_blocked'
           WHEN recon.id IS NOT NULL THEN 'posting_error'
           WHEN txn.amount < 0 THEN 'unreconciled_outflow' ELSE 'unreconciled_inflow' END
         WHEN 'entry' THEN 'accounting_validation_pending'
         WHEN 'month' THEN 'month_missing'
         WHEN 'statement' THEN 'statement_missing'
         WHEN 'equipment' THEN 'equipment_unbooked'
         WHEN 'till' THEN 'cash_unexplained'
         ELSE coalesce(question->>'code', 'extraction_failed') END AS code,
       CASE kind
         WHEN 'movement' THEN txn.label
         WHEN 'entry' THEN header.label
         WHEN 'month' THEN ''
         WHEN 'statement' THEN (SELECT account_name(account) FROM bank_account account WHERE id = missing.id)
         WHEN 'equipment' THEN equipment.leaving
         WHEN 'till' THEN CASE WHEN missing.document_id IS NULL THEN 'Caisse' ELSE piece_name(document) END
         ELSE piece_name(document) END AS name,
       CASE kind WHEN 'movement' THEN txn.amount
         WHEN 'entry' THEN coalesce(abs(paid.amount), ${entryAmount("header")})
         WHEN 'equipment' THEN equipment.amount
         WHEN 'till' THEN cash.amount
         ELSE document.amount END AS amount,
       cash.waiting,
       CASE kind
         WHEN 'piece' THEN question->>'description'
         WHEN 'movement' THEN CASE
           WHEN unread.id IS NOT NULL THEN
             'attend la pièce «\u00a0' || unread.name || '\u00a0», qui reste à compléter.'
           WHEN locked.id IS NOT NULL THEN
             'attend la réouverture de «\u00a0' || (locked.metadata->>'label') || '\u00a0».'
           WHEN recon.id IS NOT NULL THEN
             'est rapproché, mais son écriture ne peut pas être passée.'
           WHEN uncounted.id IS NOT NULL THEN
             'reste à expliquer. La clôture de caisse de ces jours n’est pas encore là\u00a0? Ajoutez-la aux pièces.'
           WHEN aside.name IS NOT NULL THEN
             'reste à expliquer. Vous avez dit que les ventes de «\u00a0' || aside.name || '\u00a0» sont aussi ailleurs\u00a0: si elles n’y sont pas, '
             || 'corrigez cette réponse (paramètres, «\u00a0Informations\u00a0», «\u00a0Caisse et encaissements\u00a0»).' END END AS question,
       locked.id AS locked_by,
       CASE WHEN locked.id IS NOT NULL THEN (${releasedVat})
         ELSE (question #>> '{details,context,vat}')::numeric END AS vat,
       question #> '{resolution_schema,choices}' AS choices,
       CASE WHEN kind = 'piece' AND question->>'code' IN ('${askedOfHabits.join("', '")}')
         THEN question #>> '{about,0}' END AS asked_alike
     FROM (${missingWork}) missing
     LEFT JOIN (${unbookedAssets}) equipment ON kind = 'equipment' AND equipment.id = missing.id
     LEFT JOIN (${unexplainedCash}) cash ON kind = 'till' AND cash.id = missing.id
     LEFT JOIN document ON document.id = missing.document_id
     LEFT JOIN LATERAL (
       SELECT question FROM jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' <> 'accounting_validation_pending' LIMIT 1) asked ON true
     LEFT JOIN bank_transaction txn ON kind = 'movement' AND txn.id = missing.id
     -- The last week of a month often ends in the next one.
     LEFT JOIN LATERAL (
       SELECT id FROM sales_source till WHERE missing.kind = 'movement' AND txn.amount > 0 AND txn.label ~* ${ofTerminal} AND till.kind = 'till'
         AND (SELECT max(sold_until) FROM document WHERE sales_source_id = till.id AND counts(document)) < txn.value_date - 1
       LIMIT 1) uncounted ON true
     -- Put aside for a till that has other sales, a statement leaves its payouts to nobody.
    LEFT JOIN LATERAL (
      SELECT piece_name(statement) AS name FROM document statement
      WHERE kind = 'movement' AND txn.amount > 0 AND statement.stage IN ('rejected', 'reversed')
        AND statement.metadata #>> '{answers,sales_told_twice,answer}' = 'reject'
        AND txn.value_date BETWEEN coalesce(sold_from, sold_until - 31) AND sold_until + 7
        -- The bank's terminal pays out nothing that was sold online.
        AND (txn.label !~* ${ofTerminal} OR NOT EXISTS (
          SELECT FROM sales_source own WHERE own.id = statement.sales_source_id AND ${isPaidOnline}))
        -- The till's own money: what is left to pay there takes it.
        AND txn.amount > coalesce((
          SELECT sum(left_to_pay) FROM sales_source own
          JOIN document paper ON source_says(own, paper.sales_source_id, statement.sold_until) = 'same' AND counts(paper)
            AND paper.sold_until BETWEEN sold_since(statement) AND statement.sold_until + 31
          JOIN v_open_doc_balance balance ON balance.id = paper.id AND left_to_pay > 0
          WHERE own.id = statement.sales_source_id), 0)
      ORDER BY sold_until, statement.id LIMIT 1) aside ON true
    -- One whose entry was taken back has to be explained anew.
     LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id AND txn.header_id IS NULL
     LEFT JOIN journal_entry_header header ON kind = 'entry' AND header.id = missing.id
     LEFT JOIN bank_transaction paid ON paid.id = header.source_txn_id
     LEFT JOIN LATERAL (
       SELECT document.id, doc_date, piece_name(document) AS name,
         blocking_reasons @? '$[*].code ? (@ == "period_mismatch")' AS is_locked
       FROM reconciliation_item JOIN document ON document.id = doc_id
       WHERE group_id = recon.id AND stage IN ${unreadyStages}
       ORDER BY item_no LIMIT 1) unread ON true
     LEFT JOIN LATERAL (
       SELECT id, metadata FROM period
       WHERE recon.id IS NOT NULL AND (unread.id IS NULL OR unread.is_locked)
         AND type = 'TVA' AND stage = 'closed'
         AND coalesce(unread.doc_date, first_day) BETWEEN start_date AND end_date LIMIT 1) locked ON true
     ORDER BY first_day NULLS LAST, kind DESC, missing.id`,
  );
}
