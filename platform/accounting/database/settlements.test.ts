/*
 * Checks what pieces, third parties and former debts still owe after payments, refunds, reversals
 * and corrections. A test brings a piece and a bank movement, links the two, and then reads the
 * balance from the database views or from the journal lines. The link is made either by choose,
 * which goes through the form's own steps, or by calling a reconciliation action directly. One
 * bookkeeping is opened for the whole run and keeps what each test leaves in it, so its tests find
 * their data by id, party name or amount. Tests that need the books to themselves open their own
 * and close it when they finish.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { ToolCalls } from "../../../renderer/data/calls/tool-calls";
import { counterpartItems } from "../../../renderer/ledger/reconciliation/counterpart-lines";
import { counterpartKinds } from "../../../renderer/ledger/reconciliation/counterparts";
import { explain } from "../../../renderer/ledger/reconciliation/explain";
import {
  newLine,
  restOf,
  withChosen,
} from "../../../renderer/ledger/reconciliation/settlement-lines";
import { taxDebtsSql, usualCategoriesSql } from "../proposals/facts-sql";
import type { TaxDebt, UsualCategory } from "../proposals/known";
import { suggestionsFor } from "../proposals/testing/as-shown";
import { payableFor } from "../proposals/testing/payable";
import { unfinishedPiecesSql } from "../proposals/unfinished-pieces";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { takeOver } from "../testing/former-books";

/**
 * Nothing resets this between tests. A new test that reads by party name or by amount needs a name
 * or an amount of its own, or it will also count what earlier tests left.
 */
let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/** Chooses pieces for a movement as one does in its form; gives what is left of the movement. */
async function choose(txn_id: string, amount: number, chosen: readonly string[]) {
  const pieces = await payableFor(desk.books, { id: txn_id, amount });
  const movement = { id: txn_id, amount, label: "", operation_date: null };
  // Only pieces are handed over, so the first kind is the one whose choices are looked up below.
  const kinds = counterpartKinds({ pieces }, movement);
  const lines = chosen.map((id) => {
    const choice = kinds[0]?.choices?.find(({ value }) => value === id);
    // Stops at once when a piece isn't on offer. Every test that uses choose therefore also checks
    // that payableFor still lists the piece, even one that is settled or reversed already.
    if (!kinds[0] || !choice) throw new Error("The piece isn't offered");
    return withChosen(newLine(kinds[0]), choice, 0);
  });
  // The cast goes through unknown, so the compiler no longer compares the two signatures. If
  // explain or desk.call changes, only a failing test will tell.
  const callAction = desk.call as unknown as ToolCalls["callAction"];
  const answer = await explain({ callAction }, { movement, pieces, lines }, "Essai");
  // The answer is returned unchecked, so a test that depends on success has to compare its status.
  // The rest is counted on the absolute amount: of a movement of -150 for a piece of 120, 30 are
  // left.
  return { answer, rest: restOf(kinds, lines, Math.abs(amount)) };
}

/**
 * What a piece still owes, with its sign: above zero it is unpaid, below zero too much was paid.
 * An invoice of 120 paid with 150 gives -30. Without a row in the view the result is undefined,
 * which equals no expected number.
 */
async function openOf(id: string) {
  const [found] = await desk.books.rows<{ open: number }>(
    "SELECT open_balance_eur AS open FROM v_open_doc_balance WHERE id = $1",
    [id],
  );
  return found?.open;
}

/**
 * Booked at 0.92, these 100 dollars are 92 euros. The table below pays them with 95 and expects
 * nothing open and no rest, so the 3 euros of difference stay neither on the piece nor on the
 * movement.
 */
const foreign = {
  sender: { nom: "Bolt Inc", country_code: "US" },
  accounting_category: "achat_marchandises",
  devise: "USD",
  booking_rate: 0.92,
  montants: { ttc: 100, has_taxes: false },
  fiscal_categories: [{ category_type: "type_operation_tva", value: "autres_non_imposables" }],
};

