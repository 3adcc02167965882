/*
 * Builds the cases in which papers or bank movements resemble each other although they stand for
 * different things: one firm, day, price or number, or two sums that add up to a third. Small
 * builders before the lists fix what the papers of a case share, so that a case spells out little
 * more than what differs. The lists are made once, when the module loads, and joined in noDoubles,
 * which is then tagged with its table and played. A case is found by its name, so a changed name
 * must be changed wherever it is played by name.
 */
import { asCategory, type Explain } from "../../platform/accounting/testing/tellings";
import { apart, double, type Pair } from "./pairs";
import {
  bill,
  closing,
  credit,
  explained,
  type More,
  notice,
  payslip,
  sale,
  soldBack,
  ticket,
  unpaid,
} from "./papers";

/**
 * One spelling serves all the hotel cases, so the firm's name never tells two stays apart; the
 * day, the number or the VAT has to.
 */
const hotel = "Hôtel du Port";
const night = "hebergement";
const tool = "petit_materiel";
/**
 * The two cases with a delivery use this category for the delivery, the bill and the purchase
 * between them, so the category gives no hint there of which papers belong together.
 */
const goods = "achat_marchandises";
/**
 * Callers spread this first and add a number after it. The spread is shallow: a data field added
 * after it would replace the transport details as a whole, not join them.
 */
const ride = (type: string): More => ({
  vat: 10,
  data: { transport_details: { transport_type: type } },
});
/**
 * Both fuel tickets carry these same details, and the same station, day and sum of 60. Only their
 * numbers, 1182 and 1185, show that two vans were filled.
 */
const van = { fuel_details: { fuel_type: "gazole", vehicle_type: "vu", is_company_vehicle: true } };
const office = { rent_details: { local_type: "commercial" } };
/**
 * A zero that is written down differs from a field left out: the helper's three bills appear once
 * without the vat field and once with this zero, and only the second case is named as being
 * without VAT.
 */
const untaxed = { vat: 0 };
/**
 * The const assertion keeps the literal type "debit"; without it the field would widen to string
 * when it is spread into a paper's options.
 */
const debited = { by: "debit" } as const;

/**
 * What separates two trips shrinks from case to case. Two stays a week apart have their own
 * numbers, and two rooms of one night have only the numbers F-118 and F-119. The two rooms without
 * number and the two toll tickets are alike in every field, and the two travellers share even
 * their booking number, so an equal number proves no double. In the first case a slip without VAT
 * follows a week after a bill of 96: taken for that bill's payment, it would leave 96 where 192
 * was spent.
 */
const travel: readonly Pair[] = [
  apart(
    "travel",
    "hotel: second stay has only its slip",
    bill(hotel, "03-04", 96, night, { vat: 10, by: "card" }),
    ticket(hotel, "03-11", 96, night, { ...untaxed, number: "004512" }),
  ),
  apart(
    "travel",
    "hotel: two stays, invoices",
    bill(hotel, "03-04", 96, night, { number: "F-118", vat: 10, by: "card" }),
    bill(hotel, "03-11", 96, night, { number: "F-131", vat: 10, by: "card" }),
  ),
  apart(
    "travel",
    "hotel: two rooms, one night, two invoices",
    bill(hotel, "03-04", 96, night, { number: "F-118", vat: 10, by: "card" }),
    bill(hotel, "03-04", 96, night, { number: "F-119", vat: 10, by: "card" }),
  ),
  apart(
    "travel",
    "hotel: two rooms, one night, no number",
    ticket(hotel, "03-04", 96, night, { vat: 10 }),
    ticket(hotel, "03-04", 96, night, { vat: 10 }),
  ),
  apart(
    "travel",
    "hotel: a stay each week, tickets and invoices mixed",
    bill(hotel, "03-04", 96, night, { number: "F-118", vat: 10, by: "card" }),
    ticket(hotel, "03-11", 96, night, { vat: 10, number: "0712" }),
    bill(hotel, "03-18", 96, night, { number: "F-140", vat: 10, by: "card" }),
    ticket(hotel, "03-25", 96, night, { vat: 10, number: "0790" }),
  ),
  apart(
    "travel",
    "train: there and back, own numbers",
    ticket("Rail Express", "03-04", 45, "deplacements", { ...ride("train"), number: "QX7T2L" }),
    ticket("Rail Express", "03-05", 45, "deplacements", { ...ride("train"), number: "RB4M9K" }),
  ),
  apart(
    "travel",
    "train: two travellers, one booking",
    ticket("Rail Express", "03-04", 45, "deplacements", { ...ride("train"), number: "QX7T2L" }),
    ticket("Rail Express", "03-04", 45, "deplacements", { ...ride("train"), number: "QX7T2L" }),
  ),
  apart(
    "travel",
    "toll: there and back",
    ticket("Autoroute du Littoral", "03-04", 12.4, "deplacements"),
    ticket("Autoroute du Littoral", "03-04", 12.4, "deplacements"),
  ),
  apart(
    "travel",
    "taxi: two rides at one price",
    ticket("Taxi Moreau", "03-04", 18, "deplacements", ride("taxi")),
    ticket("Taxi Moreau", "03-06", 18, "deplacements", ride("taxi")),
  ),
  apart(
    "travel",
    "fuel: two vans, one sum",
    ticket("Station du Rond-Point", "03-04", 60, "carburant_vehicule", {
      number: "1182",
      data: van,
    }),
    ticket("Station du Rond-Point", "03-04", 60, "carburant_vehicule", {
      number: "1185",
      data: van,
    }),
  ),
];

