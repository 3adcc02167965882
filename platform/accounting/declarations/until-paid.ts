/*
 * Turns books that count what was billed into sums of what was paid, by queries over one period.
 * untilPaid gives booked totals along with the corrections for sales and costs, while
 * purchaseDeeds and worksPaid each give one further sum. Amounts follow the ledger, debit less
 * credit, so income is negated to come out above zero. Each query gives a single row, whose nulls
 * become 0 on the way to cents.
 */
import { isGoodsSold, isServiceSold } from "../core/accounts";
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { add, type Cents, toCents } from "../records/money";

/** In SQL: what customers had paid twice until a day, and got back after it. It never was income. */
const returnedAfter = (day: string) => `
  SELECT coalesce(sum(least(received - billed, given_back)), 0) AS returned FROM (
    SELECT document.amount AS billed, sum(payment.amount) FILTER (WHERE value_date <= ${day}) AS received,
      -sum(payment.amount) FILTER (WHERE value_date > ${day} AND payment.amount < 0) AS given_back
    FROM v_doc_payment payment JOIN document ON document.id = doc_id AND nature = 'FACTURE_CLIENT'
    JOIN reconciliation_group settled ON settled.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
    GROUP BY document.id) AS sale
  WHERE received > billed AND given_back > 0`;

/**
 * What makes of a result, which counts what was billed, one that counts what was paid: 3 000 less for an invoice
 * that waits, 3 000 more in the year of its payment. VAT is left out on both sides.
 */
export async function untilPaid(tx: Reader, periodId: string) {
  // Two adjustments meet in owed. Accounts between bill and money count by balance: an unpaid sale
  // of 1 200 leaves 1 200 on 411 and -200 of VAT on 4458, and the negated sum takes 1 000 off
  // sales. An unpaid purchase has the opposite signs and adds to costs. In waiting, a bill's part
  // counts by 1 if it is of this period, else by 0, less the share paid in it: 0.5 when half paid,
  // -1 when an old bill is settled in full. A document of amount 0 gives null there, which the
  // sums skip.
  const sums = await tx.first<Record<Sum, number>>(
    `WITH line AS (
       -- A payout may be a sale less what its payer billed: that was spent, and received before. VAT that fell due
       -- with both leaves 4458 on the credit side for his bill.
       SELECT line.*, entry_date, CASE left(account_code, 2) WHEN '41' THEN true WHEN '40' THEN false
         ELSE bool_or(account_code ~ '^(41|487|70)') OVER entry
           AND NOT (account_code LIKE '4458%' AND balance < 0 AND bool_or(account_code LIKE '40%') OVER entry)
         END AS of_sale
       FROM form_lines($1, true) line JOIN journal_entry_header header ON header.id = header_id
       WINDOW entry AS (PARTITION BY header_id)
     ),
     -- Parts of bills that wait for their money, those of former years below zero once they were paid.
     waiting AS (
       SELECT account_code, of_sale, part * (CASE WHEN entry_date >= start_date THEN 1 ELSE 0 END
         - coalesce(paid, 0) / nullif(document.amount, 0)) AS amount
       FROM period JOIN journal_entry_header header ON entry_date <= end_date
         AND journal_code IN ('AC', 'VE') AND decision = 'APPROVED' AND NOT ${isReversed("header.id")}
       JOIN document ON document.id = source_doc_id
       CROSS JOIN LATERAL (
         SELECT account_code, debit - credit AS part,
           bool_or(account_code LIKE '41%') OVER () AS of_sale,
           bool_or(account_code ~ '^4(01|1)') OVER () AS is_counted
         FROM journal_entry_line WHERE header_id = header.id) AS billed
       CROSS JOIN LATERAL (
         SELECT sum(payment.amount) AS paid FROM v_doc_payment payment
         JOIN reconciliation_group settled ON settled.id = group_id
         LEFT JOIN bank_transaction txn ON txn.id = txn_id
         WHERE doc_id = document.id AND coalesce(value_date, (settled.metadata->>'paid_on')::date, entry_date)
           BETWEEN start_date AND end_date) AS payments
       WHERE period.id = $1 AND is_counted AND account_code ~ '^([12]|445[267]|70|757)'
         AND (entry_date >= start_date OR paid <> 0)
     ),
     owed AS (
       SELECT of_sale, balance AS amount FROM line, period
       WHERE period.id = $1 AND NOT (opening <> 0 AND entry_date = start_date)
         -- All that comes between a bill and its money, but for equipment, which is written off.
         AND account_code ~ '^(1688|3|40[1389]|41|42|43|4421|4458|44[78]|468|48[67])'
       UNION ALL
       -- VAT on goods is due with their delivery, the price of sold equipment counts apart, and a tenant's deposit
       -- (165) never was income.
       SELECT of_sale, amount FROM waiting WHERE account_code !~ '^70'
       UNION ALL
       SELECT true, CASE turn WHEN end_date THEN returned ELSE -returned END
       FROM period CROSS JOIN LATERAL (VALUES (start_date - 1), (end_date)) AS year (turn)
       CROSS JOIN LATERAL (${returnedAfter("turn")}) AS excess WHERE period.id = $1
     )
     SELECT
       (SELECT -sum(amount) FROM owed WHERE of_sale) AS sales,
       (SELECT -sum(amount) FROM owed WHERE NOT of_sale) AS costs,
       (SELECT sum(amount) FROM waiting WHERE ${isGoodsSold("account_code")}) AS goods_waiting,
       (SELECT sum(amount) FROM waiting WHERE ${isServiceSold("account_code")}) AS services_waiting,
       -- What a customer never paid was no income.
       -sum(movement) FILTER (WHERE is_turnover(account_code) OR account_code LIKE '654%') AS sold,
       -sum(movement) FILTER (WHERE ${isGoodsSold("account_code")}) AS goods,
       -sum(movement) FILTER (WHERE ${isServiceSold("account_code")} OR account_code LIKE '752%') AS services,
       sum(movement) FILTER (WHERE account_code ~ '^68[17]1') AS depreciation
     FROM line`,
    [periodId],
  );
  const sum = (name: Sum) => toCents(sums?.[name] ?? 0);
  // An unpaid goods invoice of 1 000 gives 1 000 in goods and -1 000 in goods_waiting, so 0 as
  // paid; in the later year of its payment goods_waiting is +1 000. In sales, 1 200 that a
  // customer paid twice and got back the next year is taken off in the first year and put back in
  // the second.
  return {
    sold: sum("sold"),
    sales: sum("sales"),
    costs: sum("costs"),
    goods: add(sum("goods"), sum("goods_waiting")),
    services: add(sum("services"), sum("services_waiting")),
    depreciation: sum("depreciation"),
  };
}

