/*
 * Reads what the closing entries of an exercise are worked out from: tax owed, dividends,
 * accruals, stock, loans, bills that reach into another year, sales at a till and contributions
 * booked as taxes. loadYearEnd awaits one loader after another and returns their results under the
 * names that WorkFacts uses, so that loadFacts can spread them into its own result. The loaders
 * written here look at open exercises, apart from loadLoans, which isn't bound to a year, and
 * several wait until the exercise has ended. Where a rule is shared with other modules it is
 * called from there, as SQL text or as a filter on the rows.
 */
import type { Reader } from "../core/database";
import { tellsExemptDividends } from "../declarations/subsidiary-dividends";
import { loadCarriedAccruals } from "../entries/carried-accruals";
import { asksContributions, otherTaxes } from "../entries/rules/tax-notice";
import { latestBill } from "../manual-entries/prepaid-charges";
import { type BillOfYear, notSetAside, type SetAside } from "../manual-entries/set-aside";
import type { TaxNoticeFacts } from "../pieces/facts";
import type { ExerciseStock, Loan, WorkFacts } from "./facts";

/**
 * Picked from WorkFacts so that the two can't drift apart. A further fact needs its key here and a
 * loader in loadYearEnd; with only one of them, the object no longer fits the type.
 */
type YearEnd = Pick<
  WorkFacts,
  | "taxOwed"
  | "dividendsTold"
  | "carried"
  | "stock"
  | "loans"
  | "timedBills"
  | "soldAtTill"
  | "contributionsAsTaxes"
>;

/** What the entries of a year’s end follow from. */
export const loadYearEnd = async (tx: Reader): Promise<YearEnd> => ({
  taxOwed: await loadTaxOwed(tx),
  dividendsTold: await loadDividendsTold(tx),
  carried: await loadCarriedAccruals(tx),
  stock: await loadStock(tx),
  loans: await loadLoans(tx),
  timedBills: await loadTimedBills(tx),
  soldAtTill: await loadSoldAtTill(tx),
  contributionsAsTaxes: await loadContributionsAsTaxes(tx),
});

/** The boxes of a return take long to work out: only a tax that was computed, or that somebody told of, needs them. */
const loadTaxOwed = (tx: Reader) =>
  tx.all<YearEnd["taxOwed"][number]>(`
  SELECT exercise.id AS exercise_id, coalesce(tax.amount, 0) AS amount
  FROM period exercise JOIN period declared
    ON declared.type = 'IS_SOLDE' AND declared.end_date = exercise.end_date
  CROSS JOIN LATERAL (
    SELECT sum(amount) AS amount FROM form_cell_values(declared.id, '2572') WHERE cell_ref = '119') AS tax
  WHERE exercise.type = 'EXERCICE' AND exercise.stage = 'open' AND exercise.end_date < current_date
    AND NOT exercise.managed_externally AND (exercise.metadata ? 'tax' OR EXISTS (
      SELECT 1 FROM fiscal_input WHERE period_id IN (exercise.id, declared.id)
      UNION ALL SELECT 1 FROM document WHERE metadata->>'type_od' = 'impot_societes'
        AND doc_date = exercise.end_date AND metadata ? 'tax'))`);

/**
 * The fragment from tellsExemptDividends is given the column name of this query, so it is tested
 * against each open exercise in turn.
 */
const loadDividendsTold = async (tx: Reader) =>
  (
    await tx.all<{ id: string }>(
      `SELECT id FROM period WHERE type = 'EXERCICE' AND stage = 'open' AND ${tellsExemptDividends("period.id")}`,
    )
  ).map(({ id }) => id);

/**
 * Exercises that have begun, open and taxed on accruals. NULL under first means that no opening
 * stock is lacking, and under held that the year is still running. But jsonb_agg over no rows is
 * NULL as well, so a stock that turns out empty can't be told from one that wasn't asked for. What
 * somebody counted by hand comes from the metadata, NULL if there is none.
 */