// Each pair is a movement and what the piece owes after it, and the pairs of a row follow one
// another on the same piece. With no data of its own the invoice is of 120: after -50 it owes 70,
// and after -70 nothing. Money that comes back raises the debt again, from 0 to 120.
test.each<[string, object, readonly [moved: number, open: number][]]>([
  [
    "paid in parts",
    {},
    [
      [-50, 70],
      [-70, 0],
    ],
  ],
  ["in a foreign currency", foreign, [[-95, 0]]],
  [
    "paid, given back, and paid again",
    {},
    [
      [-120, 0],
      [120, 120],
      [-120, 0],
    ],
  ],
  [
    "paid too much, which came back",
    {},
    [
      [-150, -30],
      [30, 0],
    ],
  ],
])("a piece %s owes what is left, and asks for no more", async (_, data, payments) => {
  const id = await desk.invoice(data);
  for (const [moved, open] of payments) {
    const { txn_id } = await desk.movement("05", moved);
    // What the piece couldn't take stays with the movement. At -30 open, the movement of -150
    // keeps 30; the 30 that come back later are used up whole, so their rest is 0.
    const rest = Math.max(-open, 0);
    expect(await choose(txn_id, moved, [id])).toMatchObject({ answer: { status: "OK" }, rest });
    expect(await openOf(id)).toBe(open);
    const asked = (await desk.questionsOf(id)).filter(
      ({ section }) => section === "reconciliation",
    );
    // The question about settlement stays while something is owed and goes at zero. A piece that
    // was paid too much, at -30, doesn't ask for a payment either.
    expect(asked).toHaveLength(open > 0 ? 1 : 0);
  }
});

test("one payment settles two pieces; what was charged twice is told, and settled when it comes back", async () => {
  const [one, other] = [await desk.invoice(), await desk.invoice()];
  const both = await desk.movement("06", -240);
  // The chosen lines share the movement in turn: 120 for each invoice makes 240, and nothing is
  // left.
  expect(await choose(both.txn_id, -240, [one, other])).toMatchObject({ rest: 0 });
  expect([await openOf(one), await openOf(other)]).toEqual([0, 0]);

  const again = await desk.movement("07", -120);
  const { answer } = await choose(again.txn_id, -120, [one]);
  // A payment for a settled invoice is accepted, not refused. The answer carries exactly one
  // notice, which names the 120 that are too much.
  expect(answer).toMatchObject({ to_check: [expect.stringContaining("120,00")] });

  const back = await desk.movement("08", 120);
  // The label goes to the suggestion alone, for the movement itself was brought without one.
  const movement = { id: back.txn_id, amount: 120, label: "SCI DES QUAIS", operation_date: null };
  const pieces = await payableFor(desk.books, movement);
  const [likely] = suggestionsFor({ pieces }, movement);
  // Both invoices are of 120, but only the first stands at -120 after the second charge. That is
  // what makes it the sure choice for money coming in.
  expect(likely).toMatchObject({ lines: [{ choice: one }], state: "sure" });
  await choose(back.txn_id, 120, [one]);
  expect(await openOf(one)).toBe(0);
});

test.each(["MATCH_530_CASH_PAYMENT", "MATCH_455_DOC_PAYMENT"])(
  "what the bank had paid already before %s has to come back",
  async (action) => {
    // The view is read below without a filter and has to hold a single row, which the shared books
    // couldn't promise.
    const own = await openBookkeeping();
    onTestFinished(() => own.books.close());
    const id = await own.invoice();
    // This payment is dated in June and the bank's in April, although the bank's is told last. The
    // earlier settlement doesn't keep the later one from being linked.
    const date = `${own.year}-06-10`;
    await own.done("reconciliation_action", action, { doc_id: id, amount_settled: 120, date });
    await own.approveAll();
    const { txn_id } = await own.movement("04", -120);
    await own.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items: [{ role: "PAYMENT", document_id: id, amount_eur: 120 }],
      justification: "Relevé",
    });
    await own.approveAll();
    const open = "SELECT open_balance_eur AS open FROM v_open_doc_balance";
    // An invoice of 120 settled twice: 120 - 120 - 120 = -120.
    expect(await own.books.rows(open)).toEqual([{ open: -120 }]);
  },
);

