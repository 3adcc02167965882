/*
 * Checks that sales told by two papers are taxed once: a club's debits on till closings and on the
 * collector's statement, and a trainer's card sales on invoices and on an export. Builders turn a
 * few numbers into months of papers and bank movements, `playMonths` plays them on one shared desk
 * with answers chosen by question code, and the tests compare VAT, what stays open and how many
 * questions came. The last test goes on working with the desk after `playMonths` returns, so its
 * steps depend on that state.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "./testing/fresh-bookkeeping";
import { taxed } from "./testing/monthly-papers";
import { type PlayedMonth, playMonths } from "./testing/played-months";
import type { Movement } from "./testing/tellings";
import { sale, takings } from "./testing/usual-papers";

const desk = await openFreshBookkeeping();
const service = { accounting_category: "prestation_services", settlement_channel: "bank" };
const cent = (euros: number) => Math.round(euros * 100) / 100;

/** Members of a club pay 39 € by debit on the 5th, and some at the desk. */
function ofClub(
  month: string,
  members: number,
  sentBack: number,
  tellsCards: boolean,
): PlayedMonth {
  // Card takings of the three closings, 607 in all, a sum that the expected VAT below relies on.
  const desk = [
    ["05", 60],
    ["12", 429],
    ["19", 118],
  ] as const;
  const collected = (members - sentBack) * 39;
  // Card takings reach the bank the day after each closing. The collector pays out less 0.20 per
  // member and 1 per debit sent back: in September 5655 - 30 - 5 = 5620. The 35 kept are what the
  // test expects open when the cards aren't told.
  return {
    papers: [
      ...desk.map(([day, cards]) => {
        // This closing counts even the debits that are later sent back: in September 60 + 150 × 39
        // = 5910, while the collector's statement has 145 × 39 = 5655.
        const debits = day === "05" ? members * 39 : 0;
        return takings(`Z ${month}-${day}`, `${month}-${day}`, (cards + debits) / 1.2, {
          ...service,
          ...(tellsCards && { paid_by_card: cards }),
        });
      }),
      takings(`Prélèvements ${month}`, `${month}-28`, collected / 1.2, {
        ...service,
        description: "Prélevio, relevé du mois",
      }),
    ],
    moved: [
      ...desk.map(
        ([day, cards]): Movement => [
          `${month}-${Number(day) + 1}`.replace(/-(\d)$/, "-0$1"),
          `REMISE CB DU ${day}/${month}`,
          cards,
        ],
      ),
      [`${month}-13`, "VIR PRELEVIO SAS", cent(collected - members * 0.2 - sentBack)],
    ],
  };
}

// Of a closing that was approved, what was sent back is taken off only by somebody.
test.each([
  [true, false, 1, {}],
  [true, true, 2, {}],
  // What was sent back shows only when all others have paid, beside what the collector keeps for his bill.
  [false, false, 3, { "Z 09-05": 35, "Z 11-05": 34 }],
  [false, true, 3, { "Z 09-05": 35, "Z 11-05": 34 }],
])(
  "members' debits count once, on a till's closings and the statement of who collects them (tells cards: %s, approved at once: %s)",
  async (tellsCards, isQuick, questions, left) => {
    const months = [
      ofClub("09", 150, 5, tellsCards),
      ofClub("10", 153, 0, tellsCards),
      ofClub("11", 155, 3, tellsCards),
    ];
    const { vat, open, asked } = await playMonths(desk, months, {
      isQuick,
      // A code that isn't listed gives undefined, so no answer is chosen here for it.
      answer: ({ code }) =>
        ({ sales_told_twice: "same", debits_sent_back: "sent_back" })[code as string],
    });
    // Members whose debits held: 150 - 5, 153 - 0 and 155 - 3. September comes to 607 + 5655 =
    // 6262 with tax, and a sixth of that, 1043.67, is the VAT at 20 %.
    const sold = [145, 153, 152].map((paid) => 607 + paid * 39);
    expect({ vat, open, questions: asked.length }).toEqual({
      vat: sold.map((sum) => cent(sum / 6)),
      open: left,
      questions,
    });
  },
);

/** A trainer's card service pays out each week, less 1.4 %: private people stand on its export, firms get an invoice. */
const weeks = [
  { last: "07", paid: "11", online: 600, firm: "Cabinet Orsel", invoiced: 49 },
  { last: "14", paid: "18", online: 480, firm: "Studio Perle", invoiced: 99 },
  { last: "21", paid: "25", online: 720, firm: "Librairie Sillage", invoiced: 49 },
  { last: "28", paid: "04", online: 360, firm: undefined, invoiced: 0 },
] as const;
const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0);
const online = sumOf(weeks.map((week) => week.online));
const invoiced = sumOf(weeks.map((week) => week.invoiced));
/**
 * `times` multiplies the invoices alone. The first week gives (600 + 49) × 0.986 = 639.91. `month`
 * is that of the payout, which for the last week is the month after the sales.
 */
