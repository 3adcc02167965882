import type { Reader } from "../core/database";
import type { AssetRules } from "../pieces/assets";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { formatDay } from "../records/days";
import { formatAmount, toCents, toEuros } from "../records/money";

/** In SQL on `fixed_asset` and its `bill`: what a credit note of that party, account and day may take back. */
export const isReturnable = (party: string, account: string, day: string) =>
  `bill.third_party_id = ${party} AND account_code = ${account} AND acquisition_date <= ${day}
   AND disposal_date IS NULL`;

/** Of two computers from one shop only somebody who was there knows which one went back. */
export async function creditedQuestions(
  tx: Reader,
  { facts, thirdPartyId, answers }: Piece,
  { accounts }: AssetRules,
): Promise<Raised[]> {
  if (facts.kind !== "invoice" || facts.side !== "purchase" || facts.variant !== "credit_note") {
    return [];
  }
  const credited = facts.lines.flatMap(({ category, net }) => {
    const account = accounts.get(category ?? "");
    return account ? [{ account, price: toEuros(net) }] : [];
  });
  if (credited.length === 0) return [];
  const assets = await tx.all<{ id: string; label: string; price: number; day: string }>(
    `SELECT fixed_asset.id, fixed_asset.label, acquisition_amount AS price, acquisition_date AS day
     FROM fixed_asset JOIN document bill ON bill.id = source_doc_id
     WHERE ${isReturnable("$1", "ANY ($2)", "$3")} 
     ORDER BY acquisition_amount = ANY ($4) DESC, acquisition_date DESC, fixed_asset.id`,
    [
      thirdPartyId,
      credited.map(({ account }) => account),
      facts.date,
      credited.map(({ price }) => price),
    ],
  );
  const told = answers.asset_credited?.answer;
  const isKnown = told === "other" || assets.some((asset) => asset.id === told);
  if (assets.length < 2 || isKnown) return [];
  return [
    raise("asset_credited", "Quel équipement cet avoir reprend-il, en tout ou en partie\u00a0?", {
      // Whoever named one that is gone since is asked again.
      about: told ? [told] : [],
      ...choices(
        ...assets.map((asset) => ({
          value: asset.id,
          label: `${asset.label} (${formatAmount(toCents(asset.price))}, acheté le ${formatDay(asset.day)})`,
        })),
        { value: "other", label: "Aucun de ceux-ci" },
      ),
    }),
  ];
}