test("the last part of an invoice that is paid twice is recognised by its amount", async () => {
  const id = await desk.invoice();
  // The two parts make up the 120 and close the invoice. They run one after the other, since the
  // second has to find what the first left open.
  for (const moved of [-49.9, -70.1])
    await choose((await desk.movement("05", moved)).txn_id, moved, [id]);
  const again = await desk.movement("09", -70.1);
  const movement = {
    id: again.txn_id,
    amount: -70.1,
    label: "SCI DES QUAIS",
    operation_date: null,
  };
  const pieces = await payableFor(desk.books, movement);
  // The repeated sum equals the last part, 70.10, and not the total of 120, and the invoice owes
  // nothing by now. It still has to be the one and only suggestion.
  expect(suggestionsFor({ pieces }, movement)).toMatchObject([
    { description: expect.stringContaining("Payée deux fois"), lines: [{ choice: id }] },
  ]);
});

test("an invoice in dollars is named where its payment is explained, with the rate that this makes", async () => {
  // No booking rate is given, so the invoice can't be booked in euros yet and counts as
  // unfinished.
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "US-1",
    date_facture: `${desk.year}-10-01`,
    devise: "USD",
    accounting_category: "prestation_services",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Northwind Studios", country_code: "US" },
    montants: { ttc: 3000, has_taxes: false },
  });
  const found = await desk.books.rows(unfinishedPiecesSql({ amount: 2754.2 }));
  // The rate comes from the payment: 2754.20 euros for 3000 dollars is 0.918067, rounded to six
  // places.
  expect(found).toMatchObject([{ party: "Northwind Studios", currency: "USD", rate: 0.918067 }]);
  // The same sum going out finds nothing, because a sales invoice is paid by money that comes in.
  expect(await desk.books.rows(unfinishedPiecesSql({ amount: -2754.2 }))).toEqual([]);
  // The agent hears it too.
  const label = "VIR NORTHWIND STUDIOS";
  const { statement } = await desk.movement("10", 2754.2, undefined, undefined, label);
  const told = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {
    document_id: statement,
  });
  // No piece is likely, as this one can't be chosen yet. The unfinished invoice is told beside the
  // empty list, with the same rate as above.
  expect(told.movements).toMatchObject([
    { likely: [], unfinished: { currency: "USD", booking_rate: 0.918067 } },
  ]);
});

test("a receipt that lacks something is named where its payment is explained, until it can be chosen", async () => {
  // The first figure checked below is a count over the shared books, so this amount is one that no
  // other test here uses.
  const payment = { id: (await desk.movement("10", -62.4)).txn_id, amount: -62.4 };
  const fuel = {
    date_frais: `${desk.year}-10-11`,
    emetteur: "Station du Col",
    accounting_category: "carburant_vehicule",
    settlement_channel: "bank",
    montants: { ttc: 62.4, has_taxes: true, detail_ht: [{ montant_ht: 52, taux_tva: "20.00" }] },
  };
  const id = await desk.bring("FRAIS", fuel);
  // Reads both lists afresh at each call: how many unfinished pieces fit the payment, and whether
  // this receipt can be chosen for it. The correction has to move the receipt from one list to the
  // other, from [1, false] to [0, true], so that it is never in both or in neither.
  const found = async () => [
    (await desk.books.rows(unfinishedPiecesSql(payment))).length,
    (await payableFor(desk.books, payment)).some((one) => one.id === id),
  ];
  expect(await found()).toEqual([1, false]);
  await desk.correct(id, { fuel_details: { vehicle_type: "vu" } });
  expect(await found()).toEqual([0, true]);
});

