import type { Reader } from "../core/database";
import { loadCompany } from "../pieces/company-facts";
import type { DirectCategory } from "../records/reconciliation";

/** Whoever is nobody's partner looks for other words. */
const soleTradersWords: Readonly<Record<string, string>> = {
  apport_associe: "apport personnel",
  depense_personnelle_associe: "dépense privée",
  remboursement_cca: "prélèvement personnel",
  versement_cca: "apport personnel",
};

/** What a partner lends is his own again one day; capital stays, and takes a deed. */
const partnersMoney: Readonly<Record<string, string>> = {
  apport_associe: "Mis au capital par un acte\u00a0: la société ne le rend pas",
  remboursement_cca: "Rendu à l’associé sur ce qu’il a prêté",
  versement_cca: "Prêté par l’associé\u00a0: la société le lui rendra",
};

/** Money of the other side has a category of its own, or none. All others also take what comes back. */
const sides: Readonly<Record<string, DirectCategory["side"]>> = {
  apport_associe: "IN",
  gain_change: "IN",
  indemnite_assurance: "IN",
  indemnites_journalieres: "IN",
  produit_exceptionnel: "IN",
  remboursement_cb: "IN",
  remboursement_tva: "IN",
  subvention_exploitation: "IN",
  vente_immobilisation: "IN",
  versement_cca: "IN",
  depense_personnelle_associe: "OUT",
  remboursement_cca: "OUT",
  remuneration_gerant: "OUT",
  tva_paiement: "OUT",
};

/** What a movement without piece can be recorded as. */
export async function listDirectCategories(tx: Reader): Promise<readonly DirectCategory[]> {
  const categories = await tx.all<DirectCategory>(
    `SELECT code AS category, label FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND is_direct ORDER BY label, code`,
  );
  const company = await loadCompany(tx);
  return categories.map(({ category, label }) => {
    const own = company?.soleTrader && soleTradersWords[category];
    const side = sides[category];
    const meaning = company?.soleTrader ? undefined : partnersMoney[category];
    return {
      ...{ category, label: own ? `${label} (${own})` : label },
      ...(side && { side }),
      ...(meaning && { meaning }),
    };
  });
}
