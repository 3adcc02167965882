/*
 * Makes up a school's sales and the money they bring, for one company in twelve at most. Each
 * month enrols pupils for packages and sells single lessons, and both fill lists of what was paid
 * by card, by cheque or by a fund. Only when all months are through are these lists grouped into
 * movements, because instalments of one month's pupils fall into the next two. All of it goes out
 * as one deal, since a deposit mixes the papers of several pupils.
 */
import { addDays, addMonths, type Day, daysBetween } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { inEuros } from "../../platform/accounting/records/texts";
import { dayMonth } from "./banks";
import { byTerminal } from "./other-trades";
import { type Strand, taxed } from "./papers";
import { type Sale, sumOf } from "./payouts";
import { received, sold } from "./sales";
import type { Movement, Paper } from "./told";

const firstNames = ["Léa", "Hugo", "Manon", "Yanis", "Inès", "Théo", "Sarah", "Noé"] as const;
const lastNames = ["Caradec", "Bonnet", "Rivoal", "Diallo", "Perrin", "Le Bihan", "Costa"] as const;

/**
 * Pupils pay a package in parts, on the days that its invoice prints, give or take some. They pay by card, or leave their
 * cheques at the school, which brings those of a week to the bank. Single lessons are paid by card beside them, and a fund
 * pays for some pupils, whose invoices bear their own names.
 */
const packages: Strand = (scene) => {
  const { number, company, months, chance, write } = scene;
  // No company gets this beside the insurers at a till: a number that leaves 8 by twelve leaves 2
  // by six, and those ask for 4.
  if (company.trade === "shop" || number % 12 !== 8) return [];
  const category = sold[company.trade];
  // Drawn anew for each sale, so two papers may bear the same name.
  const pupil = () => `${chance.oneOf(firstNames)} ${chance.oneOf(lastNames)}`;
  const cards: Sale[] = [];
  const cheques: Sale[] = [];
  const funded: Paper[] = [];
  const papers: Paper[] = [];
  for (const month of months) {
    for (let count = chance.between(3, 7); count > 0; count -= 1) enrol(month);
    for (let count = chance.between(6, 14); count > 0; count -= 1) {
      // At most the 28th, a day that every month has. Instalments a month apart thus keep their
      // day.
      const day = addDays(month, chance.between(0, 27));
      const amount = chance.oneOf([52, 55, 110]);
      // Half of the lessons say on the paper how they were paid, though all of them go by card.
      const told = chance.happens(50) ? ", payée par carte" : "";
      const more = { description: `Leçon de conduite${told}` };
      const paper = write.sale({ party: pupil(), day, amounts: taxed(amount), category, more });
      papers.push(paper);
      cards.push({ paper, day, amount });
    }
  }
  // Weeks run from the first day of the first month, not from Monday: days 0 to 6 are week 0, day
  // 7 opens week 1.
  const weekOf = ({ day }: Sale) => Math.floor(daysBetween(months[0], day) / 7);
  // Cheques stand in order of enrolment, with later instalments among them, so the days are sorted
  // to find the last one. The deposit comes a day after it, never before a cheque it holds.
  const broughtIn = [...groupBy(cheques, weekOf).values()].map(
    (own): Movement => ({
      kind: "Packages paid in parts",
      day: addDays(
        own
          .map(({ day }) => day)
          .toSorted()
          .at(-1) ?? months[0],
        1,
      ),
      label: company.bank.chequesPaidIn(chance),
      amount: sumOf(own),
      purpose: { pays: own },
    }),
  );
  // One transfer for all funded papers of a calendar month, 20 days after the latest of them. A
  // fund pays a package whole, not in parts.
  const lots = [...groupBy(funded, ({ day }) => day.slice(0, 7)).values()].map((own) => {
    const day = addDays(
      own
        .map((one) => one.day)
        .toSorted()
        .at(-1) ?? months[0],
      20,
    );
    const name = "Caisse des dépôts et consignations";
    return received(scene, "Funds for trainings", own, { day, name, motive: "CPF" });
  });
  const ofCards = byTerminal(
    "Packages paid in parts",
    (day) => `REMISE CB DU ${dayMonth(day, "/")}`,
    cards,
  );
  return [{ papers, movements: [...ofCards, ...broughtIn, ...lots] }];

  // Writes the paper of one package and puts its payments on the lists above, which must exist
  // before the first call.
  function enrol(month: Day): void {
    const day = addDays(month, chance.between(0, 27));
    const rest = chance.oneOf([300, 400, 400]);
    // With 390 and twice 300, the package comes to 990.
    const parts = [chance.oneOf([390, 450, 490]), rest, rest];
    const days = parts.map((_, index) => addMonths(day, index));
    const isTold = chance.happens(80);
    // Prints the days agreed, not those of the payments. One pupil in five or so gets only the
    // number of parts.
    const plan = parts.map(
      (part, index) => `${inEuros(part)} le ${dayMonth(days[index] ?? day, "/")}`,
    );
    const paper = write.sale({
      party: pupil(),
      day,
      amounts: taxed(sumOf(parts.map((amount) => ({ amount })))),
      category,
      more: { description: `Forfait 20 heures, ${isTold ? plan.join(", ") : "payable en 3 fois"}` },
    });
    papers.push(paper);
    // Card is named twice to make it as likely as cheque and fund together.
    const way = chance.oneOf(["card", "card", "cheque", "fund"] as const);
    if (way === "fund") funded.push(paper);
    else {
      const sales = parts.map((amount, index): Sale => {
        // The first part is paid on the day itself, a later one sometimes up to five days after
        // the day printed.
        const late = index > 0 && chance.happens(25) ? chance.between(1, 5) : 0;
        return { paper, amount, day: addDays(days[index] ?? day, late) };
      });
      (way === "card" ? cards : cheques).push(...sales);
    }
  }
};

export const taughtInPackages = { packages };
