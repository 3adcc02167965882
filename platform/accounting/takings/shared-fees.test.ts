/*
 * Checks how the bill of a card service or a voucher issuer is settled out of what it kept from
 * its payouts, so that neither the bill nor the closings stay open by that amount. The tests bring
 * closings, bills and bank statements to a desk of their own, link payouts to closings by
 * CREATE_GROUP, and answer the question fees_withheld with "paid" where it comes up. What is left
 * is then read from open balances or from the ledger. The order of papers matters: the bill comes
 * before, between or after the payouts, depending on the case.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

/**
 * The part of LIST_OPEN_MOVEMENTS that the last test reads: the items of a movement's first
 * proposal can be sent back unchanged to CREATE_GROUP.
 */
interface Open {
  readonly txn_id: string;
  readonly likely: readonly { readonly items?: readonly object[] }[];
}

/** Weekly closings that don't tell how they were paid: by card, and in vouchers that come later. */
const weeks = [
  ["10-02", "10-05", 4100, 120, 0],
  // Somebody took these vouchers for a fee.
  ["10-09", "10-12", 4200, 84, 84],
  ["10-16", "10-19", 4350, 435, 0],
  ["10-23", "10-26", 4300, 215, 0],
] as const;

// With SumUp the bill is used up, the wrong fee is gone and the vouchers of the four weeks stay
// open, 854 together. With the bank nothing is shared out: the closings also lack what was kept,
// as 120 + 61.09 = 181.09 in the first week, and the second week stays filled up by its fee of
// 62.58 + 84 = 146.58.
test.each([
  ["SumUp", 1, { bill: 0, closings: 120 + 84 + 435 + 215, fees: null }],
  // A subscription of a bank is no share of them.
  ["Banque du Port", 0, { bill: 252.56, closings: 181.09 + 499.82 + 279.07, fees: -146.58 }],
])(
  "a month's bill of %s is paid by its share of each payout, and vouchers stay to come",
  async (nom, questions, left) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    const on = (day: string) => `${desk.year}-${day}`;
    // Who sold his reader, by card, keeps his fees none the less.
    const reader = await desk.invoice({
      date_facture: on("09-14"),
      accounting_category: "petit_materiel",
      sender: { nom },
      montants: taxed(32.5),
    });
    // 32.5 before tax is 39 with it, so this movement pays the reader in full. It has to, as the
    // sum of open closings below takes in whatever isn't the bill.
    const { txn_id } = await desk.movement("09", -39);
    const items = [{ role: "PAYMENT", document_id: reader, amount_eur: 39 }];
    const told = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", told);
    for (const [date, paidOn, card, vouchers, mistaken] of weeks) {
      const closing = await desk.bring("FACTURE_CLIENT", {
        numero_facture: `Z ${date}`,
        date_facture: on(date),
        settlement_channel: "bank",
        accounting_category: "vente_marchandises",
        montants: taxed((card + vouchers) / 1.2),
        sender: { nom: "Atelier Lumen" },
        receiver: { nom: "Clients de passage" },
      });
      // Euros times a percentage are cents already, hence one division by 100 after rounding: 4350
      // * 1.49 = 6481.5, which gives 64.82. The four weeks make 61.09 + 62.58 + 64.82 + 64.07 =
      // 252.56, the very total of the bill.
      const kept = Math.round(card * 1.49) / 100;
      // Rounded again, since a difference of two decimal amounts can be off by a tiny fraction of
      // a cent.
      const montant = Math.round((card - kept) * 100) / 100;
      const payout = {
        date_operation: on(paidOn),
        libelle: "SUMUP PAYOUT",
        sens: "CREDIT",
        montant,
      };
      const statement = await desk.bring("RELEVE_BANCAIRE", {
        iban: "FR7630006000011234567890189",
        operations: [{ type: "MOUVEMENT", ...payout }],
      });
      const [txn] = await desk.books.rows<{ id: string }>(
        "SELECT id FROM bank_transaction WHERE document_id = $1",
        [statement],
      );
      // Stays 0 in weeks without a mistake, and no FEE item is sent then. In the second week it is
      // 62.58 + 84 = 146.58, and the payout of 4137.42 plus this fee fills the closing's 4284
      // completely.
      const fee = mistaken && kept + mistaken;
      const items = [
        { role: "PAYMENT", document_id: closing, amount_eur: montant + fee },
        ...(fee ? [{ role: "FEE", amount_eur: fee }] : []),
      ];
      const group = { txn_id: txn?.id, items, justification: "Relevé" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
    }
    const bill = await desk.invoice({
      date_facture: on("10-31"),
      accounting_category: "services_bancaires",
      sender: { nom },
      montants: taxed(252.56 / 1.2),
    });
    // The count is checked before answering, because the loop below would pass silently over a
    // bill that raised no question.
    const asked = (await desk.questionsOf(bill)).filter(({ code }) => code === "fees_withheld");
    expect(asked).toHaveLength(questions);
    for (const { code } of asked) {
      const resolution = { action: "paid" };
      await desk.done("document_action", "RESOLVE_BLOCKING", {
        document_id: bill,
        code,
        resolution,
      });
    }
    // A sum over no rows is null in SQL, so fees is null rather than 0 once the last FEE item is
    // gone.
    const found = await desk.books.rows(
      `SELECT sum(left_to_pay) FILTER (WHERE id = $1) AS bill, sum(left_to_pay) FILTER (WHERE id <> $1) AS closings,
       (SELECT sum(amount) FROM reconciliation_item WHERE role = 'FEE') AS fees FROM v_open_doc_balance`,
      [bill],
    );
    expect(found).toEqual([left]);
  },
);

