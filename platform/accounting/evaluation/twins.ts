import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Piece } from "../pieces/facts";
import type { Nature } from "../records/labels";
import { toEuros } from "../records/money";
import { uncountedStages } from "../records/stages";

/** A receipt may come once as a bill and once as an expense. */
const alike: readonly Nature[] = ["FACTURE_FOURNISSEUR", "FRAIS"];

/** In SQL: a piece's number without what varies from one reading to the next. */
export function plainNumber(number: string): string {
  return `regexp_replace(lower(${number}), '[^a-z0-9]', '', 'g')`;
}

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
      AND other.stage NOT IN ${uncountedStages}
      AND (other.created_at, other.id) < (mine.created_at, mine.id)`;
  const find = async (condition: string, ...values: readonly unknown[]) => {
    const natures = alike.includes(nature) ? alike : [nature];
    const sql = `${older} AND ${condition} ORDER BY other.created_at LIMIT 1`;
    return (await tx.first<{ id: string }>(sql, [id, natures, thirdPartyId, ...values]))?.id;
  };
  switch (facts.kind) {
    case "invoice": {
      if (!thirdPartyId || !facts.total) return undefined;
      const theirs = plainNumber("other.metadata->>'invoice_number'");
      const told = [toEuros(facts.total), facts.number ?? "", facts.date ?? null];
      const twin = await find(
        `other.amount = $4 AND CASE WHEN ${theirs} <> '' AND ${plainNumber("$5")} <> ''
           THEN ${theirs} = ${plainNumber("$5")} ELSE other.doc_date = $6 END`,
        ...told,
      );
      return twin ?? (await tx.first<{ id: string }>(inFormerBooks, [thirdPartyId, ...told]))?.id;
    }
    case "payslip":
      if (!thirdPartyId || !facts.date) return undefined;
      return find("to_char(other.doc_date, 'YYYY-MM') = $4", facts.date.slice(0, 7));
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
