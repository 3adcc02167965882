/*
 * Checks that sales which two papers tell of, such as a till's closing and a card statement, bear
 * their VAT once, and that the owner's answers about them are asked for, kept and undone as
 * expected. Small builders bring sales papers, and steps of type Bring combine them into
 * scenarios. The table test plays each scenario twice, answering open questions after each step,
 * and compares the approved VAT with the sum due. The tests after it look at single questions,
 * document stages and amounts. All of them work on one shared desk.
 */
import { expect, test } from "vitest";
import type { Bookkeeping } from "../testing/bookkeeper";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed, untaxed } from "../testing/monthly-papers";
import { openMovements, statement } from "../testing/tellings";

const us = { nom: "Atelier Lumen", registration_number: "123456789" };

/**
 * `more` is spread last, so a caller can replace the default bank channel as well as add a number
 * or the sums paid by card, in cash or by voucher. `day` is month and day, such as 03-31; the desk
 * supplies the year.
 */
const sale = (desk: Bookkeeping, day: string, receiver: string, montants: object, more = {}) =>
  desk.bring("FACTURE_CLIENT", {
    date_facture: `${desk.year}-${day}`,
    accounting_category: "vente_marchandises",
    settlement_channel: "bank",
    montants,
    sender: us,
    receiver: { nom: receiver },
    ...more,
  });

/**
 * `gross` includes 20 % VAT, so 2400 is brought as 2000 net and 400 VAT. Without `paid_in_cash`,
 * or with 0, the spread adds nothing: the paper stays on the bank channel and says nothing about
 * cash.
 */
const closing = (desk: Bookkeeping, day: string, gross: number, paid_in_cash?: number) =>
  sale(desk, day, "Clients de passage", taxed(gross / 1.2), {
    numero_facture: `Z ${day}`,
    ...(paid_in_cash && { settlement_channel: "company_cash_530", paid_in_cash }),
  });

const invoice = (desk: Bookkeeping, numero_facture: string, receiver: string) =>
  sale(desk, "03-12", receiver, taxed(150), { numero_facture });

const cardReader = (desk: Bookkeeping, montants: object) =>
  sale(desk, "03-31", "Clients de passage", montants, {
    numero_facture: "SumUp 03",
    description: "Relevé mensuel du lecteur de cartes",
  });

/**
 * One step of a scenario. The table test awaits it for its effect on the books and ignores the ids
 * it returns, so a step that brings no paper can return an empty list.
 */
type Bring = (desk: Bookkeeping) => Promise<readonly string[]>;

/**
 * 900 of 2400 in cash leaves 1500 for cards, exactly the gross of `ofCards` (1250 net). Only the
 * closing's VAT is due: 2400 / 1.2 × 0.2 = 400.
 */
const oneClosing: Bring = async (desk) => [await closing(desk, "03-31", 2400, 900)];
const untoldCash: Bring = async (desk) => [await closing(desk, "03-31", 2400)];
/**
 * 2400 gross less 1500 by card and 300 in vouchers leaves 600 in cash. The card part equals the
 * 1500 gross of `ofCardsAlone`, so the vouchers must not be taken for card sales.
 */
const vouchers: Bring = async (desk) => [
  await sale(desk, "03-31", "Clients de passage", taxed(2000), {
    numero_facture: "Z 03",
    settlement_channel: "company_cash_530",
    paid_by_card: 1500,
    paid_in_vouchers: 300,
  }),
];
/**
 * Seven days of 120 gross, each 90 by card and 30 in cash, bear 7 × 20 = 140 VAT. These closings
 * leave nothing untold, so the platform's 200 net are other sales and add 40, hence 180 due.
 */
const everyDay: Bring = (desk) =>
  Promise.all(
    ["03", "04", "05", "06", "07", "10", "11"].map((day) =>
      sale(desk, `03-${day}`, "Clients de passage", taxed(100), {
        numero_facture: `Z ${day}`,
        settlement_channel: "company_cash_530",
        paid_by_card: 90,
        paid_in_cash: 30,
      }),
    ),
  );
const ofPlatform: Bring = async (desk) => [
  await sale(desk, "03-16", "Clients de passage", taxed(200), { numero_facture: "MG-11" }),
];
/**
 * 630 is 7 × 90, the card part of `everyDay`. It is brought without VAT and must add nothing to
 * the 180 due.
 */
