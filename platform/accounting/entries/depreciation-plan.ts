import { writtenOffAccounts } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import { besides } from "../periods/calendar";
import { calendarRules, loadSettings } from "../periods/settings";
import { type Day, later } from "../records/days";
import { depreciationPlan } from "../records/depreciation";
import { type ExerciseRules, exerciseHolding, holds, type Span } from "../records/exercise";
import type { DepreciationMethod } from "../records/fixed-assets";
import { subtract, toCents, toEuros, total } from "../records/money";
import { removeGeneratedPiece } from "./generated-piece";

export interface Asset {
  readonly id: string;
  readonly acquisition_date: Day;
  readonly acquisition_amount: number;
  readonly residual_value: number;
  readonly depreciation_method: DepreciationMethod;
  readonly useful_life_months: number;
  readonly account_code: string;
  readonly source_doc_id: string | null;
  readonly status: string;
  readonly disposal_date: Day | null;
  readonly posted: readonly { readonly period_end: Day; readonly amount: number }[];
}

export async function findAsset(tx: Reader, id: string): Promise<Asset> {
  const asset = await tx.first<Asset>(
    `SELECT id, acquisition_date, acquisition_amount, residual_value, depreciation_method,
       useful_life_months, account_code, source_doc_id, status, disposal_date,
       (SELECT coalesce(jsonb_agg(jsonb_build_object('period_end', period_end, 'amount', amount)
          ORDER BY period_end), '[]')
        FROM depreciation_schedule
        WHERE fixed_asset_id = fixed_asset.id AND posted_header_id IS NOT NULL) AS posted
     FROM fixed_asset WHERE id = $1`,
    [id],
  );
  if (!asset) throw notFound("Cette immobilisation n’existe pas, ou n’existe plus.");
  return asset;
}

/** An invoice tells when an asset left and for how much. */
export async function sellAsset(
  tx: Transaction,
  id: string,
  { day, price, piece }: { readonly day: Day; readonly price: number; readonly piece: string },
): Promise<void> {
  await tx.run(
    // The day that somebody noted before the invoice came stays, and is there again without it.
    `UPDATE fixed_asset SET status = 'DISPOSED', disposal_amount = $3,
       disposal_date = CASE WHEN metadata ? 'sold_by' THEN $2 ELSE coalesce(disposal_date, $2) END,
       metadata = metadata || jsonb_build_object('sold_by', $4::text)
         || CASE WHEN disposal_date IS NULL OR metadata ? 'sold_by' THEN '{}'
            ELSE jsonb_build_object('noted', jsonb_build_object('day', disposal_date, 'price', disposal_amount)) END
     WHERE id = $1`,
    [id, day, price, piece],
  );
  await planDepreciation(tx, await findAsset(tx, id));
}

/** Condition in SQL on `leaving`, the piece of an asset's exit: nobody has approved it. */
const isWaitingExit = `counts(leaving) AND NOT EXISTS (
  SELECT 1 FROM journal_entry_header
  WHERE source_doc_id = leaving.id AND decision = 'APPROVED')`;

/** What was corrected on an asset since its exit was prepared makes that another one. */
export async function withdrawExit(tx: Transaction, id: string): Promise<void> {
  await tx.run(
    `UPDATE document leaving SET stage = 'cancelled'
     WHERE leaving.metadata->>'removes' = $1 AND ${isWaitingExit}`,
    [id],
  );
}

/** Condition in SQL on `asset`: the invoice that sold it came to nothing, or it is one of these. */
const isUnsold = `asset.metadata ? 'sold_by' AND (asset.id = ANY ($1) OR NOT EXISTS (
  SELECT 1 FROM document sale
  WHERE sale.id = asset.metadata->>'sold_by' AND counts(sale)))`;

/**
 * What such invoices sold belongs to the company again; an approved exit is reversed first. `unsold` are
 * assets that their invoice doesn't sell after all.
 */
export async function takeBackSales(
  tx: Transaction,
  unsold: readonly string[] = [],
): Promise<void> {
  await tx.run(
    `UPDATE document leaving SET stage = 'cancelled' FROM fixed_asset asset
     WHERE leaving.metadata->>'removes' = asset.id AND ${isUnsold} AND ${isWaitingExit}`,
    [unsold],
  );
  const kept = await tx.all<{ id: string }>(
    `UPDATE fixed_asset asset SET status = CASE WHEN metadata ? 'noted' THEN 'DISPOSED' ELSE 'ACTIVE' END,
       disposal_date = (metadata #>> '{noted,day}')::date,
       disposal_amount = (metadata #>> '{noted,price}')::numeric,
       metadata = metadata - '{sold_by,noted}'::text[]
     WHERE ${isUnsold} AND NOT EXISTS (
       SELECT 1 FROM document WHERE document.metadata->>'removes' = asset.id
         AND counts(document))
     RETURNING id`,
    [unsold],
  );
  for (const { id } of kept) await planDepreciation(tx, await findAsset(tx, id));
}

