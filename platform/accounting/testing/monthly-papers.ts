/*
 * Provides sample papers as plain data, and turns them into the data of a given year and month.
 * `papers` is built mostly from small helpers that end in `invoice`, which decides who sends and
 * who receives. Days and invoice numbers stay unfinished in there until `printed` fills them in,
 * so one paper can come again a month later as another one. Around its data a paper may carry the
 * answers to its questions and the papers that come before and after it.
 */
import type { Data } from "../pieces/facts";
import type { Nature } from "../records/labels";

/** Answers by the question's code: a choice, or all fields of the answer. */
export type Told = Readonly<Record<string, string | object>>;

/** Days of this year are written "03-12": the same paper comes again a month later. */
export interface MonthlyPaper {
  readonly nature: Nature;
  readonly data: Data;
  /** What its owner answers, once it is read right. */
  readonly told?: Told;
  /**
   * Comes into the books first; `begin` in the detours then answers its questions from the `told`
   * of the paper that names it, not from its own.
   */
  readonly before?: MonthlyPaper;
  /** Where it isn't the same again. */
  readonly next?: MonthlyPaper;
}

/** The amounts of a paper: a total of 120 is `taxed(120 / 1.2)`. */
export const taxed = (net: number, rate = 20) => ({
  ttc: Math.round(net * (100 + rate)) / 100,
  has_taxes: true,
  detail_ht: [{ montant_ht: Math.round(net * 100) / 100, taux_tva: rate.toFixed(2) }],
});
export const untaxed = (ttc: number) => ({ ttc, has_taxes: false, detail_ht: [] });

/**
 * The same number as the default `siren` of `openTestBooks`, so these papers name the test company
 * as one of their parties.
 */
const us = { nom: "Atelier Lumen", registration_number: "123456789" };

/**
 * `more` is spread last and so replaces the defaults, which is how `earlier` sets its own number
 * and date.
 */
function invoice(
  nature: Nature,
  party: string | object,
  accounting_category: string,
  montants: object,
  more: Data = {},
): Data {
  const other = typeof party === "string" ? { nom: party } : party;
  // Goes by the ending, so FACTURE_CLIENT, ACOMPTE_CLIENT and AVOIR_CLIENT all have the company as
  // sender; with any other nature it receives.
  const isSale = nature.endsWith("CLIENT");
  return {
    numero_facture: "F",
    date_facture: "03-12",
    accounting_category,
    montants,
    sender: isSale ? us : other,
    receiver: isSale ? other : us,
    ...more,
  };
}

type Invoice = readonly [party: string | object, category: string, amounts: object, more?: Data];
const paper = (nature: Nature, invoiced: Invoice) => ({
  nature,
  data: invoice(nature, ...invoiced),
});
const bill = (...invoiced: Invoice) => paper("FACTURE_FOURNISSEUR", invoiced);
const sale = (...invoiced: Invoice) => paper("FACTURE_CLIENT", invoiced);

/**
 * Keyed by the question's code, as `Told` asks. When a share is put right, `putRight` drops `memo`
 * and passes on the rest.
 */
const rate = (rule_key: string, percent: number) => ({
  qualification_pending: { rule_key, rate: percent, memo: true },
});
const iban = "FR7630006000011234567890189";

/**
 * Only the number "F" is rewritten by `printed`, so "A" stays as it is and can't coincide with the
 * invoice that follows on 03-12.
 */
const earlier = { numero_facture: "A", date_facture: "03-01" };
/**
 * Shares party and category with `invoiced`, and each serves the other in `papers`: the deposit
 * has the invoice as `next`, the final invoice has the deposit as `before`. The amounts are 120
 * and 3600 with tax.
 */
const deposit = paper("ACOMPTE_CLIENT", ["Mairie", "prestation_services", taxed(100), earlier]);
const invoiced = sale("Mairie", "prestation_services", taxed(3000));
const wholesaler = { nom: "Halles du Sud", registration_number: "732829320" };
/**
 * Stands as a paper of its own and also as what follows the rent in "rent before the first goods".
 */
const goods = bill(wholesaler, "achat_marchandises", taxed(80));

/**
 * `satisfies` checks each entry against `MonthlyPaper` but keeps the literal keys, from which
 * `PaperName` is derived; a type annotation would widen them to string. Code that wants the
 * optional fields therefore assigns an entry to `MonthlyPaper` first.
 */
