/*
 * Makes a shop whose firms pay monthly invoices by transfer, each in its own manner, beside
 * customers who pay at once. The days of the transfers are settled first, because a sale carries
 * the day on which it is paid. Then come the sales, their invoices and the transfers, and last the
 * customers at the desk.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { cent } from "../movements/papers";
import { firms, people } from "./parties";
import type { Shop } from "./shop";
import type { Habit, Sale } from "./told";

/** How a firm pays what it bought on account. */
type Manner = "each" | "late" | "two at once" | "out of turn" | "one twice";

interface Transfer {
  readonly day: Day;
  /** The places of the invoices that it pays. */
  readonly pays: readonly number[];
  readonly isTooMuch?: true;
}

/**
 * With three invoices, "two at once" gives one transfer for places 0 and 1, counted from the
 * second invoice, and one for place 2 alone.
 */
function transfersFor(manner: Manner, billed: readonly Day[], { chance }: Shop) {
  const after = (place: number, least = 12, most = 30) =>
    addDays(billed[place] ?? "", chance.between(least, most));
  const last = billed.length - 1;
  return billed.flatMap((_, place): readonly Transfer[] => {
    // The last of an odd number has no partner and is paid by itself.
    const isFirstOfTwo = place % 2 === 0 && place < last;
    switch (manner) {
      case "late":
        return [{ day: after(place, 48, 58), pays: [place] }];
      case "two at once":
        if (isFirstOfTwo) return [{ day: after(place + 1), pays: [place, place + 1] }];
        // An odd place was already paid together with the one before it.
        return place % 2 === 0 ? [{ day: after(place), pays: [place] }] : [];
      case "out of turn":
        // Both of a pair count from the second invoice: the first is paid 31 to 40 days after it,
        // the second 12 to 30, so the later invoice is paid earlier.
        return [{ day: isFirstOfTwo ? after(place + 1, 31, 40) : after(place), pays: [place] }];
      default: {
        const own = { day: after(place), pays: [place] };
        const isAgain = manner === "one twice" && place === 0;
        // At least 33 days against at most 30, so the repeated transfer comes after the proper
        // one.
        return isAgain ? [own, { day: after(place, 33, 40), pays: [0], isTooMuch: true }] : [own];
      }
    }
  });
}

/** Firms that buy on account for the same sum each month, and get one invoice for it. */
export function regulars(habit: Habit) {
  return (shop: Shop): void => {
    const { chance, company } = shop;
    const till = shop.till(habit);
    const isInTill = habit === "all";
    const manners: readonly Manner[] = [
      "each",
      chance.oneOf(["late", "two at once"]),
      chance.oneOf(["out of turn", "one twice"]),
    ];
    for (const [place, manner] of manners.entries()) {
      const party = firms[place] ?? firms[0];
      const price = shop.price(40, 210);
      const billed = company.months.map(endOfMonth);
      const transfers = transfersFor(manner, billed, shop);
      const bought = company.months.map((month, own): readonly Sale[] => {
        // Finds the first transfer for this invoice, which for "one twice" is the proper one and
        // not the repeated one.
        const paid = transfers.find(({ pays }) => pays.includes(own))?.day ?? month;
        // Two sales make up one invoice: 100 gives 33.33 and 66.67.
        const part = cent(price / 3);
        return [part, cent(price - part)].map((amount) =>
          shop.sell({ day: shop.dayIn(month), amount, way: "transfer", paid }),
        );
      });
      for (const [own, sales] of bought.entries()) {
        // With the habit "all" these sales stand both on the till's paper and on the invoice.
        for (const sale of isInTill ? sales : []) shop.tell(till, sale);
        shop.bill(party, sales, { day: billed[own] ?? "", term: 30 });
      }
      for (const { day, pays, isTooMuch } of transfers) {
        const sales = pays.flatMap((own) => bought[own] ?? []);
        shop.transferred(party, day, sales, isTooMuch);
      }
    }
    for (const month of company.months) {
      for (const _ of shop.times(6, 10)) {
        const way = chance.happens(70) ? "card" : "cash";
        const sale = shop.sell({ day: shop.dayIn(month), amount: shop.price(15, 190), way });
        shop.tell(till, sale);
        if (way === "card") shop.paidByCard(sale);
        // The wording matters: bill looks for "espèces" in it to choose the cash account.
        const says = way === "card" ? "payée par carte" : "payée en espèces";
        if (!isInTill) shop.bill(chance.oneOf(people), [sale], { day: sale.day, says });
      }
    }
  };
}
