/*
 * Saves the identity of the one company of these books, either as a first record or as a change to
 * it. The SIREN is checked first, then identityOf merges what was given with the stored row, and
 * the differences go to keepFormer before the row is written. What depends on the identity follows
 * after the write: the settings are applied again when the form or the first day calls for it, and
 * the VAT due dates are renewed in any case.
 */
import { z } from "zod";
import { amountAboveZero, clearable, day, optional, parse, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { changes, type SimpleTool } from "../core/tool";
import { followSettings } from "../made-records/follow-settings";
import { endMicro, keepFormer } from "../periods/former-choices";
import { renewVatDueDates } from "../periods/vat-due-dates";
import { allowsMicro } from "../records/company";
import type { Day } from "../records/days";
import { checkSiren, siren } from "./siren";

const params = z.object({
  siren,
  name: text.optional(),
  adresse: clearable(text),
  forme_juridique: clearable(text),
  forme_juridique_depuis: clearable(day).describe(
    "First day of this legal form, when another one was right before. Without it the former choice was a mistake, and only years that were filed or closed keep it.",
  ),
  dirigeant: clearable(text),
  capital: clearable(amountAboveZero),
  ville_rcs: clearable(text),
  siret: optional(text),
  tva_intra: optional(text),
  activite_principale: optional(text),
  categorie_entreprise: optional(text),
  date_creation: optional(day),
});

interface Stored {
  readonly name: string;
  readonly address: Readonly<Record<string, unknown>>;
  readonly legal_form: string | null;
  readonly capital: number | null;
  readonly creation_date: Day | null;
  readonly metadata: {
    readonly company?: {
      readonly category?: string;
      readonly registered_in?: string | null;
      readonly representatives?: readonly { readonly full_name: string }[];
    };
  };
}

/** The company as it is now told: what was left out stays. */
function identityOf(stored: Stored | undefined, given: z.infer<typeof params>) {
  // The name is checked after the merge, so a first record without one is refused while a later
  // change may leave it out.
  const { name } = parse(z.object({ name: text }), { name: given.name ?? stored?.name });
  const { adresse: street, forme_juridique, dirigeant, capital } = given;
  // Null and an empty text both give an empty list here, which clears the manager; undefined is
  // told apart below and keeps the stored ones.
  const managers = dirigeant ? [{ full_name: dirigeant }] : [];
  return {
    name,
    address: street === undefined ? (stored?.address ?? {}) : street ? { street } : {},
    legal_form: forme_juridique === undefined ? (stored?.legal_form ?? null) : forme_juridique,
    capital: capital === undefined ? (stored?.capital ?? null) : capital,
    representatives:
      dirigeant === undefined ? (stored?.metadata.company?.representatives ?? []) : managers,
  };
}

export const initCompany = {
  name: "init_company",
  description: "Records the company's identity.",
  domain: "fiscal",
  operation: changes({
    label: "Identité de la société enregistrée",
    params,
    run: async (given, call) => {
      const { tx } = call;
      await checkSiren(tx, given.siren, call);
      const stored = await tx.first<Stored>(
        "SELECT name, address, legal_form, capital, creation_date, metadata FROM company",
      );
      const { name, address, legal_form, capital, representatives } = identityOf(stored, given);
      const former = stored?.legal_form ?? null;
      const isNewForm = legal_form !== former;
      const since = given.forme_juridique_depuis;
      // Settings send a day with the first choice too.
      const isTurned = isNewForm && former !== null && since;
      // The list holds the old and the new form, so both directions are refused, but only with a
      // day given: without one the change counts as the correction of a mistake.
      if (isTurned && [legal_form, former].includes("Entrepreneur individuel")) {
        throw new Refusal(
          "La société d’un entrepreneur individuel est une autre entreprise, avec son propre SIREN\u00a0: créez-la par «\u00a0Nouvelle société\u00a0», dans les paramètres.",
        );
      }
      const { company } = stored?.metadata ?? {};
      const managerOf = (people: typeof representatives = []) => people[0]?.full_name ?? null;
      // Each entry pairs the value before with the value now, so the old side has to come from the
      // row read above, before the upsert replaces it.
      await keepFormer(tx, [
        ["legal_form", former, legal_form, since],
        ["manager", managerOf(company?.representatives), managerOf(representatives), "year"],
        ["address", stored?.address ?? {}, address, "year"],
      ]);
      if (isNewForm && !allowsMicro(legal_form, "IR")) await endMicro(tx, since);
      // The update leaves the SIREN out, so the first one stays. Name, address, form and capital
      // are overwritten because identityOf already merged them, whereas the coalesced columns keep
      // their value when null comes in and so can't be emptied here. The merge of metadata
      // replaces the whole company key, which is why the stored company is spread into the new
      // one.
      await tx.run(
        `INSERT INTO company (id, siren, name, address, legal_form, capital, metadata,
           tax_id_secondary, vat_number, naf_code, creation_date)
         VALUES (1, $1, $2, $3, $4, $5, $6, $7, $8, $9, $10)
         ON CONFLICT (id) DO UPDATE SET name = excluded.name, address = excluded.address,
           legal_form = excluded.legal_form, capital = excluded.capital,
           metadata = company.metadata || excluded.metadata,
           tax_id_secondary = coalesce(excluded.tax_id_secondary, company.tax_id_secondary),
           vat_number = coalesce(excluded.vat_number, company.vat_number),
           naf_code = coalesce(excluded.naf_code, company.naf_code),
           creation_date = coalesce(excluded.creation_date, company.creation_date)`,
        [
          given.siren,
          name,
          address,
          legal_form,
          capital,
          {
            company: {
              ...company,
              ...(given.categorie_entreprise && { category: given.categorie_entreprise }),
              ...(given.ville_rcs !== undefined && { registered_in: given.ville_rcs }),
              representatives,
            },
          },
          given.siret ?? null,
          given.tva_intra ?? null,
          given.activite_principale ?? null,
          given.date_creation ?? null,
        ],
      );
      // The first exercise begins with the company, and its form tells who deposits accounts.
      const isNewDay = given.date_creation && given.date_creation !== stored?.creation_date;
      // An explicit null for the day counts as well, even when the form itself stays the same. The
      // call gets only the transaction, so it must come after the upsert to work from the new row.
      if (isNewForm || since !== undefined || isNewDay) await followSettings(tx);
      await renewVatDueDates(tx);
    },
  }),
} as const satisfies SimpleTool;
