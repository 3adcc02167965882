import type { Reader } from "../core/database";
import { isTakenOver } from "../core/taken-over";
import { loadCompany } from "../pieces/company-facts";
import { soleTradersCategories } from "../records/accounting-categories";
import type { DirectCategory } from "../records/reconciliation";

const meanings: Readonly<Record<string, string>> = {
  amende: "De l’État\u00a0: contravention, majoration ou intérêts de retard",
  subvention_exploitation: "Aide publique qui n’est pas à rendre, comme pour un apprenti",
  indemnite_assurance: "Après un sinistre",
  emprunt_versement:
    "Prêt reçu, ou échéance remboursée\u00a0: ses intérêts et son assurance se séparent d’après le tableau du prêt",
  remboursement_cb: "Seulement pour un achat sans TVA\u00a0; sinon, rattachez-le à sa facture",
  depot_especes: "De la caisse à la banque",
  retrait_especes: "Mis en caisse, pour des achats payés en espèces",
  immo_depot_caution: "Versé par vous en garantie d’un bail ou d’un prêt, ou rendu",
  depot_garantie_recu: "Versé par un locataire ou un client, ou que vous lui rendez",
  bons_cadeaux:
    "Si tout se vend au même taux, faites une facture d’acompte\u00a0; sinon, taxés à leur usage, par une opération diverse",
  taxe_sejour: "Reversée à la commune, sur ce que vos clients ont payé",
  debours_client: "Avancé pour un client, ou remboursé par lui, sans TVA",
  pourboires: "Payés par carte avec vos ventes, et reversés au personnel",
  gratification_stagiaire: "Versée sans bulletin de paie\u00a0; sinon, ajoutez-le aux pièces",
  honoraires_rendus: "Trop-perçu que vous rendez à un client ou à la Sécurité sociale",
  revenus_immeubles: "Loyer et charges d’un locataire, ou versés pour lui, sans TVA",
  taxe_carburant_rendue: "Par l’État, à un taxi ou à un transporteur",
  participation_salaries: "Une opération diverse en fait une charge de l’exercice",
  immo_pret: "À un salarié ou à une autre personne, ou son remboursement",
  avance_groupe: "Versée à une société sœur ou reçue d’elle, ou son remboursement",
  avance_remboursable: "D’un organisme public, ou son remboursement",
  affacturage: "Si aucune facture ne l’explique\u00a0; sinon, rattachez-le aux factures cédées",
  concours_bancaires_courants: "Avance de la banque sur des factures ou effets, ou rendue",
  virement_par_erreur: "Reçu ou fait par erreur, et rendu ensuite",
  dividendes_verses: "Les prélèvements sur eux (formulaire 2777) aussi",
  capital_rendu: "Réduction de capital, rachat de parts ou liquidation",
  produits_participations: "Dividendes d’une société dont vous avez des parts",
  immo_participation: "Parts ou capital d’une filiale",
  immo_autres_titres: "Parts de votre banque, actions, au prix de leur achat",
  produits_cession_vmp: "Gain sur des titres vendus, au-delà de leur prix d’achat",
  immo_autres_creances_immobilisees: "Placement bloqué, comme un dépôt à terme",
  subvention_investissement: "Pour un équipement, et comptée à mesure qu’il s’amortit",
  produit_exceptionnel: "Ni vente ni acompte\u00a0: ceux-là demandent une facture",
  charges_exceptionnelles:
    "Dommages et intérêts, pénalité ou indemnité due\u00a0; un achat demande sa facture",
  avances_acomptes_personnel: "Aussi une saisie, retenue sur le bulletin comme acompte",
  loyer: "Prévu par un bail, sans TVA\u00a0; sinon, rattachez-le à sa facture",
  prelevement_obligatoire:
    "CFE, taxe foncière et autres impôts, ou leur dégrèvement\u00a0: ajoutez leur avis aux pièces, il en fait une charge",
  urssaf: "Cotisations sociales, aussi de retraite, de prévoyance et de mutuelle",
  salaires_net: "Encore dus à la reprise des comptes",
  avant_reprise: "Déjà compté dans vos anciens comptes",
  valeurs_encaissement:
    "Titres-restaurant, cartes ou chèques encore attendus à la reprise des comptes",
};

