/*
 * Plain data on how different businesses sell, plus one test on how a customer paid. A trade joins
 * what adds up its sales with the groups of customers who get invoices, and the entries of
 * `trades` are built by spreading shared bases and replacing what differs. The spread is shallow,
 * so a replaced list takes the place of the whole old one. `isPaidThere` stands apart from this
 * data: `answerTo` uses it when a question is about how an invoice was paid.
 */
import type { Habit, Way } from "./told";

/** Paid where it was sold: what of it a source can count at all depends on whether it takes cash. */
export const isPaidThere = (way: Way) => way === "card" || way === "cash" || way === "cheque";

/** What adds up sales. */
export interface SourceKind {
  /**
   * Entries that spread `till` without replacing this keep its label; the hotel with two tills
   * gives each its own.
   */
  readonly own: string;
  /**
   * In `trades`, "reader" and "export" come with a `service`, "closings" and "receipts" without
   * one; the type doesn't enforce this.
   */
  readonly paper: "closings" | "receipts" | "reader" | "export";
  readonly habit: Habit;
  /** Who pays out its cards; else the bank's own terminal does. */
  readonly service?: string;
  /** Sales without an invoice, each month. */
  readonly others: readonly [least: number, most: number];
  /**
   * Least first: the labels only name the positions, and the type accepts them reversed.
   */
  readonly prices: readonly [least: number, most: number];
  /**
   * Never empty, and repeats carry weight: an even pick from card, card, cash gives card two times
   * in three.
   */
  readonly ways: readonly [Way, ...Way[]];
}

/**
 * One group of customers who are billed; a trade may have several, each with its own amounts and
 * ways to pay.
 */
export interface Customers {
  readonly are: "people" | "firms";
  /**
   * A least of 0 allows for none at all, as with the hotel's firms.
   */
  readonly count: readonly [least: number, most: number];
  readonly prices: readonly [least: number, most: number];
  /**
   * Of the campsite's ways, other terminal and transfer, none passes `isPaidThere`.
   */
  readonly ways: readonly [Way, ...Way[]];
  /** Half of them pay a part weeks before. */
  readonly bookAhead?: true;
  /** They buy several times, and are billed for it at the month's end. */
  readonly isMonthly?: true;
}

export interface Trade {
  readonly kind: string;
  /**
   * `Sale` has the same distinction in `isService`, by which `vatDue` takes VAT when goods are
   * sold but when services are paid.
   */
  readonly sells: "goods" | "services";
  /** As its invoices call it. */
  readonly what: string;
  /**
   * VAT in percent. Where there are two, as for the restaurant, sales of one trade can differ in
   * rate.
   */
  readonly rates: readonly [number, ...number[]];
  readonly sources: readonly [SourceKind, ...SourceKind[]];
  /**
   * May be empty: in `trades` that is so just where `beside` is set.
   */
  readonly billed: readonly Customers[];
  /** Two papers tell of the same sales, though nobody gets an invoice. */
  readonly beside?: "debits" | "platform in the till" | "platform";
}

/**
 * Base for most sources. Several trades hold this very object and not a copy, so its identity
 * doesn't tell their tills apart.
 */
const till: SourceKind = {
  own: "Clients du magasin",
  paper: "closings",
  habit: "all",
  others: [4, 8],
  prices: [8, 60],
  ways: ["card", "card", "cash"],
};

/**
 * `Omit` makes each entry that spreads this add its own `kind` and `sources`; the two that do so
 * differ in the paper of their till.
 */
const optician: Omit<Trade, "kind" | "sources"> = {
  sells: "goods",
  what: "Équipement optique",
  rates: [20],
  billed: [
    { are: "people", count: [4, 7], prices: [180, 620], ways: ["insured", "insured", "card"] },
  ],
};
/**
 * Without `as const`, `are` would widen to string and the pairs to arrays of numbers, and neither
 * would fit `Customers`.
 */
const firms = { are: "firms", count: [1, 3], prices: [150, 900], ways: ["transfer"] } as const;
/**
 * Two groups of firms, 2 to 4 by card and 0 to 2 by transfer, so 2 to 6 together.
 */
const trainer: Omit<Trade, "kind" | "sources"> = {
  sells: "services",
  what: "Formation",
  rates: [20],
  billed: [
    { are: "firms", count: [2, 4], prices: [60, 480], ways: ["card"] },
    { ...firms, count: [0, 2] },
  ],
};
/**
 * Spread again with `habit` "none" for the trainer whose export leaves out firms; all else stays
 * equal between the two.
 */
