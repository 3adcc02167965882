/*
 * Makes online sales and the payouts by which a payment service hands the money over. Most strands
 * first build a list of sales, each tied to its paper, then give it to payouts with a rhythm of
 * days and delay, and return papers and movements as one deal. Some papers stand for one sale,
 * others for a whole month's. The members strand makes its single monthly movement itself, and
 * some money comes or leaves by plain transfer. The company's number picks one strand at most.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { cent, type Scene, type Strand, taxed } from "./papers";
import { papersOf, payouts, type Sale, sumOf } from "./payouts";
import { received, sold } from "./sales";
import type { Deal, Movement } from "./told";

/** A web shop's program adds up what private people bought in a month, less what they sent back. */
function exported({ company, chance, write }: Scene, month: Day, service: string) {
  // The days come in no order and may repeat, so several sales can fall on one day.
  const days = Array.from({ length: chance.between(8, 16) }, () =>
    addDays(month, chance.between(0, 27)),
  );
  const sales = days.map((day) => ({ day, amount: chance.between(2, 12) * 12 }));
  // One paper at the month's end carries the sum, and each sale returned points to it. A sale's
  // amount is therefore only a part of its paper's total.
  const paper = write.sale({
    party: "Clients de la boutique en ligne",
    day: endOfMonth(month),
    amounts: taxed(sumOf(sales)),
    category: sold[company.trade],
    more: {
      description: `Ventes en ligne ${month.slice(5, 7)}/${month.slice(0, 4)}, ${service}`,
      settlement_channel: "bank",
    },
  });
  return sales.map((one): Sale => ({ ...one, paper }));
}

const firms = ["Cabinet Orsel", "Agence Tramontane", "Studio Perle", "Librairie Sillage"] as const;

/** Private people stand on a monthly export, firms get an invoice: one payout holds both. */
const besideExport: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const name = "Mollie B.V.";
  // One price for all the firms and months, so their invoices differ by name and day but not by
  // amount.
  const price = chance.between(2, 12) * 12;
  const sales = months.flatMap((month) => [
    ...exported(scene, month, name),
    ...firms
      .filter(() => chance.happens(75))
      .map((party): Sale => {
        const day = addDays(month, chance.between(0, 27));
        const description = `Abonnement mensuel, payé par carte (${name})`;
        // The invoice is due on its own day, as it is paid by card at once.
        const more = { description, date_echeance: day, settlement_channel: "bank" };
        const category = sold[company.trade];
        const paper = write.sale({ party, day, amounts: taxed(price), category, more });
        return { paper, day, amount: price };
      }),
  ]);
  const rhythm = { name, days: 7, delay: chance.between(2, 5), keeps: true };
  const movements = payouts(scene, "Cards beside an export", rhythm, sales);
  return [{ papers: papersOf(sales), movements }];
};

/** Who sends goods back gets his money by transfer, whether he paid by one or with his card. */
const returnedGoods: Strand = (scene) => {
  const { company, months, chance } = scene;
  const { bank } = company;
  const name = "Mollie B.V.";
  const people = ["Corinne Delage", "Yann Priol", "Samir Otmani"] as const;
  const rhythm = { name, days: 7, delay: chance.between(2, 5), keeps: true };
  // Settles for each month what was bought, whether goods come back and how the first sale was
  // paid, because both the payouts and the transfers below need the same answers.
  const all = months.map((month) => {
    const price = chance.between(3, 20) * 10;
    const isBack = chance.happens(60);
    const [one, ...others] = exported(scene, month, name);
    // The export counts what he kept.
    const own = one && { ...one, amount: cent(one.amount + (isBack ? price : 0)) };
    const isByCard = chance.happens(35);
    // Paid by transfer, the first sale must stay out of the card sales, or its money would come in
    // twice.
    const cards = own && isByCard ? [own, ...others] : others;
    return { month, own, cards, price, isBack, isByCard };
  });
  const transfers = all.flatMap(({ month, own, isBack, isByCard, price }): readonly Movement[] => {
    if (!own) return [];
    const party = chance.oneOf(people);
    // The same order number stands in the payment's motive and in that of the refund, which ties
    // the two together.
    const order = `Cde ${chance.between(1000, 9999)}`;
    const day = addDays(month, chance.between(0, 12));
    const back = addDays(day, chance.between(7, 15));
    const pays = (amount: number) => ({ pays: [{ paper: own.paper, amount }] });
    const label = bank.received({ day, name: party, motive: order, chance });
    const motive = chance.oneOf([`Remb ${order}`, `Retour ${order}`]);
    const sent = bank.sent({ day: back, name: party, motive, chance });
    const { amount } = own;
    const kind = "Returned goods";
    // The first movement is left out when the customer paid by card, since payouts already brings
    // that money. The refund is a transfer in both cases; its amount is negative, but positive in
    // pays.
    return [
      ...(isByCard ? [] : [{ kind, day, label, amount, purpose: pays(amount) } as const]),
      ...(isBack
        ? [{ kind, day: back, label: sent, amount: -price, purpose: pays(price) } as const]
        : []),
    ];
  });
  // A month's export has eight sales or more, so some are left among the cards even when the first
  // went by transfer, and the month's paper is still reached through them.
  const sales = all.flatMap(({ cards }) => cards);
  return [
    {
      papers: papersOf(sales),
      movements: [...payouts(scene, "Takings", rhythm, sales), ...transfers],
    },
  ];
};

