/*
 * Gathers what is known around a tax return into one object of facts, next to the cells that are
 * passed in. A single SQL statement computes all of `columns` over the lines of the period.
 * loadFacts then takes out the columns that only help it decide, works out from them whether the
 * past is unknown, and adds what the imported finders and the smaller queries below return. The
 * form's code and type decide which of these run; for other forms the fact is an empty list,
 * false, 0, null or undefined. The number of entries behind the return travels beside the facts,
 * not in them.
 */
import type { Reader } from "../core/database";
import { loadLaw } from "../core/law";
import { isReversed } from "../core/reversed";
import { loadCarriedAccruals } from "../entries/carried-accruals";
import { answerSql } from "../pieces/answers";
import { loadPiecesOf } from "../pieces/load";
import { findLateVat } from "../reconciliation/vat-penalties";
import type { Day } from "../records/days";
import { isInstalment } from "../records/declarations";
import { formsWithoutShares, saysItReplaces } from "../records/invoice-mentions";
import { add, toEuros } from "../records/money";
import type { FormCell } from "./cells";
import { chargedEquipment } from "./charged-equipment";
import { declaredTwice } from "./declared-twice";
import type { Filing } from "./filing";
import { bookedInFranchise, receivedOfReplaced, vatToGiveBack } from "./franchise";
import { hasImportsUnderWay } from "./imports-under-way";
import { neverPaid } from "./never-paid";
import { oddVat } from "./odd-vat";
import { type PaidBeyond, paidBeyond } from "./paid-beyond";
import { salesAcross } from "./regime-change";
import type { ReturnFacts } from "./return-facts";
import { dividendAccounts, tellsExemptDividends } from "./subsidiary-dividends";
import { untold } from "./told-before";
import { isSoldToUnion } from "./union-sales";
import { asksVatShare } from "./vat-share";
import { vatBeforeBalances, vatTakenOver } from "./vat-taken-over";
import { vatToDeduct } from "./vat-to-deduct";
import { wrongAnswer } from "./wrong-answers";

/**
 * Shape of the one row that the big query gives: the keys that ReturnFacts and `columns` have in
 * common, and the helpers that only loadFacts reads. A column under a name that ReturnFacts knows
 * is typed without being listed here. One under an unknown name has to be added here and taken out
 * in loadFacts, or it ends up in the facts untyped. The compiler can't check that the SQL gives
 * these types.
 */
type Known = Pick<ReturnFacts, Exclude<keyof ReturnFacts & keyof typeof columns, "last_return">> & {
  /** The company exists for longer than its books here. */
  readonly is_older: boolean;
  /** Balances taken over from there tell the VAT credit too, or that there was none. */
  readonly has_opening: boolean;
  /** Somebody else filed the return before, and the books don't hold its month. */
  readonly declared_elsewhere: boolean;
  /**
   * Declared anew because SQL gives null when no earlier return is found, where the facts have
   * undefined; loadFacts turns the one into the other.
   */
  readonly last_return: ReturnFacts["last_return"] | null;
  /**
   * Entries, not lines: one with two matching lines counts once. For the type TVA, a line must
   * move an account under 445 or carry a `base_ht`, so an entry between 401 and 512 without one
   * adds nothing. Lines that move 0 are left out for all types.
   */
  readonly entry_count: number;
};

/** In SQL, of the piece `van`: told to be one when it was bought or leased. */
const isVan =
  "van.metadata #>> '{qualification,rule_key}' IN ('vehicule_utilitaire', 'credit_bail_utilitaire')";

/** In SQL: what the vans cost that the company still had on a day of the period. */
const vansHeld = (day: "start_date" | "end_date") => `(
  SELECT coalesce(sum(acquisition_amount), 0)
  FROM period JOIN fixed_asset ON acquisition_date <= end_date AND coalesce(disposal_date > ${day}, true)
  JOIN document van ON van.id = source_doc_id
  WHERE period.id = $1 AND account_code LIKE '2182%' AND ${isVan})`;

