/*
 * Fills the books with many finished pieces by writing straight into the tables: party, document,
 * entry and, where paid, the bank's movement and its match. Every statement starts from the same
 * derived table, so ids needn't be handed from one to the next. All run in one transaction.
 */
import { Database } from "../core/database";
import type { Nature } from "../records/labels";
import type { Bookkeeping } from "./bookkeeper";

/** A piece with 20 % of VAT. */
export interface SettledPiece {
  readonly nature: Nature;
  /**
   * The id comes from the name, so pieces of one name share a party. It must stay either client or
   * supplier, or one id would get two rows.
   */
  readonly party: string;
  /** Days since the year began. */
  readonly day: number;
  /** Days from its own to the last one to pay it. */
  readonly due?: number;
  /**
   * With VAT included.
   */
  readonly total: number;
  /** Days until it was paid; left out, nobody ever does. */
  readonly paid?: number;
}

/**
 * The place in the list gives the code: the third piece is 000003 and its document doc_000003. Six
 * digits last for 999,999 pieces, and each call starts again at 1. Day 0 is the first of January,
 * day 31 the first of February. A piece outside every EXERCICE period drops out without a word.
 */
const piece = `
  SELECT lpad(n::text, 6, '0') AS code, nature, party, total, due, first + day AS day, first + day + paid AS paid_on,
    nature LIKE '%_CLIENT' AS is_sale, 'tp_' || md5(party) AS party_id, exercise.id AS exercise_id
  FROM make_date($2, 1, 1) AS first, ROWS FROM (jsonb_to_recordset($1::jsonb) AS (
      nature text, party text, day int, due int, total numeric, paid int)) WITH ORDINALITY
    AS told (nature, party, day, due, total, paid, n)
  JOIN period exercise ON type = 'EXERCICE'
  WHERE first + day BETWEEN start_date AND end_date`;

const rows = [
  `INSERT INTO third_party (id, name, role)
   SELECT DISTINCT party_id, party, CASE WHEN is_sale THEN 'CLIENT' ELSE 'SUPPLIER' END FROM piece`,
  `INSERT INTO document (id, nature, stage, doc_date, due_date, third_party_id, amount, metadata)
   SELECT 'doc_' || code, nature, 'done', day, day + due, party_id, total, jsonb_build_object('invoice_number', code)
   FROM piece`,
  `INSERT INTO journal_entry_header (id, exercise_id, journal_code, entry_date, label, source_doc_id, total_debit,
     total_credit)
   SELECT 'jeh_' || code, exercise_id, CASE WHEN is_sale THEN 'VE' ELSE 'AC' END, day, party, 'doc_' || code,
     total, total FROM piece`,
  `INSERT INTO journal_entry_line (header_id, line_no, account_code, third_party_id, debit, credit)
   SELECT 'jeh_' || code, line_no, CASE WHEN is_sale THEN sold ELSE bought END,
     CASE line_no WHEN 1 THEN party_id END, CASE WHEN is_sale = (line_no = 1) THEN part ELSE 0 END,
     CASE WHEN is_sale = (line_no = 1) THEN 0 ELSE part END
   FROM piece CROSS JOIN LATERAL (VALUES
     (1, '411', '401', total),
     (2, '707', '607', round(total / 1.2, 2)),
     (3, '44571', '44566', total - round(total / 1.2, 2))) AS line (line_no, sold, bought, part)`,
  `INSERT INTO bank_transaction (id, value_date, label, amount)
   SELECT 'btx_' || code, paid_on, party, CASE WHEN is_sale THEN total ELSE -total END
   FROM piece WHERE paid_on IS NOT NULL`,
  `INSERT INTO reconciliation_group (id, txn_id)
   SELECT 'rg_' || code, 'btx_' || code FROM piece WHERE paid_on IS NOT NULL`,
  `INSERT INTO reconciliation_item (group_id, item_no, role, amount, doc_id)
   SELECT 'rg_' || code, 1, 'PAYMENT', total, 'doc_' || code FROM piece WHERE paid_on IS NOT NULL`,
];

/** Written row by row: the tools would take minutes for a year of them. */
export async function writeSettled(
  { books, year }: Bookkeeping,
  pieces: readonly SettledPiece[],
): Promise<void> {
  const database = new Database(books.address);
  const given = [JSON.stringify(pieces), Number(year)];
  await books.beside(() =>
    database.write(async (tx) => {
      for (const row of rows) await tx.run(`WITH piece AS (${piece}) ${row}`, given);
    }),
  );
  await database.close();
}
