import { z } from "zod";
import { writtenOffAccounts } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import {
  amount,
  choice,
  clearable,
  day,
  optional,
  positiveAmount,
  text,
  whole,
} from "../core/fields";
import { Refusal } from "../core/refusal";
import { besides } from "../periods/calendar";
import { calendarRules, loadSettings } from "../periods/settings";
import type { Day } from "../records/days";
import { depreciationPlan } from "../records/depreciation";
import { type ExerciseRules, exerciseHolding, holds, type Span } from "../records/exercise";
import type { DepreciationMethod } from "../records/fixed-assets";
import { subtract, toCents, toEuros, total } from "../records/money";
import { entityKind, refuseUnknown, unknownRecord } from "./kind";

const price = amount.pipe(z.number().positive("Montant supérieur à 0 attendu"));
const life = whole.pipe(z.number().positive("Durée attendue").max(1200, "Durée trop longue"));
const method = choice(["LINEAR", "DECLINING"]);
const status = choice(["ACTIVE", "DISPOSED", "FULLY_DEPRECIATED"]);

export const fixedAsset = entityKind({
  createFields: z.object({
    label: text,
    acquisition_date: day,
    acquisition_amount: price,
    account_code: text,
    useful_life_months: life,
    depreciation_method: optional(method),
    residual_value: optional(positiveAmount),
    source_doc_id: optional(text),
    status: optional(status),
    disposal_date: optional(day),
    disposal_amount: optional(positiveAmount),
  }),
  patchFields: z.object({
    label: text.optional(),
    acquisition_date: day.optional(),
    acquisition_amount: price.optional(),
    account_code: text.optional(),
    useful_life_months: life.optional(),
    depreciation_method: clearable(method),
    residual_value: clearable(positiveAmount),
    source_doc_id: clearable(text),
    status: status.optional(),
    disposal_date: clearable(day),
    disposal_amount: clearable(positiveAmount),
  }),
  create: async (fields, { tx }) => {
    await check(tx, fields);
    const id = await tx.insert("fixed_asset", {
      ...fields,
      depreciation_method: fields.depreciation_method ?? (await usualMethod(tx)),
    });
    await planDepreciation(tx, await findAsset(tx, id));
    return id;
  },
  patch: async (id, { depreciation_method, residual_value, ...fields }, { tx }) => {
    await check(tx, fields);
    const before = await findAsset(tx, id);
    await tx.update("fixed_asset", id, {
      ...fields,
      depreciation_method:
        depreciation_method === null ? await usualMethod(tx) : depreciation_method,
      residual_value: residual_value === null ? 0 : residual_value,
    });
    const after = await findAsset(tx, id);
    if (JSON.stringify(before) === JSON.stringify(after)) return;
    if (before.posted.length > 0) refuseLocked(before, after);
    await planDepreciation(tx, after);
  },
  remove: async (id, { tx }) => {
    const { posted } = await findAsset(tx, id);
    if (posted.length > 0) {
      throw new Refusal(
        "Des amortissements de cette immobilisation sont déjà comptabilisés\u00a0: indiquez plutôt sa sortie.",
      );
    }
    await tx.run("DELETE FROM fixed_asset WHERE id = $1", [id]);
  },
});

interface Asset {
  readonly id: string;
  readonly acquisition_date: Day;
  readonly acquisition_amount: number;
  readonly residual_value: number;
  readonly depreciation_method: DepreciationMethod;
  readonly useful_life_months: number;
  readonly account_code: string;
  readonly status: string;
  readonly disposal_date: Day | null;
  readonly posted: readonly { readonly period_end: Day; readonly amount: number }[];
}

async function findAsset(tx: Reader, id: string): Promise<Asset> {
  const asset = await tx.first<Asset>(
    `SELECT id, acquisition_date, acquisition_amount, residual_value, depreciation_method,
       useful_life_months, account_code, status, disposal_date,
       (SELECT coalesce(jsonb_agg(jsonb_build_object('period_end', period_end, 'amount', amount)
          ORDER BY period_end), '[]')
        FROM depreciation_schedule
        WHERE fixed_asset_id = fixed_asset.id AND posted_header_id IS NOT NULL) AS posted
     FROM fixed_asset WHERE id = $1`,
    [id],
  );
  if (!asset) throw unknownRecord();
  return asset;
}

interface Checked {
  readonly account_code?: string | undefined;
  readonly source_doc_id?: string | null | undefined;
}

async function check(tx: Reader, { account_code, source_doc_id }: Checked): Promise<void> {
  await refuseUnknown(tx, "document", source_doc_id, "source_doc_id");
  await refuseUnknown(tx, "ref_account", account_code, "account_code");
  // What assets lost has accounts of its own, which follow by themselves.
  if (account_code && !/^2[0-7]/.test(account_code)) {
    throw new Refusal("Une immobilisation va dans un compte de la classe 2, de 20 à 27.", {
      validation_errors: [{ loc: ["account_code"], msg: "Compte d’immobilisation attendu" }],
    });
  }
}

function refuseLocked(before: Asset, after: Asset): void {
  const locked = ["acquisition_date", "acquisition_amount", "useful_life_months"] as const;
  const changed = locked.filter((field) => before[field] !== after[field]);
  if (changed.length === 0) return;
  throw new Refusal(
    "Des amortissements sont déjà comptabilisés\u00a0: la date, le montant et la durée ne changent plus.",
    { validation_errors: changed.map((field) => ({ loc: [field], msg: "Valeur verrouillée" })) },
  );
}

async function usualMethod(tx: Reader): Promise<DepreciationMethod> {
  const defaults = await tx.first<{ method: DepreciationMethod | null }>(
    `SELECT metadata->'fixed_asset_defaults'->>'depreciation_method' AS method
     FROM fiscal_settings`,
  );
  return defaults?.method ?? "LINEAR";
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
async function planDepreciation(tx: Transaction, asset: Asset): Promise<void> {
  refuseImpossibleExit(asset);
  const base = subtract(toCents(asset.acquisition_amount), toCents(asset.residual_value));
  if (base <= 0) {
    throw new Refusal("La valeur résiduelle doit rester inférieure au montant d’acquisition.", {
      validation_errors: [{ loc: ["residual_value"], msg: "Trop élevée" }],
    });
  }
  const last = asset.posted.at(-1);
  const losesValue = new RegExp(writtenOffAccounts).test(asset.account_code);
  const terms = {
    method: asset.depreciation_method,
    base,
    acquired: asset.acquisition_date,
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