const ofDays: Bring = async (desk) => [
  await sale(desk, "03-31", "Clients de passage", untaxed(630), { numero_facture: "Relevé 03" }),
];
/** A till that is tied to a platform prints its orders too. */
const withOrders: Bring = (desk) =>
  Promise.all(
    ["03", "04", "05"].map((day) =>
      sale(desk, `03-${day}`, "Clients de passage", taxed(100), {
        numero_facture: `Z ${day}`,
        settlement_channel: "company_cash_530",
        paid_by_card: 60.5,
        paid_in_cash: 20,
      }),
    ),
  );
/**
 * 118.50 gross, which is what `withOrders` leaves untold: 120 − 60.50 − 20 = 39.50 a day, over
 * three days. The platform's week therefore adds nothing to the 60 of VAT on the closings.
 */
const ofOrders: Bring = async (desk) => [
  await sale(desk, "03-09", "Clients de passage", taxed(98.75), { numero_facture: "Relevé S10" }),
];
/**
 * Paid wholly in cash, so no part of it can be the marketplace's sales: its 50 of VAT stands
 * beside the 146 on the marketplace's 876.
 */
const market: Bring = async (desk) => [await closing(desk, "03-08", 300, 300)];
/**
 * The number carries the sum as well as the day, since a payout and the monthly report both fall
 * on 03-31 and would otherwise share one number.
 */
const kiosk = (desk: Bookkeeping, day: string, gross: number, description: string) =>
  sale(desk, day, "Clients de passage", taxed(gross / 1.2), {
    numero_facture: `K ${day} ${gross}`,
    description,
  });
/**
 * 366 + 510 = 876, the sum of `reportOfKiosk`: here one service tells the same sales twice, by
 * payout and by month.
 */
const ofKiosk: Bring = async (desk) => [
  await kiosk(desk, "03-15", 366, "Kiosquo, relevé de versement"),
  await kiosk(desk, "03-31", 510, "Kiosquo, relevé de versement"),
];
const reportOfKiosk: Bring = async (desk) => [
  await kiosk(desk, "03-31", 876, "Kiosquo, rapport mensuel des ventes"),
];
/** Its payouts end on other days than the month. */
const cutByMonth: Bring = async (desk) => [
  await kiosk(desk, "03-11", 366, "Kiosquo, relevé de versement"),
  await kiosk(desk, "03-25", 450, "Kiosquo, relevé de versement"),
];
/** A market day, typed into the card reader with its cash. */
const typedIn: Bring = async (desk) => [
  await sale(desk, "03-21", "Clients de passage", taxed(300), {
    numero_facture: "Marché 21/03",
    description: "Ventes du jour, lecteur SumUp",
    settlement_channel: "company_cash_530",
    paid_in_cash: 120,
    paid_by_card: 240,
  }),
];
/**
 * Each closing is 240 gross: 150 by card, 36 to be paid later and the remaining 54 on the cash
 * channel. Two of them leave 72 on account, which is also the gross of `billedByMonth` (60 net)
 * and of `billedToTwo` (20 + 40 net).
 */
const soldOnAccount =
  (month: string): Bring =>
  (desk) =>
    Promise.all(
      ["11", "25"].map((day) =>
        sale(desk, `${month}-${day}`, "Clients de passage", taxed(200), {
          numero_facture: `Z ${month}-${day}`,
          settlement_channel: "company_cash_530",
          paid_by_card: 150,
          paid_later: 36,
        }),
      ),
    );
