/*
 * Invents half a year of a business from a seed: sales by payer and day, the closings that count
 * them, the payouts that reach the bank and the bills for fees. `businessFrom` draws the sales
 * first, groups them into closings, then lets `payoutsOf` group the same sales into payouts, so
 * each payout knows which closings it pays. One `chance` is handed through all of it, so the order
 * of the draws is part of the result: a draw added or moved changes what comes after it.
 */
import type { PayablePiece } from "../../platform/accounting/proposals/known";
import {
  addDays,
  addMonths,
  type Day,
  endOfMonth,
  startOfMonth,
} from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import {
  add,
  type Cents,
  noCents,
  subtract,
  toEuros,
} from "../../platform/accounting/records/money";
import { type Chance, chanceFrom } from "../company/chance";
import { type Kind, payersOf } from "./payers";
import { closingDays, rhythms, sundayOf, weekday } from "./rhythms";

/** By the closing that counts them. */
export type Parts = ReadonlyMap<string, Cents>;

export interface Payout {
  readonly id: string;
  readonly payer: Kind;
  readonly date: Day;
  readonly label: string;
  /**
   * What reaches the bank: the gross of its sales less `kept`.
   */
  readonly amount: Cents;
  /** What it is for, with what was kept of it. */
  readonly parts: Parts;
  /**
   * Zero where the fees are debited apart; the fee then shows only in the bill.
   */
  readonly kept: Cents;
  /** When its statement comes. */
  readonly told: Day;
}

export interface Debit {
  readonly bill: string;
  readonly told: Day;
}

export interface Business {
  readonly seed: number;
  readonly payers: readonly Kind[];
  /**
   * Whether a till's closing splits its sum into card, vouchers and cheque.
   */
  readonly tellsMeans: boolean;
  /** When the owner hands in his papers, up to that day. */
  readonly handsIn: "each week" | "each month" | "each quarter";
  readonly days: readonly Day[];
  readonly pieces: readonly (PayablePiece & { readonly date: Day })[];
  readonly payouts: readonly Payout[];
  /** Bills that the bank takes apart from the payouts. */
  readonly debits: readonly Debit[];
}

/** `running`: it sold before its books begin. `gap`: a month's statement comes two months late. */
export type Story = "new" | "running" | "gap";

interface Sale {
  readonly payer: Kind;
  readonly day: Day;
  /**
   * Negative for a refund.
   */
  readonly amount: Cents;
  /** Paid back, which its closing doesn't tell. */
  readonly isUntold?: boolean;
}

const months = 6;

/**
 * `payer.most` is in euros and the draw in cents: with 500 and a size of 1, a day brings 100 to
 * 500 euros, or 70 to 350 on a weekday numbered up to 4. A refund is taken only if it is smaller
 * than the sale of its day, so no day falls below zero.
 */
function salesOf(payer: Kind, days: readonly Day[], chance: Chance, size: number): readonly Sale[] {
  const isOpen = openDays(payer, chance);
  const refunds = chance.happens(20) ? 4 : 0;
  // Drawn once for the payer, so either all of its refunds are missing from the closings or none.
  const isUntold = chance.happens(30);
  return days.filter(isOpen).flatMap((day) => {
    const most = payer.most * size * (weekday(day) > 4 ? 1 : 0.7);
    const amount = chance.between(Math.round(most * 20), Math.round(most * 100)) as Cents;
    const refund = -chance.between(900, 6000) as Cents;
    return [
      { payer, day, amount },
      ...(chance.happens(refunds) && -refund < amount
        ? [{ payer, day, amount: refund, isUntold }]
        : []),
    ];
  });
}

/**
 * The answer depends on how often it was asked, as `count` stands for the day's place in the row:
 * ask once for each day, in order. A till is away for 13 days, with `away` at 20 from the 21st day
 * to the 33rd.
 */
function openDays({ place, means }: Kind, chance: Chance): (day: Day) => boolean {
  const closed = chance.oneOf([0, 1, 1]);
  const away = chance.between(20, 150);
  const busy = means === "card" && place !== "platform" ? 100 : chance.between(40, 95);
  let count = 0;
  return (day) => {
    count += 1;
    const isAway = place === "till" && count > away && count < away + 14;
    return !isAway && (place !== "till" || weekday(day) !== closed) && chance.happens(busy);
  };
}

/**
 * The day is written as in bank labels: 2025-03-09 becomes 09/03. The number is drawn even if the
 * template has no place for it.
 */
