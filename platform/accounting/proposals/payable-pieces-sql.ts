/*
 * Builds the SQL text of two queries whose rows describe pieces: one lists what is still open or
 * was paid too much, the other what some given movements pay already, may pay twice or may give
 * back. Each query first sets up its materialized CTEs, then selects a map of column expressions,
 * appends the debts of former books with UNION ALL and sorts the whole. The maps start from that
 * of a settled piece and override what differs. Their expressions are plain text that names tables
 * and CTEs, so a map works only in a query that brings those names into scope. Afterwards
 * `payablePieces` picks from both results what concerns a single movement.
 */
import { isPaidOnline } from "../records/sales-sources";
import { sql } from "../records/sql";
import { type AskedMovement, askedMovements } from "./asked-movements";
import type { PaidPiece, PayablePiece } from "./known";

/**
 * One SQL expression for each field of a piece, so a field added to `PayablePiece` doesn't compile
 * until `settledPiece` gives it one. The two excluded fields have no column here; `isOfDay` is set
 * later, by `payablePieces`, since it depends on the movement that is asked about. The values go
 * into the query as they stand, which is why a fixed text needs its own quotes and an absent value
 * is written as NULL.
 */
type Columns = Readonly<Record<Exclude<keyof PayablePiece, "isAhead" | "isOfDay">, string>>;

/** By their names: the parts of a union are otherwise matched by their places alone. */
const columns = (of: Columns & { readonly movements?: string; readonly payouts?: string }) =>
  Object.entries(of)
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, value]) => `${value} AS ${name}`)
    .join(", ");

/**
 * `piece` is an SQL expression and not an id: it ties the subquery to the row around it. A piece
 * without items gets an empty array rather than NULL, because ARRAY(SELECT …) never gives NULL. An
 * unqualified name such as `document_id` is looked up in `reconciliation_item` first, so it
 * reaches the outer row only while that table has no such column. For a former debt the expression
 * is the id of the whole document, so the rows of all its parties carry the same items.
 */
const itemsOf = (piece: string) =>
  `ARRAY(SELECT id FROM reconciliation_item WHERE doc_id = ${piece})`;

/** A piece of which nothing is open. */
const settledPiece: Columns = {
  id: "document.id",
  nature: "document.nature",
  date: "document.doc_date::text",
  due: "document.due_date::text",
  party: "party.name",
  number: "document.metadata->>'invoice_number'",
  file: "(SELECT filename FROM source_file WHERE id = document.source_file_id)",
  category: "document.metadata->>'accounting_category'",
  country: "party.country_code",
  says: "NULL",
  means: "NULL",
  source: "NULL",
  platforms: "NULL::jsonb",
  is_of_payments: "NULL::boolean",
  orders: "NULL",
  restated: "NULL",
  deposits: "NULL",
  kept: "NULL",
  untold_deposit: "NULL::numeric",
  open: "0",
  paid: "coalesce(document.amount, 0)",
  // Who was paid for what was taken back owes it.
  is_overpaid: "document.stage = 'reversed'",
  is_foreign: "document.original_currency IS NOT NULL",
  is_given_up: "document.id IN (SELECT doc_id FROM v_given_up)",
  insured: "NULL::numeric",
  sign: "payment_sign(document)",
  items: itemsOf("document.id"),
};

/**
 * Needs `balance` in the FROM clause, whose `left_to_pay` is signed: above zero something is still
 * to pay, below zero too much was paid. Of a bill of 120 with 50 left, `open` is 50 and `paid` 70.
 * With -30 left, `open` is 30, `paid` is 0 and `sign` turns round, so that the excess is matched
 * by money that flows the other way. The texts in `says` are looked up only while something is
 * left to pay. For `untold_deposit`, a deposit line of -100 with a rate of 20 gives 120; a rate
 * that isn't found counts as 0.
 */