test("who owed money when the books began is offered with his debt, until it is paid", async () => {
  // Two customers owe the same 300, so the amount can't tell whose debt is paid. Only the choice
  // can.
  const opening = await desk.bring("OPENING_BALANCES", {
    date_piece: `${desk.year}-01-01`,
    lignes: [
      { compte: "411", tiers_name: "Auberge", debit: 300 },
      { compte: "411", tiers_name: "Brasserie", debit: 300 },
      // Not billed yet: nobody pays that.
      { compte: "418", tiers_name: "Crêperie", debit: 300 },
      { compte: "101", credit: 900 },
    ],
  });
  // The id of such a debt starts with the id of the opening document. The filter keeps out the
  // pieces that other tests left in the shared books.
  const debts = async (movement: { id: string; amount: number }) =>
    (await payableFor(desk.books, movement)).filter(({ id }) => id.startsWith(opening));
  const { txn_id, statement } = await desk.movement("09", 300);
  // The second of the two equal debts is taken on purpose: code that settled the first match would
  // clear Auberge's instead and fail below.
  const [, second] = await debts({ id: txn_id, amount: 300 });
  expect(second).toMatchObject({ party: "Brasserie", open: 300, sign: 1 });
  expect(await choose(txn_id, 300, [second?.id ?? ""])).toMatchObject({
    answer: { status: "OK" },
    rest: 0,
  });
  // The entry made from the statement has to carry the chosen customer's name. The inner join on
  // the third party drops lines that have none.
  const [paid] = await desk.books.rows(
    `SELECT name FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
     JOIN third_party party ON party.id = third_party_id WHERE source_doc_id = $1`,
    [statement],
  );
  expect(paid).toEqual({ name: "Brasserie" });
  expect((await debts({ id: "", amount: 300 })).map(({ party }) => party)).toEqual(["Auberge"]);
  await desk.approveAll();
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { watch } = (presentation as WorkflowPresentation).action_plan;
  const former = watch.find(({ family }) => family === "opening_balances.review_open_items");
  // The pattern ties the name to the colon before it and the amount to the end of the text, so it
  // holds only if Auberge is the one debtor left in the list. The dot stands for whatever space
  // precedes the euro sign.
  expect(former?.summary).toMatch(/\u00a0: Auberge \(300,00.€\)\.$/);

  // Paid in part, taken back and told again, it still owes the rest.
  const part = await desk.movement("10", 200);
  // Looks the debt up again each time it runs, because its open amount changes between the two
  // calls. Brasserie has paid by then, so the first debt found is Auberge's.
  const tellPart = async () => {
    const [auberge] = await debts({ id: part.txn_id, amount: 200 });
    await choose(part.txn_id, 200, [auberge?.id ?? ""]);
    await desk.approveAll();
  };
  await tellPart();
  const [entry] = await desk.entriesOf(part.statement);
  await desk.done("accounting_action", "REVERSE_ENTRY", {
    header_id: entry?.id,
    date_piece: today,
  });
  await desk.approveAll();
  await tellPart();
  // 300 less 200 is 100, the reversal brings back 300, and the second telling makes it 100 again.
  // Had the reversed payment still counted, the debt would be overpaid by 100.
  expect(await debts({ id: "", amount: 100 })).toMatchObject([{ party: "Auberge", open: 100 }]);
});

/**
 * Tests further up use this as well. That works because their bodies run only after the whole
 * module has been evaluated. The day is that of UTC.
 */
const today = new Date().toISOString().slice(0, 10);
/**
 * Takes back the entries of a document but not the document: tests go on to correct it, or to
 * choose it for a refund, under the same id.
 */
const reverse = (document_id: string) =>
  desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id, date_piece: today });

/**
 * Balance of one party over all its pieces, found by name, so a test needs a name that no other
 * test uses. Above zero the party is still to be paid, below zero it has money to give back.
 */
async function owedBy(third_party: string) {
  const [found] = await desk.books.rows<{ open: number }>(
    "SELECT open_balance AS open FROM v_tiers_summary WHERE name = $1",
    [third_party],
  );
  return found?.open;
}