const payout = (month: number, { paid, ...week }: (typeof weeks)[number], times = 1): Movement => [
  `${String(month).padStart(2, "0")}-${paid}`,
  "VIR ENCAISSEO SAS",
  cent((week.online + week.invoiced * times) * 0.986),
];

/** Not each of them names the service. */
const byCard = (total: number) => `Abonnement, payé par carte${total > 49 ? "" : " (Encaisseo)"}`;

const byService = "Encaisseo, export des ventes par carte";

function ofTrainer(
  month: number,
  exported: number,
  { times = 1, says = byService } = {},
): PlayedMonth {
  const name = String(month).padStart(2, "0");
  const bill = (receiver: string, day: string, total: number, description: string) =>
    sale({
      ...service,
      receiver: { nom: receiver },
      numero_facture: `F-${name}-${day}`,
      date_facture: `${name}-${day}`,
      montants: taxed(total / 1.2),
      description,
    });
  const [, , , last] = weeks;
  // The last week is paid on the 4th of the next month, so a month opens with the payout for the
  // one before; July, the first played, has none. The town hall's 360 comes by transfer and is in
  // no payout.
  return {
    papers: [
      ...weeks.flatMap(({ last: day, firm, invoiced: total }) =>
        firm ? [bill(firm, day, total * times, byCard(total))] : [],
      ),
      bill("Mairie de Brest", "10", 360, "Formation"),
      takings(`Ventes ${name}`, `${name}-28`, exported / 1.2, {
        ...service,
        description: says,
      }),
    ],
    moved: [
      ...(month > 7 ? [payout(month, last, times)] : []),
      ...weeks.slice(0, 3).map((week) => payout(month, week, times)),
      [`${name}-26`, "VIR MAIRIE DE BREST", 360],
    ],
  };
}

test.each([
  ["its invoices too", online + invoiced, "paid", 2, byService],
  [
    "its invoices too, without the service's name",
    online + invoiced,
    "paid",
    2,
    "Ventes par carte",
  ],
  ["private people alone", online, "none", 1, byService],
] as const)(
  "invoices that were paid by card count once beside an export of %s, and all is paid",
  async (_, exported, told, questions, says) => {
    const months = [7, 8, 9].map((month) => ofTrainer(month, exported, { says }));
    // Brings only the payout for September's last week, 354.96, which would otherwise be missing
    // from the bank.
    const rest = { papers: [], moved: [payout(10, weeks[3])] };
    const { vat, open, asked } = await playMonths(desk, [...months, rest], {
      // The town hall pays by transfer.
      answer: ({ code }) => ({ invoices_counted: told, sold_at_till: "keep" })[code as string],
    });
    // Each sale once, whether or not the export holds the invoices: 2160 + 197 + 360 = 2717, so
    // 453 of VAT a month.
    const sold = online + invoiced + 360;
    expect({ vat: vat.map(Math.round), open, questions: asked.length }).toEqual({
      vat: months.map(() => Math.round(sold / 6)),
      open: {},
      questions,
    });
  },
);

test.each([
  // He was asked again of this month, and said no.
  ["10", 1],
  ["09", 3],
])(
  "who says that his export doesn't count them hears from the return of month %s that payouts pay invoices once",
  async (last, times) => {
    // With `times` 3 the invoices make up 591 of 2751, instead of 197 of 2357.
    const all = online + invoiced * times;
    const months = [7, 8, 9, 10].filter((month) => month <= Number(last));
    await playMonths(
      desk,
      months.map((month) => ofTrainer(month, all, { times })),
      { answer: ({ code }) => (code === "invoices_counted" ? "none" : undefined) },
    );
    const [period] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND to_char(end_date, 'MM') = $1 AND end_date < $2",
      [last, `${Number(desk.year) + 1}-01-01`],
    );
    // Prepares the return afresh at each call, so the last check sees the effect of the changed
    // answer.
    const remarks = async () => {
      const params = { period_id: period?.id, form_code: "CA3" };
      const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
      return (to_check as string[]).filter((one) =>
        one.includes("semble compter aussi vos factures"),
      );
    };
    expect(await remarks()).toEqual([expect.stringContaining(`Ventes ${last}`)]);

    const [source] = await desk.books.rows<{ id: string }>("SELECT id FROM sales_source");
    const patch = { answer: { about: "invoices", answer: "paid" } };
    const params = { id: source?.id, patch };
    await desk.books.done("entity_action", { entity: "sales_source", action: "PATCH", params });
    await desk.approveAll();
    const vat = Object.values(await desk.balances("^445(71|8)"));
    // The minus turns the credit balance positive. For the four months up to October, 4 × 2717 / 6
    // rounds to 1811: after the new answer the invoices count once.
    expect(Math.round(-sumOf(vat))).toBe(Math.round((months.length * (all + 360)) / 6));
    expect(await remarks()).toEqual([]);
  },
);
