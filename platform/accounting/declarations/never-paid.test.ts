/*
 * Checks which tax returns name a piece that no money ever moved for, or hardly any. One table
 * holds pieces that are counted twice, each with the return that must name it first; another holds
 * honest books, whose monthly returns may name only the debts listed. Small builders make papers
 * and bank movements, the testing desk enters them, and returnsOf then runs neverPaid for the VAT
 * periods and for the year. It goes backwards through the periods and deletes bank movements on
 * its way, so the same books can't be asked about a later period afterwards. The last two tests
 * cover late statements and the wording of the remark.
 */
import { expect, onTestFinished, test } from "vitest";
import { Database } from "../core/database";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed, untaxed } from "../testing/monthly-papers";
import { type SettledPiece, writeSettled } from "../testing/settled-pieces";
import { asCategory, openMovements } from "../testing/tellings";
import { type Moved, openToldYear, type Paper } from "../testing/told-year";
import { findFiling } from "./filing";
import { type NeverPaid, neverPaid } from "./never-paid";

/**
 * The company that keeps the books. The builder below makes it the sender of a sale and the
 * receiver of a purchase, so that its identity is the same on both sides.
 */
const us = { nom: "Atelier Lumen", registration_number: "123456789" };
/**
 * The nature is given first, so that a kind of paper can have a short builder of its own. `total`
 * includes tax: 600 passes 600 / 1.2 = 500 to `taxed`. `more` is spread last and so replaces any
 * field above it, amounts and parties included. The number is made of the total: two pieces of one
 * total share their number unless `more` gives another.
 */
const invoice =
  (nature: Paper[0]) =>
  (nom: string, total: number, more: object = {}): Paper => {
    // Deposits and credit notes to customers share this ending with invoices, and the SQL of
    // neverPaid tells sales from purchases by the same suffix.
    const isSale = nature.endsWith("CLIENT");
    const data = {
      numero_facture: `N° ${total}`,
      date_facture: "03-12",
      accounting_category: isSale ? "vente_marchandises" : "achat_marchandises",
      montants: taxed(total / 1.2),
      sender: isSale ? us : { nom },
      receiver: isSale ? { nom } : us,
      ...more,
    };
    return [nature, data];
  };
const bill = invoice("FACTURE_FOURNISSEUR");
const sale = invoice("FACTURE_CLIENT");
const credit = invoice("AVOIR_FOURNISSEUR");
/**
 * Settled through the bank unless `more` says otherwise. The case of the owner's receipt replaces
 * the channel, and no bank movement goes with it there.
 */
const receipt = (emetteur: string, total: number, more: object = {}): Paper => [
  "FRAIS",
  {
    date_frais: "03-12",
    emetteur,
    accounting_category: "achat_marchandises",
    settlement_channel: "bank",
    montants: taxed(total / 1.2),
    ...more,
  },
];
const notice = (type_impot: string, montant_a_payer: number, more: object = {}): Paper => [
  "AVIS_FISCAL",
  { type_impot, date_emission: "03-10", montant_a_payer, ...more },
];
/**
 * The parts have to add up to the net pay: gross, less the employee's contributions, less the tax
 * withheld. For 1500 that is 2000 - 440 - 60, which is why 500 is added to the net. Whoever
 * changes one of these figures must adapt the others.
 */
const payslip = (employe: string, net_a_payer: number): Paper => [
  "BULLETIN_PAIE",
  {
    periode: "03-31",
    employe,
    salaire_brut: net_a_payer + 500,
    cotisations_salariales: 440,
    cotisations_patronales: 800,
    prelevement_source: 60,
    net_a_payer,
  },
];
const ofFees = { accounting_category: "services_bancaires" };
const ofServices = { accounting_category: "prestation_services" };
/**
 * Sets the day under both names, since invoices and receipts call their date differently and this
 * is spread into either.
 */
const on = (day: string) => ({ date_facture: day, date_frais: day });
/**
 * Takes the place of the taxed amounts that a builder fills in. The total therefore stands twice
 * in such a case, once for the builder and once here, and the two have to agree.
 */
const exempt = (total: number, accounting_category: string) => ({
  montants: untaxed(total),
  accounting_category,
});

/**
 * Money that comes in is positive and money that goes out negative, whatever the paper: a
 * supplier's credit note goes with 66, a bill with -720. An amount below the total of its papers
 * leaves them partly paid.
 */
