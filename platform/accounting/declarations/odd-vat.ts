import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { isTakenOver } from "../core/taken-over";
import { billedDeposits } from "../deposits/awaited";
import { answerSql } from "../pieces/answers";
import { FIRST_PART, MOST_EXCESS, ownClaim } from "../reconciliation/unpaid-rest";
import { allOf } from "../records/third-parties";
import { paidWithAnother } from "./paid-beyond";
import type { Sign } from "./told-before";
import { type UntoldDeposits, untoldDeposits } from "./untold-deposits";

/** What the books show as odd, where that changes the VAT of a period. */
export interface OddVat extends Sign {
  readonly sign: keyof typeof signs;
  /** Below zero where both directions count, and this was paid by the company. */
  readonly amount: number;
  /** Whose it is, where that leads to another piece. */
  readonly party?: string | null;
}

const isTill = "bool_or(is_of_till(party.name))";
const before = "sum(turned) FILTER (WHERE entry_date < start_date)";

/**
 * By third party, since an account holds the deposits of others too. What opening balances hold of them in one sum may
 * be anybody's; a till that counts whole stays takes off those of all guests. Goods from overseas and exempt ones bear no
 * VAT that a deposit could lack.
 */
const depositsOf = ({ accounts: own, side }: UntoldDeposits) => `
  WITH deposit AS (
    -- An entry by hand may name him in its line alone.
    SELECT max(ARRAY[
        CASE document.third_party_id WHEN party.id THEN piece_name(document) ELSE party.name END, document.id])
        FILTER (WHERE ${side} > 0 AND entry_date >= start_date AND bears_vat) AS piece,
      party_id, sum(turned) + CASE WHEN ${isTill} THEN sum(least(sum(turned), 0)) OVER ()
        ELSE least(sum(sum(turned)) FILTER (WHERE party_id IS NULL) OVER (), 0) END AS wrong,
      coalesce(${before}, 0) + CASE WHEN ${isTill} THEN sum(least(${before}, 0)) OVER () ELSE 0 END AS wrong_before,
      sum(turned) FILTER (WHERE ${isTakenOver}) AS former
    FROM period JOIN journal_entry_line line ON ${own.map((code) => `account_code LIKE '${code}%'`).join(" OR ")}
    JOIN journal_entry_header header ON header.id = header_id AND entry_date <= end_date
      AND header.decision = 'APPROVED' AND header.id NOT IN (SELECT repeated_balances())
    LEFT JOIN document ON document.id = source_doc_id
    CROSS JOIN LATERAL (SELECT coalesce(line.third_party_id, document.third_party_id) AS party_id,
      ${side === "credit" ? "credit - debit" : "debit - credit"} AS turned) AS own
    CROSS JOIN LATERAL (
      -- A deposit of the whole price takes off all VAT: then the paper alone tells that there was some.
      SELECT sum(debit - credit) FILTER (WHERE account_code LIKE '445%') <> 0
        OR NOT bool_or(account_code ~ '^4(0[14]|11|45)') AND EXISTS (
          SELECT FROM source_file WHERE source_file.id = source_file_id
            AND extract_json @> '{"montants": {"has_taxes": true}}') AS bears_vat
      FROM journal_entry_line WHERE header_id = header.id) AS taxed
    LEFT JOIN third_party party ON party.id = party_id
    WHERE period.id = $1 GROUP BY party_id)
  SELECT piece[1] AS name, piece[2] AS doc_id, wrong - greatest(wrong_before, 0) AS amount
  FROM deposit
  WHERE party_id IS NOT NULL AND piece IS NOT NULL AND wrong > greatest(wrong_before, 0)
    -- Former books hold it under "ROUX", its invoice is for "M. et Mme Roux".
    AND NOT EXISTS (SELECT FROM deposit other WHERE other.former = -deposit.wrong AND other.wrong = other.former)`;

/** In SQL: movements of the period that are explained by a category alone. */
const toldAs = `
  period JOIN bank_transaction txn ON value_date BETWEEN start_date AND end_date
  JOIN reconciliation_group recon ON txn_id = txn.id
  JOIN reconciliation_item item ON group_id = recon.id AND item.role = 'DIRECT'
  JOIN ref_fiscal_category category
    ON category_type = 'accounting_category' AND code = item.metadata->>'direct_category'`;

const movement = "txn.label AS name, txn.document_id AS doc_id, txn.id AS movement";

const hasWaitingVat = (piece: string) => `EXISTS (
  SELECT FROM journal_entry_header billed JOIN journal_entry_line vat ON header_id = billed.id
  WHERE source_doc_id = ${piece} AND vat.account_code = '${accounts.vatWaiting}')`;