// The correction raises the invoice from 120 to 144, that is 120 plus 20 % VAT. Unpaid it owes all
// 144; with 120 paid before, 24 are left.
test.each([
  ["nothing", 0, 144],
  ["what it asked for before", -120, 24],
])("a corrected invoice of which %s was paid owes the rest", async (_, moved, open) => {
  const id = await desk.invoice();
  if (moved) {
    await choose((await desk.movement("10", moved)).txn_id, moved, [id]);
  } else await desk.skipPayment(id);
  await desk.approveAll();
  // The booked entries are taken back before the data change, so that the approval after the
  // correction books the new total and not both.
  await reverse(id);
  const detail_ht = [{ montant_ht: 120, taux_tva: "20.00" }];
  await desk.correct(id, { montants: { ttc: 144, has_taxes: true, detail_ht } });
  await desk.approveAll();
  expect(await openOf(id)).toBe(open);
});

/** What a third party owes by the books, and the VAT that its invoices and payments told. */
async function bookedFor(name: string) {
  // Starts from the entries with a line for this party, then adds all their lines and those of
  // other entries from the same bank movements, since VAT may stand on a line or in an entry
  // without the party. Entries without a movement come in by their id alone, as a null matches
  // nothing. Owed is debit less credit on 401, so its sign is the opposite of owedBy: money the
  // party has to give back is positive.
  const [found] = await desk.books.rows<{ owed: number; vat: number }>(
    `WITH own AS (
       SELECT DISTINCT header_id AS id, source_txn_id FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id
       JOIN third_party party ON party.id = third_party_id WHERE name = $1)
     SELECT sum(debit - credit) FILTER (WHERE account_code LIKE '401%') AS owed,
       coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '44566%'), 0) AS vat
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE header_id IN (SELECT id FROM own)
       OR source_txn_id IN (SELECT source_txn_id FROM own)`,
    [name],
  );
  return found;
}

// The last column is the VAT that stays deducted at the end. With the invoice taken back it is 0;
// with 150 paid for an invoice of 120 it is still 20, as the 30 too much carry none.
test.each<[string, number, boolean, number]>([
  ["for an invoice that was taken back", -120, true, 0],
  ["beyond its invoice", -150, false, 20],
])("money paid %s is owed back, and ends with its return", async (name, moved, isReversed, vat) => {
  const id = await desk.invoice({ sender: { nom: name } });
  const { txn_id } = await desk.movement("11", moved);
  expect(await choose(txn_id, moved, [id])).toMatchObject({ answer: { status: "OK" } });
  await desk.approveAll();
  if (isReversed) await reverse(id);
  const back = isReversed ? 120 : 30;
  expect(await owedBy(name)).toBe(-back);

  const refund = await desk.movement("12", back);
  // The refund is explained with the same invoice, even where that one was reversed: it stays on
  // offer as long as its payment is to come back.
  expect(await choose(refund.txn_id, back, [id])).toMatchObject({
    answer: { status: "OK" },
    rest: 0,
  });
  await desk.approveAll();
  expect(await owedBy(name)).toBe(0);
  expect(await bookedFor(name)).toEqual({ owed: 0, vat });
});