const openPiece: Columns = {
  ...settledPiece,
  says: `CASE WHEN left_to_pay > 0 THEN CASE WHEN document.nature = 'FRAIS'
      THEN (SELECT extract_json->>'beneficiaire' FROM source_file WHERE id = document.source_file_id)
    WHEN is_of_till(party.name) OR document.nature = 'AVOIR_CLIENT' THEN closing_says(document)
      ELSE coalesce((SELECT says FROM statement WHERE about ? document.id LIMIT 1),
        -- An export may name no service: then "payé par carte" on the invoice tells who pays it out.
        concat_ws(' ', (SELECT says FROM export WHERE about ? document.id LIMIT 1),
          (SELECT extract_json->>'description' FROM source_file
           WHERE id = document.source_file_id AND document.nature = 'FACTURE_CLIENT'))) END END`,
  means: "CASE WHEN is_of_till(party.name) THEN closing_means(document) END",
  source: "document.sales_source_id",
  platforms: `CASE WHEN document.sales_source_id IS NOT NULL THEN (
    SELECT jsonb_build_object('counted', string_agg(says, ' ') FILTER (WHERE told = 'same'),
      'apart', string_agg(says, ' ') FILTER (WHERE told = 'other'))
    FROM sales_source own CROSS JOIN LATERAL (SELECT concat_ws(' ', name, array_to_string(known_as, ' ')) AS says,
      source_says(own, document.sales_source_id, document.sold_until) AS told) AS answer
    WHERE kind = 'platform') END`,
  is_of_payments:
    "(SELECT kind = 'receipts' FROM sales_source source WHERE source.id = document.sales_source_id)",
  orders: "(SELECT orders FROM told_order WHERE closing = document.id LIMIT 1)",
  restated:
    "CASE WHEN is_of_till(party.name) THEN (SELECT jsonb_agg(amount) FROM statement WHERE about ? document.id) END",
  deposits:
    "CASE document.metadata #>> '{answers,deposit_invoiced,answer}' WHEN 'paid' THEN document.metadata #> '{answers,deposit_invoiced,about}' END",
  kept: "document.metadata #> '{answers,deposit_invoiced,kept}'",
  untold_deposit: `CASE WHEN document.nature = 'FACTURE_CLIENT' AND document.metadata #> '{answers,deposit_invoiced}' IS NULL THEN (
    SELECT -round(sum((line->>'montant_ht')::numeric * (1 + coalesce(rate.code::numeric, 0) / 100)), 2)
    FROM source_file CROSS JOIN jsonb_path_query(extract_json, '$.lignes_economiques[*] ? (
      @.accounting_category == "acompte_fournisseur" && @.montant_ht.type() == "number")') AS line
    LEFT JOIN ref_fiscal_category rate ON category_type = 'taux_tva' AND code = line->>'taux_tva'
    WHERE source_file.id = document.source_file_id AND NOT EXISTS (
      SELECT FROM document bill WHERE bill.third_party_id = document.third_party_id
        AND bill.nature = 'ACOMPTE_CLIENT' AND counts(bill))) END`,
  open: "abs(left_to_pay)",
  paid: "CASE WHEN left_to_pay < 0 THEN 0 ELSE document.amount - left_to_pay END",
  is_overpaid: "left_to_pay < 0",
  is_given_up: "false",
  sign: "payment_sign(document) * sign(left_to_pay)::int",
};

/**
 * The left join keeps documents that have no third party; their `party` columns are then NULL.
 * Both names are relied on by the column maps, by `isPayable` and by `meansAround`. `document` is
 * also handed over as a whole row, as in `payment_sign(document)`, so it has to stay the table
 * itself under its own name. The former debts don't use this join, as each of them belongs to a
 * party.
 */
const pieces = "document LEFT JOIN third_party party ON party.id = document.third_party_id";

/**
 * The outer parentheses matter: the text is placed after an AND, and without them its OR would let
 * documents past the conditions on their stage. Inside, AND binds tighter than OR, so the question
 * about the sole trader limits the `ik_bareme` entries alone. OPENING_BALANCES is left out on
 * purpose of the list, since `formerDebts` splits such a document by party and account. In
 * `doubtful` this condition applies to the first branch only: reversed and given-up documents are
 * added without it.
 */
const isPayable = `(document.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT', 'AVOIR_FOURNISSEUR', 'AVOIR_CLIENT',
    'ACOMPTE_FOURNISSEUR', 'ACOMPTE_CLIENT', 'FRAIS', 'BULLETIN_PAIE', 'AVIS_FISCAL')
  OR document.metadata->>'type_od' = 'ik_bareme' AND NOT (SELECT is_sole_trader()))`;

/** Of former books, which hold the debts of many: of one who has several, each account's. */
const formerDebt = (number: string, piece: string, nature: string, day: string): Columns => ({
  ...settledPiece,
  id: `concat_ws(' ', ${piece}, party.id, account)`,
  nature,
  date: `${day}::text`,
  due: "NULL",
  number: `'${number}'`,
  file: "NULL",
  category: "NULL",
  open: "abs(debt.open)",
  paid: "greatest(abs(debt.owed) - abs(debt.open), 0)",
  is_overpaid: "false",
  is_foreign: "false",
  is_given_up: "false",
  sign: "sign(debt.owed)::int",
  items: itemsOf(piece),
});