/** In SQL: a customer's invoice whose VAT waits for its payment, on the day of the movement. */
const waitingSale = `
  document sale JOIN v_open_doc_balance balance ON balance.id = sale.id
  WHERE sale.nature = 'FACTURE_CLIENT' AND is_ready(sale) AND left_to_pay > 0
    AND sale.doc_date BETWEEN value_date - 120 AND value_date + 5 AND ${hasWaitingVat("sale.id")}`;

/** In SQL: such an invoice that the movement may pay. */
const mayPaySale = `
  SELECT FROM ${waitingSale} AND (code = 'affacturage' OR left_to_pay = txn.amount AND left_to_pay >= 100)`;

/** In SQL: what was paid is just the VAT of a bill, or so much more. An insurer pays the rest of a repair. */
const isVatOf = (bill: string, more = "0") => `EXISTS (
  SELECT FROM journal_entry_header billed JOIN journal_entry_line vat ON header_id = billed.id
  WHERE ${bill} AND journal_code = 'AC' AND vat.account_code ~ '^445(6[26]|8)'
    AND item.amount BETWEEN debit AND debit + ${more})`;

/** In SQL, of a repair: what an insurer mostly leaves with whom he insures. */
const excess = `CASE WHEN EXISTS (
    SELECT FROM source_file WHERE source_file.id = source_file_id
      AND extract_json->>'accounting_category' = 'entretien_reparation')
  THEN (document.amount - debit) * ${MOST_EXCESS / 100} ELSE 0 END`;

/** In SQL: movements with the pieces that they pay, in the period in which both are there. */
const paid = (natures: string) => `
  period JOIN bank_transaction txn ON value_date BETWEEN start_date - 60 AND end_date
  JOIN reconciliation_group recon ON txn_id = txn.id
  JOIN reconciliation_item item ON group_id = recon.id
  JOIN document ON document.id = doc_id AND document.nature ~ '^(${natures})'
    AND greatest(value_date, document.doc_date) BETWEEN start_date AND end_date
  JOIN third_party party ON party.id = third_party_id`;