test("VAT of a service that its manager and the bank both paid is deducted once", async () => {
  const sender = { nom: "Payé deux fois" };
  const doc_id = await desk.invoice({ sender });
  const lignes = [{ type: "PERSO", amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  await choose((await desk.movement("08", -120)).txn_id, -120, [doc_id]);
  await desk.approve(doc_id);
  await desk.approveAll();
  // The invoice was settled twice with 120, so 120 are to come back. The VAT stays at 20 and
  // doesn't become 40 with the second payment.
  expect(await bookedFor(sender.nom)).toEqual({ owed: 120, vat: 20 });
});

test("a part of what was paid may come back", async () => {
  const id = await desk.invoice();
  await choose((await desk.movement("03", -120)).txn_id, -120, [id]);
  await desk.approveAll();
  const { txn_id } = await desk.movement("04", 52);
  expect(await choose(txn_id, 52, [id])).toMatchObject({ answer: { status: "OK" }, rest: 0 });
  await desk.approveAll();
  // After 52 of the 120 came back the invoice is open for 52, but its status says returned, which
  // sets it apart from one that was never paid.
  expect(await openOf(id)).toBe(52);
  const [owed] = await desk.books.rows("SELECT payment_status FROM v_owed WHERE id = $1", [id]);
  expect(owed).toEqual({ payment_status: "returned" });
});

test.each([
  ["all", "01", 120, 0, false],
  ["a part", "02", 72, -48, false],
  // Its VAT would wait for ever if the same sum on both sides ended the debt by itself.
  ["all, once it was booked as unpaid,", "12", 120, 0, true],
])(
  "%s of what was paid in vain settles a later invoice",
  async (name, month, ttc, open, isBooked) => {
    // The row's own name is part of the sender's, because the sums at the end are read by party
    // and the rows share one set of books.
    const sender = { nom: `Avance ${name}` };
    const former = await desk.invoice({ sender });
    const { txn_id } = await desk.movement(month, -120);
    await choose(txn_id, -120, [former]);
    await desk.approveAll();
    // From here on the 120 that were paid belong to no valid invoice, and can serve as an advance
    // to the same supplier.
    await reverse(former);

    const detail_ht = [{ montant_ht: ttc / 1.2, taux_tva: "20.00" }];
    const later = await desk.invoice({ sender, montants: { ttc, has_taxes: true, detail_ht } });
    if (isBooked) {
      await desk.skipPayment(later);
      await desk.approveAll();
    }
    const { candidates } = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
      doc_id: later,
    });
    // The search offers the old payment with its full 120, even for an invoice of 72, and with one
    // credit item. The ids of such items go back as known_items when the settlement is told.
    expect(candidates).toMatchObject([
      { txn_id, amount_eur: -120, credit_items: [expect.any(String)] },
    ]);
    const [{ credit_items: known_items }] = candidates as [{ credit_items: string[] }];
    // Only the invoice's total is taken from the payment. For 72 out of 120, the supplier still
    // has 48 to give back, hence the -48 in the table.
    const lignes = [{ type: "TXN", txn_id, amount: ttc }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", {
      doc_id: later,
      lignes,
      known_items,
    });
    await desk.approveAll();
    expect([await openOf(later), await owedBy(sender.nom)]).toEqual([0, open]);
    // Its VAT is deductible with what was paid of it, and no more.
    expect(await bookedFor(sender.nom)).toEqual({ owed: 120 - ttc, vat: ttc / 6 });
  },
);

test("an invoice made anew tells of the payment of the former one until another piece has it", async () => {
  const sender = { nom: "Facture refaite" };
  const former = await desk.invoice({ sender });
  await choose((await desk.movement("09", -120)).txn_id, -120, [former]);
  await desk.approveAll();
  // Both new invoices have the sender and the amount of the former one, so either could take its
  // payment. They are brought while that payment is still in use.
  const [one, other] = [await desk.invoice({ sender }), await desk.invoice({ sender })];
  const asked = async (id = "") => (await desk.questionsOf(id))[0]?.description;
  expect(await asked(one)).toContain("Aucune transaction");
  await reverse(former);
  // Once the former invoice is reversed its payment is free, and the question changes from finding
  // no movement to naming one that waits.
  expect(await asked(one)).toContain("du même montant attend");
  const { candidates } = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
    doc_id: one,
  });
  const [{ txn_id, credit_items: known_items }] = candidates as [Record<string, unknown>];
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: one, lignes, known_items });
  // The payment went to the first invoice, so the second must no longer be told about it. One sum
  // can't be promised to both.
  expect(await asked(other)).toContain("Aucune transaction");
});

