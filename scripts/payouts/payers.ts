/*
 * Describes the kinds of payers that a made-up business can have, and draws a plausible few of
 * them. The list holds each kind's bank wording, rhythm, fees and weight; payersOf narrows it to
 * those that fit beside the ones already found, and drawn picks one by weight. Each pick changes
 * what is free for the next, so the draws must run one after the other. Randomness comes from the
 * given Chance alone.
 */
import type { Means } from "../../platform/accounting/records/bank-texts";
import type { Chance } from "../company/chance";
import type { closingDays, rhythms } from "./rhythms";

type Period = keyof typeof closingDays;

/** Who pays out takings, as one meets him. */
export interface Kind {
  /**
   * Also the key by which measure gathers scores, the table finds its rows and the test its
   * floors. Two kinds of one name would be scored as one, and a renamed kind must be renamed in
   * the test too.
   */
  readonly name: string;
  readonly means: Exclude<Means, "insurer">;
  /** Where his customers pay, by the closings that count them. */
  readonly place: "till" | "shop" | "platform";
  /**
   * Must be a key of rhythms, which the compiler checks.
   */
  readonly rhythm: keyof typeof rhythms;
  /** As the bank words it; DAY and NUMBER differ each time. */
  readonly labels: readonly [string, ...string[]];
  /**
   * Tells vouchers and cheques apart in payersOf: two kinds with the same biller are not drawn
   * together there.
   */
  readonly biller: string;
  /** Of a thousand. */
  readonly keeps: readonly [least: number, most: number];
  /** Kept and billed, kept alone, or billed and debited, of a hundred each. */
  readonly fees: readonly [billed: number, silent: number, debited: number];
  /** How often one meets him, beside others of his place. */
  readonly weight: number;
  readonly closes?: readonly [Period, ...Period[]];
  /** Euros of a day, at most. */
  readonly most: number;
}

/**
 * What several kinds share; each adds its own name, rhythm and weight. Without "as const" the
 * labels would widen to a plain array, which Kind refuses because it wants at least one. Of 100
 * euros this one keeps 1.40 to 2.80.
 */
const carteo = {
  means: "card",
  place: "till",
  labels: ["VIR SEPA CARTEO PAIEMENTS NUMBER", "VIR CARTEO PAYOUT NUMBER"],
  biller: "Carteo SAS",
  keeps: [14, 28],
  fees: [50, 50, 0],
  most: 900,
} as const;
const livrami = {
  means: "card",
  place: "platform",
  labels: ["VIR SEPA LIVRAMI SAS NUMBER"],
  biller: "Livrami SAS",
  keeps: [140, 300],
  fees: [100, 0, 0],
  closes: ["week"],
  most: 300,
} as const;
/**
 * Later properties win over the spread ones, so means, place and fees stay those of the platform
 * above, and a change there reaches the marketplaces as well.
 */
const artisania = {
  ...livrami,
  labels: ["VIR ARTISANIA VERSEMENT NUMBER"],
  biller: "Artisania",
  keeps: [65, 160],
  closes: ["month", "month", "half month"],
  most: 150,
} as const;
/**
 * Neither labels nor biller here: each kind that spreads this has to bring its own.
 */
const vouchers = {
  means: "vouchers",
  place: "till",
  keeps: [30, 48],
  fees: [60, 0, 40],
  most: 160,
} as const;

/**
 * The order matters twice: it is that of the table's rows, and it decides which kind a drawn
 * number falls on, so moving an entry changes the businesses that a seed gives.
 */
