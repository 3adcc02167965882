/*
 * Pairs the codes stored for a company's tax settings with the French labels that the selects
 * offer, in the order in which they are offered. The form filters some of these lists and finds
 * the label of a former choice in them.
 */
import { monthTitles } from "../../../platform/accounting/records/months";

export interface Choice<Value extends string> {
  readonly value: Value;
  readonly label: string;
}

/**
 * Keeps the order in which the keys are written, except that keys such as "1" would come first, in
 * ascending order.
 */
export const choices = <Value extends string>(table: Readonly<Record<Value, string>>) =>
  Object.entries<string>(table).map(([value, label]) => ({ value, label })) as Choice<Value>[];

export const REGIMES_IMPOSITION = choices({
  IS: "Impôt sur les sociétés (IS)",
  IR: "Impôt sur le revenu (IR)",
});
export const REGIMES_FISCAUX = choices({
  RN: "Réel normal",
  RSI: "Simplifié",
  MICRO: "Micro-entreprise",
});
export const CATEGORIES_ACTIVITE = choices({
  BIC: "BIC — Commerce / Industrie",
  BNC: "BNC — Libéral",
  BA: "BA — Agricole",
  SCI: "SCI — Société civile immobilière",
});
export const CAISSES_RETRAITE = choices({
  SSI: "SSI — Régime général des indépendants",
  CIPAV: "CIPAV ou autre caisse libérale",
  // A minority manager of a SARL is paid as its employees are.
  "": "Aucune — Gérant assimilé salarié",
});
export const REGIMES_TVA = choices({
  MENSUEL: "Mensuelle",
  TRIMESTRIEL: "Trimestrielle",
  SIMPLIFIE: "Simplifiée",
  FRANCHISE: "Franchise en base",
});
export const ZONES_GEO = choices({
  france_continentale: "France métropolitaine",
  corse: "Corse",
  dom: "DOM",
});
export const OUI_NON = choices({ non: "Non", oui: "Oui" });
/**
 * Months count from 1, as text: index 0 becomes "1" and December "12", which the form turns back
 * into a number.
 */
export const MOIS = monthTitles.map((label, index) => ({ value: String(index + 1), label }));
