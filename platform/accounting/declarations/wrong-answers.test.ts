/*
 * Plays months of papers and bank movements into fresh books, answers the questions about what
 * adds up sales, and checks whether a wrong answer is noticed. Some tests read the finding
 * straight from `wrongAnswer` through `signs`; others prepare a CA3 return and look for the remark
 * in `to_check` or in the message. They share one `desk`, so each case calls `restart` before it
 * tells its papers. Sums are given net to `takings` and `taxed`, while bank movements include VAT,
 * so 2500 sold goes with 3000 paid.
 */
import { expect, test } from "vitest";
import { Database } from "../core/database";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { playMonths } from "../testing/played-months";
import { type Movement, statement, type Telling } from "../testing/tellings";
import { deposit, sale, takings } from "../testing/usual-papers";
import { wrongAnswer } from "./wrong-answers";

const desk = await openFreshBookkeeping();

/** Its owner says the same of all that adds up his sales, and takes first proposals. */
const play = (papers: readonly Telling[], moved: readonly Movement[], answer: string) =>
  playMonths(desk, [{ papers, moved }], {
    // One word answers whichever of the three questions comes up, so a case can pass "same", "all"
    // or "apart" without saying which paper is asked about.
    answer: ({ code }) =>
      /^(invoices_counted|deposits_counted|sales_told_twice)$/.test(code) ? answer : undefined,
  });

/**
 * Finds the VAT period by its first day in the desk's own year. The papers' days leave the year
 * out, so they follow the desk as well.
 */
