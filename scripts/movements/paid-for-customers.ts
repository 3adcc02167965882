/*
 * Invents sales whose money arrives by a roundabout way: a manager pays for several buildings, a
 * bank collects many invoices in one sum, a factor advances most of an invoice, or an insurer pays
 * all but the excess. Each strand reads the scene, draws its choices from chance, writes its
 * papers through the shared writer and returns deals that pair papers with bank movements. The
 * purpose of a movement lists which paper it settles and by how much, so a changed amount needs a
 * changed purpose. The writer numbers sales as they are written, so reordering the calls renumbers
 * the invoices.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { inCapitals } from "./banks";
import { cent, due, partyOf, priceBetween, type Strand, taxed, totalOf } from "./papers";
import { received, sold } from "./sales";
import type { Deal, Movement, Paper } from "./told";

/** He pays for several buildings at once; some invoices bear his name beside theirs. */
const propertyManager: Strand = (scene) => {
  // Buildings, their usual prices and the manager's patience are drawn once, before the months are
  // gone through, so that the same client is recognisable from month to month.
  const { company, months, chance, write } = scene;
  if (company.trade === "shop" || chance.happens(50)) return [];
  const name = chance.oneOf(["Régie du Rhône", "Cabinet Fontenay", "Gestion Kerzo"]);
  const isNamed = chance.happens(40);
  // A gross price that is a multiple of 6 gives a round net at 20 %: 15 * 6 = 90 is 75 net. The
  // extra charges further down are multiples of 6 for the same result.
  const buildings = ["SDC 12 rue Pasteur", "SDC Les Tilleuls", "SDC Le Belvédère", "SDC Quai Sud"]
    .slice(0, chance.between(2, 4))
    .map((building) => ({ building, price: chance.between(15, 90) * 6 }));
  // The usual delay after the end of the month; each payment adds up to three days of its own to
  // it.
  const patience = chance.between(10, 35);
  // Carried from one month to the next by the callback below, so the months must be gone through
  // in order. What is still held back after the last month stays unpaid.
  let late: readonly Paper[] = [];
  return months.map((month): Deal => {
    const papers = buildings.map(({ building, price }) =>
      write.sale({
        party: isNamed ? `${building} c/o ${name}` : building,
        day: addDays(endOfMonth(month), -chance.between(0, 2)),
        amounts: taxed(chance.happens(20) ? price + chance.between(2, 20) * 6 : price),
        category: sold[company.trade],
      }),
    );
    // Older invoices come first, so the one held back is the last of this month's and none waits
    // twice. Putting the new ones first could postpone the same invoice again and again.
    const now = [...late, ...papers];
    // One has to be looked at again, and is paid with those of the next month.
    late = chance.happens(15) ? now.slice(-1) : [];
    // With one invoice carried over, three new ones and one held back, now has four entries and
    // pays the first three. The deal still lists this month's three papers, so its movement can
    // settle a paper that belongs to the deal before.
    const pays = now.slice(0, now.length - late.length);
    const day = addDays(endOfMonth(month), patience + chance.between(0, 3));
    const motive = chance.happens(50) ? `${chance.between(100, 9999)}` : undefined;
    const told = { day, name, ...(motive && { motive }) };
    return { papers, movements: [received(scene, "Property managers", pays, told)] };
  });
};