/**
 * What was owed when the books began has no pieces of its own; what was only awaited then (408, 418) is owed by the
 * bill that comes. What is open of it or, of the "own" ones, what movements pay already or may give back.
 */
const formerDebts = (which: "open" | "own") => {
  // Decides three things together: the extra columns, and the filter of each of the two halves.
  // The "own" form reads the CTEs `own` and `bounced`, which `paidPiecesSql` alone defines, so it
  // can't be used in `OPEN_PIECES_SQL`. It selects by what the movements are linked to, whatever
  // is still open, so a debt that was paid in full is found again when its payment bounces.
  const isOwn = which === "own";
  // The movements that pay this party's debt, as in {"m7": true}. The party is compared as well as
  // the document, because one document of opening balances holds the debts of many, and a payment
  // to one of them must not show up at the others. Where a party has several accounts, the row of
  // each gets the same object. An aggregate over no rows is NULL, hence the fallback to '{}':
  // `payablePieces` looks movements up in this object without checking for null.
  const paidBy = (piece: string) =>
    `coalesce((SELECT jsonb_object_agg(movement, true) FROM own WHERE doc_id = ${piece} AND party = debt.third_party_id), '{}')`;
  // UNION ALL matches columns by place, and `columns` sorts them by name, so all branches of a
  // query need the same set of keys. `paidPiecesSql` selects `movements` and `payouts` in its
  // first branch, `OPEN_PIECES_SQL` does not; this adds them to both halves in the one case and to
  // neither in the other. A former debt is no closing of a till, so it has no payouts.
  const told = (piece: string) =>
    isOwn ? { movements: paidBy(piece), payouts: "NULL::jsonb" } : {};
  // The first half takes the opening balances, the second `v_former_debt`. Sums are debit less
  // credit, so a supplier's debt of 500 is -500. A payment that debits 200 to the same account and
  // party leaves -300, which the columns turn into 300 open, 200 paid and a sign of -1. Entries
  // that settle the document directly are added likewise. The "open" filter multiplies both sums:
  // zero means settled and a negative product means that the balance has crossed over, so neither
  // is listed. `account` stays NULL for a party with one account, and `concat_ws` then leaves it
  // out of the id.
  return `SELECT ${columns({ ...formerDebt("Balance d’ouverture", "document.id", "document.nature", "document.doc_date"), ...told("document.id") })}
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
  WHERE document.nature = 'OPENING_BALANCES' AND counts(document)
    AND ${isOwn ? `(document.id, party.id) IN (SELECT doc_id, party FROM own UNION ALL SELECT doc_id, party FROM bounced)` : "debt.open * debt.owed > 0 AND account_code !~ '^4[01]8'"}
  UNION ALL
  SELECT ${columns({ ...formerDebt("Ancienne comptabilité", "document_id", "nature", "day"), ...told("document_id") })}
  FROM (SELECT *, CASE WHEN count(*) OVER (PARTITION BY third_party_id) > 1 THEN account_code END AS account
    FROM v_former_debt) debt JOIN third_party party ON party.id = third_party_id
  WHERE ${isOwn ? `(document_id, party.id) IN (SELECT doc_id, party FROM own UNION ALL SELECT doc_id, party FROM bounced)` : "open * owed > 0"}`;
};

/**
 * Placed after the last branch, this sorts the whole union, so it may use only the names of output
 * columns. PostgreSQL puts NULL first when sorting downwards, hence NULLS LAST for pieces without
 * a date. `date` is text by then, which sorts rightly as long as it is written year first.
 * `payablePieces` filters and maps without sorting again, so this order carries on within each of
 * its groups.
 */
const youngestFirst = "ORDER BY date DESC NULLS LAST, party, number";

/**
 * All that is left to pay, and what was paid too much: the same for each movement. Its balance is worked out only where
 * payments don't simply come to a piece's amount, as they do for nearly all in large books.
 */
