import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { aboutLine, isToldOf } from "../pieces/answers";
import type { AssetRules } from "../pieces/assets";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { AmountLine, Facts, Piece } from "../pieces/facts";
import { type Day, formatDay } from "../records/days";
import { formatAmount, toCents, toEuros } from "../records/money";

/** Most assets to choose from; the others are marked as sold in their own list. */
const mostChoices = 8;

/** The lines that sell equipment. */
export function soldLines(facts: Facts, rules: AssetRules): readonly AmountLine[] {
  if (facts.kind !== "invoice" || facts.side !== "sale" || facts.variant !== "invoice") return [];
  return facts.lines.filter(
    ({ category = "", net }) =>
      net > 0 && (category === "vente_immobilisation" || rules.accounts.has(category)),
  );
}

interface UnknownSale {
  readonly line: AmountLine;
  /** The lines that were asked about so far, with this one. */
  readonly about: readonly string[];
}

/** The first line that sells equipment of which nobody said yet what it is. */
export async function unknownSale(
  tx: Reader,
  { id, facts, answers }: Piece,
  rules: AssetRules,
): Promise<UnknownSale | undefined> {
  const lines = soldLines(facts, rules);
  if (lines.length === 0) return;
  const told = answers.asset_sold_pending;
  const isOther = (place: number) => told !== undefined && isToldOf(told, place);
  const sold = await tx.all<{ price: number }>(
    "SELECT disposal_amount AS price FROM fixed_asset WHERE metadata->>'sold_by' = $1",
    [id],
  );
  const prices = sold.map(({ price }) => toCents(price));
  const unsold = lines.flatMap(({ net }, place) => {
    const known = isOther(place) ? undefined : prices.indexOf(net);
    if (known !== undefined && known >= 0) prices.splice(known, 1);
    return known === -1 ? place : [];
  });
  // What is left was sold here too, at a price that somebody typed.
  const unknown = unsold[prices.length];
  const line = lines[unknown ?? -1];
  const asked = lines.flatMap((_, place) => (place === unknown || isOther(place) ? place : []));
  return line && { line, about: asked.map(aboutLine) };
}

/** What is sold has to leave the books with what was left of its price. */
export async function saleQuestions(
  tx: Reader,
  piece: Piece,
  rules: AssetRules,
): Promise<Raised[]> {
  const { line, about } = (await unknownSale(tx, piece, rules)) ?? {};
  if (!line) return [];
  const assets = await tx.all<{ id: string; label: string; price: number; left: Day | null }>(
    // Somebody may have noted already that it left.
    `SELECT id, label, acquisition_amount AS price, disposal_date AS left FROM fixed_asset
     WHERE acquisition_date <= $1 AND NOT metadata ? 'sold_by'
       AND (disposal_date IS NULL OR abs(disposal_date - $1::date) < 366)
     ORDER BY disposal_amount IS NOT DISTINCT FROM $3 DESC, position(lower(label) IN lower($2)) > 0 DESC,
       disposal_amount IS NOT NULL DESC, acquisition_date DESC, id
     LIMIT ${mostChoices}`,
    [piece.facts.date, line.description ?? piece.facts.label ?? "", toEuros(line.net)],
  );
  if (assets.length === 0) return [];
  return [
    raise(
      "asset_sold_pending",
      `Quelle immobilisation est vendue pour ${formatAmount(line.net)} HT\u00a0?`,
      {
        about,
        ...choices(
          ...assets.map(({ id, label, price, left }) => ({
            value: id,
            label: `${label} (${formatAmount(toCents(price))}${left ? `, sortie le ${formatDay(left)}` : ""})`,
          })),
          { value: "other", label: "Aucune de celles-ci" },
        ),
      },
    ),
  ];
}

/** An asset may be recorded after the invoice that sells it was approved, or told to be the one that was sold. */
export const saleTies: TiesOf = (changed) => [
  [
    changed.in("fixed_asset").ids,
    `SELECT id FROM document
     WHERE cardinality($::text[]) > 0 AND nature = 'FACTURE_CLIENT' AND (${inWork} OR id IN (
       SELECT source_doc_id FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE account_code LIKE '${accounts.assetSold}%'))`,
  ],
];
