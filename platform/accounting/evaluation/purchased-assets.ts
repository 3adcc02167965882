import type { Transaction } from "../core/database";
import { findAsset, planDepreciation, withdrawExit } from "../entries/depreciation-plan";
import {
  type AssetRules,
  boughtAsset,
  type Equipment,
  equipmentOn,
  withoutSmallAssets,
} from "../pieces/assets";
import { type CompanyFacts, chargedVatOn } from "../pieces/company-facts";
import type { Correction } from "../pieces/corrections";
import type { Facts } from "../pieces/facts";
import { recoverableVat } from "../pieces/qualification";
import type { Day } from "../records/days";
import { add, toCents, toEuros } from "../records/money";

/** Condition in SQL: nobody has approved what the asset lost. */
const isUnposted = `NOT EXISTS (SELECT 1 FROM depreciation_schedule
  WHERE fixed_asset_id = fixed_asset.id AND posted_header_id IS NOT NULL)`;

/**
 * Equipment recorded at the price or on the day of its purchase follows when these are corrected,
 * until its depreciation is booked, and goes when none was bought. What someone typed otherwise stays.
 */
export async function followPurchases(
  tx: Transaction,
  corrections: readonly Correction[],
  company: CompanyFacts | undefined,
  rules: AssetRules,
): Promise<void> {
  const recorded = await tx.all<{ id: string; piece: string }>(
    `SELECT id, source_doc_id AS piece FROM fixed_asset WHERE source_doc_id = ANY ($1)
     ORDER BY created_at, id`,
    [corrections.map(({ piece }) => piece.id)],
  );
  if (recorded.length === 0) return;
  const isBought = (facts: Facts) =>
    boughtAsset(withoutSmallAssets(facts, rules, false), rules) !== undefined;
  for (const { piece, former } of corrections) {
    const { qualification, facts } = piece;
    const equipment = (read: Facts) =>
      equipmentOn(read, rules, (invoice, category) =>
        recoverableVat(invoice, qualification, category, chargedVatOn(company, read.date)),
      );
    const assets = recorded.filter((asset) => asset.piece === piece.id);
    if (isBought(former) && !isBought(facts)) {
      for (const { id } of assets) await removeUnsold(tx, id);
      continue;
    }
    const corrected = correctedEquipment(equipment(former), equipment(facts));
    for (const { id } of assets) {
      const { acquisition_date, acquisition_amount, account_code } = await findAsset(tx, id);
      // Each line is the price of one asset: two of the same price may differ now.
      const place = corrected.findIndex(([{ price }]) => price === toCents(acquisition_amount));
      const [bought] = place < 0 ? [] : corrected.splice(place, 1);
      const moved = bought ?? corrected.find(([{ account }]) => account === account_code);
      const day = acquisition_date === former.date ? facts.date : undefined;
      await correct(tx, id, {
        day: day ?? acquisition_date,
        amount: bought ? toEuros(bought[1].price) : acquisition_amount,
        account: moved?.[0].account === account_code ? moved[1].account : account_code,
      });
    }
  }
}

/** From what to what: line by line as long as these are the same, and as a whole. */
function correctedEquipment(
  former: readonly Equipment[],
  now: readonly Equipment[],
): [Equipment, Equipment][] {
  const lines = former.flatMap((one, index): [Equipment, Equipment][] => {
    const corrected = now[index];
    return corrected === undefined || now.length !== former.length ? [] : [[one, corrected]];
  });
  const [whole, next] = [former, now].map((parts) => ({
    price: add(...parts.map(({ price }) => price)),
    account: parts[0]?.account ?? "",
  }));
  return whole && next && now.length > 0 ? [...lines, [whole, next]] : lines;
}

/** Of what was sold since, the sale tells that it was there. */
async function removeUnsold(tx: Transaction, id: string): Promise<void> {
  await tx.run(
    `DELETE FROM fixed_asset WHERE id = $1 AND disposal_date IS NULL AND ${isUnposted}`,
    [id],
  );
}

interface Purchase {
  readonly day: Day;
  readonly amount: number;
  readonly account: string;
}

async function correct(
  tx: Transaction,
  id: string,
  { day, amount, account }: Purchase,
): Promise<void> {
  const corrected = await tx.run(
    `UPDATE fixed_asset SET acquisition_date = $2, acquisition_amount = $3, account_code = $4
     WHERE id = $1 AND (acquisition_date <> $2 OR acquisition_amount <> $3 OR account_code <> $4)
       AND residual_value < $3 AND coalesce(disposal_date >= $2, true) AND ${isUnposted}`,
    [id, day, amount, account],
  );
  if (corrected === 0) return;
  await withdrawExit(tx, id);
  await planDepreciation(tx, await findAsset(tx, id));
}
