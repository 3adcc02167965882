/*
 * Translates between the rows of a company's books and the values its settings forms work with,
 * and words a few results for the user. Reading goes through identityOf, factsOf and
 * fiscalConfigOf, which turn nulls into something a form can hold. Writing goes through
 * identityArgs and fiscalArgs, which accept partial values so that a save can send just what
 * changed. datedChanges belongs between the two: a save holding just a new regimeImposition gets
 * the taxSince of the full config added, and the VAT regime gets its day this way when it changes
 * to SIMPLIFIE. Apart from the default clock of backupAge, the functions depend on their arguments
 * alone.
 */
import type { ToolAnswer } from "../../../../platform/accounting/calls";
import type { FiscalSettingsRecord } from "../../../../platform/accounting/records/company";
import { counted } from "../../../foundation/plural";
import { formatDisplay } from "../../../tables/date-field/days";
import type { CompanyRow } from "../../company-sql";
import type { CompanyIdentity, RegisterFacts } from "../company-info-form";
import type { FiscalConfig } from "../fiscal-config-form";

/** Of a company without a row, everything but its registered name is still to be entered. */
export const identityOf = (
  siren: string,
  row?: CompanyRow,
  registeredName = "",
): CompanyIdentity => ({
  siren,
  name: row?.name ?? registeredName,
  address: row?.address_street ?? "",
  legalForm: row?.legal_form ?? "",
  manager: row?.dirigeant ?? "",
  capital: row?.capital ?? 0,
  registeredIn: row?.registered_in ?? "",
  creationDate: row?.creation_date ?? "",
  formerForm: row?.legal_form_avant ?? undefined,
  formSince: row?.legal_form_depuis ?? "",
  yearSince: row?.exercice_depuis ?? undefined,
});

/**
 * Facts to display rather than to edit: the creation date is formatted here, while identityOf
 * keeps it as stored. Without a row they are all built from empty strings.
 */
export const factsOf = (row?: CompanyRow): RegisterFacts => ({
  siret: row?.tax_id_secondary ?? "",
  tvaIntra: row?.vat_number ?? "",
  nafCode: row?.naf_code ?? "",
  dateCreation: formatDisplay(row?.creation_date ?? ""),
});

/** What a company is taxed by unless it says otherwise. */
export const usualFiscalConfig = {
  regimeImposition: "IS",
  regimeFiscal: "RSI",
  categorieActivite: "BIC",
  caisseRetraite: "SSI",
  regimeTva: "MENSUEL",
  closingMonth: 12,
  zoneGeo: "france_continentale",
} as const satisfies FiscalConfig;

/**
 * Nulls are read in three ways. A regime_fiscal that is open takes the usual one; most open days
 * become an empty string, which a field can show; and former choices become undefined, as there is
 * none to tell of. staffUntil has three states: undefined without employees, empty with employees
 * and no end day, and otherwise the day itself.
 */
export const fiscalConfigOf = (row: FiscalSettingsRecord): FiscalConfig => ({
  regimeImposition: row.regime_imposition,
  formerTax: row.regime_imposition_avant ?? undefined,
  taxSince: row.regime_imposition_depuis ?? "",
  regimeFiscal: row.regime_fiscal ?? usualFiscalConfig.regimeFiscal,
  formerReturn: row.regime_fiscal_avant ?? undefined,
  returnSince: row.regime_fiscal_depuis ?? "",
  categorieActivite: row.categorie_activite,
  formerActivity: row.categorie_activite_avant ?? undefined,
  activitySince: row.categorie_activite_depuis ?? "",
  yearSince: row.exercice_depuis ?? undefined,
  caisseRetraite: row.caisse_retraite ?? "",
  regimeTva: row.regime_tva,
  vatSince: row.tva_depuis ?? "",
  franchiseEnded: row.fin_franchise ?? undefined,
  formerRegime: row.regime_tva_avant ?? undefined,
  regimeSince: row.regime_tva_depuis ?? "",
  simplifiedVatEnds: row.fin_tva_simplifiee,
  closingMonth: row.closing_month,
  formerClosing: row.closing_month_avant ?? undefined,
  closingSince: row.closing_depuis ?? "",
  zoneGeo: row.zone_geo,
  exemptSales: row.ventes_exonerees ?? false,
  staffUntil: row.a_employe ? (row.salaries_jusqu_au ?? "") : undefined,
});