function refuseImpossibleExit({ acquisition_date, disposal_date, status }: Asset): void {
  const refuse = (reason: string, msg: string) =>
    new Refusal(reason, { validation_errors: [{ loc: ["disposal_date"], msg }] });
  if (disposal_date && disposal_date < acquisition_date) {
    throw refuse("Une immobilisation ne sort pas avant son acquisition.", "Avant l’acquisition");
  }
  if (status === "DISPOSED" && !disposal_date) {
    throw refuse("Indiquez le jour où cette immobilisation est sortie.", "Valeur obligatoire");
  }
}

/** Writes the plan anew from the first exercise that was not posted. */
export async function planDepreciation(tx: Transaction, asset: Asset): Promise<void> {
  refuseImpossibleExit(asset);
  const base = subtract(toCents(asset.acquisition_amount), toCents(asset.residual_value));
  const last = asset.posted.at(-1);
  const losesValue = new RegExp(writtenOffAccounts).test(asset.account_code);
  // What founders had before lost its value to themselves.
  const company = await tx.first<{ day: Day | null }>("SELECT creation_date AS day FROM company");
  const terms = {
    method: asset.depreciation_method,
    base,
    acquired: later(asset.acquisition_date, company?.day ?? ""),
    months: asset.useful_life_months,
    disposed: asset.disposal_date ?? undefined,
  };
  const posted = last && {
    end: last.period_end,
    amount: total(asset.posted.map((part) => part.amount)),
  };
  const plan = losesValue ? depreciationPlan(terms, await loadExercises(tx), posted) : [];
  await tx.run(
    "DELETE FROM depreciation_schedule WHERE fixed_asset_id = $1 AND posted_header_id IS NULL",
    [asset.id],
  );
  await tx.run(
    `INSERT INTO depreciation_schedule (fixed_asset_id, period_start, period_end, amount)
     SELECT $1, part.* FROM unnest($2::date[], $3::date[], $4::numeric[]) AS part`,
    [
      asset.id,
      plan.map(({ start }) => start),
      plan.map(({ end }) => end),
      plan.map((part) => toEuros(part.amount)),
    ],
  );
}

/** Takes out the entries that wait for approval, and tells on which days they were. */
async function withdrawEntries(
  tx: Transaction,
  which: string,
  values: readonly unknown[] = [],
): Promise<Day[]> {
  const waiting = await tx.all<{ id: string; day: Day }>(
    `SELECT DISTINCT source_doc_id AS id, entry_date AS day FROM depreciation_schedule
     JOIN journal_entry_header header ON header.id = posted_header_id
     WHERE decision <> 'APPROVED' AND ${which}`,
    values,
  );
  for (const { id } of waiting) {
    await tx.run("DELETE FROM journal_entry_header WHERE source_doc_id = $1", [id]);
    await removeGeneratedPiece(tx, id);
  }
  return waiting.map(({ day }) => day);
}

/** What an asset lost is computed anew when its price turns out to be another one. */
export const withdrawDepreciation = (tx: Transaction, asset: string): Promise<Day[]> =>
  withdrawEntries(tx, "fixed_asset_id = $1", [asset]);

/** After a change of exercises each takes its own share, also of what waits for approval at a former end. */
export async function shareDepreciationAnew(tx: Transaction): Promise<void> {
  await withdrawEntries(
    tx,
    `NOT EXISTS (SELECT FROM period WHERE type = 'EXERCICE' AND end_date = entry_date)`,
  );
  const assets = await tx.all<{ id: string }>("SELECT id FROM fixed_asset ORDER BY id");
  for (const { id } of assets) await planDepreciation(tx, await findAsset(tx, id));
}

const calendarYears: ExerciseRules = {
  closingMonth: 12,
  closingDay: 31,
  creationDate: undefined,
};

/** The exercise of any day: the stored ones, and around them those that the closing day gives. */
async function loadExercises(tx: Reader): Promise<(day: Day) => Span> {
  const settings = await loadSettings(tx);
  const rules = settings ? calendarRules(settings) : calendarYears;
  const stored = await tx.all<Span>(
    `SELECT start_date AS start, end_date AS "end" FROM period WHERE type = 'EXERCICE'
     ORDER BY start_date`,
  );
  return (day) => {
    const own = stored.find((exercise) => holds(exercise, day));
    if (own) return own;
    const planned = exerciseHolding(day, rules);
    return besides(planned, stored) ?? planned;
  };
}