/** In SQL, over settings. */
const hasPartners = "coalesce((SELECT legal_form <> ALL ($5) FROM settings), true)";

/** In SQL, over the lines that the form counts. */
const columns = {
  simplified_vat_ends: "simplified_vat_ends()",
  is_older: `coalesce((SELECT creation_date FROM company) <
    (SELECT min(start_date) FROM period WHERE type = 'EXERCICE' AND NOT managed_externally), true)`,
  has_opening: `EXISTS (SELECT 1 FROM journal_entry_header
    WHERE journal_code = 'AN' AND decision = 'APPROVED')`,
  // One that left VAT to pay left no credit.
  declared_elsewhere: `balance_before($1, '44551') >= 0 AND EXISTS (SELECT FROM period target JOIN period before
      ON before.type = target.type AND before.end_date = target.start_date - 1
    WHERE target.id = $1 AND before.managed_externally AND before.end_date >= books_begin()
      AND NOT EXISTS (SELECT FROM journal_entry_header
        WHERE entry_date BETWEEN before.start_date AND before.end_date
          AND source_doc_id IS NULL AND source_txn_id IS NULL))`,
  last_return: `(SELECT jsonb_build_object('label', metadata->>'label', 'state', CASE
        WHEN is_filed THEN 'filed'
        WHEN EXISTS (SELECT 1 FROM fiscal_declaration declaration
          WHERE declaration.period_id = period.id AND payload_json ? last.form_code
            AND submitted_at IS NOT NULL) THEN 'outdated'
        ELSE 'missing' END)
    FROM last_return($1, ARRAY(
      SELECT source->>'form'
      FROM form_cells($1, $2), jsonb_array_elements(rule->'sources') AS source), $4 = '3514') AS last
    JOIN period ON period.id = last.period_id)`,
  credit_in_books: "CASE WHEN $3 = 'TVA' THEN balance_before($1, '44567') ELSE 0 END",
  // Each correction tells the whole sum again, or takes off what was paid before.
  asked_before: `(SELECT payable + coalesce((payload_json->$4->'deja_verse'->>'amount')::numeric, 0)
    FROM fiscal_declaration
    WHERE period_id = $1 AND form_code = $4 AND submitted_at IS NOT NULL AND state <> 'ARCHIVED'
    ORDER BY created_at DESC LIMIT 1)`,
  paid_before: "paid_before($1, $4)",
  instalments_declared: "vat_instalments($1) IS NOT NULL",
  precedes_books: `(SELECT coalesce(CASE WHEN $4 = '3514' THEN compute_due_date($4, $1) END, end_date)
    < books_begin() FROM period WHERE id = $1)`,
  tax_due: `CASE WHEN $3 = 'LIASSE' THEN (
    SELECT (return_cells(balance.id, '2572')->'119'->>'amount')::numeric
    FROM period exercise JOIN period balance ON balance.end_date = exercise.end_date
    WHERE exercise.id = $1 AND balance.type = 'IS_SOLDE') END`,
  // The 15th of a quarter's last month may lie just after the exercise that it is for.
  instalments_filed: `CASE WHEN $4 = '2572' THEN coalesce((
    SELECT sum(payable) FROM period balance
    JOIN period exercise ON exercise.type = 'EXERCICE' AND exercise.end_date = balance.end_date
    JOIN period quarter ON date_trunc('quarter', quarter.end_date) + interval '2 months - 1 day'
      BETWEEN exercise.start_date AND exercise.end_date
    JOIN fiscal_declaration filed ON filed.period_id = quarter.id AND form_code = '2571'
      AND submitted_at IS NOT NULL AND state <> 'ARCHIVED'
    WHERE balance.id = $1), 0) ELSE 0 END`,
  reduced_rate_told: "(SELECT reduced_rate IS NOT NULL FROM settings)",
  reduced_rate_refused: `EXISTS (SELECT FROM settings, fiscal_settings told, period exercise
    WHERE reduced_rate IS FALSE AND exercise.type = 'EXERCICE' AND $6 BETWEEN start_date AND end_date
      AND (told.metadata #>> '{former,reduced_rate,until}')::date = start_date)`,
  unpaid_capital: "(SELECT unpaid FROM capital_held($6))",
  waiting_capital: "(SELECT waiting FROM capital_held($6))",
  untold_capital: `coalesce((SELECT capital FROM company, capital_held($6)
    WHERE NOT is_sole_trader() AND subscribed = 0 AND waiting = 0), 0)`,
  leaves_franchise: `coalesce((SELECT assujetti_tva AND tva_depuis BETWEEN start_date AND end_date
    FROM fiscal_settings, period WHERE period.id = $1), false)`,
  income_category: "(SELECT categorie_activite FROM settings WHERE regime_imposition = 'IR')",
  foreign_goods: `coalesce(bool_or(fiscal_metadata ->> 'type_operation_tva'
    IN ('acquisition_intracom', 'importation')), false)`,
  imports_told: `EXISTS (SELECT FROM fiscal_input
    WHERE period_id = $1 AND form_code = $4 AND cell_ref LIKE 'I_\\_BASE_HT')`,
  taxed_years: `CASE WHEN $4 = '2571' THEN (
    SELECT jsonb_agg(extract(year FROM taxed.end_date)::int ORDER BY back)
    FROM taxed_exercises($1) AS taxed) END`,
  has_cars: `$3 = 'LIASSE' AND (SELECT coalesce(sum(balance), 0) FROM form_lines($1, true)
    WHERE account_code LIKE '2182%' AND balance > 0) > ${vansHeld("start_date")}`,
  leased_cars: `coalesce(sum(movement) FILTER (WHERE account_code LIKE '6122%' AND NOT EXISTS (
    SELECT FROM journal_entry_header rent JOIN document van ON van.id = source_doc_id
    WHERE rent.id = header_id AND ${isVan})), 0)`,
  lacks_first_stock:
    "$3 = 'LIASSE' AND coalesce((SELECT lacks_first_stock(period) FROM period WHERE id = $1), false)",
  stock_counted:
    "(SELECT metadata #> '{counted,variation_stock}' IS NOT NULL FROM period WHERE id = $1)",
  has_partners: hasPartners,
  pays_staff: "coalesce(sum(movement) FILTER (WHERE account_code LIKE '641%'), 0) > 0",
  pays_managers: `coalesce((SELECT legal_form IN ('SARL', 'EURL', 'SELARL', 'SNC') FROM settings), false)
    AND coalesce(sum(movement) FILTER (WHERE account_code ~ '^64[14]'), 0) > 0`,
  tax_booked: "coalesce(sum(movement) FILTER (WHERE account_code ~ '^69[59]'), 0)",
  untaxed_rents: `coalesce(-sum(movement) FILTER (WHERE account_code LIKE '752%'
    AND fiscal_metadata ->> 'type_operation_tva' = 'autres_non_imposables'), 0)`,
  untold_dividends: `CASE WHEN EXISTS (SELECT FROM period exercise JOIN period asked ON asked.end_date = exercise.end_date
      WHERE asked.id = $1 AND exercise.type = 'EXERCICE' AND ${tellsExemptDividends("exercise.id")})
    THEN 0 ELSE coalesce(-sum(movement) FILTER (WHERE account_code ~ '${dividendAccounts}'), 0) END`,
  gifts: `coalesce((SELECT max(amount) FROM fiscal_input told JOIN period exercise ON exercise.id = period_id
      JOIN period asked ON asked.id = $1 AND asked.end_date = exercise.end_date
      WHERE (form_code, cell_ref) IN (('2033B', 'dons'), ('2053', 'HX'))),
    sum(movement) FILTER (WHERE account_code LIKE '6238%'), 0)`,
  mileage: `coalesce(sum(movement) FILTER (WHERE account_code LIKE '6251%' AND EXISTS (
    SELECT 1 FROM document JOIN journal_entry_header driven ON driven.source_doc_id = document.id
    WHERE driven.id = line.header_id AND document.metadata->>'type_od' = 'ik_bareme')), 0)`,
  provisions: `coalesce(-sum(movement) FILTER (
    WHERE account_code LIKE '15%' AND movement < 0 AND opening = 0), 0)`,
  // Opening balances name all accounts beside each other: those of a bank's loan, too.
  partners_interest: `coalesce(sum(movement) FILTER (WHERE account_code LIKE '661%' AND EXISTS (
    SELECT 1 FROM journal_entry_line lender JOIN journal_entry_header own ON own.id = lender.header_id
    WHERE own.id = line.header_id AND journal_code <> 'AN' AND lender.account_code LIKE '455%')), 0)`,
  // Their tax is declared with the year's last VAT, before the exercises that they were bought in are closed. Sole
  // traders are exempt from it.
  owes_vehicle_tax: `($4 = 'CA12' OR $4 = 'CA3' AND to_char($6::date, 'MM') = '12') AND ${hasPartners} AND balance_before($1, '2182')
    + coalesce(sum(movement) FILTER (WHERE account_code LIKE '2182%'), 0)
    > ${vansHeld("end_date")}`,
  vat_in_books: `coalesce(-sum(movement) FILTER (
    WHERE account_code ~ '^445[267]' AND account_code !~ '^445(67|68|78)'), 0)`,
  unrated_vat: `coalesce(-sum(movement) FILTER (WHERE movement <> 0 AND account_code ~ '^4457[^8]'
    AND fiscal_metadata ->> 'taux_tva' IS NULL
    AND charged_rate(header_id, -movement) IS NULL), 0)`,
  sold_without_invoice: `coalesce(-sum(movement) FILTER (WHERE account_code LIKE '757%' AND $3 = 'TVA' AND EXISTS (
    SELECT 1 FROM journal_entry_header own WHERE own.id = header_id AND source_txn_id IS NOT NULL)), 0)`,
  rents_in_franchise: `coalesce(-sum(movement) FILTER (WHERE account_code LIKE '752%' AND $3 = 'TVA' AND EXISTS (
    SELECT 1 FROM journal_entry_header own
    WHERE own.id = header_id AND source_txn_id IS NOT NULL AND charges_vat(entry_date))), 0)`,
  received_by_mistake: `coalesce((SELECT sum(item.amount * sign(txn.amount))
    FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
    JOIN bank_transaction txn ON txn.id = txn_id, period
    WHERE item.metadata->>'direct_category' = 'virement_par_erreur' AND $3 = 'TVA'
      AND period.id = $1 AND value_date <= end_date), 0)`,
  entry_count: `count(DISTINCT header_id) FILTER (WHERE movement <> 0
    AND ($3 <> 'TVA' OR account_code LIKE '445%' OR fiscal_metadata ? 'base_ht'))::int`,
} satisfies Readonly<Record<string, string>>;

