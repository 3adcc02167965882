/** Whose managers are paid as employees: no fund of the self-employed takes them. */
export const formsWithEmployedManager: readonly string[] = [
  "SAS",
  "SASU",
  "SA",
  "SELAS",
  "Association",
];

/** Corporate tax is theirs by choice only. */
export const formsTaxedByOwner: readonly string[] = [
  "Entrepreneur individuel",
  "EURL",
  "SCI",
  "SNC",
];

/** The micro regime is for one person alone, who is taxed on what comes in. */
export const allowsMicro = (legalForm: string | null | undefined, tax: "IS" | "IR") =>
  tax === "IR" && (!legalForm || ["Entrepreneur individuel", "EURL"].includes(legalForm));

/** Who decides on its result: "attend la décision …". */
export function ownersOf(legalForm: string | null | undefined): string {
  if (legalForm === "EURL" || legalForm === "SASU") return "de l’associé unique";
  return legalForm === "Association" ? "de l’assemblée" : "des associés";
}

/** How a company is taxed. */
export interface FiscalSettingsRecord {
  readonly regime_imposition: "IS" | "IR";
  readonly regime_fiscal: "RN" | "RSI" | "MICRO" | null;
  readonly categorie_activite: "BIC" | "BNC" | "BA" | "SCI";
  readonly caisse_retraite: "SSI" | "CIPAV" | null;
  readonly assujetti_tva: boolean;
  readonly regime_tva: "MENSUEL" | "TRIMESTRIEL" | "SIMPLIFIE" | "FRANCHISE";
  /** First day with VAT after the franchise, or in franchise after VAT; null without such a turn. */
  readonly tva_depuis: string | null;
  readonly closing_month: number;
  /** What the present choice replaced, and since when it counts: without a day the former was a mistake. */
  readonly regime_imposition_avant: FiscalSettingsRecord["regime_imposition"] | null;
  readonly regime_imposition_depuis: string | null;
  readonly regime_fiscal_avant: FiscalSettingsRecord["regime_fiscal"];
  readonly regime_fiscal_depuis: string | null;
  readonly categorie_activite_avant: FiscalSettingsRecord["categorie_activite"] | null;
  readonly categorie_activite_depuis: string | null;
  readonly regime_tva_avant: Exclude<FiscalSettingsRecord["regime_tva"], "FRANCHISE"> | null;
  readonly regime_tva_depuis: string | null;
  /** First day without the simplified regime. */
  readonly fin_tva_simplifiee: string;
  readonly closing_month_avant: number | null;
  readonly closing_depuis: string | null;
  readonly zone_geo: "france_continentale" | "corse" | "dom";
  /** By the nature of what it sells. */
  readonly ventes_exonerees: boolean | null;
  /** Last day of the last employee; null while there are some. */
  readonly salaries_jusqu_au: string | null;
  /** Whether wages were ever paid. */
  readonly a_employe: boolean;
  /** First day of the running exercise. */
  readonly exercice_depuis: string | null;
  /** First day with VAT of who outgrew the franchise in this exercise, or the one before. */
  readonly fin_franchise: string | null;
}
