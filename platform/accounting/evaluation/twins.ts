import type { Reader } from "../core/database";
import type { Row, RowChange } from "../core/recorded";
import { isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import { isReversible } from "../entries/reverse";
import { answerSql } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import type { Nature } from "../records/labels";
import { toEuros } from "../records/money";
import { isOfFormerBooks } from "../records/pieces";
import { isEnded } from "../records/stages";

/** A receipt may come once as a bill and once as an expense. */
const alike: readonly Nature[] = ["FACTURE_FOURNISSEUR", "FRAIS"];

/** In SQL: a piece's number without what varies from one reading to the next. */
function plainNumber(number: string): string {
  return `regexp_replace(lower(${number}), '[^a-z0-9]', '', 'g')`;
}

/** In SQL: on one day, "N° F-118" is "F-118" with a word more that was read before it. */
const isWithin = (one: string, other: string) =>
  `(least(length(${one}), length(${other})) > 2
    AND right(${one}, length(${other})) = right(${other}, length(${one})))`;

/**
 * An older piece that says the same: of the same party and amount, with the same number or day. Two
 * numbers that differ tell two pieces apart. Of an employee it is the payslip of the same month.
 */
export async function findTwin(
  tx: Reader,
  { id, nature, thirdPartyId, facts }: Piece,
): Promise<string | undefined> {
  const older = `SELECT other.id FROM document other JOIN document mine ON mine.id = $1
    WHERE other.id <> mine.id AND other.nature = ANY ($2)
      AND ${thirdPartyId ? "other.third_party_id = $3" : "other.third_party_id IS NULL AND $3::text IS NULL"}
      AND counts(other)
      AND stands_before(other, mine)`;
  const find = async (condition: string, ...values: readonly unknown[]) => {
    const natures = alike.includes(nature) ? alike : [nature];
    const sql = `${older} AND ${condition} ORDER BY other.created_at LIMIT 1`;
    return (await tx.first<{ id: string }>(sql, [id, natures, thirdPartyId, ...values]))?.id;
  };
  switch (facts.kind) {
    case "invoice": {
      if (!thirdPartyId || !facts.total) return undefined;
      const theirs = plainNumber("other.metadata->>'invoice_number'");
      const mine = plainNumber("$5");
      const told = [toEuros(facts.total), facts.number ?? "", facts.date ?? null];
      const twin = await find(
        `other.amount = $4 AND (${theirs} = nullif(${mine}, '') OR other.doc_date = $6 AND (
           ${theirs} = '' OR ${mine} = '' OR ${theirs} IS NULL OR ${isWithin(theirs, mine)}))`,
        ...told,
      );
      return twin ?? (await tx.first<{ id: string }>(inFormerBooks, [thirdPartyId, ...told]))?.id;
    }
    case "payslip": {
      if (!thirdPartyId || !facts.date) return undefined;
      const month = facts.date.slice(0, 7);
      const twin = await find("to_char(other.doc_date, 'YYYY-MM') = $4", month);
      if (twin || facts.gross === 0) return twin;
      return (await tx.first<{ id: string }>(inFormerWages, [month, toEuros(facts.gross)]))?.id;
    }
    case "tax_notice":
      return find(
        "other.amount = $4 AND other.doc_date = $5 AND lower(other.label) = lower($6)",
        toEuros(facts.amount),
        facts.date ?? null,
        facts.tax ?? "",
      );
    default:
      return undefined;
  }
}

/**
 * An older invoice of the same party, year and number with another total: one of them was misread, or the
 * supplier corrected it. Tills begin anew with their numbers each day.
 */
export async function findOtherTotal(
  tx: Reader,
  { id, nature, thirdPartyId, facts }: Piece,
): Promise<string | undefined> {
  if (facts.kind !== "invoice" || facts.variant === "expense" || !thirdPartyId) return undefined;
  const found = await tx.first<{ id: string }>(
    `SELECT other.id FROM document other JOIN document mine ON mine.id = $1
     WHERE other.third_party_id = $2 AND other.nature = $3 AND other.amount <> mine.amount
       AND ${plainNumber("other.metadata->>'invoice_number'")} = nullif(${plainNumber("$4")}, '')
       AND date_trunc('year', other.doc_date) = date_trunc('year', mine.doc_date)
       AND counts(other)
       AND stands_before(other, mine)
     ORDER BY other.created_at LIMIT 1`,
    [id, thirdPartyId, nature, facts.number ?? ""],
  );
  return found?.id;
}

const ofLists = ["bills_listed", "list_booked"] as const;

/** In SQL: whether someone is asked about a list of this piece. */
const isAsked = (piece: string) =>
  `(${ofLists.map((code) => `coalesce(${piece}.blocking_reasons @> '[{"code": "${code}"}]', false)`).join(" OR ")})`;

/** In SQL: whether someone has answered that, or left it aside. */
const isTold = (piece: string) =>
  `(${ofLists
    .map(
      (code) => `${answerSql(piece, code)} IS NOT NULL
        OR coalesce(${piece}.metadata->'skipped_blockings' @> '[{"code": "${code}"}]', false)`,
    )
    .join(" OR ")})`;

/**
 * In SQL: all that a supplier billed on some days in a row, when it adds up to his later `document`, which
 * then may only list it.
 */
const listedBills = `(
  WITH day AS (
    SELECT *, sum(price) OVER (ORDER BY doc_date) AS up_to_here FROM (
      SELECT doc_date, array_agg(id ORDER BY id) AS bills,
        sum(amount * CASE nature WHEN 'AVOIR_FOURNISSEUR' THEN -1 ELSE 1 END) AS price
      FROM document other
      WHERE other.third_party_id = document.third_party_id AND other.id <> document.id
        AND other.nature IN ('FACTURE_FOURNISSEUR', 'AVOIR_FOURNISSEUR')
        AND counts(other)
        AND other.doc_date BETWEEN document.doc_date - 45 AND document.doc_date
      GROUP BY doc_date) AS billed)
  SELECT listed.bills FROM day first JOIN day last ON last.doc_date >= first.doc_date
    AND last.up_to_here - first.up_to_here + first.price = document.amount
  CROSS JOIN LATERAL (
    SELECT array_agg(id) AS bills FROM day, unnest(day.bills) AS id
    WHERE doc_date BETWEEN first.doc_date AND last.doc_date) AS listed
  WHERE cardinality(listed.bills) > 1
  ORDER BY last.doc_date - first.doc_date LIMIT 1)`;

/** The bills that this one adds up: suppliers send a list of what they billed in a week or a month. */
export async function findListedBills(tx: Reader, { id }: Piece): Promise<readonly string[]> {
  const found = await tx.first<{ bills: string[] }>(
    `SELECT bills FROM document CROSS JOIN LATERAL ${listedBills} AS listed
     WHERE document.id = $1 AND nature = 'FACTURE_FOURNISSEUR'`,
    [id],
  );
  return found?.bills ?? [];
}

export interface BookedList {
  readonly id: string;
  readonly name: string;
  readonly date: Day;
  readonly bills: readonly string[];
}

/** A list that was approved as a bill before the last of its bills came. */
export function findBookedList(tx: Reader, { id }: Piece): Promise<BookedList | undefined> {
  return tx.first(
    `SELECT document.id, document.doc_date AS date, bills,
       coalesce(document.metadata->>'invoice_number', document.label, '') AS name
     FROM document mine JOIN document USING (third_party_id) CROSS JOIN LATERAL ${listedBills} AS listed
     WHERE mine.id = $1 AND mine.nature = 'FACTURE_FOURNISSEUR' AND document.nature = mine.nature
       AND document.doc_date BETWEEN mine.doc_date AND mine.doc_date + 45 AND mine.id = ANY (bills)
       AND document.amount > mine.amount
       -- One of the bills asks for all.
       AND NOT EXISTS (SELECT 1 FROM document other
         WHERE other.id = ANY (bills || document.id) AND other.id <> mine.id
           AND (${isTold("other")} OR ${isAsked("other")} AND NOT ${isAsked("mine")}))
       AND EXISTS (SELECT 1 FROM journal_entry_header header
         WHERE source_doc_id = document.id AND ${isReversible})
     ORDER BY document.doc_date LIMIT 1`,
    [id],
  );
}

/** Lists that were read before the last of their bills, and took themselves for one. */
export async function overtakenLists(tx: Reader, ids: readonly string[]): Promise<string[]> {
  const found = await tx.all<{ id: string }>(
    `SELECT document.id FROM document CROSS JOIN LATERAL ${listedBills} AS listed
     WHERE nature = 'FACTURE_FOURNISSEUR' AND ${inWork} AND document.id <> ALL ($1)
       AND EXISTS (SELECT 1 FROM document bill
         WHERE bill.id = ANY ($1) AND bill.third_party_id = document.third_party_id
           AND bill.doc_date BETWEEN document.doc_date - 45 AND document.doc_date)
       AND bills && $1::text[]
       AND NOT ${isAsked("document")} AND NOT ${isTold("document")}`,
    [ids],
  );
  return found.map((list) => list.id);
}

/** Another program's entries hold bills without their papers, which may be brought later. */
const inFormerBooks = `
  SELECT id FROM former_file() AS id
  WHERE id IS NOT NULL AND EXISTS (
    SELECT 1 FROM journal_entry_line owed JOIN journal_entry_header header ON header.id = header_id
    WHERE third_party_id = $1 AND account_code ~ '^4[01]' AND debit + credit = $2::numeric
      AND source_doc_id IS NULL AND source_txn_id IS NULL AND journal_code <> 'AN'
      AND NOT ${isReversed("header.id")}
      AND (${plainNumber("piece_ref")} = nullif(${plainNumber("$3")}, '')
        OR coalesce(piece_date, entry_date) = $4::date)
      -- A payment has no charge or income beside it.
      AND EXISTS (SELECT 1 FROM journal_entry_line WHERE header_id = header.id
        AND account_code ~ '^[267]'))`;

/** They hold the wages of a month (641) in one sum, whoever earned them. */
const inFormerWages = `
  SELECT id FROM former_file() AS id
  WHERE id IS NOT NULL AND $2 <= (
    SELECT sum(debit - credit)
    FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    WHERE account_code LIKE '641%' AND to_char(entry_date, 'YYYY-MM') = $1
      AND source_doc_id IS NULL AND source_txn_id IS NULL AND decision = 'APPROVED')`;

/** Amount with day and with number, and the number alone: a piece that shares one of these may be a double. */
function doubleKeys({ extract_json }: Row): string[] {
  const data = Object(extract_json);
  const amount = Number(data.montants?.ttc ?? data.net_a_payer ?? data.montant_a_payer);
  if (!Number.isFinite(amount)) return [];
  const days = [data.date_facture, data.date_frais, data.date_emission, data.periode];
  const numbers = [data.numero_facture, data.numero_ticket].map((one) => one && plain(String(one)));
  const marks = [...days, ...numbers].filter(Boolean);
  return [
    ...marks.map((mark) => `${Math.abs(amount).toFixed(2)} ${mark}`),
    ...numbers.filter(Boolean),
  ];
}

const plain = (number: string) => number.toLowerCase().replace(/[^a-z0-9]/g, "");

/** Pieces that were asked about because they look like one of these, or list it. */
const doublesOf = (ids: string) => `SELECT id FROM document
  WHERE jsonb_path_query_array(blocking_reasons,
      '$[*].details.context.*[*] ? (@.type() == "string")') ?| ${ids}
    AND blocking_reasons IS NOT NULL`;

function countsAgain(change: RowChange): boolean {
  return change.op === "update" && isEnded(change.before.stage) && !isEnded(change.after.stage);
}

export const twinTies: TiesOf = (changed) => [
  // Their double may be gone, or may have come.
  [
    [...changed.in("document").ids, ...changed.values("document_id", "source_doc_id")],
    doublesOf("$::text[]"),
  ],
  [
    changed.in("source_file").ids,
    doublesOf("ARRAY(SELECT id FROM document WHERE source_file_id = ANY ($))"),
  ],
  [
    changed.in("source_file").rows.flatMap(doubleKeys),
    `SELECT id FROM document WHERE ${inWork} AND (amount || ' ' || doc_date = ANY ($)
       OR amount || ' ' || ${plainNumber("metadata->>'invoice_number'")} = ANY ($)
       OR ${plainNumber("metadata->>'invoice_number'")} = ANY ($))`,
  ],
  // What was put aside may come back after its double was read.
  [
    changed.in("document").where(countsAgain).ids,
    `SELECT document.id FROM document JOIN document former USING (amount)
     WHERE former.id = ANY ($) AND ${inWork}`,
  ],
  // The books of another program may bring what was read here before.
  [
    changed.in("document").values("nature").filter(isOfFormerBooks),
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND ${inWork}
       AND (nature = 'BULLETIN_PAIE' OR amount IN (
         SELECT debit + credit
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE account_code ~ '^4[01]' AND source_doc_id IS NULL AND source_txn_id IS NULL))`,
  ],
];
