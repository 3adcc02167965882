import type { Transaction } from "../core/database";
import { postAgain } from "../entries/depreciation-entries";
import {
  findAsset,
  planDepreciation,
  withdrawDepreciation,
  withdrawExit,
} from "../entries/depreciation-plan";
import {
  type AssetRules,
  boughtAsset,
  type Equipment,
  equipmentOn,
  withoutSmallAssets,
} from "../pieces/assets";
import { type CompanyFacts, chargedVatOn } from "../pieces/company-facts";
import type { Correction } from "../pieces/corrections";
import type { Facts, Piece } from "../pieces/facts";
import { recoverableVat } from "../pieces/qualification";
import type { Day } from "../records/days";
import { add, toCents, toEuros } from "../records/money";

/** Condition in SQL: nobody has approved what the asset lost. */
export const isUnapproved = `NOT EXISTS (SELECT 1 FROM depreciation_schedule
  JOIN journal_entry_header header ON header.id = posted_header_id
  WHERE fixed_asset_id = fixed_asset.id AND decision = 'APPROVED')`;

/** In SQL: what credit notes took off the price of an asset since its bill (`credited-equipment.ts`). */
const credited = `coalesce((
  SELECT sum(value::numeric) FROM jsonb_each_text(fixed_asset.metadata->'credits')), 0)`;

/** In SQL: what the bill of an asset says. */
export const billedPrice = `(acquisition_amount + ${credited})`;

/**
 * Equipment recorded at the price or on the day of its purchase follows when these are corrected, and goes
 * when none was bought. What someone typed otherwise stays; once its depreciation is approved, the bill asks
 * (`outdated-equipment.ts`).
 */
export async function followPurchases(
  tx: Transaction,
  corrections: readonly Correction[],
  company: CompanyFacts | undefined,
  rules: AssetRules,
): Promise<void> {
  const recorded = await tx.all<Purchase & { readonly id: string; readonly piece: string }>(
    `SELECT id, source_doc_id AS piece, acquisition_date AS day, ${billedPrice} AS amount,
       account_code AS account, label
     FROM fixed_asset WHERE source_doc_id = ANY ($1) ORDER BY created_at, id`,
    [corrections.map(({ piece }) => piece.id)],
  );
  if (recorded.length === 0) return;
  const isBought = (facts: Facts) =>
    boughtAsset(withoutSmallAssets(facts, rules, false), rules) !== undefined;
  for (const { piece, former } of corrections) {
    const { facts } = piece;
    const equipment = (read: Facts) => equipmentOf({ ...piece, facts: read }, rules, company);
    const assets = recorded.filter((asset) => asset.piece === piece.id);
    if (isBought(former) && !isBought(facts)) {
      for (const { id } of assets) await removeUnsold(tx, id);
      continue;
    }
    const corrected = correctedEquipment(equipment(former), equipment(facts));
    for (const { id, ...asset } of assets) {
      // Each line is the price of one asset: two of the same price may differ now.
      const place = corrected.findIndex(([{ price }]) => price === toCents(asset.amount));
      const [bought] = place < 0 ? [] : corrected.splice(place, 1);
      const moved = bought ?? corrected.find(([{ account }]) => account === asset.account);
      const day = asset.day === former.date ? facts.date : undefined;
      await correctPurchase(tx, id, {
        day: day ?? asset.day,
        amount: bought ? toEuros(bought[1].price) : asset.amount,
        account: moved?.[0].account === asset.account ? moved[1].account : asset.account,
        label: (moved?.[0].label === asset.label && moved[1].label) || asset.label,
      });
    }
  }
}

/** The equipment on a purchase, at the price that its VAT leaves. */
export function equipmentOf(
  { facts, qualification }: Pick<Piece, "facts" | "qualification">,
  rules: AssetRules,
  company: CompanyFacts | undefined,
): Equipment[] {
  return equipmentOn(facts, rules, (invoice, category) =>
    recoverableVat(invoice, qualification, category, chargedVatOn(company, facts.date)),
  );
}

const wholeOf = (parts: readonly Equipment[]): Equipment => ({
  price: add(...parts.map(({ price }) => price)),
  account: parts[0]?.account ?? "",
  label: parts[0]?.label,
});

/** What a bill tells of the equipment that was recorded from it. */
export function toldPurchase(
  piece: Piece,
  recorded: Purchase,
  rules: AssetRules,
  company: CompanyFacts | undefined,
): Purchase {
  const equipment = equipmentOf(piece, rules, company);
  const price = toCents(recorded.amount);
  const bought = equipment.find((part) => part.price === price) ?? wholeOf(equipment);
  const day = piece.facts.date ?? recorded.day;
  return { ...recorded, day, amount: toEuros(bought.price), account: bought.account };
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
  return now.length > 0 ? [...lines, [wholeOf(former), wholeOf(now)]] : lines;
}

/** Of what was sold since, the sale tells that it was there. */
export async function removeUnsold(tx: Transaction, id: string): Promise<void> {
  const unsold = await tx.first(
    `SELECT 1 FROM fixed_asset WHERE id = $1 AND disposal_date IS NULL AND ${isUnapproved}`,
    [id],
  );
  if (!unsold) return;
  await withdrawDepreciation(tx, id);
  await tx.run("DELETE FROM fixed_asset WHERE id = $1", [id]);
}

export interface Purchase {
  readonly day: Day;
  readonly amount: number;
  readonly account: string;
  readonly label: string;
}

export async function correctPurchase(
  tx: Transaction,
  id: string,
  { day, amount, account, label }: Purchase,
): Promise<void> {
  const corrected = await tx.run(
    `UPDATE fixed_asset SET acquisition_date = $2, account_code = $4, label = $5,
       acquisition_amount = $3 - ${credited}
     WHERE id = $1
       AND (acquisition_date, ${billedPrice}, account_code, label) IS DISTINCT FROM ($2, $3, $4, $5)
       AND residual_value < $3 - ${credited}
       AND coalesce(disposal_date >= $2, true) AND ${isUnapproved}`,
    [id, day, amount, account, label],
  );
  if (corrected === 0) return;
  const booked = await withdrawDepreciation(tx, id);
  await withdrawExit(tx, id);
  await planDepreciation(tx, await findAsset(tx, id));
  for (const end of booked) await postAgain(tx, id, end);
}