/**
 * These names have to match the columns of the query: one without its column would come out as 0,
 * with no error.
 */
type Sum =
  `${"goods" | "services"}${"" | "_waiting"}` | "sold" | "sales" | "costs" | "depreciation";

/** A notary's duties and fees are no cost of letting, in a year in which land or a building was bought. */
export async function purchaseDeeds(tx: Reader, periodId: string): Promise<Cents> {
  // The lines serve twice, for the fees and for the purchase, so they are worked out once. The
  // pattern takes 211, 213 or 2131 but not 2135, and it takes a movement on the debit side to show
  // a purchase. Without one no line is summed and the result is 0.
  const deeds = await tx.first<{ paid: number | null }>(
    `WITH line AS MATERIALIZED (SELECT * FROM form_lines($1, true))
     SELECT sum(movement) AS paid FROM line
     WHERE account_code LIKE '6227%'
       AND EXISTS (SELECT FROM line WHERE account_code ~ '^21(1|3($|[^5]))' AND movement > 0)`,
    [periodId],
  );
  return toCents(deeds?.paid ?? 0);
}

/** What was paid in an exercise for works that are written off in the books: bathrooms, boilers, gardens. */
export async function worksPaid(tx: Reader, periodId: string): Promise<Cents> {
  // Each payment counts for the part that went to the works: with 6 000 on such an account in a
  // bill of 7 200, a payment of 3 600 gives 6 000 × 3 600 / 7 200 = 3 000. The bill may be of an
  // earlier exercise, as the day of payment decides: the bank's, else paid_on of the group, else
  // that of the entry. An amount above 0 is required because it divides.
  const works = await tx.first<{ paid: number | null }>(
    `SELECT sum((debit - credit) * payment.amount / document.amount) AS paid
     FROM period JOIN v_doc_payment payment ON true
     JOIN reconciliation_group settled ON settled.id = payment.group_id
     LEFT JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document ON document.id = payment.doc_id AND document.amount > 0
     JOIN journal_entry_header header ON source_doc_id = document.id AND journal_code = 'AC'
       AND header.decision = 'APPROVED' AND NOT ${isReversed("header.id")}
     JOIN journal_entry_line line ON line.header_id = header.id AND account_code ~ '^(212|2135|215|2181)'
     WHERE period.id = $1 AND coalesce(value_date, (settled.metadata->>'paid_on')::date, header.entry_date) BETWEEN start_date AND end_date`,
    [periodId],
  );
  return toCents(works?.paid ?? 0);
}