const soldEquipment =
  "Un équipement vendu\u00a0; pour vos autres ventes, ajoutez leurs factures ou le récapitulatif de la caisse";

/** A micro business declares a sale with its money, whoever kept its books when it was billed. */
const receivedLater =
  "Une vente compte dans les recettes de l’année de son paiement, un achat jamais";

/** Liberal professions and landlords declare what they received less what they paid. */
const paidLater = "Compte dans l’année de son paiement";

/** The whole amount becomes income: only who charges VAT could owe some of it. */
const soldWithoutVat = "Seulement sans TVA, comme une voiture\u00a0; sinon, faites sa facture";

const soleTradersMoney: Readonly<Record<string, string>> = {
  depense_personnelle_associe: "Achat ou retrait pour vous-même, avec l’argent de l’entreprise",
  pas_salaries: "Votre propre impôt si vous n’avez pas de salarié",
  remboursement_cca: "Argent que vous prenez pour vous-même\u00a0: ce n’est pas une charge",
};

/** What a partner lends is his own again one day; capital stays, and takes a deed. */
const partnersMoney: Readonly<Record<string, string>> = {
  apport_associe: "Mis au capital par un acte\u00a0: la société ne le rend pas",
  depense_personnelle_associe:
    "Achat ou retrait de l’associé pour lui-même\u00a0: il le doit à la société",
  remboursement_cca:
    "Rendu à l’associé sur ce qu’il a prêté\u00a0; l’impôt sur ses intérêts (formulaire 2777) aussi",
  versement_cca:
    "Prêté par l’associé\u00a0: la société le lui rendra\u00a0; ou rendu par lui pour un achat privé",
};

/** The same fund takes both, often under one name: only who pays knows for whom. */
const insuredManagersFunds: Readonly<Record<string, string>> = {
  gerant_securite_sociale: "Cotisations du gérant, aussi de retraite, de prévoyance et de mutuelle",
  urssaf:
    "Cotisations des salariés, aussi de retraite, de prévoyance et de mutuelle\u00a0; celles du gérant vont à «\u00a0Gérant - sécurité sociale\u00a0»",
};

/** A sole trader has no partners, puts no money in by a deed and is in no group. */
const betweenPartners: ReadonlySet<string> = new Set([
  "apport_associe",
  "avance_groupe",
  "capital_rendu",
  "dividendes_verses",
]);

/** What only an association gets: from a company's customers it would be a sale. */
const ofMembers: ReadonlySet<string> = new Set(["cotisations_adherents", "dons_recus"]);

/** Who charges VAT needs an invoice or a credit note for them. */
const withoutVat: ReadonlySet<string> = new Set(["honoraires_rendus", "revenus_immeubles"]);

/** A president's pay is no charge by itself, as a manager's is. */
const employedManagersPay: Readonly<Record<string, string>> = {
  remuneration_gerant: "Salaire net du dirigeant\u00a0: son bulletin de paie en fait une charge",
};

/**
 * What another program's books, or the opening balances, still hold on an account: wages (421) or takings on their
 * way to the bank (511). Those have no paper here that the movement could be for.
 */
export const formerRests = {
  salaires_net: formerRest("salaires_net", "421", "credit - debit"),
  valeurs_encaissement: formerRest("valeurs_encaissement", "511", "debit - credit"),
  // Debts that bear a name are pieces to choose. Before the balances come, nobody knows any.
  avant_reprise: `SELECT count(*) FROM taken_over_on() AS day
    WHERE day IS NOT NULL AND (balances_begin() IS NULL OR EXISTS (
      SELECT FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
      WHERE ${isTakenOver} AND decision <> 'REJECTED' AND account_code ~ '^4[01]1'
        AND third_party_id IS NULL))`,
} as const satisfies Readonly<Record<string, string>>;

