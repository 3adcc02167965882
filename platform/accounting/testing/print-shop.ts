/*
 * Keeps one year of a small print shop as plain tables and turns them into papers as somebody
 * would read them. The tables hold days without a year, and each builder puts the year in front. A
 * trade's key links the pieces: it names the paper in what papersOf returns, is its invoice
 * number, and stands in the reason of the movements that settle it. The amounts in trades,
 * movements and loan instalments are written by hand to agree; no code here compares them, so a
 * change to one needs a change to the others.
 */
import type { Nature } from "../records/labels";

/**
 * The day is month and day only, as "01-15". What stands in the last place is laid over the
 * paper's data, except country_code, which goes to the other party.
 */
type Trade = readonly [
  nature: Nature,
  day: string,
  other: string,
  category: string,
  montants: object,
  more?: object,
];

/**
 * The total isn't worked out from the details, so both must be kept in step. For the paper: 360.18
 * at 20 %, 127.02 at 5.5 % and 88.11 at 10 % make 575.31.
 */
const taxed = (ttc: number, ...detail: readonly (readonly [ht: number, rate: string])[]) => ({
  ttc,
  has_taxes: true,
  detail_ht: detail.map(([montant_ht, taux_tva]) => ({ montant_ht, taux_tva })),
});
const untaxed = (ttc: number) => ({ ttc, has_taxes: false });

/**
 * Not sorted by day: the computer of 02-01 comes after the fine of 09-20, and papersOf keeps this
 * order. Calendars, advice and the meal have no movement that names them.
 */
const trades = {
  press: [
    "FACTURE_FOURNISSEUR",
    "01-15",
    "Presses Rhodaniennes",
    "immo_corporelle_materiel",
    taxed(5760, [4800, "20.00"]),
  ],
  paper: [
    "FACTURE_FOURNISSEUR",
    "01-20",
    "Papeteries du Midi",
    "achat_marchandises",
    taxed(575.31, [300.15, "20.00"], [120.4, "5.50"], [80.1, "10.00"]),
  ],
  prints: [
    "FACTURE_CLIENT",
    "02-05",
    "Librairie Ancre",
    "vente_marchandises",
    taxed(4111, [3250, "20.00"], [200, "5.50"]),
  ],
  returned: [
    "AVOIR_CLIENT",
    "02-18",
    "Librairie Ancre",
    "vente_marchandises",
    taxed(300, [250, "20.00"]),
  ],
  torn: [
    "AVOIR_FOURNISSEUR",
    "02-28",
    "Papeteries du Midi",
    "achat_marchandises",
    taxed(60.06, [50.05, "20.00"]),
  ],
  software: [
    "FACTURE_FOURNISSEUR",
    "03-05",
    "Nuvola Software",
    "abonnement_logiciel",
    untaxed(300.1),
    { country_code: "IE", intra_eu: true, reverse_charge: true },
  ],
  hosting: [
    "FACTURE_FOURNISSEUR",
    "03-12",
    "Pixel Cloud",
    "abonnement_logiciel",
    untaxed(120),
    { country_code: "US", reverse_charge: true, devise: "USD", booking_rate: 0.92 },
  ],
  poster: [
    "FACTURE_CLIENT",
    "03-20",
    "Ville de Cassis",
    "prestation_services",
    taxed(2400, [2000, "20.00"]),
  ],
  rent: [
    "FACTURE_FOURNISSEUR",
    "04-15",
    "SCI du Vallon",
    "loyer",
    taxed(1800, [1500, "20.00"]),
    { rent_details: { local_type: "commercial" } },
  ],
  ink: [
    "FACTURE_FOURNISSEUR",
    "05-12",
    "Druckhaus Köln",
    "achat_marchandises",
    untaxed(1500.4),
    { country_code: "DE", intra_eu: true },
  ],
  export: [
    "FACTURE_CLIENT",
    "05-20",
    "Boekhandel Gent",
    "vente_marchandises",
    untaxed(2500),
    { country_code: "BE", intra_eu: true },
  ],
  meal: [
    "FRAIS",
    "06-10",
    "Le Cabanon",
    "restaurant_affaires",
    taxed(84.7, [77, "10.00"]),
    { settlement_channel: "manager_personal_455", meal_details: { meal_context: "client" } },
  ],
  signs: [
    "FACTURE_CLIENT",
    "06-25",
    "Port de Plaisance",
    "prestation_services",
    taxed(14_400, [12_000, "20.00"]),
  ],
  phone: ["FACTURE_FOURNISSEUR", "06-28", "Télécom Sud", "telecom", taxed(59.99, [49.99, "20.00"])],
  catalogue: [
    "FACTURE_CLIENT",
    "07-05",
    "Musée du Large",
    "prestation_services",
    taxed(10_800, [9000, "20.00"]),
  ],
  works: [
    "FACTURE_FOURNISSEUR",
    "08-20",
    "Maçonnerie Leroy",
    "sous_traitance",
    untaxed(800),
    { reverse_charge: true },
  ],
  insurance: ["FACTURE_FOURNISSEUR", "09-15", "Assurances du Large", "assurance", untaxed(420)],
  fine: ["FACTURE_FOURNISSEUR", "09-20", "Trésor public", "amende", untaxed(90)],
  computer: [
    "FACTURE_FOURNISSEUR",
    "02-01",
    "Micro Vieux-Port",
    "immo_materiel_informatique",
    taxed(1440, [1200, "20.00"]),
  ],
  resold: [
    "FACTURE_CLIENT",
    "11-30",
    "Atelier Voisin",
    "vente_immobilisation",
    taxed(1080, [900, "20.00"]),
  ],
  calendars: [
    "FACTURE_CLIENT",
    "12-10",
    "Librairie Ancre",
    "vente_marchandises",
    taxed(9600, [8000, "20.00"]),
  ],
  advice: [
    "FACTURE_FOURNISSEUR",
    "12-20",
    "Cabinet Sarda",
    "honoraires",
    taxed(1440, [1200, "20.00"]),
  ],
} satisfies Record<string, Trade>;

