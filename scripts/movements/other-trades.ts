/*
 * Makes up sales and the bank movements that pay them, for trades that are not shops. Each strand
 * writes its papers through the scene, notes which part of a paper was paid on which day, and
 * gathers these sales into movements the way a terminal, an insurer or a card service pays them
 * out. The movement's purpose keeps the true split over papers, even where the label says little
 * about it. One strand pays invoices in pairs, and the other picks a single special trade for some
 * company numbers.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { inEuros } from "../../platform/accounting/records/texts";
import { sundayOf, workingDaysAfter } from "../payouts/rhythms";
import { dayMonth } from "./banks";
import { cent, due, priceBetween, type Scene, type Strand, taxed, totalOf } from "./papers";
import { papersOf, payouts, type Sale, sumOf } from "./payouts";
import { received, sold } from "./sales";
import type { Deal, Kind, Movement, Part } from "./told";

/** He waits until two are due and tells both numbers; banks on the way keep some of it. */
const twoAtOnce: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade === "shop" || chance.happens(40)) return [];
  const party = chance.oneOf(["Altier Holding", "Nordhavn Shipping", "Groupe Vasseur"]);
  const between = chance.oneOf([" ", " et ", " / "]);
  return months.flatMap((month): readonly Deal[] => {
    // The first invoice falls early in the month and the second at least a day later, so their
    // numbers are written in order of date.
    const papers = [chance.between(0, 12), chance.between(13, 26)].map((day) =>
      write.sale({
        party,
        day: addDays(month, day),
        amounts: taxed(priceBetween(chance, 150, 3500)),
        category: sold[company.trade],
      }),
    );
    // Drawn once for the month: invoices paid one by one still arrive on the same day, as two
    // movements.
    const day = addDays(endOfMonth(month), chance.between(2, 25));
    // Now and then they are paid one by one.
    const lots = chance.happens(25) ? papers.map((paper) => [paper]) : [papers];
    return lots.map((own) => {
      // A lot of one gives just its own number, so the separator shows only where two are paid
      // together.
      const numbers = own.map(({ data }) => data.numero_facture).join(between);
      const fee = chance.happens(65) ? chance.between(10, 30) : 0;
      const told = { day, name: party, motive: numbers, fee };
      return { papers: own, movements: [received(scene, "Two invoices at once", own, told)] };
    });
  });
};

const guests = ["Emma Roche", "Luc Ferrier", "Anouk Visser", "Jean Dupont", "Mairie de Briec"];

/** One closing may have several parts of a sum. */
const partsOf = (sales: readonly Sale[]) =>
  [...groupBy(sales, ({ paper }) => paper)].map(
    ([paper, own]): Part => ({ paper, amount: sumOf(own) }),
  );

/** What a terminal took on one day, in one sum. */
export function byTerminal(kind: Kind, label: (day: Day) => string, sales: readonly Sale[]) {
  // The label names the day of the sales while the money comes a working day later. Sales of 40
  // and 60 on one day make a movement of 100, and if both stand on the same paper they become one
  // part of 100.
  return [...groupBy(sales, ({ day }) => day)].map(
    ([day, own]): Movement => ({
      kind,
      day: workingDaysAfter(day, 1),
      label: label(day),
      amount: sumOf(own),
      purpose: { pays: partsOf(own) },
    }),
  );
}

