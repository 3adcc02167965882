import { expect, test } from "vitest";
import type { Payload } from "./declarations/return";
import { openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";

type Piece = readonly [
  nature: string,
  day: string,
  other: string,
  category: string,
  montants: object,
  more?: object,
];

const taxed = (ttc: number, ...detail: readonly (readonly [ht: number, rate: string])[]) => ({
  ttc,
  has_taxes: true,
  detail_ht: detail.map(([montant_ht, taux_tva]) => ({ montant_ht, taux_tva })),
});
const untaxed = (ttc: number) => ({ ttc, has_taxes: false });

/** A print shop in its first year, kept by a manager without pay. */
const pieces: Readonly<Record<string, Piece>> = {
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
};

/** What the bank tells, and what it was for: pieces or categories with their part. */
const bank: readonly (readonly [string, string, number, Record<string, number>])[] = [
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

/** VAT of the second quarter, or the instalment of the simplified regime. */
const vatPaid = {
  TRIMESTRIEL: ["07-21", "DGFIP TVA", -1828, { tva_paiement: 1828 }],
  SIMPLIFIE: ["12-21", "DGFIP ACOMPTE TVA", -2000, { tva_paiement: 2000 }],
} as const;

const iban = "FR7630006000011234567890189";
const us = { nom: "Atelier Lumen", registration_number: monthlyRegime.siren };

/** Filled boxes by their code; net values and steps of the calculation have none. */
function printedIn(cells: Payload[string]): Record<string, number> {
  const boxes = Object.entries(cells).flatMap(([ref, { amount }]) => {
    const box = ref.replace("_TAXE", "");
    return amount && /^[0-9A-Z]{2,3}(_BASE_HT)?$/.test(box) ? [[box, amount] as const] : [];
  });
  return Object.fromEntries(boxes);
}

/** Keeps the whole year through the tools, as the agent and the user would. */
async function keepYear(regime_tva: keyof typeof vatPaid, regime_fiscal: string) {
  const desk = await openBookkeeping();
  const { books, done } = desk;
  // Calendar years know the simplified regime until 2026.
  const last = regime_tva === "SIMPLIFIE" ? 2026 : Number.POSITIVE_INFINITY;
  const year = Math.min(Number(desk.year), last);
  const on = (day: string) => `${year}-${day}`;
  await books.done("init_company", {
    siren: monthlyRegime.siren,
    name: us.nom,
    adresse: "3 quai des Verriers, 13002 Marseille",
    forme_juridique: "SASU",
    dirigeant: "Ana Petit",
    date_creation: on("01-01"),
  });
  await books.done("init_fiscal_config", { ...monthlyRegime, regime_tva, regime_fiscal });
  const exercise = { type: "EXERCICE", period_month: on("06") };
  await done("period_action", "INITIALIZE_PERIOD", exercise);
  const periods = await books.rows<{ id: string; name: string }>(
    `SELECT id, type || to_char(end_date, ' MM') AS name FROM period
     WHERE extract(year FROM end_date) = $1`,
    [year],
  );

  // Goods from abroad have no line on the yearly VAT return.
  const bought = Object.entries(pieces).filter(
    ([name]) => name !== "ink" || regime_tva !== "SIMPLIFIE",
  );
  const ids = new Map<string, string>();
  for (const [name, [nature, day, nom, accounting_category, montants, more]] of bought) {
    const { country_code = "FR", ...details } = { ...more } as { country_code?: string };
    const other = { nom, country_code };
    const parties = nature.endsWith("CLIENT")
      ? { sender: us, receiver: other }
      : { sender: other, receiver: us };
    const head =
      nature === "FRAIS"
        ? { date_frais: on(day), emetteur: nom }
        : { numero_facture: name, date_facture: on(day), ...parties };
    ids.set(name, await desk.bring(nature, { ...head, accounting_category, montants, ...details }));
  }
  const asset = (
    source: string,
    day: string,
    acquisition_amount: number,
    account_code: string,
    years: number,
    more = {},
  ) =>
    books.done("entity_action", {
      entity: "fixed_asset",
      action: "CREATE",
      params: {
        label: source,
        acquisition_date: on(day),
        acquisition_amount,
        account_code,
        useful_life_months: 12 * years,
        source_doc_id: ids.get(source),
        ...more,
      },
    });
  await asset("press", "01-15", 4800, "2154", 5);
  await asset("computer", "02-01", 1200, "2183", 3, {
    status: "DISPOSED",
    disposal_date: on("11-30"),
    disposal_amount: 900,
  });
  await desk.bring("ENGAGEMENT", {
    type_engagement: "emprunt",
    organisme: "Banque du Port",
    objet: "Prêt professionnel",
    date_debut: on("01-10"),
    frequence: "trimestrielle",
    montant_initial: 20_000,
    echeances: ["04-10", "07-10", "10-10"].map((day, index) => ({
      date_echeance: on(day),
      montant_total: 2712.5 - 25 * index,
      montant_capital: 2500,
      montant_interets: 200 - 25 * index,
      montant_assurance: 12.5,
    })),
  });

  const movements = [...bank, vatPaid[regime_tva]].filter(
    ([, , , reason]) => !("ink" in reason) || ids.has("ink"),
  );
  await desk.bring("RELEVE_BANCAIRE", {
    iban,
    operations: movements.map(([day, libelle, amount]) => ({
      type: "MOUVEMENT",
      date_operation: on(day),
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  const found = await books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_transaction",
  );
  for (const [, label, amount, reason] of movements) {
    const txn_id = found.find((movement) => movement.label === label)?.id;
    const justification = "Relevé";
    const [[first = ""] = []] = Object.entries(reason);
    const document_id = ids.get(first);
    if (!document_id) {
      await done("reconciliation_action", "MATCH_DIRECT", {
        txn_id,
        category: first,
        justification,
      });
    } else if (Object.keys(reason).length === 1) {
      const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
      await done("reconciliation_action", "RECONCILE_DOC", { doc_id: document_id, lignes });
    } else {
      const items = Object.entries(reason).map(([name, amount_eur]) => ({
        role: name === "returned" ? "CREDIT_NOTE" : "PAYMENT",
        document_id: ids.get(name),
        amount_eur,
      }));
      await done("reconciliation_action", "CREATE_GROUP", { txn_id, justification, items });
    }
  }

  const clio = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
  const { id: vehicle_id } = await done("ik_action", "ADD_VEHICLE", clio);
  await done("ik_action", "CREATE", { vehicle_id, km: 1200, period: on("04") });
  await done("ik_action", "CREATE", { vehicle_id, km: 4300, period: on("06") });
  await desk.approveAll();

  const period_id = (name: string) => periods.find((period) => period.name === name)?.id;
  return {
    desk,
    /** An entry by hand on the year's last day. */
    async write(type_od: string, amount: number, debited: string, credited: string, more = {}) {
      const lignes = [
        { compte: debited, debit: amount },
        { compte: credited, credit: amount },
      ];
      const text = { libelle: type_od, justification: type_od };
      const params = { type_od, date_piece: on("12-31"), ...text, lignes, ...more };
      await done("od_manual_action", "CREATE", params);
      await desk.approveAll();
    },
    /** Prepares and files a return; what stands in its printed boxes, by form. */
    async file(name: string, form_code: string) {
      const period = { period_id: period_id(name), form_code };
      const { declaration_id } = await done("fiscal_action", "PREPARE", period);
      const [stored] = await books.rows<{ payload: Payload }>(
        "SELECT payload_json AS payload FROM fiscal_declaration WHERE id = $1",
        [declaration_id],
      );
      await done("fiscal_action", "SUBMIT", { declaration_id });
      await desk.approveAll();
      return Object.fromEntries(
        Object.entries(stored?.payload ?? {}).map(([form, cells]) => [form, printedIn(cells)]),
      );
    },
    depreciate: async () => {
      await done(
        "accounting_action",
        "POST_DEPRECIATION",
        { period_id: period_id("EXERCICE 12") },
        "LLM",
      );
      await desk.approveAll();
    },
    async bookTax() {
      const exercise = { period_id: period_id("EXERCICE 12") };
      await done("od_manual_action", "BOOK_CORPORATE_TAX", exercise);
      await desk.approveAll();
      const [entry] = await books.rows<{ tax: number }>(
        "SELECT sum(debit)::float AS tax FROM journal_entry_line WHERE account_code = '695'",
      );
      return entry?.tax;
    },
    /** Closes the year; what the next one begins with. */
    async close() {
      await done("period_action", "CLOSE", { period_id: period_id("EXERCICE 12") });
      const opening = await books.rows<{ account: string; amount: number }>(
        `SELECT account_code AS account, sum(debit - credit) AS amount
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE journal_code = 'AN' GROUP BY account_code`,
      );
      return Object.fromEntries(opening.map(({ account, amount }) => [account, amount]));
    },
  };
}

/** The last entries of the year, as they follow from its end. */
async function finish(
  { write, depreciate, bookTax }: Awaited<ReturnType<typeof keepYear>>,
  tax: number,
) {
  await write("apport_capital", 10_000, "4561", "101");
  await write("variation_stock", 650, "370", "6037");
  // The insurance runs until mid-September: 8.5 of its 12 months.
  await write("charge_constatee_avance", 297.5, "486", "616", { needs_reversal: true });
  // 1 % of 12 500 € for 82 of 92 days.
  await write("charge_a_payer", 111.41, "661", "1688", { needs_reversal: true });
  await depreciate();
  expect(await bookTax()).toBe(tax);
}

// Every figure below was worked out by hand from the invoices and movements above. The euro that
// rounding leaves stands in the widest line of its total.
test("a year with quarterly VAT and the normal regime", async () => {
  const shop = await keepYear("TRIMESTRIEL", "RN");
  expect((await shop.file("TVA 03", "CA3")).CA3).toEqual({
    ...{ A1_BASE_HT: 4283, A3_BASE_HT: 411, B5_BASE_HT: 250 },
    ...{ "08_BASE_HT": 4494, "08": 899, "09_BASE_HT": 200, "09": 11, 15: 10, 16: 920 },
    ...{ 19: 1200, 20: 157, 21: 50, 23: 1407, 25: 487, 27: 487 },
  });
  expect((await shop.file("TVA 06", "CA3")).CA3).toEqual({
    ...{ A1_BASE_HT: 13_167, B2_BASE_HT: 1500, F2_BASE_HT: 2500, "08_BASE_HT": 14_667 },
    ...{ "08": 2933, 16: 2933, 17: 300, 20: 618, 22: 487, 23: 1105, TD: 1828, 28: 1828, 32: 1828 },
  });
  expect((await shop.file("TVA 09", "CA3")).CA3).toEqual({
    ...{ A2_BASE_HT: 800, "08_BASE_HT": 800, "08": 160, 16: 160, 20: 160, 23: 160 },
  });
  expect((await shop.file("TVA 12", "CA3")).CA3).toEqual({
    ...{ A1_BASE_HT: 17_000, A2_BASE_HT: 900, "08_BASE_HT": 17_900, "08": 3580, 16: 3580 },
    ...{ TD: 3580, 28: 3580, 32: 3580 },
  });

  await finish(shop, 3895);
  expect((await shop.file("IS_SOLDE 12", "2572"))["2572"]).toEqual({
    ...{ 103: 25_965, 104: 3895, 15: 3895, 108: 3895, 116: 3895, 119: 3895 },
    ...{ "01": 3895, "05": 3895, 11: 3895 },
  });
  expect(await shop.file("EXERCICE 12", "LIASSE_RN")).toMatchObject({
    2050: {
      ...{ AR: 4800, AS: 923, BJ: 4800, BK: 923, BT: 650, BX: 9600, BZ: 240, CF: 42_285 },
      ...{ CH: 298, CJ: 53_073, CO: 57_873, "1A": 923 },
    },
    2051: {
      ...{ DA: 10_000, DI: 21_980, DL: 31_980, DU: 12_501, DV: 111, DX: 1440, DY: 7475 },
      ...{ EA: 3443, EC: 24_970, EE: 56_950 },
    },
    2052: {
      ...{ FC: 13_700, FI: 23_000, FL: 36_700, F1: 900, FQ: 1, FR: 37_601, FS: 1951, FT: -650 },
      ...{ FW: 7165, GA: 1256, G1: 867, GE: 501, GF: 11_090, GG: 26_511, GR: 636, GU: 636 },
      ...{ GV: -636, GW: 25_875, FA: 11_200, FB: 2500, FG: 23_000, FJ: 34_200, FK: 2500 },
    },
    2053: { HK: 3895, HL: 37_601, HM: 15_621, HN: 21_980 },
    "2058A": { WA: 21_980, WJ: 90, XW: 90, I7: 3895, WR: 25_965, XI: 25_965, XN: 25_965 },
  });
  expect(await shop.close()).toEqual({
    ...{ 101: -10_000, 120: -21_980.06, 164: -12_500, 1688: -111.41, 2154: 4800, 2815: -922.67 },
    ...{ 370: 650, 401: -1440, 411: 9600, 444: -3895, 44551: -3580, 4458: 240, 455: -3443.2 },
    ...{ 486: 297.5, 512: 42_284.84 },
  });
  await shop.desk.books.close();
});

test("the same year with yearly VAT and the simplified regime", async () => {
  const shop = await keepYear("SIMPLIFIE", "RSI");
  expect((await shop.file("TVA 12", "CA12")).CA12).toEqual({
    ...{ "04_BASE_HT": 2500, "5A_BASE_HT": 34_250, "5A": 6850, "06_BASE_HT": 200, "06": 11 },
    ...{ AC_BASE_HT: 411, AC: 82, "11_BASE_HT": 900, 11: 180, "13_BASE_HT": 800, 13: 160 },
    ...{ 16: 7283, 18: 10, 19: 7293, 20: 634, 22: 634, 23: 1200, 25: 50, 26: 1884, 28: 5409 },
    ...{ 30: 2000, 33: 3409, 54: 3409, 56: 3409, 57: 6469 },
  });
  await finish(shop, 4120);
  expect((await shop.file("IS_SOLDE 12", "2572"))["2572"]).toMatchObject({ 103: 27_464, 11: 4120 });
  expect(await shop.file("EXERCICE 12", "LIASSE_RSI")).toMatchObject({
    "2033A": {
      ...{ "028": 4800, "030": 923, "044": 4800, "048": 923, "060": 650, "068": 9600 },
      ...{ "072": 240, "084": 43_613, "092": 298, "096": 54_401, 110: 59_201, 112: 923 },
      ...{ 120: 10_000, 136: 23_254, 142: 33_254, 166: 1440, 172: 7529, 169: 3409, 173: 3443 },
      ...{ 176: 25_024, 180: 58_278, 182: 6000, 184: 900 },
    },
    "2033B": {
      ...{ 210: 13_700, 209: 2500, 230: 900, 234: 451, 236: -650, 242: 7164, 254: 1256 },
      ...{ 262: 1368, 294: 636, 306: 4120, 310: 23_254, 324: 4120, 330: 90, 370: 27_464 },
    },
    // As on the VAT return, with what the company owed as a buyer.
    "2033D": { 374: 7283 },
  });
  expect(await shop.close()).toMatchObject({ 120: -23_254.46, 44551: -3409, 512: 43_613.24 });
  await shop.desk.books.close();
});