/**
 * Each key becomes the column's name without quotes, so it must stay in lower case: PostgreSQL
 * folds other letters, and the row would no longer have the key that the type promises. All
 * expressions share one FROM without a GROUP BY, so a column of `line` may stand only inside an
 * aggregate or a subquery. Movements on income are negative here, which is why such sums are
 * negated: untaxed lines of -300 and -200 on 752 give `untaxed_rents` of 500.
 */
const selected = Object.entries(columns).map(([name, sql]) => `${sql} AS ${name}`);

/** What is known around a return, and how many entries are behind it: of one on VAT those that bear it. */
export async function loadFacts(
  tx: Reader,
  filing: Filing,
  cells: readonly FormCell[],
): Promise<{ readonly facts: ReturnFacts; readonly entryCount: number }> {
  const { period_id, code, form_type, end_date, members } = filing;
  // The expressions in `columns` refer to these parameters by number, so the order of the array is
  // shared with all of them: $1 period, $2 member forms, $3 form type, $4 form code, $5 legal
  // forms without shares, $6 end date. The same goes for the name `settings`, which several of
  // them read and which is computed once, as of the end date. The cars show how the parts combine:
  // with 30000 on 2182 and vans for 20000, more is held than the vans explain, so
  // `owes_vehicle_tax` can be true; with vans for 30000 it is not.
  const [known] = await tx.all<Known>(
    `WITH settings AS MATERIALIZED (SELECT * FROM settings_on($6))
     SELECT ${selected.join(", ")}
     FROM form_lines($1, false) AS line`,
    [period_id, members, form_type, code, formsWithoutShares, end_date],
  );
  // Aggregates without GROUP BY give one row even over no lines at all, where the coalesced sums
  // are 0 and `entry_count` is 0. An empty period therefore passes here like any other; the check
  // is there for the type, and would only fail if the query were given a GROUP BY or a HAVING.
  if (!known) throw new Error("Sums have a row, whatever they count");
  // All that stays in the rest goes into the facts under its SQL name, so a new helper column must
  // be named here too. `last_return` is taken out because its null is replaced below.
  const { is_older, has_opening, declared_elsewhere, last_return, entry_count, ...facts } = known;
  // Matches CA3 and CA12 but not 3514, so an instalment under that code skips the finders that
  // hang on this flag. `vat_taken_over` goes by the form type instead and doesn't depend on it.
  const isVatReturn = /^CA/.test(code);
  // Goes by the type, whereas `vat_before_balances` wants the exact code LIASSE_RSI and
  // `never_paid` takes any code that starts with CA or LIASSE. The three tests are not
  // interchangeable.
  const isAnnualReturn = form_type === "LIASSE";
  // Approved opening balances settle the question of an earlier VAT credit, unless the period just
  // before was declared elsewhere and its entries are not in the books. They settle it for VAT
  // only: an annual return with the same balances still counts its history as unknown.
  const isCreditTold = has_opening && !declared_elsewhere && isVatReturn;
  // The spread comes first, so a key set after it wins over a column of the same name. Each
  // condition stands before its await, which spares the query where the form has no use for it,
  // and the awaits run one after the other. For `history_unknown`, take a CA3 of an older company
  // without a last return: it is true without opening balances, false with them, and true again if
  // the month before was declared elsewhere. Leaving the franchise in this period makes it false
  // in any case. Instalments and formalities report 0 entries, whatever the query counted.
  return {
    facts: {
      ...facts,
      law: await loadLaw(tx),
      form_code: code,
      cells,
      end_date,
      last_return: last_return ?? undefined,
      history_unknown:
        !last_return &&
        !facts.leaves_franchise &&
        (is_older || declared_elsewhere) &&
        !isCreditTold,
      vat_taken_over: form_type === "TVA" ? await vatTakenOver(tx, end_date) : undefined,
      vat_before_balances:
        code === "LIASSE_RSI" ? await vatBeforeBalances(tx, period_id) : undefined,
      sold_to_union: code === "CA3" && (await soldToUnion(tx, period_id)),
      booked_in_franchise: isVatReturn ? await bookedInFranchise(tx, end_date) : [],
      billed_payouts: isVatReturn ? await billedPayouts(tx, end_date) : [],
      never_paid: /^(CA|LIASSE)/.test(code) ? await neverPaid(tx, filing) : [],
      odd_vat: isVatReturn ? await untold(tx, filing, await oddVat(tx, period_id)) : [],
      wrong_answer: isVatReturn ? await wrongAnswer(tx, period_id) : undefined,
      paid_beyond: isVatReturn ? await surplusToTell(tx, filing) : [],
      declared_twice: isVatReturn ? await declaredTwice(tx, period_id) : [],
      received_of_replaced: isVatReturn ? await receivedOfReplaced(tx, end_date) : [],
      vat_to_give_back: isVatReturn ? await vatToGiveBack(tx, period_id) : null,
      vat_to_deduct: facts.leaves_franchise && isVatReturn ? await vatToDeduct(tx) : undefined,
      asks_vat_share: isVatReturn && (await asksVatShare(tx, period_id, code)),
      imports_under_way: code === "CA3" && (await hasImportsUnderWay(tx, period_id)),
      late_vat: code === "CA12" ? await findLateVat(tx, "period.id", period_id) : [],
      charged_equipment: isAnnualReturn ? await chargedEquipment(tx, period_id, end_date) : [],
      carried: isAnnualReturn
        ? (await loadCarriedAccruals(tx)).filter(({ exercise_id }) => exercise_id === period_id)
        : [],
      later_credit_notes: isAnnualReturn ? await laterCreditNotes(tx, period_id) : 0,
      billed_anew_later: isAnnualReturn ? await billedAnewLater(tx, period_id) : 0,
      sales_across: isAnnualReturn ? await salesAcross(tx, period_id) : undefined,
      unplaced_accounts: isAnnualReturn ? await unplacedAccounts(tx, period_id, members) : [],
    },
    entryCount: isInstalment(code) || form_type === "FORMALITE" ? 0 : entry_count,
  };
}

