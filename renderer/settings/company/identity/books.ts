import type { McpToolResult } from "../../../data/calls/answers";
import type { Fields } from "../../../foundation/values";
import { formatDate } from "../../tables/periods";
import type { CompanyIdentity, RegisterFacts } from "../company-info-form";
import type { FiscalConfig } from "../fiscal-config-form";

const textOr = (value: unknown, fallback = "") =>
  value === null || value === undefined || value === "" ? fallback : String(value);

/** Of a company without a row, everything is still to be entered. */
export const identityOf = (siren: string, row: Fields = {}): CompanyIdentity => ({
  siren,
  name: textOr(row.name),
  address: textOr(row.address_street),
  legalForm: textOr(row.legal_form),
  manager: textOr(row.dirigeant),
});

export const factsOf = (row: Fields = {}): RegisterFacts => ({
  siret: textOr(row.tax_id_secondary),
  tvaIntra: textOr(row.vat_number),
  nafCode: textOr(row.naf_code),
  dateCreation: formatDate(textOr(row.creation_date)),
});

/** What a company is taxed by unless it says otherwise. */
export const usualFiscalConfig: FiscalConfig = {
  regimeImposition: "IS",
  regimeFiscal: "RSI",
  categorieActivite: "BIC",
  caisseRetraite: "SSI",
  regimeTva: "MENSUEL",
  closingMonth: 12,
  zoneGeo: "france_continentale",
};

export const fiscalConfigOf = (row: Fields): FiscalConfig => ({
  regimeImposition: textOr(row.regime_imposition, usualFiscalConfig.regimeImposition),
  regimeFiscal: textOr(row.regime_fiscal, usualFiscalConfig.regimeFiscal),
  categorieActivite: textOr(row.categorie_activite, usualFiscalConfig.categorieActivite),
  caisseRetraite: textOr(row.caisse_retraite, usualFiscalConfig.caisseRetraite),
  regimeTva:
    row.assujetti_tva === false ? "FRANCHISE" : textOr(row.regime_tva, usualFiscalConfig.regimeTva),
  closingMonth: Number(row.closing_month ?? usualFiscalConfig.closingMonth),
  zoneGeo: textOr(row.zone_geo, usualFiscalConfig.zoneGeo),
});

/** Emptied fields go out empty: one left out would keep its value. */
export const identityArgs = ({ siren, name, address, legalForm, manager }: CompanyIdentity) => ({
  siren,
  name,
  adresse: address,
  forme_juridique: legalForm,
  dirigeant: manager,
});

export const fiscalArgs = (siren: string | undefined, config: FiscalConfig) => ({
  siren,
  regime_imposition: config.regimeImposition,
  regime_fiscal: config.regimeFiscal,
  categorie_activite: config.categorieActivite,
  caisse_retraite: config.caisseRetraite,
  assujetti_tva: config.regimeTva !== "FRANCHISE",
  regime_tva: config.regimeTva,
  closing_month: config.closingMonth,
  // The books take the month's last day.
  closing_day: 31,
  zone_geo: config.zoneGeo,
});

/** What a new tax regime did to the calendar; empty when nothing moved. */
export function plannedAnew(answer: McpToolResult): string {
  const { obligations_deleted: deleted, obligations_created: created, exercises } = answer;
  const counts = [
    [deleted, "supprimée(s)"],
    [created, "créée(s)"],
    [Array.isArray(exercises) ? exercises.length : 0, "exercice(s)"],
  ] as const;
  return counts
    .filter(([count]) => count)
    .map(([count, what]) => `${count} ${what}`)
    .join(", ");
}

/** As the tax office wants the file to be called; the archive with the pieces goes by it too. */
export const entriesFileName = (siren: string, closing: string, withPieces: boolean) =>
  `${siren}FEC${closing.replaceAll("-", "")}.${withPieces ? "zip" : "txt"}`;

/** In whole days of 24 hours. */
export function backupAge(time: string | null | undefined, now = Date.now()): string {
  if (!time) return "Aucune";
  const days = Math.floor((now - Date.parse(time)) / 86_400_000);
  if (days <= 0) return "Aujourd'hui";
  return days === 1 ? "Hier" : `Il y a ${days} jours`;
}