const numbered = (template: string, day: Day, chance: Chance) =>
  template
    .replace("DAY", `${day.slice(8)}/${day.slice(5, 7)}`)
    .replace("NUMBER", `${chance.between(100_000, 999_999)}`);

export function businessFrom(seed: number, story: Story): Business {
  const chance = chanceFrom(seed * 7919 + 17);
  // The month is one digit, which the zero before it needs. Starting in July at the latest, six
  // months end by 31 December, within the same year.
  const start: Day = `${chance.oneOf(["2025", "2026"])}-0${chance.between(1, 7)}-01`;
  const end = addDays(addMonths(start, months), -1);
  // A running business has sales from 40 days before its books, so early payouts can hold money
  // that no closing counts.
  const sellsFrom = story === "running" ? addDays(start, -40) : start;
  const days: Day[] = [];
  for (let day = sellsFrom; day <= end; day = addDays(day, 1)) days.push(day);
  const payers = payersOf(chance);
  const tellsMeans = chance.happens(55);
  const handsIn = chance.oneOf<Business["handsIn"]>([
    "each month",
    "each month",
    "each week",
    "each quarter",
  ]);
  const size = chance.between(3, 20) / 10;
  const sales = payers.flatMap((payer) => salesOf(payer, days, chance, size));
  const tillCloses = chance.oneOf<keyof typeof closingDays>([
    "day",
    "day",
    "day",
    "week, or until a holiday",
    "week and month",
    "month",
  ]);
  const closingOf = closingsBy(payers, tillCloses, chance);
  // Earlier sales and untold refunds are left out here but stay in the payouts. With sales of 100
  // and an untold refund of 10, the closing says 100 while its payout holds 90 for it, before
  // fees.
  const closings = groupBy(
    sales.filter(({ day, isUntold }) => day >= start && !isUntold),
    closingOf,
  );
  // The place of one payout that is dropped from each payer's list, counted before those outside
  // the books are removed; -1 drops none. The month's bill still holds its fee.
  const missing = chance.happens(15) ? chance.between(2, 20) : -1;
  const gap = addMonths(start, 2);
  // For books that start in January the gap is March: its payouts keep their dates, but are told
  // on 31 May.
  const toldOn = (date: Day) =>
    story === "gap" && startOfMonth(date) === gap ? endOfMonth(addMonths(gap, 2)) : date;
  const paid = payers.map((payer) => {
    const own = sales.filter((one) => one.payer === payer);
    return payoutsOf(payer, own, { chance, start: sellsFrom, closingOf, closings, toldOn });
  });
  // Payouts that arrive after the end fall away while the closings of their sales remain, so some
  // closings stay open to the last.
  const there = (date: Day) => date >= start && date <= end;
  return {
    seed,
    payers,
    tellsMeans,
    handsIn,
    days: days.filter(there),
    pieces: [
      ...[...closings].map(([id, counted]) => closingPiece(id, counted, tellsMeans)),
      ...paid.flatMap(({ bills }) => bills).filter(({ date }) => there(date)),
    ],
    payouts: paid
      .flatMap(({ payouts }) => payouts.filter((_, index) => index !== missing))
      .filter(({ date }) => there(date))
      .toSorted((a, b) => a.date.localeCompare(b.date) || a.id.localeCompare(b.id)),
    debits: paid.flatMap(({ debits }) => debits),
  };
}

/** The id of a closing begins with its last day. */
function closingsBy(payers: readonly Kind[], tillCloses: keyof typeof closingDays, chance: Chance) {
  const periods = new Map(
    payers.map((payer) => [payer, payer.closes ? chance.oneOf(payer.closes) : tillCloses]),
  );
  // Payers of the same place whose periods end on the same day share one closing, such as
  // "2025-03-09|till" for cards and cheques together.
  return ({ payer, day }: Sale) =>
    // Ids with a space are those of former debts.
    `${closingDays[periods.get(payer) ?? tillCloses](day)}|${payer.place}`;
}

