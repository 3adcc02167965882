/*
 * Builds groups of like papers in which some tell of the same thing, together with the right
 * answer for each. Small functions make papers that look alike, often at a fixed price, and
 * `group` takes them sorted by thing, the best paper of each first. From this order it works out
 * which papers count, what each one tells of and what the bank moved. The lists of cases are
 * joined at the end into `groups`.
 */
import type { Movement } from "../../platform/accounting/testing/tellings";
import {
  bill,
  closing,
  credit,
  type More,
  notice,
  payslip,
  sale,
  type Told,
  ticket,
} from "./papers";

/** Three or more papers at one price, some of which tell of the same. */
export interface Group {
  readonly name: string;
  readonly kind: string;
  readonly papers: readonly Told[];
  /** Those that the books should hold. */
  readonly counted: readonly Told[];
  /** Which of these each paper tells of. */
  readonly tells: ReadonlyMap<Told, readonly Told[]>;
  /** What the bank moved for them. */
  readonly moved: readonly Movement[];
}

/** All papers of one thing, the one that tells it best first. */
type Papers = readonly [Told, ...Told[]];

/** `list` adds up the first two things. */
export function group(kind: string, name: string, things: readonly Papers[], list?: Told): Group {
  // The first paper of a thing stands for it, so a case that put a slip before its bill would have
  // the slip counted.
  const counted = things.map(([best]) => best);
  // Keys are the paper objects themselves, not their contents. Of a fill told once and a lunch
  // told by bill and slip, the fill points to itself, and bill and slip both point to the bill.
  // The same object put in twice would leave one entry, and so one paper.
  const tells = new Map(
    things.flatMap((papers) => papers.map((one) => [one, papers.slice(0, 1)] as const)),
  );
  // The list tells of the first two things and is not counted itself. A third bill, even at the
  // list's own sum, has to stand after them.
  if (list) tells.set(list, counted.slice(0, 2));
  // `moved` is gathered from counted papers alone, so a photograph or a slip adds no second
  // payment, and a counted paper without a movement adds none.
  return {
    name,
    kind,
    papers: [...tells.keys()],
    counted,
    tells,
    moved: counted.flatMap(({ moved }) => (moved ? [moved] : [])),
  };
}

/** Photographed once more. */
const again = (told: Told): Told => ({ ...told });
/**
 * Without a copy both entries would be one object, and the map in `group` would keep a single
 * paper.
 */
const twice = (told: Told): Papers => [told, again(told)];

const untaxed = { vat: 0 } as const;
const byOwner = { by: "owner" } as const;
const byCard = { by: "card" } as const;
const debited = { by: "debit" } as const;

const van = { fuel_details: { fuel_type: "gazole", vehicle_type: "vu", is_company_vehicle: true } };
/**
 * 50 euros at one station each time; without a number, the day is all that tells two fills apart.
 */
const fuel = (day: string, number?: string) =>
  ticket("Station du Rond-Point", day, 50, "carburant_vehicule", {
    data: van,
    ...(number && { number }),
  });
const meal = { meal_details: { meal_context: "client" } };
const cabin = "Le Cabanon";
const lunch = (day: string, number?: string, more: More = {}) =>
  ticket(cabin, day, 32, "receptions", { vat: 10, data: meal, ...(number && { number }), ...more });
/**
 * Same place and price as the bill, but a number of its own and, as `untaxed` is spread last, a
 * VAT of 0 in any case.
 */
const slip = (day: string, number: string, more: More = {}) =>
  ticket(cabin, day, 32, "receptions", { data: meal, number, ...more, ...untaxed });
const bread = (day: string, number: string) =>
  bill("Boulangerie Vidal", day, 44, "achat_marchandises", { number, vat: 5.5, ...byCard });
const stay = (day: string, number: string) =>
  bill("Hôtel du Port", day, 96, "hebergement", { number, vat: 10, ...byCard });
const parking = (day: string) => ticket("Parking des Halles", day, 8, "deplacements");

/**
 * Each group has two things and three papers: one thing is told once, the other twice. Two fills
 * of 50 and a double should leave 100 euros in the books, not 150. In the last case the double has
 * lost its number, and its day, 03-05, ties it to 1207 rather than to 1182.
 */
