import type { Reader } from "../core/database";
import type { Day } from "../records/days";
import type { CalendarRules, VatRegime } from "./calendar";
import type { FiscalSettings, ObligationRule } from "./obligations";

export interface StoredSettings extends FiscalSettings {
  readonly caisse_retraite: DatedSettings["caisse_retraite"];
  readonly zone_geo: DatedSettings["zone_geo"];
  readonly ventes_exonerees: DatedSettings["ventes_exonerees"];
  readonly closing_month: number;
  readonly closing_day: number;
  readonly tva_depuis: Day | null;
  readonly metadata: {
    readonly former?: FormerChoices;
    readonly reduced_rate?: boolean | null;
  };
  readonly creation_date: Day | null;
  readonly today: Day;
  readonly former_taxes: CalendarRules["formerTaxes"];
}

/** What a setting said before another choice. Without a day until which that was right, it was a mistake. */
export interface Former<Choice> {
  readonly was: Choice;
  /** The day of the other choice. */
  readonly on: Day;
  readonly until?: Day | undefined;
  readonly before?: Former<Choice> | undefined;
}

/** Settings that count since a day, beside those of the calendar. The last three are the company's own. */
export interface DatedSettings
  extends Pick<FiscalSettings, "regime_imposition" | "regime_fiscal" | "categorie_activite"> {
  readonly caisse_retraite: string | null;
  readonly zone_geo: string;
  /** By the nature of what it sells; null until somebody says so. */
  readonly ventes_exonerees: boolean | null;
  readonly reduced_rate: boolean | null;
  readonly legal_form: string | null;
  readonly manager: string | null;
  readonly address: Readonly<Record<string, unknown>>;
}

type FormerSettings = {
  readonly [Setting in keyof DatedSettings]?: Former<DatedSettings[Setting]> | undefined;
};

export interface FormerChoices extends FormerSettings {
  /** The rhythm of returns; the franchise is told by `taxed`. */
  readonly regime_tva?: Former<VatRegime> | undefined;
  /** "06-30" */
  readonly closing?: Former<string> | undefined;
  /** Of a company in franchise: how it declared VAT before, and since when. */
  readonly taxed?: { readonly regime: VatRegime; readonly since: Day | null } | undefined;
}

/** The company's fiscal settings, with the day of the database. */
export function loadSettings(tx: Reader): Promise<StoredSettings | undefined> {
  return tx.first(
    `SELECT settings.*, company.creation_date, legal_form, current_date AS today,
       simplified_vat_ends() AS "simplifiedVatEnds",
       (SELECT jsonb_agg(jsonb_build_object(
            'until', until, 'corporateTax', own.regime_imposition = 'IS') ORDER BY until)
        FROM settings_turns() AS until, settings_on(until - 1) AS own) AS former_taxes
     FROM fiscal_settings settings LEFT JOIN company ON true`,
  );
}

export function loadObligationRules(tx: Reader): Promise<ObligationRule[]> {
  return tx.all(
    `SELECT rule.*, form.form_type
     FROM ref_fiscal_obligation_rule rule JOIN ref_fiscal_form form ON form.code = rule.form_code
     ORDER BY rule.id`,
  );
}

export function calendarRules(settings: StoredSettings): CalendarRules {
  const { regime_tva: rhythm, closing, taxed } = settings.metadata.former ?? {};
  const { tva_depuis } = settings;
  const isExempt = settings.regime_tva === "FRANCHISE";
  const rhythms = formerRhythm(rhythm);
  const beforeFranchise =
    taxed && tva_depuis
      ? { vatRegime: taxed.regime, until: tva_depuis, formerVat: rhythms }
      : undefined;
  return {
    closingMonth: settings.closing_month,
    closingDay: settings.closing_day,
    formerClosing: formerClosing(closing),
    vatRegime: settings.regime_tva,
    simplifiedVatEnds: settings.simplifiedVatEnds,
    vatSince: (isExempt ? taxed?.since : tva_depuis) ?? undefined,
    formerVat: isExempt ? beforeFranchise : rhythms,
    corporateTax: settings.regime_imposition === "IS",
    formerTaxes: settings.former_taxes,
    creationDate: settings.creation_date ?? undefined,
  };
}

/** What was told of a later one ends it. */
function formerRhythm(
  former: Former<VatRegime> | undefined,
  end?: Day,
): CalendarRules["formerVat"] {
  if (!former) return undefined;
  const { was, until, before } = former;
  if (!until || (end && until >= end)) return formerRhythm(before, end);
  return { vatRegime: was, until, formerVat: formerRhythm(before, until) };
}

function formerClosing(former: Former<string> | undefined): CalendarRules["formerClosing"] {
  if (!former) return undefined;
  const { was, until, before } = former;
  const earlier = formerClosing(before);
  if (!until) return earlier;
  const [closingMonth = 12, closingDay = 31] = was.split("-").map(Number);
  return { closingMonth, closingDay, until, formerClosing: earlier };
}
