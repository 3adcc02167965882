/*
 * Describes the kinds of company that the steps play: settings for the books, categories to sell
 * and buy under, and a way to draw a VAT rate. Each entry starts from the shared monthly regime
 * and overrides what differs, and the steps read the rest through the owner's trade.
 */
import { monthlyRegime } from "../../platform/accounting/testing/books";
import type { Chance } from "../company/chance";

/**
 * At least one entry is required by the type, so that the first can be taken without a check and a
 * random pick has something to choose from.
 */
type Categories = readonly [string, ...string[]];

export interface Trade {
  readonly settings: Readonly<Record<string, unknown>>;
  readonly sales: Categories;
  readonly purchases: Categories;
  /**
   * A percentage as text, to be converted with Number before it is used in a sum.
   */
  rate(chance: Chance): string;
}

/**
 * Repeating a rate gives it more weight: three entries in four are the standard one.
 */
const usual = (chance: Chance) => chance.oneOf(["20.00", "20.00", "20.00", "10.00"]);

export const trades: Readonly<Record<string, Trade>> = {
  craftsman: {
    settings: monthlyRegime,
    sales: ["prestation_services", "travaux", "vente_marchandises"],
    purchases: ["achat_matieres_premieres", "sous_traitance", "petit_materiel"],
    rate: usual,
  },
  shop: {
    settings: { ...monthlyRegime, regime_tva: "TRIMESTRIEL" },
    sales: ["vente_marchandises", "vente_services_annexes"],
    purchases: ["achat_marchandises", "publicite", "telecom"],
    rate: (chance) => chance.oneOf(["20.00", "5.50"]),
  },
  architect: {
    settings: { ...monthlyRegime, regime_fiscal: "RN" },
    sales: ["etudes_prestations", "prestation_services"],
    purchases: ["honoraires", "abonnement_logiciel", "documentation"],
    rate: usual,
  },
  /** Its years end within a quarter that is declared. */
  laboratory: {
    settings: { ...monthlyRegime, regime_tva: "TRIMESTRIEL", closing_month: 4, closing_day: 30 },
    sales: ["prestation_services", "vente_marchandises"],
    purchases: ["achat_matieres_premieres", "honoraires", "petit_materiel"],
    rate: usual,
  },
  /** Rooms with a tourist tax, and what was priced without VAT. */
  inn: {
    settings: monthlyRegime,
    sales: ["prestation_services"],
    purchases: ["achat_marchandises", "entretien_reparation"],
    // The zero rate yields papers whose total equals their net, so has_taxes comes out false.
    rate: (chance) => chance.oneOf(["10.00", "10.00", "0.00"]),
  },
  newcomer: {
    settings: { ...monthlyRegime, assujetti_tva: false, regime_tva: "FRANCHISE" },
    sales: ["prestation_services", "vente_marchandises"],
    purchases: ["achat_marchandises", "telecom"],
    // Ignores chance and uses up no draw, in line with the settings that exempt this trade from
    // VAT.
    rate: () => "0.00",
  },
};