/** The bar's till has one terminal; at the desk stands another, where guests pay what they are billed. */
const campsite: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const category = sold[company.trade];
  // The place tells the terminals apart, 1 for the bar and 2 for the desk. The last form leaves
  // the day out, so only amount and date can then point to the closing.
  const titled = chance.oneOf([
    (place: number, day: Day) => `REMISE CB TPE 0${place} DU ${dayMonth(day, "/")}`,
    (place: number, day: Day) => `REMISE CARTES DU ${dayMonth(day, "/")} COMMERCANT 123456${place}`,
    (place: number) => `REMISE CB TPE 445${place}`,
  ]);
  const most = chance.between(200, 700);
  // Stopping at 28 days keeps each date within its month, February included.
  const days = months.flatMap((month) =>
    Array.from({ length: 28 }, (_, count) => addDays(month, count)),
  );
  const bar = days
    .filter(() => chance.happens(50))
    .map((day): Sale => {
      const amount = priceBetween(chance, 40, most);
      const cash = chance.between(0, 12) * 5;
      const more = {
        description: "Clôture du bar",
        settlement_channel: "company_cash_530",
        paid_in_cash: cash,
        paid_by_card: amount,
      };
      // The paper counts the cash too, but the bank sees only the cards: 120.50 by card and 35 in
      // cash make a closing of 155.50 and a movement of 120.50.
      const amounts = taxed(cent(amount + cash));
      return {
        paper: write.sale({ party: "Clients de passage", day, amounts, category, more }),
        day,
        amount,
      };
    });
  const stay = (day: Day, isByCard: boolean) => {
    const description = `Séjour, emplacement ${chance.between(1, 80)}`;
    // About half of the stays paid at the desk say so on the invoice. Those settled by transfer
    // never mention a card.
    const isTold = isByCard && chance.happens(50);
    const paper = write.sale({
      party: chance.oneOf(guests as [string, ...string[]]),
      day,
      amounts: taxed(priceBetween(chance, 60, 650)),
      category,
      more: { description: `${description}${isTold ? ", payé par carte" : ""}` },
      ...(chance.happens(12) && { comes: addDays(day, 35) }),
    });
    return { paper, day, amount: totalOf(paper) };
  };
  const left = days.filter(() => chance.happens(18));
  const atDesk = left.filter(() => chance.happens(75)).map((day) => stay(day, true));
  // Whoever left without paying at the desk sends a transfer some days later. A day has at most
  // one departure, which is why comparing days is enough to separate the two groups.
  const later = left
    .filter((day) => !atDesk.some((one) => one.day === day))
    .map((day) => {
      const { paper } = stay(day, false);
      // The guest is drawn while the invoice is written, so the name for the transfer has to be
      // read back from it.
      const name = String((paper.data.receiver as { readonly nom: string }).nom);
      const told = { day: addDays(day, chance.between(3, 25)), name };
      return { papers: [paper], movements: [received(scene, "Private customers", [paper], told)] };
    });
  const ofDesk = byTerminal("A second terminal", (day) => titled(2, day), atDesk);
  const ofBar = byTerminal("Takings", (day) => titled(1, day), bar);
  const fees = months.map((month) =>
    due("The bank's own", endOfMonth(month), "COMMISSIONS CB", -25, "services_bancaires"),
  );
  return [
    { papers: papersOf([...bar, ...atDesk]), movements: [...ofDesk, ...ofBar, ...fees] },
    ...later,
    ...deposits(scene),
  ];
};

/** For next summer: some are billed at once, others weeks later. */
const deposits = (scene: Scene) =>
  scene.months.flatMap((month) =>
    ["Odile Ferrand", "Rachid Mansour", "Solène Guyot"]
      .filter(() => scene.chance.happens(40))
      .map((party): Deal => {
        const { chance, write, company } = scene;
        const day = addDays(month, chance.between(0, 26));
        // Some of these papers come 40 days after their date, long after the money, so the
        // movement must wait for its paper.
        const paper = write.sale({
          party,
          day,
          amounts: taxed(chance.between(8, 40) * 10.5),
          category: sold[company.trade],
          nature: "ACOMPTE_CLIENT",
          comes: chance.happens(55) ? day : addDays(day, 40),
        });
        const kind = "Deposits for a stay";
        const told = { day, name: party, motive: `Acompte resa ${chance.between(1000, 1999)}` };
        const transfer = received(scene, kind, [paper], told);
        // The same payment made by card at a distance: amount and purpose stay, but the label
        // loses both the customer's name and the reference.
        const online = {
          ...transfer,
          day: workingDaysAfter(day, 1),
          label: `REMISE CB VAD DU ${dayMonth(day, "/")}`,
        };
        return { papers: [paper], movements: [chance.happens(50) ? transfer : online] };
      }),
  );

/**
 * One pair sold, its price divided between the insurer, who pays later, and the customer, whose
 * share may be zero.
 */
interface Glasses {
  readonly day: Day;
  readonly insurer: string;
  readonly insured: number;
  /** Paid by card when they are fetched. */
  readonly rest: number;
}

/** Nobody can tell whose sales of a till's they were: what waits the longest is paid. */
export function takeOldest(waiting: Sale[], amount: number): readonly Part[] {
  // The caller's list is used up on purpose, so that the next payment goes on where this one
  // stopped. With 50 and 80 waiting, a payment of 70 takes the 50 and 20 of the 80, and 60 stays
  // at the front.
  const taken: Sale[] = [];
  for (let left = amount; left > 0; ) {
    const next = waiting.shift();
    // If the list runs out first, the parts come to less than the amount.
    if (!next) break;
    const part = Math.min(left, next.amount);
    taken.push({ ...next, amount: part });
    // The unpaid remainder goes back to the front, because it is still the oldest.
    if (part < next.amount) waiting.unshift({ ...next, amount: cent(next.amount - part) });
    left = cent(left - part);
  }
  return partsOf(taken);
}