export const kinds: readonly Kind[] = [
  {
    name: "bank's terminal, next working day",
    means: "card",
    place: "till",
    rhythm: "next working day",
    labels: ["REMISE CB DAY", "REMISE CB NUMBER"],
    biller: "Banque du Port",
    keeps: [5, 14],
    fees: [15, 35, 50],
    weight: 30,
    most: 900,
  },
  {
    ...carteo,
    name: "card service, daily, 2 to 3 days",
    rhythm: "each day, 2 to 3 working days",
    weight: 30,
  },
  { ...carteo, name: "card service, weekly", rhythm: "a week, 4 to 6 days", weight: 20 },
  { ...carteo, name: "card service, monthly", rhythm: "a month, 5 to 10 days", weight: 10 },
  {
    name: "own account, sent when asked",
    means: "card",
    place: "till",
    rhythm: "when asked",
    labels: ["VIR PAYLUNE EUROPE NUMBER"],
    biller: "Paylune",
    keeps: [15, 25],
    fees: [50, 50, 0],
    weight: 12,
    most: 500,
  },
  {
    name: "web cards, each day after 7",
    means: "card",
    place: "shop",
    rhythm: "each day, after 7 to 14",
    labels: ["VIR PAYELO PAYOUT NUMBER"],
    biller: "Payelo",
    keeps: [15, 32],
    fees: [60, 40, 0],
    weight: 20,
    closes: ["month", "month", "month", "week"],
    most: 300,
  },
  { ...livrami, name: "platform, week, 3 days", rhythm: "a week, 3 days", weight: 12 },
  { ...livrami, name: "platform, week, 4 to 8 days", rhythm: "a week, 4 to 8 days", weight: 12 },
  {
    ...artisania,
    name: "marketplace, 2 to 4 weeks",
    rhythm: "two weeks, after delivery",
    weight: 8,
  },
  { ...artisania, name: "marketplace, monthly", rhythm: "a month, 5 to 10 days", weight: 8 },
  {
    ...vouchers,
    name: "vouchers on a card, daily",
    rhythm: "each day, 1 to 2 days",
    labels: ["VIR SWILE NUMBER"],
    biller: "Swile",
    weight: 6,
  },
  {
    ...vouchers,
    name: "vouchers on a card, weekly",
    rhythm: "the Wednesday after the week",
    labels: ["VIR PLUXEE FRANCE NUMBER"],
    biller: "Pluxee France",
    weight: 14,
  },
  {
    ...vouchers,
    name: "vouchers on paper",
    rhythm: "in lots, up to 21 days",
    labels: ["VIR EDENRED FRANCE REMB TR NUMBER"],
    biller: "Edenred France",
    weight: 8,
  },
  {
    name: "cheques, in lots",
    means: "cheque",
    place: "till",
    rhythm: "in lots",
    labels: ["REMISE CHEQUES NUMBER"],
    biller: "",
    keeps: [0, 0],
    fees: [0, 100, 0],
    weight: 20,
    most: 120,
  },
];

/**
 * Picks by weight: a number up to the sum of all weights is drawn, and each weight is taken off
 * until nothing is left. With weights 30, 20 and 10, a 45 leaves 15 after the first and -5 after
 * the second, which is picked. An empty list gives undefined.
 */
function drawn(chance: Chance, among: readonly Kind[]): Kind | undefined {
  let left = chance.between(
    1,
    among.reduce((sum, { weight }) => sum + weight, 0),
  );
  return among.find(({ weight }) => {
    left -= weight;
    return left <= 0;
  });
}

/** One to three of them; vouchers and cheques are taken where cards are. */
export function payersOf(chance: Chance): readonly Kind[] {
  // The first one is a card payer, as nobody has a till yet that vouchers or cheques could need.
  // Cards at a till have 102 of the 162 in weight here.
  const mostly = kinds.filter(({ means }) => means === "card");
  const found: Kind[] = [];
  for (let count = chance.oneOf([1, 2, 2, 3, 3]); count > 0; count -= 1) {
    const hasTill = found.some(({ place }) => place === "till");
    // At most one card payer for each place. After a web shop's cards, only cards at a till or on
    // a platform are free; once there is a till, vouchers and cheques join them, each biller once.
    const free = (found.length > 0 ? kinds : mostly).filter(({ means, place, biller }) =>
      means === "card"
        ? found.every((one) => one.means !== "card" || one.place !== place)
        : hasTill && found.every((one) => one.biller !== biller),
    );
    const next = drawn(chance, free);
    if (next) found.push(next);
  }
  return found;
}
