/*
 * Runs typical bank texts through `categoriesTold` and expects exactly one category or none. The
 * labels play two parts: they are the categories on offer, and their keys type the expected
 * results, so a misspelt category doesn't compile.
 */
import { expect, test } from "vitest";
import { categoriesTold } from "./category-words";

const labels = {
  amende: "Amende",
  apport_associe: "Apport d'associé",
  assurance: "Assurance",
  depot_especes: "Dépôt d'espèces",
  emprunt_versement: "Versement d'emprunt",
  immo_depot_caution: "Dépôt et caution",
  pas_salaries: "PAS salariés",
  prelevement_obligatoire: "Prélèvement obligatoire",
  remboursement_cca: "Remboursement CCA",
  remuneration_gerant: "Rémunération du gérant",
  salaires_net: "Salaires nets",
  services_bancaires: "Services bancaires",
  tva_guichet_unique: "TVA d’autres pays (guichet unique)",
  tva_paiement: "Paiement de TVA",
  urssaf: "URSSAF",
  versement_cca: "Versement CCA",
} as const;

// A row without an amount is money that leaves, at -120; a row without a category must find
// nothing. Many rows are counterparts of each other: "REMB FRAIS" means the current account beside
// the manager's name, but nothing beside another person's, and no bank fee either, since a whole
// word stands before "FRAIS".
test.each<[text: string, category?: keyof typeof labels, amount?: number]>([
  ["FRAIS TENUE DE COMPTE", "services_bancaires"],
  ["05/10 COTISATION CARTE PRO", "services_bancaires"],
  ["F COTIS EUROCOMPTE PRO", "services_bancaires"],
  ["FACT SGT2610 DONT TVA 0,58EUR", "services_bancaires"],
  ["VIR LEO ROUX REMB FRAIS"],
  ["Léo Roux · note de frais"],
  ["PRLV MUTUELLE COTISATION T4"],
  ["VIR ANA CORVAISIER REMB FRAIS", "remboursement_cca"],
  ["VIR CORVAISIER ANA APPORT", "versement_cca", 120],
  ["VIR A CORVAISIER", "versement_cca", 120],
  ["VIR C MOREL APPORT", "versement_cca", 120],
  ["VIR C MOREL APPORT CAPITAL", "apport_associe", 120],
  ["PRLV URSSAF 11/26", "urssaf"],
  ["PRLV AGIRC ARRCO", "urssaf"],
  ["VIR URSSAF REMBOURSEMENT", "urssaf", 120],
  ["VIR SALAIRE LEA FOURNEL NOVEMBRE", "salaires_net"],
  ["VIR LAMPES CORVAISIER"],
  ["PRLV ASSURANCE AUTO", "assurance"],
  ["PRLV MUTUELLE DES ARTS RC PRO", "assurance"],
  ["VIR ASSURANCE MALADIE IJ", undefined, 120],
  ["PRLV DGFIP TVA", "tva_paiement"],
  ["PRLV DGFIP MAJORATION TVA", "amende"],
  ["CB AMENDE.GOUV", "amende"],
  ["CB INPI GUICHET UNIQUE"],
  ["PRLV DGFIP PAS 0526", "pas_salaries"],
  ["PRLV DGFIP CFE 2026", "prelevement_obligatoire"],
  ["IMPOT TAXE FONCIERE", "prelevement_obligatoire"],
  ["VIR CAPITAL SOCIAL", "apport_associe", 8000],
  ["VERSEMENT ESPECES", "depot_especes", 350],
  ["RETRAIT DAB NANTES", "depot_especes"],
  ["VIR ANA CORVAISIER REMUNERATION", "remuneration_gerant"],
  ["DEBLOCAGE PRET 0042", "emprunt_versement", 24_000],
  ["ECHEANCE PRET 0042", "emprunt_versement"],
  ["CB PRET A MANGER"],
  ["VIR SCI DES QUAIS DEPOT DE GARANTIE", "immo_depot_caution"],
  ["VIR SCI DES QUAIS RESTITUTION CAUTION", "immo_depot_caution", 1300],
])("what a bank writes means its category, or none: %s", (label, category, amount = -120) => {
  // The manager's name tells both current account categories alike, so their sides are what leaves
  // one of them. The inner `category` and `label` hide those of the row.
  const categories = Object.entries(labels).map(([category, label]) => ({
    ...{ category, label },
    ...(category === "versement_cca" && { side: "IN" as const }),
    ...(category === "remboursement_cca" && { side: "OUT" as const }),
  }));
  // "VIR A CORVAISIER" fits this name by initial and last name; "VIR LAMPES CORVAISIER" lacks the
  // initial.
  const managers = [{ name: "Ana Corvaisier" }];
  const found = categoriesTold({ categories, managers }, { amount, label });
  // Compares the whole list, so a second category fails the test as much as a missing one.
  expect(found.map((one) => one.category)).toEqual(category ? [category] : []);
});
