/*
 * Lists pairs of papers in which one thing is told twice, such as a bill and its reminder, a lunch
 * and its card slip, or single closings and the month's. Small functions fix shop, price or
 * category, so that a case shows little more than what differs between the two sides. `again` sets
 * one paper against the others that repeat it; `double` takes lists on both sides and, where
 * needed, the bank's own lines. The lists of cases are joined at the end into `doubles`.
 */
import { asCategory } from "../../platform/accounting/testing/tellings";
import { withoutReceipt } from "./no-doubles";
import { double, type Pair } from "./pairs";
import {
  bill,
  closing,
  credit,
  explained,
  type More,
  notice,
  payslip,
  sale,
  type Told,
  ticket,
  unpaid,
} from "./papers";

/**
 * Bank lines further down spell this name out in capitals, and cases with a misread or cut name
 * play on it, so a new name has to be carried over there too.
 */
const shop = "Quincaillerie Merle";
const tool = "petit_materiel";
const goods = "achat_marchandises";
const untaxed = { vat: 0 };
const byOwner = { by: "owner" } as const;
const byCard = { by: "card" } as const;

/** The second one tells of the first again. */
const again = (kind: string, name: string, told: Told, ...others: readonly Told[]): Pair =>
  double(kind, name, [told], others);

/**
 * 120 euros on 12 March unless told otherwise: days are written month first, so "03-12" goes with
 * "Facture 12/03/YYYY". `more` is spread after the number and so can replace it.
 */
const invoiced = (number: string, day = "03-12", more: More = {}, name = shop) =>
  bill(name, day, 120, goods, { number, ...more });
/**
 * Without a number the key is left out altogether rather than set to undefined, as for a ticket on
 * which none was read.
 */
const bought = (number: string | undefined, day = "03-12", more: More = {}) =>
  ticket(shop, day, 39, tool, { ...(number && { number }), ...more });
/**
 * The number is free text, so it can name the month as "Quittance 03/YYYY" or "Loyer mars YYYY"
 * does, while landlord, price and use stay the same.
 */
const rent = (number: string, day = "03-01") =>
  bill("SCI des Quais", day, 600, "loyer", {
    number,
    data: { rent_details: { local_type: "commercial" } },
  });

/**
 * Within a pair the amount stays the same, 120, 600 or 39 euros, and what may differ is the
 * number, the day or the name: F-YYYY-118 becomes F-YYYY-113, or 12 March becomes 17 March. How it
 * was paid is given to both sides alike, except where the first is not paid yet.
 */
const photographs: readonly Pair[] = [
  again("photographed twice", "photographed twice", invoiced("F-118"), invoiced("F-118")),
  again(
    "photographed twice",
    "photographed twice, no number",
    invoiced("Facture 03/YYYY"),
    invoiced("Facture 03/YYYY"),
  ),
  again(
    "photographed twice",
    "photographed twice, two short names",
    rent("Quittance 03/YYYY"),
    rent("Loyer mars YYYY"),
  ),
  again(
    "photographed twice",
    "twice, one digit misread",
    invoiced("F-YYYY-118"),
    invoiced("F-YYYY-113"),
  ),
  again(
    "photographed twice",
    "twice, one digit misread, not paid yet",
    unpaid(invoiced("F-YYYY-118")),
    invoiced("F-YYYY-113"),
  ),
  again(
    "photographed twice",
    "twice, one digit misread, the owner's card",
    invoiced("F-YYYY-118", "03-12", byOwner),
    invoiced("F-YYYY-113", "03-12", byOwner),
  ),
  again("photographed twice", "twice, O for 0", invoiced("FO-YYYY-10"), invoiced("F0-YYYY-1O")),
  again("photographed twice", "twice, day misread", invoiced("F-118"), invoiced("F-118", "03-17")),
  again(
    "photographed twice",
    "twice, day misread, no number",
    invoiced("Facture 12/03/YYYY"),
    invoiced("Facture 17/03/YYYY", "03-17"),
  ),
  again(
    "photographed twice",
    "twice, brand and company, no number",
    invoiced("Facture 03/YYYY", "03-12", {}, "Au Bon Clou"),
    invoiced("Facture 03/YYYY", "03-12", {}, "Merle Distribution SAS"),
  ),
  again(
    "photographed twice",
    "twice, name misread",
    invoiced("F-118"),
    invoiced("F-118", "03-12", {}, "Quincaillerie Merlé et Fils"),
  ),
  again("photographed twice", "ticket photographed twice", bought("0931"), bought("0931")),
  again(
    "photographed twice",
    "ticket photographed twice, no number",
    bought(undefined),
    bought(undefined),
  ),
  again(
    "photographed twice",
    "ticket photographed twice, one digit misread, from the till",
    bought("0931", "03-12", { by: "till" }),
    bought("0937", "03-12", { by: "till" }),
  ),
  again(
    "photographed twice",
    "ticket twice, day misread, the owner's card",
    bought("0931", "03-12", byOwner),
    bought("0931", "03-17", byOwner),
  ),
  again(
    "photographed twice",
    "credit note photographed twice, number misread",
    credit(shop, "03-12", 39, goods, { number: "A-31" }),
    credit(shop, "03-12", 39, goods, { number: "A-37" }),
  ),
];