const paid = (amount: number, ...papers: Paper[]): Moved => ({ on: "03-20", amount, papers });
/**
 * A movement that is explained by a category alone. No paper is tied to it, so an invoice for the
 * same money finds no payment of its own.
 */
const told = (amount: number, category: string): Moved => ({ on: "03-20", amount, category });

/**
 * `moved` passes through the bank; `unpaid` holds the pieces of which a return has to name at
 * least one. A paper that was paid in part stands in both, and must then be the same object.
 * Results are compared by name, so a name may be used only once.
 */
type Double = readonly [
  name: string,
  /** The return that names it first: a month's, or the year's. */
  first: string,
  moved: readonly Moved[],
  unpaid: readonly Paper[],
];

/**
 * A constant, because its case lists the same object as partly paid and as the piece to be named.
 * Only 62 of 5912 came in, which is less than half, so neverPaid still considers this closing
 * although it has a payment.
 */
const tillOfClub = sale("Clients du club", 5912, on("03-04"));
/**
 * Of 1030, 310 is paid and 720 is left. Less than half is paid, so the closing is looked at; but
 * once the 720 in vouchers is taken off, nothing remains, which isn't above the half of 515. It is
 * therefore never named.
 */
const lunch = sale("Clients du restaurant", 1030, { ...on("03-04"), paid_in_vouchers: 720 });
/**
 * Four closings of 820, each paid by two halves of 410: that of the 8th on the 5th and the 9th,
 * and so on. A payment before the closing's day counts as a wait of zero days. By the day of a
 * later closing only one of its halves has come, and 410 is below 820 * 0.8 = 656, so neverPaid
 * doesn't take the unpaid double for one whose payout was told for a later closing.
 */
const weeksOfBakery = ["08", "15", "22", "29"].map((day) =>
  sale("Clients du fournil", 820, { ...on(`03-${day}`), numero_facture: `Z 03-${day}` }),
);

/**
 * What is counted twice, by somebody who said that it isn't. Five leave no trace, and stay unnamed: a receipt and its
 * invoice that the owner paid both, or in cash both; fuel beside kilometres; a bill that an entry awaited; sales of a
 * platform within a till's closing, which is paid in part.
 */
