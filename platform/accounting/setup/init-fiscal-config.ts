/*
 * Saves the tax settings of the company and plans its accounting periods from them. The run merges
 * the given fields over the stored row, checks the result as a whole, and settles the values that
 * follow from others: the closing day, the liability to VAT, the end of a micro regime. On a
 * change it then gathers the former choices and keeps the settled years while the row still holds
 * the old values. The planning comes last, since it needs the new row.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import { boolean, choice, clearable, day, optional, parse, whole } from "../core/fields";
import { Refusal } from "../core/refusal";
import { type ChangeCall, changes, type SimpleTool } from "../core/tool";
import { followSettings } from "../made-records/follow-settings";
import {
  formerCalendar,
  formerSettings,
  keepSettledYears,
  vatRegimeChosen,
} from "../periods/former-choices";
import { endSimplifiedVat } from "../periods/plan";
import { type DatedSettings, loadSettings, type StoredSettings } from "../periods/settings";
import { allowsMicro } from "../records/company";
import { type Day, dayOf } from "../records/days";
import { checkSiren, siren } from "./siren";

const closingMonth = whole.pipe(z.number().min(1, "Mois attendu").max(12, "Mois attendu"));
const closingDay = whole.pipe(z.number().min(1, "Jour attendu").max(31, "Jour attendu"));

const since = (what: string) =>
  clearable(day).describe(
    `First day of this ${what}, when another one was right before. Without it the former choice was a mistake, and only years that were filed or closed keep it.`,
  );

/**
 * These four must be known once the given fields are merged with the stored ones. The parameters
 * take the same checks as optional, so a change may name one alone, while a first record that
 * lacks one fails in the run.
 */
const settings = {
  regime_imposition: choice(["IS", "IR"]),
  categorie_activite: choice(["BIC", "BNC", "BA", "SCI"]),
  regime_tva: choice(["MENSUEL", "TRIMESTRIEL", "SIMPLIFIE", "FRANCHISE"]),
  closing_month: closingMonth,
};

/** Without a day all that was approved under the former regime counts as wrong: the settings' form asks for it. */
async function refuseUntold(
  { tx, caller }: ChangeCall,
  field: "tva_depuis" | "regime_tva_depuis",
): Promise<void> {
  // Only a call by the model is stopped; from other callers a missing day is taken as it is.
  if (caller.actor !== "LLM") return;
  const booked = await tx.first(
    "SELECT 1 FROM journal_entry_header WHERE decision = 'APPROVED' AND journal_code IN ('AC', 'VE') LIMIT 1",
  );
  if (!booked) return;
  throw new Refusal("Depuis quand ce régime de TVA s’applique-t-il\u00a0?", {
    suggested_alternative: `Demande-le à l’utilisateur, puis indique ce jour dans ${field}, ou null si l’ancien régime était une erreur dès le début.`,
  });
}

/**
 * Undefined means that nothing was told, null that the former choice was a mistake, and a day that
 * the new choice counts from then on.
 */
type Since = Day | null | undefined;

/** Since when a choice counts, where that was told. */
interface Days {
  readonly regime_imposition_depuis: Since;
  readonly regime_fiscal_depuis: Since;
  readonly categorie_activite_depuis: Since;
  readonly regime_tva_depuis: Since;
  readonly closing_depuis: Since;
}

type Next = Pick<StoredSettings, "regime_tva" | "closing_month" | "closing_day"> &
  Pick<DatedSettings, "regime_imposition" | "categorie_activite"> & {
    readonly [Setting in "regime_fiscal" | "caisse_retraite" | "zone_geo" | "ventes_exonerees"]?:
      | DatedSettings[Setting]
      | undefined;
  };

