/*
 * Makes up card takings as a payment service sends them: many sales in one sum, late and often
 * less a fee. Most strands first build a list of sales, each tied to its paper, and hand it with a
 * rhythm to `payouts`, which groups them into lots and gives each lot one movement. Papers and
 * payouts seldom cover the same span, so one paper can be paid by several movements and one
 * movement can pay several papers. The desk and the members' debits write their movements
 * themselves.
 */
import { addDays, type Day, daysBetween, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { cent, due, priceBetween, type Scene, type Strand, takingsOfBefore, taxed } from "./papers";
import { received, sold } from "./sales";
import type { Deal, Kind, Movement, Paper, Part } from "./told";

/**
 * One purchase. Several can share a paper, as on an export, and then `day` may differ from the
 * paper's own day.
 */
interface Sale {
  readonly paper: Paper;
  readonly day: Day;
  readonly amount: number;
}

const sumOf = (all: readonly { readonly amount: number }[]) =>
  cent(all.reduce((sum, { amount }) => sum + amount, 0));

/**
 * With 7 days and a delay of 3, a lot that begins on the 1st ends on the 7th and is on the account
 * on the 10th.
 */
interface Rhythm {
  readonly name: string;
  /** Paid out at once. */
  readonly days: number;
  /** Its first lot begins so many days before all that is told. */
  readonly ahead?: number;
  /** Until it is on the account. */
  readonly delay: number;
  /** Kept of each sale; else it is billed. */
  readonly keeps: boolean;
}

/** What a card service sends, which was partly sold before the books begin. */
function payouts(
  { company, months, chance }: Scene,
  kind: Kind,
  { name, days, delay, keeps, ahead = 0 }: Rhythm,
  sales: readonly Sale[],
): readonly Movement[] {
  // A company without earlier balances cannot have sold before its books begin, so such sales are
  // dropped below.
  const isNew = company.balances === "none yet";
  const [begun] = company.months;
  // The paper's day decides, not the sale's. Days are text with the year first, so comparing them
  // as text puts them in order.
  const isFormer = ({ paper }: Sale) => paper.day < begun;
  const start = addDays(months[0], -ahead);
  // If the first lot begins on 30 December, a sale on 5 January is six days on and falls in lot 0;
  // one on the 6th opens lot 1.
  const lotOf = ({ day }: Sale) => Math.floor(daysBetween(start, day) / days);
  const lots = groupBy(isNew ? sales.filter((one) => !isFormer(one)) : sales, lotOf);
  return [...lots].map(([lot, own]): Movement => {
    const day = addDays(start, days * (lot + 1) - 1 + delay);
    // Grouped by paper, so that a paper with several sales in the lot gives one part with their
    // sum.
    const now = groupBy(
      own.filter((one) => !isFormer(one)),
      ({ paper }) => paper,
    );
    const pays = [...now].map(([paper, parts]): Part => ({ paper, amount: sumOf(parts) }));
    // The fee counts all sales of the lot, former ones too. Three sales of 60 cost 180 * 0.014 + 3
    // * 0.25 = 3.27, so 176.73 arrives.
    const fee = keeps ? cent(sumOf(own) * 0.014 + own.length * 0.25) : 0;
    const amount = cent(sumOf(own) - fee);
    const label = company.bank.received({ day, name, chance });
    const is = takingsOfBefore(company);
    // Nothing in this lot has a paper within the books, so a code is all that can explain it.
    if (pays.length === 0) return due("Debts of before", day, label, amount, is);
    // Parts plus `before` minus the fee must give the amount: if 60 of those 180 are former, 120 +
    // 60 - 3.27 = 176.73.
    const former = cent(sumOf(own) - sumOf(pays));
    const before = former > 0 && { before: { is, amount: former } };
    const purpose = { pays, ...(fee > 0 && { fee }), ...before };
    return { kind: before ? "A first week's cards" : kind, day, label, amount, purpose };
  });
}

/**
 * Sales share paper objects, so the set leaves each paper in once, in the order it was first met.
 */
const papersOf = (sales: readonly Sale[]) => [...new Set(sales.map(({ paper }) => paper))];

/** A web shop's program adds up what private people bought in a month, less what they sent back. */
function exported({ company, chance, write }: Scene, month: Day, service: string) {
  const days = Array.from({ length: chance.between(8, 16) }, () =>
    addDays(month, chance.between(0, 27)),
  );
  const sales = days.map((day) => ({ day, amount: chance.between(2, 12) * 12 }));
  // The total is the sum of the sales returned below, so the parts spread over several payouts add
  // up to the paper again.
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
  // One price for all firms and months, so the amount does not tell one invoice from another.
  const price = chance.between(2, 12) * 12;
  const sales = months.flatMap((month) => [
    ...exported(scene, month, name),
    ...firms
      .filter(() => chance.happens(75))
      .map((party): Sale => {
        const day = addDays(month, chance.between(0, 27));
        const description = `Abonnement mensuel, payé par carte (${name})`;
        const more = { description, date_echeance: day, settlement_channel: "bank" };
        const category = sold[company.trade];
        const paper = write.sale({ party, day, amounts: taxed(price), category, more });
        return { paper, day, amount: price };
      }),
  ]);
  const rhythm = { name, days: 7, delay: chance.between(2, 5), keeps: true };
  // The lots mix both sorts of sale: parts of an export and whole invoices end up in one movement.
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
  const all = months.map((month) => {
    const price = chance.between(3, 20) * 10;
    const isBack = chance.happens(60);
    // The first sale becomes the one that may be sent back. If the export counts 48 and goods for
    // 30 come back, he paid 78 and gets 30, which leaves the 48 that the export shows.
    const [one, ...others] = exported(scene, month, name);
    // The export counts what he kept.
    const own = one && { ...one, amount: cent(one.amount + (isBack ? price : 0)) };
    const isByCard = chance.happens(35);
    // Only a card payment goes through the service; if he pays by transfer, his sale must stay out
    // of the lots or it would be paid twice.
    const cards = own && isByCard ? [own, ...others] : others;
    return { month, own, cards, price, isBack, isByCard };
  });
  const transfers = all.flatMap(({ month, own, isBack, isByCard, price }): readonly Movement[] => {
    if (!own) return [];
    const party = chance.oneOf(people);
    // The same order number stands on his payment and on his refund, which ties the two labels
    // together.
    const order = `Cde ${chance.between(1000, 9999)}`;
    const day = addDays(month, chance.between(0, 12));
    const back = addDays(day, chance.between(7, 15));
    const pays = (amount: number) => ({ pays: [{ paper: own.paper, amount }] });
    const label = bank.received({ day, name: party, motive: order, chance });
    const motive = chance.oneOf([`Remb ${order}`, `Retour ${order}`]);
    const sent = bank.sent({ day: back, name: party, motive, chance });
    const { amount } = own;
    const kind = "Returned goods";
    // The refund leaves by transfer in either case, while the payment is told here only if it was
    // not by card.
    return [
      ...(isByCard ? [] : [{ kind, day, label, amount, purpose: pays(amount) } as const]),
      ...(isBack
        ? [{ kind, day: back, label: sent, amount: -price, purpose: pays(price) } as const]
        : []),
    ];
  });
  // Sales paid by transfer are missing here, but the month's export still gets among the papers
  // through the other sales that share it.
  const sales = all.flatMap(({ cards }) => cards);
  return [
    {
      papers: papersOf(sales),
      movements: [...payouts(scene, "Takings", rhythm, sales), ...transfers],
    },
  ];
};

/**
 * Inside `returnedGoods` another list of the same name hides this one.
 */
const people = [
  "Aline Roussel",
  "Bruno Caillet",
  "Dina Farès",
  "Émile Jaouen",
  "Fanny Ortega",
] as const;

/** Each has an invoice and pays it by card, at one of two prices. */
function invoicedByCard({ company, months, chance, write }: Scene) {
  // The low price is 40 to 90 and the high one 100 to 300, so the two never meet, and many
  // invoices have the same sum.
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
  const trainings = months.flatMap((month): readonly Deal[] => {
    if (chance.happens(30)) return [];
    const paper = write.sale({
      party: chance.oneOf(firms),
      day: addDays(month, chance.between(0, 27)),
      amounts: taxed(chance.between(60, 240) * 12),
      category: sold[company.trade],
    });
    // The fund pays 35 to 80 days after the invoice and under its own name, not that of the firm
    // on the paper.
    const day = addDays(paper.day, chance.between(35, 80));
    const name = chance.oneOf(["OPCO Atlas", "AFDAS", "OPCO EP"]);
    const told = { day, name, motive: `Dossier ${chance.between(10_000, 99_999)}` };
    return [
      { papers: [paper], movements: [received(scene, "Funds for trainings", [paper], told)] },
    ];
  });
  const rhythm = { name: "PayPlug", days: 7, delay: chance.between(2, 5), keeps: true };
  const movements = payouts(scene, "Cards of some days", rhythm, sales);
  // The trainings stay deals of their own, since the card service has no part in them.
  return [{ papers: papersOf(sales), movements }, ...trainings];
};

/** Each day's orders come apart, with or without their fee. */
const orders: Strand = (scene) => {
  const { chance } = scene;
  const sales = invoicedByCard(scene);
  // Lots of one day: with the first lot on the 1st and a delay of 2, sales of the 5th arrive on
  // the 7th. Two sales of one day still come in one sum.
  const rhythm = {
    name: "PayPlug",
    days: 1,
    delay: chance.between(1, 4),
    keeps: chance.happens(40),
  };
  const movements = payouts(scene, "Orders paid out apart", rhythm, sales);
  return [{ papers: papersOf(sales), movements }];
};

/**
 * One or some pay at the desk by card, at the price that others are billed and pay by transfer. American Express pays out
 * apart, and what a customer gets back leaves apart.
 */
const desk: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  // From 49 to 449, and shared by the desk and the billed customers, so that the amount alone does
  // not tell them apart.
  const price = chance.between(5, 45) * 10 - 1;
  const category = sold[company.trade];
  const opened = months.flatMap((month) => [4, 11, 18, 25].map((count) => addDays(month, count)));
  const days = opened.map((day): Deal => {
    const count = chance.oneOf([1, 1, 2, 3]);
    // At most one payment comes by the other card, and only if there are several.
    const apart = count > 1 && chance.happens(25) ? 1 : 0;
    // Nothing is given back when a payment comes apart or there is only one, so the day's total
    // stays above zero.
    const back = count > 1 && apart === 0 && chance.happens(20) ? 1 : 0;
    // The paper is net of the refund: three payments at 99 with one given back make 198, while the
    // movements are 297 in and 99 out.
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
    const label = `REMISE CB DU ${day.slice(8)}/${day.slice(5, 7)}`;
    // `times` bears the sign: the movement keeps it, and the part takes its absolute value.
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
        ...(back > 0 ? [move("Returned goods", 3, label, -back)] : []),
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
  // The desk's fee is taken from the account each month, not kept from the remittances, so those
  // arrive in full.
  const fees = months.map((month) => {
    const fee = -priceBetween(chance, 4, 19);
    return due("The bank's own", endOfMonth(month), "COMMISSIONS CB", fee, "services_bancaires");
  });
  return [...days, ...billed, { movements: fees }];
};

/** Closed each week, and paid out by the week: the books begin in the midst of one. */
const stall: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const [begun] = company.months;
  const end = endOfMonth(company.months.at(-1) ?? begun);
  // The added 1 keeps the last day in the list.
  const days = Array.from({ length: daysBetween(months[0], end) + 1 }, (_, index) =>
    addDays(months[0], index),
  );
  const most = chance.between(8, 60);
  const ahead = chance.between(0, 6);
  // This hides the imported `sold`, so the category below is written out.
  const sold = days
    .filter(() => chance.happens(50))
    .map((day) => ({ day, amount: chance.between(2, most) * 5 }));
  // The weeks must be cut as `payouts` cuts its lots, hence the same `ahead` and 7 days. The
  // second half of the key splits the week in which the books begin, so sales before and after get
  // separate papers.
  const weeks = groupBy(sold, ({ day }) => {
    const week = Math.floor((daysBetween(months[0], day) + ahead) / 7);
    return `${week} ${day < begun}`;
  });
  const sales = [...weeks.values()].flatMap((own) => {
    const total = sumOf(own);
    // Dated by the last sale of its group, so the paper of the earlier half stays before the
    // books' first day and `payouts` takes it as former.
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
  const rhythm = {
    name: "SumUp Payments Limited",
    days: 7,
    delay: chance.between(3, 6),
    keeps: true,
    ahead,
  };
  return [{ papers: papersOf(sales), movements: payouts(scene, "Takings", rhythm, sales) }];
};

/** A service debits all members on one day, and tells at the month's end what came back. */
const members: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const price = chance.between(19, 59);
  const count = chance.between(20, 120);
  const service = "Collecto SAS";
  return months.map((month): Deal => {
    const paying = count + chance.between(0, 9) - chance.between(0, 6);
    const total = price * paying;
    // Dated at the month's end, though the money arrives between the 10th and the 15th, so here
    // the payment comes before its paper.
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
    const day = addDays(month, chance.between(9, 14));
    // A flat fee for each member who paid: 50 members at 30 make 1500, the fee is 17.50, and
    // 1482.50 arrives.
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

/** Who has a till in his shop is paid otherwise. */
const outside: Strand = (scene) =>
  scene.company.trade === "shop" ? [] : ([desk, stall][scene.number % 3]?.(scene) ?? []);

/**
 * Both pick by the remainder of `scene.number`, and a remainder beyond the list gives no deals:
 * number 5 gets nothing online, and 2 or 5 nothing outside. Reordering a list, or changing its
 * divisor, gives companies other strands.
 */
export const paidByCard = { online, outside };
