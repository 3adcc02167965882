/*
 * Gives ready-made papers whose defaults describe one purchase and one sale on the same day, each
 * turned into a Telling by `paper`. The builders spread `more` over the defaults last, so a test
 * names only what differs. That spread is shallow: a nested value such as `montants` or `receiver`
 * is replaced whole.
 */
import type { Data } from "../pieces/facts";
import { taxed } from "./monthly-papers";
import { paper } from "./tellings";

// Papers of a small shop in March: each test changes what it is about.

const us = { nom: "Atelier Lumen", registration_number: "123456789" };
export const shop = "Quincaillerie Merle";
/**
 * Purchases and sales share this number unless a test gives another.
 */
const ofMarch = { date_facture: "03-12", numero_facture: "2025-118", montants: taxed(500) };
const bought = {
  ...ofMarch,
  accounting_category: "achat_marchandises",
  sender: { nom: shop },
  receiver: us,
};
const sold = {
  ...ofMarch,
  accounting_category: "vente_marchandises",
  sender: us,
  receiver: { nom: "Librairie du Port" },
};

export const bill = (more: Data = {}) => paper("FACTURE_FOURNISSEUR", { ...bought, ...more });
export const credit = (more: Data = {}) => paper("AVOIR_FOURNISSEUR", { ...bought, ...more });
export const sale = (more: Data = {}) => paper("FACTURE_CLIENT", { ...sold, ...more });
export const soldBack = (more: Data = {}) => paper("AVOIR_CLIENT", { ...sold, ...more });
export const deposit = (more: Data = {}) => paper("ACOMPTE_CLIENT", { ...sold, ...more });
export const paidAhead = (more: Data = {}) => paper("ACOMPTE_FOURNISSEUR", { ...bought, ...more });
/**
 * Has no invoice number and names the shop as plain text, yet shares day, shop and amount with
 * `bill`, so both can tell of one purchase.
 */
export const receipt = (more: Data = {}) =>
  paper("FRAIS", {
    date_frais: "03-12",
    emetteur: shop,
    accounting_category: "achat_marchandises",
    settlement_channel: "bank",
    montants: taxed(500),
    ...more,
  });
export const notice = (type_impot: string, montant_a_payer: number, more: Data = {}) =>
  paper("AVIS_FISCAL", { type_impot, date_emission: "03-10", montant_a_payer, ...more });
/**
 * The defaults add up: 2000 - 440 - 60 = 1500. Nothing is recomputed when a test changes one of
 * them.
 */
export const payslip = (periode: string, employe = "Léo Roux", more: Data = {}) =>
  paper("BULLETIN_PAIE", {
    periode,
    employe,
    salaire_brut: 2000,
    cotisations_salariales: 440,
    cotisations_patronales: 800,
    prelevement_source: 60,
    net_a_payer: 1500,
    ...more,
  });

/** What a till, a card reader or a platform counts. */
export const takings = (numero_facture: string, day: string, net: number, more: Data = {}) =>
  sale({
    numero_facture,
    date_facture: day,
    montants: taxed(net),
    receiver: { nom: "Clients de passage" },
    ...more,
  });
