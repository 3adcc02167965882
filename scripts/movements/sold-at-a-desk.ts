/*
 * Gives companies other than shops card takings, either at a desk on fixed days or at a stall that
 * closes by the week. The desk writes a paper for each day and makes its movements itself, and
 * adds invoices at the same price and monthly card fees. The stall draws its sales first, groups
 * them by week under one paper each, and leaves the movements to payouts. The company's number
 * decides which of the two it gets, if any.
 */
import { addDays, daysBetween, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { due, priceBetween, type Strand, taxed } from "./papers";
import { papersOf, payouts, type Sale, sumOf } from "./payouts";
import { received, sold } from "./sales";
import type { Deal, Kind, Movement } from "./told";

/**
 * One or some pay at the desk by card, at the price that others are billed and pay by transfer. American Express pays out
 * apart, and what a customer gets back leaves apart.
 */
const desk: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  // One less than a multiple of ten, from 49 to 449. It is drawn once and also used for the
  // invoices below, so that card takings and transfers can have equal amounts.
  const price = chance.between(5, 45) * 10 - 1;
  const category = sold[company.trade];
  const opened = months.flatMap((month) => [4, 11, 18, 25].map((count) => addDays(month, count)));
  const days = opened.map((day): Deal => {
    const count = chance.oneOf([1, 1, 2, 3]);
    // American Express and a return exclude each other, and both need two sales or more. So at
    // least one sale is left for the ordinary card movement.
    const apart = count > 1 && chance.happens(25) ? 1 : 0;
    const back = count > 1 && apart === 0 && chance.happens(20) ? 1 : 0;
    // The paper counts only what was kept. With a price of 99, three sales and one return it says
    // 198, while the bank shows 297 in and 99 out.
    const total = price * (count - back);
    const paper = write.sale({
      party: "Clients de passage",
      day,
      amounts: taxed(total),
      category,
      more: {
        description: "Clôture de caisse",
        settlement_channel: "bank",
        paid_by_card: total,
      },
    });
    // The day is text with year, month and day in that order, so 2024-03-05 becomes "CB DU 05/03".
    const told = `CB DU ${day.slice(8)}/${day.slice(5, 7)}`;
    const label = `REMISE ${told}`;
    /** Its bank calls it one or the other. */
    const returned = scene.number % 2 === 0 ? label : `REMBOURSEMENT ${told}`;
    // A negative times gives money going out, but the amount in pays stays positive, so the
    // direction is told by the movement's amount alone.
    const move = (kind: Kind, days: number, text: string, times: number): Movement => ({
      kind,
      day: addDays(day, days),
      label: text,
      amount: price * times,
      purpose: { pays: [{ paper, amount: price * Math.abs(times) }] },
    });
    const amex = `VIR AMERICAN EXPRESS PAYMENT ${chance.between(1000, 9999)}`;
    return {
      papers: [paper],
      movements: [
        move("A desk's cards", 2, label, count - apart),
        ...(apart > 0 ? [move("A desk's cards", 5, amex, apart)] : []),
        ...(back > 0 ? [move("Returned goods", 3, returned, -back)] : []),
      ],
    };
  });
  const billed = months.flatMap((month) =>
    ["Odile Ferrand", "Rachid Mansour", "Solène Guyot"]
      .filter(() => chance.happens(45))
      .map((party): Deal => {
        const day = addDays(month, chance.between(0, 27));
        const paper = write.sale({ party, day, amounts: taxed(price), category });
        const told = { day: addDays(day, chance.between(6, 35)), name: party };
        return {
          papers: [paper],
          movements: [received(scene, "Private customers", [paper], told)],
        };
      }),
  );
  // These debits have no papers, so they are returned together as one deal.
  const fees = months.map((month) => {
    const fee = -priceBetween(chance, 4, 19);
    return due("The bank's own", endOfMonth(month), "COMMISSIONS CB", fee, "services_bancaires");
  });
  return [...days, ...billed, { movements: fees }];
};

/** Closed each week, and paid out by the week: the books begin in the midst of one. */
const stall: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  // The scene's months may start before the company's own; begun marks where the books begin.
  const [begun] = company.months;
  const end = endOfMonth(company.months.at(-1) ?? begun);
  // One is added so that the last day counts too: from the 1st to the 31st is 30 days apart but 31
  // days.
  const days = Array.from({ length: daysBetween(months[0], end) + 1 }, (_, index) =>
    addDays(months[0], index),
  );
  const most = chance.between(8, 60);
  const ahead = chance.between(0, 6);
  // Hides the imported sold inside this function. The filter keeps the days in order, which the
  // paper's date below relies on.
  const sold = days
    .filter(() => chance.happens(50))
    .map((day) => ({ day, amount: chance.between(2, most) * 5 }));
  // ahead says how many days of the first week have already gone by: with 3, days 0 to 3 fall in
  // week 0 and day 4 opens week 1. The key also tells days before the books from those after, so a
  // week that spans their start becomes two groups with a paper each.
  const weeks = groupBy(sold, ({ day }) => {
    const week = Math.floor((daysBetween(months[0], day) + ahead) / 7);
    return `${week} ${day < begun}`;
  });
  const sales = [...weeks.values()].flatMap((own) => {
    const total = sumOf(own);
    const paper = write.sale({
      party: "Clients du marché",
      day: own.at(-1)?.day ?? begun,
      amounts: taxed(total),
      category: "vente_marchandises",
      more: {
        description: "Clôture de la semaine",
        settlement_channel: "bank",
        paid_by_card: total,
      },
    });
    return own.map((one): Sale => ({ ...one, paper }));
  });
  // Takes the same ahead as the grouping above; changing it in one place only would let payouts
  // and papers count weeks from different days.
  const rhythm = {
    name: "SumUp Payments Limited",
    days: 7,
    delay: chance.between(3, 6),
    keeps: true,
    ahead,
  };
  return [{ papers: papersOf(sales), movements: payouts(scene, "Takings", rhythm, sales) }];
};

/** Who has a till in his shop is paid otherwise. */
const outside: Strand = (scene) =>
  scene.company.trade === "shop" ? [] : ([desk, stall][scene.number % 3]?.(scene) ?? []);

export const soldAtADesk = { outside };