/** What was paid too much is told once, but explains each time why a later invoice looks unpaid. */
async function surplusToTell(tx: Reader, filing: Filing): Promise<readonly PaidBeyond[]> {
  // Everything paid beyond what was due up to the end of the period, awaited or not; both kinds
  // are needed below, as only one of them can be dropped for having been told.
  const found = await paidBeyond(tx, filing.end_date);
  // The awaited ones are kept out of this call, so that an earlier return that told them can't
  // remove them.
  const own = await untold(
    tx,
    filing,
    found.filter(({ is_awaited }) => !is_awaited),
  );
  // Filters the first list instead of joining two, which keeps the order of paidBeyond. `includes`
  // compares by identity, so `untold` has to hand back the very objects that it was given: copies
  // would vanish here without an error. With A awaited, B told before and C new, `own` is C alone
  // and the result is A and C.
  return found.filter((one) => one.is_awaited || own.includes(one));
}

/**
 * Works in two steps: SQL narrows the period down to the documents behind its income lines, then
 * isSoldToUnion judges the loaded facts of each, which the entries alone don't tell.
 */
async function soldToUnion(tx: Reader, periodId: string): Promise<boolean> {
  // DISTINCT keeps an invoice with several income lines from being loaded more than once. Entries
  // without a document can't be judged and are left out. So are lines without a
  // `type_operation_tva`, as a comparison with null is not true in SQL.
  const untaxed = await tx.all<{ id: string }>(
    `SELECT DISTINCT source_doc_id AS id
     FROM form_lines($1, false) JOIN journal_entry_header header ON header.id = header_id
     WHERE account_code LIKE '7%' AND source_doc_id IS NOT NULL AND movement <> 0
       -- Private clients are billed with the VAT of their country.
       AND fiscal_metadata->>'type_operation_tva' <> 'vad_autre_em'`,
    [periodId],
  );
  const sales = await loadPiecesOf(tx, untaxed);
  // One such piece is enough, and a period without income documents gives false.
  return sales.some(({ facts }) => isSoldToUnion(facts));
}