const doubles: readonly Double[] = [
  [
    "members' debits on a till's closing whose cards were paid, and on the service's own statement",
    "03",
    [
      { ...paid(62, tillOfClub), on: "03-06" },
      paid(5655, sale("Clients prélevés", 5655, on("03-31"))),
    ],
    [tillOfClub],
  ],
  [
    "a week's closing that was read under two numbers, amid others whose cards come day by day",
    "03",
    weeksOfBakery.flatMap((week, place) => [
      { ...paid(410, week), on: `03-${String(7 * place + 5).padStart(2, "0")}` },
      { ...paid(410, week), on: `03-${String(7 * place + 9).padStart(2, "0")}` },
    ]),
    [sale("Clients du fournil", 820, { ...on("03-08"), numero_facture: "Clôture 10" })],
  ],
  [
    "a deposit that was paid at the desk, and the till's closing",
    "03",
    [{ ...paid(1210, sale("Clients de l’atelier", 1210, on("03-04"))), on: "03-06" }],
    [
      invoice("ACOMPTE_CLIENT")("Mme Loti", 210, {
        ...on("03-04"),
        description: "Acompte sur un vélo, payé par carte le 04/03",
      }),
    ],
  ],
  [
    "no double: vouchers that are still to come",
    "never",
    [{ ...paid(310, lunch), on: "03-06" }],
    [lunch],
  ],
  [
    "what was taken at the desk, and the invoice for it",
    "03",
    [{ ...paid(429, sale("Mme Garnier", 429, on("03-08"))), on: "03-10" }],
    [sale("Clients de la piscine", 429, on("03-08"))],
  ],
  [
    "an invoice that says it was paid, and the export of all that was paid by card",
    "03",
    [paid(3018, sale("Clients des cours", 3018, on("03-31")))],
    [
      sale("Cabinet Noé", 97.2, {
        ...ofServices,
        ...on("03-03"),
        description: "Abonnement, payé par carte le 03/03",
      }),
    ],
  ],
  ["a receipt, and its invoice", "04", [paid(-600, receipt("Merle", 600))], [bill("Merle", 600)]],
  [
    "the same under two names",
    "04",
    [paid(-612, receipt("Chez Paul", 612))],
    [bill("Paul Distribution", 612)],
  ],
  [
    "an invoice under two names",
    "04",
    [paid(-720, bill("Au bon clou", 720))],
    [bill("Roux SAS", 720)],
  ],
  [
    "a payment without receipt, and its receipt",
    "03",
    [{ on: "03-20", amount: -624 }],
    [receipt("Garage Dupin", 624)],
  ],
  [
    "a van that the bank told, and its invoice",
    "04",
    [told(6000, "vente_immobilisation")],
    [sale("Garage Leroy", 6000, { accounting_category: "vente_immobilisation" })],
  ],
  [
    "a deposit's bill that was read as two kinds",
    "04",
    [paid(-1200, invoice("ACOMPTE_FOURNISSEUR")("Menuisier", 1200))],
    [bill("Menuisier", 1200)],
  ],
  [
    "a sale under two names",
    "04",
    [paid(840, sale("Librairie du Port", 840))],
    [sale("SARL Le Livre", 840)],
  ],
  [
    "a payout that was billed, and the till's closing",
    "04",
    [paid(518.4, sale("SumUp", 518.4, on("03-20")))],
    [sale("Clients du salon", 540, on("03-31"))],
  ],
  [
    "the same of a service that nobody knows",
    "04",
    [paid(530, sale("Kiosquo", 530, on("03-20")))],
    [sale("Clients du kiosque", 552, on("03-31"))],
  ],
  [
    "a card reader's statement, and the invoices that it paid",
    "04",
    [paid(648, sale("Mme Roux", 648)), paid(660, sale("M. Blanc", 660))],
    [sale("Clients du lecteur", 1308, on("03-31"))],
  ],
  [
    "a quote, and the invoice",
    "04",
    [paid(-744, bill("Peintre", 744, on("03-18")))],
    [bill("Peintre", 768, on("03-02"))],
  ],
  [
    "a pro forma, and the invoice",
    "04",
    [paid(-756, bill("Couvreur", 756))],
    [bill("Couvreur", 756, { numero_facture: "PF-1", ...on("03-05") })],
  ],
  [
    "a card reader's statement, and the till's closings",
    "05",
    [paid(1080, sale("Clients du bar", 1800, on("03-10")))],
    [sale("Clients du bar", 1081, on("03-31"))],
  ],
  [
    "closings of days, and the month's",
    "05",
    [
      paid(360, sale("Clients du marché", 360, on("03-05"))),
      paid(240, sale("Clients du marché", 240, on("03-06"))),
    ],
    [sale("Clients du marché", 606, on("03-31"))],
  ],
  [
    "payouts less their fees, and the bill for these",
    "05",
    [{ ...paid(970, sale("Clients du site", 1000)), fee: 30 }],
    [bill("Kiosquo", 30.6, { ...ofFees, ...on("03-31") })],
  ],
  [
    "the same where half of the fees were told",
    "05",
    [{ ...paid(960, sale("Clients du stand", 1002)), fee: 20 }],
    [bill("Standard Pay", 42.6, { ...ofFees, ...on("03-31") })],
  ],
  [
    "where none were",
    "05",
    [paid(950, sale("Clients du foyer", 1003))],
    [bill("Foyer Pay", 53.4, { ...ofFees, ...on("03-31") })],
  ],
  [
    "where too much was told",
    "05",
    [{ ...paid(900, sale("Clients du quai", 1004)), fee: 104 }],
    [bill("Quai Pay", 33.6, { ...ofFees, ...on("03-31") })],
  ],
  ["a credit note twice", "05", [paid(66, credit("Papeterie", 66))], [credit("Papeterie", 66)]],
  [
    "two receipts of one price, and an invoice of each",
    "06",
    [paid(-78, receipt("Nuitel", 78)), paid(-78, receipt("Nuitel", 78, on("03-13")))],
    [
      bill("Nuitel SAS", 78, { numero_facture: "N-1" }),
      bill("Nuitel SAS", 78, { numero_facture: "N-2", ...on("03-13") }),
    ],
  ],
  [
    "an owner's receipt, and the invoice to pay",
    "06",
    [],
    [
      receipt("Quincaillerie", 636, { settlement_channel: "manager_personal_455" }),
      bill("Quincaillerie", 636),
    ],
  ],
  [
    "delivery receipts, and an invoice that differs by a cent",
    "06",
    [paid(-180, receipt("Grossiste", 180)), paid(-192, receipt("Grossiste", 192))],
    [bill("Grossiste SAS", 372.01)],
  ],
  [
    "a month's tickets, and their invoice",
    "07",
    [paid(-84, receipt("Station", 84)), paid(-96, receipt("Station", 96))],
    [bill("Pétroles du Sud", 180.5, on("03-31"))],
  ],
  [
    "bills, and the list of them",
    "07",
    [paid(-300, bill("Halles", 300)), paid(-216, bill("Halles", 216))],
    [bill("Halles", 516, on("03-31"))],
  ],
  [
    "the reminder of a bill that was put aside for its tickets",
    "07",
    [paid(-108, receipt("Boulonnerie", 108)), paid(-132, receipt("Boulonnerie", 132))],
    [bill("Boulonnerie SAS", 240, on("04-12"))],
  ],
  [
    "a reminder with a number of its own",
    "07",
    [paid(-792, bill("Imprimeur", 792))],
    [bill("Imprimeur", 792, { numero_facture: "R-1", ...on("04-12") })],
  ],
  [
    "an invoice, and the marketplace's statement",
    "07",
    [paid(804, sale("Mme Petit", 804))],
    [sale("Place des Artisans", 816, on("03-31"))],
  ],
  [
    "a rent that the bank told, and its invoice",
    "year",
    [told(-900, "loyer")],
    [
      bill("SCI des Quais", 900, {
        ...exempt(900, "loyer"),
        rent_details: { local_type: "commercial" },
      }),
    ],
  ],
  [
    "three rents that the bank told, and the invoice of one",
    "year",
    ["02-20", "03-20", "04-20"].map((day) => ({ ...told(-910, "loyer"), on: day })),
    [
      bill("SCI du Port", 910, {
        ...exempt(910, "loyer"),
        rent_details: { local_type: "commercial" },
      }),
    ],
  ],
  [
    "a tax that the bank told, and its notice",
    "year",
    [told(-312, "prelevement_obligatoire")],
    [notice("CFE", 312)],
  ],
  [
    "a fine that the bank told, and its notice",
    "year",
    [told(-90, "amende")],
    [notice("Amende", 90)],
  ],
  [
    "a notice twice",
    "year",
    [paid(-415, notice("Taxe foncière", 415, { reference_avis: "25 069 4471" }))],
    [notice("Taxe foncière", 415, { reference_avis: "99", date_emission: "05-10" })],
  ],
  [
    "a payslip twice",
    "year",
    [paid(-1500, payslip("Léo Roux", 1500))],
    [payslip("Roux Léo", 1500)],
  ],
  [
    "a manager's pay, and the payslip",
    "year",
    [told(-1600, "remuneration_gerant")],
    [payslip("Inès Marchand", 1600)],
  ],
  [
    "the same a month later",
    "year",
    [{ ...told(-1700, "remuneration_gerant"), on: "04-20" }],
    [payslip("Ada Blanc", 1700)],
  ],
  [
    "an insurer's money, and its credit note",
    "year",
    [told(650, "assurance")],
    [credit("Assurances du Large", 650, exempt(650, "assurance"))],
  ],
  [
    "a receipt, and the invoice in dollars",
    "year",
    [paid(-111, receipt("Pixel", 111, exempt(111, "abonnement_logiciel")))],
    [
      bill("Pixel Cloud", 120, {
        ...exempt(120, "abonnement_logiciel"),
        devise: "USD",
        booking_rate: 0.92,
      }),
    ],
  ],
  [
    // Until somebody says how these sales were paid, their month's return waits.
    "a card reader's statement, and the closings of services",
    "year",
    [paid(1120, sale("Clients du spa", 1900, { ...ofServices, ...on("03-10") }))],
    [sale("Clients du spa", 1121, { ...ofServices, ...on("03-31") })],
  ],
  [
    "a deposit that was never paid, beside its invoice",
    "year",
    [paid(2400, sale("Mairie", 2400, on("04-10")))],
    [invoice("ACOMPTE_CLIENT")("Mairie", 480)],
  ],
];