const people = [
  "Aline Roussel",
  "Bruno Caillet",
  "Dina Farès",
  "Émile Jaouen",
  "Fanny Ortega",
] as const;

/** Each has an invoice and pays it by card, at one of two prices. */
function invoicedByCard({ company, months, chance, write }: Scene) {
  // One price lies between 40 and 90, the other between 100 and 300. With only two of them many
  // invoices have the same amount.
  const prices = [chance.between(4, 9) * 10, chance.between(10, 30) * 10] as const;
  return months.flatMap((month) =>
    Array.from({ length: chance.between(3, 7) }, (): Sale => {
      const day = addDays(month, chance.between(0, 27));
      const amount = chance.oneOf(prices);
      const paper = write.sale({
        party: chance.oneOf(people),
        day,
        amounts: taxed(amount),
        category: sold[company.trade],
        more: { date_echeance: day },
      });
      return { paper, day, amount };
    }),
  );
}

/** A fund pays a firm's training months later: its invoice waits among those that are paid by card. */
const courses: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const sales = invoicedByCard(scene);
  // Each training is a deal of its own, apart from the card sales. Its payment comes 35 to 80 days
  // after the invoice, so it may fall after the last of the months.
  const trainings = months.flatMap((month): readonly Deal[] => {
    if (chance.happens(30)) return [];
    const paper = write.sale({
      party: chance.oneOf(firms),
      day: addDays(month, chance.between(0, 27)),
      amounts: taxed(chance.between(60, 240) * 12),
      category: sold[company.trade],
    });
    const day = addDays(paper.day, chance.between(35, 80));
    const name = chance.oneOf(["OPCO Atlas", "AFDAS", "OPCO EP"]);
    const told = { day, name, motive: `Dossier ${chance.between(10_000, 99_999)}` };
    return [
      { papers: [paper], movements: [received(scene, "Funds for trainings", [paper], told)] },
    ];
  });
  const rhythm = { name: "PayPlug", days: 7, delay: chance.between(2, 5), keeps: true };
  const movements = payouts(scene, "Cards of some days", rhythm, sales);
  return [{ papers: papersOf(sales), movements }, ...trainings];
};

/** Each day's orders come apart, with or without their fee. */
const orders: Strand = (scene) => {
  const { chance } = scene;
  const sales = invoicedByCard(scene);
  // Differs from the rhythm of courses by its single day and by keeps, which is drawn here.
  const rhythm = {
    name: "PayPlug",
    days: 1,
    delay: chance.between(1, 4),
    keeps: chance.happens(40),
  };
  const movements = payouts(scene, "Orders paid out apart", rhythm, sales);
  return [{ papers: papersOf(sales), movements }];
};

/** A service debits all members on one day, and tells at the month's end what came back. */
const members: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const price = chance.between(19, 59);
  const count = chance.between(20, 120);
  const service = "Collecto SAS";
  return months.map((month): Deal => {
    // The number of payers moves around count from month to month, while the price stays. With 102
    // payers at 30 the total is 3060, the fee 35.70 and the payment 3024.30.
    const paying = count + chance.between(0, 9) - chance.between(0, 6);
    const total = price * paying;
    const paper = write.sale({
      party: "Clients abonnés",
      day: endOfMonth(month),
      amounts: taxed(total),
      category: sold[company.trade],
      more: {
        description: `Prélèvements des adhérents ${month.slice(5, 7)}/${month.slice(0, 4)}, ${service}`,
        settlement_channel: "bank",
      },
    });
    // Falls in the middle of the month, so the money arrives before the date of the paper it pays.
    const day = addDays(month, chance.between(9, 14));
    const fee = cent(paying * 0.35);
    const label = company.bank.received({ day, name: service, motive: "Reversement", chance });
    const purpose = { pays: [{ paper, amount: total }], fee };
    const amount = cent(total - fee);
    return {
      papers: [paper],
      movements: [{ kind: "Members' debits", day, label, amount, purpose }],
    };
  });
};

/** Companies take turns, so that a few of them have all. */
const online: Strand = (scene) =>
  [besideExport, courses, orders, returnedGoods, members][scene.number % 6]?.(scene) ?? [];

export const soldOnline = { online };
