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
  readonly zone_geo: "france_continentale" | "corse" | "dom";
}