function closingPiece(id: string, sales: readonly Sale[], tellsMeans: boolean) {
  const [date = "", place] = id.split("|");
  // Without a means it adds up all sales of the closing.
  const sumOf = (means?: Kind["means"]) =>
    toEuros(
      add(
        ...sales.filter(({ payer }) => !means || payer.means === means).map(({ amount }) => amount),
      ),
    );
  const platform = sales[0]?.payer.biller.toLowerCase() ?? "";
  const issuer = sales.find(({ payer }) => payer.means === "vouchers")?.payer.biller.toLowerCase();
  const inPart = tellsMeans && issuer ? `, dont ${issuer} ${sumOf("vouchers")} €` : "";
  const says = {
    till: `clients de passage z ${date.slice(5)} clôture de caisse${inPart}`,
    shop: `clients du site ventes boutique en ligne ${date.slice(0, 7)}`,
    platform: `clients de passage relevé ${platform} ${date.slice(0, 7)}`,
  }[place ?? ""];
  // Otherwise the means are null, which says that the paper doesn't tell them; a zero would say
  // that nothing was taken.
  const tells = tellsMeans && place === "till";
  return {
    ...blank,
    id,
    date,
    nature: "FACTURE_CLIENT",
    party: place === "shop" ? "Clients du site" : "Clients de passage",
    number: id,
    says: says ?? null,
    means: {
      card: tells ? sumOf("card") : null,
      vouchers: tells ? sumOf("vouchers") : null,
      cheque: tells ? sumOf("cheque") : null,
      payouts: [],
    },
    open: sumOf(),
    sign: 1,
  } as const;
}

const blank = {
  file: null,
  category: null,
  paid: 0,
  is_overpaid: false,
  is_foreign: false,
  items: [],
} as const;

interface Around {
  readonly chance: Chance;
  /**
   * The first day of sales, which for a running business lies before its books.
   */
  readonly start: Day;
  readonly closings: ReadonlyMap<string, unknown>;
  closingOf(sale: Sale): string;
  toldOn(date: Day): Day;
}

function payoutsOf(
  payer: Kind,
  sales: readonly Sale[],
  { chance, start, closings, closingOf, toldOn }: Around,
) {
  const rhythm = rhythms[payer.rhythm](chance, start);
  const label = chance.oneOf(payer.labels);
  const [billed, silent] = payer.fees;
  const drawn = chance.between(1, 100);
  // With fees of [60, 30], a draw up to 60 is billed, 61 to 90 silent and the rest debited. Billed
  // fees are kept and also put on a bill, silent ones are kept without any, debited ones are
  // billed and taken apart.
  const way = drawn <= billed ? "billed" : drawn <= billed + silent ? "silent" : "debited";
  // In thousandths of the gross: with 15 and a weekly factor of 100, a gross of 20,000 cents gives
  // a fee of 300.
  const usual = chance.between(...payer.keeps);
  const lots = groupBy(sales, ({ day }) => rhythm(day).id);
  const all = [...lots].flatMap(([id, sold]) => {
    const date = rhythm(sold[0]?.day ?? start).arrives;
    const gross = add(...sold.map(({ amount }) => amount));
    // Cards differ from week to week.
    const fee = Math.round((gross * usual * chance.between(90, 110)) / 100_000) as Cents;
    const kept = way === "debited" ? noCents : fee;
    const parts = groupBy(sold, closingOf);
    // Sales from before the books belong to closings that don't exist, so `parts` may add up to
    // less than the gross.
    const there = [...parts].filter(([closing]) => closings.has(closing));
    const payout: Payout = {
      id: `${payer.name} ${id}`,
      payer,
      date,
      label: numbered(label, id, chance),
      amount: subtract(gross, kept),
      parts: new Map(there.map(([key, own]) => [key, add(...own.map(({ amount }) => amount))])),
      kept,
      told: toldOn(date),
    };
    return gross > 0 ? [{ payout, fee }] : [];
  });
  const byMonth = groupBy(all, ({ payout }) => endOfMonth(payout.date));
  // One bill a month, dated on its last day, adds up the fees of the payouts that arrived in it.
  // Its id must begin with "bill ", by which the bookkeeping tells fees from sales.
  const bills =
    way === "silent"
      ? []
      : [...byMonth].map(([date, paid]) => ({
          ...blank,
          id: `bill ${payer.biller} ${date}`,
          nature: "FACTURE_FOURNISSEUR" as const,
          date,
          party: payer.biller,
          number: `F${date.slice(0, 7)}`,
          category: "services_bancaires",
          open: toEuros(add(...paid.map(({ fee }) => fee))),
          sign: -1,
        }));
  const debits = bills.map(({ id, date }) => ({ bill: id, told: sundayOf(addDays(date, 3)) }));
  return {
    payouts: all.map(({ payout }) => payout),
    bills,
    debits: way === "debited" ? debits : [],
  };
}
