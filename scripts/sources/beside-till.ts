/*
 * Makes up one month of sales whose money somebody else collects, either subscriptions by direct
 * debit or orders on a platform. The trade decides which of the two, if any. Both ways record the
 * payouts with the desk's money as they go, and return the month's statement for the books
 * together with the sales that the till counts too. So a call changes the desk besides giving a
 * result, and a second call for the same month would pay everything out twice.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import type { Chance } from "../company/chance";
import { cent, type Writer } from "../movements/papers";
import { type Desk, endOfWeek, type Sold, taxedAt } from "./desk";
import type { Sale, Source, TellingPaper } from "./told";
import type { Trade } from "./trades";

interface Scene {
  readonly trade: Trade;
  readonly chance: Chance;
  readonly write: Writer;
  readonly desk: Desk;
}

interface Beside {
  /** What the till adds up of it. */
  readonly inTill: readonly Sold[];
  readonly papers: readonly TellingPaper[];
}

const collector: Source = { party: "Clients abonnés", habit: "none" };
const platform: Source = { party: "Clients Miamgo", habit: "none", isPlatform: true };

/** Whose papers stand beside the till's. */
export const besideOf = ({ beside }: Trade): readonly Source[] =>
  beside ? [beside === "debits" ? collector : platform] : [];

/** Who collects money for a company tells of it on a paper of his own, and the till may count it too. */
export function besideTill(scene: Scene, month: Day): Beside {
  // A trade without such a collector gets empty lists, and its desk stays untouched.
  const { beside } = scene.trade;
  if (!beside) return { inTill: [], papers: [] };
  return beside === "debits" ? debits(scene, month) : orders(scene, month);
}

/**
 * The first of March 2025, "2025-03-01", becomes "03/2025".
 */
const nameOf = (month: Day) => `${month.slice(5, 7)}/${month.slice(0, 4)}`;

/**
 * All subscribers pay one price on the 5th, and the money comes in one sum on the 12th.
 */
function debits({ trade, chance, write, desk }: Scene, month: Day): Beside {
  const price = chance.between(19, 49);
  const day = addDays(month, 4);
  const paidOn = addDays(month, 11);
  const rate = trade.rates[0];
  const debited = (times: number): Sale => {
    const amount = price * times;
    return { day, amount, rate, isService: true, way: "transfer", paid: [{ day: paidOn, amount }] };
  };
  const kept = debited(chance.between(20, 60));
  // What was sent back stands in the till as void, but neither the bank nor the paper has it. At a
  // price of 30, with 25 kept and 2 sent back, 750 is paid out and told, while the till also lists
  // the 60.
  const sentBack: Sale = { ...debited(chance.between(1, 4)), isVoid: true };
  desk.money.receive(
    paidOn,
    "Collecto SAS",
    [{ sale: kept, amount: kept.amount }],
    "Reversement",
    false,
  );
  const last = endOfMonth(month);
  const paper = write.sale({
    party: collector.party,
    day: last,
    amounts: taxedAt([kept]),
    category: desk.category,
    more: {
      description: `Relevé des prélèvements ${nameOf(month)}, Collecto`,
      settlement_channel: "bank",
    },
  });
  return {
    inTill: [{ day, way: "transfer", sales: [kept, sentBack], parts: [] }],
    papers: [{ ...paper, comes: last, tells: [kept], source: collector }],
  };
}

function orders({ trade, chance, write, desk }: Scene, month: Day): Beside {
  const sold = Array.from({ length: chance.between(5, 12) }, (): Sale => {
    // The 24th is the latest day, so endOfWeek never has to pull an order back to a day before it.
    const day = addDays(month, chance.between(0, 23));
    const amount = cent(chance.between(1200, 6000) / 100);
    return {
      day,
      amount,
      rate: trade.rates[0],
      isService: false,
      way: "transfer",
      paid: [{ day, amount }],
    };
  });
  const weeks = new Set(sold.map(({ day }) => endOfWeek(day)));
  // One payout for each week that has orders, three days after its end: orders of the 9th and the
  // 13th come together on the 17th. After the 28th this can reach into the next month.
  for (const week of weeks) {
    const own = sold.filter(({ day }) => endOfWeek(day) === week);
    const pays = own.map((sale) => ({ sale, amount: sale.amount }));
    desk.money.receive(addDays(week, 3), "Miamgo France", pays, "Versement", false);
  }
  const last = endOfMonth(month);
  const paper = write.sale({
    party: platform.party,
    day: last,
    amounts: taxedAt(sold),
    category: desk.category,
    more: {
      description: `Miamgo, relevé mensuel des ventes ${nameOf(month)}`,
      settlement_channel: "bank",
    },
  });
  // Otherwise the paper alone tells of the orders. In the till each order is a purchase of its
  // own, with no parts.
  const isInTill = trade.beside === "platform in the till";
  return {
    inTill: isInTill
      ? sold.map((sale) => ({ day: sale.day, way: "transfer", sales: [sale], parts: [] }))
      : [],
    papers: [{ ...paper, comes: last, tells: sold, source: platform }],
  };
}
