/*
 * Checks what customers owe when they buy on account and a till's closing counts their invoices as
 * well. Months of papers and bank movements are played into one bookkeeping, then the open
 * balances by customer are compared with the summary of third parties and with account 411. Beside
 * transfers, the tests cover cash at the desk, credit notes, a changed mind about whether the till
 * counts the invoices, and books that were kept without the names of payers. Sums are gross, in
 * euros.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { playMonths } from "../testing/played-months";
import { sale, soldBack, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

/**
 * The till's sales are 1000 by card plus what was sold on account. With 480 the closing is 1480
 * gross, and the 480 that no card covers belong to the invoices.
 */
const closing = (month: string, onAccount: number, day = "31") =>
  takings(`Z ${month}`, `${month}-${day}`, (1000 + onAccount) / 1.2, { paid_by_card: 1000 });

/** Flowers for 240 € each month, which are paid in the next one. */
const bought = (month: string, nom: string, gross = 240) =>
  sale({
    numero_facture: `F-${month} ${nom}`,
    date_facture: `${month}-12`,
    date_echeance: `${month}-28`,
    montants: taxed(gross / 1.2),
    receiver: { nom },
  });
/**
 * The bank receives a month's card sales on the second of the next one, so the last month played
 * leaves 1000 open.
 */
const cards = (month: string) => [`${month}-02`, "REMISE CB", 1000] as const;
const [hotel, office] = ["Hôtel du Lac", "Cabinet Orsel"] as const;

const play = (months: Parameters<typeof playMonths>[1]) =>
  playMonths(desk, months, {
    // Undefined leaves any other question to playMonths.
    answer: ({ code }) => (code === "invoices_counted" ? "all" : undefined),
  });

/** By customer. */
async function owed() {
  const open = await desk.books.rows<{ name: string; sum: number }>(
    `SELECT third_party_name AS name, sum(open_balance) AS sum FROM v_owed WHERE direction = 'CLIENT'
     GROUP BY name ORDER BY name`,
  );
  return Object.fromEntries(open.map(({ name, sum }) => [name, sum]));
}

/** Once all is approved, third parties and account 411 hold as much. */
async function expectOwed(expected: Awaited<ReturnType<typeof owed>>) {
  expect(await owed()).toEqual(expected);
  const [parties] = await desk.books.rows<{ sum: number }>(
    "SELECT sum(to_receive - to_pay) AS sum FROM v_tiers_summary",
  );
  // One sum serves for both checks: the third parties' summary and the ledger must each come to
  // the total of the open balances.
  const sum = Object.values(expected).reduce((all, one) => all + one, 0);
  expect([parties?.sum, (await desk.balances("^411"))["411"]]).toEqual([sum, sum]);
}

const stages = () =>
  desk.books.rows<{ number: string; effective_stage: string }>(
    `SELECT invoice_number AS number, effective_stage FROM v_document_list
     WHERE effective_stage IN ('counted', 'unpaid') ORDER BY doc_date, number`,
  );

/**
 * The hotel pays its 240 a month later each time, while the office pays January and February
 * together in March with one transfer of 480.
 */
const spring = [
  { papers: [closing("01", 480), bought("01", hotel), bought("01", office)], moved: [] },
  {
    papers: [closing("02", 480, "28"), bought("02", hotel), bought("02", office)],
    moved: [cards("02"), ["02-10", "VIR HOTEL DU LAC", 240]],
  },
  {
    papers: [closing("03", 0)],
    moved: [cards("03"), ["03-10", "VIR HOTEL DU LAC", 240], ["03-12", "VIR CABINET ORSEL", 480]],
  },
] as const;

test("who buys on account owes his invoice until he pays it, though a till counts the sale", async () => {
  // Stops after February: the hotel has paid January and owes 240, the office owes both months.
  const { vat } = await play(spring.slice(0, 2));
  // Of the last month cards are on their way too.
  await expectOwed({
    "Cabinet Orsel": 480,
    "Clients de passage": 1000,
    "Hôtel du Lac": 240,
  });
  // Sorted by date and then by number, so the office comes before the hotel in each month. Only
  // the hotel's January invoice is paid, and it goes back to being just counted.
  expect((await stages()).map((one) => one.effective_stage)).toEqual([
    "unpaid",
    "counted",
    "unpaid",
    "unpaid",
  ]);
  const since = await play(spring.slice(2));
  await expectOwed({ "Clients de passage": 1000 });
  // At 20 % the VAT is a sixth of the gross sum: 246.67 of 1480, and 166.67 of 1000. Invoices and
  // their payments add nothing to what the closings declare.
  expect([...vat, since.vat[2]]).toEqual(
    [1480 / 6, 1480 / 6, 1000 / 6].map((one) => Math.round(one * 100) / 100),
  );
});