async function monthly(month: string): Promise<string> {
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-${month}-01`],
  );
  return period?.id ?? "";
}
const march = () => monthly("03");

/**
 * Reads the books through a connection of its own, closed before the result is returned. Gives a
 * list of one kind or an empty list, so that "nothing found" compares as simply as a finding.
 */
async function signs(): Promise<readonly string[]> {
  const period = await march();
  const database = new Database(desk.books.address);
  const found = await database.read((tx) => wrongAnswer(tx, period));
  await database.close();
  return found ? [found.fits] : [];
}

const byCard = { settlement_channel: "bank", paid_by_card: 3000 };
/**
 * What a case passes in `more` wins over `byCard`: `till({ paid_by_card: 810 })` still settles
 * through the bank and still sells 3000 with VAT, but 810 of it by card.
 */
const till = (more: object = {}) => takings("Z 03-28", "03-28", 2500, { ...byCard, ...more });
const invoice = (day: string, more: object = {}) =>
  sale({
    numero_facture: `F ${day}`,
    date_facture: day,
    montants: taxed(500),
    receiver: { nom: `Librairie ${day}` },
    ...more,
  });

/** Closings of four weeks, with 200 € in cash each. */
const weeks = (...cards: readonly number[]) =>
  cards.map((paid_by_card, place) => {
    // Places 0 to 3 become the 7th, 14th, 21st and 28th.
    const day = `03-${String(7 * place + 7).padStart(2, "0")}`;
    const means = { paid_by_card, paid_in_cash: 200, settlement_channel: "company_cash_530" };
    // Goes back from what was paid to the net sum: 1450 by card and 200 in cash are 1650 with VAT,
    // so 1375 net.
    return takings(`Z ${day}`, day, (paid_by_card + 200) / 1.2, means);
  });
/**
 * These add up to 5783.14, the very total of the terminal's monthly statement in the table below.
 * That is why counting both would tell the same card sales twice.
 */
const ofHotel = [1450, 1440, 1445.14, 1448] as const;
/** The bank's terminal names nobody, and pays the till. */
const remittances = ofHotel.map((amount, place): Movement => {
  // Each closing is paid out on the next day, while the label keeps the closing's own day: the one
  // of 03-07 arrives on 03-08 as "DU 07/03".
  const day = String(7 * place + 7).padStart(2, "0");
  return [`03-${String(7 * place + 8).padStart(2, "0")}`, `REMISE CB 4471209 DU ${day}/03`, amount];
});
/**
 * Four payouts make 594.88, less than the 704 that the statement tells. The finding has to stand
 * although the money doesn't match the sales to the cent.
 */
const stays = ["03-05", "03-12", "03-19", "03-26"].map(
  (day): Movement => [day, "VIR AIRBNB PAYMENTS LUX", 148.72],
);

// Each row gives the sign to expect, an answer that should raise it and one that shouldn't, for
// the same papers and money. In the first, till and statement told apart make 3000 + 2880 = 5880
// beside a payout of 2880. Told as the same sales they make 3000, which is near enough.
test.each<
  readonly [
    sign: string,
    wrong: string,
    right: string,
    papers: readonly Telling[],
    payouts: readonly Movement[],
  ]
>([
  [
    "told twice",
    "other",
    "same",
    [till(), takings("Relevé 03", "03-31", 2400, { description: "SumUp, relevé du mois" })],
    [["03-30", "VIR SUMUP PAYMENTS", 2880]],
  ],
  [
    "told once",
    "same",
    "other",
    [till(), takings("Relevé 03", "03-31", 1000, { description: "Planity, relevé du mois" })],
    [
      ["03-30", "VIR PLANITY", 1200],
      ["03-30", "REMISE CB DU 28/03", 3000],
    ],
  ],
  [
    "told twice",
    "other",
    "same",
    [
      ...weeks(...ofHotel),
      takings("Relevé TPE 03", "03-31", 5783.14 / 1.2, {
        description: "Crédit Rivage, relevé mensuel des remises de cartes",
      }),
    ],
    remittances,
  ],
  [
    "told once",
    "same",
    "other",
    [
      ...weeks(...ofHotel),
      takings("Relevé 03", "03-31", 704 / 1.2, { description: "Airbnb, relevé des réservations" }),
    ],
    [...remittances, ...stays],
  ],
  [
    "told once",
    "same",
    "other",
    [
      // What a credit firm pays on isn't among its cards.
      till({ paid_by_card: 810 }),
      takings("Export 03", "03-31", 832.5, {
        sales_source: "shop",
        sales_source_name: "Boutique",
        description: "Boutique en ligne, export des ventes",
      }),
    ],
    [
      ["03-17", "VIR ALMA VERSEMENT", 2119.92],
      ["03-24", "VIR MOLLIE B.V.", 981.5],
      ["03-30", "REMISE CB DU 28/03", 810],
    ],
  ],
  [
    "counts invoices",
    "none",
    "all",
    [till({ paid_by_card: 2400, paid_later: 600 }), invoice("03-28", { date_echeance: "04-28" })],
    [["03-30", "REMISE CB DU 28/03", 2400]],
  ],
  [
    "lacks invoices",
    "all",
    "paid",
    [till(), invoice("03-28", { date_echeance: "04-28" })],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
  [
    // The till has room for a part of the cheque alone.
    "lacks invoices",
    "paid",
    "none",
    [
      takings("Z 03-28", "03-28", 100),
      invoice("03-20", { montants: taxed(1000), description: "Buffet, payé par chèque le 20/03" }),
    ],
    [["03-24", "REMISE CHEQUE N 8867042", 1200]],
  ],
  [
    "counts invoices",
    "none",
    "paid",
    [till(), invoice("03-20", { description: "Bouquets, payée par carte le 20/03" })],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
  [
    // What was paid in cash is told by both, and so is its money.
    "counts invoices",
    "none",
    "all",
    [
      till({ montants: taxed(3500), paid_in_cash: 1200 }),
      invoice("03-18", { montants: taxed(1000), settlement_channel: "company_cash_530" }),
      invoice("03-20", { description: "Bouquets, payée par carte le 20/03" }),
    ],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
  [
    // Little beside all sales, but just what was sold on account.
    "counts invoices",
    "none",
    "all",
    [
      till({ montants: taxed(4150), paid_by_card: 4800, paid_later: 180 }),
      invoice("03-28", { montants: taxed(150), date_echeance: "04-28" }),
    ],
    [["03-30", "REMISE CB DU 28/03", 4800]],
  ],
])(
  "a wrong answer on what adds up sales is named by the month's return: %s",
  async (sign, wrong, right, papers, payouts) => {
    // Both answers run on the same papers, so the sign can come from nothing but the answer.
    for (const [answer, told] of [
      [wrong, [sign]],
      [right, []],
    ] as const) {
      // Without a restart the second round would add its papers to those of the first.
      await desk.restart();
      await play(papers, payouts, answer);
      // The answer is compared along with the signs so that a failure shows which round it was.
      expect({ answer, signs: await signs() }).toEqual({ answer, signs: told });
    }
  },
);

test.each<readonly [string, papers: readonly Telling[], payouts: readonly Movement[]]>([
  [
    "one was paid by card, and came with the till's",
    [
      ...weeks(1600, 1750, 1700, 1820),
      invoice("03-16", { montants: taxed(550), description: "Buffet, payée par carte le 16/03" }),
    ],
    [
      ["03-09", "REMISE CB DU 07/03", 1576],
      ["03-16", "REMISE CB DU 14/03", 1723.75],
      ["03-23", "REMISE CB DU 21/03", 2324.6],
      ["03-30", "REMISE CB DU 28/03", 1792.7],
    ],
  ],
  [
    "nobody was told a term, nor has paid yet",
    [till(), ...["03-05", "03-12", "03-19", "03-26"].map((day) => invoice(day))],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
  [
    "one alone hasn't been paid for weeks",
    [takings("Z 02-28", "02-28", 2500, byCard), till(), invoice("02-12")],
    [
      ["03-02", "REMISE CB DU 28/02", 3000],
      ["03-30", "REMISE CB DU 28/03", 3000],
    ],
  ],
])("who truly bills beside his till isn't doubted: %s", async (_, papers, payouts) => {
  await desk.restart();
  await play(papers, payouts, "none");
  expect(await signs()).toEqual([]);
});

test("a small invoice that the till is wrongly said to count is named by its sum", async () => {
  await desk.restart();
  const description = "Buffet, payée par carte le 20/03";
  await invoice("03-20", { description, montants: taxed(100) }).tell(desk);
  const document_id = await till().tell(desk);
  const answer = { code: "invoices_counted", resolution: { action: "all" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, ...answer });
  // The bank brings 3120, but the group below links 3000 of it to the till. The 120 left over is
  // exactly the invoice of 100 net, which "all" claims to be in the till already.
  const { txn_id } = await desk.movement("03", 3120);
  const items = [{ role: "PAYMENT", document_id, amount_eur: 3000 }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approveAll();
  const asked = { period_id: await march(), form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", asked);
  // Customer and number are those that `invoice` builds from the day, so the remark has to point
  // at this one paper.
  expect(String(to_check)).toMatch(/est censée compter \(Librairie 03-20 F 03-20\).*dites-le/);
});

test("an invoice that a till counted wrongly until its month was filed is named by the next return", async () => {
  await desk.restart();
  const description = "Buffet, payée par carte le 05/03";
  const papers = [till(), invoice("03-05", { description, montants: taxed(100) })];
  // With "all", the invoice's 120 is taken to be within the till's 3000, although 3120 arrived.
  await play(papers, [["03-30", "REMISE CB DU 28/03", 3120]], "all");
  const prepare = async (month: string) =>
    desk.done("fiscal_action", "PREPARE", { period_id: await monthly(month), form_code: "CA3" });
  const { declaration_id } = await prepare("03");
  // March is filed before the answer changes, so the correction can show up in the next return
  // alone.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });

  // Taking the first row is enough, since one till is the single source of sales in these papers.
  const [source] = await desk.books.rows<{ id: string }>("SELECT id FROM sales_source");
  const params = { id: source?.id, patch: { answer: { about: "invoices", answer: "none" } } };
  await desk.books.done("entity_action", { entity: "sales_source", action: "PATCH", params });
  await desk.approveAll();
  const { to_check } = await prepare("04");
  // The dot after 120 accepts whichever space the amount is formatted with.
  expect(String(to_check)).toMatch(/Aucun paiement n’est connu pour 120.€ .*Librairie 03-05/);
});

// The deposit is 72 with VAT: below the 150 from which a difference counts in general, but above
// the 50 that suffices when another answer explains it exactly. Said to be apart, sales are 3072
// against 3000 paid, and dropping the deposit leaves nothing.
test.each([
  ["apart", 1],
  ["counted", 0],
])(
  "a small deposit that came with the till's cards: said to be %s, it is named %d times",
  async (answer, times) => {
    await desk.restart();
    const description = "Acompte, payé par carte le 05/03";
    const paid = deposit({ date_facture: "03-05", montants: taxed(60), description });
    await play([till(), paid], [["03-30", "REMISE CB DU 28/03", 3000]], answer);
    const asked = { period_id: await march(), form_code: "CA3" };
    const { to_check } = await desk.done("fiscal_action", "PREPARE", asked);
    // Other remarks may stand in `to_check`, so the count is limited to the wording for deposits.
    const own = (to_check as readonly string[]).filter((text) =>
      text.includes("semble compter aussi les acomptes payés sur place"),
    );
    expect(own).toHaveLength(times);
  },
);

// The till sells 3000 in both rows, and the shop 1200 with VAT. If 3000 went by card, that money
// may still be on its way. If just 1800 did, the 1200 left is exactly what the shop sold, which
// suggests that the till has it already.
test.each<readonly [paid_by_card: number, signs: readonly string[]]>([
  [3000, []],
  [1800, ["told twice"]],
])(
  "a shop on the net beside a till that took %d by card, which the bank pays out next month: %j",
  async (paid_by_card, told) => {
    await desk.restart();
    const shop = { sales_source: "shop", sales_source_name: "Boutique" };
    const papers = [till({ paid_by_card }), takings("Export 03", "03-31", 1000, shop)];
    await play(papers, [["03-24", "VIR BOUTIQUE", 1200]], "other");
    expect(await signs()).toEqual(told);
  },
);

// The statement tells 2880 with VAT. A payout of that sum needs no advice, while 3600 leaves 720
// that the statement doesn't cover. The advice then depends on whether the label names the service
// or is a plain card remittance.
test.each([
  ["SumUp", "VIR SUMUP PAYMENTS", 2880, ""],
  ["SumUp", "VIR SUMUP PAYMENTS", 3600, "corrigez cette réponse"],
  ["Planity", "VIR PLANITY", 3600, "corrigez cette réponse"],
  ["Planity", "REMISE CB DU 29/03", 3600, "La clôture de caisse de ces jours"],
])(
  "what a payout beside a statement that is in the till lacks: %s, %s %d",
  async (service, label, payout, way) => {
    await desk.restart();
    const paper = takings("Relevé 03", "03-31", 2400, {
      description: `${service}, relevé du mois`,
    });
    // The till is told first, so that the statement's question about sales told twice has
    // something to refer to.
    await till().tell(desk);
    const document_id = await paper.tell(desk);
    const same = { code: "sales_told_twice", resolution: { action: "same" } };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, ...same });
    await statement(["03-30", label, payout]).tell(desk);
    await desk.approveAll();
    const told = { period_id: await march(), form_code: "CA3" };
    const { message } = await desk.call("fiscal_action", "PREPARE", told);
    const [, advice] = /reste à expliquer\.(.*)/.exec(String(message)) ?? [];
    // `toMatch("")` would accept whatever text comes, so an empty `way` is replaced by a pattern
    // that demands empty advice. If the message lacks the phrase altogether, `advice` is undefined
    // and the check fails.
    expect(advice).toMatch(way || /^$/);
  },
);
