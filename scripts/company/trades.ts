/*
 * Lists whom the company deals with and on what terms, as plain data. The story goes through the
 * monthly trades in order and draws from the occasional ones to fill a month; for both it picks an
 * amount and a payment day within the given bounds. The machines, the garage repair and the lunch
 * stand in neither list: special pieces use them with fixed sums. Shared beginnings of sales,
 * purchases and receipts are spread first, so an entry can add to them or override them.
 */
import type { Nature } from "../../platform/accounting/records/labels";

/** Somebody the company buys from or sells to, and what comes of it each time. */
export interface Trade {
  /**
   * Papers print it in full. The bank label cuts it at 60 characters and a supplier's file name at
   * 40, which two long names among the occasional trades put to use.
   */
  readonly party: string;
  /**
   * Becomes the description on the paper, and for the machines also the label of the asset.
   */
  readonly what: string;
  /**
   * Steers the whole deal: FRAIS makes a receipt, other values an invoice, and only FACTURE_CLIENT
   * brings money in.
   */
  readonly nature: Nature;
  /**
   * Goes into the data of the piece, but is not printed on invoices or receipts.
   */
  readonly category: string;
  /** Euros without tax; in the party's own currency. */
  readonly from: number;
  /**
   * Equal bounds fix the amount: the rent of 1150 is 1380 with tax, the same as the period amount
   * of the lease in special-pieces.ts. Change them together.
   */
  readonly to: number;
  /** Percent; absent where no French VAT is charged. */
  readonly vat?: "20.00" | "10.00" | "5.50";
  /**
   * FR is assumed when it is absent. Only invoices use it.
   */
  readonly country?: string;
  /**
   * The rate is euros for one unit: 60 USD at 0.91 are 54.60 EUR. The bank's amount then strays
   * from this by up to 0.8 %, while the invoice keeps the plain rate.
   */
  readonly currency?: { readonly code: string; readonly rate: number };
  /** Days until it is paid. */
  readonly paidAfter: readonly [least: number, most: number];
  /** In so many of a hundred cases nothing ever comes. */
  readonly unpaid?: number;
  /** How the bank names the payment. */
  readonly by: "PRLV" | "CB" | "VIR";
  /**
   * Spread last into the data of the piece, so a key that is already there would be replaced.
   * Invoices and receipts don't print these extras.
   */
  readonly details?: Readonly<Record<string, unknown>>;
  /** A photo of a till receipt. */
  readonly photo?: true;
  /** The invoice bears the manager's name. */
  readonly toManager?: true;
}

/**
 * The const assertion keeps the literal types; as plain strings, nature and by would not fit
 * Trade.
 */
const sale = { nature: "FACTURE_CLIENT", by: "VIR" } as const;
/**
 * Has no by, since suppliers are paid in different ways; the compiler asks each entry for its own.
 */
const purchase = { nature: "FACTURE_FOURNISSEUR" } as const;
/**
 * The invoice in beginnings states its sums itself, so the bounds, payment days and bank code here
 * have no effect on it. A new price has to be changed there too, in the asset as well.
 */
export const machines: Trade = {
  ...purchase,
  party: "Bureautique du Centre",
  what: "Poste de travail et traceur",
  category: "immo_materiel_informatique",
  from: 2890,
  to: 2890,
  vat: "20.00",
  paidAfter: [10, 10],
  by: "VIR",
};

/**
 * Its two bounds are the net amounts that special-pieces.ts writes out, 75 and 190; changing them
 * here does not change those invoices.
 */
export const repair: Trade = {
  ...purchase,
  party: "Garage du Pont Neuf",
  what: "Révision de la camionnette",
  category: "entretien_reparation",
  from: 75,
  to: 190,
  vat: "20.00",
  paidAfter: [5, 20],
  by: "CB",
};

/**
 * With photo set, the paper is a picture of a narrow page instead of a PDF. Payment follows within
 * two days, so a receipt from the end of a month may be paid in the next.
 */
const receipt = { nature: "FRAIS", by: "CB", paidAfter: [0, 2], photo: true } as const;

/**
 * Unlike the monthly café, it has no meal_details, so the data of its receipt don't tell the
 * occasion of the meal.
 */
export const lunch: Trade = {
  ...receipt,
  party: "Crêperie Ty Breizh",
  what: "Déjeuner",
  category: "restaurant_affaires",
  from: 15,
  to: 40,
  vat: "10.00",
};

