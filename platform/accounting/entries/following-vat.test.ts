/*
 * Checks on which day the VAT of a bill is deducted or due, given the days of the bill, of its
 * payment and of a filed return. The tests work through the actions of one shared desk: money
 * moves, a bill is brought and matched with it, pending entries are approved, and vatDue then
 * reads the VAT account day by day. Approval has to come before that reading, since vatDue leaves
 * out what isn't approved. Amounts rest on a rate of 20%, so a payment of 480 holds 80 of VAT.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

/**
 * vatDue and the balances read the whole books, so each test counts on starting without the
 * entries of the one before.
 */
const desk = await openFreshBookkeeping();
const [us, other] = [{ nom: "Atelier Lumen" }, { nom: "Chantier du Port" }];
const inYear = (day: string) => `${desk.year}-${day}`;
const newYear = `${Number(desk.year) + 1}-01-01`;

/** Waits: its owner put it aside and approved that, and the bill came after. */
test.each<[string, paid: string, billed: string, due: string, state?: "waits"]>([
  ["a deposit, billed in the next month", "11-25", inYear("12-10"), inYear("12-10")],
  ["one that waited for its invoice", "11-25", inYear("12-10"), inYear("12-10"), "waits"],
  ["a deposit, billed in the next year", "12-20", newYear, newYear],
  ["one that waited until then", "12-20", newYear, newYear, "waits"],
  ["a card, billed days later in the same month", "11-25", inYear("11-28"), inYear("11-25")],
])("VAT of a purchase is deducted with its bill at the earliest: %s", async (...told) => {
  const [, paid, billed, due, state] = told;
  const { txn_id } = await desk.movement(paid.slice(0, 2), -480, undefined, inYear(paid));
  if (state === "waits") {
    const aside = { txn_id, resolution_action: "POST_TO_471" };
    await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", aside);
    // Approved before the bill is brought, so that the later match meets an entry on 471 that is
    // already approved.
    await desk.approveAll();
  }
  await pay(txn_id, await bring("FOURNISSEUR", billed));
  // A bill of a later month moves the deduction to its own day: paid on 11-25 and billed on 12-10
  // gives 12-10. Within one month the day of the payment stays, so the card gives 11-25 and not
  // 11-28.
  expect(await vatDue("44566")).toEqual([{ day: due, vat: 80 }]);
  // The bill is 2400 with 400 of VAT. Paying 480 leaves 1920 owed and 400 - 80 = 320 of VAT
  // waiting, and nothing may remain on 471.
  expect(await desk.balances("^(4[07]1|4458)")).toEqual({ 401: -1920, 4458: 320 });
});

/** VAT by the day of its bill, and of its deduction; that of a credit note is below zero. */
test.each<[string, billed: Record<string, number>, due: Record<string, number>]>([
  ["one of before", { "10-20": 100, "11-02": 140 }, { "10-30": 100, "11-02": 140 }],
  ["two of after", { "11-02": 140, "12-03": 60 }, { "11-02": 140, "12-03": 60 }],
  [
    "three months and a credit note",
    { "12-03": 60, "10-20": 100, "11-02": 140, "11-05": -40 },
    { "10-30": 100, "11-02": 100, "12-03": 60 },
  ],
])("one transfer deducts the VAT of each bill in its own month: %s", async (_, billed, due) => {
  const bills = Object.entries(billed);
  // At 20% the gross is six times the VAT. With the credit note that is 360 + 600 + 840 - 240 =
  // 1560.
  const sum = bills.reduce((all, [, vat]) => all + 6 * vat, 0);
  const { txn_id } = await desk.movement("10", -sum, undefined, inYear("10-30"));
  const items: object[] = [];
  for (const [day, vat] of bills) {
    const document_id = await desk.bring(vat < 0 ? "AVOIR_FOURNISSEUR" : "FACTURE_FOURNISSEUR", {
      ...{ numero_facture: `F-${day}`, date_facture: inYear(day), sender: other, receiver: us },
      ...{ montants: taxed(5 * Math.abs(vat)), accounting_category: "sous_traitance" },
    });
    // The amount of a credit note is above zero as well: its kind of document tells the direction,
    // and the transfer's sum has already subtracted it.
    items.push({ role: "PAYMENT", amount_eur: 6 * Math.abs(vat), document_id });
  }
  await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification: "R" });
  await approveAll();
  const expected = Object.entries(due).map(([day, vat]) => ({ day: inYear(day), vat }));
  // The bill of 10-20 waits for the transfer of 10-30; later ones keep their own day. The credit
  // note of 11-05 joins the bill of its month: 140 - 40 = 100 on 11-02.
  expect(await vatDue("44566")).toEqual(expected);
  expect(await desk.balances("^(4[07]1|4458)")).toEqual({});
});