const meal = { meal_details: { meal_context: "client" } };
const eaten = (name: string, total: number, more: More = {}) =>
  ticket(name, "03-12", total, "receptions", { vat: 10, data: meal, ...more });
/**
 * Here `untaxed` is spread after `more`, the other way round than for the bill, so a slip keeps a
 * VAT of 0 whatever a case hands in.
 */
const slip = (name: string, total: number, more: More = {}) =>
  ticket(name, "03-12", total, "receptions", { data: meal, ...more, ...untaxed });
const cabin = "Le Cabanon";

/**
 * The fuller paper comes first, even where it was written later: the invoice of 03-30 stands
 * before its ticket of 03-04. Prices agree but for the tip, where the bill has 32 euros and the
 * slip 35. Numbers don't join the two, since a slip bears its own, such as 004512 beside the
 * bill's 0931.
 */
const slips: readonly Pair[] = [
  again(
    "bill and slip",
    "restaurant: bill and card slip, both as tickets",
    eaten(cabin, 32, { number: "0931" }),
    slip(cabin, 32, { number: "004512" }),
  ),
  again(
    "bill and slip",
    "restaurant: bill and card slip, both with numbers, the owner's card",
    eaten(cabin, 32, { number: "0931", ...byOwner }),
    slip(cabin, 32, { number: "004512", ...byOwner }),
  ),
  again(
    "bill and slip",
    "restaurant: bill and card slip, no numbers, the owner's card",
    eaten(cabin, 32, byOwner),
    slip(cabin, 32, byOwner),
  ),
  again(
    "bill and slip",
    "restaurant: bill and slip, one number only, slip last",
    eaten(cabin, 32, { number: "0931", ...byOwner }),
    slip(cabin, 32, byOwner),
  ),
  again(
    "bill and slip",
    "restaurant: slip names the company, bill the sign",
    eaten(cabin, 32, { number: "0931", ...byOwner }),
    slip("SARL Dune et Fils", 32, { number: "004512", ...byOwner }),
  ),
  again(
    "bill and slip",
    "restaurant: slip with a tip, the owner's card",
    eaten(cabin, 32, { number: "0931", ...byOwner }),
    slip(cabin, 35, { number: "004512", ...byOwner }),
  ),
  again(
    "bill and slip",
    "invoice and its card slip",
    invoiced("F-118", "03-12", byCard),
    ticket(shop, "03-12", 120, goods, { ...untaxed, number: "004512" }),
  ),
  again(
    "bill and slip",
    "invoice and its card slip, name cut off",
    invoiced("F-118", "03-12", byCard),
    ticket("QUINCAIL MERL", "03-12", 120, goods, { ...untaxed, number: "004512" }),
  ),
  again(
    "bill and slip",
    "ticket, and the invoice asked for at the month's end, the owner's card",
    bill(shop, "03-30", 39, tool, { number: "F-118", ...byOwner }),
    bought("0931", "03-04", byOwner),
  ),
  again(
    "bill and slip",
    "ticket, and its invoice three weeks later, paid by the bank",
    bill(shop, "03-25", 39, tool, { number: "F-118", ...byCard, on: "03-05" }),
    bought("0931", "03-04"),
  ),
  again(
    "bill and slip",
    "train: ticket and receipt of payment",
    ticket("Rail Express", "03-04", 45, "deplacements", {
      vat: 10,
      number: "QX7T2L",
      data: { transport_details: { transport_type: "train" } },
    }),
    ticket("Rail Express", "03-04", 45, "deplacements", {
      ...untaxed,
      number: "004512",
      data: { transport_details: { transport_type: "train" } },
    }),
  ),
];

const software = (number: string) =>
  bill("Nuage Logiciels", "03-04", 24, "abonnement_logiciel", { number, ...byCard });
/**
 * Serves for single bills and for the statement that adds them up, which then looks like one more
 * bill: 300 and 200, then 500 at the month's end.
 */
