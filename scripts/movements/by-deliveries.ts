/*
 * Makes up purchases of goods that the supplier debits from the account, each deal holding its
 * bills and the movement that pays them. One strand gathers a month's deliveries into lots and
 * debits each lot in one sum, the other debits bill by bill. Chance and the company's trade decide
 * first whether a strand yields anything. A shop may get both, a company that gives advice gets
 * neither.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { cent, priceBetween, type Strand, taxed, totalOf } from "./papers";
import { paid } from "./purchases";
import type { Deal, Paper } from "./told";

const category = "achat_marchandises";

/** Where a month's days end, for whom debits several of them at once. */
const ends = { "ten days": [10, 20, 31], "half a month": [15, 31] } as const;

/** An invoice with each delivery; ten days or half a month of them are debited a month later, less what went back. */
const deliveries: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade !== "shop" || chance.happens(35)) return [];
  const party = chance.oneOf(["Répartition Ponant", "Halles Service Gros"]);
  const until = ends[chance.oneOf(["ten days", "half a month"] as const)];
  const often = chance.between(40, 85);
  const most = chance.between(150, 900);
  const patience = chance.oneOf([10, 30]);
  return months.flatMap((month) => {
    // Counts from the month's first day, so each month must be given as its first.
    const days = Array.from({ length: Number(endOfMonth(month).slice(8)) }, (_, count) =>
      addDays(month, count),
    );
    const bill = (day: Day, amount: number, isBack = false) =>
      write.bill({
        party,
        day,
        amounts: taxed(amount),
        category,
        comes: addDays(day, chance.between(0, 4)),
        ...(isBack && { nature: "AVOIR_FOURNISSEUR", more: { is_avoir: true } }),
      });
    // A plain date is read as UTC midnight, so asking for the UTC weekday finds Sundays in
    // whatever zone this runs.
    const brought = days
      .filter((day) => new Date(day).getUTCDay() !== 0 && chance.happens(often))
      .map((day) => bill(day, priceBetween(chance, 30, most)));
    // The first end not before the day wins: with ends 10, 20 and 31, a delivery of the 15th goes
    // to 20. A stretch without deliveries makes no lot, and so no debit.
    const lots = groupBy(brought, ({ day }) => until.find((end) => Number(day.slice(8)) <= end));
    return [...lots].map(([end = 31, bills]): Deal => {
      // 31 stands for whatever day the month ends on. Counted plainly, it would lead from April
      // into the 1st of May.
      const last = end === 31 ? endOfMonth(month) : addDays(month, end - 1);
      // Of any delivery, also one that was debited before.
      const back = chance.happens(35) ? [bill(last, chance.between(5, 29), true)] : [];
      const sum = (papers: readonly Paper[]) =>
        papers.reduce((all, paper) => all + totalOf(paper), 0);
      const papers = [...bills, ...back];
      // A lot that ends on 20 March, with a patience of 30 days, is debited from 19 to 21 April.
      const day = addDays(last, patience + chance.between(0, 2));
      const label = company.bank.debited({ day, name: party, chance });
      // What went back is priced from 5 to 29, below the 30 where a delivery starts, so the sum
      // stays a debit.
      const amount = -cent(sum(bills) - sum(back));
      const pays = papers.map((paper) => ({ paper, amount: totalOf(paper) }));
      return {
        papers,
        movements: [{ kind: "Debits by days", day, label, amount, purpose: { pays } }],
      };
    });
  });
};

/** Some invoices a month, each debited by itself after 30 days. One of ten gets lost. */
const eachByItself: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade === "advice" || chance.happens(40)) return [];
  const party = chance.oneOf(["Laboratoires Aubrac", "Comptoir Celte"]);
  const most = chance.between(300, 6000);
  return months.flatMap((month) =>
    [0, 10, 20].map((place): Deal => {
      const day = addDays(month, place + chance.between(0, 7));
      // A bill that never comes is debited all the same, which leaves a movement without its
      // paper.
      const paper = write.bill({
        party,
        day,
        amounts: taxed(priceBetween(chance, most / 3, most)),
        category,
        ...(chance.happens(10) && { comes: "never" }),
      });
      // A calendar month later: a bill of 5 March is debited on 5 April.
      const when = addMonths(day, 1);
      return {
        papers: [paper],
        movements: [paid(scene, "Debits by invoice", paper, ["debited", when, party])],
      };
    }),
  );
};

export const byDeliveries = { deliveries, eachByItself };
