import { sql } from "../records/sql";
import type { Movement, PayablePiece } from "./known";

/** By their names: the parts of a union are otherwise matched by their places alone. */
function columns(of: Readonly<Record<keyof PayablePiece, string>>) {
  const names = Object.keys(of).toSorted() as (keyof PayablePiece)[];
  return names.map((name) => `${of[name]} AS ${name}`).join(", ");
}

const itemsOf = (piece: string) =>
  `ARRAY(SELECT id FROM reconciliation_item WHERE doc_id = ${piece})`;

const pieceColumns = columns({
  id: "document.id",
  nature: "document.nature",
  date: "document.doc_date::text",
  party: "party.name",
  number: "document.metadata->>'invoice_number'",
  file: "file.filename",
  category: "document.metadata->>'accounting_category'",
  says: `CASE WHEN left_to_pay > 0 THEN
    CASE WHEN is_of_till(party.name) OR document.nature = 'AVOIR_CLIENT' THEN closing_says(document)
      ELSE (SELECT says FROM statement WHERE about ? document.id LIMIT 1) END END`,
  means: "CASE WHEN left_to_pay > 0 AND is_of_till(party.name) THEN closing_means(document) END",
  open: "abs(coalesce(left_to_pay, 0))",
  paid: "CASE WHEN left_to_pay < 0 THEN 0 ELSE coalesce(document.amount - left_to_pay, 0) END",
  is_overpaid: "coalesce(left_to_pay < 0, false)",
  is_foreign: "document.original_currency IS NOT NULL",
  is_given_up: "left_to_pay = 0 AND document.id IN (SELECT doc_id FROM v_given_up)",
  sign: "payment_sign(document) * CASE WHEN left_to_pay < 0 THEN -1 ELSE 1 END",
  items: itemsOf("document.id"),
});

/** Of former books, which hold the debts of many: of one who has several, each account's. */
const debtColumns = (number: string, piece: string, nature: string, day: string) =>
  columns({
    id: `concat_ws(' ', ${piece}, party.id, account)`,
    nature,
    date: `${day}::text`,
    party: "party.name",
    number: `'${number}'`,
    file: "NULL",
    category: "NULL",
    says: "NULL",
    means: "NULL",
    open: "abs(debt.open)",
    paid: "greatest(abs(debt.owed) - abs(debt.open), 0)",
    is_overpaid: "false",
    is_foreign: "false",
    is_given_up: "false",
    sign: "sign(debt.owed)::int",
    items: itemsOf(piece),
  });

/**
 * Pieces that a movement may pay: the open ones, those that it may give money back for, those that it pays
 * twice, and those that it pays already. What was owed when the books began has no pieces of its own; what was only
 * awaited then (408, 418) is owed by the bill that comes.
 */
export const payablePiecesSql = ({
  id,
  amount,
}: Pick<Movement, "id" | "amount">) => sql<PayablePiece>`WITH own AS (
    SELECT doc_id, item.metadata->>'third_party_id' AS party FROM reconciliation_item item
    JOIN reconciliation_group recon ON recon.id = item.group_id WHERE txn_id = '${id}'),
    balance AS MATERIALIZED (SELECT id, left_to_pay FROM v_open_doc_balance),
    alike AS (
      SELECT doc_id FROM bank_transaction txn
      JOIN reconciliation_group recon ON recon.txn_id = txn.id
      JOIN reconciliation_item item ON item.group_id = recon.id
      WHERE txn.amount = ${amount}),
    statement AS MATERIALIZED (
      SELECT closing_says(document) AS says, metadata #> '{answers,payment_counted,about}' AS about FROM document
      WHERE nature = 'FACTURE_CLIENT' AND stage = 'rejected'
        AND metadata #>> '{answers,payment_counted,answer}' = 'reject')
  SELECT ${pieceColumns}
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
  SELECT ${debtColumns("Balance d’ouverture", "document.id", "document.nature", "document.doc_date")}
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
  SELECT ${debtColumns("Ancienne comptabilité", "document_id", "nature", "day")}
  FROM (SELECT *, CASE WHEN count(*) OVER (PARTITION BY third_party_id) > 1 THEN account_code END AS account
    FROM v_former_debt) debt JOIN third_party party ON party.id = third_party_id
  WHERE open * owed > 0 OR (document_id, party.id) IN (SELECT own.doc_id, own.party FROM own)
  ORDER BY date DESC NULLS LAST, party`;