/** What the settings remember of the choices that others replace. */
const replacedChoices = (tx: Reader, stored: StoredSettings, next: Next, since: Days) =>
  formerSettings(tx, formerCalendar(stored, { ...next, ...since }), [
    [
      "regime_imposition",
      stored.regime_imposition,
      next.regime_imposition,
      since.regime_imposition_depuis,
    ],
    ["regime_fiscal", stored.regime_fiscal, next.regime_fiscal ?? null, since.regime_fiscal_depuis],
    [
      "categorie_activite",
      stored.categorie_activite,
      next.categorie_activite,
      since.categorie_activite_depuis,
    ],
    ["caisse_retraite", stored.caisse_retraite, next.caisse_retraite ?? null, "year"],
    ["zone_geo", stored.zone_geo, next.zone_geo ?? stored.zone_geo, "year"],
    ["ventes_exonerees", stored.ventes_exonerees, next.ventes_exonerees ?? null, "year"],
  ]);

/** Whether it is under the micro regime, though its form or its tax has none. */
async function isWronglyMicro(
  tx: Reader,
  { regime_fiscal, regime_imposition }: Pick<Next, "regime_fiscal" | "regime_imposition">,
) {
  if (regime_fiscal !== "MICRO") return false;
  const company = await tx.first<{ form: string | null }>("SELECT legal_form AS form FROM company");
  return !allowsMicro(company?.form, regime_imposition);
}