/** Each finds what it is about, once: in the period in which it came to be. */
const signs = {
  depositsBought: depositsOf(untoldDeposits.bought),
  depositsSold: depositsOf(untoldDeposits.sold),
  // Both have to be there for it to be deducted.
  depositsAside: `
    SELECT ${movement}, -txn.amount AS amount
    FROM ${billedDeposits} JOIN v_open_doc_balance balance ON balance.id = piece.id AND left_to_pay > 0
    JOIN period ON greatest(value_date, piece.doc_date) BETWEEN start_date AND end_date
    WHERE period.id = $1 AND ${hasWaitingVat("piece.id")}`,
  // Others may pay for a customer: a factor a part of his invoices, an insurer or the owner of a building one of them.
  paidAsOther: `
    SELECT ${movement}, item.amount FROM ${toldAs}
    WHERE period.id = $1 AND txn.amount > 0 AND counter_account_code ~ '^(16|4[4-7]|519|7)'
      AND EXISTS (${mayPaySale})`,
  // Rents may be billed without VAT.
  paidForInvoice: `
    SELECT ${movement}, item.amount FROM ${toldAs}
    WHERE period.id = $1 AND txn.amount > 0 AND counter_account_code ~ '^(16|7(?!52))'
      AND txn.label ~* '\\m(fac?|fact|factures?)\\M\\W*(\\w{1,3}\\W+)?\\d{2}' AND NOT EXISTS (${mayPaySale})`,
  // VAT on goods is due with the money that comes before them, and their invoice only counts it in its own month.
  goodsPaidAhead: `
    SELECT piece_name(document) AS name, document.id AS doc_id, item.amount
    FROM period JOIN bank_transaction txn ON value_date BETWEEN start_date AND end_date AND txn.amount > 0
    JOIN reconciliation_group recon ON txn_id = txn.id
    JOIN reconciliation_item item ON group_id = recon.id
    JOIN document ON document.id = doc_id AND document.nature = 'FACTURE_CLIENT' AND document.doc_date > end_date
    JOIN third_party party ON party.id = third_party_id AND NOT is_of_till(party.name)
    WHERE period.id = $1 AND EXISTS (
      SELECT FROM journal_entry_header billed JOIN journal_entry_line vat ON header_id = billed.id
      WHERE billed.source_doc_id = document.id AND decision <> 'REJECTED' AND vat.account_code LIKE '44571%')`,
  // While the former books are missing, nothing tells which VAT waits for it.
  paidOfBefore: `
    SELECT ${movement}, sign(txn.amount) * item.amount AS amount FROM ${toldAs}
    WHERE period.id = $1 AND code = 'avant_reprise' AND balances_begin() IS NULL AND former_file() IS NULL`,
  // Who kept the books until then left nobody who owes as much.
  paidUnowed: `
    SELECT ${movement}, least(item.amount, -owed) AS amount FROM ${toldAs}
    CROSS JOIN LATERAL (
      SELECT sum(debit - credit) AS owed FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
      LEFT JOIN third_party party ON party.id = third_party_id
      WHERE account_code LIKE '411%' AND (party.id IS NULL OR party.name = '${allOf("411")}') AND entry_date <= value_date
        AND header.decision = 'APPROVED' AND header.id NOT IN (SELECT repeated_balances())) AS held
    WHERE period.id = $1 AND txn.amount > 0 AND code = 'avant_reprise' AND owed < 0
      AND (balances_begin() IS NOT NULL OR former_file() IS NOT NULL)
      AND NOT EXISTS (SELECT FROM v_former_invoices WHERE direction = 'CLIENT' AND open_balance = item.amount)`,
  // A return of here carried it, and none asked for it. In the first months it may come of a return of before.
  creditPaidBack: `
    SELECT ${movement}, item.amount FROM ${toldAs}
    WHERE period.id = $1 AND code = 'remboursement_tva' AND balance_before(period.id, '44583') < item.amount / 2
      AND EXISTS (
        SELECT FROM fiscal_declaration filed JOIN period own ON own.id = filed.period_id AND own.end_date < value_date
        CROSS JOIN LATERAL (SELECT greatest((payload_json #>> '{CA3,27_TAXE,amount}')::numeric,
          (payload_json #>> '{CA12,51_TAXE,amount}')::numeric) AS carried) AS credit
        WHERE submitted_at IS NOT NULL AND item.amount <= carried + 1
          AND (item.amount >= carried - 1 OR value_date > coalesce(taken_over_on(), '-infinity') + 200))`,
  // Only the tax office and customs take VAT: paid to others it was that of an invoice.
  paidAsVat: `
    SELECT ${movement}, item.amount FROM ${toldAs}
    WHERE period.id = $1 AND txn.amount < 0 AND code = 'tva_paiement'
      AND txn.label !~* '\\m(d[dgr]fip|finances pub\\w*|tr[eé]sor|imp[oô]ts?|sie|douanes?)\\M'
      AND (txn.label ~* '\\mvir' OR ${isVatOf("billed.entry_date BETWEEN value_date - 120 AND value_date + 5")})`,
  // Unless somebody said that the rest is still owed, or its insurer paid that to the company.
  vatPaidAlone: `
    SELECT piece_name(document) AS name, document.id AS doc_id, item.amount FROM ${paid("FACTURE_")}
    WHERE period.id = $1 AND txn.amount < 0 AND item.amount < document.amount / 2
      AND abs(item.amount - document.amount * ${FIRST_PART / 100}) >= 1
      AND document.metadata #> '{answers,partial_payment}' IS NULL
      AND ${isVatOf("billed.source_doc_id = document.id", excess)}
      AND (SELECT left_to_pay FROM v_open_doc_balance balance WHERE balance.id = document.id) > 0
      AND NOT EXISTS (${ownClaim("document.amount - item.amount", "document.doc_date")})`,
  // The VAT of services follows their payments. A credit note takes such money from its invoice, and nothing is left then.
  givenBack: `
    SELECT piece_name(document) AS name, document.id AS doc_id, sign(txn.amount) * least(item.amount, left_to_pay) AS amount
    FROM ${paid("FACTURE_|FRAIS")} JOIN v_open_doc_balance balance ON balance.id = document.id AND left_to_pay > 0
    -- The first condition spares large books most of what follows.
    WHERE period.id = $1 AND txn.amount * payment_sign(document) < 0
      AND txn.label !~* '\\m(impay[eé]|rejet)' AND NOT is_of_till(party.name)
      AND EXISTS (SELECT FROM v_doc_payment payment WHERE payment.id = item.id AND gives_back)
      AND (SELECT sum(debit - credit) FROM journal_entry_header billed JOIN journal_entry_line ON header_id = billed.id
        WHERE source_doc_id = document.id AND account_code ~ '^445[^8]') <> 0`,
  // A bill was left unpaid since the last one was paid twice; a customer took off what he had paid too much.
  paidWithAnother: `
    SELECT piece_name(document) AS name, document.id AS doc_id, part AS amount, document.third_party_id AS party
    FROM ${paidWithAnother}
    WHERE period.id = $1 AND part > 0 AND ${hasWaitingVat("document.id")}
    ORDER BY document.doc_date, document.id`,
  beyondRates: `
    SELECT piece_name(document) AS name, document.id AS doc_id, vat - most AS amount
    FROM period JOIN journal_entry_header header ON entry_date BETWEEN start_date AND end_date
      AND journal_code = 'AC' AND decision = 'APPROVED' AND NOT ${isReversed("header.id")}
    JOIN document ON document.id = source_doc_id AND original_currency IS NULL
    JOIN source_file file ON file.id = source_file_id
    CROSS JOIN LATERAL (
      SELECT sum(debit) AS vat FROM journal_entry_line
      WHERE header_id = header.id AND account_code ~ '^445(6[26]|8)') AS deducted
    CROSS JOIN LATERAL (
      SELECT round(sum((net->>'montant_ht')::numeric * rate.code::numeric) / 100, 2) AS most
      -- Less a deposit that was only paid, an invoice prints a part of what it counts.
      FROM jsonb_path_query(
        coalesce(document.metadata #> '{answers,deposit_invoiced,data,montants}', extract_json->'montants'),
        '$.detail_ht[*] ? (@.montant_ht.type() == "number")') AS net
      -- Where a rate wasn't read, VAT was deducted by one of France.
      JOIN ref_fiscal_category rate
        ON category_type = 'taux_tva' AND code = coalesce(net->>'taux_tva', '20.00')) AS told
    WHERE period.id = $1 AND most > 0 AND vat > most * 1.02 + 1`,
  // One to three such sums are owed to him, or by him, since the books of before: their VAT isn't due with it. What
  // is billed each month meets that debt each month.
  paidBeforeOlder: `
    SELECT piece_name(document) AS name, document.id AS doc_id, item.amount, party.id AS habit
    FROM ${paid("FACTURE_")}
    JOIN v_former_invoices former ON former.third_party_id = party.id
      AND open_balance IN (item.amount, 2 * item.amount, 3 * item.amount)
      AND direction = CASE WHEN txn.amount > 0 THEN 'CLIENT' ELSE 'FOURNISSEUR' END
    WHERE period.id = $1`,
  // What was paid beyond such a debt may be for a sale that isn't in the books yet.
  paidBeyondOlder: `
    SELECT DISTINCT ON (former.id, former.third_party_id) ${movement}, -open_balance AS amount
    FROM v_former_invoices former
    JOIN reconciliation_item item ON doc_id = former.id
    JOIN reconciliation_group recon ON recon.id = group_id
    JOIN period ON period.id = $1
    JOIN bank_transaction txn ON txn.id = txn_id AND value_date BETWEEN start_date AND end_date
    JOIN journal_entry_line line
      ON line.header_id = txn.header_id AND line.third_party_id = former.third_party_id
    WHERE direction = 'CLIENT' AND former.amount = 0 AND open_balance < 0 AND NOT is_of_till(third_party_name)
    ORDER BY former.id, former.third_party_id, value_date DESC, txn.id`,
  // An invoice stays for a deposit that its till lacks. One that has the whole sale leaves as much unpaid, unless it prints
  // the deposit as such: then vouchers and cheques alone may still come.
  depositsInTill: `
    SELECT piece_name(invoice) AS name, invoice.id AS doc_id, rest AS amount
    FROM period JOIN document invoice ON invoice.doc_date BETWEEN start_date AND end_date AND counts(invoice)
      AND ${answerSql("invoice", "invoices_counted")} = 'deposit'
    JOIN document closing ON closing.id = invoice.metadata #>> '{answers,invoices_counted,about,0}'
    JOIN v_open_doc_balance balance ON balance.id = closing.id
    CROSS JOIN LATERAL (
      SELECT sum(credit) AS sold FROM standing_entries() header JOIN journal_entry_line ON header_id = header.id
      WHERE source_doc_id = invoice.id AND account_code LIKE '70%') AS entry
    CROSS JOIN LATERAL (
      SELECT max(rest) AS rest FROM closing_means(closing) AS means, unnest(ARRAY[left_to_pay, left_to_pay
        - coalesce((means->>'vouchers')::numeric, 0) - coalesce((means->>'cheque')::numeric, 0)]) AS rest
      WHERE rest BETWEEN sold AND sold * 1.2 + 0.05) AS unpaid
    WHERE period.id = $1 AND rest IS NOT NULL`,
} as const satisfies Record<string, string>;

export async function oddVat(tx: Reader, periodId: string): Promise<readonly OddVat[]> {
  const found: OddVat[] = [];
  for (const [sign, sql] of Object.entries(signs)) {
    const rows = await tx.all<Omit<OddVat, "sign">>(
      `SELECT * FROM (${sql}) AS odd WHERE abs(amount) >= 1`,
      [periodId],
    );
    found.push(...rows.map((row) => ({ ...row, sign: sign as OddVat["sign"] })));
  }
  return found;
}
