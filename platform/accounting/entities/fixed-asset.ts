/*
 * Keeps fixed assets together with what follows from them: their depreciation plan, the entry for
 * equipment that the owner brought, and the records tied to their source document. Creation and
 * patch check the input, write the row, read it back and plan from what is stored. Depreciation
 * that is already posted sets the limits: the asset can't be deleted any more, and its date,
 * amount and useful life stay as they are. All steps share the call's transaction.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import {
  amountAboveZero,
  boolean,
  choice,
  clearable,
  day,
  optional,
  positiveAmount,
  text,
  whole,
} from "../core/fields";
import { Refusal } from "../core/refusal";
import {
  bookBrought,
  followBrought,
  isInAccounts,
  withdrawBrought,
} from "../entries/brought-equipment";
import {
  type Asset,
  findAsset,
  planDepreciation,
  withdrawExit,
} from "../entries/depreciation-plan";
import { remarksOnFormerDepreciation } from "../entries/former-depreciation";
import { followAddedEquipment, remarksOnCharged } from "../made-records/added-equipment";
import { nameLines, refuseRecorded } from "../made-records/purchased-equipment";
import type { Day } from "../records/days";
import { type DepreciationTerms, usualLife, usualTerms } from "../records/fixed-assets";
import { entityKind, refuseUnknown } from "./kind";

/**
 * In months: 1 and 1200 (a hundred years) pass, 0 and 1201 don't.
 */
const life = whole.pipe(z.number().positive("Durée attendue").max(1200, "Durée trop longue"));
const method = choice(["LINEAR", "DECLINING"]);
const status = choice(["ACTIVE", "DISPOSED", "FULLY_DEPRECIATED"]);
const brought = boolean.describe(
  "Without a paper: the owner had it before and brings it to the company, for what it is worth that day. Ask him",
);

export const fixedAsset = entityKind({
  createFields: z.object({
    label: text,
    acquisition_date: day,
    acquisition_amount: amountAboveZero.describe("Without the VAT that is deducted"),
    account_code: text,
    useful_life_months: optional(life),
    depreciation_method: optional(method),
    residual_value: optional(positiveAmount),
    source_doc_id: optional(text),
    brought_along: optional(brought),
    status: optional(status),
    disposal_date: optional(day),
    disposal_amount: optional(positiveAmount),
  }),
  patchFields: z.object({
    label: text.optional(),
    acquisition_date: day.optional(),
    acquisition_amount: amountAboveZero.optional(),
    account_code: text.optional(),
    useful_life_months: life.optional(),
    depreciation_method: clearable(method),
    residual_value: clearable(positiveAmount),
    source_doc_id: clearable(text),
    brought_along: optional(brought),
    status: status.optional(),
    disposal_date: clearable(day),
    disposal_amount: clearable(positiveAmount),
  }),
  // brought_along is split off because it steers the booking below and isn't written with the
  // other fields.
  create: async ({ brought_along, ...fields }, { tx }) => {
    await check(tx, fields);
    refuseResidual(fields.acquisition_amount, fields.residual_value);
    if (fields.source_doc_id) {
      await refuseRecorded(tx, fields.source_doc_id, fields.acquisition_amount);
    }
    const usual = await chosenTerms(tx);
    // A term given in the call wins. Otherwise the method comes from chosenTerms, and the life
    // from usualLife, which weighs the account code as well.
    const id = await tx.insert("fixed_asset", {
      ...fields,
      depreciation_method: fields.depreciation_method ?? usual.depreciation_method,
      useful_life_months:
        fields.useful_life_months ?? usualLife(fields.account_code, usual.useful_life_months),
    });
    await planDepreciation(tx, await findAsset(tx, id));
    await followAddedEquipment(tx, [fields.source_doc_id]);
    // A source document takes precedence: with one, brought_along has no effect at creation.
    if (fields.source_doc_id) await nameLines(tx, [fields.source_doc_id]);
    else if (brought_along) await bookBrought(tx, id);
    // Only an asset with neither a document nor brought_along can earn the remark that it is
    // missing, and only if the accounts don't hold it yet.
    const isUntold = !fields.source_doc_id && !brought_along;
    const to_check = [
      ...(isUntold && !(await isInAccounts(tx, id)) ? [missing] : []),
      ...(await remarksOnCharged(tx, fields.source_doc_id)),
      ...(await remarksOnFormerDepreciation(tx, fields.account_code)),
    ];
    return { id, ...(to_check.length > 0 && { to_check }) };
  },
  // An absent field stays as it is, while null clears it. The method and the residual value are
  // split off since null doesn't reach their columns: it becomes the usual method and 0.
  patch: async (id, { depreciation_method, residual_value, brought_along, ...fields }, { tx }) => {
    await check(tx, fields);
    const before = await findAsset(tx, id);
    // Checks the pair as it will be stored, even if the patch holds just one of the two. With a
    // stored residual value of 200, lowering the price to 150 is refused.
    refuseResidual(
      fields.acquisition_amount ?? before.acquisition_amount,
      residual_value === undefined ? before.residual_value : residual_value,
    );
    // The order of the spreads matters: what followDay derives comes first, so a status or
    // disposal amount in the patch itself overrides it.
    await tx.update("fixed_asset", id, {
      ...followDay(fields.disposal_date, before),
      ...fields,
      depreciation_method:
        depreciation_method === null
          ? (await chosenTerms(tx)).depreciation_method
          : depreciation_method,
      residual_value: residual_value === null ? 0 : residual_value,
    });
    // Whoever says that it is still there doesn't mean this sale.
    if (fields.disposal_date === null) {
      await tx.run(
        "UPDATE fixed_asset SET metadata = metadata - '{sold_by,noted}'::text[] WHERE id = $1",
        [id],
      );
    }
    await followBrought(tx, before, brought_along);
    // Read only after the update and followBrought, so that the comparisons below see what both
    // left in the row.
    const after = await findAsset(tx, id);
    if (before.source_doc_id !== after.source_doc_id) {
      await tx.run("UPDATE fixed_asset SET metadata = metadata - 'bill' WHERE id = $1", [id]);
    }
    // Both sides come from findAsset, so equal text means that nothing changed. A patch that
    // repeats the stored values stops here and leaves the plan alone.
    if (JSON.stringify(before) === JSON.stringify(after)) return;
    // The row is already updated at this point, so a refusal counts on the transaction being
    // rolled back.
    if (before.posted.length > 0) refuseLocked(before, after);
    await withdrawExit(tx, id);
    await planDepreciation(tx, after);
    // Both documents are passed, as one may have lost the asset and the other gained it.
    await followAddedEquipment(tx, [before.source_doc_id, after.source_doc_id]);
    if (after.source_doc_id) await nameLines(tx, [after.source_doc_id]);
  },
  remove: async (id, { tx }) => {
    // Read before the deletion, since the document's id is still needed once the row is gone.
    const { posted, source_doc_id } = await findAsset(tx, id);
    if (posted.length > 0) {
      throw new Refusal(
        "Des amortissements de cette immobilisation sont déjà comptabilisés\u00a0: indiquez plutôt sa sortie.",
      );
    }
    await tx.run("DELETE FROM fixed_asset WHERE id = $1", [id]);
    await withdrawBrought(tx, source_doc_id);
    await followAddedEquipment(tx, [source_doc_id]);
  },
});