/** Until somebody has answered for them, also those whose question was put off. */
const billedPayouts = (tx: Reader, until: Day) =>
  tx.all<ReturnFacts["billed_payouts"][number]>(
    `SELECT piece_name(document) AS name, document.id AS doc_id, amount FROM document
     WHERE stage IN ('posted', 'done') AND doc_date <= $1
       AND (blocking_reasons @> '[{"code": "payout_billed"}]'
         OR document.metadata->'skipped_blockings' @> '[{"code": "payout_billed"}]'
           AND ${answerSql("document", "payout_billed")} IS NULL)
     ORDER BY doc_date, document.id`,
    [until],
  );

/** Without VAT, as they are to be counted in the year of their sales. */
async function laterCreditNotes(tx: Reader, periodId: string): Promise<number> {
  // The window opens the day after the period ends and closes three months later, that day
  // included: for an exercise that ends on 31 December, from 1 January to 31 March. A credit note
  // of the last day itself belongs to the period and must not be counted again here.
  const notes = await tx.all<{ id: string }>(
    `SELECT document.id FROM document, period
     WHERE period.id = $1 AND nature = 'AVOIR_CLIENT' AND counts(document)
       AND doc_date > end_date AND doc_date <= end_date + interval '3 months'`,
    [periodId],
  );
  const pieces = await loadPiecesOf(tx, notes);
  // A piece that was not read as an invoice has no lines to add, so it counts for nothing instead
  // of failing.
  const lines = pieces.flatMap(({ facts }) => (facts.kind === "invoice" ? facts.lines : []));
  // Adds up in the unit of the money module and converts the total once, since the facts hold
  // plain euros.
  return toEuros(add(...lines.map(({ net }) => net)));
}