const bought: readonly Group[] = [
  group("bought twice", "fuel: the later ticket twice", [[fuel("03-03")], twice(fuel("03-05"))]),
  group("bought twice", "fuel: the first ticket twice, numbers", [
    twice(fuel("03-03", "1182")),
    [fuel("03-12", "1340")],
  ]),
  group("bought twice", "lunch: the later ticket twice", [[lunch("03-03")], twice(lunch("03-05"))]),
  group("bought twice", "lunch: two on one day, one twice, numbers", [
    [lunch("03-05", "0931")],
    twice(lunch("03-05", "0944")),
  ]),
  group("bought twice", "bread: the later bill twice", [
    [bread("03-03", "B-210")],
    twice(bread("03-06", "B-223")),
  ]),
  group("bought twice", "hotel: two stays, the first invoice twice", [
    twice(stay("03-04", "F-118")),
    [stay("03-11", "F-131")],
  ]),
  group("bought twice", "parking: next day, the later ticket twice", [
    [parking("03-04")],
    twice(parking("03-05")),
  ]),
  group("bought twice", "lunch: the owner's card, the later ticket twice", [
    [lunch("03-03", "0931", byOwner)],
    twice(lunch("03-05", "0977", byOwner)),
  ]),
  group("bought twice", "fuel: the second photograph without its number", [
    [fuel("03-03", "1182")],
    [fuel("03-05", "1207"), fuel("03-05")],
  ]),
];

/**
 * From two to four things. The four lunches hold no double at all: same place, same 32 euros, four
 * days in a row, and all four count.
 */
const more: readonly Group[] = [
  group("three or more", "three fills and a double", [
    [fuel("03-03")],
    [fuel("03-05")],
    twice(fuel("03-09")),
  ]),
  group("three or more", "two fills, each twice", [twice(fuel("03-03")), twice(fuel("03-05"))]),
  group("three or more", "one fill three times, and another", [
    [fuel("03-03"), again(fuel("03-03")), again(fuel("03-03"))],
    [fuel("03-06")],
  ]),
  group("three or more", "two bakers' bills, each twice", [
    twice(bread("03-03", "B-210")),
    twice(bread("03-06", "B-223")),
  ]),
  group("three or more", "four lunches", [
    [lunch("03-03")],
    [lunch("03-04")],
    [lunch("03-05")],
    [lunch("03-06")],
  ]),
];

/**
 * Two lines are billed on one day at one price, so the number alone tells M-40117 from B-99120.
 */
const phone = (number: string, day = "03-02") =>
  bill("Télécom Horizon", day, 35.99, "telecom", { number, ...debited });
const lease = (number: string, day = "03-01") =>
  bill("Locamat", day, 210, "location_materiel", { number, ...debited });
const office = { rent_details: { local_type: "commercial" } };
const rent = (number: string, day: string) =>
  bill("SCI des Quais", day, 600, "loyer", { number, data: office });
const cleaner = (number: string, day: string) =>
  bill("Net Azur", day, 180, "entretien_reparation", { number });
const software = (number: string, day: string) =>
  bill("Nuage Logiciels", day, 24, "abonnement_logiciel", { number, ...byCard });

/**
 * A like number doesn't settle it. The cleaner's F-118 comes again as a reminder on 04-02, three
 * days before the new bill F-131, and is still one bill; the phone's C 7004418 stands on three
 * bills that all count, as it is the customer's number.
 */
const monthly: readonly Group[] = [
  group("each month", "two phone lines, one bill twice", [
    [phone("M-40117")],
    twice(phone("B-99120")),
  ]),
  group("each month", "two phone lines, one bill twice, next month's", [
    [phone("M-40117")],
    twice(phone("B-99120")),
    [phone("M-40998", "04-02")],
  ]),
  group("each month", "two leased machines, one bill twice", [
    [lease("LC-2201")],
    twice(lease("LC-2207")),
  ]),
  group("each month", "a bill, its reminder, next month's bill", [
    [cleaner("F-118", "03-05"), cleaner("F-118", "04-02")],
    [cleaner("F-131", "04-05")],
  ]),
  group("each month", "a bill, its reminder under its own day, next month's bill", [
    [cleaner("F-118", "03-05"), cleaner("F-118", "03-25")],
    [cleaner("F-131", "04-05")],
  ]),
  group("each month", "rents without number, the later one twice", [
    [rent("Quittance 03/YYYY", "03-01")],
    twice(rent("Quittance 04/YYYY", "04-01")),
  ]),
  group("each month", "two months of software, each with its receipt", [
    [
      software("A-5521", "03-04"),
      ticket("Nuage Logiciels", "03-04", 24, "abonnement_logiciel", { number: "R-2219" }),
    ],
    [
      software("A-5633", "04-04"),
      ticket("Nuage Logiciels", "04-04", 24, "abonnement_logiciel", { number: "R-2304" }),
    ],
  ]),
  group("each month", "three months of phone, on which the customer's number was read", [
    [phone("C 7004418")],
    [phone("C 7004418", "04-02")],
    [phone("C 7004418", "05-02")],
  ]),
];