// Three closings of 600 have 440 in cash and 160 in vouchers, so 480 is expected from the issuer.
// His payout fills the first closing and 113.76 of the second before his bill of 13.8 is brought.
test("a bill of what the issuer of vouchers kept comes after his payouts, which filled up their closings", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const on = (day: string) => `${desk.year}-${day}`;
  const closings: string[] = [];
  for (const day of ["10-05", "10-06", "10-07"]) {
    const closing = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z ${day}`,
      date_facture: on(day),
      settlement_channel: "company_cash_530",
      paid_in_cash: 440,
      paid_in_vouchers: 160,
      accounting_category: "prestation_services",
      montants: taxed(500),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
    closings.push(closing);
  }
  const paper = await statement(["11-09", "VIR EDENRED FRANCE", 273.76]).tell(desk);
  const [payout] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [paper],
  );
  const [first, second] = closings;
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id: payout?.id,
    items: [
      { role: "PAYMENT", document_id: first, amount_eur: 160 },
      { role: "PAYMENT", document_id: second, amount_eur: 113.76 },
    ],
    justification: "Relevé",
  });
  // Approved once before the bill and again after the answer, so the bill meets closings whose
  // payout has already been dealt with.
  await desk.approveAll();
  const document_id = await desk.invoice({
    date_facture: on("11-09"),
    accounting_category: "services_bancaires",
    sender: { nom: "Edenred France" },
    montants: taxed(11.5),
  });
  const resolution = { action: "paid" };
  const answer = { document_id, code: "fees_withheld", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  await desk.approveAll();
  // Accounts that come to zero are dropped, so the absence of a 401 line proves that the bill is
  // settled. Customers still owe 480 - 273.76 - 13.8 = 192.44, while the bill leaves its 11.5 of
  // cost and 2.3 of VAT. Without trim_scale the amounts could carry trailing zeros and fail the
  // comparison of texts.
  const held = await desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line FROM journal_entry_line
     WHERE account_code ~ '^(401|411|44566|627)' GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );
  expect(held.map(({ line }) => line)).toEqual(["411 192.44", "44566 2.3", "627 11.5"]);
});

// Each closing is 1200 and the bill 30. The first closing has no room left for a share of the bill
// by the time the question is answered.
test("a card service's bill is paid also where vouchers filled up one of its closings since", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const closings: string[] = [];
  for (const day of ["10-03", "10-10"]) {
    const closing = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z ${day}`,
      date_facture: `${desk.year}-${day}`,
      settlement_channel: "unknown",
      accounting_category: "prestation_services",
      montants: taxed(1000),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
    closings.push(closing);
  }
  const [first, second] = closings;
  const bill = await desk.invoice({
    date_facture: `${desk.year}-10-31`,
    accounting_category: "services_bancaires",
    sender: { nom: "SumUp" },
    montants: taxed(25),
  });
  // The order counts: the vouchers come last and bring the first closing to 800 + 400 = 1200,
  // while the second stops at 700.
  const payouts = [
    ["10-05", "SUMUP PAYOUT", 800, first],
    ["10-12", "SUMUP PAYOUT", 700, second],
    ["10-28", "VIR EDENRED FRANCE", 400, first],
  ] as const;
  for (const [day, label, amount_eur, document_id] of payouts) {
    const paper = await statement([day, label, amount_eur]).tell(desk);
    const [txn] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1",
      [paper],
    );
    const items = [{ role: "PAYMENT", document_id, amount_eur }];
    const group = { txn_id: txn?.id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
  const resolution = { action: "paid" };
  const answer = { document_id: bill, code: "fees_withheld", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  // A single row is expected, so the bill and the first closing are both at zero. The second bears
  // the whole bill: 1200 - 700 - 30 = 470.
  const left = await desk.books.rows(
    "SELECT id, left_to_pay AS left FROM v_open_doc_balance WHERE left_to_pay <> 0",
  );
  // Paid in cash.
  expect(left).toEqual([{ id: second, left: 470 }]);
});

test("a month's bill that payouts pay part by part isn't asked about in between: it was offered to none of the next ones", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z 1",
    date_facture: `${desk.year}-10-03`,
    settlement_channel: "company_cash_530",
    paid_by_card: 800,
    paid_in_vouchers: 40,
    accounting_category: "prestation_services",
    montants: taxed(700),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  const bill = await desk.invoice({
    date_facture: `${desk.year}-10-31`,
    accounting_category: "services_bancaires",
    sender: { nom: "SumUp" },
    montants: taxed(25),
  });
  const paper = await statement(["10-05", "SUMUP PAYOUT", 788]).tell(desk);
  const [txn] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [paper],
  );
  // The bill is a cost, so its part goes against the closing's: 800 - 12 = 788, the amount of the
  // payout. Of the bill's 30, 18 stay open, and that remainder must not raise the question.
  const items = [
    { role: "PAYMENT", document_id: closing, amount_eur: 800 },
    { role: "PAYMENT", document_id: bill, amount_eur: 12 },
  ];
  const group = { txn_id: txn?.id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  const asked = await desk.questionsOf(bill);
  expect(asked.map(({ code }) => code)).not.toContain("fees_withheld");
});