export const initFiscalConfig = {
  name: "init_fiscal_config",
  description: "Records the tax regime and plans the accounting periods with their obligations.",
  domain: "fiscal",
  operation: changes({
    label: "Régime fiscal enregistré",
    params: z.object({
      siren,
      regime_imposition: optional(settings.regime_imposition),
      regime_imposition_depuis: since("tax"),
      regime_fiscal: clearable(choice(["RN", "RSI", "MICRO"])),
      regime_fiscal_depuis: since("annual return"),
      categorie_activite: optional(settings.categorie_activite),
      categorie_activite_depuis: since("activity"),
      caisse_retraite: clearable(choice(["SSI", "CIPAV"])),
      salaries_jusqu_au: clearable(day).describe(
        "Last day of the last employee who left; null while the company has staff.",
      ),
      assujetti_tva: optional(boolean),
      regime_tva: optional(settings.regime_tva),
      tva_depuis: clearable(day).describe(
        "First day with VAT after the franchise, or first day in franchise after VAT: what is dated before follows the former rule. Null when the former choice was a mistake from the start.",
      ),
      regime_tva_depuis: clearable(day).describe(
        "First day of this rhythm of returns, when another one was right before. Without it the former choice was a mistake, and all returns that nobody filed follow the new one.",
      ),
      closing_month: optional(closingMonth),
      closing_day: optional(closingDay),
      closing_depuis: clearable(day).describe(
        "A day of the first exercise that closes in this month, when the company closed in another one before. Without it the former choice was a mistake.",
      ),
      zone_geo: optional(choice(["france_continentale", "corse", "dom"])),
      ventes_exonerees: optional(boolean).describe(
        "Whether what the company sells is exempt from VAT by its nature (care, teaching): no limit ends its franchise then.",
      ),
    }),
    run: async (
      {
        siren: given,
        regime_imposition_depuis,
        regime_fiscal_depuis,
        categorie_activite_depuis,
        regime_tva_depuis,
        closing_depuis,
        ...changed
      },
      call,
    ) => {
      const { tx } = call;
      await checkSiren(tx, given, call);
      const stored = await loadSettings(tx);
      // Left-out fields must go before the spread, or their undefined would hide the stored
      // values. Null stays in, so that an emptied field is cleared. With MENSUEL stored and only
      // closing_month 6 given, next keeps MENSUEL and closes in June.
      const present = Object.entries(changed).filter(([, value]) => value !== undefined);
      const next = { ...stored, ...Object.fromEntries(present) };
      const complete = parse(z.object(settings), next);
      // The liability may be left out, and then follows from the regime. When told it must agree
      // with it: FRANCHISE with true is refused, and so is MENSUEL with false.
      const liable = changed.assujetti_tva ?? complete.regime_tva !== "FRANCHISE";
      if (liable !== (complete.regime_tva !== "FRANCHISE")) {
        throw new Refusal(
          "La franchise en base convient seulement à une société non assujettie à la TVA.",
        );
      }
      // Judged on the merged values, so a change of the tax alone can find a stored MICRO wrong.
      const isWrong = await isWronglyMicro(tx, { ...next, ...complete });
      // Only a MICRO asked for in this very call is refused. One that was stored before gives way
      // to RSI below, so that it doesn't block a change of tax.
      if (isWrong && changed.regime_fiscal) {
        throw new Refusal(
          "Le régime de la micro-entreprise convient seulement à un entrepreneur individuel ou à une EURL, à l’impôt sur le revenu.",
        );
      }
      // A day that was known before the turn began the former state.
      const turns = stored && stored.assujetti_tva !== liable;
      if (turns && changed.tva_depuis === undefined) await refuseUntold(call, "tva_depuis");
      // Its return is due long after those that it replaces.
      const isYearly = complete.regime_tva === "SIMPLIFIE" && stored?.regime_tva !== "SIMPLIFIE";
      // Asked only on the way into SIMPLIFIE; a first record has no former regime to date.
      if (stored && isYearly && regime_tva_depuis === undefined) {
        await refuseUntold(call, "regime_tva_depuis");
      }
      // True when no day was told, when null was told, or when the stored day came again. On a
      // turn that day can't begin the new state, so columns puts known in its place.
      const isKept = (changed.tva_depuis ?? stored?.tva_depuis) === stored?.tva_depuis;
      const isSameMonth = stored?.closing_month === complete.closing_month;
      // A stored day is reused only in the same month: with 30 stored for June, a move to December
      // without a day starts from 31 and closes on the 31st, not on the 30th.
      const closing = changed.closing_day ?? (isSameMonth ? stored.closing_day : 31);
      // A leap year, so that a closing at the end of February follows the calendar.
      const closing_day = Number(dayOf(2024, complete.closing_month, closing).slice(8));
      const settled = {
        ...complete,
        closing_day,
        // A tax that the micro regime isn't for ends it on its own first day.
        ...(isWrong && { regime_fiscal: "RSI" as const }),
      };
      // When the tax ends the micro regime, the first day of the tax also dates the new annual
      // return, and a regime_fiscal_depuis given beside it is not used.
      const since = {
        regime_imposition_depuis,
        categorie_activite_depuis,
        regime_tva_depuis,
        closing_depuis,
        regime_fiscal_depuis: isWrong ? regime_imposition_depuis : regime_fiscal_depuis,
      };
      const former = stored && (await replacedChoices(tx, stored, { ...next, ...settled }, since));
      // Gets only the transaction, so it has to run before the update below replaces the former
      // settings.
      if (stored) await keepSettledYears(tx);
      // A franchise that never began was a mistake: what was known before it counts again.
      const known = stored?.tva_depuis ? null : (stored?.metadata.former?.taxed?.since ?? null);
      // The order of the spreads decides: settled overrides the raw values for the closing day and
      // the annual return, and tva_depuis is replaced only on a turn without a new day. The
      // metadata are written whole, so the stored ones are spread first and only former is
      // exchanged.
      const columns = {
        ...changed,
        ...settled,
        assujetti_tva: liable,
        ...(turns && isKept && { tva_depuis: known }),
        ...(stored && {
          regime_tva: vatRegimeChosen(stored, { ...settled, regime_tva_depuis }),
          metadata: { ...stored.metadata, former },
        }),
      };
      if (stored) await tx.update("fiscal_settings", "1", columns);
      else await tx.insert("fiscal_settings", columns);
      // Works from the settings just written, and its counts of created and deleted obligations go
      // back to the caller. The exercises are queried after both steps, so the list shows the plan
      // as it stands now.
      const outcome = await followSettings(tx);
      await endSimplifiedVat(tx);
      const exercises = await tx.all(
        `SELECT id AS period_id, metadata->>'label' AS label, start_date, end_date FROM period
         WHERE type = 'EXERCICE' ORDER BY start_date`,
      );
      return { exercises, ...outcome };
    },
  }),
} as const satisfies SimpleTool;