/** Customers pay what their insurers leave. These pay weeks later, each for all of some weeks. */
const optician: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const category = sold[company.trade];
  const insurers = ["Mutuelle Ligeria", "Previa Santé", "Almerys"] as const;
  // Decides how the whole shop keeps its sales: one closing a week, or an invoice for each
  // customer.
  const isCounted = chance.happens(50);
  // Sorted by day because position stands for age later on, when the oldest sales are paid first.
  const all = months
    .flatMap((month) =>
      Array.from({ length: chance.between(9, 16) }, (): Glasses => {
        const insured = chance.between(6, 42) * 10;
        const rest = chance.happens(20) ? 0 : priceBetween(chance, 15, 260);
        const day = addDays(month, chance.between(0, 27));
        return { day, insurer: chance.oneOf(insurers), insured, rest };
      }),
    )
    .toSorted((one, other) => one.day.localeCompare(other.day));
  // All sales of a week share one paper dated on its Sunday. Its total holds both shares, but
  // paid_by_card names only what customers paid, so the difference is what insurers still owe.
  const counted = [...groupBy(all, ({ day }) => sundayOf(day))].flatMap(([sunday, own]) => {
    const cards = cent(own.reduce((sum, { rest }) => sum + rest, 0));
    const total = cent(cards + own.reduce((sum, { insured }) => sum + insured, 0));
    const more = {
      description: "Clôture de la semaine",
      settlement_channel: "bank",
      paid_by_card: cards,
    };
    const amounts = taxed(total);
    const paper = write.sale({ party: "Clients de passage", day: sunday, amounts, category, more });
    return own.map((one) => ({ one, paper }));
  });
  const billed = () =>
    all.map((one) => {
      const { day, insurer, insured, rest } = one;
      const parts = [
        `part mutuelle ${inEuros(insured)}${chance.happens(60) ? ` (${insurer})` : ""}`,
        rest > 0 && `reste à charge ${inEuros(rest)} payé par carte`,
      ];
      // A quarter or so of the invoices say nothing of the split. The filter drops the false left
      // in place of the customer's share when that is zero.
      const told = chance.happens(75) ? parts.filter(Boolean) : [];
      const paper = write.sale({
        party: chance.oneOf(patients),
        day,
        amounts: taxed(cent(insured + rest)),
        category,
        more: { description: ["Équipement optique", ...told].join(", ") },
      });
      return { one, paper };
    });
  const sales = isCounted ? counted : billed();
  // Sales the insurer covers in full are left out, as no card was used for them.
  const cards = sales
    .filter(({ one }) => one.rest > 0)
    .map(({ one, paper }): Sale => ({ paper, day: one.day, amount: one.rest }));
  // One key for each insurer and half month, the 14th being the last day of the first half.
  // Comparing the day as text works because it has two digits: "09" is not above "14", "20" is.
  const halfOf = ({ one }: (typeof sales)[number]) =>
    `${one.insurer} ${one.day.slice(0, 7)} ${one.day.slice(8) > "14"}`;
  // The insurers' shares in one common queue, whoever the insurer is, from which takeOldest draws
  // when sales are counted by the week.
  const insured = sales.map(({ one, paper }): Sale => ({ ...one, paper, amount: one.insured }));
  const remittances = [...groupBy(sales, halfOf).values()].map((own) => {
    // Counted from the last sale of the lot, so an insurer never pays before a sale it covers.
    const day = addDays(own.at(-1)?.one.day ?? months[0], chance.between(12, 25));
    return { day, own };
  });
  // The order matters for weekly closings: each lot uses up the front of the queue, so the
  // earliest payment must be worked out first.
  const lots = remittances
    .toSorted((one, other) => one.day.localeCompare(other.day))
    .map(({ day, own }): Movement => {
      const name = own[0]?.one.insurer ?? "";
      const motive = `Tiers payant ${chance.between(1000, 9999)}`;
      const parts = partsOf(own.map(({ one, paper }) => ({ ...one, paper, amount: one.insured })));
      // For weekly closings the amount is still the insurer's own, but it is set against the
      // oldest shares of any insurer. Single invoices are matched exactly. Since the lots together
      // equal the queue, it does not run dry.
      const pays = isCounted ? takeOldest(insured, sumOf(parts)) : parts;
      const label = company.bank.received({ day, name, motive, chance });
      return { kind: "Insurers for many", day, label, amount: sumOf(parts), purpose: { pays } };
    });
  // Works councils and people without an insurer are billed apart from the till.
  const besides = months.flatMap((month) =>
    ["CSE Chantiers Odet", "Maël Kerjean", "Yvette Lagarde"]
      .filter(() => isCounted && chance.happens(50))
      .map((party): Deal => {
        const day = addDays(month, chance.between(0, 27));
        const amounts = taxed(chance.between(10, 60) * 10);
        const more = { description: "Équipement optique, hors tiers payant" };
        const paper = write.sale({ party, day, amounts, category, more });
        const told = { day: addDays(day, chance.between(15, 45)), name: party };
        return {
          papers: [paper],
          movements: [received(scene, "Private customers", [paper], told)],
        };
      }),
  );
  // Sales of one week point to the same paper, which must be handed in once only.
  const papers = [...new Set(sales.map(({ paper }) => paper))];
  const ofCards = byTerminal(
    "Beside insurers",
    (day) => `REMISE CB DU ${dayMonth(day, "/")}`,
    cards,
  );
  return [{ papers, movements: [...ofCards, ...lots] }, ...besides];
};