const onAccount = soldOnAccount("03");
const billedByMonth: Bring = async (desk) => [
  await sale(desk, "03-31", "Le Vieux Four", taxed(60), { numero_facture: "F-12" }),
];
/** What the last month was billed for says nothing of this one. */
const billedToTwo: Bring = async (desk) => [
  await sale(desk, "04-30", "Le Vieux Four", taxed(20), { numero_facture: "F-13" }),
  await sale(desk, "04-30", "École du Port", taxed(40), { numero_facture: "F-14" }),
];
/** By any correction, also one that changes nothing. */
const bookedAgain: Bring = async (desk) => {
  const reversed = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE stage = 'reversed' AND nature = 'FACTURE_CLIENT'",
  );
  // Corrected one after the other, with no field changed. In a pass where no invoice was reversed,
  // the loop has nothing to do.
  for (const { id } of reversed) await desk.correct(id, {});
  return [];
};
/** Both were photographed, which tells nothing of whose sales they are. */
const photographs: Bring = async (desk) => {
  const shop = "Ventes de la boutique du 1/03 au 31/03";
  const platform = "Relevé mensuel Miamgo 03";
  // Calls `desk.bring` directly, because it passes a third argument that `sale` has no parameter
  // for.
  const photograph = (description: string, gross: number) =>
    desk.bring(
      "FACTURE_CLIENT",
      {
        numero_facture: description,
        date_facture: `${desk.year}-03-31`,
        accounting_category: "vente_marchandises",
        settlement_channel: "bank",
        montants: taxed(gross / 1.2),
        sender: us,
        receiver: { nom: "Clients de passage" },
        description,
      },
      "WhatsApp Image ",
    );
  const papers = [await photograph(shop, 4200), await photograph(platform, 990)];
  const told = {
    document_id: papers[1],
    code: "sales_told_twice",
    resolution: { action: "other" },
  };
  // Answered inside the step, before `answerAll` runs and would choose "same" where that is
  // offered. With "other" both papers count: 700 + 165 = 865 of VAT.
  await desk.done("document_action", "RESOLVE_BLOCKING", told);
  return papers;
};
/**
 * Awaited one by one, so that the closing of 03-15 is created first. `payouts` pairs by order of
 * creation, and 882 / 0.98 = 900 is this closing's card part (1400 − 500), 588 / 0.98 = 600 the
 * next one's.
 */
const twoClosings: Bring = async (desk) => [
  await closing(desk, "03-15", 1400, 500),
  await closing(desk, "03-31", 1000, 400),
];
const invoices: Bring = async (desk) => [
  await invoice(desk, "F-1", "Librairie du Port"),
  await invoice(desk, "F-2", "Hôtel Roux"),
];
/**
 * Each number gets a customer of its own, and each invoice is 180 gross. Two or three of them, 360
 * or 540, are part of the reader's 1500, so the VAT due stays 250.
 */
const paidByCard =
  (...numbers: readonly string[]): Bring =>
  (desk) =>
    Promise.all(
      numbers.map((numero_facture) =>
        sale(desk, "03-12", `Librairie ${numero_facture}`, taxed(150), {
          numero_facture,
          description: "Abonnement, payé par carte",
        }),
      ),
    );
/** Of a company that sells to private people besides, who get no invoice. */
const ofAllCards: Bring = async (desk) => [await cardReader(desk, taxed(1250))];
/** What a club's till prints as paid: a few by card, most by their banks. */
const membersPaid: Bring = (desk) =>
  Promise.all(
    (
      [
        ["05", 60, 5850],
        ["15", 39, 390],
      ] as const
    ).map(([day, paid_by_card, debited]) =>
      sale(desk, `03-${day}`, "Clients de passage", taxed((paid_by_card + debited) / 1.2), {
        numero_facture: `Z ${day}`,
        paid_by_card,
      }),
    ),
  );
/** Five of 39 € were sent back. */
const collected: Bring = async (desk) => [
  await sale(desk, "03-31", "Clients de passage", taxed(6045 / 1.2), {
    numero_facture: "Prélèvements 03",
    description: "Relevé des prélèvements",
  }),
];
const ofCards: Bring = async (desk) => [await cardReader(desk, taxed(1250))];
/** Nothing but its sum tells whose sales they are. */
const ofCardsAlone: Bring = async (desk) => [
  await sale(desk, "03-31", "Clients de passage", taxed(1250), { numero_facture: "Relevé 03" }),
];
/**
 * 360 gross, the sum of the two `invoices` of 180 each.
 */
const ofInvoices: Bring = async (desk) => [await cardReader(desk, taxed(300))];
/**
 * 372 gross, 12 more than the two invoices. Only this surplus may add VAT: 2 on top of their 60.
 */
const withTip: Bring = async (desk) => [await cardReader(desk, taxed(310))];
const withoutVat: Bring = async (desk) => [await cardReader(desk, untaxed(360))];