/**
 * What invoices after the period book as income in place of invoices of the period that were
 * reversed, less what the period already has on 418. It needs both documents to have a source
 * file, because the link between them is what the later file says about the earlier one.
 */
async function billedAnewLater(tx: Reader, periodId: string): Promise<number> {
  // The earlier invoice must be dated within the period and reversed, the later one dated after
  // it, and the later one's entry neither rejected nor reversed in turn. Credit minus debit makes
  // income positive. If the later invoices book 1000 on accounts under 7 and the 418 accounts
  // moved by 400, the result is 600; had they moved by 1200, `greatest` would give 0 and not -200.
  const sales = await tx.first<{ amount: number }>(
    `SELECT greatest(coalesce(sum(credit - debit), 0) - (
       SELECT coalesce(sum(movement), 0) FROM form_lines($1, false) WHERE account_code LIKE '418%'), 0) AS amount
     FROM period JOIN document former ON former.nature = 'FACTURE_CLIENT' AND former.stage = 'reversed'
       AND former.doc_date BETWEEN start_date AND end_date
     JOIN source_file told ON told.id = former.source_file_id
     JOIN document later ON later.nature = former.nature AND later.doc_date > end_date AND counts(later)
     JOIN source_file file ON file.id = later.source_file_id AND ${saysItReplaces("file", "told")}
     JOIN journal_entry_header header ON header.source_doc_id = later.id AND decision <> 'REJECTED'
       AND NOT ${isReversed("header.id")}
     JOIN journal_entry_line line ON header_id = header.id AND line.account_code LIKE '7%'
     WHERE period.id = $1`,
    [periodId],
  );
  // The sum gives a row even if nothing matches, with 0 in it; the fallback covers the type of
  // `first`.
  return sales?.amount ?? 0;
}