/**
 * What each return of a year names, the year's own last. Each is filed as soon as the bank has told its period, and that
 * of the year in spring.
 */
async function returnsOf({ books, year }: Bookkeeping) {
  // The latest period has to come first, because the loop deletes the movements after each period
  // and an earlier one must not see them. Where the year and a VAT period end on the same day,
  // sorting by type puts EXERCICE before TVA, so the year is asked while its later movements are
  // still there.
  const periods = await books.rows<{ id: string; end_date: string; type: string }>(
    `SELECT id, end_date, type FROM period
     WHERE type IN ('TVA', 'EXERCICE') AND end_date BETWEEN $1 AND $2 ORDER BY end_date DESC, type`,
    [`${year}-01-01`, `${year}-12-31`],
  );
  const database = new Database(books.address);
  const found: [name: string, pieces: readonly NeverPaid[]][] = [];
  await books.beside(async () => {
    for (const { id, end_date, type } of periods) {
      // The month is cut out of the end date: "2025-04-30" gives "04". A VAT return sees the bank
      // up to the last day of its period, the year's up to 115 days later: from 31 December that
      // is 25 April, or the 24th in a leap year.
      const [name, code, wait] =
        type === "TVA" ? [end_date.slice(5, 7), "CA3", 0] : ["year", "LIASSE_RSI", 115];
      // Makes the bank look as it did at the time of filing. The last day itself is kept, and so
      // are movements that have a header_id.
      const untold =
        "DELETE FROM bank_transaction WHERE header_id IS NULL AND value_date > $1::date + $2::integer";
      // Deletion and question share one transaction, so neverPaid reads the bank as it stands
      // after the cut.
      const pieces = await database.write(async (tx) => {
        await tx.run(untold, [end_date, wait]);
        return neverPaid(tx, await findFiling(tx, id, code));
      });
      // Adding at the front undoes the backward order: the result runs from the first month to the
      // last, with the year at the end. Both tables of cases rely on this, one to find the first
      // return that names a piece, the other to drop the year.
      found.unshift([name, pieces]);
    }
  });
  await database.close();
  return found;
}