/**
 * Where the second lunch has nothing but its slip, the slip itself is the best paper and counts;
 * its copy tells of it.
 */
const slips: readonly Group[] = [
  group("bill and slip", "two lunches, the slip of the later one", [
    [lunch("03-03", "0931")],
    [lunch("03-05", "0977"), slip("03-05", "004512")],
  ]),
  group("bill and slip", "two lunches, the slip of the first one", [
    [lunch("03-03", "0931"), slip("03-03", "004512")],
    [lunch("03-05", "0977")],
  ]),
  group("bill and slip", "two lunches of one day, one slip", [
    [lunch("03-05", "0931")],
    [lunch("03-05", "0977"), slip("03-05", "004512")],
  ]),
  group("bill and slip", "two lunches, the second has only its slip, which came twice", [
    [lunch("03-03", "0931")],
    twice(slip("03-05", "004512")),
  ]),
  group("bill and slip", "two lunches, each with its slip", [
    [lunch("03-03", "0931"), slip("03-03", "004512")],
    [lunch("03-05", "0977"), slip("03-05", "004633")],
  ]),
  group("bill and slip", "two stays by invoice, the slip of the later one", [
    [stay("03-04", "F-118")],
    [stay("03-11", "F-131"), ticket("Hôtel du Port", "03-11", 96, "hebergement", untaxed)],
  ]),
];

const merchant = (number: string, day: string, total: number) =>
  bill("Quincaillerie Merle", day, total, "achat_marchandises", { number });

/**
 * The last argument is the list: 300 and 200 make 500, 200 and 200 make 400. A bill that came
 * twice is added once. The other bill of 500 stands third, so the list doesn't claim it.
 */
const lists: readonly Group[] = [
  group(
    "lists",
    "two bills, their list, and another bill of its sum",
    [
      [merchant("F-118", "03-05", 300)],
      [merchant("F-124", "03-12", 200)],
      [merchant("F-160", "04-08", 500)],
    ],
    merchant("Relevé 03/YYYY", "03-31", 500),
  ),
  group(
    "lists",
    "two bills at one price, and their list",
    [[merchant("F-118", "03-05", 200)], [merchant("F-124", "03-12", 200)]],
    merchant("Relevé 03/YYYY", "03-31", 400),
  ),
  group(
    "lists",
    "two bills, one of them twice, and their list",
    [[merchant("F-118", "03-05", 300)], twice(merchant("F-124", "03-12", 200))],
    merchant("Relevé 03/YYYY", "03-31", 500),
  ),
];

const sold = (number: string, day: string) => sale("Librairie du Port", day, 120, { number });
const goods = "achat_marchandises";

/**
 * What separates the two things changes by case: a day between two closings of 540, or the
 * customer between two invoices of 120 that bear the same day.
 */
const others: readonly Group[] = [
  group("others", "two like sales, one invoice scanned again", [
    [sold("V-11", "03-05")],
    twice(sold("V-14", "03-12")),
  ]),
  group("others", "two like returns, one credit note twice", [
    [credit("Quincaillerie Merle", "03-05", 39, goods, { number: "A-31" })],
    twice(credit("Quincaillerie Merle", "03-12", 39, goods, { number: "A-37" })),
  ]),
  group("others", "two days of a till with one sum, one closing twice", [
    [closing("Z 118", "03-12", 540)],
    twice(closing("Z 119", "03-13", 540)),
  ]),
  group("others", "two months of wages, one payslip twice", [
    [payslip("Léo Roux", "03-31", 2000)],
    twice(payslip("Léo Roux", "04-30", 2000)),
  ]),
  group("others", "two quarters of a tax at one amount, one notice twice", [
    [notice("Taxe sur les salaires", "03-10", 315, { number: "25 069 4471" })],
    twice(notice("Taxe sur les salaires", "06-10", 315, { number: "25 069 5502" })),
  ]),
  group("others", "two customers at one price, one invoice scanned again", [
    [sale("Épicerie Balzac", "03-12", 120, { number: "V-13" })],
    twice(sold("V-14", "03-12")),
  ]),
];

export const groups: readonly Group[] = [
  ...bought,
  ...more,
  ...monthly,
  ...slips,
  ...lists,
  ...others,
];