/** True for an account that no line of the balance sheet or of the result counts, of the forms in $1. */
export const isUnplaced = `NOT EXISTS (
  SELECT 1 FROM ref_fiscal_form_cell cell
  WHERE form_code = ANY ($1) AND form_code ~ '^(2033[AB]|205[0-3])$'
    AND EXISTS (SELECT 1 FROM jsonb_array_elements_text(rule->'prefixes') AS prefix
                WHERE account_code LIKE prefix || '%')
    AND NOT EXISTS (SELECT 1 FROM jsonb_array_elements_text(rule->'except') AS prefix
                    WHERE account_code LIKE prefix || '%'))`;

/** With a balance, they are missing from the return: books of other programs know more accounts. */
async function unplacedAccounts(
  tx: Reader,
  periodId: string,
  forms: readonly string[],
): Promise<string[]> {
  // `isUnplaced` reads the forms from $1, so they come first here and the period second, unlike in
  // the queries above. Accounts whose lines add up to 0 are dropped before the test. A cell with
  // the prefix 21 and the exception 218 takes 2154 but not 2182, which is then listed unless
  // another cell takes it. If none of the forms is a balance sheet or result that the pattern
  // knows, every account with a balance is listed.
  const found = await tx.all<{ account_code: string }>(
    `SELECT account_code FROM (
       SELECT account_code FROM form_lines($2, true)
       WHERE account_code ~ '^[1-7]' GROUP BY account_code HAVING sum(balance) <> 0) AS held
     WHERE ${isUnplaced} ORDER BY account_code`,
    [forms, periodId],
  );
  return found.map(({ account_code }) => account_code);
}