test("what the owner paid before its bill is deducted with that bill too", async () => {
  const lignes = [{ type: "PERSO", amount: 480, date: inYear("11-25") }];
  const doc_id = await bring("FOURNISSEUR", inYear("12-10"));
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  await approveAll();
  expect(await vatDue("44566")).toEqual([{ day: inYear("12-10"), vat: 80 }]);
});

test.each([
  ["by its owner, as it says", { settlement_channel: "manager_personal_455" }],
  ["in cash, as it says", { settlement_channel: "company_cash_530" }],
  ["by its owner, who says when", {}],
])(
  "a bill that is found after its return was filed is deducted by the next one: paid %s",
  async (_, said) => {
    const [period] = await desk.books.rows<{ period_id: string }>(
      "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
      [inYear("03-01")],
    );
    const { declaration_id } = await desk.done("fiscal_action", "PREPARE", {
      ...period,
      form_code: "CA3",
    });
    // Filed before the bill is brought, so the return of March can't hold its VAT.
    await desk.done("fiscal_action", "SUBMIT", { declaration_id });
    const doc_id = await desk.invoice({ ...said, accounting_category: "publicite" });
    // Here the bill doesn't say who paid it, so the owner's payment is told apart, on a day within
    // the filed month.
    if (!("settlement_channel" in said)) {
      const paid = { doc_id, amount_settled: 120, date: inYear("03-12") };
      await desk.done("reconciliation_action", "MATCH_455_DOC_PAYMENT", paid);
    }
    await desk.approveAll();
    // The first day after the filed month takes the VAT, 20 of the 120 paid.
    expect(await vatDue("44566")).toEqual([{ day: inYear("04-01"), vat: 20 }]);
    const states = await desk.books.rows("SELECT state FROM fiscal_declaration");
    expect(states).toEqual([{ state: "SUBMITTED" }]);
  },
);

test("VAT of a customer's deposit is due when it is paid, billed or not", async () => {
  const { txn_id } = await desk.movement("11", 480);
  await pay(txn_id, await bring("CLIENT", inYear("12-10")));
  // VAT on sales is a credit, hence below zero. The bill's later day doesn't move it.
  expect(await vatDue("44571")).toEqual([{ day: inYear("11-20"), vat: -80 }]);
});

/**
 * The amounts state the full 2000, while the lines also subtract the deposit of 400, which is 480
 * with its VAT. The tests above can use this constant because they run only once the module has
 * been evaluated.
 */
const bring = (side: "CLIENT" | "FOURNISSEUR", date_facture: string) =>
  desk.bring(`FACTURE_${side}`, {
    ...{ numero_facture: "F-2", date_facture, montants: taxed(2000) },
    ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
    accounting_category: side === "CLIENT" ? "travaux" : "sous_traitance",
    lignes_economiques: [
      { montant_ht: 2000, taux_tva: "20.00" },
      {
        ...{ description: "Acompte versé", montant_ht: -400, taux_tva: "20.00" },
        accounting_category: "acompte_fournisseur",
      },
    ],
  });

async function pay(txn_id: string, document_id: string) {
  const items = [{ role: "PAYMENT", amount_eur: 480, document_id }];
  await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification: "R" });
  await approveAll();
}

/** Once: nothing may wait for a second time. */
async function approveAll() {
  // Read once, before the first approval: an entry that an approval leaves pending isn't in this
  // list, so vatDue would miss it and the test would fail.
  const pending = await desk.books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE decision = 'PENDING'",
  );
  for (const { id: header_id } of pending) {
    await desk.done("accounting_action", "APPROVE_ENTRY", { header_id });
  }
}

/**
 * Debits count above zero, so deducted VAT is positive. Entries of one day that cancel out still
 * give a row, with 0.
 */
const vatDue = (account: string) =>
  desk.books.rows(
    `SELECT entry_date AS day, sum(debit - credit)::int AS vat FROM journal_entry_line
     JOIN journal_entry_header header ON header.id = header_id
     WHERE account_code = $1 AND decision = 'APPROVED' GROUP BY entry_date ORDER BY entry_date`,
    [account],
  );
