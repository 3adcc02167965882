/*
 * Checks that a bank movement ends up on the right account, from the text the bank writes to the
 * journal entry. Most tests open fresh books, bring in papers or a bank statement, ask the
 * suggestion functions what they offer, reconcile through `desk.done` and read the journal back
 * with SQL. The big tables are input and expected result at once: a test rebuilds each row from
 * what it observed and compares the whole list. A row's index also sets its amount, 100 plus the
 * index, and this ties a row to its movement and its paper. Tests await their steps one by one,
 * since later answers depend on what is already in the books.
 */
import { expect, onTestFinished, test } from "vitest";
import { expenseWords } from "../../renderer/forms/schema/expense-words";
import { listOf } from "../../renderer/foundation/values";
import { searchFor } from "../../renderer/kit/select/options";
import { counterpartItems } from "../../renderer/ledger/reconciliation/counterpart-lines";
import { counterpartKinds } from "../../renderer/ledger/reconciliation/counterparts";
import {
  type LastInvoices,
  lastInvoicesSql,
} from "../../renderer/ledger/reconciliation/reconciliation-sql";
import { choiceText } from "../../renderer/ledger/reconciliation/settlement-lines";
import { invoiceFor } from "../../renderer/ledger/reconciliation/unexplained";
import { managersSql } from "./proposals/facts-sql";
import type { ProposedItem } from "./proposals/items";
import type { Known } from "./proposals/known";
import { suggestionsFor } from "./proposals/testing/as-shown";
import { payableFor } from "./proposals/testing/payable";
import { piece } from "./proposals/testing/rent";
import { accountingCategories } from "./records/accounting-categories";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";

/**
 * What the bank writes, whether money comes in or leaves, the words that its owner would look for, what they
 * find, and the account that it belongs on. Before "…" the bank's text alone doesn't tell.
 */
type Movement = readonly [
  text: string,
  way: "+" | "-",
  words: string,
  category: string,
  account: string,
];

/**
 * Cells are parted by exactly " | ", so the commas between search words stay inside their cell.
 * The cast checks nothing: a row with fewer columns passes as it is, which is how the table of
 * movements with papers can do without an account.
 */
const told = (table: string): readonly Movement[] =>
  table
    .trim()
    .split("\n")
    .map((line) => line.trim().split(" | ") as unknown as Movement);

/**
 * These rows run in each of the four companies of the first test, ahead of the company's own rows,
 * so their accounts have to hold for all four forms. Direction is part of the case: interets is
 * 661 when money leaves and 768 when it comes in. One search word may lead to several categories,
 * as "saisie" does to prelevement_obligatoire, tva_paiement and amende.
 */
const ofAnyone = told(`
  FRAIS TENUE DE COMPTE | - | frais bancaires, commission | services_bancaires | 627
  AGIOS T3 | - | agios, découvert, banque | services_bancaires | 627
  COTISATION CARTE PRO | - | carte bleue, cotisation | services_bancaires | 627
  ANNULATION FRAIS IRREGULARITE | + | frais | services_bancaires | 627
  INTERETS DEBITEURS | - | intérêts | interets | 661
  INTERETS LIVRET | + | intérêts | interets | 768
  PRLV ASSURANCE AUTO | - | assurance | assurance | 616
  VIR MUTUELLE DES ARTS INDEMNISATION SINISTRE | + | sinistre, indemnité, dommage | indemnite_assurance | 758
  DEBLOCAGE PRET 0042 | + | prêt, emprunt, crédit | emprunt_versement | 164
  ECHEANCE PRET 0042 | - | prêt, emprunt, mensualité | emprunt_versement | 164
  VIR BPI AVANCE REMBOURSABLE | + | avance, bpi, prêt | avance_remboursable | 1674
  PRLV BPI AVANCE REMBOURSABLE | - | avance, bpi | avance_remboursable | 1674
  CESSION DAILLY 12 | + | dailly, effet, escompte | concours_bancaires_courants | 519
  REMB DAILLY 12 | - | dailly, effet | concours_bancaires_courants | 519
  VIR LION FACTOR | + | affacturage, factor | affacturage | 467
  PRLV LION FACTOR COMMISSION | - | commission, frais | services_bancaires | 627
  VIR VERS COMPTE A TERME | - | dépôt à terme, placement, épargne | immo_autres_creances_immobilisees | 276
  SOUSCRIPTION PARTS SOCIALES | - | parts sociales, parts, banque | immo_autres_titres | 271
  ACHAT TITRES … | - | parts, actions, titres | immo_autres_titres | 271
  VENTE TITRES … | + | titres, actions | immo_autres_titres | 271
  VENTE TITRES PLUS-VALUE … | + | titres, actions, gain | produits_cession_vmp | 767
  VIR DIVIDENDES LUMEN SUD | + | dividende | produits_participations | 761
  VIR SOUSCRIPTION CAPITAL LUMEN SUD | - | capital, filiale, parts | immo_participation | 261
  VIR SCI DES QUAIS LOYER | - | loyer | loyer | 6132
  VIR SCI DES QUAIS DEPOT DE GARANTIE | - | dépôt de garantie, caution | immo_depot_caution | 275
  VIR SCI DES QUAIS CAUTION | + | dépôt de garantie, caution | immo_depot_caution | 275
  VIR PAUL REY DEPOT GARANTIE | + | dépôt de garantie, garantie, caution, locataire | depot_garantie_recu | 165
  VIR PAUL REY REMB CAUTION | - | dépôt de garantie, garantie, caution, locataire | depot_garantie_recu | 165
  PRLV FONDS DE GARANTIE MUTUELLE … | - | garantie, fonds | immo_depot_caution | 275
  VIR REGION SUBVENTION | + | subvention, aide | subvention_exploitation | 741
  VIR ASP APPRENTI … | + | aide, prime | subvention_exploitation | 741
  VIR OPCO … | + | formation, opco | subvention_exploitation | 741
  VIR REGION TROP PERCU AIDE | - | aide, subvention, trop | subvention_exploitation | 741
  VIR REGION SUBVENTION INVESTISSEMENT | + | subvention | subvention_investissement | 131
  VERSEMENT ESPECES | + | espèces, caisse | depot_especes | 530
  RETRAIT DAB FONDS DE CAISSE | - | espèces, caisse | retrait_especes | 530
  VIR JEAN INCONNU … | + | erreur | virement_par_erreur | 467
  VIR JEAN INCONNU RETOUR … | - | erreur | virement_par_erreur | 467
  VIR JULIE MERCIER PRET | - | prêt | immo_pret | 274
  VIR JULIE MERCIER REMB PRET | + | prêt | immo_pret | 274
  VIR DOMMAGES ET INTERETS | - | dommages, indemnité, litige | charges_exceptionnelles | 678
  VIR DOMMAGES ET INTERETS MERLE | + | dommages, indemnité | produit_exceptionnel | 778
  VIR MERLE FRAIS DE RECOUVREMENT … | - | retard | charges_exceptionnelles | 678
  VIR MERLE RETARD … | + | retard, indemnité | produit_exceptionnel | 778
  VIR LEA PETIT BON CADEAU | + | bon cadeau, cadeau | bons_cadeaux | 4197
  VIR INST RECU MME PETIT CARTE CADEAU | + | carte cadeau | bons_cadeaux | 4197
  VIR GARAGE LENOIR VOITURE … | + | véhicule, vente, cession, matériel | vente_immobilisation | 757
  PRLV DGFIP TVA | - | tva | tva_paiement | 44551
  VIR DGFIP REMB CREDIT TVA | + | tva, remboursement | remboursement_tva | 44583
  PRLV DGFIP OSS TVA | - | guichet unique | tva_guichet_unique | 44578
  PRLV DGFIP CFE | - | cfe, impôt | prelevement_obligatoire | 447
  PRLV DGFIP TAXE FONCIERE | - | taxe foncière, impôt | prelevement_obligatoire | 447
  PRLV DGFIP TAXE SUR LES SALAIRES | - | taxe sur les salaires, impôt | prelevement_obligatoire | 447
  PRLV DGFIP SAISIE CFE | - | saisie | prelevement_obligatoire | 447
  PRLV DGFIP SAISIE TVA | - | saisie | tva_paiement | 44551
  PRLV DGFIP SATD … | - | saisie | amende | 6582
  PRLV MAIRIE TAXE DE SEJOUR | - | séjour | taxe_sejour | 447
  CB AMENDE.GOUV | - | amende, PV | amende | 6582
  PRLV DGFIP MAJORATION TVA | - | majoration, pénalité, retard | amende | 6582
  VIR TRESOR PUBLIC PENALITES | - | pénalités | amende | 6582
  VIR SCCV LES PINS PENALITES RETARD | - | pénalités de retard de chantier | charges_exceptionnelles | 678
  VIR SERVEURS POURBOIRES CB | - | pourboires carte reversés aux serveurs | pourboires | 467
  VIR DOUANES REMB ACCISE GAZOLE | + | remboursement taxe sur le gazole, accise | taxe_carburant_rendue | 6061
  VIR STAGIAIRE | - | gratification stagiaire | gratification_stagiaire | 6413
  VIR PARRAINAGE BANQUE | + | prime de parrainage de la banque | produit_exceptionnel | 778
  VIR PREFECTURE DPB PAC … | + | aides, subventions | subvention_exploitation | 741
  PRLV GLI ASSUR LOYERS | - | assurances | assurance | 616
  VIR M GUERIN FERMAGE … | - | fermage | loyer | 6132
`);

