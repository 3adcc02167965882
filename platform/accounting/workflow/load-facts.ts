/*
 * Collects from the database what the plan of accounting work is derived from and hands it over as
 * one WorkFacts object, which leftInYear for instance passes on to allActions. loadFacts reads the
 * missing work first, since the periods are loaded with it and its ids keep softer matters about
 * the same piece out of the list. After that it runs the SQL constants below, along with loaders
 * from other modules, all on the same Reader. Column aliases become property names and the row
 * types are only asserted, so the compiler doesn't notice when an alias and its property drift
 * apart. Some conditions are SQL fragments spliced in from other modules, so that the same rule
 * holds here and there.
 */
import { billedAccounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { loadLaw } from "../core/law";
import { isReversed } from "../core/reversed";
import { isInFormerBooks } from "../core/taken-over";
import { untoldVatToGiveBack } from "../declarations/franchise";
import { owesUnionStatement } from "../declarations/union-sales";
import { vatToDeduct } from "../declarations/vat-to-deduct";
import { loadPeriods } from "../periods/load";
import { bookedDay, loadMissingWork } from "../periods/load-missing-work";
import { isRefunded } from "../periods/unbooked-assets";
import type { Day } from "../records/days";
import { unreadyStages } from "../records/stages";
import { paidWithoutPiece } from "./arrived-pieces";
import type {
  AccountBalance,
  AccountRecord,
  CompanyRecord,
  DeclarationRecord,
  ExerciseSettings,
  Form,
  ManualEntry,
  Matter,
  WorkFacts,
} from "./facts";
import { formerPayments } from "./former-payments";
import { loadYearEnd } from "./load-year-end";

/** Reads everything that the plan follows from: few statements, none for each piece. */
export async function loadFacts(tx: Reader): Promise<WorkFacts> {
  // Has to come before the rest: loadPeriods takes this list, its ids fill the blocked set, and
  // its rows open the matters, where each of them is marked as blocking.
  const missing = await loadMissingWork(tx);
  // Indexed by code in the result, so that a form is found without a search. If two rows had the
  // same code, the later one would win.
  const forms = await tx.all<Form>("SELECT code, label, form_type FROM ref_fiscal_form");
  // One row with three facts about time. When work_begins() is '-infinity' the books have no first
  // day; nullif turns that into NULL, and the result then carries an empty booksBegin instead of a
  // date that text comparisons can't deal with. The same today also goes to owesUnionStatement, so
  // that this check and the plan go by one day, that of the database and not of the server's own
  // clock.
  const day = await tx.first<{ today: Day; books_begin: Day | null; simplified_vat_ends: Day }>(
    `SELECT current_date AS today, nullif(work_begins(), '-infinity') AS books_begin,
       simplified_vat_ends()`,
  );
  // What is missing wins over what is merely asked. If invoice A is in the missing work and also
  // among the unpaid ones, only the blocking matter stays, and nobody is told twice about one
  // piece. The filter looks at these ids alone: a piece that both the open questions and the
  // unpaid invoices name is kept from each.
  const blocked = new Set(missing.map(({ id }) => id));
  // Ids of bank movements that were put on hold for want of a piece and whose piece has since come
  // in. It has to be known before the open questions are mapped, because their wording depends on
  // it.
  const arrived = await paidWithoutPiece(tx);
  // The query gives these movements a NULL question. Putting a text in its place does more than
  // change the wording: subjectOf sends a movement with code supporting_document_missing to
  // "documents.collect" while its question is null and to "payments.match" otherwise. The kind is
  // tested as well, because the rows mix ids of pieces and of movements. Codes other than that
  // one, such as loan_interest_missing, keep their subject whatever the question says.
  const soft = (await tx.all<Matter>(openQuestions)).map((matter) =>
    matter.kind === "movement" && arrived.has(matter.id)
      ? { ...matter, title: "Pièce arrivée", question: "Sa pièce est arrivée" }
      : matter,
  );
  // The days until a payment counts as late depend on a patience worked out in the query. A
  // customer invoice of 1,000.00 with 50.00 still open, exactly a twentieth, gets 365 days: it is
  // called late when more than 365 days overdue, and a loss can be proposed after more than 455.
  // Other invoices have a patience of 0, so the limits are 0 and 90 days. Differences of up to one
  // cent are left out. The rows carry a question that isn't NULL, since subjectOf takes a piece
  // with a NULL one for unread.
  const unpaid = await tx.all<Matter>(unpaidInvoices);
  // Each await ends before the next begins, so the statements run one after another. A missing
  // first row gives empty texts for the days. The settings are a Map by exercise id, in which an
  // exercise without known settings has no entry. Of an asset, paperless is also true when it
  // names no source document, and gone stays NULL until it is refunded or an entry by hand removes
  // it. Pieces and movements come as counts for each day, not one by one, which keeps the result
  // small for large books.
  return {
    today: day?.today ?? "",
    law: await loadLaw(tx),
    simplifiedVatEnds: day?.simplified_vat_ends ?? "",
    company: await tx.first<CompanyRecord>(company),
    settings: new Map(
      (await tx.all<ExerciseSettings & { id: string }>(exerciseSettings)).map((own) => [
        own.id,
        own,
      ]),
    ),
    periods: await loadPeriods(tx, missing),
    booksBegin: day?.books_begin ?? "",
    matters: [
      ...missing.map((matter) => ({ ...matter, blocking: true }) as const),
      ...[...soft, ...unpaid, ...(await formerPayments(tx))].filter(({ id }) => !blocked.has(id)),
    ],
    questions: await tx.all(
      `SELECT id AS period_id, question->>'code' AS code
       FROM period CROSS JOIN jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'kind' = 'hard'`,
    ),
    forms: new Map(forms.map((form) => [form.code, form])),
    declarations: await tx.all<DeclarationRecord>(declarations),
    accounts: await tx.all<AccountRecord>(accounts),
    balances: await tx.all<AccountBalance>(balances),
    sales: await tx.all("SELECT * FROM sold_by_year()"),
    bankGaps: await tx.all("SELECT * FROM v_statement_gap"),
    assets: await tx.all(
      `SELECT account_code AS account, acquisition_amount AS amount, acquisition_date AS bought,
         NOT EXISTS (
           SELECT FROM document piece WHERE piece.id = source_doc_id AND counts(piece)) AS paperless,
         CASE WHEN ${isRefunded} THEN disposal_date ELSE (
           SELECT max(doc_date) FROM document
           -- Few pieces are entries by hand, and an index finds them.
           WHERE metadata->>'type_od' IS NOT NULL AND metadata->>'removes' = asset.id
             AND counts(document)) END AS gone
       FROM fixed_asset asset`,
    ),
    manualEntries: await tx.all<ManualEntry>(manualEntries),
    ...(await loadYearEnd(tx)),
    vatToGiveBack: await untoldVatToGiveBack(tx),
    vatToDeduct: await vatToDeduct(tx),
    owesUnionStatement: await owesUnionStatement(tx, day?.today ?? ""),
    settledVat: (await tx.all<{ id: string }>(settledVat)).map(({ id }) => id),
    opening: (await tx.first<WorkFacts["opening"]>(opening)) ?? {
      there: false,
      from_file: false,
      unsettled: [],
    },
    // An index holds all that this asks for.
    pieces: await tx.all(
      `SELECT doc_date AS day, count(*)::int AS count FROM document
       WHERE stage NOT IN ('rejected', 'cancelled') GROUP BY doc_date`,
    ),
    hasOwnPieces: (await tx.first(ownPiece)) !== undefined,
    movements: await tx.all(
      `SELECT value_date AS day,
         recon.id IS NOT NULL OR ${isInFormerBooks("txn")} AS is_reconciled,
         count(*)::int AS count
       FROM bank_transaction txn JOIN document ON document.id = document_id
       LEFT JOIN reconciliation_group recon ON recon.txn_id = txn.id
       WHERE counts(document) GROUP BY 1, 2`,
    ),
  };
}

/**
 * Tells whether the books hold a piece besides opening balances and imported FEC files; one row is
 * enough, and none makes hasOwnPieces false. IS NOT TRUE matters for a document whose nature is
 * NULL: the condition in brackets is then NULL, and a plain NOT would leave it NULL and lose the
 * row, while this counts it as a piece of their own.
 */
const ownPiece = `
  SELECT id FROM document
  WHERE stage NOT IN ('rejected', 'cancelled')
    AND (nature = 'OPENING_BALANCES' OR nature LIKE 'FEC%') IS NOT TRUE
  LIMIT 1`;

/**
 * What is asked about pieces and movements that are booked already. Entries to approve and
 * unexplained movements are told one by one among what is missing.
 */
const openQuestions = `
  SELECT 'piece' AS kind, document.id, document.id AS document_id, doc_date AS first_day,
    doc_date AS last_day, true AS concerns_vat, question->>'code' AS code,
    piece_name(document) AS name,
    amount, question->>'description' AS question, false AS blocking,
    (question #>> '{details,context,vat}')::numeric AS vat, question #> '{resolution_schema,choices}' AS choices
  FROM document CROSS JOIN jsonb_array_elements(blocking_reasons) AS question
  WHERE blocking_reasons IS NOT NULL AND question->>'code' NOT IN ('accounting_validation_pending',
    'unreconciled_inflow', 'unreconciled_outflow', 'supporting_document_missing', 'loan_interest_missing')
    AND NOT (question->>'code' IN ('no_match', 'partial_payment')
      AND (nature LIKE 'FACTURE_%' OR nature LIKE 'ACOMPTE_%'))
  UNION ALL
  SELECT 'movement', txn.id, document_id, value_date,
    value_date, true, 'supporting_document_missing', txn.label,
    txn.amount, NULL, false, NULL, NULL
  FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
  WHERE recon.metadata->>'mode' = 'WAITING_471'
  UNION ALL
  -- Payments of loans whose table is missing.
  SELECT 'movement', txn.id, document_id, value_date,
    value_date, false, 'loan_interest_missing', txn.label,
    txn.amount, NULL, false, NULL, NULL
  FROM document CROSS JOIN jsonb_array_elements(blocking_reasons) AS question
  CROSS JOIN jsonb_array_elements_text(question->'details'->'context'->'loan_payments') AS paid
  JOIN bank_transaction txn ON txn.id = paid
  WHERE blocking_reasons IS NOT NULL
  UNION ALL
  -- A contract that nobody has read: none of its amounts are booked, so nothing else waits for it.
  SELECT 'piece', document.id, document.id, doc_date, doc_date, false, 'extraction_failed',
    coalesce(document.label, filename, 'Sans nom'), amount, NULL, false, NULL, NULL
  FROM document LEFT JOIN source_file file ON file.id = source_file_id
  WHERE nature = 'ENGAGEMENT' AND stage IN ${unreadyStages} AND blocking_reasons IS NULL
  ORDER BY first_day, id`;

/** Who still has to pay, and who was paid too much, from the piece's own day to its last cent. */
const unpaidInvoices = `
  WITH candidate AS (
    SELECT document.id FROM document LEFT JOIN (
      SELECT doc_id, sum(item.amount) AS paid, bool_or(abs(txn.amount) > item.amount) AS has_more
      FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
      LEFT JOIN bank_transaction txn ON txn.id = txn_id GROUP BY doc_id) item
      ON doc_id = document.id
    -- An index holds these, and large books are spared the others.
    WHERE nature IN ('FACTURE_CLIENT', 'FACTURE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'ACOMPTE_FOURNISSEUR')
      AND is_ready(document)
      AND (amount <> coalesce(paid, 0) OR has_more)
    UNION ALL SELECT id FROM document WHERE stage = 'reversed' OR nature = 'OPENING_BALANCES' OR nature LIKE 'FEC_%'
    UNION ALL SELECT id FROM v_counted_invoice WHERE open_balance <> 0)
  SELECT 'piece' AS kind, open.id, open.id AS document_id, told.day AS first_day,
    ${bookedDay("told.day")} AS last_day,
    true AS concerns_vat,
    CASE WHEN total_paid = 0 THEN 'no_match' ELSE 'partial_payment' END AS code,
    CASE WHEN open_balance < 0 THEN 'Payé en trop' WHEN days_overdue > told.patience THEN 'Règlement en retard'
      ELSE 'Règlement attendu' END AS title,
    piece_name(document) AS name,
    open_balance AS amount, '' AS question, false AS blocking,
    -- What a till counts has no entry of its own that could be ended.
    CASE WHEN direction = 'CLIENT' AND counts(document) AND days_overdue > 90 + told.patience AND open.source_origin <> 'A_NOUVEAU'
      THEN jsonb_build_object('day', coalesce((
          -- What was due before a year ended is lost in that year, until its return is filed.
          SELECT min(end_date) FROM period WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally
            AND end_date < current_date AND end_date > open.due_date AND NOT EXISTS (
              SELECT FROM fiscal_obligation WHERE period_id = period.id AND status = 'FILED')), current_date),
        'vat', ARRAY(SELECT to_jsonb(vat) FROM vat_within(open.id, open_balance) AS vat)) END AS lost,
    told.is_kept
  FROM v_open_invoices open JOIN document ON document.id = open.id
  -- A debt of before the books was paid twice in these: nobody looks into the year that was kept elsewhere.
  CROSS JOIN LATERAL (
    SELECT CASE WHEN open.source_origin <> 'A_NOUVEAU' THEN open.doc_date END AS day,
      -- For a year builders keep a twentieth as a guarantee.
      CASE WHEN direction = 'CLIENT' AND open_balance = round(open.amount / 20, 2) THEN 365 ELSE 0 END AS patience,
      -- Who pays out a shop's orders or cards keeps his fees, and no customer owes them.
      total_paid > 0 AND open_balance > 0 AND EXISTS (SELECT FROM sales_source source
        WHERE source.id = document.sales_source_id AND kind NOT IN ('till', 'receipts')) AS is_kept) AS told
  WHERE open.id = ANY (ARRAY(SELECT id FROM candidate)) AND abs(open_balance) > 0.01
    -- Of what was owed when the books began only what was paid too much has no question of its own.
    AND (open.source_origin <> 'A_NOUVEAU' OR open.amount = 0)
  UNION ALL
  -- Of an expense, a payslip or a tax only what was paid before it was taken back.
  SELECT 'piece', document.id, document.id, doc_date, doc_date, true, 'partial_payment', 'Payé en trop',
    piece_name(document),
    open_balance_eur, '', false, NULL, false
  FROM document JOIN v_open_doc_balance open ON open.id = document.id
  WHERE stage = 'reversed' AND nature IN ('FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
    AND open_balance_eur < -0.01
  ORDER BY first_day, id`;

/**
 * The SELECT without columns gives one row, and the LEFT JOIN keeps it when company is empty. The
 * record's own fields are then NULL, has_address is false and vehicles is 0, while vat_since and
 * regime are still read from fiscal_settings. Those two are scalar subqueries: PostgreSQL raises
 * an error as soon as one of them finds a second row. The capital stays NULL for a sole trader,
 * and is_nameless can be true only for one, when the first representative has no full_name.
 */
const company = `
  SELECT siren, coalesce(address->>'street', '') <> '' AS has_address, legal_form, creation_date,
    is_sole_trader() AND company.metadata->'company'->'representatives'->0->>'full_name' IS NULL
      AS is_nameless,
    coalesce(jsonb_array_length(company.metadata->'vehicles'), 0) AS vehicles,
    CASE WHEN NOT is_sole_trader() THEN (
      SELECT jsonb_build_object('told', capital, 'subscribed', subscribed, 'uncalled', uncalled, 'called', called)
      FROM capital_held()) END AS capital,
    (SELECT tva_depuis FROM fiscal_settings WHERE assujetti_tva) AS vat_since,
    (SELECT jsonb_build_object('vat', regime_tva, 'corporate_tax', regime_imposition = 'IS',
       'annual_return', regime_fiscal, 'activity', categorie_activite, 'exempt', ventes_exonerees)
     FROM fiscal_settings) AS regime
  -- The regime may be known before the company's own record is there.
  FROM (SELECT) AS always LEFT JOIN company ON true`;

/**
 * The regime as it stood on the last day of each exercise, since settings may change from one year
 * to the next. Its keys are the same as those of regime in the company query, so that code can
 * read either; a key added to one is needed in the other. Exercises whose settings on that day
 * have no regime_imposition are left out, so a lookup in the Map has to allow for undefined.
 */
const exerciseSettings = `
  SELECT period.id, legal_form, jsonb_build_object('vat', regime_tva,
    'corporate_tax', regime_imposition = 'IS', 'annual_return', regime_fiscal,
    'activity', categorie_activite, 'exempt', ventes_exonerees) AS regime
  FROM period, settings_on(end_date) WHERE type = 'EXERCICE' AND regime_imposition IS NOT NULL`;

/**
 * The amount in carried is read from the payload under the form's own code, at 27_TAXE for CA3 and
 * 51_TAXE for CA12. For other forms the path holds a NULL, which makes the whole value NULL, and
 * an amount of 0 becomes NULL too, so carried is either a real amount or nothing. A submitted 3514
 * disappears while its period still has a 3514 obligation that is PENDING or LATE, and shows again
 * once none is. Rows come oldest first, with the id to settle equal times.
 */
const declarations = `
  SELECT declaration.id, form_code, form.label AS form_label, period_id, state, visible_forms,
    payable, NULL AS payable_display,
    nullif(jsonb_extract_path_text(payload_json, form_code,
      CASE form_code WHEN 'CA3' THEN '27_TAXE' WHEN 'CA12' THEN '51_TAXE' END, 'amount')::numeric, 0)
      AS carried,
    left_to_pay(declaration),
    line_count, entry_count, filename AS artifact_filename,
    storage_url AS artifact_url, submitted_at, source_file_id
  FROM fiscal_declaration declaration JOIN ref_fiscal_form form ON form.code = form_code
  LEFT JOIN source_file file ON file.id = source_file_id
  -- VAT of the simplified regime is paid in two parts: while one is to come, the other is history.
  WHERE NOT (form_code = '3514' AND submitted_at IS NOT NULL AND EXISTS (
    SELECT FROM fiscal_obligation obligation
    WHERE obligation.period_id = declaration.period_id AND obligation.form_code = '3514'
      AND status IN ('PENDING', 'LATE')))
  ORDER BY declaration.created_at, declaration.id`;

/**
 * Window functions lay the statements of an account side by side, so that gaps show. Balances are
 * read only where a whole month is lacking: after a statement ending 31 January, one from 1 March
 * gives 59 days between the months' first days, or 60 in a leap year, above the limit of 32, while
 * one from 1 February gives 31. greatest skips NULLs, so the first and last statements are judged
 * by their one neighbour. longest_pause needs nine movements or more in the 92 days up to the last
 * statement, and is NULL otherwise.
 */
const accounts = `
  SELECT account.id, account_name(account) AS label, coalesce(fec_account, '512') AS code, off_since, coalesce(statements, '[]') AS statements,
    coalesce(open_since, CASE WHEN account.created_at > (SELECT min(created_at) FROM document WHERE nature = 'RELEVE_BANCAIRE')
      AND EXISTS (SELECT FROM bank_account other WHERE other.id <> account.id AND other.off_since IS NOT NULL)
    THEN account.created_at::date END) AS told_since,
    -- Few movements, as on a savings account, tell of no habit.
    (SELECT CASE WHEN count(*) > 8 THEN max(pause) END FROM (
      SELECT value_date - lag(value_date) OVER (ORDER BY value_date) AS pause FROM bank_transaction
      WHERE bank_account_id = account.id AND value_date > told.last - 92) AS moved) AS longest_pause
  FROM bank_account account LEFT JOIN (
    SELECT bank_account_id, max(last) AS last, jsonb_agg(jsonb_build_object('first', first,
      'opens_with', CASE WHEN before IS NULL THEN opens_with(statement.document_id) END,
      'last', last,
      'balance_on', CASE WHEN after IS NULL THEN (
        SELECT max(day) FROM v_printed_balance balance WHERE balance.document_id = statement.document_id) END,
      -- Only where a whole month lies before or behind it: balances are slow to read.
      'balances', CASE WHEN greatest(date_trunc('month', first) - date_trunc('month', before),
          date_trunc('month', after) - date_trunc('month', last)) > '32 days' THEN (
        SELECT jsonb_agg(jsonb_build_object('label', label, 'poste', poste, 'amount', amount) ORDER BY place)
        FROM v_printed_balance balance
        WHERE balance.document_id = statement.document_id) END) ORDER BY first) AS statements
    FROM (
      SELECT *, lag(last) OVER account AS before, lead(first) OVER account AS after
      FROM v_statement_days
      WINDOW account AS (PARTITION BY bank_account_id ORDER BY first)) statement
    GROUP BY bank_account_id) told ON bank_account_id = account.id
  WHERE (is_active OR off_since IS NOT NULL) AND (iban IS NOT NULL OR told.last IS NOT NULL)
  ORDER BY account.created_at, account.id`;

/** Accounts of other programs are filled up with zeros: 455000 is 455. */
const balances = `
  WITH exercise AS (
    SELECT id, end_date < current_date AS has_ended FROM period
    WHERE type = 'EXERCICE' AND stage = 'open'
  ), counted AS (
    SELECT exercise_id, account_code, debit - credit AS amount, journal_code, third_party_id
    FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
    WHERE exercise_id IN (SELECT id FROM exercise WHERE has_ended) AND decision <> 'REJECTED'
    UNION ALL
    -- Of a year in work only what reminders look at: large books are slow to sum up.
    SELECT exercise_id, account_code, debit - credit, journal_code, third_party_id
    FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    WHERE (account_code LIKE '12%' OR account_code LIKE '101%' OR account_code LIKE '1061%'
        OR account_code LIKE '11%' OR account_code ~ '^44(52|551|56[267]|571)'
        OR account_code LIKE '4561%' OR account_code LIKE '457%')
      AND exercise_id IN (SELECT id FROM exercise WHERE NOT has_ended) AND decision <> 'REJECTED'
    UNION ALL
    -- Equipment that nobody booked: its account may hold nothing at all.
    SELECT exercise.id, account_code, 0, 'AN', NULL FROM fixed_asset, exercise WHERE has_ended)
  SELECT exercise_id, min(account_code) AS account, sum(amount) AS amount,
    coalesce(sum(amount) FILTER (WHERE journal_code = 'AN'), 0) AS opened,
    bool_or(journal_code <> 'AN') AS moved,
    coalesce(sum(amount) FILTER (WHERE third_party_id IS NULL), 0) AS nameless,
    (SELECT label FROM ref_account WHERE min(account_code) LIKE code || '%'
     ORDER BY length(code) DESC LIMIT 1) AS name,
    CASE WHEN min(account_code) LIKE '4191%' THEN (
      SELECT sum(least(held, taken)) FROM (
        SELECT sum(credit - debit) FILTER (WHERE header.exercise_id = year.id) AS held,
          coalesce(sum(debit) FILTER (WHERE entry_date > end_date AND journal_code <> 'AN'), 0)
            -- What was billed last still waits for its work.
            + coalesce(sum(credit) FILTER (WHERE entry_date BETWEEN end_date - 92 AND end_date AND NOT EXISTS (
              SELECT FROM document final WHERE final.nature = 'FACTURE_CLIENT' AND counts(final)
                AND final.third_party_id = coalesce(line.third_party_id, document.third_party_id)
                AND final.doc_date >= entry_date)), 0) AS taken
        FROM period year, journal_entry_line line
        JOIN journal_entry_header header ON header.id = header_id AND decision <> 'REJECTED'
        LEFT JOIN document ON document.id = source_doc_id
        WHERE year.id = counted.exercise_id AND account_code LIKE '4191%'
        GROUP BY coalesce(line.third_party_id, document.third_party_id)) AS client
      WHERE held > 0) END AS taken_off_later
  FROM counted GROUP BY exercise_id, rtrim(account_code, '0')`;

/**
 * Ids that an entry by hand names under "settles" in its metadata. DISTINCT gives an id once, even
 * if several entries settle it. Entries with this key are left out of manualEntries, so each entry
 * by hand is told in one of the two lists, not in both. One for which counts() is false settles
 * nothing.
 */
const settledVat = `
  SELECT DISTINCT metadata->>'settles' AS id FROM document
  WHERE metadata->>'type_od' IS NOT NULL AND metadata ? 'settles' AND counts(document)`;

/** Of a year without tax the exercise tells that this was computed. */
const manualEntries = `
  SELECT 'impot_societes' AS kind, end_date AS date, NULL AS month,
    (metadata->>'taxed')::numeric AS taxed, (metadata->>'tax')::numeric AS tax
  FROM period WHERE type = 'EXERCICE' AND metadata ? 'taxed'
  UNION ALL SELECT * FROM (SELECT metadata->>'type_od' AS kind, doc_date AS date, metadata->>'period' AS month,
    (metadata->>'taxed')::numeric AS taxed, (metadata->>'tax')::numeric AS tax
  FROM document
  WHERE metadata->>'type_od' IS NOT NULL AND doc_date IS NOT NULL AND counts(document)
    AND NOT metadata ? 'settles'
  ORDER BY document.created_at, document.id) written`;

/**
 * The first exercise is the earliest one kept here that ends on or after the day the work begins.
 * Its opening is there if it has an entry in journal AN that is neither rejected nor reversed, or
 * if a document of opening balances counts. For unsettled, debit + credit gives the size of a line
 * whichever side it is on: a debit of 1,200.00 with 500.00 lettered leaves 700.00 open, and fully
 * lettered lines drop out. The largest come first, under the party's name or else the line's
 * label. No such line gives an empty list, not NULL.
 */
const opening = `
  WITH first AS (
    SELECT id FROM period
    WHERE type = 'EXERCICE' AND NOT managed_externally AND end_date >= work_begins()
    ORDER BY start_date LIMIT 1)
  SELECT EXISTS (SELECT 1 FROM journal_entry_header JOIN first ON exercise_id = first.id
                 WHERE journal_code = 'AN' AND decision <> 'REJECTED'
                   AND NOT ${isReversed("journal_entry_header.id")})
      OR EXISTS (SELECT 1 FROM document
                 WHERE nature = 'OPENING_BALANCES' AND counts(document)) AS there,
    former_file() IS NOT NULL AS from_file,
    coalesce((SELECT jsonb_agg(jsonb_build_object('name', coalesce(party.name, line.label), 'amount', open)
        ORDER BY open DESC)
     FROM document JOIN journal_entry_header header ON source_doc_id = document.id
     JOIN journal_entry_line line ON header_id = header.id
     LEFT JOIN third_party party ON party.id = line.third_party_id
     CROSS JOIN LATERAL (SELECT debit + credit - coalesce(
       (SELECT sum(amount) FROM lettering_item WHERE entry_line_id = line.id), 0) AS open) AS left_over
     WHERE nature = 'OPENING_BALANCES' AND counts(document)
       AND decision = 'APPROVED' AND account_code ~ '${billedAccounts}' AND open > 0), '[]') AS unsettled`;