export const OPEN_PIECES_SQL = sql<PayablePiece>`WITH doubtful AS (
    SELECT document.id FROM document LEFT JOIN (
      SELECT doc_id, sum(item.amount) AS paid, min(sign(txn.amount)) AS least, max(sign(txn.amount)) AS most,
        bool_or(role = 'REFUND' OR abs(txn.amount) <> item.amount) AS is_mixed
      FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
      LEFT JOIN bank_transaction txn ON txn.id = txn_id GROUP BY doc_id) AS payments ON doc_id = document.id
    WHERE document.stage IN ('validated', 'qualified', 'reconciled', 'posted', 'done') AND ${isPayable}
      AND (coalesce(paid, 0) <> document.amount OR is_mixed OR least <> payment_sign(document) OR most <> payment_sign(document))
    UNION SELECT id FROM document WHERE stage = 'reversed'
    UNION SELECT doc_id FROM v_given_up),
    balance AS MATERIALIZED (
      SELECT id, left_to_pay FROM v_open_doc_balance WHERE id = ANY (ARRAY(SELECT id FROM doubtful))),
    statement AS MATERIALIZED (
      SELECT document.amount, NOT is_of_till(party.name) AS is_billed,
        CASE WHEN is_of_till(party.name) THEN closing_says(document) ELSE party.name END AS says,
        -- Beside the pieces stands the amount that former versions asked about.
        jsonb_path_query_array(told, '$.about[*] ? (!(@ starts with "amount"))') AS about
      FROM ${pieces} CROSS JOIN LATERAL (
        SELECT coalesce(document.metadata #> '{answers,sales_told_twice}', document.metadata #> '{answers,payment_counted}') AS told) AS answer
      WHERE document.nature = 'FACTURE_CLIENT' AND document.stage IN ('rejected', 'reversed') AND told->>'answer' = 'reject'),
    export AS MATERIALIZED (
      SELECT closing_says(document) AS says, metadata #> '{answers,partly_told,about}' AS about
      FROM document WHERE metadata #>> '{answers,partly_told,answer}' = 'invoiced' AND counts(document)),
    -- A till that prints its cards leaves untold what was paid online: whose sales it has is for its owner to say.
    holder AS MATERIALIZED (
      SELECT id FROM sales_source holder
      WHERE EXISTS (SELECT FROM sales_source own, jsonb_array_elements(own.answers) AS told WHERE ${isPaidOnline} AND told->>'about' = holder.id)
        AND EXISTS (SELECT FROM (
          SELECT document AS closing FROM document WHERE sales_source_id = holder.id AND counts(document)
          ORDER BY sold_until DESC LIMIT 60) AS last WHERE untold_sales(closing) > 0)),
    told_order AS MATERIALIZED (
      SELECT document.id AS closing,
        jsonb_build_object('says', says, 'sold', untold_sales(document), 'is_shared', is_shared, 'is_ahead', true) AS orders
      FROM document JOIN holder ON holder.id = sales_source_id CROSS JOIN LATERAL (
        SELECT string_agg(concat_ws(' ', name, array_to_string(known_as, ' ')), ' ') AS says, count(*) > 1 AS is_shared
        FROM sales_source own WHERE ${isPaidOnline} AND source_says(own, holder.id, sold_until) = 'same') AS platforms
      WHERE document.id IN (SELECT id FROM doubtful) AND says IS NOT NULL
      UNION ALL SELECT closing, jsonb_build_object('says', says, 'sold', sold, 'is_shared', is_shared) AS orders FROM (
        SELECT closing.id AS closing, says, sold, platforms.amount, is_shared, is_billed,
          sum(sold) OVER (PARTITION BY about, is_billed) AS all_sold
        FROM (SELECT about, is_billed, string_agg(says, ' ') AS says, sum(amount) AS amount, count(*) > 1 AS is_shared
          FROM statement GROUP BY about, is_billed) AS platforms JOIN document closing ON about ? closing.id
        CROSS JOIN LATERAL (SELECT CASE WHEN is_billed THEN sold_on_account(closing) ELSE untold_sales(closing) END AS sold) AS told
      ) AS told
      WHERE all_sold = amount OR is_billed AND all_sold > amount)
  SELECT ${columns(openPiece)} FROM ${pieces} JOIN balance ON balance.id = document.id
  WHERE left_to_pay <> 0 AND document.stage IN ('validated', 'qualified', 'reconciled', 'posted', 'done', 'reversed')
  UNION ALL ${formerDebts("open")} ${youngestFirst}`;

/** A closing may be paid as a whole before a card terminal takes back what it has taken off. */
const meansAround = `CASE WHEN document.doc_date BETWEEN (SELECT min(day) - 10 FROM movement WHERE amount < 0)
    AND (SELECT max(day) + 31 FROM movement WHERE amount < 0) AND is_of_till(party.name)
  THEN closing_means(document) END`;

/**
 * Pieces that some of these movements may give money back for or pay twice, and those that they pay already, of which
 * some are open. `payablePieces` tells which of them are for which movement: in large books thousands are for many.
 */