// Each paper goes through the real tools.
const patience = { timeout: 300_000 };

test("what is counted twice is named by a return, and by which first", patience, async () => {
  // Deals the cases out in turn: the first, sixth and eleventh share one company. Adding a case in
  // the middle moves those after it to other companies. Since neverPaid also looks for money of
  // the same amount told elsewhere, cases need amounts of their own, or one may answer for
  // another.
  const companies = [0, 1, 2, 3, 4].map((part) => doubles.filter((_, place) => place % 5 === part));
  const found = await Promise.all(
    companies.map(async (told) => {
      const moved = told.flatMap(([, , movements]) => movements);
      // Papers are compared as objects, not by content. One that already comes with a movement is
      // left out of the unpaid ones below, or it would be entered twice.
      const partlyPaid = new Set(moved.flatMap(({ papers = [] }) => papers));
      const desk = await openToldYear(
        moved,
        told.flatMap(([, , , unpaid]) => unpaid.filter((paper) => !partlyPaid.has(paper))),
      );
      onTestFinished(() => desk.books.close());
      const returns = await returnsOf(desk);
      return told.map(([name, , , unpaid]) => {
        // The returns are in order of time, so the first match is the earliest one. It is enough
        // that one of the unpaid papers is named, as with two invoices of 78, and "never" stands
        // for no match at all.
        const [first = "never"] =
          returns.find(([, pieces]) =>
            pieces.some(({ doc_id }) =>
              unpaid.some((paper) => paper === desk.papers.get(doc_id ?? "")),
            ),
          ) ?? [];
        return [name, first];
      });
    }),
  );
  // Both sides become objects keyed by name, as the results come back grouped by company and not
  // in the order of the table.
  expect(Object.fromEntries(found.flat())).toEqual(
    Object.fromEntries(doubles.map(([name, first]) => [name, first])),
  );
});

const pieces = (count: number, make: (n: number) => SettledPiece) =>
  Array.from({ length: count }, (_, n) => make(n));
/**
 * Closings at the end of every `days` days: 7 gives 52 of them, on days 6, 13 and so on up to 363.
 * The totals lie between 1200 and 1290 and don't repeat within a year, because 37 and 91 have no
 * common factor; no closing can pass for another by its sum. `paid` is the wait in days, and below
 * zero the money came first.
 */
const closings = (days: number, paid: number) =>
  pieces(Math.floor(365 / days), (n) => ({
    nature: "FACTURE_CLIENT",
    party: "Clients du site",
    day: (n + 1) * days - 1,
    total: 1200 + ((n * 37) % 91),
    paid,
  }));