test("of two payments of an invoice the first can be taken back, and its movement is open again", async () => {
  const sender = { nom: "Réglé deux fois" };
  const id = await desk.invoice({ sender });
  const paid: string[] = [];
  for (const month of ["04", "06"]) {
    const { txn_id, statement } = await desk.movement(month, -120);
    await choose(txn_id, -120, [id]);
    // Approved within the loop, so that each payment is booked before the next one comes and has
    // an entry of its own to reverse.
    await desk.approveAll();
    paid.push(statement);
  }
  const [entry] = await desk.entriesOf(paid[0] ?? "");
  const reversal = { header_id: entry?.id, date_piece: today };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  await desk.approveAll();
  // Two payments put the invoice at -120. Without the first it is back at 0, paid by the second,
  // and the VAT of 20 is still deducted once.
  expect(await openOf(id)).toBe(0);
  expect(await bookedFor(sender.nom)).toEqual({ owed: 0, vat: 20 });
});

test("a payment that is taken back after its invoice waits for another piece", async () => {
  const id = await desk.invoice({ sender: { nom: "Refaite" } });
  const { txn_id, statement } = await desk.movement("08", -50);
  await choose(txn_id, -50, [id]);
  await desk.approveAll();
  // The order matters here: the invoice goes first, so its payment is already without a piece when
  // its own entry is reversed below.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: id,
    date_piece: today,
  });
  await desk.approveAll();
  const [entry] = await desk.entriesOf(statement);
  await desk.done("accounting_action", "REVERSE_ENTRY", {
    header_id: entry?.id,
    date_piece: today,
  });
  await desk.approveAll();
  const groups = "SELECT id FROM reconciliation_group WHERE txn_id = $1";
  // The link between movement and piece is gone too, which leaves the movement free to be
  // explained anew.
  expect(await desk.books.rows(groups, [txn_id])).toEqual([]);
  expect(await bookedFor("Refaite")).toEqual({ owed: 0, vat: 0 });
});

test("who was owed on two accounts by another program's books is still owed on the one that wasn't paid", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const balances = [
    "0101 AN",
    "512 1100",
    "401 Durand -300",
    "404 Durand -500",
    "408 Durand -300",
  ] as const;
  await takeOver(own, [balances]);
  const { txn_id } = await own.movement("05", -300);
  const movement = { id: txn_id, amount: -300, label: "", operation_date: null };
  const pieces = await payableFor(own.books, movement);
  // One supplier has a debt on 401 and another on 404, and each needs an id of its own to be
  // chosen. The balance on 408 isn't offered.
  expect(new Set(pieces.map(({ id }) => id)).size).toBe(2);
  const paid = pieces.find(({ open }) => open === 300);
  const items = counterpartItems(
    [{ kind: "PIECE", choice: paid?.id ?? "", amount: "300" }],
    pieces,
  );
  const group = { txn_id, items, justification: "Relevé" };
  await own.done("reconciliation_action", "CREATE_GROUP", group);
  const open = "SELECT account_code AS account, open FROM v_former_debt ORDER BY account";
  // Here the sign is that of the account, so a debt to a supplier is negative. Only the 300 on 401
  // are cleared; the 500 on 404 stay untouched.
  expect(await own.books.rows(open)).toEqual([
    { account: "401", open: 0 },
    { account: "404", open: -500 },
  ]);
  // Paid once more, the 300 have to come back, though the debt itself is cleared.
  await own.approveAll();
  const again = await own.movement("06", -300);
  await own.done("reconciliation_action", "CREATE_GROUP", { ...group, txn_id: again.txn_id });
  const owed = "SELECT amount, open_balance AS open FROM v_open_invoices ORDER BY open";
  // This view counts the other way round: what is still to be paid is positive, and the 300 paid
  // twice show as -300 beside an amount of 0.
  expect(await own.books.rows(owed)).toEqual([
    { amount: 0, open: -300 },
    { amount: 500, open: 500 },
  ]);
});