/** Direct debits or bills of exchange of some customers: one sum, which tells at most how many. Some come back. */
const collected: Strand = (scene) => {
  // One draw, isDebit, settles the wording, the due date, the label of a return and its fee, so
  // that direct debits and bills of exchange never mix within a company.
  const { company, months, chance, write } = scene;
  if (chance.happens(50)) return [];
  const isDebit = chance.happens(50);
  // One wording is picked for the whole strand and kept as a function, because the count is known
  // only once a lot is formed. Numbers inside the wording are drawn anew at each call.
  const titled = chance.oneOf(
    isDebit
      ? [
          (count: number) => `REMISE PRLV SEPA CORE ${chance.between(10, 99)} NB OPE ${count}`,
          () => "REMISE PRELEVEMENTS SEPA",
        ]
      : [
          (count: number) => `REMISE LCR ${count} EFFETS`,
          () => `ENCAISSEMENT EFFETS ${chance.between(1000, 9999)}`,
        ],
  );
  const customers = [
    "Crèche Les Lutins",
    "Auberge du Lac",
    "Pressing Ravel",
    "Boutique Safran",
    "Optique Duroc",
    "Fleurs d’Ici",
  ].filter(() => chance.happens(70));
  const invoices = months.flatMap((month) => {
    // All invoices of a month get the same due date whatever their own day, and this is what later
    // gathers them into one lot.
    const next = addMonths(month, 1);
    const dueOn = isDebit ? addDays(next, 4) : endOfMonth(next);
    return customers
      .filter(() => chance.happens(75))
      .map((party) => {
        const paper = write.sale({
          party,
          day: addDays(month, chance.between(0, 27)),
          amounts: taxed(priceBetween(chance, 60, 900)),
          category: sold[company.trade],
          more: { date_echeance: dueOn },
        });
        return { paper, dueOn };
      });
  });
  // Grouping by due date gives one deal for each month that has invoices; a month without any
  // yields no lot and so no movement.
  return [...groupBy(invoices, ({ dueOn }) => dueOn)].map(([dueOn, lot]): Deal => {
    const papers = lot.map(({ paper }) => paper);
    const day = addDays(dueOn, chance.between(0, 2));
    const whole = received(scene, "Collected in lots", papers, { day, name: "" });
    // The first paper may come back and the second may be credited. As they are different papers,
    // both can happen in one lot without touching the same invoice; a lot of one invoice gets no
    // credit note.
    const [first, second] = papers;
    const back = first && chance.happens(25) ? cameBack(first, day) : [];
    const label = titled(papers.length);
    if (!second || !chance.happens(20)) {
      return { papers, movements: [{ ...whole, label }, ...back] };
    }
    // What one of them sent back is taken off.
    const off = cent(totalOf(second) * chance.oneOf([0.1, 0.25]));
    const credit = write.sale({
      party: partyOf(second),
      day: addDays(second.day, 3),
      amounts: taxed(off),
      category: sold[company.trade],
      nature: "AVOIR_CLIENT",
      more: { is_avoir: true },
    });
    // The credit note is listed at its positive total like the invoices, though it lowers the sum
    // received. If the whole was 500 and 50 is taken off, the movement is 450 and pays holds 50,
    // not -50; only the nature of the paper tells the direction.
    const pays = [...papers, credit].map((paper) => ({ paper, amount: totalOf(paper) }));
    const less = { ...whole, label, amount: cent(whole.amount - off), purpose: { pays } };
    return { papers: [...papers, credit], movements: [less, ...back] };
  });

  /** It is owed again, and paid by transfer in the end. */
  function cameBack(paper: Paper, collectedOn: Day): readonly Movement[] {
    // Gives three movements: the sum taken back, the bank's fee, and a new payment by the
    // customer. The paper is thus paid, unpaid and paid again, which nets to one payment.
    const party = partyOf(paper);
    const day = addDays(collectedOn, chance.between(3, 8));
    const amount = totalOf(paper);
    const how = isDebit ? chance.oneOf(["REJET PRLV", "PRLV IMPAYE"]) : "LCR IMPAYEE";
    const name = chance.happens(70) ? inCapitals(party) : chance.between(1000, 99_999);
    // Counted from the day of the return and not from the collection, so the second payment always
    // follows the return.
    const again = { day: addDays(day, chance.between(4, 20)), name: party };
    const fee = isDebit ? "FRAIS PRLV IMPAYE" : "FRAIS EFFET IMPAYE";
    return [
      {
        kind: "Sent back by the bank",
        day,
        label: `${how} ${name}`,
        amount: -amount,
        purpose: { pays: [{ paper, amount }] },
      },
      due("The bank's own", day, fee, -chance.between(8, 20), "services_bancaires"),
      received(scene, "Sent back by the bank", [paper], again),
    ];
  }
};

