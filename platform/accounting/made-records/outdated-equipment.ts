import type { Reader } from "../core/database";
import type { ChangeCall } from "../core/tool";
import { findEntries } from "../entries/approve";
import { isReversible, reverseEntries } from "../entries/reverse";
import { type AssetRules, loadAssetRules } from "../pieces/assets";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, loadCompany } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { formatDay, todayIso } from "../records/days";
import { formatAmount, toCents } from "../records/money";
import { categoryOn } from "./added-equipment";
import {
  comparedWith,
  type Doubt,
  doubtOn,
  findRecorded,
  type Purchase,
} from "./purchased-equipment";

/** The first equipment of which the register says something else than its bill. */
async function findDoubt(
  tx: Reader,
  piece: Piece,
  rules: AssetRules,
  company: CompanyFacts | undefined,
): Promise<Doubt | undefined> {
  // Entries written by hand tell their accounts themselves.
  if (!piece.hasAsset || piece.facts.kind === "entry") return undefined;
  const recorded = await findRecorded(tx, "source_doc_id = $1 AND disposal_date IS NULL", [
    piece.id,
  ]);
  const doubts = comparedWith(piece, recorded, rules, company).flatMap(
    ([asset, now]) => doubtOn(asset, now) ?? [],
  );
  const isAsked = ({ asset: { is_written_off, bill }, told }: Doubt) =>
    // Equipment may have been recorded from its contract, which buys nothing by itself.
    is_written_off ? told || bill?.lines.length : !told && piece.facts.kind === "invoice";
  return doubts.find(isAsked);
}

/**
 * Once its depreciation was approved, equipment no longer follows its bill by itself. What was typed otherwise
 * when it was recorded is nobody's mistake.
 */
export async function outdatedAssetQuestions(
  tx: Reader,
  piece: Piece,
  rules: AssetRules,
  company: CompanyFacts | undefined,
): Promise<Raised[]> {
  const { asset, told, about } = (await findDoubt(tx, piece, rules, company)) ?? {};
  if (!asset) return [];
  const name = `«\u00a0${asset.label}\u00a0»`;
  const text = told
    ? `${name} est au registre des immobilisations ${differences(asset, told)}. Corriger le registre\u00a0?`
    : `Cette pièce n’achète aucun équipement, mais ${name} est au registre des immobilisations. L’en retirer\u00a0?`;
  const follow = asset.is_written_off ? "Oui, et contrepasser ses amortissements" : "Oui";
  return [
    raise("asset_outdated", text, {
      about,
      details: { targets: [["accounting_category"]] },
      ...choices(
        { value: "follow", label: follow },
        ...(told || !categoryOn(asset.account, rules)
          ? []
          : [{ value: "bought", label: "Non, c’est ce qu’elle achète" }]),
        { value: "keep", label: "Non, le garder ainsi" },
      ),
    }),
  ];
}

/** "pour 6 000,00 €, et non 5 000,00 € comme sur cette pièce" */
function differences(recorded: Purchase, told: Purchase): string {
  const parts = [
    ({ amount }: Purchase) => `pour ${formatAmount(toCents(amount))}`,
    ({ day }: Purchase) => `au ${formatDay(day)}`,
    ({ account }: Purchase) => `sur le compte ${account}`,
  ].filter((part) => part(recorded) !== part(told));
  const [register, paper] = [recorded, told].map((one) => parts.map((part) => part(one)).join(" "));
  return `${register}, et non ${paper} comme sur cette pièce`;
}

/** What was approved of its depreciation is taken back first: then it follows its bill (`purchased-equipment.ts`). */
export async function reverseDepreciation(call: ChangeCall, pieceId: string): Promise<void> {
  const { tx } = call;
  const rules = await loadAssetRules(tx);
  const [piece] = await loadPieces(tx, [pieceId], rules);
  const doubt = piece && (await findDoubt(tx, piece, rules, await loadCompany(tx)));
  const entries = await findEntries(
    tx,
    `header.id IN (SELECT posted_header_id FROM depreciation_schedule WHERE fixed_asset_id = $1)
     AND ${isReversible}`,
    [doubt?.asset.id],
  );
  if (entries.length > 0) await reverseEntries(call, entries, todayIso());
}