test("a debt of the opening balances is paid as soon as that is told, and told twice it comes back", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const opening = await own.bring("OPENING_BALANCES", {
    date_piece: `${own.year}-01-01`,
    lignes: [
      { compte: "411", tiers_name: "Auberge", debit: 900 },
      { compte: "411", tiers_name: "Auberge", debit: 300 },
      { compte: "101", credit: 1200 },
    ],
  });
  await own.approve(opening);
  const owed = async () =>
    (
      await own.books.rows<{ open: number }>(
        "SELECT open_balance AS open FROM v_owed ORDER BY open_balance",
      )
    ).map(({ open }) => open);
  const pay = async (month: string, amount_eur: number) => {
    const { txn_id } = await own.movement(month, amount_eur);
    // The payment names the opening document as a whole and neither of its two debts, so it has to
    // spread over both.
    const items = [{ role: "PAYMENT", document_id: opening, amount_eur }];
    await own.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items,
      justification: "Relevé",
    });
  };
  expect(await owed()).toEqual([300, 900]);
  await pay("05", 1000);
  // 1000 of the 1200 are paid, which leaves one debt of 200. The figure is right before the
  // approval and must not change with it, or the payment would count twice.
  expect(await owed()).toEqual([200]);
  await own.approveAll();
  expect(await owed()).toEqual([200]);
  await pay("06", 1200);
  // Who has paid too much is one who gets money.
  expect(await owed()).toEqual([1000]);
  await own.approveAll();
  expect(await owed()).toEqual([1000]);
  const { presentation } = await own.books.done("workflow_status", { scope: "global" });
  expect(JSON.stringify((presentation as WorkflowPresentation).action_plan)).toContain(
    "Payé en trop",
  );
});

test("a payment of VAT is what was declared, and anything above it is told apart", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const { year } = own;
  await own.books.done("init_fiscal_config", monthlyRegime);
  // The VAT to declare is 481, which is 20 % of 2405.
  await own.bring("FACTURE_CLIENT", {
    numero_facture: "F-1",
    date_facture: `${year}-02-10`,
    accounting_category: "vente_marchandises",
    montants: {
      ttc: 2886,
      has_taxes: true,
      detail_ht: [{ montant_ht: 2405, taux_tva: "20.00" }],
    },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Boutique Clarté" },
  });
  await own.approveAll();
  const [period] = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1::date - 1",
    [`${year}-03-01`],
  );
  const form = { period_id: period?.id, form_code: "CA3" };
  const { declaration_id } = await own.done("fiscal_action", "PREPARE", form);
  await own.done("fiscal_action", "SUBMIT", { declaration_id });
  const categories = [{ category: "tva_paiement", label: "Paiement de TVA" }];
  // Brings a debit and returns the lines of its first suggestion, but explains nothing. The debt
  // to the tax office therefore stays as it was until MATCH_DIRECT is called below.
  const paid = async (month: string, amount: number, label: string) => {
    const operation_date = `${year}-${month}-20`;
    const debit = { type: "MOUVEMENT", sens: "DEBIT", montant: -amount };
    const statement = await own.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: [{ ...debit, date_operation: operation_date, libelle: label }],
    });
    const [{ id } = { id: "" }] = await own.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1",
      [statement],
    );
    const taxes = await own.books.rows<TaxDebt>(taxDebtsSql([{ id, amount, operation_date }]));
    const usual = await own.books.rows<UsualCategory>(usualCategoriesSql([{ id }]));
    const movement = { id, amount, label, operation_date };
    const [found] = suggestionsFor({ categories, taxes, usual }, movement);
    return { id, lines: found?.lines.map((line) => `${line.choice} ${line.amount}`) };
  };
  const first = await paid("03", -481, "PRLV DGFIP TVA FEVRIER");
  expect(first.lines).toEqual(["tva_paiement 481,00"]);
  const second = await paid("04", -596, "PRLV DGFIP TVA MARS");
  // The first debit isn't explained yet, so the 481 are still owed. Of the 596 they take their
  // part, and the other 115 get a line without a category.
  expect(second.lines).toEqual(["tva_paiement 481,00", " 115,00"]);
  const told = { txn_id: first.id, category: "tva_paiement", justification: "Relevé" };
  await own.done("reconciliation_action", "MATCH_DIRECT", told);
  // Nothing is owed any more: it is what last month's was.
  const third = await paid("05", -300, "PRLV DGFIP TVA AVRIL");
  expect(third.lines).toEqual(["tva_paiement 300,00"]);
});