test("a payment that is changed stays the invoice's, and taken back it is owed again", async () => {
  await desk.restart();
  await play(spring.slice(0, 1));
  const [transfer] = [
    await desk.movement("02", 240, undefined, `${desk.year}-02-10`, "VIR HOTEL DU LAC"),
  ];
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  // Takes the first match suggested for the only transfer told here, so the payment is linked as a
  // user would accept it.
  const [{ likely }] = movements as readonly [{ likely: readonly [{ items: readonly object[] }] }];
  const { txn_id } = transfer;
  const told = { txn_id, items: likely[0].items, justification: "Relevé" };
  const { group_id } = await desk.done("reconciliation_action", "CREATE_GROUP", told);
  const ofHotel = async () => (await owed())[hotel];
  // A customer who owes nothing has no row, hence undefined and not 0.
  expect(await ofHotel()).toBeUndefined();
  const items = await desk.books.rows<{ document_id: string }>(
    "SELECT role, amount AS amount_eur, doc_id AS document_id FROM reconciliation_item WHERE group_id = $1",
    [group_id],
  );
  // Sends back the very items that were read. Even so, the update must keep the payment with the
  // invoice.
  const changed = { group_id, items, justification: "Relu" };
  await desk.done("reconciliation_action", "UPDATE_ITEMS", changed);
  expect(await ofHotel()).toBeUndefined();
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  expect(await ofHotel()).toBe(240);
});

/** Changes his mind about whether the till counts his invoices. */
async function count(answer: "all" | "none", actor: "USER" | "LLM" = "USER") {
  const [till] = await desk.books.rows<{ id: string }>("SELECT id FROM sales_source");
  const params = { ...till, patch: { answer: { about: "invoices", answer } } };
  const told = { entity: "sales_source", action: "PATCH", params, context: { reason: "Relu" } };
  return desk.books.done("entity_action", told, { actor });
}

/**
 * Pays the invoice in full and approves at once. The query takes the first invoice numbered F-, so
 * it fits tests that have a single one.
 */
async function payInCash() {
  const [invoice] = await desk.books.rows<{ doc_id: string }>(
    "SELECT id AS doc_id FROM document WHERE metadata->>'invoice_number' LIKE 'F-%'",
  );
  const paid = { ...invoice, amount_settled: 240 };
  await desk.done("reconciliation_action", "MATCH_530_CASH_PAYMENT", paid);
  await desk.approveAll();
}

test("cash that was approved with the till's closing is the invoice's again, and there once", async () => {
  await desk.restart();
  await play([{ papers: [closing("01", 240), bought("01", hotel)], moved: [] }]);
  await payInCash();
  const waiting = () =>
    desk.books.rows("SELECT label FROM journal_entry_header WHERE decision = 'PENDING'");
  await count("none");
  // The invoice stands by itself again and three entries wait for approval. Counting it once more
  // must withdraw them all, not add their opposites.
  expect(await waiting()).toHaveLength(3);
  await count("all");
  expect(await waiting()).toEqual([]);
  await count("none");
  // Without what takes it off the closing it would be there twice.
  const [params] = await desk.books.rows(
    "SELECT source_doc_id AS id FROM journal_entry_header WHERE reversal_of_header_id IS NOT NULL",
  );
  // Deletes the document behind the reversal while the others still wait; the three must be there
  // again afterwards, neither fewer nor doubled.
  await desk.books.done("entity_action", { entity: "document", action: "DELETE", params });
  expect(await waiting()).toHaveLength(3);
  await desk.approveAll();
  // The closing's 1240 are all owed by passing customers now, as no invoice explains 240 of them
  // any more, and the invoice's own 240 lie in the cash account.
  expect(await desk.balances("^(411|530)")).toEqual({ "411": 1240, "530": 240 });
  await expectOwed({ "Clients de passage": 1240 });
});

