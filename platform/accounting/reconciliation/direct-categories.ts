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
    return { category, label: own ? `${label} (${own})` : label, ...(side && { side }) };
  });
}