/**
 * Several rows carry the name of the manager that `openCompany` registers, or of the employee on
 * `payslip`, so a change of name there has to be made here too. The same category may expect two
 * accounts: urssaf is 431 for PRLV URSSAF, but 646 in the row PRLV URSSAF TI.
 */
const ofCompanies = told(`
  VIR CAPITAL SOCIAL | + | capital, apport | apport_associe | 4561
  VIR ANA CORVAISIER APPORT | + | apport, compte courant, avance | versement_cca | 455
  VIR ANA CORVAISIER | - | compte courant, associé | remboursement_cca | 455
  VIR REMB COURSES … | + | privé, perso, courses, remboursement | versement_cca | 455
  CB COURSES … | - | privé, perso, personnel, erreur | depense_personnelle_associe | 455
  PRLV DGFIP IMPOT REVENU … | - | impôt sur le revenu | depense_personnelle_associe | 455
  VIR DIVIDENDES ANA CORVAISIER | - | dividende, associé | dividendes_verses | 457
  PRLV DGFIP 2777 | - | 2777, dividende, prélèvement | dividendes_verses | 457
  PRLV DGFIP 2777 INTERETS | - | 2777, prélèvement | remboursement_cca | 455
  VIR REDUCTION DE CAPITAL | - | capital, parts | capital_rendu | 4567
  VIR BONI DE LIQUIDATION | - | liquidation, boni | capital_rendu | 4567
  VIR SARL DUBOIS IS INTEGRATION | + | intégration fiscale | avance_groupe | 451
  VIR LUMEN HOLDING AVANCE | + | groupe, avance | avance_groupe | 451
  VIR LUMEN SUD INTERETS CONVENTION DE TRESORERIE | + | intérêts | interets | 768
  VIR LUMEN SUD CONVENTION DE TRESORERIE | - | avance, société, groupe | avance_groupe | 451
  VIR JULIE MERCIER ACOMPTE SALAIRE | - | acompte, avance, salarié | avances_acomptes_personnel | 425
  VIR TRESOR SAISIE MERCIER | - | saisie | avances_acomptes_personnel | 425
  VIR JULIE MERCIER INTERESSEMENT | - | participation, intéressement | participation_salaries | 424
  PRLV URSSAF | - | urssaf, charges sociales | urssaf | 431
  PRLV AGIRC ARRCO | - | retraite | urssaf | 431
  PRLV PREVOYANCE | - | prévoyance | urssaf | 431
  VIR URSSAF REMBOURSEMENT | + | urssaf | urssaf | 431
  PRLV URSSAF TNS | - | urssaf | gerant_securite_sociale | 646
  PRLV URSSAF TI CORVAISIER … | - | urssaf | urssaf | 646
  PRLV URSSAF T4 | - | urssaf gérant | gerant_securite_sociale | 646
  PRLV CONTRAT MADELIN … | - | madelin, prévoyance | gerant_securite_sociale | 646
  PRLV DGFIP PAS DSN | - | prélèvement à la source | pas_salaries | 4421
  VIR CPAM IJ | + | arrêt maladie | indemnites_journalieres | 648
  VIR CPAM INDU IJ | - | arrêt maladie, trop perçu | indemnites_journalieres | 648
  VIR ANA CORVAISIER REMUNERATION | - | rémunération, salaire, paie | remuneration_gerant | 644
  PRLV DGFIP IS | - | impôt, IS, impôt sur les sociétés | impot_benefice | 444
  VIR DGFIP IS | + | impôt | impot_benefice | 444
  VIR MME CORVAISIER DIVIDENDES 2025 | - | dividende | dividendes_verses | 457
  VIR INST BRUNO MAZET … | + | erreur, pas à moi | virement_par_erreur | 467
  VIR BRUNO MAZET … | - | erreur, rendu | virement_par_erreur | 467
  VIR SARL MOULIN CAUTION MATERIEL | + | caution | depot_garantie_recu | 165
  VIR SARL MOULIN REMB CAUTION MATERIEL | - | caution | depot_garantie_recu | 165
  VIR LUMEN SUD DIVIDENDES | + | dividende | produits_participations | 761
  VIR LUMEN SUD AVANCE TRESORERIE … | - | avance, société soeur | avance_groupe | 451
  ACHAT BOURSE ORDRE 5512 … | - | actions, titres | immo_autres_titres | 271
  VENTE BOURSE ORDRE 6120 … | + | actions, titres | immo_autres_titres | 271
  VIR SAS LUMEN NORD LIBERATION CAPITAL | - | capital filiale, filiale | immo_participation | 261
  PRLV DGFIP 2777 INTERETS CCA | - | 2777, intérêts compte courant | remboursement_cca | 455
  VIR RACHAT PARTS M MOREL | - | rachat parts, parts | capital_rendu | 4567
  VIR LION FACTOR FINANCEMENT | + | factor, affacturage | affacturage | 467
  VIR REGION OCCITANIE REMB AIDE | - | aide, trop-perçu | subvention_exploitation | 741
  VIR TRESOR PUBLIC SAISIE MERCIER | - | saisie sur salaire, saisie | avances_acomptes_personnel | 425
  PRLV SWISSVIE MADELIN … | - | madelin | gerant_securite_sociale | 646
  PRLV DGFIP IMPOT SUR LE REVENU … | - | impôt sur le revenu | depense_personnelle_associe | 455
  VIR REGION SUBVENTION EQUIPEMENT | + | subvention | subvention_investissement | 131
  VIR OPCO EP DOSSIER 4412 … | + | opco, formation | subvention_exploitation | 741
  PRLV MAIRIE DE SETE TAXE DE SEJOUR | - | taxe de séjour | taxe_sejour | 447
  VIR LUMEN HOLDING … | + | holding, avance groupe | avance_groupe | 451
  SAISIE ADMINISTRATIVE TIERS DETENTEUR … | - | saisie, amende | amende | 6582
  VIR CARPA PRUDHOMMES MARCHAL | - | prud'hommes, indemnité | charges_exceptionnelles | 678
  VIR TRIBUNAL DOMMAGES ET INTERETS | + | dommages et intérêts | produit_exceptionnel | 778
  VIR SARL MERLE INDEMNITE RETARD … | + | indemnité retard, retard | produit_exceptionnel | 778
  VIR FOURNITURES GIRARD INDEMNITE RETARD … | - | retard, indemnité | charges_exceptionnelles | 678
  OUVERTURE COMPTE A TERME | - | compte à terme, placement | immo_autres_creances_immobilisees | 276
  PRLV SIAGI FONDS DE GARANTIE … | - | fonds de garantie, garantie | immo_depot_caution | 275
  VIR BONI DE LIQUIDATION CORVAISIER | - | liquidation | capital_rendu | 4567
  VIR JULIE MERCIER ACOMPTE … | - | acompte salaire, acompte | avances_acomptes_personnel | 425
  PRLV URSSAF LANGUEDOC | - | urssaf | urssaf | 431
  PRLV AG2R PREVOYANCE | - | prévoyance | urssaf | 431
  PRLV HARMONIE SANTE COLLECTIVE … | - | mutuelle | urssaf | 431
  PRLV DGFIP PASDSN | - | prélèvement à la source | pas_salaries | 4421
  VIR CPAM HERAULT … | + | arrêt maladie, indemnités journalières | indemnites_journalieres | 648
  PRLV CIPAV | - | retraite gérant, retraite | gerant_securite_sociale | 646
  PRLV CONGES INTEMPERIES BTP | - | congés payés, congés | urssaf | 431
  VIR ANA CORVAISIER FRAIS KM | - | kilomètres, frais kilométriques | remboursement_cca | 455
  VIR ANA CORVAISIER REMB COMPTE COURANT | - | compte courant | remboursement_cca | 455
  CB MONOPRIX COURSES … | - | courses perso, perso | depense_personnelle_associe | 455
  VIR MME CORVAISIER REMB COURSES … | + | perso, compte courant | versement_cca | 455
  VIR ANA CORVAISIER FRAIS CREATION | - | frais avancés, compte courant | remboursement_cca | 455
  VIR MICHEL MOREL ASSOCIE | + | associé, prêt associé | versement_cca | 455
  VIR DEBLOCAGE PRET 0042 | + | prêt | emprunt_versement | 164
  REMBOURSEMENT ANTICIPE PRET 0042 | - | prêt | emprunt_versement | 164
  FRAIS DE DOSSIER PRET | - | frais de dossier, frais | services_bancaires | 627
  PRLV CNP ASSURANCE EMPRUNTEUR | - | assurance | assurance | 616
  AGIOS 3EME TRIMESTRE | - | agios, découvert | services_bancaires | 627
  COTISATION CARTE BUSINESS | - | carte bancaire, carte | services_bancaires | 627
  COMMISSION TPE NOV | - | terminal, commission | services_bancaires | 627
  FRAIS REJET PRELEVEMENT | - | frais | services_bancaires | 627
  PRLV MAIF ASSURANCE PRO | - | assurance | assurance | 616
  PRLV GROUPAMA AUTO … | - | assurance | assurance | 616
  VIR GROUPAMA SINISTRE 8841 | + | sinistre, assurance | indemnite_assurance | 758
  VIR MAIF REMB COTISATION … | + | assurance | assurance | 616
  INTERETS LIVRET 2026 | + | intérêts | interets | 768
  PRLV DGFIP TVA OCT | - | tva | tva_paiement | 44551
  VIR DGFIP REMBOURSEMENT CREDIT TVA | + | tva | remboursement_tva | 44583
  PRLV DGFIP ACOMPTE TVA | - | tva | tva_paiement | 44551
  PRLV DGFIP ACOMPTE IS | - | impôt sur les sociétés | impot_benefice | 444
  PRLV DGFIP SOLDE IS | - | impôt sur les sociétés | impot_benefice | 444
  VIR DGFIP RESTITUTION IS | + | impôt | impot_benefice | 444
  PRLV DGFIP CFE 2026 | - | cfe | prelevement_obligatoire | 447
  PRLV URSSAF FORMATION PROFESSIONNELLE … | - | formation professionnelle | prelevement_obligatoire | 447
  PRLV URSSAF TAXE APPRENTISSAGE … | - | apprentissage | prelevement_obligatoire | 447
  PRLV DGFIP TAXE VEHICULES | - | taxe véhicules | prelevement_obligatoire | 447
  PRLV DGFIP CVAE | - | cvae, impôt | prelevement_obligatoire | 447
  VIR DGFIP DEGREVEMENT CFE | + | cfe, impôt | prelevement_obligatoire | 447
  VIR SCI DES QUAIS LOYER NOV | - | loyer | loyer | 6132
  VIR SCI DES QUAIS DEPOT GARANTIE | - | dépôt de garantie | immo_depot_caution | 275
  VIR SCI DES QUAIS RETOUR CAUTION | + | caution | immo_depot_caution | 275
  VIR REGION OCCITANIE SUBVENTION | + | subvention | subvention_exploitation | 741
  VIR ASP AIDE APPRENTI | + | aide apprentissage, aide | subvention_exploitation | 741
  VIR FRANCE TRAVAIL AIDE EMBAUCHE | + | aide embauche, aide | subvention_exploitation | 741
  RETRAIT DAB POUR CAISSE | - | caisse, espèces | retrait_especes | 530
`);