const missing =
  "Les comptes ne contiennent pas encore cet équipement\u00a0: ajoutez sa facture, ou indiquez que vous l’avez apporté.";

/** Who notes the day on which an asset left has said all: it is gone, or there after all. */
function followDay(day: Day | null | undefined, { status }: Asset) {
  // A day means DISPOSED. Null brings back only a DISPOSED asset and clears its disposal amount,
  // so FULLY_DEPRECIATED stays. Undefined changes nothing.
  if (day) return { status: "DISPOSED" };
  if (day === null && status === "DISPOSED") return { status: "ACTIVE", disposal_amount: null };
  return {};
}

interface Checked {
  readonly account_code?: string | undefined;
  readonly source_doc_id?: string | null | undefined;
}

async function check(tx: Reader, { account_code, source_doc_id }: Checked): Promise<void> {
  await refuseUnknown(tx, "document", source_doc_id, "source_doc_id");
  await refuseUnknown(tx, "ref_account", account_code, "account_code");
  // The accounts for depreciation (28, 29) follow from that of the asset.
  if (account_code && !/^2[0-7]/.test(account_code)) {
    // Only the first two digits count here: 2183 passes, 2813 and 606 end up refused. That the
    // account exists was settled just before by refuseUnknown.
    throw new Refusal("Une immobilisation va dans un compte de la classe 2, de 20 à 27.", {
      validation_errors: [{ loc: ["account_code"], msg: "Compte d’immobilisation attendu" }],
    });
  }
}

/** The table itself refuses it too, but says nothing that a user could read. */
function refuseResidual(price: number, residual: number | null | undefined): void {
  // Zero, null and undefined pass. For a price of 1000, a residual value of 999 passes and 1000 is
  // refused.
  if (!residual || residual < price) return;
  throw new Refusal("La valeur résiduelle doit rester inférieure au montant d’acquisition.", {
    validation_errors: [{ loc: ["residual_value"], msg: "Trop élevée" }],
  });
}

function refuseLocked(before: Asset, after: Asset): void {
  const locked = ["acquisition_date", "acquisition_amount", "useful_life_months"] as const;
  // Compares stored states, not the patch, so sending a locked field with its old value does no
  // harm. Fields outside the list, such as the label, may still change.
  const changed = locked.filter((field) => before[field] !== after[field]);
  if (changed.length === 0) return;
  throw new Refusal(
    "Des amortissements sont déjà comptabilisés\u00a0: contrepassez leur écriture avant de changer la date, le montant ou la durée.",
    { validation_errors: changed.map((field) => ({ loc: [field], msg: "Valeur verrouillée" })) },
  );
}

async function chosenTerms(tx: Reader): Promise<DepreciationTerms> {
  const settings = await tx.first<{ told: Partial<DepreciationTerms> | null }>(
    "SELECT metadata->'fixed_asset_defaults' AS told FROM fiscal_settings",
  );
  // Later spreads win key by key: settings that hold only a useful life keep the usual method.
  // Without a settings row, or with null in it, usualTerms apply whole.
  return { ...usualTerms, ...settings?.told };
}
