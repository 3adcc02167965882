import { addDays, type Day, daysBetween, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { cent, due, priceBetween, type Scene, type Strand, taxed } from "./papers";
import { received, sold } from "./sales";
import type { Deal, Kind, Movement, Paper, Part } from "./told";

interface Sale {
  readonly paper: Paper;
  readonly day: Day;
  readonly amount: number;
}

/** A card service pays out each week, some days after it, less what it keeps of each sale. */
function weeklyPayouts(
  { company, months, chance }: Scene,
  kind: Kind,
  name: string,
  sales: readonly Sale[],
): readonly Movement[] {
  const delay = chance.between(2, 5);
  const weekOf = ({ day }: Sale) => Math.floor(daysBetween(months[0], day) / 7);
  return [...groupBy(sales, weekOf)].map(([week, own]): Movement => {
    const day = addDays(months[0], 7 * week + 6 + delay);
    const pays = [...groupBy(own, ({ paper }) => paper)].map(
      ([paper, parts]): Part => ({ paper, amount: sumOf(parts) }),
    );
    const fee = cent(sumOf(own) * 0.014 + own.length * 0.25);
    const label = company.bank.received({ day, name, chance });
    return { kind, day, label, amount: cent(sumOf(own) - fee), purpose: { pays, fee } };
  });
}

const sumOf = (all: readonly { readonly amount: number }[]) =>
  cent(all.reduce((sum, { amount }) => sum + amount, 0));

const firms = ["Cabinet Orsel", "Agence Tramontane", "Studio Perle", "Librairie Sillage"] as const;

/** Private people stand on a monthly export, firms get an invoice: one payout holds both. */
const besideExport: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const service = "Mollie B.V.";
  const price = chance.between(2, 12) * 12;
  const category = sold[company.trade];
  const papers = months.map((month) => {
    const days = Array.from({ length: chance.between(8, 16) }, () =>
      addDays(month, chance.between(0, 27)),
    );
    const amounts = days.map(() => chance.between(2, 12) * 12);
    const paper = write.sale({
      party: "Clients de la boutique en ligne",
      day: endOfMonth(month),
      amounts: taxed(amounts.reduce((sum, amount) => sum + amount, 0)),
      category,
      more: {
        description: `Ventes en ligne ${month.slice(5, 7)}/${month.slice(0, 4)}, ${service}`,
        settlement_channel: "bank",
      },
    });
    const sales = days.map((day, index): Sale => ({ paper, day, amount: amounts[index] ?? 0 }));
    const invoiced = firms
      .filter(() => chance.happens(75))
      .map((party): Sale => {
        const day = addDays(month, chance.between(0, 27));
        const description = `Abonnement mensuel, payé par carte (${service})`;
        const more = { description, date_echeance: day, settlement_channel: "bank" };
        const invoice = write.sale({ party, day, amounts: taxed(price), category, more });
        return { paper: invoice, day, amount: price };
      });
    return [...sales, ...invoiced];
  });
  const sales = papers.flat();
  return [
    {
      papers: [...new Set(sales.map(({ paper }) => paper))],
      movements: weeklyPayouts(scene, "Cards beside an export", service, sales),
    },
  ];
};

/** Each course has its invoice, paid by card; a fund pays a firm's training months later. */
const courses: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const people = ["Aline Roussel", "Bruno Caillet", "Dina Farès", "Émile Jaouen", "Fanny Ortega"];
  const prices = [chance.between(4, 9) * 10, chance.between(10, 30) * 10] as const;
  const category = sold[company.trade];
  const sales = months.flatMap((month) =>
    Array.from({ length: chance.between(3, 7) }, (): Sale => {
      const day = addDays(month, chance.between(0, 27));
      const amount = chance.oneOf(prices);
      const party = chance.oneOf(people as [string, ...string[]]);
      const more = { date_echeance: day };
      const paper = write.sale({ party, day, amounts: taxed(amount), category, more });
      return { paper, day, amount };
    }),
  );
  const trainings = months.flatMap((month): readonly Deal[] => {
    if (chance.happens(30)) return [];
    const paper = write.sale({
      party: chance.oneOf(firms),
      day: addDays(month, chance.between(0, 27)),
      amounts: taxed(chance.between(60, 240) * 12),
      category,
    });
    const day = addDays(paper.day, chance.between(35, 80));
    const name = chance.oneOf(["OPCO Atlas", "AFDAS", "OPCO EP"]);
    const told = { day, name, motive: `Dossier ${chance.between(10_000, 99_999)}` };
    return [
      { papers: [paper], movements: [received(scene, "Funds for trainings", [paper], told)] },
    ];
  });
  const papers = sales.map(({ paper }) => paper);
  const movements = weeklyPayouts(scene, "Cards of some days", "PayPlug", sales);
  return [{ papers, movements }, ...trainings];
};

/** One or some pay at the desk by card, at the price that others are billed and pay by transfer. */
const desk: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const price = chance.between(5, 45) * 10 - 1;
  const category = sold[company.trade];
  const saturdays = months.flatMap((month) =>
    [4, 11, 18, 25].map((count) => addDays(month, count)),
  );
  const days = saturdays.map((day): Deal => {
    const total = price * chance.oneOf([1, 1, 2, 3]);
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
    const label = `REMISE CB DU ${day.slice(8)}/${day.slice(5, 7)}`;
    const when = addDays(day, 2);
    const purpose = { pays: [{ paper, amount: total }] };
    const payout = { kind: "A desk's cards", day: when, label, amount: total, purpose } as const;
    return { papers: [paper], movements: [payout] };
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
  const fee = months.map((month) =>
    due(
      "The bank's own",
      endOfMonth(month),
      "COMMISSIONS CB",
      -priceBetween(chance, 4, 19),
      "services_bancaires",
    ),
  );
  return [...days, ...billed, { movements: fee }];
};

/** Who has a till is paid otherwise. */
const online: Strand = (scene) => {
  if (scene.company.trade === "shop" || scene.chance.happens(25)) return [];
  return scene.chance.oneOf([besideExport, courses, desk])(scene);
};

export const paidByCard = { online };
