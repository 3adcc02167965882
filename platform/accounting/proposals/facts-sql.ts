import { formsWithEmployedManager } from "../records/company";
import { mayBeTwin } from "../records/pieces";
import type { DirectCategory } from "../records/reconciliation";
import { type Sql, sql } from "../records/sql";
import { type Payer, unknownPayer } from "../records/takings";
import { type KnownParty, partiesFor } from "../records/whose-payment";
import { type AskedMovement, askedMovements } from "./asked-movements";
import type { BilledRent } from "./billed-rents";
import type {
  CountedInvoice,
  Known,
  Manager,
  Movement,
  NetClosing,
  OpenMovement,
  SuretyMove,
  TaxDebt,
  UsualCategory,
} from "./known";
import { payablePieces } from "./payable-pieces";
import { OPEN_PIECES_SQL, paidPiecesSql } from "./payable-pieces-sql";

/** What was read for several movements tells which one it is about. */
interface OfMovement {
  readonly movement: string;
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
  ORDER BY date DESC NULLS LAST, extract_index DESC, txn.id`;

/**
 * What the last movement with the same words was recorded as, for each of these: fees and taxes come back each month.
 * Of those who take two things, such as contributions for staff and for the manager, it is the last one of about this sum.
 * One that is given back has some words more: "ANNULATION FRAIS". A public bank gives and lends, and only the number of
 * its contract tells which.
 */
export const usualCategoriesSql = (movements: readonly AskedMovement[]) => sql<
  UsualCategory & OfMovement
>`WITH ${askedMovements(movements)},
    own AS MATERIALIZED (
      SELECT id, amount, value_date, payer_words(label) AS words,
        ARRAY(SELECT number[1] FROM regexp_matches(label, '[^ ]*\\d{6}[^ ]*', 'g') AS number) AS numbers
      FROM bank_transaction WHERE id IN (SELECT id FROM movement)),
    told AS MATERIALIZED (
      SELECT txn.*, lower(label) AS text, recon.metadata->>'direct_category' AS told_as
      FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
      WHERE recon.metadata ? 'direct_category'
        -- What comes next was sold since.
        AND recon.metadata->>'direct_category' NOT IN ('avant_reprise', 'valeurs_encaissement')),
    alike AS MATERIALIZED (
      -- Looked for by their bare words first: patterns are slow over years of movements.
      SELECT own.id AS movement, own.amount, own.value_date, own.words, told.amount AS told_amount,
        abs(abs(told.amount) / nullif(abs(own.amount), 0) - 1) AS differs,
        told.value_date AS told_on, told_as, label,
        EXISTS (SELECT FROM unnest(numbers) AS number WHERE strpos(label, number) > 0) AS is_of_same_file,
        -- Who lent to the company gets it back, also in parts.
        own.amount < 0 AND told.amount > 0 AND told_as = 'versement_cca' AS is_lent
      FROM own JOIN told ON told.id <> own.id
        AND (told.amount = -own.amount OR text LIKE '%' || replace(own.words, ' ', '%') || '%')),
    wording AS MATERIALIZED (
      SELECT label, payer_words(label) AS told_words FROM (SELECT DISTINCT label FROM alike) AS one)
  SELECT DISTINCT ON (movement) movement,
    CASE WHEN is_lent THEN 'remboursement_cca' ELSE told_as END AS category, told_on::text AS date,
    sign(told_amount) <> sign(amount) AND told_words <> words AS is_undone,
    -- What is granted twice is hardly ever as much, but may be about as much.
    differs > CASE WHEN told_as IN ('avance_remboursable', 'emprunt_versement') AND amount > 0 OR told_as LIKE 'subvention%'
      THEN 0 ELSE 0.15 END AS is_of_other_sum,
    differs = 0 AS is_of_same_sum,
    is_of_same_file
  FROM alike JOIN wording USING (label)
  WHERE told_words = words AND (sign(told_amount) = sign(amount) OR is_lent)
    OR told_amount = -amount AND told_on <= value_date AND words LIKE '% ' || told_words
  ORDER BY movement, is_of_same_file DESC, round(20 * differs), told_on DESC`;

/**
 * Taxes that each of these may pay: returns of just its amount, what is owed on its day, and what was owed on an earlier
 * one. In between instalments for the next year lower the same account. Corrections ask for what they added, or give
 * back what they took off.
 */
export const taxDebtsSql = (movements: readonly AskedMovement[]) => sql<
  TaxDebt & OfMovement
>`WITH ${askedMovements(movements)},
    tax AS MATERIALIZED (
      SELECT category, entry_date, sum(sum(credit - debit)) OVER (PARTITION BY category ORDER BY entry_date) AS owed
      FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
      CROSS JOIN LATERAL (SELECT CASE left(account_code, 4) WHEN '4455' THEN 'tva_paiement' ELSE 'impot_benefice' END) AS told (category)
      WHERE (account_code LIKE '444%' OR account_code LIKE '44551%') AND decision <> 'REJECTED'
        AND header_id NOT IN (SELECT repeated_balances())
      GROUP BY 1, 2),
    owed AS (
      SELECT movement.id, category, owed, amount,
        row_number() OVER (PARTITION BY movement.id, category ORDER BY entry_date DESC) = 1 AS is_last
      FROM movement JOIN tax ON entry_date <= coalesce(day, 'infinity'))
  SELECT movement.id AS movement,
    CASE WHEN form_code LIKE '257_' THEN 'impot_benefice' ELSE 'tva_paiement' END AS category,
    abs(amount) AS sum, false AS is_all
  FROM movement JOIN (
    SELECT filed.*, filed.payable - former.payable AS added
    FROM fiscal_declaration filed LEFT JOIN fiscal_declaration former ON former.id = filed.replaces_id) AS filed
    ON -amount = added OR amount < 0 AND -amount = payable
  WHERE form_code IN ('CA3', 'CA12', '3514', '2571', '2572') AND state <> 'ARCHIVED'
  UNION
  SELECT id, category, owed, is_last FROM owed WHERE amount < 0 AND owed > 0 AND (is_last OR owed = -amount)
  ORDER BY movement, category, sum, is_all`;

/** Rents whose list tells the VAT in them. */
export const BILLED_RENTS_SQL = sql<BilledRent>`SELECT DISTINCT extract_json->>'organisme' AS lessor,
    (due->>'montant_total')::numeric AS amount, (due->>'montant_tva')::numeric AS vat
  FROM document JOIN source_file file ON file.id = source_file_id
  CROSS JOIN jsonb_path_query(extract_json, '$.echeances[*]') AS due
  WHERE nature = 'ENGAGEMENT' AND counts(document) AND (due->>'montant_tva')::numeric > 0`;

/** Placed at a bank (276) or left as a surety (275), and not given back yet. */
export const DEPOSITS_SQL = sql<{
  readonly amount: number;
  readonly is_surety: boolean;
}>`SELECT debit + credit AS amount, account_code LIKE '275%' AS is_surety
  FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
  WHERE account_code ~ '^27[56]' AND decision <> 'REJECTED' AND header_id NOT IN (SELECT repeated_balances())
  GROUP BY 1, 2 HAVING sum(sign(debit - credit)) > 0`;

/** Given or got as a surety, or given back. */
export const SURETY_MOVES_SQL = sql<SuretyMove>`SELECT label, amount, value_date::text AS date
  FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
  WHERE recon.metadata->>'direct_category' IN ('immo_depot_caution', 'depot_garantie_recu')`;

/** Banks rarely write what an issuer of vouchers pays out, but his bill speaks of them. */
export const ISSUERS_SQL = sql<{ readonly name: string }>`SELECT DISTINCT party.name
  FROM document bill JOIN third_party party ON party.id = third_party_id
  JOIN source_file file ON file.id = source_file_id
  WHERE bill.nature = 'FACTURE_FOURNISSEUR' AND counts(bill) AND extract_json->>'description'
    ~* '\\m(titres?|tickets?|ch[eè]ques?|cartes?)[ -](resto|restaurants?|d[eé]jeuners?|vacances)\\M'`;

/** Premiums have a bill, or were told without one. */
export const INSURERS_SQL = sql<{ readonly name: string }>`SELECT party.name
  FROM document bill JOIN third_party party ON party.id = third_party_id
  WHERE nature = 'FACTURE_FOURNISSEUR' AND bill.metadata->>'accounting_category' = 'assurance' AND counts(bill)
  UNION SELECT payer_words(label) FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
  WHERE recon.metadata->>'direct_category' = 'assurance' AND amount < 0 AND payer_words(label) IS NOT NULL`;

/** What the books say of who sent the money of each of these. */
export const payersSql = (movements: readonly AskedMovement[]) => sql<
  Payer & OfMovement & Pick<Known, "payee">
>`WITH ${askedMovements(movements)},
    own AS MATERIALIZED (
      SELECT id, label, value_date FROM bank_transaction WHERE id IN (SELECT id FROM movement))
  SELECT own.id AS movement, payer_words(label) AS payee, others, payer.* FROM own
  JOIN other_senders(ARRAY(SELECT id FROM own)) AS around ON around.movement = own.id
  CROSS JOIN payer_known(label, value_date) payer`;

/** Tills, web shops and platforms add up what they sold less what they gave back. */
export const netClosingsSql = (movements: readonly AskedMovement[]) => sql<
  NetClosing & OfMovement
>`WITH ${askedMovements(movements)}
  SELECT txn.id AS movement, net.* FROM bank_transaction txn CROSS JOIN LATERAL (
    SELECT closing.id, coalesce(closing.metadata->>'invoice_number', party.name) AS name, ARRAY(
        SELECT DISTINCT paid.label FROM bank_transaction paid JOIN reconciliation_group recon ON txn_id = paid.id
        JOIN reconciliation_item ON group_id = recon.id JOIN document sale ON sale.id = doc_id
        JOIN third_party buyer ON buyer.id = sale.third_party_id AND is_of_till(buyer.name)
        WHERE paid.bank_account_id = txn.bank_account_id AND paid.amount > 0
          AND paid.value_date BETWEEN txn.value_date - 62 AND txn.value_date) AS customers
    FROM document closing JOIN third_party party ON party.id = closing.third_party_id AND is_of_till(party.name)
    WHERE closing.nature = 'FACTURE_CLIENT' AND counts(closing) AND closing.amount > -txn.amount
      AND closing.doc_date BETWEEN txn.value_date
        AND date_trunc('month', txn.value_date) + interval '1 month - 1 day'
    ORDER BY EXISTS (
      SELECT FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
      JOIN bank_transaction paid ON paid.id = txn_id AND paid.bank_account_id = txn.bank_account_id
      WHERE doc_id = closing.id) DESC, closing.doc_date, closing.id LIMIT 1) AS net
  WHERE txn.id IN (SELECT id FROM movement) AND txn.amount < 0`;

/** Customers pay these by transfer too: some after years, but few who were told no term. */
export const countedInvoicesSql = (
  movements: readonly AskedMovement[],
) => sql<CountedInvoice>`WITH ${askedMovements(movements)}
  SELECT invoice.id, invoice.nature, invoice.doc_date::text AS date, invoice.due_date::text AS due,
    third_party_name AS party, piece.metadata->>'invoice_number' AS number, invoice.amount, unpaid, is_paid_there,
    paper_id AS paper, invoice.sales_source_id AS source
  FROM v_counted_invoice invoice JOIN document piece USING (id)
  WHERE open_balance <> 0 OR invoice.doc_date > (SELECT min(coalesce(day, '-infinity')) - 200 FROM movement)
  ORDER BY invoice.doc_date, invoice.id`;

/** A sole trader who doesn't say who manages is his company. Of others the fund tells that somebody does. */
export const managersSql = (movements: readonly AskedMovement[]) => sql<
  Manager & OfMovement
>`WITH ${askedMovements(movements)}
  SELECT movement.id AS movement, told.name,
    known.legal_form IN (${formsWithEmployedManager.map((form) => `'${form}'`).join()}) IS TRUE AS is_employed
  FROM movement CROSS JOIN settings_on(coalesce(day, current_date)) known CROSS JOIN company CROSS JOIN LATERAL (
    SELECT person->>'full_name' FROM jsonb_path_query(metadata, '$.company.representatives[*]') AS person
    UNION SELECT company.name WHERE known.legal_form = 'Entrepreneur individuel' AND known.manager IS NULL
    UNION SELECT '' WHERE known.caisse_retraite IS NOT NULL
  ) AS told (name) WHERE told.name <> '' OR known.caisse_retraite IS NOT NULL`;

/** Whose money a movement may be. */
export const PARTIES_SQL = sql<KnownParty>`SELECT name, bool_or(role <> 'SUPPLIER') AS is_customer
  FROM third_party GROUP BY name`;

/** Capital of the statutes that partners of a new company haven't paid in yet, as far as its books know. */
export const UNPAID_CAPITAL_SQL = sql<{ readonly left: number }>`SELECT
    capital - subscribed + uncalled + called - waiting AS left
  FROM company, capital_held() WHERE capital > 0 AND founding_day() IS NOT NULL`;

/** In the first weeks after the micro regime the last contributions of its last year are paid: that is the year. */
export const companiesSql = (movements: readonly AskedMovement[]) => sql<
  OfMovement & {
    readonly name: string | null;
    readonly begun: string | null;
    readonly micro_year: string | null;
    readonly has_till: boolean;
    readonly has_staff: boolean;
  }
>`WITH ${askedMovements(movements)}
  SELECT movement.id AS movement, name,
    -- Only asked for while the first statement is new: it looks at all months.
    CASE WHEN (SELECT min(value_date) FROM bank_transaction) > today - 62
      THEN (SELECT taken_over_on()::text) END AS begun,
    EXISTS (SELECT FROM journal_entry_line JOIN standing_entries() entry ON entry.id = header_id
      WHERE account_code LIKE '53%') AS has_till,
    EXISTS (SELECT FROM journal_entry_line WHERE account_code ~ '^4[23]1') AS has_staff,
    (SELECT to_char(start_date - 1, 'YYYY') FROM period
      WHERE type = 'EXERCICE' AND today BETWEEN start_date AND start_date + 40
        AND is_sole_trader(today) AND is_taxed_on_accruals(today)
        AND (SELECT regime_fiscal = 'MICRO' FROM settings_on(start_date - 1))) AS micro_year
  FROM company CROSS JOIN movement CROSS JOIN LATERAL coalesce(day, current_date) AS today`;

/** What is read for movements, by the window as by the tools: a new fact is a line here and one in `knownFrom`. */
export const statementsFor = (movements: readonly Movement[]) => ({
  open: OPEN_PIECES_SQL,
  paid: paidPiecesSql(movements),
  movements: OPEN_MOVEMENTS_SQL,
  usual: usualCategoriesSql(movements),
  managers: managersSql(movements),
  capital: UNPAID_CAPITAL_SQL,
  payers: payersSql(movements),
  parties: PARTIES_SQL,
  issuers: ISSUERS_SQL,
  insurers: INSURERS_SQL,
  taxes: taxDebtsSql(movements),
  rents: BILLED_RENTS_SQL,
  deposits: DEPOSITS_SQL,
  suretyMoves: SURETY_MOVES_SQL,
  closings: netClosingsSql(movements),
  counted: countedInvoicesSql(movements),
  companies: companiesSql(movements),
});

type Statements = ReturnType<typeof statementsFor>;
type RowOf<Statement> = Statement extends Sql<infer Row> ? Row : never;
/** The answers to all of them. */
export type Facts = { readonly [Name in keyof Statements]: readonly RowOf<Statements[Name]>[] };

const surety = /\b(caution|garantie)/i;

/** What they say of one of these movements. */
export function knownFrom(
  movement: Movement,
  facts: Facts,
  categories: readonly DirectCategory[],
): Known {
  const own = <Row extends OfMovement>(rows: readonly Row[]) =>
    rows.filter((one) => one.movement === movement.id);
  const [company] = own(facts.companies);
  const [payer] = own(facts.payers);
  return {
    pieces: payablePieces(movement, facts),
    movements: facts.movements,
    categories,
    usual: own(facts.usual),
    managers: own(facts.managers),
    taxes: own(facts.taxes),
    rents: facts.rents,
    deposits: facts.deposits.flatMap(({ amount, is_surety }) => (is_surety ? [] : amount)),
    sureties: facts.deposits.flatMap(({ amount, is_surety }) => (is_surety ? amount : [])),
    // Those of the same statement aren't told yet.
    suretyMoves: [
      ...facts.suretyMoves,
      ...facts.movements.filter(({ label }) => surety.test(label)),
    ],
    unpaidCapital: facts.capital[0]?.left ?? 0,
    payer: payer ?? unknownPayer,
    payee: payer?.payee ?? null,
    parties: partiesFor(movement.amount, facts.parties),
    issuers: facts.issuers.map(({ name }) => name),
    insurers: facts.insurers.map(({ name }) => name),
    netClosing: own(facts.closings)[0],
    counted: facts.counted,
    company: company?.name ?? "",
    begun: company?.begun ?? null,
    microYear: company?.micro_year ?? null,
    hasTill: company?.has_till ?? false,
    hasStaff: company?.has_staff ?? true,
  };
}