export const papers = {
  rent: bill("SCI des Quais", "loyer", taxed(500), { rent_details: { local_type: "commercial" } }),
  "home office": {
    ...bill("Mme Roux", "loyer", untaxed(500), { rent_details: { local_type: "domicile" } }),
    told: rate("bureau_domicile", 10),
  },
  "car lease": {
    ...bill("Auto Bail", "credit_bail_vehicule", taxed(400)),
    told: rate("credit_bail_utilitaire", 100),
  },
  goods,
  "rent before the first goods": {
    ...bill("SCI des Quais", "loyer", taxed(500), { rent_details: { local_type: "commercial" } }),
    next: goods,
  },
  "one of several bills": {
    ...bill(wholesaler, "achat_marchandises", taxed(150)),
    before: bill(wholesaler, "achat_marchandises", taxed(100), earlier),
    next: bill(wholesaler, "achat_marchandises", taxed(300)),
  },
  advice: bill("Cabinet Sarda", "honoraires", taxed(6000)),
  computer: bill("Micro Port", "immo_materiel_informatique", taxed(6000), { description: "PC" }),
  works: bill("Maçon Leroy", "sous_traitance", untaxed(400)),
  "goods from Germany": {
    ...bill({ nom: "Druckhaus", country_code: "DE" }, "achat_marchandises", untaxed(900)),
    told: { tva_treatment_undetermined: "usual" },
  },
  hosting: {
    ...bill({ nom: "Pixel Cloud", country_code: "US" }, "abonnement_logiciel", untaxed(120), {
      devise: "USD",
      booking_rate: 0.92,
    }),
    told: { tva_treatment_undetermined: "usual" },
  },
  sale: sale(
    { nom: "Mairie", registration_number: "210000009" },
    "vente_marchandises",
    taxed(2000),
  ),
  "sale to Switzerland": {
    ...sale({ nom: "Atelier Jura", country_code: "CH" }, "vente_marchandises", untaxed(700)),
    told: { tva_treatment_undetermined: "usual" },
  },
  "sale to Belgium": {
    ...sale({ nom: "Boekhandel", country_code: "BE" }, "vente_marchandises", untaxed(700)),
    told: { tva_treatment_undetermined: "usual" },
  },
  "credit note": paper("AVOIR_CLIENT", ["Librairie", "vente_marchandises", taxed(50)]),
  deposit: { ...deposit, told: { advance_to_deduct: "deduct" }, next: invoiced },
  "final invoice": { ...invoiced, told: { advance_to_deduct: "deducted" }, before: deposit },
  "deposit to a supplier": {
    ...paper("ACOMPTE_FOURNISSEUR", ["Menuisier", "sous_traitance", taxed(100)]),
    told: { advance_to_deduct: "deduct" },
    next: bill("Menuisier", "sous_traitance", taxed(3000)),
  },
  ticket: {
    nature: "FRAIS",
    data: {
      date_frais: "03-14",
      emetteur: "Le Cabanon",
      accounting_category: "restaurant_affaires",
      meal_details: { meal_context: "client" },
      settlement_channel: "manager_personal_455",
      montants: taxed(77, 10),
    },
  },
  payslip: {
    nature: "BULLETIN_PAIE",
    data: {
      periode: "03-28",
      employe: "Léo Roux",
      salaire_brut: 2000,
      cotisations_salariales: 440,
      cotisations_patronales: 800,
      prelevement_source: 60,
      net_a_payer: 1500,
    },
  },
  "tax notice": {
    nature: "AVIS_FISCAL",
    data: { type_impot: "CFE", date_emission: "03-10", montant_a_payer: 315 },
  },
  loan: {
    nature: "ENGAGEMENT",
    data: {
      type_engagement: "emprunt",
      organisme: "Banque du Port",
      objet: "Prêt",
      date_debut: "03-10",
      montant_initial: 3000,
      echeances: ["06-10", "07-10", "08-10"].map((date_echeance) => ({
        date_echeance,
        montant_total: 1000,
      })),
    },
  },
  lease: {
    nature: "ENGAGEMENT",
    data: {
      type_engagement: "bail",
      organisme: "SCI du Port",
      objet: "Local",
      date_debut: "03-01",
      date_fin: "11-30",
      frequence: "mensuelle",
      montant_periode: 800,
    },
  },
  statement: {
    nature: "RELEVE_BANCAIRE",
    data: {
      iban,
      operations: [
        { type: "MOUVEMENT", date_operation: "03-20", libelle: "CB", sens: "DEBIT", montant: 40 },
        { type: "MOUVEMENT", date_operation: "03-25", libelle: "VIR", sens: "CREDIT", montant: 90 },
      ],
    },
  },
} as const satisfies Readonly<Record<string, MonthlyPaper>>;

export type PaperName = keyof typeof papers;

/** The data as printed so many months later. */
export function printed(data: Data, year: string, later = 0): Data {
  // The round trip through JSON reaches nested values, such as the due dates of a loan, and gives
  // a fresh copy, so the shared papers stay unchanged.
  return JSON.parse(JSON.stringify(data), (key, value) => {
    // "F" becomes "F-0" and a month later "F-1", so the second invoice doesn't repeat the number
    // of the first.
    if (key === "numero_facture") return value === "F" ? `F-${later}` : value;
    // Numbers, objects and other text don't match the pattern; the empty list then leaves `month`
    // undefined and the value passes through.
    const [, month, day] = /^(\d\d)-(\d\d)$/.exec(value) ?? [];
    // With year "2025" and `later` 1, "03-12" becomes "2025-04-12". The month isn't carried into
    // the next year, so it must stay within 12: the lease, which ends on 11-30, allows for one
    // month at most.
    return month ? `${year}-${String(Number(month) + later).padStart(2, "0")}-${day}` : value;
  });
}