/**
 * The amount has a sign, below zero when money leaves the account; the parts in the reason have
 * none. So 3811 from the bookshop is prints 4111 less returned 300, and the poster's 2400 comes in
 * two movements of 1000 and 1400. A part can differ from the piece's own total: hosting is 120
 * USD, 110.40 at its booking rate, but 111.02 was paid.
 */
export type Movement = readonly [
  day: string,
  label: string,
  amount: number,
  reason: Readonly<Record<string, number>>,
];

/** What the bank tells, and what it was for: pieces or categories with their part. */
export const movements: readonly Movement[] = [
  ["01-06", "VIR CAPITAL", 10_000, { apport_associe: 10_000 }],
  ["01-10", "DEBLOCAGE PRET", 20_000, { emprunt_versement: 20_000 }],
  ["01-30", "VIR PRESSES", -5760, { press: 5760 }],
  ["02-03", "PRLV PAPETERIES", -575.31, { paper: 575.31 }],
  ["02-10", "CB MICRO VIEUX-PORT", -1440, { computer: 1440 }],
  ["02-25", "VIR LIBRAIRIE ANCRE", 3811, { prints: 4111, returned: 300 }],
  ["03-06", "CB NUVOLA", -300.1, { software: 300.1 }],
  ["03-10", "VIR PAPETERIES AVOIR", 60.06, { torn: 60.06 }],
  ["03-14", "CB PIXEL CLOUD", -111.02, { hosting: 111.02 }],
  ["03-28", "VIR VILLE DE CASSIS 1", 1000, { poster: 1000 }],
  ["03-31", "FRAIS DE TENUE DE COMPTE", -18.9, { services_bancaires: 18.9 }],
  ["04-10", "ECHEANCE PRET 1", -2712.5, { emprunt_versement: 2712.5 }],
  ["04-16", "PRLV SCI DU VALLON", -1800, { rent: 1800 }],
  ["04-22", "VIR VILLE DE CASSIS 2", 1400, { poster: 1400 }],
  ["06-02", "VIR DRUCKHAUS", -1500.4, { ink: 1500.4 }],
  ["06-05", "VIR BOEKHANDEL", 2500, { export: 2500 }],
  ["06-30", "VIR PORT DE PLAISANCE", 14_400, { signs: 14_400 }],
  ["06-30", "PRLV TELECOM SUD", -59.99, { phone: 59.99 }],
  ["07-10", "ECHEANCE PRET 2", -2687.5, { emprunt_versement: 2687.5 }],
  ["08-29", "VIR MACONNERIE LEROY", -800, { works: 800 }],
  ["09-15", "PRLV ASSURANCES DU LARGE", -420, { insurance: 420 }],
  ["09-25", "CB AMENDE", -90, { fine: 90 }],
  ["10-05", "VIR MUSEE DU LARGE", 10_800, { catalogue: 10_800 }],
  ["10-10", "ECHEANCE PRET 3", -2662.5, { emprunt_versement: 2662.5 }],
  ["12-05", "VIR ATELIER VOISIN", 1080, { resold: 1080 }],
];