export const paidPiecesSql = (
  movements: readonly AskedMovement[],
) => sql<PaidPiece>`WITH ${askedMovements(movements)},
    -- Who books online has paid before he comes: the last closing takes what the next one will count.
    booked AS MATERIALIZED (
      SELECT closing.id, jsonb_build_object('says', concat_ws(' ', name, array_to_string(known_as, ' ')), 'sold', 0, 'is_ahead', true) AS orders
      FROM sales_source own CROSS JOIN jsonb_array_elements(answers) AS said
      JOIN (SELECT DISTINCT coalesce(day, current_date) AS day FROM movement WHERE amount > 0) AS paid ON ${isPaidOnline} AND said->>'answer' = 'same'
      CROSS JOIN LATERAL (
        SELECT id FROM document WHERE sales_source_id = said->>'about' AND counts(document) AND sold_until <= day + 31
        ORDER BY sold_until DESC, id LIMIT 1) AS closing),
    -- Cards that were typed into the till as cash are paid out beyond those that its closing prints.
    rung_up AS MATERIALIZED (
      SELECT closing.id, jsonb_agg(movement.id) AS payouts FROM movement JOIN sales_source own ON own.kind IN ('till', 'receipts')
      CROSS JOIN LATERAL (
        SELECT id, sold_since(document) AS since FROM document
        WHERE sales_source_id = own.id AND counts(document) AND sold_until >= sold_on ORDER BY sold_until, id LIMIT 1) AS closing
      WHERE since <= sold_on GROUP BY closing.id),
    own AS MATERIALIZED (
      SELECT txn_id AS movement, doc_id, item.metadata->>'third_party_id' AS party FROM reconciliation_item item
      JOIN reconciliation_group recon ON recon.id = item.group_id WHERE txn_id IN (SELECT id FROM movement)),
    -- Debts of before the books that were paid by the sum that comes back.
    bounced AS MATERIALIZED (
      SELECT doc_id, item.metadata->>'third_party_id' AS party FROM movement
      JOIN bank_transaction txn ON txn.amount = -movement.amount
      JOIN reconciliation_group recon ON recon.txn_id = txn.id JOIN reconciliation_item item ON item.group_id = recon.id
      WHERE item.metadata ? 'third_party_id'),
    linked AS MATERIALIZED (
      SELECT doc_id, jsonb_object_agg(movement, is_own ORDER BY is_own) AS movements FROM (
        SELECT movement, doc_id, true AS is_own FROM own
        UNION ALL
        -- What another payment of this sum was for.
        SELECT movement.id, doc_id, false FROM movement
        JOIN bank_transaction txn ON txn.amount = movement.amount
        JOIN reconciliation_group recon ON recon.txn_id = txn.id
        JOIN reconciliation_item item ON item.group_id = recon.id) AS link
      WHERE doc_id IS NOT NULL GROUP BY doc_id),
    told AS MATERIALIZED (
      SELECT doc_id AS repair, max(item.amount) AS insured FROM reconciliation_group recon
      JOIN reconciliation_item item ON group_id = recon.id WHERE source_kind = 'INSURER' GROUP BY doc_id)
  SELECT ${columns({ ...settledPiece, says: "CASE WHEN rung_up.payouts IS NOT NULL THEN closing_says(document) END", means: meansAround, orders: "(SELECT orders FROM booked WHERE booked.id = document.id LIMIT 1)", insured: "insured", movements: "coalesce(linked.movements, '{}')", payouts: "rung_up.payouts" })} FROM ${pieces}
  LEFT JOIN linked ON doc_id = document.id LEFT JOIN told ON repair = document.id LEFT JOIN rung_up ON rung_up.id = document.id
  WHERE document.stage IN ('validated', 'qualified', 'reconciled', 'posted', 'done', 'reversed') AND ${isPayable}
    AND (doc_id IS NOT NULL OR payouts IS NOT NULL
      OR document.amount IN (SELECT abs(amount) FROM movement)
      OR insured IN (SELECT -amount FROM movement)
      OR document.id IN (SELECT id FROM booked)
      OR document.amount > (SELECT min(amount) FROM movement WHERE amount > 0) AND payment_sign(document) < 0
      OR document.amount > (SELECT min(-amount) FROM movement WHERE amount < 0) AND payment_sign(document) > 0
      OR document.id IN (SELECT doc_id FROM v_given_up))
  UNION ALL ${formerDebts("own")} ${youngestFirst}`;