const listed = (number: string, total: number, day = "03-31") =>
  bill(shop, day, total, goods, { number });
/**
 * Both copies bear one number, 1004 2218, so a case can change the name or the day and leave the
 * number as the link.
 */
const portal = (name: string, day: string) =>
  bill(name, day, 84, "energie", { number: "1004 2218", by: "debit" });

/**
 * The second telling may have another price here, or be no paper at all. One reminder asks 160,
 * which is 120 and 40 of fees; the corrected payslip has 2000 instead of 2100. Where one bill of a
 * statement never came, the bank's lines of 300 and 200 are given by hand, as the bill at hand
 * explains just 300 of the 500. A bank line can also be the earlier one: 120 euros leave on 05-28
 * for a bill of 06-04.
 */
const repeated: readonly Pair[] = [
  again(
    "told again",
    "subscription: invoice and receipt of payment",
    software("A-5521"),
    ticket("Nuage Logiciels", "03-04", 24, "abonnement_logiciel", { number: "R-2219-7730" }),
  ),
  again(
    "told again",
    "subscription: invoice and receipt, both read as invoices",
    software("A-5521"),
    software("R-2219-7730"),
  ),
  again("told again", "reminder", invoiced("F-118"), invoiced("F-118", "04-20")),
  again(
    "told again",
    "reminder with 40 euros of fees",
    invoiced("F-118"),
    bill(shop, "04-20", 160, goods, { number: "F-118" }),
  ),
  again(
    "told again",
    "order's confirmation and invoice, web shop",
    invoiced("F-118", "03-14", byCard),
    invoiced("C-90118", "03-12", byCard),
  ),
  double(
    "told again",
    "statement of account with two bills",
    [listed("F-118", 300, "03-05"), listed("F-124", 200, "03-12")],
    [listed("Relevé 03/YYYY", 500)],
  ),
  double(
    "told again",
    "statement of account, one of its bills never came",
    [listed("F-118", 300, "03-05")],
    [listed("Relevé 03/YYYY", 500)],
    [
      ["03-10", "VIR SEPA QUINCAILLERIE MERLE", -300],
      ["03-17", "VIR SEPA QUINCAILLERIE MERLE", -200],
    ],
  ),
  again(
    "told again",
    "by post and by portal, two names",
    portal("Énergie du Littoral", "03-04"),
    portal("EDL Services SA", "03-04"),
  ),
  again(
    "told again",
    "by post and by portal, the portal's copy bears its day",
    portal("Énergie du Littoral", "03-04"),
    portal("Énergie du Littoral", "03-09"),
  ),
  again(
    "told again",
    "payment told without its bill, which is written a week later",
    unpaid(invoiced("F-118", "06-04", byCard)),
    explained(["05-28", "CB QUINCAILLERIE MERLE", -120], withoutReceipt),
  ),
  again(
    "told again",
    "rent told from the bank, and its receipt of the month's end",
    unpaid(rent("Quittance 05/YYYY", "05-31")),
    explained(["05-06", "VIR SEPA SCI DES QUAIS", -600], asCategory("loyer")),
  ),
  again(
    "told again",
    "tax notice, and its reminder",
    notice("CFE", "11-10", 312, { number: "25 069 4471" }),
    notice("CFE", "12-20", 312, { number: "250694471" }),
  ),
  again(
    "told again",
    "payslip, and the corrected one",
    payslip("Léo Roux", "03-31", 2100),
    payslip("Léo Roux", "03-31", 2000),
  ),
];

/**
 * `more` replaces the default as a whole: a case that passes `byCard` no longer has "later". The
 * number is made from the day, "BL 03-05", so two notes of one day would share it.
 */
const note = (day: string, total: number, more: More = { by: "later" }) =>
  ticket(shop, day, total, goods, { number: `BL ${day}`, ...more });
/**
 * Bears no number; two of 12.40 make the badge's bill of 24.80.
 */
const toll = (day: string, total: number) =>
  ticket("Autoroute du Littoral", day, total, "deplacements");
const van = { fuel_details: { fuel_type: "gazole", vehicle_type: "vu", is_company_vehicle: true } };
/**
 * At 60 euros each, two of these add up to the fuel card's invoice of 120.
 */
const fuel = (day: string) =>
  ticket("Station du Rond-Point", day, 60, "carburant_vehicule", { data: van });
/**
 * 42 and 32 make 74, the fixed total of the sheet below and of the bank's line that pays it back;
 * change one price and both of those must follow.
 */
