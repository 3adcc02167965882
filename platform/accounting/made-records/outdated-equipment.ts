import { isDeepStrictEqual } from "node:util";
import type { Reader, Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import { Changed } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import { findEntries } from "../entries/approve";
import { isReversible, reverseEntries } from "../entries/reverse";
import { answerSql, covers } from "../pieces/answers";
import { type AssetRules, boughtAsset, loadAssetRules } from "../pieces/assets";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, loadCompany } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { formatDay, todayIso } from "../records/days";
import { formatAmount, toCents } from "../records/money";
import { categoryOn } from "./added-equipment";
import {
  billedPrice,
  correctPurchase,
  isUnapproved,
  type Purchase,
  removeUnsold,
  toldPurchase,
} from "./purchased-equipment";

interface Recorded extends Purchase {
  readonly id: string;
  /** Somebody approved what it lost. */
  readonly is_written_off: boolean;
}

const recordedFrom = (tx: Reader, piece: string) =>
  tx.all<Recorded>(
    `SELECT id, label, acquisition_date AS day, ${billedPrice} AS amount, account_code AS account,
       NOT ${isUnapproved} AS is_written_off
     FROM fixed_asset WHERE source_doc_id = $1 AND disposal_date IS NULL ORDER BY created_at, id`,
    [piece],
  );

interface Doubt {
  readonly asset: Recorded;
  /** Undefined where the piece buys no equipment. */
  readonly told: Purchase | undefined;
  readonly about: readonly string[];
}

/** Equipment of which the register says something else than its bill. */
async function findDoubt(
  tx: Reader,
  piece: Piece,
  rules: AssetRules,
  company: CompanyFacts | undefined,
): Promise<Doubt | undefined> {
  // Entries written by hand tell their accounts themselves.
  if (!piece.hasAsset || piece.facts.kind === "entry") return undefined;
  const [asset, ...others] = await recordedFrom(tx, piece.id);
  if (!asset) return undefined;
  const { id, is_written_off: _, ...recorded } = asset;
  const isBought = boughtAsset(piece.facts, rules) !== undefined;
  const told = isBought ? toldPurchase(piece, recorded, rules, company) : undefined;
  if (isBought && (others.length > 0 || isDeepStrictEqual(told, recorded))) return undefined;
  return { asset, told, about: [id, ...Object.values(recorded).map(String)] };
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
  // Equipment may have been recorded from its contract, which buys nothing by itself.
  const isMeant = told !== undefined || piece.facts.kind !== "invoice";
  if (isMeant && !asset.is_written_off) return [];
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

/** Does what was answered as soon as nothing approved rests on the equipment, also when its bill is approved. */
export async function followAnswers(
  tx: Transaction,
  changes: readonly RowChange[],
): Promise<boolean> {
  const changed = new Changed(changes);
  const answered = await tx.all<{ id: string }>(
    `SELECT DISTINCT document.id FROM fixed_asset JOIN document ON document.id = source_doc_id
     WHERE (document.id = ANY ($1) OR fixed_asset.id = ANY ($2))
       AND ${answerSql("document", "asset_outdated")} = 'follow' AND ${isUnapproved}`,
    [changed.in("document").ids, changed.in("depreciation_schedule").values("fixed_asset_id")],
  );
  if (answered.length === 0) return false;
  const [rules, company] = [await loadAssetRules(tx), await loadCompany(tx)];
  const ids = answered.map(({ id }) => id);
  let hasFollowed = false;
  for (const piece of await loadPieces(tx, ids, rules)) {
    const doubt = await findDoubt(tx, piece, rules, company);
    const answer = piece.answers.asset_outdated;
    if (!doubt || !answer || !covers(answer, doubt.about)) continue;
    const { asset, told } = doubt;
    await (told ? correctPurchase(tx, asset.id, told) : removeUnsold(tx, asset.id));
    hasFollowed = true;
  }
  return hasFollowed;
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

/** What was approved of its depreciation is taken back first. */
export async function reverseDepreciation(call: ChangeCall, pieceId: string): Promise<void> {
  const [asset] = await recordedFrom(call.tx, pieceId);
  const entries = await findEntries(
    call.tx,
    `header.id IN (SELECT posted_header_id FROM depreciation_schedule WHERE fixed_asset_id = $1)
     AND ${isReversible}`,
    [asset?.id],
  );
  if (entries.length > 0) await reverseEntries(call, entries, todayIso());
}