/** What comes every month, the most telling first: a quiet month has only the first ones. */
export const monthly: readonly Trade[] = [
  {
    ...sale,
    party: "Hôtel Bellevue",
    what: "Éclairage des chambres, étude et pose",
    category: "prestation_services",
    from: 5400,
    to: 9400,
    vat: "20.00",
    paidAfter: [12, 35],
  },
  {
    ...purchase,
    party: "SCI des Quais",
    what: "Loyer de l’atelier",
    category: "loyer",
    from: 1150,
    to: 1150,
    vat: "20.00",
    paidAfter: [4, 4],
    by: "PRLV",
    details: { rent_details: { local_type: "commercial" } },
  },
  {
    ...purchase,
    party: "Nimbus Software Inc.",
    what: "Studio plan, 1 seat",
    category: "abonnement_logiciel",
    from: 49,
    to: 89,
    country: "US",
    currency: { code: "USD", rate: 0.91 },
    paidAfter: [0, 2],
    by: "CB",
    details: { reverse_charge: true },
  },
  {
    ...sale,
    party: "Mairie de Saint-Aubin-du-Cormier",
    what: "Entretien de l’éclairage de la salle des fêtes",
    category: "prestation_services",
    from: 900,
    to: 2600,
    vat: "20.00",
    paidAfter: [55, 100],
    unpaid: 20,
  },
  {
    ...receipt,
    party: "Café des Arts",
    what: "Déjeuner, deux couverts",
    category: "restaurant_affaires",
    from: 28,
    to: 95,
    vat: "10.00",
    details: { meal_details: { meal_context: "client" } },
  },
  {
    ...purchase,
    party: "Télécom de l’Ouest",
    what: "Téléphone et internet",
    category: "telecom",
    from: 39,
    to: 52,
    vat: "20.00",
    paidAfter: [8, 8],
    by: "PRLV",
  },
];

/**
 * Used twice: beginnings writes one invoice with an answer about mixed use, and the occasional
 * list may bring more without one. Because of toManager the receiver is the manager's name alone,
 * without the company's registration number.
 */
export const mobile: Trade = {
  ...purchase,
  party: "Mobile du Littoral",
  what: "Forfait mobile",
  category: "telecom",
  from: 25,
  to: 45,
  vat: "20.00",
  paidAfter: [6, 6],
  by: "PRLV",
  toManager: true,
};

/** What comes now and then. */
export const occasional: readonly [Trade, ...Trade[]] = [
  mobile,
  {
    ...sale,
    party: "Boutique Clarté",
    what: "Lampes à poser",
    category: "vente_marchandises",
    from: 180,
    to: 1900,
    vat: "20.00",
    paidAfter: [5, 45],
    unpaid: 15,
  },
  {
    ...sale,
    party:
      "Association intercommunale pour la sauvegarde, la restauration et la mise en lumière des moulins à vent du pays de Retz",
    what: "Mise en lumière d’un moulin",
    category: "prestation_services",
    from: 600,
    to: 3200,
    vat: "20.00",
    paidAfter: [30, 70],
  },
  {
    ...sale,
    party: "Librairie Mots Passants",
    what: "Liseuses de comptoir",
    category: "vente_marchandises",
    from: 90,
    to: 700,
    vat: "20.00",
    paidAfter: [10, 60],
    unpaid: 35,
  },
  {
    ...purchase,
    party: "Verrerie du Nord",
    what: "Globes et abat-jour",
    category: "achat_marchandises",
    from: 240,
    to: 2100,
    vat: "20.00",
    paidAfter: [15, 30],
    by: "VIR",
  },
  {
    ...purchase,
    party: "Papeterie Lambert",
    what: "Fournitures de bureau",
    category: "fournitures_consommables",
    from: 18,
    to: 160,
    vat: "20.00",
    paidAfter: [0, 10],
    by: "CB",
  },
  {
    ...purchase,
    party: "Pixelwerk GmbH",
    what: "Schriftlizenz, ein Monat",
    category: "abonnement_logiciel",
    from: 60,
    to: 140,
    country: "DE",
    paidAfter: [1, 5],
    by: "CB",
    details: { intra_eu: true, reverse_charge: true },
  },
  {
    ...purchase,
    party: "Thames Colour Lab Ltd",
    what: "Catalogue printing",
    category: "publicite",
    from: 80,
    to: 420,
    country: "GB",
    currency: { code: "GBP", rate: 1.16 },
    paidAfter: [3, 12],
    by: "CB",
    details: { reverse_charge: true },
  },
  {
    ...purchase,
    party: "Assurances de l’Estuaire",
    what: "Multirisque professionnelle",
    category: "assurance",
    from: 85,
    to: 240,
    paidAfter: [5, 5],
    by: "PRLV",
  },
  {
    ...purchase,
    party:
      "Coopérative artisanale des souffleurs de verre, fondeurs, ciseleurs et doreurs sur métaux du val de Sarthe et du Loir",
    what: "Soufflage et dorure, petite série",
    category: "sous_traitance",
    from: 300,
    to: 1400,
    vat: "20.00",
    paidAfter: [20, 40],
    by: "VIR",
  },
  {
    ...receipt,
    party: "Gare de Nantes",
    what: "Nantes – Paris, aller et retour",
    category: "deplacements",
    from: 24,
    to: 130,
    vat: "10.00",
    details: { transport_details: { transport_type: "train" } },
  },
  {
    ...receipt,
    party: "Station du Port",
    what: "Gazole",
    category: "carburant_vehicule",
    from: 35,
    to: 90,
    vat: "20.00",
    details: {
      fuel_details: { fuel_type: "gazole", vehicle_type: "vu", is_company_vehicle: true },
    },
  },
  {
    ...receipt,
    party: "Quincaillerie Morel",
    what: "Visserie et outillage",
    category: "petit_materiel",
    from: 9,
    to: 75,
    vat: "20.00",
  },
];