const loadStock = (tx: Reader) =>
  tx.all<ExerciseStock>(`
  SELECT id AS exercise_id,
    CASE WHEN lacks_first_stock(period) THEN (SELECT jsonb_agg(held) FROM stock_held(start_date) AS held) END AS first,
    CASE WHEN end_date < current_date THEN (SELECT jsonb_agg(held) FROM stock_held(end_date) AS held) END AS held,
    metadata #> '{counted,variation_stock}' AS counted
  FROM period
  WHERE type = 'EXERCICE' AND stage = 'open' AND start_date <= current_date AND NOT managed_externally
    AND is_taxed_on_accruals(end_date)`);

/**
 * Loans with at least one instalment that bears interest. The days are the due dates in order,
 * preceded by the start date only if it lies before the first of them: a start on 15 January with
 * payments on 15 February and 15 March gives three days, a start on 15 February gives two.
 * Interest is keyed by due date and leaves out instalments without a date or without positive
 * interest, so a day may have no entry.
 */
const loadLoans = (tx: Reader) =>
  tx.all<Loan>(`
  SELECT label, ARRAY(
      SELECT (extract_json->>'date_debut')::date FROM document JOIN source_file file ON file.id = source_file_id
      WHERE document.id = source_doc_id AND (extract_json->>'date_debut')::date < min(commitment_schedule.due_date))
      || array_agg(due_date ORDER BY due_date) AS days,
    (SELECT jsonb_object_agg(paid->>'date_echeance', (paid->>'montant_interets')::numeric)
     FROM document JOIN source_file file ON file.id = source_file_id
     CROSS JOIN jsonb_path_query(extract_json,
       '$.echeances[*] ? (@.montant_interets > 0 && exists(@.date_echeance))') AS paid
     WHERE document.id = source_doc_id) AS interest
  FROM commitment JOIN commitment_schedule ON commitment_id = commitment.id
  WHERE type = 'LOAN' AND status <> 'CANCELLED' AND EXISTS (
    SELECT 1 FROM document JOIN source_file file ON file.id = source_file_id
    WHERE document.id = source_doc_id AND extract_json @? '$.echeances[*].montant_interets ? (@ > 0)')
  GROUP BY commitment.id, label`);

/** In SQL: those whose bills may be for another one. */
const withYears = `
  WITH year AS MATERIALIZED (
    SELECT id, start_date, end_date FROM period
    WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally AND end_date < current_date
      AND is_taxed_on_accruals(end_date))`;

/**
 * Both queries begin with withYears and so cover the same ended exercises, which lets notSetAside
 * hold bills against entries by exercise_id.
 */
const loadTimedBills = async (tx: Reader) =>
  notSetAside(await loadBillsOfYears(tx), await loadSetAside(tx));

/**
 * Finds entries that already move a charge or an income to another year. Only the side that sets
 * aside is taken: debit for 486 and 418, credit for 487 and 408. The amount and kind come from the
 * lines in classes 6 and 7 on the opposite side: 486 debited with 300.00 against 613000 credited
 * gives kind 613, 300.00, not late. The party is known only if the lines name exactly one, and
 * entries with a known party come first.
 */
const loadSetAside = (tx: Reader) =>
  tx.all<SetAside>(`${withYears}
  SELECT exercise_id, is_late, left(account_code, 3) AS kind, abs(sum(debit - credit)) AS amount, party
  FROM year JOIN standing_entries() header ON exercise_id = year.id
  CROSS JOIN LATERAL (
    SELECT account_code ~ '^4[01]8' AS is_late, debit > 0 AS is_debited,
      CASE WHEN count(DISTINCT third_party_id) = 1 THEN min(third_party_id) END AS party
    FROM journal_entry_line WHERE header_id = header.id AND account_code ~ '^4(86|87|08|18)'
      -- The other side takes those of the year before back.
      AND (debit > 0) = (account_code ~ '^4(86|18)')
    GROUP BY 1, 2) AS aside
  JOIN journal_entry_line other ON other.header_id = header.id AND (other.debit > 0) <> is_debited
  WHERE account_code ~ '^[67]'
  GROUP BY header.id, exercise_id, is_late, kind, party
  ORDER BY party IS NULL, header.id`);

/**
 * A bill of the year stays if its period ends after the year or has no end; a late one, dated up
 * to latestBill days after the end, stays if its period began by then. For a year to 31 December,
 * an insurance until 31 October next counts, one until 31 December doesn't. Charges come from
 * entries in the year, or for late bills from those outside it. A sale of 1,200.00 with 300.00
 * written off has given_up 0.25, so three quarters remain. The hint's dates are compared as text
 * and have to be year first.
 */
