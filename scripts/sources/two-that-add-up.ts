import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { firms, people } from "./parties";
import type { Shop, Teller } from "./shop";
import type { Sale, Way } from "./told";

/** What a shop's customers pay by card and in cash; some want an invoice of it. */
function sellAtTill(shop: Shop, till: Teller, month: Day, paidByCard: (sale: Sale) => void) {
  const { chance } = shop;
  for (const _ of shop.times(9, 15)) {
    const way = chance.happens(75) ? "card" : "cash";
    const sale = shop.sell({ day: shop.dayIn(month), amount: shop.price(12, 140), way });
    shop.tell(till, sale);
    if (way === "card") paidByCard(sale);
    if (chance.happens(10)) {
      const says = way === "card" ? "payée par carte" : "payée en espèces";
      shop.bill(chance.oneOf(firms), [sale], { day: sale.day, says });
    }
  }
}

/** The bank's or a service's statement of a card terminal, beside the till that counted these cards. */
export function terminals(shop: Shop): void {
  const { chance, company } = shop;
  const till = shop.till("all");
  const own = shop.statement(
    "Relevé TPE",
    chance.oneOf([
      "Relevé mensuel des remises de cartes, Crédit Rivage",
      "Transactions par carte, Crédit Rivage",
      "Relevé commerçant, Crédit Rivage",
    ]),
    { service: "Crédit Rivage" },
  );
  // The till prints both in one sum.
  const second = chance.happens(40)
    ? shop.statement("Relevé SumUp", "Relevé mensuel, SumUp", { service: "SumUp" })
    : undefined;
  for (const month of company.months) {
    sellAtTill(shop, till, month, (sale) => {
      if (second && chance.happens(50)) {
        shop.tell(second, sale);
        shop.paidThrough("SumUp Payments Limited", sale, 0.0175);
      } else {
        shop.tell(own, sale);
        shop.paidByCard(sale);
      }
    });
    const day = shop.dayIn(month);
    if (chance.happens(60)) {
      // Typed into the till as cash.
      const sale = shop.sell({ day, amount: shop.price(12, 90), way: "card" });
      shop.tell(till, sale, { as: "cash" });
      shop.tell(own, sale);
      shop.paidByCard(sale, true);
    }
    if (chance.happens(60)) {
      // Paid and cancelled on one day: the statement adds up payments alone.
      const amount = shop.price(20, 120);
      shop.tell(own, shop.sell({ day, amount, way: "card", isVoid: true }));
    }
  }
}

/** "Payé en 4 fois": who lends the money pays the shop at once, and lists these sales. */
export function instalments(shop: Shop): void {
  const { chance, company } = shop;
  const till = shop.till("all");
  const service = chance.oneOf(["Quatrefois SAS", "Alma"]);
  const list = shop.statement("Relevé", `Relevé des paiements en 3 ou 4 fois, ${service}`, {
    service,
  });
  const as = chance.oneOf<Way>(["card", "elsewhere"]);
  for (const month of company.months) {
    for (const _ of shop.times(4, 7)) {
      const day = shop.dayIn(month);
      const sale = shop.sell({ day, amount: shop.price(180, 690), way: "card" });
      const isLent = chance.happens(45);
      shop.tell(till, sale, isLent ? { as } : {});
      const says = isLent ? "payée en 4 fois" : "payée par carte";
      shop.bill(chance.oneOf(people), [sale], { day, says });
      if (isLent) {
        shop.tell(list, sale);
        shop.paidThrough(service, sale, 0.02);
      } else shop.paidByCard(sale);
    }
  }
}

/** Orders of a shop on the net, which reach its card service a day or two later. */
function sellOnline(
  shop: Shop,
  month: Day,
  [least, most]: readonly [number, number],
  ordered: (sale: Sale, paid: Day) => void,
) {
  for (const _ of shop.times(least, most)) {
    const day = shop.dayIn(month);
    const paid = addDays(day, shop.chance.between(0, 2));
    ordered(shop.sell({ day, amount: shop.price(18, 110), way: "elsewhere" }), paid);
  }
}