/**
 * One of the two manners in which the cases here explain a movement; the other is asCategory. This
 * one names only the movement and a reason, and gives no category, so the later bill has no
 * category to be compared with.
 */
export const withoutReceipt: Explain = (desk, txn_id) =>
  desk.done("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason: "Perdue" });

const phone = "Télécom Horizon";
/**
 * The price is fixed, and the cases that tell of a phone movement in May repeat it as -35.99.
 * Change both together, or the bill no longer resembles the movement. The number may also be a
 * month's label, for bills that bear no real one.
 */
const monthly = (number: string, day: string) =>
  bill(phone, day, 35.99, "telecom", { number, ...debited });
/**
 * With the day left at its default, two calls with one number give papers alike in every field.
 * The case without number rests on that: two machines at 210 each, 420 in all.
 */
const lease = (number: string, day = "03-01") =>
  bill("Locamat", day, 210, "location_materiel", { number, ...debited });
/**
 * The sum must stay equal to the -600 of the rent movements told in May. The options come last, so
 * a data field among them would replace the premises' details as a whole.
 */
const rent = (number: string, day: string, more: More = {}) =>
  bill("SCI des Quais", day, 600, "loyer", { number, data: office, ...more });
/**
 * The default of 312 also matches the insurance movement told in May. The yearly and monthly case
 * passes its own sums, 480 and 40: twelve months of 40 make 480, so the smaller bill could pass
 * for a share of the larger one.
 */
const insured = (number: string, day: string, total = 312) =>
  bill("Assurances du Phare", day, total, "assurance", { number, ...untaxed, ...debited });

/**
 * An equal sum at a regular distance is the trap here. Three phone bills with one customer's
 * number are three months, 107.97 in all, and two seats at 24 followed by a pack at 48 are three
 * purchases, 96 in all. In the cases with explained, a movement of May is settled without its
 * bill, and June's bill then comes with the same sum. The rent told late lies four days before
 * June's bill, the other one 26 days; in both, taking the bill as the paper of May's movement
 * would leave 600 where 1200 is due.
 */
const subscriptions: readonly Pair[] = [
  apart(
    "each month",
    "software: two subscriptions, one day",
    bill("Nuage Logiciels", "03-04", 24, "abonnement_logiciel", { number: "A-5521", by: "card" }),
    bill("Nuage Logiciels", "03-04", 24, "abonnement_logiciel", { number: "A-5522", by: "card" }),
  ),
  apart(
    "each month",
    "software: a seat, a seat, then a pack of two",
    bill("Nuage Logiciels", "03-04", 24, "abonnement_logiciel", { number: "A-5521", by: "card" }),
    bill("Nuage Logiciels", "03-11", 24, "abonnement_logiciel", { number: "A-5570", by: "card" }),
    bill("Nuage Logiciels", "03-25", 48, "abonnement_logiciel", { number: "A-5633", by: "card" }),
  ),
  apart(
    "each month",
    "phone: mobile and fibre at one price",
    monthly("M-40117", "03-02"),
    monthly("B-99120", "03-02"),
  ),
  apart(
    "each month",
    "monthly bills without number",
    monthly("Abonnement 03/YYYY", "03-02"),
    monthly("Abonnement 04/YYYY", "04-02"),
  ),
  apart(
    "each month",
    "number read: the customer's, phone by month",
    monthly("C 7004418", "03-02"),
    monthly("C 7004418", "04-02"),
    monthly("C 7004418", "05-02"),
  ),
  apart(
    "each month",
    "insurer: quarterly notices bear the contract's number",
    insured("0048213", "03-01"),
    insured("0048213", "06-01"),
  ),
  apart(
    "each month",
    "insurer: two vehicles, one premium",
    insured("0048213", "03-01"),
    insured("0048377", "03-01"),
  ),
  apart(
    "each month",
    "insurer: yearly and monthly bill",
    insured("0048213", "01-05", 480),
    insured("0051190", "03-05", 40),
  ),
  apart(
    "each month",
    "advertising: bills by threshold, one day",
    bill("Régie Vitrine", "03-04", 50, "publicite", { number: "RV-88120", by: "card" }),
    bill("Régie Vitrine", "03-04", 50, "publicite", { number: "RV-88134", by: "card" }),
  ),
  apart(
    "each month",
    "leased machines, like rents, two contracts",
    lease("LC-2201"),
    lease("LC-2207"),
  ),
  apart(
    "each month",
    "leased machines, like rents, no number",
    lease("Loyer 03/YYYY"),
    lease("Loyer 03/YYYY"),
  ),
  apart(
    "each month",
    "rent of each month, no number",
    rent("Quittance 03/YYYY", "03-01"),
    rent("Quittance 04/YYYY", "04-01"),
  ),
  apart(
    "each month",
    "short names: two premises, one landlord",
    rent("Quittance 03/YYYY", "03-01"),
    rent("Quittance 03/YYYY", "03-01"),
  ),
  apart(
    "each month",
    "phone of May told, June's bill of another firm",
    explained(["05-20", "PRLV SEPA MOBILE PLUS", -35.99], withoutReceipt),
    monthly("M-40117", "06-02"),
  ),
  apart(
    "each month",
    "rent of May told late, then June's bill",
    explained(["05-28", "VIR SEPA SCI DES QUAIS", -600], asCategory("loyer")),
    rent("Quittance 06/YYYY", "06-01"),
  ),
  apart(
    "each month",
    "rent of May told, then June's bill",
    explained(["05-06", "VIR SEPA SCI DES QUAIS", -600], asCategory("loyer")),
    rent("Quittance 06/YYYY", "06-01"),
  ),
  apart(
    "each month",
    "phone of May told, then June's bill",
    explained(["05-15", "PRLV SEPA TELECOM HORIZON", -35.99], withoutReceipt),
    monthly("M-40117", "06-02"),
  ),
  apart(
    "each month",
    "software of May told, then June's bill",
    explained(["05-05", "CB NUAGE LOGICIELS", -24], withoutReceipt),
    bill("Nuage Logiciels", "06-04", 24, "abonnement_logiciel", { number: "A-5521", by: "card" }),
  ),
  apart(
    "each month",
    "insurance: one contract told, the other's bill",
    explained(["05-28", "PRLV SEPA ASSURANCES DU PHARE", -312], asCategory("assurance")),
    insured("0048377", "06-01"),
  ),
];

/**
 * The options come last, which lets the same three bills be built with and without VAT while
 * numbers, days and sums stay equal between the two cases.
 */
const helper = (number: string, day: string, total: number, more: More = {}) =>
  bill("Atelier Nadal", day, total, "sous_traitance", { number, ...more });
/**
 * The default is one visit at 90, and the double visit passes 180. Given a month's label as
 * number, the weekly bills share it, and only their days differ.
 */
const cleaner = (number: string, day: string, total = 90) =>
  bill("Claire Ménage", day, total, "prestation_services", { number, ...untaxed });
/**
 * The number is always the bill's own here, so in the case of 600, 600 and 1200 it speaks against
 * the third bill being a summary of the first two.
 */
const lawyer = (number: string, day: string, total: number) =>
  bill("Cabinet Sarda", day, total, "honoraires", { number });
/**
 * The number stands inside the builder, so all weeks share it along with the price. The day is the
 * only difference between two papers, and a comparison by number and sum would keep one week of
 * three.
 */
const stall = (day: string) =>
  bill("Régie des Marchés", day, 24, "redevances", { number: "Place 03/YYYY", ...untaxed });

/**
 * Several cases end with a bill that equals the sum of those before it: 400 and 400 then 800, 90
 * and 90 then 180, 600 and 600 then 1200. The last bill is work of its own, so the helper is owed
 * 1600; read as a summary, it would leave 800. Others repeat one sum: a deposit and a balance of
 * 600 each, or two repairs at 59 a fortnight apart, the first with a ticket and the second with an
 * invoice. The three domain names come from a map that is spread into arguments, which gives three
 * bills of 14.40, 43.20 together.
 */
const services: readonly Pair[] = [
  apart(
    "services",
    "helper: 400, 400, then 800",
    helper("YYYY-11", "03-07", 400),
    helper("YYYY-12", "03-14", 400),
    helper("YYYY-15", "03-31", 800),
  ),
  apart(
    "services",
    "helper: 400, 400, then 800, without VAT",
    helper("YYYY-11", "03-07", 400, untaxed),
    helper("YYYY-12", "03-14", 400, untaxed),
    helper("YYYY-15", "03-31", 800, untaxed),
  ),
  apart(
    "services",
    "cleaner: 90 a visit, 180 for a double one",
    cleaner("31", "03-07"),
    cleaner("32", "03-14"),
    cleaner("34", "03-28", 180),
  ),
  apart(
    "services",
    "lawyer: 600, 600, and 1200",
    lawyer("H-204", "03-03", 600),
    lawyer("H-211", "03-12", 600),
    lawyer("H-230", "03-28", 1200),
  ),
  apart(
    "services",
    "short names: a cleaner who bills by the week",
    cleaner("Ménage 03/YYYY", "03-07"),
    cleaner("Ménage 03/YYYY", "03-14"),
    cleaner("Ménage 03/YYYY", "03-21"),
  ),
  apart(
    "services",
    "short names: a market's stall, each week",
    stall("03-05"),
    stall("03-12"),
    stall("03-19"),
  ),
  apart(
    "services",
    "deposit and balance of one sum, as ordinary bills",
    bill("Menuiserie Leroy", "03-03", 600, "sous_traitance", { number: "D-77" }),
    bill("Menuiserie Leroy", "03-28", 600, "sous_traitance", { number: "D-91" }),
  ),
  apart(
    "services",
    "deposit and balance of one sum, one day",
    bill("Menuiserie Leroy", "03-03", 600, "sous_traitance", { number: "D-77" }),
    bill("Menuiserie Leroy", "03-03", 600, "sous_traitance", { number: "D-78" }),
  ),
  apart(
    "services",
    "two repairs at the flat price, a fortnight apart",
    ticket("Cycles du Faubourg", "03-03", 59, "entretien_reparation", { number: "0418" }),
    bill("Cycles du Faubourg", "03-17", 59, "entretien_reparation", { number: "F-88", by: "card" }),
  ),
  apart(
    "services",
    "training for two, one price",
    bill("Centre Formalia", "03-10", 350, "formation", { number: "S-501", ...untaxed }),
    bill("Centre Formalia", "03-10", 350, "formation", { number: "S-502", ...untaxed }),
  ),
  apart(
    "services",
    "domain names: three at one price, one day",
    ...["N-7001", "N-7002", "N-7003"].map((number) =>
      bill("Domaines & Cie", "03-10", 14.4, "services_informatiques", { number, by: "card" }),
    ),
  ),
  apart(
    "services",
    "card reader's fee and its rent",
    bill("Carteo", "03-31", 18, "services_bancaires", { number: "CT-301", ...debited }),
    bill("Carteo", "03-31", 18, "location_materiel", { number: "CT-302", ...debited }),
  ),
];

const shop = "Quincaillerie Merle";
/**
 * Without options a ticket has no number, and the two tickets of two days then differ by the day
 * alone.
 */
const bought = (day: string, total: number, more: More = {}) =>
  ticket(shop, day, total, tool, more);
/**
 * Payment by card stands before the spread, so a caller can replace it. The invoice to pay at 30
 * days relies on this: it passes a transfer and a later day of payment, and with the spread first
 * it would count as paid by card.
 */
const invoiced = (day: string, total: number, number: string, more: More = {}) =>
  bill(shop, day, total, tool, { number, by: "card", ...more });
/**
 * The number is made from the day, so deliveries of two days never share one, and it cannot equal
 * the number of the bill for them.
 */
const delivered = (day: string, total: number) =>
  ticket(shop, day, total, goods, { by: "later", number: `BL ${day}` });

/**
 * The cases try one sign of a double at a time and show that it does not suffice. One number: two
 * parcels share theirs but cost 65 and 40, so 105 is due. One sum: tickets of 10 and 10 and an
 * invoice of 20 are three purchases, 40 in all. One word in two shops' names: the firms still
 * differ. The invoice to pay at 30 days has a card purchase of the same 39 between its own day and
 * its payment, so that purchase does not pay it. With a bill, a credit note under the same number
 * and a new bill, 120 less 120 plus 120 leaves 120.
 */
const shops: readonly Pair[] = [
  apart(
    "shops",
    "two tickets of one shop, one day, one price, numbers",
    bought("03-12", 39, { number: "0931" }),
    bought("03-12", 39, { number: "0944" }),
  ),
  apart("shops", "two tickets of one shop, two days", bought("03-12", 39), bought("03-13", 39)),
  apart(
    "shops",
    "a shop's ticket, and its invoice for another purchase, a week later",
    bought("03-12", 39, { number: "0931" }),
    invoiced("03-19", 39, "F-118"),
  ),
  apart(
    "shops",
    "stamps: a ticket without VAT, and an earlier invoice",
    bill("Poste du Port", "03-03", 27.8, "postaux", { number: "P-7110", by: "card" }),
    ticket("Poste du Port", "03-24", 27.8, "postaux", { ...untaxed, number: "31-88" }),
  ),
  apart(
    "shops",
    "order of two parcels, billed apart",
    invoiced("03-12", 65, "C-90118-1"),
    invoiced("03-12", 65, "C-90118-2"),
  ),
  apart(
    "shops",
    "order of two parcels, one number, two sums",
    invoiced("03-12", 65, "C-90118"),
    invoiced("03-14", 40, "C-90118"),
  ),
  apart(
    "shops",
    "tickets 10 and 10, then the shop's invoice of 20",
    bought("03-05", 10, { number: "0931" }),
    bought("03-12", 10, { number: "1044" }),
    invoiced("03-26", 20, "F-118"),
  ),
  apart(
    "shops",
    "two companies with one name, no SIREN",
    bill("Dupont", "03-12", 120, goods, { number: "F-118" }),
    bill("Dupont", "03-12", 120, "sous_traitance", { number: "YYYY/07" }),
  ),
  apart(
    "shops",
    "two suppliers, one day, price and number",
    bill("Menuiserie Leroy", "03-12", 120, goods, { number: "YYYY-03" }),
    bill("Atelier Nadal", "03-12", 120, goods, { number: "YYYY-03" }),
  ),
  apart(
    "shops",
    "ticket and invoice of two shops with one word in common",
    ticket("Comptoir du Bois", "03-12", 39, tool, { number: "0931" }),
    bill("Comptoir des Peintures", "03-14", 39, tool, { number: "F-118", by: "card" }),
  ),
  apart(
    "shops",
    "ticket and invoice of two shops of one town",
    ticket("Boulangerie de Rouen", "03-12", 39, tool, { number: "0931" }),
    bill("Papeterie de Rouen", "03-14", 39, tool, { number: "F-118", by: "card" }),
  ),
  apart(
    "shops",
    "delivery on account, a card purchase there, the bill",
    delivered("03-05", 200),
    ticket(shop, "03-10", 80, goods, { number: "0931" }),
    bill(shop, "03-31", 200, goods, { number: "F-118" }),
  ),
  apart(
    "shops",
    "delivery on account of the next month, an earlier bill's size",
    bill(shop, "03-31", 200, goods, { number: "F-118" }),
    delivered("04-05", 200),
  ),
  apart(
    "shops",
    "slip of a shop that prints no VAT, invoice there six weeks before, paid",
    invoiced("03-03", 39, "F-118"),
    bought("04-14", 39, { ...untaxed, number: "0931" }),
  ),
  apart(
    "shops",
    "invoice to pay at 30 days, and a card purchase of the same sum",
    invoiced("03-05", 39, "F-118", { by: "transfer", on: "04-04" }),
    bought("03-20", 39, { ...untaxed, number: "0931" }),
  ),
  double(
    "shops",
    "bill, credit note with the bill's number, new bill",
    [
      unpaid(bill(shop, "03-12", 120, goods, { number: "F-118" })),
      unpaid(credit(shop, "03-14", 120, goods, { number: "F-118" })),
      bill(shop, "03-14", 120, goods, { number: "F-121" }),
    ],
    [],
  ),
  apart(
    "shops",
    "two credit notes for two like returns",
    credit(shop, "03-12", 39, goods, { number: "A-31", by: "card" }),
    credit(shop, "03-12", 39, goods, { number: "A-32", by: "card" }),
  ),
];

/**
 * Customer and price are fixed, and the number is made from the day, so each week has its own.
 * Three lessons make 135.
 */
const lesson = (day: string) => sale("Léa Fournel", day, 45, { number: `L-${day}` });

/**
 * These mirror the purchases from the seller's side. Sales of 400, 400 and 800 make 1600, and the
 * sale that is credited and made anew leaves 120 of its three papers. Two customers may share a
 * family name, a price and a day, so a match on part of the name must not join them. The invoice
 * of 120 is for another sale than those in the closing of 540, although both are of one day.
 */
const sales: readonly Pair[] = [
  apart(
    "sales",
    "sold: 400, 400, then 800",
    sale("Librairie du Port", "03-07", 400, { number: "V-11" }),
    sale("Librairie du Port", "03-14", 400, { number: "V-12" }),
    sale("Librairie du Port", "03-31", 800, { number: "V-15" }),
  ),
  double(
    "sales",
    "sold, credited, sold anew",
    [
      unpaid(sale("Librairie du Port", "03-12", 120, { number: "V-11" })),
      unpaid(soldBack("Librairie du Port", "03-14", 120, { number: "AV-2" })),
      sale("Librairie du Port", "03-14", 120, { number: "V-12" }),
    ],
    [],
  ),
  apart(
    "sales",
    "two customers, one price, one day",
    sale("Librairie du Port", "03-12", 120, { number: "V-11" }),
    sale("Garage Petit", "03-12", 120, { number: "V-12" }),
  ),
  apart(
    "sales",
    "two customers of one family",
    sale("Anne Roux", "03-12", 120, { number: "V-11" }),
    sale("Paul Roux", "03-12", 120, { number: "V-12" }),
  ),
  apart(
    "sales",
    "one customer, two invoices of a day",
    sale("Librairie du Port", "03-12", 120, { number: "V-11" }),
    sale("Librairie du Port", "03-12", 120, { number: "V-12" }),
  ),
  apart(
    "sales",
    "lessons at one price, each week",
    lesson("03-05"),
    lesson("03-12"),
    lesson("03-19"),
  ),
  apart(
    "sales",
    "customer pays by card at the till, invoice for another sale",
    closing("Z 0312", "03-12", 540),
    sale("Librairie du Port", "03-12", 120, { number: "V-11" }),
  ),
];

/**
 * Closings have no supplier to compare, so number, day, sum and payer must do. Two closings may
 * bear one number and one day and still differ, as 300 and 420 do, 720 together. Those of 300 and
 * 200 are followed by 500 on the first day of the next month: it is that day's own takings and not
 * the total of the two, so 1000 is due. Where a closing comes from elsewhere than the till, payer
 * and description are given together and name the same source; change one with the other.
 */
const tills: readonly Pair[] = [
  apart(
    "tills",
    "till: noon and evening, both named by the day",
    closing("Z 12/03/YYYY", "03-12", 300),
    closing("Z 12/03/YYYY", "03-12", 420),
  ),
  apart(
    "tills",
    "till: two tills with one count",
    closing("Z 118", "03-12", 300),
    closing("Z 118", "03-12", 420),
  ),
  apart(
    "tills",
    "till: 300, 200, then 500 at a month's start",
    closing("Z 30", "03-30", 300),
    closing("Z 31", "03-31", 200),
    closing("Z 32", "04-01", 500),
  ),
  apart(
    "tills",
    "till: cash of two days, closings without number",
    closing("Clôture 03/YYYY", "03-12", 180, { by: "till" }),
    closing("Clôture 03/YYYY", "03-13", 180, { by: "till" }),
  ),
  apart(
    "tills",
    "shop's month and the web shop's month",
    closing("Caisse 03/YYYY", "03-31", 3000),
    closing("Boutique en ligne 03/YYYY", "03-31", 1200, {
      payer: "VIR WEBPAY",
      data: { description: "Ventes de la boutique en ligne" },
    }),
  ),
  apart(
    "tills",
    "platform: two weeks of one sum",
    closing("S10 03/YYYY", "03-09", 240, {
      payer: "VIR MIAMLIV",
      data: { description: "Relevé Miamliv" },
    }),
    closing("S11 03/YYYY", "03-16", 240, {
      payer: "VIR MIAMLIV",
      data: { description: "Relevé Miamliv" },
    }),
  ),
  apart(
    "tills",
    "till counts the shop, card reader the market",
    closing("Caisse 03/YYYY", "03-31", 3000),
    closing("Carteo 03/YYYY", "03-31", 600, {
      payer: "VIR CARTEO",
      data: { description: "Relevé Carteo" },
    }),
  ),
];

/**
 * Day, sum and payment are fixed, so the number alone separates two fines. The two in use share
 * their first half, and a comparison of the beginning only would join them.
 */
const fine = (number: string) => notice("Amende", "03-10", 90, { number, by: "card" });
/**
 * The data comes after the sum, so a caller that passes data has to write the sum too, as the case
 * with one reference and year does with 312. The default empty object adds no details.
 */
const property = (number: string, day: string, total = 312, data = {}) =>
  notice("CFE", day, total, { number, data });

/**
 * Payslips are built without a number, which leaves the person, the day and the sum. Two contracts
 * in one month pay 600 each, 1200 in all, and differ only by the day; the month's wage and the
 * final settlement share the day and differ by the sum, 2000 and 700. The last case about premises
 * is the hardest of its kind: reference, sum and year are all equal, and only the six months
 * between the two notices show an instalment and a balance, 624 together.
 */
const wagesAndTaxes: readonly Pair[] = [
  apart(
    "wages and taxes",
    "wages: two short contracts in one month",
    payslip("Léo Roux", "03-09", 600),
    payslip("Léo Roux", "03-28", 600),
  ),
  apart(
    "wages and taxes",
    "wages: month, and the final settlement",
    payslip("Léo Roux", "03-31", 2000),
    payslip("Léo Roux", "03-31", 700),
  ),
  apart(
    "wages and taxes",
    "wages: a bonus slip in December",
    payslip("Léo Roux", "12-15", 2000),
    payslip("Léo Roux", "12-19", 500),
  ),
  apart("wages and taxes", "two fines of one day, two vans", fine("4471 8830"), fine("4471 9902")),
  apart(
    "wages and taxes",
    "CFE of two premises",
    property("25 069 4471", "11-10"),
    property("25 076 1180", "11-10"),
  ),
  apart(
    "wages and taxes",
    "CFE: instalment and balance",
    property("25 069 4471", "05-10"),
    property("25 069 9920", "11-10"),
  ),
  apart(
    "wages and taxes",
    "CFE: instalment and balance, one reference and year",
    property("25 069 4471", "05-10", 312, { periode_imposition: "2025" }),
    property("25 069 4471", "11-10", 312, { periode_imposition: "2025" }),
  ),
];

/** What looks like a double, and is none. */
export const noDoubles: readonly Pair[] = [
  ...travel,
  ...subscriptions,
  ...services,
  ...shops,
  ...sales,
  ...tills,
  ...wagesAndTaxes,
];