/** What a card service pays out, less its fees, told to the first pieces that were brought. */
const payouts =
  (...amounts: readonly number[]): Bring =>
  async (desk) => {
    // Oldest first, so that the first payout meets the first open sale. Sales with nothing left to
    // pay drop out.
    const sales = await desk.books.rows<{ id: string; open: number }>(
      `SELECT id, left_to_pay AS open FROM document JOIN v_open_doc_balance USING (id)
       WHERE left_to_pay > 0 ORDER BY created_at`,
    );
    const bank = await statement(
      ...amounts.map((amount, week) => [`03-${14 + week}`, "VIR SUMUP PAYOUT", amount] as const),
    ).tell(desk);
    // `place` also indexes `amounts`, which relies on the open movements being listed in the order
    // the amounts were given.
    for (const [place, txn_id] of (await openMovements(desk, bank)).entries()) {
      // With more payouts than open sales, the last sale takes the rest: both payouts of 735 can
      // go to a single closing.
      const { id = "", open = 0 } = sales[Math.min(place, sales.length - 1)] ?? {};
      // The fee is 2 % of the sale: 735 / 0.98 = 750 is paid and the fee is −15, so both items add
      // up to the movement. A lone payout settles all that is open on its sale instead, such as
      // 352.80 against 360 with a fee of −7.20.
      const amount_eur = amounts.length === 1 ? open : Math.round((amounts[place] ?? 0) / 0.98);
      const fee = (amounts[place] ?? 0) - amount_eur;
      const items = [
        { role: "PAYMENT", document_id: id, amount_eur },
        { role: "FEE", amount_eur: Math.round(fee * 100) / 100 },
      ];
      const group = { txn_id, items, justification: "Versement" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
    }
    return [];
  };

/** Answers as somebody who knows that both tell of the same sales, unless his till has none of a marketplace's. */
async function answerAll(desk: Bookkeeping): Promise<void> {
  // Reads one question, answers it and reads again, as an answer can change what else is open. Ten
  // rounds bound the loop, which ends earlier once none of the listed codes is left.
  for (let round = 0; round < 10; round++) {
    const [asked] = await desk.books.rows<Asked>(
      `SELECT id, question->>'code' AS code, question #> '{details,context}' AS context,
         closing_says(document) LIKE '%kiosquo%' AS is_market,
         jsonb_path_query_array(question, '$.resolution_schema.choices[*].value') AS values
       FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' IN ('sales_told_twice', 'payment_counted', 'untaxed_sale', 'payout_billed', 'invoices_counted') LIMIT 1`,
    );
    if (!asked) return;
    const { source_id, holder_id } = asked.context ?? {};
    // A marketplace's paper is answered "other" when another source holds its sales. Where holder
    // and source are the same, its month repeats its own payouts, and the usual answer applies.
    const isApart = asked.is_market && holder_id && holder_id !== source_id;
    // "same" is preferred to "all" where a question offers both; a question with neither gets its
    // first choice.
    const known = isApart ? "other" : ["same", "all"].find((one) => asked.values.includes(one));
    const action = known ?? asked.values[0];
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: asked.id,
      code: asked.code,
      resolution: { action },
    });
  }
}

interface Asked {
  readonly id: string;
  readonly code: string;
  readonly context: Readonly<Record<string, string>> | null;
  readonly is_market: boolean;
  readonly values: readonly string[];
}

/**
 * Opened once for the whole module, so the tests share its books. The restart at the start of each
 * pass below keeps one scenario's sales out of the next one's sum.
 */
const desk = await openFreshBookkeeping();