const spent = [
  ticket(cabin, "04-03", 42, "receptions", { vat: 10, number: "0931", data: meal, ...byOwner }),
  ticket(shop, "04-10", 32, tool, { number: "1044", ...byOwner }),
];
const sheet = (name: string, more: More = byOwner) =>
  ticket(name, "04-30", 74, "divers", { ...untaxed, number: "Note de frais avril", ...more });

/**
 * The single paper often equals the sum of the others, as 300 and 200 make 500. With the lost
 * delivery it doesn't: 300 and 150 leave 50 euros open. In the last two cases the sides are
 * swapped, the tickets coming first and the sheet that repeats them second.
 */
const lists: readonly Pair[] = [
  again(
    "lists",
    "deliveries on account and their bill",
    listed("F-118", 500),
    note("03-05", 300),
    note("03-12", 200),
  ),
  again(
    "lists",
    "deliveries read as paid by the bank, one lost, and their bill",
    listed("F-118", 500),
    note("03-05", 300, byCard),
    note("03-12", 150, byCard),
  ),
  again(
    "lists",
    "one delivery read as a bill, and its bill",
    listed("F-118", 200),
    bill(shop, "03-05", 200, goods, { number: "BL 2207" }),
  ),
  again(
    "lists",
    "fuel card: tickets and the month's invoice of another name",
    bill("Carte Flotte Pro", "03-31", 120, "carburant_vehicule", {
      number: "CF-9012",
      by: "debit",
      data: van,
    }),
    fuel("03-05"),
    fuel("03-19"),
  ),
  again(
    "lists",
    "toll: tickets, and the badge's bill",
    bill("Autoroute du Littoral", "03-31", 24.8, "deplacements", { number: "T-881", by: "debit" }),
    toll("03-04", 12.4),
    toll("03-18", 12.4),
  ),
  double(
    "lists",
    "owner's list of expenses paid back by the bank, and its tickets",
    spent,
    [sheet("Camille Lumen", byCard)],
    [["05-02", "VIR SEPA CAMILLE LUMEN NOTE DE FRAIS", -74]],
  ),
  double("lists", "list of expenses in one sheet, tickets read one by one, an employee's", spent, [
    sheet("Léo Roux"),
  ]),
];

const month = (number: string, day: string, total: number, more: More & { payer?: string } = {}) =>
  closing(number, day, total, more);
/**
 * Shared by the weeks and the month, so that payer and description match and just number, day and
 * sum differ: 240 and 300 against 540.
 */
const platform = { payer: "VIR MIAMLIV", data: { description: "Relevé Miamliv" } };

/**
 * An equal sum isn't what makes a double here: the terminal's slip repeats the 540 of the closing,
 * while the customer's invoice of 120 is a part of it.
 */
const sales: readonly Pair[] = [
  again(
    "sales",
    "own invoice, sent and scanned",
    sale("Librairie du Port", "03-12", 120, { number: "V-11" }),
    sale("Librairie du Port", "03-12", 120, { number: "V-11" }),
  ),
  again(
    "sales",
    "own quote read as an invoice",
    sale("Librairie du Port", "03-20", 120, { number: "V-11" }),
    sale("Librairie du Port", "03-03", 120, { number: "D-YYYY-07" }),
  ),
  again(
    "sales",
    "closing photographed twice",
    closing("Z 118", "03-12", 540),
    closing("Z 118", "03-12", 540),
  ),
  again(
    "sales",
    "closing photographed and printed, its number read in two ways",
    closing("Z n° 152", "03-12", 540),
    closing("Z152", "03-12", 540),
  ),
  double(
    "sales",
    "closings, and the month's",
    [closing("Z 0305", "03-05", 300), closing("Z 0306", "03-06", 240)],
    [month("Caisse 03/YYYY", "03-31", 540)],
  ),
  again(
    "sales",
    "closing, and the terminal's slip of the day",
    closing("Z 118", "03-12", 540),
    closing("Télécollecte 0077", "03-12", 540, { data: { description: "Télécollecte" } }),
  ),
  again(
    "sales",
    "customer paid at the till, and has an invoice",
    closing("Z 118", "03-12", 540),
    sale("Librairie du Port", "03-12", 120, {
      number: "V-11",
      data: { settlement_channel: "bank" },
    }),
  ),
  double(
    "sales",
    "platform: weeks, and the month",
    [
      closing("S10 03/YYYY", "03-09", 240, platform),
      closing("S11 03/YYYY", "03-16", 300, platform),
    ],
    [month("Miamliv 03/YYYY", "03-31", 540, platform)],
  ),
];

/** One thing that is told twice. */
export const doubles: readonly Pair[] = [...photographs, ...slips, ...repeated, ...lists, ...sales];