/**
 * The owner's own money lands on 108 here, where the table for companies has 455, 457 or 644. PRLV
 * URSSAF goes to 646 instead of 431, the tax withheld at source to 108 instead of 4421, and VIR
 * CPAM IJ to 758 instead of 648. The categories keep their names, so it is the form of the company
 * that changes the account.
 */
const ofSoleTraders = told(`
  VIR ANA CORVAISIER APPORT | + | apport | versement_cca | 108
  VIR ANA CORVAISIER | - | prélèvement, personnel | remboursement_cca | 108
  CB COURSES … | - | privé, perso | depense_personnelle_associe | 108
  PRLV DGFIP IMPOT REVENU … | - | impôt sur le revenu, impôt | depense_personnelle_associe | 108
  PRLV DGFIP PAS | - | prélèvement à la source | pas_salaries | 108
  VIR ANA CORVAISIER REMUNERATION | - | rémunération, salaire | remuneration_gerant | 108
  PRLV URSSAF | - | urssaf, cotisations | urssaf | 646
  VIR CPAM IJ | + | arrêt maladie | indemnites_journalieres | 758
  RETRAIT DAB | - | retrait, personnel | depense_personnelle_associe | 108
  VIR ANA CORVAISIER PERSO | - | perso, prélèvement | remboursement_cca | 108
  CB DECATHLON SPORT … | - | perso | depense_personnelle_associe | 108
  RETRAIT DAB SETE | - | retrait, perso | depense_personnelle_associe | 108
  PRLV CARPIMKO | - | retraite | gerant_securite_sociale | 646
  PRLV MACSF RC PRO | - | assurance | assurance | 616
  VIR SALAIRE ANA CORVAISIER | - | salaire | remuneration_gerant | 108
  VIR ANA CORVAISIER REMB ACHAT PERSO | + | perso, remboursement | versement_cca | 108
  VIR CPAM INDEMNITES JOURNALIERES | + | arrêt maladie | indemnites_journalieres | 758
`);

/**
 * Memberships go to 7561 and gifts to 7541, and neither account appears in the tables for the
 * other forms. The subsidy, insurance and cash rows expect the same accounts as in the shared
 * table, under other bank texts.
 */
const ofAssociations = told(`
  VIR MARTIN ADHESION | + | cotisation, adhésion | cotisations_adherents | 7561
  VIR LES AMIS DON | + | don | dons_recus | 7541
  VIR M ET MME TESSIER DON | + | don | dons_recus | 7541
  VIR GERARD LUCAS ADHESION | + | adhésion, cotisation | cotisations_adherents | 7561
  VIR MAIRIE SUBVENTION 2026 | + | subvention | subvention_exploitation | 741
  PRLV SMACL ASSURANCE | - | assurance | assurance | 616
  REMISE ESPECES BUVETTE | + | espèces | depot_especes | 530
`);

/** Of landlords and nurses, whose sales bear no VAT. */
const withoutVat = told(`
  VIR M DUPONT LOYER NOVEMBRE | + | loyer du locataire, loyers | revenus_immeubles | 752
  VIR CAF DU NORD APL | + | apl versée par la caf | revenus_immeubles | 752
  VIR CPAM INDU 2026-114 | - | trop perçu à rembourser à la cpam | honoraires_rendus | 706
`);

/**
 * Returns books that are still open, so the caller has to close them, also when its test fails.
 * `vat` is spread last and thereby wins over the fields of `monthlyRegime`; left out, the regime
 * keeps its VAT settings.
 */
async function openCompany(
  form: string,
  regime_imposition: string,
  vat: object = {},
): Promise<Bookkeeping> {
  const desk = await openBookkeeping();
  // The same number identifies the company and comes again in its fiscal settings through the
  // spread of `monthlyRegime`, so the two calls speak of one company.
  const { siren } = monthlyRegime;
  const identity = { siren, forme_juridique: form, dirigeant: "Ana Corvaisier" };
  await desk.books.done("init_company", identity);
  const regime = { ...monthlyRegime, regime_imposition, caisse_retraite: "SSI", ...vat };
  await desk.books.done("init_fiscal_config", regime);
  return desk;
}

/**
 * Replaces the two VAT fields of `monthlyRegime` when passed to `openCompany`. The first test
 * passes it for the table `withoutVat`; the later test on rents opens its SCI without it, because
 * one of its tenants pays VAT at 20.
 */
const franchise = { regime_tva: "FRANCHISE", assujetti_tva: false };

/** As the form of a movement knows them. */
async function categoriesOf(desk: Bookkeeping): Promise<Partial<Known>> {
  // Asks the books as they stand at the time of the call, so whatever should influence the answer
  // has to be brought in before. The managers are asked for with an empty id and the 20th of
  // March, the day that `bringMovements` gives to its movements; the two dates belong together.
  const { categories } = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
  return {
    categories: categories as Known["categories"],
    managers: await desk.books.rows(
      managersSql([{ id: "", operation_date: `${desk.year}-03-20` }]),
    ),
  };
}

