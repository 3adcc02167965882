/*
 * Finds the bills of a period that were booked as small equipment though their price may make them
 * an asset. The query narrows the books to documents with a large enough debit on a 6063 account,
 * and dearSmallEquipment then decides from the loaded pieces.
 */
import type { Reader } from "../core/database";
import { dearSmallEquipment, loadAssetRules } from "../pieces/assets";
import { loadPiecesOf } from "../pieces/load";
import type { Day } from "../records/days";
import type { Named } from "../records/declarations";
import { noCents, toEuros } from "../records/money";

export interface ChargedEquipment extends Named {
  /** Euros without VAT. */
  readonly amount: number;
}

/** What a year's charges hold as small equipment, and may be a machine by its price. */
export async function chargedEquipment(
  tx: Reader,
  periodId: string,
  lastDay: Day,
): Promise<ChargedEquipment[]> {
  // The same rules give the threshold for the query and judge the pieces, so both steps agree.
  const rules = await loadAssetRules(tx);
  const bills = await tx.all<{ id: string; name: string }>(
    `SELECT document.id, coalesce(party.name, document.label, 'Sans nom') AS name
     FROM period JOIN standing_entries() entry ON entry_date BETWEEN start_date AND end_date
     JOIN document ON document.id = source_doc_id
     LEFT JOIN third_party party ON party.id = document.third_party_id
     WHERE period.id = $1 AND EXISTS (SELECT FROM journal_entry_line
       WHERE header_id = entry.id AND account_code LIKE '6063%' AND debit > $2)
     ORDER BY doc_date, document.id`,
    [periodId, toEuros(rules.threshold(lastDay))],
  );
  const pieces = await loadPiecesOf(tx, bills, rules);
  const dear = new Map(pieces.map((piece) => [piece.id, dearSmallEquipment(piece, rules)]));
  // Walking the bills keeps the query's order. A bill without a dear piece counts as zero and
  // drops out.
  return bills.flatMap(({ id, name }) => {
    const amount = dear.get(id) ?? noCents;
    return amount > 0 ? [{ name, doc_id: id, amount: toEuros(amount) }] : [];
  });
}