const loadBillsOfYears = (tx: Reader) =>
  tx.all<BillOfYear>(`${withYears}
  SELECT year.id AS exercise_id, end_date, is_late, document.third_party_id AS party,
    piece_name(document) AS name,
    document.amount, (hint->>'montant_periode')::numeric AS each, lower(hint->>'frequence') AS frequency,
    hint->>'date_debut_estimee' AS first, hint->>'date_fin_estimee' AS last, charges
  FROM year JOIN document ON doc_date BETWEEN start_date AND end_date + ${latestBill}
    AND nature ~ '^(FACTURE_|AVOIR_|FRAIS)' AND counts(document)
  JOIN source_file file ON file.id = source_file_id
  CROSS JOIN LATERAL (SELECT doc_date > end_date AS is_late, extract_json->'engagement_hint' AS hint) told
  -- What the year has lost of a sale is no income of the next one either.
  CROSS JOIN LATERAL (
    SELECT coalesce(sum(credit - debit) / document.amount, 0) AS given_up
    FROM journal_entry_line line JOIN standing_entries() header ON header.id = header_id
    WHERE settled_doc_id = document.id AND exercise_id = year.id AND EXISTS (
      SELECT FROM journal_entry_line loss WHERE loss.header_id = header.id AND account_code LIKE '654%')) lost
  CROSS JOIN LATERAL (
    SELECT jsonb_agg(jsonb_build_object('account', account_code, 'amount', (debit - credit) * (1 - given_up))) AS charges
    FROM standing_entries() header JOIN journal_entry_line ON header_id = header.id
    WHERE source_doc_id = document.id AND (exercise_id = year.id) <> is_late
      -- Goods that are left count as stock.
      AND (account_code ~ '^(6[1-5]|70[4-68]|75[12])' OR is_late AND account_code ~ '^60[4-6]')) booked
  WHERE hint->>'date_debut_estimee' IS NOT NULL AND charges IS NOT NULL AND CASE WHEN is_late
    THEN hint->>'date_debut_estimee' <= end_date::text
    ELSE coalesce(hint->>'date_fin_estimee' > end_date::text, true) END
  ORDER BY doc_date, document.id`);

/**
 * One line on an account starting with 706, from a counted document whose party is_of_till()
 * accepts, is enough for an ended exercise to be listed; EXISTS keeps its id from coming twice.
 */
const loadSoldAtTill = async (tx: Reader) =>
  (
    await tx.all<{ id: string }>(
      `SELECT id FROM period WHERE type = 'EXERCICE' AND stage = 'open' AND end_date < current_date AND EXISTS (
         SELECT FROM third_party party JOIN document closing ON third_party_id = party.id
         JOIN journal_entry_header header ON source_doc_id = closing.id AND exercise_id = period.id
         JOIN journal_entry_line ON header_id = header.id AND account_code LIKE '706%'
         WHERE is_of_till(party.name) AND counts(closing))`,
    )
  ).map(({ id }) => id);

/**
 * The result row together with the two texts that asksContributions decides by.
 */
type Notice = YearEnd["contributionsAsTaxes"][number] & Pick<TaxNoticeFacts, "tax" | "authority">;

/**
 * SQL narrows the rows to approved lines of tax notices on the account otherTaxes, and
 * asksContributions then decides on the notice's texts, so the rule stays in one place. coalesce
 * makes absent texts empty, so the filter doesn't meet NULL.
 */
const loadContributionsAsTaxes = async (tx: Reader) =>
  (
    await tx.all<Notice>(
      `SELECT exercise_id, debit - credit AS amount, coalesce(extract_json->>'type_impot', '') AS tax,
         coalesce(extract_json->>'organisme_emetteur', '') AS authority
       FROM journal_entry_line JOIN standing_entries() header ON header.id = header_id
       JOIN period ON period.id = exercise_id AND stage = 'open' AND end_date < current_date
       JOIN document ON document.id = source_doc_id AND nature = 'AVIS_FISCAL'
       JOIN source_file file ON file.id = source_file_id
       WHERE account_code = $1 AND decision = 'APPROVED'`,
      [otherTaxes],
    )
  ).filter(asksContributions);