/**
 * Declared below the strand that uses it, which works because strands run only after the module
 * has loaded.
 */
const patients = [
  "Aline Roussel",
  "Bruno Caillet",
  "Dina Farès",
  "Émile Jaouen",
  "Fanny Ortega",
  "Gaël Prigent",
  "Hélène Astier",
  "Ismaël Diop",
] as const;

/** Each has his invoice and pays a small price by card, one of them in dollars. */
const subscriptions: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const category = sold[company.trade];
  // One price for all customers and months, so the amount alone cannot tell whose payment it was.
  const price = chance.oneOf([9.9, 12, 29, 58.8]);
  const name = "Stripe Technology Europe Ltd";
  const sales = months.flatMap((month) => [
    ...patients
      .filter(() => chance.happens(60))
      .map((party): Sale => {
        const day = addDays(month, chance.between(0, 27));
        // Due on the day of the invoice itself, as the card is charged at once.
        const more = { description: "Abonnement mensuel", date_echeance: day };
        const amounts = taxed(price);
        return {
          paper: write.sale({ party, day, amounts, category, more }),
          day,
          amount: price,
        };
      }),
    inDollars(month),
  ]);
  const rhythm = { name, days: 7, delay: chance.between(2, 6), keeps: true };
  const movements = payouts(scene, "Subscriptions by card", rhythm, sales);
  return [{ papers: papersOf(sales), movements }];

  // The function stands after the return but is hoisted, so the sales above can call it.
  function inDollars(month: Day): Sale {
    const party = "Birchwood Analytics Inc";
    const day = addDays(month, 9);
    const ttc = chance.oneOf([59, 99]);
    const rate = chance.between(840, 940) / 1000;
    const paper = write.sale({
      party,
      day,
      amounts: { ttc, has_taxes: false, montant_non_taxable: ttc },
      category,
      more: {
        description: "Monthly subscription",
        devise: "USD",
        booking_rate: rate,
        receiver: { nom: party, country_code: "US" },
      },
    });
    // What arrives strays up to one percent from the rate booked: 99 dollars at 0.9 are booked as
    // 89.10 and bring between about 88.21 and 89.99.
    return { paper, day, amount: cent(ttc * rate * (1 + chance.between(-10, 10) / 1000)) };
  }
};

/** Where nothing else is sold at a till or by card. */
const otherTrade: Strand = (scene) => {
  const { number, company } = scene;
  // Only the numbers 5, 11, 17 and so on get such a trade, and only if the company is not a shop.
  if (company.trade === "shop" || number % 6 !== 5) return [];
  const trades = [optician, campsite, subscriptions] as const;
  // Dividing by 6 takes the trades in turn: 5 gives the optician, 11 the campsite, 17 the
  // subscriptions, and 23 the optician again.
  return trades[Math.floor(number / 6) % 3]?.(scene) ?? [];
};

export const otherTrades = { twoAtOnce, otherTrade };
