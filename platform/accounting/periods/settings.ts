import type { Reader } from "../core/database";
import type { Day } from "../records/days";
import type { CalendarRules } from "./calendar";
import type { FiscalSettings, ObligationRule } from "./obligations";

export interface StoredSettings extends FiscalSettings {
  readonly closing_month: number;
  readonly closing_day: number;
  readonly tva_depuis: Day | null;
  readonly creation_date: Day | null;
  readonly today: Day;
}

/** The company's fiscal settings, with the day of the database. */
export function loadSettings(tx: Reader): Promise<StoredSettings | undefined> {
  return tx.first(
    `SELECT settings.*, company.creation_date, legal_form, current_date AS today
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
  return {
    closingMonth: settings.closing_month,
    closingDay: settings.closing_day,
    vatRegime: settings.regime_tva,
    vatSince: settings.tva_depuis ?? undefined,
    corporateTax: settings.regime_imposition === "IS",
    creationDate: settings.creation_date ?? undefined,
  };
}