function formerRest(category: string, account: string, rest: string): string {
  return `SELECT coalesce(sum(${rest}), 0) - coalesce((
      SELECT sum(amount) FROM reconciliation_item
      WHERE metadata->>'direct_category' = '${category}'), 0)
    FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
    WHERE ${isTakenOver} AND decision <> 'REJECTED' AND account_code LIKE '${account}%'
      AND header.id NOT IN (SELECT repeated_balances())`;
}

/** Money of the other side has a category of its own, or none. All others also take what comes back. */
const sides: Readonly<Record<string, DirectCategory["side"]>> = {
  apport_associe: "IN",
  bons_cadeaux: "IN",
  cotisations_adherents: "IN",
  depot_especes: "IN",
  dons_recus: "IN",
  gain_change: "IN",
  indemnite_assurance: "IN",
  produit_exceptionnel: "IN",
  remboursement_cb: "IN",
  remboursement_tva: "IN",
  produits_cession_vmp: "IN",
  produits_participations: "IN",
  revenus_immeubles: "IN",
  subvention_investissement: "IN",
  taxe_carburant_rendue: "IN",
  valeurs_encaissement: "IN",
  vente_immobilisation: "IN",
  versement_cca: "IN",
  capital_rendu: "OUT",
  charges_exceptionnelles: "OUT",
  depense_personnelle_associe: "OUT",
  dividendes_verses: "OUT",
  gratification_stagiaire: "OUT",
  honoraires_rendus: "OUT",
  loyer: "OUT",
  participation_salaries: "OUT",
  remboursement_cca: "OUT",
  remuneration_gerant: "OUT",
  retrait_especes: "OUT",
  salaires_net: "OUT",
  taxe_sejour: "OUT",
  tva_paiement: "OUT",
};

/** What a movement without piece can be recorded as. */
export async function listDirectCategories(tx: Reader): Promise<readonly DirectCategory[]> {
  const rests = Object.entries(formerRests).map(
    ([category, rest]) => `AND (code <> '${category}' OR (${rest}) > 0)`,
  );
  const categories = await tx.all<DirectCategory>(
    `SELECT code AS category, label FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND is_direct
       ${rests.join(" ")}
     ORDER BY label, code`,
  );
  const company = await loadCompany(tx);
  const soleTrader = company?.soleTrader ?? false;
  const today = await tx.first<{
    charged: boolean;
    association: boolean;
    /** How sales and purchases of before count, where the former books didn't count them. */
    later: string | null;
  }>(
    `SELECT charges_vat(current_date) AS charged, legal_form = 'Association' AS association,
       CASE WHEN regime_fiscal = 'MICRO' THEN $1
         WHEN regime_fiscal IS NOT NULL AND NOT is_taxed_on_accruals(current_date) THEN $2 END AS later
     FROM settings_on(current_date)`,
    [receivedLater, paidLater],
  );
  const known = categories.filter(
    ({ category }) =>
      !(soleTrader && betweenPartners.has(category)) &&
      !(ofMembers.has(category) && !today?.association) &&
      !(withoutVat.has(category) && today?.charged),
  );
  return known.map(({ category, label }) => {
    const own = soleTrader && soleTradersCategories[category];
    const side = sides[category];
    const sold = today?.charged ? soldWithoutVat : soldEquipment;
    const ofFunds = company?.insuresManager && !soleTrader && insuredManagersFunds[category];
    const meaning =
      (ofFunds || undefined) ??
      (category === "avant_reprise" ? (today?.later ?? undefined) : undefined) ??
      (category === "vente_immobilisation" ? sold : meanings[category]) ??
      (soleTrader ? soleTradersMoney : partnersMoney)[category] ??
      (company?.employsManager ? employedManagersPay[category] : undefined);
    return {
      category,
      label: own || label,
      ...(side && { side }),
      ...(meaning && { meaning }),
    };
  });
}
