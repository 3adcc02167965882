/*
 * Fills a shop with sales whose money comes before the service or the goods. Each function opens
 * its papers first, then goes through the months: it makes a sale, tells it to the papers that
 * know of it, and sends its money to the bank. The same sale object goes to each of them, so that
 * two papers about it still mean one sale.
 */
import { addDays, later } from "../../platform/accounting/records/days";
import { cent } from "../movements/papers";
import { people } from "./parties";
import { lastDay, type Shop } from "./shop";

/** Treatments that were paid when they were booked online, and are rung up when the customer comes. */
export function appointments(shop: Shop): void {
  const { chance, company } = shop;
  const platform = chance.oneOf(["Planity", "Rendéo"]);
  const till = shop.till("all");
  const booked = shop.statement("Relevé", `${platform}, relevé mensuel des paiements en ligne`, {
    kind: "platform",
    service: platform,
  });
  const [first] = company.months;
  for (const month of company.months) {
    for (const _ of shop.times(12, 18)) {
      const day = shop.dayIn(month);
      const amount = shop.price(25, 110);
      const paid = addDays(day, -chance.between(2, 16));
      // What would have been paid before the first month is paid at the desk instead. If the
      // months begin on 1 March, a visit on 5 March booked 10 days ahead falls in this case.
      if (paid >= first && chance.happens(55)) {
        const sale = shop.sell({ day, amount, way: "elsewhere", paid });
        shop.tell(till, sale);
        // The till has it on the day of the visit, the platform on the day of payment, so the two
        // papers may belong to different months.
        shop.tell(booked, sale, { on: paid });
        shop.paidThrough(platform, sale);
        continue;
      }
      const way = chance.happens(75) ? "card" : "cash";
      const sale = shop.sell({ day, amount, way });
      shop.tell(till, sale);
      if (way === "card") shop.paidByCard(sale);
    }
  }
}

/** Ordered with a deposit at the desk, and paid when it is there: the till has each part on its day. */
export function depositsAtDesk(isBilled: boolean) {
  return (shop: Shop): void => {
    const { chance, company } = shop;
    const till = shop.till("all", { countsDeposits: true });
    for (const month of company.months) {
      for (const _ of shop.times(3, 6)) {
        const day = shop.dayIn(month);
        const amount = shop.price(15, 90);
        const sale = shop.sell({ day, amount, way: "card" });
        shop.tell(till, sale);
        shop.paidByCard(sale);
      }
      for (const _ of shop.times(2, 4)) {
        const day = shop.dayIn(month);
        const there = addDays(day, chance.between(12, 38));
        // Goods that arrive after the last month would leave a deposit without its rest, so the
        // order is dropped before anything is sold.
        if (there > lastDay(company)) continue;
        const party = chance.oneOf(people);
        const price = shop.price(240, 1400);
        const part = cent(price * 0.3);
        const deposit = shop.sell({ day, amount: part, way: "card", isFor: there });
        // The rest is a difference and not 70 % of the price, so both parts add up to it whatever
        // the rounding: 400 gives 120 and 280.
        const rest = shop.sell({ day: there, amount: cent(price - part), way: "card" });
        for (const sale of [deposit, rest]) {
          shop.tell(till, sale);
          shop.paidByCard(sale);
        }
        // bill takes this for a deposit invoice, because the sale has isFor. Without it only the
        // till and the last invoice tell of the deposit.
        if (isBilled) shop.bill(party, [deposit], { day, says: "payé par carte" });
        shop.bill(party, [rest], { day: there, says: "solde payé par carte", deposit });
      }
    }
  };
}

/** Deposits come by transfer weeks before; on its day the till counts the whole stay, and prints them as paid. */
export function wholeStays(shop: Shop): void {
  const { chance, company } = shop;
  const till = shop.till("all", {
    closes: "month",
    says: "Clôture de caisse, acomptes des séjours compris",
  });
  const [first] = company.months;
  for (const month of company.months) {
    for (const _ of shop.times(5, 9)) {
      const sale = shop.sell({ day: shop.dayIn(month), amount: shop.price(80, 260), way: "card" });
      shop.tell(till, sale);
      shop.paidByCard(sale);
    }
    // No stays in the first month, as their deposits come 20 to 45 days before.
    for (const _ of month === first ? [] : shop.times(1, 3)) {
      const day = shop.dayIn(month);
      const party = chance.oneOf(people);
      // Keeps the deposit from falling before the first month.
      const booked = later(first, addDays(day, -chance.between(20, 45)));
      const price = shop.price(240, 680);
      const part = cent(price * 0.3);
      const deposit = shop.sell({ day: booked, amount: part, way: "transfer", isFor: day });
      const rest = shop.sell({ day, amount: cent(price - part), way: "card" });
      // Told on the day of the stay, which equals its isFor: by this addUp knows what was paid
      // ahead. As "elsewhere" it counts in the total but not as card, cash or transfer.
      shop.tell(till, deposit, { on: day, as: "elsewhere" });
      shop.tell(till, rest);
      shop.bill(party, [deposit], { day: booked });
      shop.transferred(party, booked, [deposit]);
      shop.bill(party, [rest], { day, says: "solde payé par carte", deposit });
      shop.paidByCard(rest);
    }
  }
}