const shopOnline: SourceKind = {
  own: "Clients de la boutique en ligne",
  paper: "export",
  habit: "paid",
  service: "Mollie B.V.",
  others: [4, 8],
  prices: [20, 120],
  ways: ["card"],
};

/** As usual practice has them, and not as any rule takes them. */
export const trades: readonly [Trade, ...Trade[]] = [
  { ...optician, kind: "optician, closings", sources: [till] },
  {
    ...optician,
    kind: "optician, list of receipts",
    sources: [{ ...till, paper: "receipts" }],
  },
  {
    kind: "garage",
    sells: "services",
    what: "Réparation du véhicule",
    rates: [20],
    sources: [{ ...till, own: "Clients du garage", habit: "paid", others: [3, 6] }],
    billed: [
      { are: "people", count: [4, 7], prices: [80, 700], ways: ["card", "card", "cheque", "cash"] },
      firms,
    ],
  },
  {
    kind: "hotel",
    sells: "services",
    what: "Séjour",
    rates: [10],
    sources: [{ ...till, own: "Clients de l’hôtel", prices: [60, 190] }],
    billed: [
      { are: "people", count: [3, 6], prices: [120, 600], ways: ["card"], bookAhead: true },
      { ...firms, count: [0, 2] },
    ],
  },
  {
    kind: "campsite with a bar",
    sells: "services",
    what: "Séjour",
    rates: [10],
    sources: [{ ...till, own: "Clients du bar", habit: "none" }],
    billed: [
      {
        are: "people",
        count: [3, 7],
        prices: [90, 600],
        ways: ["other terminal", "other terminal", "transfer"],
        bookAhead: true,
      },
    ],
  },
  {
    kind: "restaurant",
    sells: "services",
    what: "Repas",
    rates: [10, 20],
    sources: [{ ...till, own: "Clients du restaurant", others: [7, 12], prices: [20, 140] }],
    billed: [{ are: "firms", count: [1, 4], prices: [40, 260], ways: ["card"] }],
  },
  {
    kind: "florist, on account",
    sells: "goods",
    what: "Fleurs",
    rates: [10],
    sources: [till],
    billed: [{ ...firms, count: [1, 2], prices: [30, 120], isMonthly: true }],
  },
  {
    kind: "caterer, card reader",
    sells: "services",
    what: "Réception",
    rates: [10, 20],
    sources: [
      {
        ...till,
        own: "Clients du marché",
        paper: "reader",
        habit: "paid",
        service: "SumUp Payments Limited",
        others: [3, 8],
        ways: ["card"],
      },
    ],
    billed: [
      { are: "people", count: [2, 4], prices: [150, 900], ways: ["card"] },
      { ...firms, count: [1, 2] },
    ],
  },
  { ...trainer, kind: "trainer, export with firms", sources: [shopOnline] },
  {
    ...trainer,
    kind: "trainer, export without firms",
    sources: [{ ...shopOnline, habit: "none" }],
  },
  {
    kind: "club, members’ debits",
    sells: "services",
    what: "Abonnement",
    rates: [20],
    sources: [{ ...till, own: "Clients du club", others: [2, 5] }],
    billed: [],
    beside: "debits",
  },
  {
    kind: "craftsman with a showroom",
    sells: "goods",
    what: "Meuble sur mesure",
    rates: [20],
    sources: [{ ...till, own: "Clients de la boutique", habit: "none", others: [3, 7] }],
    billed: [
      {
        are: "people",
        count: [2, 5],
        prices: [200, 1800],
        ways: ["transfer", "transfer", "cheque", "other terminal"],
      },
      firms,
    ],
  },
  {
    kind: "shop, platform in its till",
    sells: "goods",
    what: "Épicerie",
    rates: [5.5],
    sources: [till],
    billed: [],
    beside: "platform in the till",
  },
  {
    kind: "shop, platform apart",
    sells: "goods",
    what: "Épicerie",
    rates: [5.5],
    sources: [till],
    billed: [],
    beside: "platform",
  },
  {
    kind: "hotel with a bar, two tills",
    sells: "services",
    what: "Séjour",
    rates: [10],
    sources: [
      { ...till, own: "Clients de l’hôtel", prices: [60, 190] },
      { ...till, own: "Clients du bar", habit: "none" },
    ],
    billed: [{ are: "people", count: [3, 6], prices: [120, 600], ways: ["card"] }],
  },
];