/** Brings a statement with these movements, each of another amount. */
async function bringMovements(
  desk: Bookkeeping,
  movements: readonly (readonly [string, string, ...unknown[]])[],
) {
  // The amounts run from 100 upwards by index, so the third movement is 102 whatever its
  // direction. The mark " …" is cut from the text, as it is a note of the table and not something
  // the bank writes. Longer tuples are welcome: only the text and the way are read.
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: movements.map(([text, way], index) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-03-20`,
      libelle: text.replace(" …", ""),
      sens: way === "-" ? "DEBIT" : "CREDIT",
      montant: 100 + index,
    })),
  });
  // Sorting by the absolute amount gives back the order of the input, and callers rely on it to
  // pair a movement with its row by index. Debits come back negative, so a sort by the plain
  // amount would put -102 before -101 and break the pairs.
  const found = await desk.books.rows<{ id: string; label: string; amount: number }>(
    "SELECT id, label, amount FROM bank_transaction WHERE document_id = $1 ORDER BY abs(amount)",
    [statement],
  );
  // The query doesn't select the day, so it is added here; it has to stay the one written into the
  // statement above.
  return found.map((one) => ({ ...one, operation_date: `${desk.year}-03-20` }));
}

/** Tells a movement by a category, as the form does, and gives the account that took all of it. */
async function accountOf(
  desk: Bookkeeping,
  { id, amount }: { readonly id: string; readonly amount: number },
  direct_category: string,
): Promise<string> {
  // One DIRECT item takes the whole movement. Its amount is positive even for money that leaves,
  // so the sign is dropped here, and the direction is left to the movement itself.
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id: id,
    justification: "Relevé",
    items: [{ role: "DIRECT", amount_eur: Math.abs(amount), metadata: { direct_category } }],
  });
  // Leaves out 512, the bank's own side of the entry, so that what remains is the counterpart.
  // Only the first remaining line is looked at.
  const [line] = await desk.books.rows<{ account: string; amount: number }>(
    `SELECT account_code AS account, credit - debit AS amount FROM journal_entry_line
     JOIN journal_entry_header header ON header.id = header_id
     WHERE source_txn_id = $1 AND account_code <> '512'`,
    [id],
  );
  // Credit minus debit on the counterpart has the sign of the movement: for a payment of 100 the
  // counterpart is debited, 0 - 100 = -100, which equals the amount of -100. A line on the wrong
  // side, or one that took just a part, gives "" and so fails against the expected account.
  return line?.amount === amount ? line.account : "";
}

// The form and the tax go to `openCompany`, and the table is passed on as the same array, so the
// test can tell by identity which company it is dealing with. A copy of a table here would
// silently skip the special cases for `withoutVat` and `ofCompanies`.
test.each([
  ["SARL", "IS", ofCompanies],
  ["Entrepreneur individuel", "IR", ofSoleTraders],
  ["Association", "IS", ofAssociations],
  ["SCI", "IR", withoutVat],
])("the owner of a company (%s) finds what each movement was", async (form, tax, own) => {
  const desk = await openCompany(form, tax, own === withoutVat ? franchise : {});
  try {
    // The payslip comes in before `categoriesOf` asks the books, so that its employee is on record
    // when the categories and managers are read. Its employee is the one named in the rows on wage
    // advances and profit sharing.
    if (own === ofCompanies) await desk.bring("BULLETIN_PAIE", payslip(desk.year));
    const known = await categoriesOf(desk);
    // The shared rows come first, so the amounts of the company's own rows start after them.
    // Adding a shared row moves the amounts of the rows that follow it, which does no harm as long
    // as no two are equal.
    const rows = [...ofAnyone, ...own];
    // The whole statement is in the books before the first movement is told, so the movements are
    // known together while they are booked one after the other.
    const movements = await bringMovements(desk, rows);
    const came = [];
    // From direction, category and expected account to the account that the books really used. It
    // saves a reconciliation for rows that would repeat the same case.
    const booked = new Map<string, string>();
    for (const [index, movement] of movements.entries()) {
      // Movement and row share their index thanks to the order that `bringMovements` keeps. The
      // defaults satisfy the type checker; were a row missing, the empty values would make the
      // comparison at the end fail.
      const [text = "", way, words = "", category = "", account] = rows[index] ?? [];
      // Takes the lines of every suggestion, not just of the first: a category counts as offered
      // wherever it stands in the list.
      const offered = suggestionsFor(known, movement).flatMap(({ lines }) => lines);
      // The choices depend on the movement as well as on the company. Without a DIRECT kind the
      // list is empty, no word finds anything, and the row fails with an empty column of words.
      const choices =
        counterpartKinds(known, movement).find(({ value }) => value === "DIRECT")?.choices ?? [];
      // Keeps the words that lead to the expected category and drops the others, so a word that
      // finds nothing shows up as a gap in the compared row. With all words found, the join
      // further down restores the cell exactly, order included.
      const found = words.split(", ").filter((word) => {
        // The search looks at two texts of a choice: the one shown, and the extra words in
        // `found`, if it has any.
        const isFound = searchFor(word, (one: (typeof choices)[number]) => [
          choiceText(one),
          one.found ?? "",
        ]);
        // A word may find other categories as well; it is enough that the expected one is among
        // its hits. If the category isn't offered as a choice for this movement, or the search
        // gives no filter for the word, the word counts as not found.
        return choices.some((one) => one.value === category && isFound?.(one));
      });
      // The account follows from the category: what is told alike is booked once.
      const alike = `${way} ${category} ${account}`;
      // From here on `own` is the account and no longer the company's table. The expected account
      // is part of the key, so the two urssaf rows for companies, 431 and 646, are booked
      // separately and neither hides the other. `accountOf` changes the books: it reconciles the
      // movement, whereas a repeated case leaves its movement open.
      const own = booked.get(alike) ?? (await accountOf(desk, movement, category));
      booked.set(alike, own);
      // Uses the suggestions worked out before the booking, from `known` as read before the loop,
      // so reconciling earlier rows doesn't alter what is offered for later ones.
      const isOffered = offered.some(({ choice }) => choice === category);
      // Rebuilds the text so that the mark "…" is checked both ways. AGIOS T3 has no mark: if it
      // isn't offered it comes back as "AGIOS T3 …" and differs. VIR OPCO … has one: if its
      // category is offered, the mark is cut and it differs too. So a row passes only when the
      // mark tells the truth.
      came.push([
        isOffered ? text.replace(" …", "") : text.endsWith("…") ? text : `${text} …`,
        way,
        found.join(", "),
        category,
        own,
      ]);
    }
    // Comparing the whole list at the end shows all the rows that differ in one run, instead of
    // stopping at the first.
    expect(came).toEqual(rows);
  } finally {
    // Runs after a failed comparison too, so the books of one company don't stay open while the
    // next ones are tested.
    await desk.books.close();
  }
});

/** The same for what has its paper: the words are those for the category on it, "-" where nobody looks for one. */
const billed = told(`
  VIR GARAGE LENOIR CAMIONNETTE | + | vente véhicule, vente | vente_immobilisation
  VIR LEA FOURNEL COURS | + | cours | prestation_services
  PRLV BUREAU DES DOUANES | - | douane | droits_douane
  VIR MESSAGERIES BERTIN | - | transport | transport_marchandises
  PRLV LOCAM PREMIER LOYER MAJORE | - | - | location_materiel
  VIR EPICERIE GARNIER RISTOURNE | - | - | vente_marchandises
  VIR CLIENT MARTEL NUIT ET TAXE SEJOUR | + | - | prestation_services
  PRLV SANTE TRAVAIL 34 | - | médecine du travail | autres_charges_personnel
  PRLV CARTE DEJEUNER | - | titres restaurant | titres_restaurant
  PRLV SYNDIC DES HALLES | - | charges, copropriété | charges_locatives
  CB GROSSISTE DU PORT | - | marchandises, achat | achat_marchandises
  VIR SCIERIE BLANC | - | bois, matières | achat_matieres_premieres
  CB PAPETERIE ROYER | - | fournitures | petit_materiel
  PRLV LUMIERE ENERGIE | - | électricité | energie
  PRLV EAUX DU LITTORAL | - | eau | fournitures_non_stockables
  PRLV ALLO MOBILE | - | téléphone | telecom
  PRLV FIBRE OUEST | - | internet | telecom
  CB COURRIER EXPRESS | - | timbres, poste | postaux
  CB NUAGE LOGICIELS | - | logiciel | abonnement_logiciel
  VIR CABINET DUMAS | - | comptable | honoraires
  VIR MAITRE LEGRAND AVOCAT | - | avocat | honoraires
  VIR GREFFE DE SETE | - | greffe | frais_acte_contentieux
  CB ANNONCES LEGALES 34 | - | annonce légale | frais_acte_contentieux
  VIR ATELIER PICARD | - | sous-traitant | sous_traitance
  PRLV LOCATION SERVICES | - | location matériel | location_materiel
  PRLV AUTO LEASE LLD | - | location voiture, leasing | credit_bail_vehicule
  CB GARAGE LENOIR | - | réparation voiture, réparation | entretien_reparation
  PRLV NET ET PROPRE | - | ménage, nettoyage | entretien_reparation
  VIR AGENCE AFFICHE | - | publicité | publicite
  CB PUB EN LIGNE | - | publicité | publicite
  VIR ECOLE DU SOIR | - | formation | formation
  CB LIBRAIRIE MARTEL | - | livres | documentation
  CB TRAINS DU SUD | - | train | deplacements
  CB PEAGE AUTOROUTE | - | péage | deplacements
  CB STATION DU PORT | - | essence | carburant_vehicule
  CB HOTEL DU LAC | - | hôtel | hebergement
  CB RESTAURANT LE MOLE | - | restaurant | receptions
  CB BRASSERIE DU QUAI | - | repas, resto | restaurant_affaires
  VIR INTERIM PLUS | - | intérim | personnel_interimaire
  PRLV CHAMBRE DES METIERS | - | cotisation | cotisation_pro
  PRLV INFOGERANCE OUEST | - | informatique | services_informatiques
  VIR LICENCES ET BREVETS | - | licence, brevet | redevances
  VIR ME LEROY NOTAIRE | - | achat licence iv, licence de taxi, licence | immo_licence
  VIR CONFRERE PAGES | - | rétrocession | retrocession
  VIR EMBALLAGES CARTON PLUS | - | cartons, emballage | achat_autres_approvisionnements
  CB ORDI CENTRE | - | ordinateur | immo_materiel_informatique
  VIR MEUBLES BERGER | - | meubles, bureau | immo_bureau
  VIR CONCESSION DU LITTORAL | - | voiture | immo_corporelle_vehicule
  VIR NOTAIRE FONDS DE COMMERCE | - | fonds de commerce | immo_fonds_commerce
  VIR RESTOS SOLIDAIRES DON | - | don | dons
  CB FLEURISTE CADEAUX CLIENTS | - | cadeau | publicite
  VIR CLUB RUGBY SPONSORING | - | sponsoring | publicite
  VIR PLOMBERIE ROUX TRAVAUX | - | travaux | entretien_reparation
  VIR HOTEL BELLEVUE RISTOURNE | - | ristourne, remise | ristourne_marchandises
  VIR PLATEFORME AZUR | + | ventes | vente_services_annexes
  VIR MAIRIE DE SETE | + | - | prestation_services
  VIR RESIDENCE DU PARC | + | - | travaux
  VIR EDITIONS MARIN | + | droits, redevances | redevances
  VIR APPORTEUR GESTION COMMISSIONS | + | - | vente_services_annexes
  VIR CONFRERE GIRAUD PARTAGE HONORAIRES | + | honoraires | prestation_services
  VIR FOURNITURES GIRARD AVOIR | + | - | achat_marchandises
  VIR CHARPENTES DU MIDI ACOMPTE | - | acompte | acompte_fournisseur
  VIR HOTEL BELLEVUE ACOMPTE 30 | + | - | prestation_services
  VIR CABINET KINE OLIVIER | + | honoraires | prestation_services
  VIR FABIEN COSTE LOYER | + | loyer | revenus_immeubles
  PRLV SYNDIC BELLEVUE | - | charges, syndic | charges_locatives
  CB SUPERMARCHE BUVETTE | - | courses | achat_marchandises
  CB HOSTING WORLD 120 USD | - | hébergement site, site internet | abonnement_logiciel
`);

// Needs no books: the papers are made in memory, and no direct categories are passed in, so the
// suggestions have nothing but papers to choose from.
test("a movement finds its paper among all others, and its owner's words the category on it", () => {
  // Every row becomes an open paper of its own amount, 100 plus the index. The party is the text
  // without its first word, so "CB HOTEL DU LAC" gives "HOTEL DU LAC"; the sign is 1 for money
  // that comes in and -1 for money that leaves.
  const pieces = billed.map(([text, way], index) =>
    piece(text, {
      party: text.replace(/^\w+ /, ""),
      open: 100 + index,
      sign: way === "+" ? 1 : -1,
    }),
  );
  const came = pieces.map(({ id, open, sign }, index) => {
    const [, way, words = "", category = ""] = billed[index] ?? [];
    // The movement is built from the paper it has to find: the same label as its id, and its open
    // amount with its sign, so an outgoing paper of 108 becomes a movement of -108.
    const movement = { id, label: id, amount: sign * open, operation_date: "2026-03-20" };
    // All the papers are on offer for each movement, so name, amount and sign have to single out
    // the right one. Only the first suggestion counts.
    const [first] = suggestionsFor({ pieces }, movement);
    // The label of the category is one of the two texts searched below; the other is its entry in
    // `expenseWords`, which may be missing and then counts as empty.
    const label = accountingCategories[category as keyof typeof accountingCategories];
    // "-" passes without a search, so that the cell comes back unchanged. Any other word is tried
    // against the texts of this one category, not against a list of choices, which is why the
    // function given to `searchFor` ignores its argument.
    const found = words
      .split(", ")
      .filter(
        (word) =>
          word === "-" || searchFor(word, () => [label, expenseWords[category] ?? ""])?.(word),
      );
    // The first cell is the choice on the first line, and it has to be the text of the row itself.
    // A suggestion in any state other than "sure" gives false, and none at all gives undefined;
    // neither can equal a text.
    return [first?.state === "sure" && first.lines[0]?.choice, way, found.join(", "), category];
  });
  expect(came).toEqual(billed);
});

/** Who is paid, or pays, as the bank writes it; what the paper is about; its own account, and that of its debt. */
type Paid = readonly [
  text: string,
  way: "+" | "-",
  category: string,
  account: string,
  debt: string,
];

/**
 * The test derives the kind of paper from the last column and the direction: 411 stands for a sale
 * and 401 for a purchase. Money that flows against the usual direction makes it a credit note, as
 * with VIR HOTEL BELLEVUE RISTOURNE, a customer's paper that is paid out.
 */
const withPapers: readonly Paid[] = [
  ["CB GROSSISTE DU PORT", "-", "achat_marchandises", "607", "401"],
  ["VIR SCIERIE BLANC", "-", "achat_matieres_premieres", "601", "401"],
  ["CB PAPETERIE ROYER", "-", "petit_materiel", "6063", "401"],
  ["PRLV LUMIERE ENERGIE", "-", "energie", "6061", "401"],
  ["PRLV ALLO MOBILE", "-", "telecom", "626", "401"],
  ["CB COURRIER EXPRESS", "-", "postaux", "626", "401"],
  ["CB NUAGE LOGICIELS", "-", "abonnement_logiciel", "651", "401"],
  ["VIR CABINET DUMAS", "-", "honoraires", "6226", "401"],
  ["VIR GREFFE DE SETE", "-", "frais_acte_contentieux", "6227", "401"],
  ["VIR ATELIER PICARD", "-", "sous_traitance", "611", "401"],
  ["PRLV LOCATION SERVICES", "-", "location_materiel", "6135", "401"],
  ["PRLV SYNDIC DES HALLES", "-", "charges_locatives", "614", "401"],
  ["CB GARAGE LENOIR", "-", "entretien_reparation", "615", "401"],
  ["VIR AGENCE AFFICHE", "-", "publicite", "623", "401"],
  ["VIR ECOLE DU SOIR", "-", "formation", "6185", "401"],
  ["CB LIBRAIRIE MARTEL", "-", "documentation", "6181", "401"],
  ["CB TRAINS DU SUD", "-", "deplacements", "6251", "401"],
  ["CB HOTEL DU LAC", "-", "hebergement", "6256", "401"],
  ["VIR INTERIM PLUS", "-", "personnel_interimaire", "621", "401"],
  ["PRLV CHAMBRE DES METIERS", "-", "cotisation_pro", "6281", "401"],
  ["PRLV INFOGERANCE OUEST", "-", "services_informatiques", "6156", "401"],
  ["VIR REVENDEUR LACROIX", "-", "marchandise_revente", "607", "401"],
  ["CB DROGUERIE PASTEUR", "-", "fournitures_non_stockables", "6061", "401"],
  ["VIR LICENCES ET BREVETS", "-", "redevances", "651", "401"],
  ["VIR CONFRERE PAGES", "-", "retrocession", "6226", "401"],
  ["VIR EMBALLAGES CARTON PLUS", "-", "achat_autres_approvisionnements", "602", "401"],
  ["VIR MESSAGERIES BERTIN", "-", "transport_marchandises", "624", "401"],
  ["PRLV BUREAU DES DOUANES", "-", "droits_douane", "6087", "401"],
  ["PRLV LOCAM PREMIER LOYER MAJORE", "-", "location_materiel", "6135", "401"],
  ["REMB CB MADAME ARNAUD", "-", "vente_marchandises", "707", "411"],
  ["VIR HOTEL BELLEVUE RISTOURNE", "-", "ristourne_marchandises", "7097", "411"],
  ["VIR FOURNITURES GIRARD AVOIR", "+", "achat_marchandises", "607", "401"],
  ["VIR MAIRIE DE SETE", "+", "prestation_services", "706", "411"],
  ["VIR EPICERIE GARNIER", "+", "vente_marchandises", "707", "411"],
  ["VIR RESIDENCE DU PARC", "+", "travaux", "704", "411"],
  ["VIR BUREAU ETUDES NORD", "+", "etudes_prestations", "705", "411"],
  ["VIR PLATEFORME AZUR", "+", "vente_services_annexes", "708", "411"],
  ["VIR LOCATAIRE FABRE", "+", "revenus_immeubles", "752", "411"],
  ["VIR EDITIONS MARIN", "+", "redevances", "751", "411"],
  ["VIR MAGASIN LEROUX", "+", "vente_produits_finis", "701", "411"],
];

/** Takes what the form of a movement offers first, and tells where its debt stood. */
async function payByPaper(
  desk: Bookkeeping,
  movement: Awaited<ReturnType<typeof bringMovements>>[number],
  known: Partial<Known>,
) {
  // The papers are fetched anew for each movement, so those paid by earlier movements are read in
  // their present state.
  const pieces = await payableFor(desk.books, movement);
  // The papers compete with whatever else `known` brings, such as the direct categories. The
  // company's own name goes along because it stands on every paper of the test as sender or
  // receiver.
  const offered = suggestionsFor({ ...known, pieces, company: "Atelier Lumen" }, movement);
  // Turns the lines of the first suggestion into the items that the action expects, looking up
  // their papers in `pieces`. Without a suggestion the list is empty and no document is returned.
  const items = counterpartItems(offered[0]?.lines ?? [], pieces);
  const params = { txn_id: movement.id, justification: "Relevé", items };
  await desk.done("reconciliation_action", "CREATE_GROUP", params);
  // The pattern drops the bank, 512, and the accounts on which the entries of this file carry VAT,
  // because a payment can move VAT as well. What is left is the account on which the debt stood.
  // It matches by prefix, so sub-accounts of these are dropped too.
  const [paid] = await desk.books.rows<{ debt: string }>(
    `SELECT account_code AS debt FROM journal_entry_line
     JOIN journal_entry_header header ON header.id = header_id
     WHERE source_txn_id = $1 AND account_code !~ '^(512|4458|44571|44566)'`,
    [movement.id],
  );
  return { document_id: items[0]?.document_id, debt: paid?.debt };
}

// All papers are brought before the statement, so each movement meets the full choice of them. The
// amounts on both sides come from the same index of `withPapers`, so the two loops have to go
// through the same list in the same order.
test("what has its paper is paid by it, by name and amount", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    const us = { nom: "Atelier Lumen" };
    for (const [index, [text, way, accounting_category, , debt]] of withPapers.entries()) {
      const ttc = 100 + index;
      // The net amount for a rate of 20, rounded to the cent: 100 / 1.2 gives 83.33, and 102 / 1.2
      // gives 85.
      const montant_ht = Number((ttc / 1.2).toFixed(2));
      // The paper bears the name without the first word of the bank's text, so "CB LIBRAIRIE
      // MARTEL" is billed by "LIBRAIRIE MARTEL".
      const party = { nom: text.replace(/^\w+ /, "") };
      const isSale = debt === "411";
      // True when the money runs against the kind of paper. A sale paid out (411 and "-") and a
      // purchase paid in (401 and "+") are credit notes; a purchase paid out gives false === true,
      // so it is an ordinary invoice.
      const isCredit = isSale === (way === "-");
      // The nature is put together from the two flags, for example AVOIR_FOURNISSEUR for a
      // supplier's credit note. We are the sender on sales and the receiver on purchases, so the
      // other party's name always stands on the opposite side.
      await desk.bring(`${isCredit ? "AVOIR" : "FACTURE"}_${isSale ? "CLIENT" : "FOURNISSEUR"}`, {
        numero_facture: text.replaceAll(" ", "-"),
        date_facture: `${desk.year}-03-12`,
        accounting_category,
        repair_details: { vehicle_type: "vu" },
        montants: { ttc, has_taxes: true, detail_ht: [{ montant_ht, taux_tva: "20.00" }] },
        ...(isSale ? { sender: us, receiver: party } : { sender: party, receiver: us }),
      });
    }
    const movements = await bringMovements(desk, withPapers);
    const categories = await categoriesOf(desk);
    const came = [];
    for (const movement of movements) {
      const { document_id, debt } = await payByPaper(desk, movement, categories);
      // Reads the entry of the paper itself, not that of its payment. Leaving out the accounts
      // that begin with 4 removes the debt and the VAT and keeps the line of cost or income.
      const [paid] = await desk.books.rows<{ category: string; account: string }>(
        `SELECT metadata->>'accounting_category' AS category, account_code AS account
         FROM document JOIN journal_entry_header header ON source_doc_id = document.id
         JOIN journal_entry_line ON header_id = header.id
         WHERE document.id = $1 AND account_code !~ '^4'`,
        [document_id],
      );
      // The direction is read back from the sign of the booked movement rather than copied from
      // the table, so that column is checked as well.
      const way = movement.amount < 0 ? "-" : "+";
      came.push([movement.label, way, paid?.category, paid?.account, debt]);
    }
    expect(came).toEqual(withPapers);
  } finally {
    await desk.books.close();
  }
});

// Goes through the steps of billing a payment: ask for the last invoices, let `invoiceFor` propose
// a number and lines, and create the invoice from that. The movement isn't in the books here; its
// amount, label and day are enough for the proposal.
test("payments are billed in any order, each in the month in which its VAT is due", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    const { year } = desk;
    const bill = async (day: string) => {
      const movement = {
        amount: 99.99,
        label: "VIR LEA FOURNEL",
        operation_date: `${year}-${day}`,
      };
      // The id is empty because there is no bank transaction behind this payment. The query sees
      // the invoices created by the earlier calls of `bill`, and the proposed number depends on
      // them.
      const [last] = await desk.books.rows<LastInvoices>(
        lastInvoicesSql({ id: "", day: movement.operation_date, amount: movement.amount }),
      );
      if (!last) throw new Error("No answer");
      const proposed = invoiceFor(movement, 20, last);
      // The order of the fields matters: whatever `invoiceFor` proposes overrides the buyer and
      // category above it, and the lines are then replaced by the same lines with a description
      // added.
      const { invoice_number, id } = await desk.done("invoice_action", "CREATE", {
        buyer_name: "Léa Fournel",
        accounting_category: "vente_marchandises",
        ...proposed,
        lines: listOf<object>(proposed.lines).map((line) => ({ ...line, description: "Lampe" })),
      });
      // The month is taken from the journal entry and not from the invoice, since it is the
      // booking that decides in which month the VAT counts.
      const [booked] = await desk.books.rows<{ month: string }>(
        "SELECT to_char(entry_date, 'MM') AS month FROM journal_entry_header WHERE source_doc_id = $1",
        [id],
      );
      const [entry] = await desk.entriesOf(String(id));
      return [invoice_number, booked?.month, entry?.lines.join(", ")];
    };
    const came = [];
    // One at a time and in this order: a bill proposed before the previous one was created would
    // not see it and could take the same number.
    for (const day of ["03-12", "03-10", "02-20", "02-12", "03-14"]) came.push(await bill(day));
    // 99.99 / 1.2 is 83.325, rounded to 83.33. A VAT of 20 % on that would round to 16.67 and
    // bring the total to 100.00, one cent too much; 16.66 keeps it at the 99.99 that was paid. In
    // these texts debits are positive and credits negative, the reverse of the `credit - debit` in
    // the SQL of this file.
    const lines = "707 -83.33, 44571 -16.66, 411 99.99";
    // The tenth of March comes after the twelfth and simply takes the next number. The first
    // payment of February opens a series of its own, FA02, which starts again at 0001, and the
    // last payment of March goes on in the first series with 0003.
    expect(came).toEqual([
      [`FA-${year}-0001`, "03", lines],
      [`FA-${year}-0002`, "03", lines],
      [`FA02-${year}-0001`, "02", lines],
      [`FA02-${year}-0002`, "02", lines],
      [`FA-${year}-0003`, "03", lines],
    ]);
  } finally {
    await desk.books.close();
  }
});

test("a tenant's rent is billed at the rate of his last one, whatever its amount", async () => {
  const desk = await openCompany("SCI", "IR");
  try {
    // Brings a statement with a single credit and returns its id along with the rate that the
    // books now suggest for it. The rate is asked for at once, so it reflects only the invoices
    // that were created before this call.
    const receive = async (month: string, label: string, montant: number) => {
      const date_operation = `${desk.year}-${month}-05`;
      const document_id = await desk.bring("RELEVE_BANCAIRE", {
        iban: "FR7630006000011234567890189",
        operations: [
          { type: "MOUVEMENT", date_operation, libelle: label, sens: "CREDIT", montant },
        ],
      });
      // Both defaults together turn a missing row into an empty id instead of an error while
      // destructuring.
      const [{ id = "" } = {}] = await desk.books.rows<{ id: string }>(
        "SELECT id FROM bank_transaction WHERE document_id = $1",
        [document_id],
      );
      const movement = { id, amount: montant, day: date_operation };
      return {
        id,
        rate: (await desk.books.rows<LastInvoices>(lastInvoicesSql(movement)))[0]?.rent_rate,
      };
    };
    // Bills a rent and settles it with a movement that has already arrived. Both invoices of the
    // test bear the same date, the 5th of November, whichever month the money came in.
    const bill = async (
      buyer_name: string,
      unit_price: number,
      vat_rate: number,
      txn_id: string,
    ) => {
      const { id: doc_id } = await desk.done("invoice_action", "CREATE", {
        buyer_name,
        issue_date: `${desk.year}-11-05`,
        accounting_category: "revenus_immeubles",
        lines: [{ description: "Loyer", unit_price, vat_rate }],
      });
      // The payment covers the price with its VAT: 425 at 20 % makes 510, and 1020 at 0 % stays
      // 1020. These are the amounts received, so each invoice is paid in full.
      const lignes = [{ type: "TXN", txn_id, amount: unit_price * (1 + vat_rate / 100) }];
      await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    };
    // The name of the month is added to these texts at every call, so the text of a tenant is
    // never the same twice and a comparison of whole labels would not recognise him.
    const [shop, flat] = ["VIR ATELIER MEUNIER LOYER", "VIR MME ROSA LOYER"];
    // The inner `receive` is awaited before `bill` starts, so the movement exists when the invoice
    // is tied to it. Its rate isn't looked at, because no rent has been billed yet.
    await bill("Atelier Meunier", 425, 20, (await receive("10", `${shop} OCT`, 510)).id);
    await bill("Mme Rosa", 1020, 0, (await receive("11", `${flat} NOV`, 1020)).id);
    // Her rent of the same amount says nothing of his.
    expect((await receive("12", `${shop} DEC`, 1020)).rate).toBe(20);
    // The mirror case: she pays 510, the amount of his October rent, and still gets her own rate
    // of 0. The payment is also dated before her invoice of November, so her rate is found from an
    // invoice with a later date.
    expect((await receive("09", `${flat} SEPT`, 510)).rate).toBe(0);
  } finally {
    await desk.books.close();
  }
});

// The order is the point of the test: invoice, loss, payment, and only then the reversal of the
// loss. The payment is thus reconciled while the invoice has nothing left to pay.
test("money for an invoice that was given up finds it, and counts once the loss is taken back", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    const invoice = await desk.bring("FACTURE_CLIENT", {
      numero_facture: "V-1",
      date_facture: `${desk.year}-02-02`,
      accounting_category: "vente_marchandises",
      montants: { ttc: 480, has_taxes: true, detail_ht: [{ montant_ht: 400, taux_tva: "20.00" }] },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Garage Petit" },
    });
    await desk.approve(invoice);
    // Clears the invoice in full: 400 net on 654 and 80 of VAT against 480 on 411. The
    // `document_id` on the line of 411 ties it to the invoice; without it the customer's account
    // would balance, but nothing would say which invoice was settled.
    const { id: loss } = await desk.done("od_manual_action", "CREATE", {
      type_od: "autre",
      date_piece: `${desk.year}-02-27`,
      libelle: "Créance perdue",
      justification: "Liquidation du client",
      lignes: [
        { compte: "654", debit: 400 },
        { compte: "44571", debit: 80 },
        { compte: "411", credit: 480, document_id: invoice },
      ],
    });
    await desk.approve(String(loss));
    // A single movement has index 0, so 100 comes in, far less than the 480 of the invoice. The
    // customer's name within the text has to lead to the paper, as the amount can't.
    const [movement] = await bringMovements(desk, [["VIR MANDATAIRE GARAGE PETIT", "+"]]);
    if (!movement) throw new Error("No movement");
    const pieces = await payableFor(desk.books, movement);
    const [offered] = suggestionsFor({ pieces }, movement);
    // The invoice has to be offered although it is settled, and its description has to say that an
    // entry settled it.
    expect(offered?.description).toContain("Soldée par une écriture");
    const items = counterpartItems(offered?.lines ?? [], pieces);
    const params = { txn_id: movement.id, justification: "Relevé", items };
    // Has to come before the reversal: afterwards the invoice would be open again, and the test
    // would be about an ordinary payment.
    await desk.done("reconciliation_action", "CREATE_GROUP", params);
    await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
      document_id: loss,
      date_piece: `${desk.year}-03-20`,
    });
    // Sums up invoice, loss, payment and reversal as credit minus debit, so debits are negative.
    // 654 takes 400 and gives it back, and the HAVING clause drops it because it ends at zero.
    const balances = await desk.books.rows<{ account: string; amount: number }>(
      `SELECT account_code AS account, sum(credit - debit)::float8 AS amount FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id WHERE decision <> 'REJECTED'
       GROUP BY 1 HAVING sum(credit - debit) <> 0 ORDER BY 1`,
    );
    // On 411: -480 for the invoice, +480 for the loss, -480 for its reversal and +100 for the
    // payment leave -380, still owed by the customer. The VAT goes 80, 0 and back to 80, so it is
    // due again, and the sale of 400 was never touched.
    expect(balances.map(({ account, amount }) => [account, amount])).toEqual([
      ["411", -380],
      ["44571", 80],
      ["512", -100],
      ["707", 400],
    ]);
  } finally {
    await desk.books.close();
  }
});

test("what a customer pays of tourist tax and deposits on jars is no turnover", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    const night = { description: "Une nuit", unit_price: 100, vat_rate: 10 };
    const tax = {
      description: "Taxe de séjour",
      unit_price: 4.4,
      vat_rate: 0,
      accounting_category: "taxe_sejour",
    };
    // The night has no category of its own and takes that of the invoice, while the other two
    // lines bring theirs. The third line keeps the description of the tax on purpose of nothing
    // but its category, so the account can't come from the wording.
    await desk.done("invoice_action", "CREATE", {
      buyer_name: "Léa Petit",
      issue_date: `${desk.year}-03-12`,
      accounting_category: "prestation_services",
      lines: [night, tax, { ...tax, unit_price: 2, accounting_category: "consignes" }],
    });
    // No filter is needed: the books are new and this invoice is the only thing in them.
    const booked = await desk.books.rows<{ account: string; amount: number }>(
      `SELECT account_code AS account, (credit - debit)::float8 AS amount
       FROM journal_entry_line ORDER BY account_code`,
    );
    // The customer owes 110 for the night with its VAT, 4.40 of tax and 2 of deposit: 116.40. Only
    // the 100 reaches 706. The VAT of 10 stands on 4458, as nothing has been paid yet.
    expect(booked.map(({ account, amount }) => [account, amount])).toEqual([
      ["411", -116.4],
      ["4196", 2],
      ["4458", 10],
      ["447", 4.4],
      ["706", 100],
    ]);
  } finally {
    await desk.books.close();
  }
});

test("a taxi's licence keeps its value, and isn't a cost of the year", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    const bill = await desk.bring("FACTURE_FOURNISSEUR", {
      numero_facture: "L-1",
      date_facture: `${desk.year}-03-12`,
      accounting_category: "immo_licence",
      montants: { ttc: 95_000, has_taxes: false },
      sender: { nom: "Karim Kadri" },
      receiver: { nom: "Atelier Lumen" },
    });
    // The purchase is an asset on 207, and its debt stands on 404, not on 401 like the purchases
    // of the table above. Matching against a list of one also fails if the paper makes a second
    // entry. Without VAT the whole 95000 is the value.
    expect(await desk.entriesOf(bill)).toMatchObject([{ lines: ["207 95000", "404 -95000"] }]);
  } finally {
    await desk.books.close();
  }
});

test("VAT that a carrier paid on goods from abroad is deducted, and his fee is a charge", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    // The 200 is itself a VAT amount and not the base of one, so its line has a rate of 0 and a
    // category of its own. The fee of 37.50 bears 20 %, which is the `tva` of 7.50, and 200 +
    // 37.50 + 7.50 makes the total of 245.
    await desk.bring("FACTURE_FOURNISSEUR", {
      numero_facture: "T-1",
      date_facture: `${desk.year}-03-12`,
      accounting_category: "transport_marchandises",
      montants: { ttc: 245, has_taxes: true, tva: 7.5 },
      lignes_economiques: [
        { montant_ht: 200, taux_tva: "0.00", accounting_category: "tva_importation" },
        { montant_ht: 37.5, taux_tva: "20.00", accounting_category: "transport_marchandises" },
      ],
      sender: { nom: "Transitaire Normand" },
      receiver: { nom: "Atelier Lumen" },
    });
    const booked = await desk.books.rows<{ account: string; amount: number }>(
      `SELECT account_code AS account, (credit - debit)::float8 AS amount
       FROM journal_entry_line ORDER BY account_code`,
    );
    // The two VAT amounts part ways: the 200 is on 44566 at once, while the 7.50 on the carrier's
    // own fee waits on 4458. The cost on 624 is just the 37.50.
    expect(booked.map(({ account, amount }) => [account, amount])).toEqual([
      ["401", 245],
      ["44566", -200],
      ["4458", -7.5],
      ["624", -37.5],
    ]);
  } finally {
    await desk.books.close();
  }
});

/**
 * 140 less 40 leaves a net pay of 100, with nothing withheld for tax. That is the amount of the
 * first movement, so this payslip has to stay in the first row of `owed`.
 */
const pay = {
  employe: "Julie Mercier",
  salaire_brut: 140,
  cotisations_salariales: 40,
  cotisations_patronales: 50,
  prelevement_source: 0,
};

/** What the bank writes, the paper behind it, and where that one waits for its payment. */
const owed: readonly (readonly [text: string, nature: string, data: object, debt: string])[] = [
  ["VIR JULIE MERCIER", "BULLETIN_PAIE", pay, "421"],
  ["PRLV DGFIP", "AVIS_FISCAL", { type_impot: "CFE" }, "447"],
  ["PRLV DGFIP", "AVIS_FISCAL", { type_impot: "Taxe foncière" }, "447"],
  ["PRLV DGFIP", "AVIS_FISCAL", { type_impot: "Taxe sur les véhicules" }, "447"],
  ["PRLV URSSAF", "AVIS_FISCAL", { type_impot: "Formation professionnelle" }, "447"],
  ["PRLV URSSAF", "AVIS_FISCAL", { type_impot: "Taxe d’apprentissage" }, "447"],
];

test("wages and taxes are paid by their own papers", async () => {
  const desk = await openCompany("SARL", "IS");
  try {
    // Here too the index gives the amount. The notices from one payer differ in their bank
    // movement by nothing else: the text PRLV DGFIP comes three times, for 101, 102 and 103.
    for (const [index, [text, nature, data]] of owed.entries()) {
      const amount = 100 + index;
      // Adds the payer, the day and the amount under the field names of each nature; inside this
      // loop the name hides the function that reads the tables. `slice(5)` takes "PRLV " off the
      // text and so holds only for rows that begin with it, as those of the tax notices do.
      const told =
        nature === "AVIS_FISCAL"
          ? {
              organisme_emetteur: text.slice(5),
              date_emission: `${desk.year}-03-10`,
              montant_a_payer: amount,
            }
          : { periode: `${desk.year}-02-28`, net_a_payer: amount };
      await desk.bring(nature, { ...data, ...told });
    }
    // Builds the pairs that `bringMovements` expects; all of these are payments, so the direction
    // is fixed.
    const movements = await bringMovements(
      desk,
      owed.map(([text]) => [text, "-"]),
    );
    const categories = await categoriesOf(desk);
    const came = [];
    for (const movement of movements) {
      came.push([movement.label, (await payByPaper(desk, movement, categories)).debt]);
    }
    expect(came).toEqual(owed.map(([text, , , debt]) => [text, debt]));
  } finally {
    await desk.books.close();
  }
});

/** What has no bank movement: the words for it, and the accounts that its kind of entry proposes. */
test.each([
  ["SARL", "IS", "455"],
  ["Entrepreneur individuel", "IR", "108"],
])("what happens in the till of a company (%s) has its kind of entry", async (form, tax, owner) => {
  const desk = await openCompany(form, tax);
  try {
    // The kinds of entry come from the reference table in the books, so a changed label there can
    // make a search below miss or hit two kinds.
    const kinds = await desk.books.rows<{ code: string; label: string }>(
      "SELECT code, label FROM ref_fiscal_category WHERE category_type = 'type_od'",
    );
    // Finds the kind of entry by its label, asks for its proposed accounts and gives them as
    // "debit / credit". The words have to single out exactly one kind: with two or more hits the
    // result is false, which no expected text equals, so an ambiguous search fails the test.
    const proposed = async (words: string) => {
      const isFound = searchFor(words, ({ label }: (typeof kinds)[number]) => [label]);
      const [only, ...others] = kinds.filter((kind) => isFound?.(kind));
      const params = { type_od: only?.code };
      const { defaults } = await desk.done("od_manual_action", "SUGGEST", params);
      const { compte_debit, compte_credit } = defaults as Record<string, string>;
      return others.length === 0 && `${compte_debit} / ${compte_credit}`;
    };
    // Only the first two depend on the form of the company: money taken out is "455 / 530" in a
    // company and "108 / 530" for a sole trader, and money brought in is the reverse. The other
    // ten have to be alike in both.
    expect({
      taken: await proposed("caisse prélèvement"),
      broughtIn: await proposed("caisse apport"),
      missing: await proposed("écart de caisse manque"),
      tooMuch: await proposed("caisse excédent"),
      wageAdvance: await proposed("caisse avance salaire"),
      debtLost: await proposed("impayé client"),
      discountGiven: await proposed("escompte client"),
      discountGot: await proposed("escompte fournisseur"),
      voucherUsed: await proposed("bon cadeau"),
      jarSold: await proposed("consigne reçue"),
      jarReturned: await proposed("consignes rendues"),
      profitShared: await proposed("participation"),
    }).toEqual({
      taken: `${owner} / 530`,
      broughtIn: `530 / ${owner}`,
      missing: "658 / 530",
      tooMuch: "530 / 758",
      wageAdvance: "425 / 530",
      debtLost: "654 / 411",
      discountGiven: "665 / 411",
      discountGot: "401 / 765",
      voucherUsed: "4197 / 411",
      jarSold: "530 / 4196",
      jarReturned: "4196 / 530",
      profitShared: "691 / 424",
    });
  } finally {
    await desk.books.close();
  }
});

/**
 * 2000 gross less 440 of contributions and 60 of tax gives the net pay of 1500, and a change to
 * one of these has to keep the sum. The first test uses it above its declaration, which works
 * because test bodies run after the whole module has loaded.
 */
const payslip = (year: string) => ({
  periode: `${year}-01-31`,
  employe: "Julie Mercier",
  salaire_brut: 2000,
  cotisations_salariales: 440,
  cotisations_patronales: 800,
  prelevement_source: 60,
  net_a_payer: 1500,
});

test("one fund takes what is due for staff and for the manager, each its own sum", async () => {
  const desk = await openCompany("SARL", "IS");
  // Registered right after opening, so the books are closed however the test ends, without a `try`
  // around it.
  onTestFinished(() => desk.books.close());
  await desk.bring("BULLETIN_PAIE", payslip(desk.year));
  // The four debits have the same text, so amount, day and what was booked before are all there is
  // to tell them apart. The 420 comes twice, and the second time the books already know it as the
  // manager's; 886 and 905 are both for staff though they differ.
  const debits = [
    ["03-16", 886, "urssaf"],
    ["03-20", 420, "gerant_securite_sociale"],
    // The last one was for the manager, and its day is his.
    ["05-05", 905, "urssaf"],
    ["05-15", 420, "gerant_securite_sociale"],
  ] as const;
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: debits.map(([day, montant]) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-${day}`,
      libelle: "PRLV URSSAF LANGUEDOC ROUSSIL",
      sens: "DEBIT",
      montant,
    })),
  });
  const came = [];
  // Runs once per debit and takes the first open movement each time. It depends on the group made
  // at the end of the round: this takes the movement off the open list and gives the next round
  // its history. The results are compared in the order of `debits`, so the list has to start with
  // the oldest.
  for (const _ of debits) {
    const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    const [next] = movements as readonly {
      readonly txn_id: string;
      readonly likely: readonly { readonly items: readonly ProposedItem[] }[];
    }[];
    // Accepts the likeliest proposal as it stands, so a wrong guess is booked too and can mislead
    // the following rounds. When a row fails, the first wrong one is the one to look at.
    const items = next?.likely[0]?.items ?? [];
    came.push(items[0]?.metadata?.direct_category);
    const group = { txn_id: next?.txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
  // Just the categories are compared, in order of date; undefined in the list means that a
  // movement had no proposal, or one without a direct category.
  expect(came).toEqual(debits.map(([, , category]) => category));
});