/** Each after another time. */
const slowly = (nature: SettledPiece["nature"], party: string, least: number, most: number) =>
  pieces(32, (n) => ({
    nature,
    party: `${party} ${n % 6}`,
    day: n * 11,
    due: 30,
    total: 300 + ((n * 53) % 97) * 12,
    paid: least + ((n * 37) % (most - least + 1)),
  }));
/**
 * Twelve bills of one amount, 30 days apart. This is the subscription for which payments of other
 * months must not be taken as money told elsewhere.
 */
const monthly = (party: string, total: number, day: number, paid: number) =>
  pieces(12, (n) => ({
    nature: "FACTURE_FOURNISSEUR",
    party,
    day: n * 30 + day,
    due: 15,
    total,
    paid,
  }));
/**
 * Two of the bills cost 30 a month each, below the 100 from which an equal sum elsewhere counts as
 * a sign. The last two pieces have no `paid`: the sale of 700 is named because a till's closing of
 * at least 1200 nearby may contain it, the purchase simply because it is long overdue.
 */
const shop: readonly SettledPiece[] = [
  ...closings(7, 3),
  ...pieces(12, (n) => ({
    nature: "FACTURE_CLIENT",
    party: "Place des Artisans",
    day: n * 30 + 28,
    total: 400 + n * 7,
    paid: 36,
  })),
  ...pieces(24, (n) => ({
    nature: "FACTURE_FOURNISSEUR",
    party: `Grossiste ${n % 3}`,
    day: n * 15,
    due: 45,
    total: 500 + n * 13,
    paid: 45 + (n % 6),
  })),
  ...monthly("SCI des Quais", 1200, 24, 15),
  ...monthly("Téléphone", 30, 10, 12),
  ...monthly("Logiciel de caisse", 30, 20, 12),
  { nature: "FACTURE_CLIENT", party: "Traiteur disparu", day: 60, total: 700 },
  { nature: "FACTURE_FOURNISSEUR", party: "Plombier contesté", day: 100, total: 900 },
];

// The third element lists what the months may name. In the second case the closing of day 89, 1274
// in total, has no payment, but the next one was paid 20 days before its own day with 1220; that
// exceeds 80% of 1274, so the first is excused. The workshop's unpaid 2500 stays unnamed in the
// months: there is no till, and its other sales reach at most 1452, so no money near that sum was
// told elsewhere.
test.each<[string, readonly SettledPiece[], readonly string[]]>([
  ["a web shop that closes every 7 days", closings(7, 3), []],
  [
    "one whose payouts, each a month later, were told for the month that they came in",
    closings(30, -20).map((one, n) => (n === 2 ? { ...one, paid: undefined } : one)),
    [],
  ],
  ["every 10 days", closings(10, 3), []],
  ["every 14 days", closings(14, 14), []],
  [
    "a shop with a customer who never pays, and a disputed bill",
    shop,
    ["Traiteur disparu", "Plombier contesté"],
  ],
  [
    "a workshop without a till, of whose customers one never pays",
    [
      ...slowly("FACTURE_CLIENT", "Mairie", 20, 40),
      { nature: "FACTURE_CLIENT", party: "Traiteur disparu", day: 60, total: 2500 },
    ],
    [],
  ],
  ["customers who pay after 20 to 90 days", slowly("FACTURE_CLIENT", "Mairie", 20, 90), []],
  ["an owner who pays after 30 to 120 days", slowly("FACTURE_FOURNISSEUR", "Atelier", 30, 120), []],
  [
    "many sales at one price",
    pieces(60, (n) => ({
      nature: "FACTURE_CLIENT",
      party: `Mairie ${n % 20}`,
      day: n * 6,
      due: 30,
      total: 240,
      paid: 5 + ((n * 37) % 31),
    })),
    [],
  ],
  [
    "two customers who buy the same machine, of whom the second one pays first",
    [
      { nature: "FACTURE_CLIENT", party: "Menuisier", day: 60, due: 45, total: 1200, paid: 50 },
      { nature: "FACTURE_CLIENT", party: "Serrurier", day: 65, due: 45, total: 1200, paid: 10 },
    ],
    [],
  ],
  [
    "a customer who keeps a credit note for the next order",
    [
      { nature: "FACTURE_CLIENT", party: "Mairie", day: 20, total: 900, paid: 10 },
      { nature: "AVOIR_CLIENT", party: "Mairie", day: 40, total: 90 },
      { nature: "FACTURE_CLIENT", party: "Librairie", day: 200, total: 800, paid: 10 },
    ],
    [],
  ],
  [
    "company cards that are debited in the month after their statement",
    pieces(60, (n) => ({
      nature: "FRAIS",
      party: `Quincaillerie ${n % 9}`,
      day: n * 6,
      total: 40 + ((n * 53) % 97),
      paid: 38 + (n % 8),
    })),
    [],
  ],
  [
    "a bank whose statements are missing since March",
    pieces(36, (n) => ({
      nature: "FACTURE_CLIENT",
      party: "Mairie",
      day: n * 10,
      total: 500 + n,
      ...(n < 7 && { paid: 20 }),
    })),
    [],
  ],
])("honest books: %s", async (_, told, named) => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await writeSettled(desk, told);
  const returns = await returnsOf(desk);
  // Drops the year, which names again what months have named, and cuts a number off the end of the
  // names. Repeats are kept, so a piece that two months name would fail the comparison.
  const months = returns
    .slice(0, -1)
    .flatMap(([, found]) => found.map(({ name }) => name.replace(/ \d+$/, "")));
  expect(months).toEqual(named);
});