/** The terminal and the shop on the net are with one bank: its name stands on papers of both. */
export function oneBank(shop: Shop): void {
  const { chance, company } = shop;
  const service = chance.oneOf(["Crédit Rivage", "PayPlug"]);
  const till = shop.till("all");
  const cards = shop.statement(
    "Relevé TPE",
    `Relevé des transactions par carte du TPE, ${service}`,
    { service },
  );
  const online = shop.statement(
    "Export web",
    `Boutique en ligne, export des transactions, ${service}`,
    {
      kind: "online",
      service,
      hasVat: chance.happens(50),
    },
  );
  for (const month of company.months) {
    sellAtTill(shop, till, month, (sale) => {
      shop.tell(cards, sale);
      shop.paidByCard(sale);
    });
    sellOnline(shop, month, [5, 9], (sale) => {
      shop.tell(online, sale);
      shop.paidThrough(`${service} Web`, sale, 0.0175);
    });
  }
}

/** A shop on the net without any till: its own report tells of orders, its card service of payments. */
export function ordersAndPayments(shop: Shop): void {
  const { chance, company } = shop;
  const report = shop.statement("Rapport", "Boutique en ligne, rapport des ventes", {
    kind: "shop",
    hasVat: true,
  });
  const payments = shop.statement("Export", "Mollie, export des paiements", {
    kind: "online",
    service: "Mollie",
    hasVat: chance.happens(30),
  });
  for (const month of company.months) {
    sellOnline(shop, month, [10, 16], (sale, on) => {
      shop.tell(report, sale);
      shop.tell(payments, sale, { on });
      shop.paidThrough("Mollie B.V.", sale, 0.0175);
    });
  }
}

/** Till, shop on the net and marketplace each sell for themselves, for much the same sum. */
export function allApart(shop: Shop): void {
  const { chance, company } = shop;
  const till = shop.till("all");
  const online = shop.statement("Export", "Boutique en ligne, export des ventes", {
    kind: "shop",
    hasVat: true,
  });
  const market = chance.oneOf(["Etsy", "Artisalia"]);
  const orders = shop.statement("Relevé", `${market}, relevé des ventes`, {
    kind: "platform",
    service: market,
    hasVat: true,
  });
  for (const month of company.months) {
    sellAtTill(shop, till, month, (sale) => shop.paidByCard(sale));
    sellOnline(shop, month, [9, 14], (sale) => {
      shop.tell(online, sale);
      shop.paidThrough("Mollie B.V.", sale, 0.0175);
    });
    sellOnline(shop, month, [9, 14], (sale) => {
      shop.tell(orders, sale);
      shop.paidThrough(market, sale);
    });
  }
}

const paidBy = { card: "par carte", cheque: "par chèque", cash: "en espèces" } as const;

/** A list of what was paid has each sale in the month of its money, and its invoice in that of the visit. */
export function listOfReceipts(
  words: readonly [name: string, says: string],
  regulars: readonly [string, ...string[]],
) {
  return (shop: Shop): void => {
    const { chance, company } = shop;
    const [name, says] = words;
    const list = shop.till("all", { closes: "month", kind: "receipts", name, says });
    for (const month of company.months) {
      for (const _ of shop.times(6, 10)) {
        const day = shop.dayIn(month);
        const way = chance.oneOf<keyof typeof paidBy>(["card", "card", "cheque", "cash"]);
        const sale = shop.sell({ day, amount: shop.price(40, 260), way });
        shop.tell(list, sale);
        shop.bill(chance.oneOf(people), [sale], { day, says: `payée ${paidBy[way]}` });
        if (way === "card") shop.paidByCard(sale);
        if (way === "cheque") {
          const label = company.bank.chequesPaidIn(chance);
          const pays = [{ sale, amount: sale.amount }];
          shop.money.add({ day: addDays(day, 3), label, fee: 0, pays });
        }
      }
      for (const party of regulars) {
        const day = chance.happens(50) ? endOfMonth(month) : shop.dayIn(month);
        const paid = addDays(day, chance.between(18, 45));
        const amount = shop.price(120, 620);
        const sale = shop.sell({ day, amount, way: "transfer", paid });
        shop.tell(list, sale, { on: paid, as: "elsewhere" });
        shop.bill(party, [sale], { day, term: 30 });
        shop.transferred(party, paid, [sale]);
      }
    }
  };
}
