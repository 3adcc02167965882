import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { AssetRules } from "../pieces/assets";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { AmountLine, Facts, Piece } from "../pieces/facts";
import { formatAmount, toCents } from "../records/money";

/** Most assets to choose from; the others are marked as sold in their own list. */
const mostChoices = 8;

/** The lines that sell equipment. */
export function soldLines(facts: Facts, { accounts }: AssetRules): readonly AmountLine[] {
  if (facts.kind !== "invoice" || facts.side !== "sale" || facts.variant !== "invoice") return [];
  return facts.lines.filter(
    ({ category = "", net }) =>
      net > 0 && (category === "vente_immobilisation" || accounts.has(category)),
  );
}

/** The first line that sells equipment of which no recorded asset left for that price. */
export async function unknownSale(
  tx: Reader,
  { facts }: Piece,
  rules: AssetRules,
): Promise<AmountLine | undefined> {
  const sold = soldLines(facts, rules);
  if (sold.length === 0) return;
  const left = await tx.all<{ price: number }>(
    `SELECT disposal_amount AS price FROM fixed_asset
     WHERE abs(disposal_date - $1::date) < 366 AND disposal_amount IS NOT NULL`,
    [facts.date],
  );
  const prices = left.map(({ price }) => toCents(price));
  return sold.find(({ net }) => {
    const place = prices.indexOf(net);
    if (place >= 0) prices.splice(place, 1);
    return place < 0;
  });
}

/** What is sold has to leave the books with what was left of its price. */
export async function saleQuestions(
  tx: Reader,
  piece: Piece,
  rules: AssetRules,
): Promise<Raised[]> {
  const sale = await unknownSale(tx, piece, rules);
  if (!sale) return [];
  const assets = await tx.all<{ id: string; label: string; price: number }>(
    `SELECT id, label, acquisition_amount AS price FROM fixed_asset
     WHERE disposal_date IS NULL AND acquisition_date <= $1
     ORDER BY position(lower(label) IN lower($2)) > 0 DESC, acquisition_date DESC, id
     LIMIT ${mostChoices}`,
    [piece.facts.date, sale.description ?? piece.facts.label ?? ""],
  );
  if (assets.length === 0) return [];
  return [
    raise(
      "asset_sold_pending",
      `Quelle immobilisation est vendue pour ${formatAmount(sale.net)} HT\u00a0?`,
      choices(
        ...assets.map(({ id, label, price }) => ({
          value: id,
          label: `${label} (${formatAmount(toCents(price))})`,
        })),
        { value: "other", label: "Aucune de celles-ci" },
      ),
    ),
  ];
}

/** An asset may be recorded after the invoice that sells it, or told to be the one that was sold. */
export const saleTies: TiesOf = (changed) => [
  [
    changed.in("fixed_asset").ids,
    `SELECT id FROM document
     WHERE cardinality($::text[]) > 0 AND nature = 'FACTURE_CLIENT' AND ${inWork}`,
  ],
];