test("a bank whose statements are late says nothing, though those of the savings are there", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // The payouts stop after the fortieth closing, and the twelve that follow have none. They must
  // not look unpaid, as the bank hasn't told their days yet.
  await writeSettled(
    desk,
    closings(7, 3).map((one, n) => (n < 40 ? one : { ...one, paid: undefined })),
  );
  await desk.books.prepare("INSERT INTO bank_account (id, label) VALUES ('savings', 'Livret')");
  // Interest on the 28th of every month, a day that February has too. It goes on after the payouts
  // stop, but neverPaid takes the earliest of the accounts' last days, so the savings can't make
  // the bank seem more up to date than it is.
  await desk.books.prepare(
    `INSERT INTO bank_transaction (id, bank_account_id, value_date, label, amount)
     SELECT 'interest_' || month, 'savings', make_date($1, month, 28), 'Intérêts', 4
     FROM generate_series(1, 12) AS month`,
    [Number(desk.year)],
  );
  const returns = await returnsOf(desk);
  // Only the months are held to silence; what the year names isn't checked here.
  expect(returns.filter(([month, found]) => month !== "year" && found.length > 0)).toEqual([]);
});

test("a month's return says it once before it is filed, and the year's again", async () => {
  // The rent of 600 on 20 March has the sum of the unpaid bill of 12 March. That bill gives no due
  // date, so it falls due 30 days later, on 11 April: it isn't late in March, and is by the end of
  // April.
  const desk = await openToldYear([told(-600, "loyer")], [bill("Merle", 600)]);
  onTestFinished(() => desk.books.close());
  const { books, year } = desk;
  for (const open of await openMovements(desk, desk.statement)) {
    await asCategory("services_bancaires")(desk, open);
  }
  await desk.approveAll();
  // Prepares the return and gives back its remark on missing payments, or undefined if there is
  // none.
  const remarkOf = async (type: string, month: string, form_code: string) => {
    const [period] = await books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = $1 AND to_char(end_date, 'YYYY-MM') = $2",
      [type, `${year}-${month}`],
    );
    const params = { period_id: period?.id, form_code };
    const { to_check } = await desk.done("fiscal_action", "PREPARE", params, "LLM");
    return (to_check as string[]).find((remark) => remark.startsWith("Aucun paiement"));
  };
  // The dot before the euro sign accepts whatever space the amount is formatted with.
  expect(await remarkOf("TVA", "04", "CA3")).toMatch(/600.€ d’achats \(Merle N° 600\).*TVA/);
  // By the end of April the bill was already late, so neverPaid finds it for the former period as
  // well as for this one and leaves it out.
  expect(await remarkOf("TVA", "05", "CA3")).toBeUndefined();
  expect(await remarkOf("EXERCICE", "12", "LIASSE_RSI")).toMatch(/600.€ d’achats.*résultat/);

  // The movement was told without a paper, so the bill is the only piece here. Settling it by a
  // private line of 600 gives it a payment, and that alone takes it out of both returns.
  const [doc_id] = desk.papers.keys();
  const lignes = [{ type: "PERSO", amount: 600 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  for (const form of ["CA3", "LIASSE_RSI"]) {
    expect(String((await desk.remarksOf(form)).to_check)).not.toContain("Aucun paiement");
  }
});
