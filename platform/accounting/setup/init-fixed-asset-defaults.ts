/*
 * Saves the defaults for new fixed assets inside the metadata of the fiscal settings, so those
 * must exist first.
 */
import { z } from "zod";
import { choice, clearable, optional, positiveAmount, whole } from "../core/fields";
import { Refusal } from "../core/refusal";
import { changes, type SimpleTool } from "../core/tool";
import { checkSiren, siren } from "./siren";

export const initFixedAssetDefaults = {
  name: "init_fixed_asset_defaults",
  description: "Records how new fixed assets are depreciated, and from which amount on.",
  domain: "fiscal",
  operation: changes({
    label: "Réglages des immobilisations enregistrés",
    params: z.object({
      siren,
      depreciation_method: optional(choice(["LINEAR", "DECLINING"])),
      useful_life_months: optional(whole.pipe(z.number().positive("Durée attendue"))),
      capitalization_threshold: clearable(positiveAmount),
    }),
    run: async ({ siren: given, ...defaults }, call) => {
      await checkSiren(call.tx, given, call);
      // The inner merge works key by key: a call with a threshold alone keeps the useful life
      // saved before. The coalesce gives it an empty object on the first call, as null merged with
      // anything is null in SQL and the defaults would be lost.
      const touched = await call.tx.run(
        `UPDATE fiscal_settings SET metadata = metadata || jsonb_build_object('fixed_asset_defaults',
           coalesce(metadata->'fixed_asset_defaults', '{}') || $1::jsonb)`,
        [defaults],
      );
      if (touched === 0) throw new Refusal("Renseignez d’abord le régime fiscal de la société.");
    },
  }),
} as const satisfies SimpleTool;