/** Cards of four weeks: each payout comes two days later, less 1.75 %. */
const sales = [1, 4, 7, 8, 11, 14, 15, 18, 21, 22, 25, 28].map((day) => {
  const sold = 400 + ((day * 137) % 500);
  return { day, sold, fee: Math.round(sold * 1.75) / 100 };
});
/**
 * Rounds to the cent after adding up, so that totals can be compared exactly.
 */
const sumOf = (amounts: readonly number[]) =>
  Math.round(100 * amounts.reduce((sum, amount) => sum + amount, 0)) / 100;

// The number is the day of sale after whose payout the bill is brought, and 0 means before the
// first one. Whatever the moment, the bill keeps its date of 10-31.
test.each([
  ["is there before all", 0],
  ["comes between the first two closings", 8],
  ["comes between the last two", 22],
])(
  "a month's bill of daily payouts that %s counts once beside weekly closings",
  async (_, came) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    const on = (day: number) => `10-${String(day).padStart(2, "0")}`;
    for (const last of [7, 14, 21, 28]) {
      // A week runs from the day after the previous closing up to its own, both included: days 8,
      // 11 and 14 go into the closing of the 14th.
      const week = sales.filter(({ day }) => day <= last && day > last - 7);
      await desk.bring("FACTURE_CLIENT", {
        numero_facture: `Z ${last}`,
        date_facture: `${desk.year}-${on(last)}`,
        settlement_channel: "bank",
        accounting_category: "prestation_services",
        montants: taxed(sumOf(week.map(({ sold }) => sold)) / 1.2),
        sender: { nom: "Atelier Lumen" },
        receiver: { nom: "Clients de passage" },
      });
    }
    const fees = sumOf(sales.map(({ fee }) => fee));
    // The question may not come up, depending on what the payouts have already settled, so an
    // answer is sent just where there is one to give.
    async function bringBill() {
      const bill = await desk.invoice({
        date_facture: `${desk.year}-10-31`,
        accounting_category: "services_bancaires",
        sender: { nom: "SumUp" },
        montants: { ttc: fees, has_taxes: false, detail_ht: [] },
      });
      const asked = await desk.questionsOf(bill);
      if (!asked.some(({ code }) => code === "fees_withheld")) return;
      const answer = { document_id: bill, code: "fees_withheld", resolution: { action: "paid" } };
      await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    }
    if (came === 0) await bringBill();
    // Payouts are told and linked one at a time, because what is proposed for the next one depends
    // on what the earlier ones left open.
    for (const { day, sold, fee } of sales) {
      await statement([on(day + 2), "SUMUP PAYOUT", sumOf([sold, -fee])]).tell(desk);
      const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      for (const { txn_id, likely } of movements as readonly Open[]) {
        const group = { txn_id, items: likely[0]?.items, justification: "Relevé" };
        await desk.done("reconciliation_action", "CREATE_GROUP", group);
      }
      if (day === came) await bringBill();
    }
    await desk.approveAll();
    // Nothing is left on 411, and 627 holds the fees a single time. The bill has no VAT, so its
    // full total is cost.
    expect(await desk.balances("^(411|627)")).toEqual({ 627: fees });
  },
);