test.each(["USER", "LLM"] as const)(
  "cash paid at the desk is in the till's closing as long as that one counts the invoice (%s)",
  async (actor) => {
    await desk.restart();
    const atDesk = sale({ numero_facture: "F-01", date_facture: "01-12", montants: taxed(200) });
    const settlement_channel = "company_cash_530";
    const told = { paid_by_card: 1000, paid_in_cash: 500, settlement_channel };
    // 1250 net are 1500 gross: 1000 by card and 500 in cash, with the invoice's 240 among the
    // cash.
    const closing = takings("Z 01", "01-31", 1250, told);
    await play([{ papers: [closing, atDesk], moved: [] }]);
    await payInCash();
    // The same invoice can't be settled twice, even though its sale is counted by the closing.
    await expect(payInCash()).rejects.toThrow("déjà réglée");
    // Goes there and back, since each change has to undo the one before. Counted, the 240 are part
    // of the till's 500; otherwise they come on top, which makes 740. The 1000 by card stay open
    // throughout.
    for (const [answer, held] of [
      ["all", 500],
      ["none", 740],
      ["all", 500],
    ] as const) {
      await count(answer, actor);
      await desk.approveAll();
      expect(await desk.balances("^(411|530)")).toEqual({ "411": 1000, "530": held });
    }
  },
);

test("a credit note comes off what a customer owes, and he pays the rest", async () => {
  await desk.restart();
  const back = soldBack({
    numero_facture: "A-1",
    date_facture: "01-20",
    montants: taxed(50),
    description: `Sur F-01 ${hotel}`,
    receiver: { nom: hotel },
  });
  // The till sold 180 on account, which is the invoice's 240 less the 60 given back.
  await play([{ papers: [closing("01", 180), bought("01", hotel), back], moved: [] }]);
  expect((await owed())[hotel]).toBe(180);
  const { paid } = await play([{ papers: [], moved: [["02-10", "VIR HOTEL DU LAC", 180]] }]);
  // The transfer of 180 settles two papers at once, the invoice and its credit note.
  expect(paid).toEqual([expect.stringContaining("2 pièces")]);
  await expectOwed({ "Clients de passage": 1000 });
});

/** Opens the books as a former version kept them, which told no payments of such invoices. */
async function openFormer() {
  // Removes what newer books note about such payments and sets the mark that they are still
  // unnamed. Opening the same database again comes last, because that is when the names are looked
  // up.
  await desk.books.prepare("UPDATE reconciliation_group SET metadata = metadata - 'on_account'");
  await desk.books.prepare(
    "UPDATE document SET metadata = metadata #- '{answers,invoices_counted,paidThere}'",
  );
  await desk.books.prepare(
    `UPDATE fiscal_settings SET metadata = metadata || '{"payments_unnamed": true}'`,
  );
  await desk.books.done("set_database", { dsn: desk.books.address });
}

test("books of former versions learn once which invoices were paid", async () => {
  await desk.restart();
  await play(spring);
  await openFormer();
  await expectOwed({ "Clients de passage": 1000 });
  // The office's and the hotel's payments are found again for each invoice, so none is left as
  // unpaid.
  expect(new Set((await stages()).map((one) => one.effective_stage))).toEqual(new Set(["counted"]));
});

/** A transfer that somebody told to the till's closing. */
async function payClosing(label: string, amount: number, month = "02") {
  // Links the transfer to January's closing, whatever month it is paid in. No invoice is named, so
  // just the label tells who paid.
  const [paper] = await desk.books.rows<{ document_id: string }>(
    "SELECT id AS document_id FROM document WHERE metadata->>'invoice_number' = 'Z 01'",
  );
  const day = `${desk.year}-${month}-10`;
  const { txn_id } = await desk.movement(month, amount, undefined, day, label);
  const items = [{ role: "PAYMENT", amount_eur: amount, ...paper }];
  const told = { txn_id, items, justification: "Vendu en compte" };
  await desk.done("reconciliation_action", "CREATE_GROUP", told);
}

test("of invoices that were paid in parts, former books owe the rest", async () => {
  const papers = [closing("01", 720), bought("01", hotel, 480), bought("01", office)];
  await play([{ papers, moved: [] }]);
  // The hotel pays its 480 in two parts, 300 and 180, and the office 90 of its 240, which leaves
  // 150 owed.
  await payClosing("VIR HOTEL DU LAC", 300);
  await payClosing("VIR HOTEL DU LAC SOLDE", 180, "03");
  await payClosing("VIR CABINET ORSEL", 90, "04");
  await desk.approveAll();
  await openFormer();
  await expectOwed({ "Cabinet Orsel": 150, "Clients de passage": 1000 });
});

test("who paid before his invoice came doesn't owe it", async () => {
  await desk.restart();
  await play([{ papers: [closing("01", 480), bought("01", office)], moved: [] }]);
  // The transfer comes when the hotel has no invoice yet. Once that is told, the 240 must be found
  // for it, so that the office alone still owes.
  await payClosing("VIR HOTEL DU LAC", 240);
  await play([{ papers: [bought("01", hotel)], moved: [] }]);
  await expectOwed({ "Cabinet Orsel": 240, "Clients de passage": 1000 });
});
