import type { Transaction } from "../core/database";
import { findAsset, planDepreciation, withdrawExit } from "../entries/depreciation-plan";
import { equipmentPrices, loadAssetRules } from "../pieces/assets";
import { chargedVatOn, loadCompany } from "../pieces/company-facts";
import type { Data } from "../pieces/data";
import type { Facts } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { recoverableVat } from "../pieces/qualification";
import { readFacts } from "../pieces/read-facts";
import type { Day } from "../records/days";
import { add, type Cents, toCents, toEuros } from "../records/money";

/**
 * Equipment recorded at the price or on the day of its purchase follows when these are corrected,
 * until its depreciation is booked. What someone typed otherwise stays.
 */
export async function followPurchases(tx: Transaction): Promise<void> {
  const recorded = await tx.all<{ id: string; piece: string; former: Data | null }>(
    `SELECT DISTINCT ON (asset.created_at, asset.id)
       asset.id, source_doc_id AS piece, before->'extract_json' AS former
     FROM audit_change change JOIN document ON source_file_id = row_id
     JOIN fixed_asset asset ON source_doc_id = document.id
     WHERE correlation_id = current_setting('tolvo.correlation_id')
       AND table_name = 'source_file' AND op = 'update' AND before ? 'extract_json'
     ORDER BY asset.created_at, asset.id, change.id`,
  );
  if (recorded.length === 0) return;
  const company = await loadCompany(tx);
  const rules = await loadAssetRules(tx);
  const ids = recorded.map(({ piece }) => piece);
  for (const { id: pieceId, nature, qualification, facts } of await loadPieces(tx, ids, rules)) {
    const pricesOf = (read: Facts) =>
      equipmentPrices(read, rules, (invoice, category) =>
        recoverableVat(invoice, qualification, category, chargedVatOn(company, read.date)),
      );
    const assets = recorded.filter(({ piece }) => piece === pieceId);
    const former = readFacts(nature, assets[0]?.former ?? {});
    const prices = correctedPrices(pricesOf(former), pricesOf(facts));
    for (const { id } of assets) {
      const { acquisition_date, acquisition_amount } = await findAsset(tx, id);
      // Each line is the price of one asset: two of the same price may differ now.
      const place = prices.findIndex(([price]) => price === toCents(acquisition_amount));
      const [price] = place < 0 ? [] : prices.splice(place, 1);
      const day = acquisition_date === former.date ? facts.date : undefined;
      await correct(
        tx,
        id,
        day ?? acquisition_date,
        price ? toEuros(price[1]) : acquisition_amount,
      );
    }
  }
}

/** From what to what: line by line as long as these are the same, and as a whole. */
function correctedPrices(former: readonly Cents[], now: readonly Cents[]): [Cents, Cents][] {
  const lines = former.flatMap((price, index): [Cents, Cents][] => {
    const corrected = now[index];
    return corrected === undefined || now.length !== former.length ? [] : [[price, corrected]];
  });
  return [...lines, [add(...former), add(...now)]];
}

async function correct(tx: Transaction, id: string, day: Day, amount: number): Promise<void> {
  const corrected = await tx.run(
    `UPDATE fixed_asset SET acquisition_date = $2, acquisition_amount = $3
     WHERE id = $1 AND (acquisition_date <> $2 OR acquisition_amount <> $3)
       AND residual_value < $3 AND coalesce(disposal_date >= $2, true)
       AND NOT EXISTS (SELECT 1 FROM depreciation_schedule
         WHERE fixed_asset_id = fixed_asset.id AND posted_header_id IS NOT NULL)`,
    [id, day, amount],
  );
  if (corrected === 0) return;
  await withdrawExit(tx, id);
  await planDepreciation(tx, await findAsset(tx, id));
}