// `due` is the VAT that must remain, whatever the order of the steps. For the members' debits, the
// till's 6339 gross less 5 × 39 = 195 sent back is 6144, and a sixth of that is 1024.
test.each<readonly [name: string, due: number, steps: readonly Bring[]]>([
  ["the till's closing first", 400, [oneClosing, ofCards, payouts(735, 735)]],
  ["the statement first", 400, [ofCards, oneClosing, payouts(735, 735)]],
  ["two closings first", 400, [twoClosings, ofCards, payouts(882, 588)]],
  ["the statement before two closings", 400, [ofCards, twoClosings, payouts(882, 588)]],
  ["vouchers beside the cards", 400, [vouchers, ofCardsAlone]],
  ["a closing that doesn't tell its cash", 400, [untoldCash, ofCards]],
  ["daily closings beside a platform's week", 180, [everyDay, ofPlatform, ofDays]],
  ["a platform's week, whose orders the till tells", 60, [withOrders, ofOrders]],
  ["the same before the till's closings", 60, [ofOrders, withOrders]],
  ["a marketplace's month beside its payouts", 196, [market, ofKiosk, reportOfKiosk]],
  ["the month first", 196, [reportOfKiosk, market, ofKiosk]],
  ["a month that its payouts cut", 136, [cutByMonth, reportOfKiosk]],
  ["a market with a reader beside a marketplace", 196, [cutByMonth, typedIn]],
  ["photographs of a shop's month and a platform's", 865, [photographs]],
  ["a restaurant's month on account, then its invoice", 80, [onAccount, billedByMonth]],
  [
    "the next month, billed to two customers",
    160,
    [onAccount, billedByMonth, soldOnAccount("04"), billedToTwo],
  ],
  [
    "invoices taken back for a till, then told again",
    80,
    [billedToTwo, soldOnAccount("04"), bookedAgain],
  ],
  ["invoices, then their statement", 60, [invoices, ofInvoices, payouts(176.4, 176.4)]],
  ["a reader that has them among others", 250, [paidByCard("F-1", "F-2"), ofAllCards]],
  ["the same before the invoices", 250, [ofAllCards, paidByCard("F-1"), paidByCard("F-2", "F-3")]],
  ["members' debits, less what was sent back", 1024, [membersPaid, collected]],
  ["the statement of debits first", 1024, [collected, membersPaid]],
  ["the same without VAT on it", 60, [invoices, withoutVat, payouts(176.4, 176.4)]],
  ["the statement after the payouts", 60, [invoices, payouts(176.4, 176.4), ofInvoices]],
  ["the statement without VAT before all", 60, [withoutVat, invoices, payouts(176.4, 176.4)]],
  ["payouts told to the statement", 60, [ofInvoices, payouts(352.8), invoices]],
  ["a statement that tells a tip too", 62, [invoices, payouts(176.4, 176.4), withTip]],
])("sales by card bear their VAT once: %s", async (_, due, steps) => {
  // The first pass approves everything at the end. The second approves after each step, so a later
  // paper meets sales that are already booked and has to lead to the same VAT.
  for (const isApproved of [false, true]) {
    await desk.restart();
    for (const bring of steps) {
      await bring(desk);
      await answerAll(desk);
      if (isApproved) await desk.approveAll();
    }
    await desk.approveAll();
    // Credit less debit, so that a reversal booked on the debit side cancels the VAT it takes
    // back.
    const [vat] = await desk.books.rows<{ due: number }>(
      `SELECT sum(credit - debit) AS due
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE account_code LIKE '44571%' AND decision = 'APPROVED'`,
    );
    // `isApproved` is compared along with the sum only so that a failure shows which pass it came
    // from.
    expect({ isApproved, ...vat }).toEqual({ isApproved, due });
  }
});