/** He pays most of an invoice at once and the rest when its customer paid him; his own bill is debited. */
const factor: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (company.trade === "shop" || chance.happens(70)) return [];
  const name = chance.oneOf(["Lion Factor", "Armor Affacturage"]);
  const share = chance.oneOf([0.85, 0.9]);
  // Goes through the company's own months, not those of the scene, which may begin before the
  // books.
  return company.months.map((month): Deal => {
    const papers = ["Logistique Brémond", "Travaux Publics Cazal"]
      .filter(() => chance.happens(70))
      .map((party) =>
        write.sale({
          party,
          day: addDays(month, chance.between(0, 24)),
          amounts: taxed(cent(chance.between(800, 6000) * 1.2)),
          category: sold[company.trade],
        }),
      );
    // Both parts of an invoice share one slip number, the only thing in their wording that ties
    // the balance to its advance.
    const financed = papers.flatMap((paper): readonly Movement[] => {
      const slip = chance.between(10, 99);
      // The movement is first made as if the whole paper were paid; then amount and purpose are
      // both replaced by the part, and must stay equal.
      const part = (amount: number, days: number, motive: string): Movement => {
        const day = addDays(paper.day, days);
        const told = received(scene, "Factors", [paper], { day, name, motive });
        return { ...told, amount, purpose: { pays: [{ paper, amount }] } };
      };
      // The balance is what remains after the rounded advance, not a second percentage, so the two
      // add up to the invoice: 1201.20 at 0.85 gives 1021.02 and then 180.18.
      const first = cent(totalOf(paper) * share);
      return [
        part(first, chance.between(1, 4), `Financement bord ${slip}`),
        part(cent(totalOf(paper) - first), chance.between(35, 60), `Solde bord ${slip}`),
      ];
    });
    const day = endOfMonth(month);
    // The commission is billed each month, even when no invoice was handed over. It is a purchase
    // paid by its own debit and is not deducted from the advances.
    const fee = write.bill({
      party: name,
      day,
      amounts: taxed(priceBetween(chance, 40, 160)),
      category: "services_bancaires",
    });
    // The wording carries the day of the bill, while the money leaves three days later.
    const debit = {
      kind: "Factors",
      day: addDays(day, 3),
      label: company.bank.debited({ day, name, motive: "Commission", chance }),
      amount: -totalOf(fee),
      purpose: { pays: [{ paper: fee, amount: totalOf(fee) }] },
    } as const;
    return { papers: [...papers, fee], movements: [...financed, debit] };
  });
};

/** The insurer pays first, and the customer his excess once he is reminded of it. */
const excessLater: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade === "shop" || company.trade === "advice" || chance.happens(35)) return [];
  // A month without a claim gives an empty list, which flatMap drops, so no empty deal is
  // returned.
  return months.flatMap((month): readonly Deal[] => {
    if (chance.happens(40)) return [];
    const party = chance.oneOf(["Irène Sabatier", "Loïc Kermarrec", "Nour Haddadi"]);
    const paper = write.sale({
      party,
      day: addDays(month, chance.between(0, 27)),
      amounts: taxed(priceBetween(chance, 400, 4200)),
      category: sold[company.trade],
    });
    const excess = chance.between(10, 45) * 10;
    const claim = `Sinistre ${chance.between(100_000, 999_999)}`;
    // Now and then the second word of the customer's name follows the claim number; otherwise the
    // insurer's transfer gives no hint of whose invoice it pays.
    const motive = chance.happens(30) ? `${claim} ${party.split(" ")[1]}` : claim;
    const name = chance.oneOf(["MMA IARD", "Générali IARD", "Mutuelle des Artisans"]);
    const part = (amount: number, told: { day: Day; name: string; motive?: string }): Movement => ({
      ...received(scene, "Insurers of customers", [paper], told),
      amount,
      purpose: { pays: [{ paper, amount }] },
    });
    // The customer's share is dated from the insurer's payment, so it always comes second. An
    // invoice of 1200 with an excess of 300 brings 900 from the insurer and 300 from the customer.
    const paidOn = addDays(paper.day, chance.between(6, 25));
    const rest = part(excess, { day: addDays(paidOn, chance.between(5, 30)), name: party });
    // Drawn in any case but used only when the customer pays by cheque; the cheque's wording then
    // replaces the one that has his name.
    const label = company.bank.chequesPaidIn(chance);
    return [
      {
        papers: [paper],
        movements: [
          part(cent(totalOf(paper) - excess), { day: paidOn, name, motive }),
          chance.happens(40) ? { ...rest, label } : rest,
        ],
      },
    ];
  });
};

export const paidForCustomers = { propertyManager, collected, factor, excessLater };
