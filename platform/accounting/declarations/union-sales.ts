/*
 * Decides in two passes whether sales to other countries of the Union call for a statement. A
 * query picks the past month's candidates by buyer, regime and postings, and isSoldToUnion then
 * judges the loaded papers one by one. The query lets buyers outside the Union through as well, so
 * the second pass can't be dropped.
 */
import { isGoodsSold } from "../core/accounts";
import type { Reader } from "../core/database";
import type { Facts } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { addDays, type Day, startOfMonth } from "../records/days";
import { chargesFrenchVat, isInUnion } from "../records/third-parties";

/** Billed without VAT to somebody in another country of the Union, who owes it there. */
export const isSoldToUnion = (facts: Facts): boolean =>
  facts.kind === "invoice" &&
  facts.lines.every(({ vat }) => vat === 0) &&
  (facts.intraEu || (isInUnion(facts.receiver) && !chargesFrenchVat(facts.receiver)));

/** Whether last month had such sales: a statement tells of them by the tenth working day of this one. */
export async function owesUnionStatement(tx: Reader, today: Day): Promise<boolean> {
  // The last day of the month before: on 2 March 2026 it is 28 February, and startOfMonth(end)
  // then gives 1 February.
  const end = addDays(startOfMonth(today), -1);
  // A buyer with no country on record drops out here, unless the paper itself says intra_eu.
  const abroad = await tx.all<{ id: string }>(
    `SELECT sale.id
     FROM settings_on($2), document sale JOIN source_file file ON file.id = source_file_id
     LEFT JOIN third_party buyer ON buyer.id = third_party_id
     WHERE doc_date BETWEEN $1 AND $2 AND nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') AND counts(sale)
       AND (buyer.country_code <> 'FR' OR extract_json->>'intra_eu' = 'true')
       -- There nobody pays VAT: firms have a number, and only their services go on it.
       AND (regime_tva <> 'FRANCHISE' OR coalesce(buyer.vat_number, buyer.registration_number) IS NOT NULL)
       AND NOT EXISTS (
         SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
         WHERE source_doc_id = sale.id AND (regime_tva = 'FRANCHISE' AND ${isGoodsSold("account_code")}
           -- Private clients are billed with the VAT of their country.
           OR fiscal_metadata->>'type_operation_tva' = 'vad_autre_em'))`,
    [startOfMonth(end), end],
  );
  const ids = abroad.map(({ id }) => id);
  // Without candidates nothing is loaded; otherwise one sale that passes is enough.
  return ids.length > 0 && (await loadPieces(tx, ids)).some(({ facts }) => isSoldToUnion(facts));
}