test("whether a till counts a platform's orders is asked once, followed, and can be put right", async () => {
  await desk.restart();
  const platform = (month: string) =>
    sale(desk, `${month}-28`, "Clients Miamgo", taxed(200), {
      numero_facture: `Miamgo ${month}`,
      description: "Relevé mensuel des ventes",
    });
  // Counts the questions instead of looking for one, so a question asked twice fails as well.
  const asked = async (id: string) =>
    (await desk.questionsOf(id)).filter(({ code }) => code === "sales_told_twice").length;
  const till = await closing(desk, "03-28", 1500);
  const first = await platform("03");
  expect(await asked(first)).toBe(1);
  await answerAll(desk);
  // Nobody is asked anew for a closing that comes later, nor for the next month.
  await closing(desk, "03-30", 700);
  await closing(desk, "04-28", 1100);
  // No `answerAll` follows, so April's paper can only be rejected by the answer given for March.
  const second = await platform("04");
  expect(await desk.stageOf(till)).not.toBe("rejected");
  const stages = () => Promise.all([first, second].map((id) => desk.stageOf(id)));
  expect(await stages()).toEqual(["rejected", "rejected"]);

  // One question has been answered in these books so far, so the source with non-empty answers is
  // the one wanted. Its `about` is sent back with each new answer.
  const [service] = await desk.books.rows<{ id: string; about: string }>(
    "SELECT id, answers #>> '{0,about}' AS about FROM sales_source WHERE answers <> '[]'",
  );
  const tell = (answer: string, since?: string) =>
    desk.books.done("entity_action", {
      entity: "sales_source",
      action: "PATCH",
      params: { id: service?.id, patch: { answer: { about: service?.about, answer, since } } },
    });
  await tell("other");
  // Holds from April on, so March keeps "other" and its paper counts again, while April's is
  // rejected.
  await tell("same", `${desk.year}-04-01`);
  expect((await stages()).map((stage) => stage === "rejected")).toEqual([false, true]);
  // Given without a date, the answer covers April too, and neither paper stays rejected.
  await tell("other");
  expect(await stages()).not.toContain("rejected");
  expect([await asked(first), await asked(second)]).toEqual([0, 0]);
  await desk.approveAll();
  await tell("same");
  // What was approved is taken back only by somebody, and all of it at once.
  expect([await asked(first), await asked(second)]).toEqual([1, 1]);
  const answer = { document_id: first, code: "sales_told_twice", resolution: { action: "same" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  expect(await stages()).toEqual(["reversed", "reversed"]);
});

test.each([
  ["its orders", 1000, "same"],
  ["instalments", 2190, "other"],
])(
  "a web shop's export beside a till that prints %s neither as cards nor cash",
  async (_, untold, first) => {
    // The till leaves `untold` beside its 1066 by card. A shop's export of 1000 is likely the same
    // sales if both sums differ by at most a tenth: 1000 against 1000 puts "same" first, 2190
    // against 1000 puts "other" first.
    await desk.restart();
    await sale(desk, "03-28", "Clients de passage", taxed((1066 + untold) / 1.2), {
      numero_facture: "Z 03-28",
      paid_by_card: 1066,
    });
    const orders = await sale(desk, "03-31", "Clients de passage", taxed(1000 / 1.2), {
      numero_facture: "Export 03",
      sales_source: "shop",
      sales_source_name: "Boutique",
    });
    const questions = await desk.questionsOf(orders);
    const asked = questions.find(({ code }) => code === "sales_told_twice");
    expect(asked?.resolution_schema?.choices?.[0]?.value).toBe(first);
  },
);

test("answers stay in their order while a question is open, though a closing that comes makes another one likelier", async () => {
  await desk.restart();
  const statement = await cardReader(desk, taxed(600));
  const choices = async () =>
    (await desk.questionsOf(statement))
      .filter(({ code }) => code === "sales_told_twice")
      .flatMap(({ resolution_schema: schema }) => schema?.choices?.map(({ value }) => value));
  // 700 is within a tenth of the statement's 720 gross, so "same" is the likelier answer and comes
  // first.
  await closing(desk, "03-14", 700);
  const before = await choices();
  expect(before).toEqual(["same", "other"]);
  // The closings now make 2100 against 720, which taken anew would favour "other". The open
  // question must keep its order all the same.
  await closing(desk, "03-21", 1400);
  expect(await choices()).toEqual(before);
});

test("statements of two services may bear one number, that of their month", async () => {
  await desk.restart();
  const bring = (description: string, net: number) =>
    sale(desk, "03-31", "Clients de passage", taxed(net), {
      numero_facture: "Relevé 03",
      description,
    });
  const codes = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);
  await bring("Planity, relevé du mois", 300);
  expect(await codes(await bring("Artisalia, relevé des ventes", 500))).not.toContain(
    "number_used_twice",
  );
  // Now the service repeats along with the number, and with another sum, so the question is due.
  expect(await codes(await bring("Planity, relevé du mois", 320))).toContain("number_used_twice");
});

test("members' debits that were sent back are no sales of the next months either, whichever paper comes first", async () => {
  /** Each month has some members more. */
  const inMonth = (month: string, numero: string, net: number, more: object) =>
    sale(desk, `${month}-28`, "Clients de passage", taxed(net + 10 * Number(month)), {
      numero_facture: `${numero} ${month}`,
      ...more,
    });
  // For March 550 + 30 = 580 net, or 696 gross: 60 by card and 636 untold, which are the members'
  // debits.
  const till = (month: string) => inMonth(month, "Z", 550, { paid_by_card: 60 });
  // For March 475 + 30 = 505 net, or 606 gross, 30 less than the till's 636. Both papers grow by
  // the same 10 net a month, so the 30 sent back stay constant.
  const debits = (month: string) =>
    inMonth(month, "Prélèvements", 475, { description: "Relevé des prélèvements" });
  await till("03");
  await debits("03");
  // The only answers given in this test; the later months have to be settled by them.
  await answerAll(desk);
  // Which of both is examined first follows from their ids.
  for (const month of ["04", "05", "06", "07", "08"]) {
    // The debits come before the till here, the reverse of March.
    await debits(month);
    await till(month);
    await desk.books.hold();
  }
  const sold = await desk.books.rows<{ amount: number }>(
    "SELECT amount FROM document WHERE stage <> 'rejected' ORDER BY doc_date",
  );
  // The till's gross less the 30 sent back: 696 − 30 = 666 for March, then 12 more each month, as
  // 10 net are 12 gross.
  expect(sold.map(({ amount }) => amount)).toEqual([666, 678, 690, 702, 714, 726]);
});
