import type { Transaction } from "../core/database";
import { findAsset, sellAsset, takeBackSales, withdrawExit } from "../entries/depreciation-plan";
import type { AssetRules } from "../pieces/assets";
import type { Correction } from "../pieces/corrections";
import type { AmountLine, Piece } from "../pieces/facts";
import { soldLines, unknownSale } from "../qualification/sold-assets";
import { toCents, toEuros } from "../records/money";

interface Sold {
  readonly id: string;
  readonly piece: string;
  readonly price: number;
}

/** What somebody noted as gone on the day of an invoice, and for its price, is what that one sold. */
export async function nameNotedSales(
  tx: Transaction,
  piece: Piece,
  rules: AssetRules,
): Promise<void> {
  const { line } = (await unknownSale(tx, piece, rules)) ?? {};
  const { date } = piece.facts;
  if (!line || !date) return;
  const price = toEuros(line.net);
  const noted = await tx.first<{ id: string }>(
    `SELECT id FROM fixed_asset WHERE disposal_date = $1 AND disposal_amount = $2
       AND NOT metadata ? 'sold_by' ORDER BY created_at, id LIMIT 1`,
    [date, price],
  );
  if (!noted) return;
  await sellAsset(tx, noted.id, { day: date, price, piece: piece.id });
  await nameNotedSales(tx, piece, rules);
}

/**
 * Equipment left on the day and for the price of the invoice that sold it, and is there again when that one
 * sold something else. An exit that was approved is reversed first.
 */
export async function followSales(
  tx: Transaction,
  corrections: readonly Correction[],
  rules: AssetRules,
): Promise<void> {
  const sold = await tx.all<Sold>(
    `SELECT id, metadata->>'sold_by' AS piece, disposal_amount AS price FROM fixed_asset asset
     WHERE metadata->>'sold_by' = ANY ($1) AND NOT EXISTS (
       SELECT FROM document leaving JOIN journal_entry_header ON source_doc_id = leaving.id
       WHERE leaving.metadata->>'removes' = asset.id AND counts(leaving)
         AND decision = 'APPROVED')
     ORDER BY created_at, id`,
    [corrections.map(({ piece }) => piece.id)],
  );
  const unsold: string[] = [];
  for (const { id, piece: invoice, price } of sold) {
    const correction = corrections.find(({ piece }) => piece.id === invoice);
    if (!correction) continue;
    const { readBefore, piece } = correction;
    const isItsLine = ({ net }: AmountLine) => net === toCents(price);
    const [before, lines] = [soldLines(readBefore, rules), soldLines(piece.facts, rules)];
    const place = before.findIndex(isItsLine);
    const line = lines.length === before.length ? lines[place] : lines.find(isItsLine);
    // Another price was typed by someone.
    const net = place < 0 && lines.length > 0 ? toCents(price) : line?.net;
    const { acquisition_date, disposal_date } = await findAsset(tx, id);
    const day = disposal_date === readBefore.date ? piece.facts.date : disposal_date;
    if (net === undefined || !day || day < acquisition_date) unsold.push(id);
    else if (day !== disposal_date || net !== toCents(price)) {
      await withdrawExit(tx, id);
      await sellAsset(tx, id, { day, price: toEuros(net), piece: invoice });
    }
  }
  if (unsold.length > 0) await takeBackSales(tx, unsold);
}