export interface Paper {
  readonly nature: Nature;
  /**
   * The full date with its year, unlike the day of a trade or a movement.
   */
  readonly day: string;
  readonly data: Readonly<Record<string, unknown>>;
}

export const printShop = { name: "Atelier Lumen", iban: "FR7630006000011234567890189" };

/** Invoices and receipts of a print shop's year, as somebody reads them; its manager takes no pay. */
export function papersOf(year: number, siren: string): Readonly<Record<string, Paper>> {
  const us = { nom: printShop.name, registration_number: siren };
  const papers = Object.entries<Trade>(trades).map(
    ([name, [nature, day, nom, accounting_category, montants, more]]): [string, Paper] => {
      const date = `${year}-${day}`;
      // Taken out of the details so that the country ends up on the other party and not in the
      // data; a trade that names none is French.
      const { country_code = "FR", ...details } = { ...more } as { country_code?: string };
      const other = { nom, country_code };
      // Natures that end in CLIENT are those the shop issues itself, credit notes included; in the
      // others it receives.
      const parties = nature.endsWith("CLIENT")
        ? { sender: us, receiver: other }
        : { sender: other, receiver: us };
      // A receipt carries neither number nor parties, only the name of who issued it.
      const head =
        nature === "FRAIS"
          ? { date_frais: date, emetteur: nom }
          : { numero_facture: name, date_facture: date, ...parties };
      const data = { ...head, accounting_category, montants, ...details };
      return [name, { nature, day: date, data }];
    },
  );
  return Object.fromEntries(papers);
}

/** The contract behind the loan's instalments. */
export function loanOf(year: number): Paper {
  // Capital and insurance stay the same while the interest falls by 25 each time: 200, 175, 150.
  // The totals 2712.5, 2687.5 and 2662.5 are what the three loan movements take from the bank.
  const instalments = ["04-10", "07-10", "10-10"].map((day, index) => ({
    date_echeance: `${year}-${day}`,
    montant_total: 2712.5 - 25 * index,
    montant_capital: 2500,
    montant_interets: 200 - 25 * index,
    montant_assurance: 12.5,
  }));
  const data = {
    type_engagement: "emprunt",
    organisme: "Banque du Port",
    objet: "Prêt professionnel",
    date_debut: `${year}-01-10`,
    frequence: "trimestrielle",
    montant_initial: 20_000,
    echeances: instalments,
  };
  return { nature: "ENGAGEMENT", day: `${year}-01-10`, data };
}

/**
 * Only day, label and amount get into the statement; the reason stays behind, for whoever checks
 * the result. The sign becomes the direction: -575.31 is a DEBIT of 575.31.
 */
export function statementOf(year: number, told: readonly Movement[]): Paper {
  const operations = told.map(([day, libelle, amount]) => ({
    type: "MOUVEMENT",
    date_operation: `${year}-${day}`,
    libelle,
    sens: amount < 0 ? "DEBIT" : "CREDIT",
    montant: Math.abs(amount),
  }));
  // The statement is dated by its last movement, so they have to come in order of date; without
  // movements the day is empty.
  const day = operations.at(-1)?.date_operation ?? "";
  return { nature: "RELEVE_BANCAIRE", day, data: { iban: printShop.iban, operations } };
}