/** Each choice goes with its day, also where the one before began on the same. */
export const datedChanges = (
  config: FiscalConfig,
  changed: Partial<FiscalConfig>,
): Partial<FiscalConfig> => ({
  ...changed,
  taxSince: changed.regimeImposition ? config.taxSince : changed.taxSince,
  returnSince: changed.regimeFiscal ? config.returnSince : changed.returnSince,
  activitySince: changed.categorieActivite ? config.activitySince : changed.activitySince,
  regimeSince: changed.regimeTva === "SIMPLIFIE" ? config.regimeSince : changed.regimeSince,
});

/** What is left out keeps its value in the books. Every company has its first day. */
export const identityArgs = (identity: Partial<CompanyIdentity> & { readonly siren: string }) => ({
  siren: identity.siren,
  name: identity.name,
  adresse: identity.address,
  forme_juridique: identity.legalForm,
  forme_juridique_depuis: identity.formSince,
  dirigeant: identity.manager,
  capital: identity.capital === 0 ? null : identity.capital,
  ville_rcs: identity.registeredIn,
  date_creation: identity.creationDate || undefined,
});

/**
 * Fields absent from a partial config stay undefined, including the derived ones: the && in
 * assujetti_tva and closing_day keeps a missing regime or month from turning into a value. A
 * config of just regimeTva "FRANCHISE" gives assujetti_tva false, "MENSUEL" gives true, and
 * closingMonth 6 goes out with closing_day 31. An empty caisseRetraite goes out as null, the
 * reverse of what fiscalConfigOf does, whereas empty days are sent as empty strings.
 */
export const fiscalArgs = (siren: string, config: Partial<FiscalConfig>) => ({
  siren,
  regime_imposition: config.regimeImposition,
  regime_imposition_depuis: config.taxSince,
  regime_fiscal: config.regimeFiscal,
  regime_fiscal_depuis: config.returnSince,
  categorie_activite: config.categorieActivite,
  categorie_activite_depuis: config.activitySince,
  caisse_retraite: config.caisseRetraite === "" ? null : config.caisseRetraite,
  assujetti_tva: config.regimeTva && config.regimeTva !== "FRANCHISE",
  regime_tva: config.regimeTva,
  tva_depuis: config.vatSince,
  regime_tva_depuis: config.regimeSince,
  closing_month: config.closingMonth,
  // The books take the month's last day.
  closing_day: config.closingMonth && 31,
  closing_depuis: config.closingSince,
  zone_geo: config.zoneGeo,
  ventes_exonerees: config.exemptSales,
  salaries_jusqu_au: config.staffUntil,
});

/**
 * Just the fields the wording needs, taken from the tool's answer type so that a change there
 * shows up here as a type error.
 */
type Plan = Pick<
  ToolAnswer<"init_fiscal_config">,
  "obligations_deleted" | "obligations_created" | "exercises"
>;

/** What a new tax regime did to the calendar; empty when nothing moved. */
export function plannedAnew(plan: Plan): string {
  // The order here is the order of the words in the message. as const keeps each pair a tuple, so
  // that count and word have their own types below.
  const counts = [
    [plan.obligations_deleted, "supprimée"],
    [plan.obligations_created, "créée"],
    [plan.exercises.length, "exercice"],
  ] as const;
  // Zeros are dropped first: 3 deleted, 0 created and one exercise read "3 supprimées, 1
  // exercice". If all are zero, joining the empty list gives the empty string.
  return counts
    .filter(([count]) => count)
    .map(([count, what]) => counted(count, what))
    .join(", ");
}

/** As the tax office wants the file to be called; the archive with the pieces goes by it too. */
export const entriesFileName = (siren: string, closing: string, withPieces: boolean) =>
  `${siren}FEC${closing.replaceAll("-", "")}.${withPieces ? "zip" : "txt"}`;

/** In whole days of 24 hours. */
export function backupAge(time: string | null | undefined, now = Date.now()): string {
  // Covers null, undefined and an empty string, before Date.parse could make NaN of them.
  if (!time) return "Aucune";
  // Rounded down: 30 hours are 1.25 days and count as 1, 23 hours count as 0.
  const days = Math.floor((now - Date.parse(time)) / 86_400_000);
  // A time ahead of now gives a negative number of days and is told as today as well.
  if (days <= 0) return "Aujourd'hui";
  return days === 1 ? "Hier" : `Il y a ${days} jours`;
}
