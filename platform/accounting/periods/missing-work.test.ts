/*
 * Drives closing of VAT quarters and of a whole exercise through one shared set of books, checking
 * what a refusal names while work is missing and that closing succeeds once it is done. The books
 * are opened once and carry over from test to test, so the order matters: pieces brought and
 * periods closed earlier are still there later. The helpers bring sales and bank statements, look
 * up a period by a day in it, and ask for its closing. Tests approve pending entries before they
 * end, which keeps leftovers out of the next refusal.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
  // The override has to follow the spread to win over the monthly value; with it a VAT period
  // spans a quarter, so 02-10 and 03-20 fall in the same one.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
});
afterAll(() => desk.books.close());

const inYear = (day: string) => `${desk.year}-${day}`;
const us = { nom: "Atelier Lumen" };

/**
 * Amounts are given before tax and billed at 20%: 10,000 becomes 12,000 and 5,000 becomes 6,000,
 * the sums that the payments below must match.
 */
const sale = (number: string, day: string, accounting_category: string, ht: number) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: number,
    date_facture: inYear(day),
    accounting_category,
    montants: {
      ttc: ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
    },
    sender: us,
    receiver: { nom: "Hôtel Bellevue" },
  });

/**
 * The sign of an amount picks its direction: -9 is sent as a DEBIT of 9. The ids come back keyed
 * by label, so labels must be unique within a statement.
 */
async function statement(day: string, movements: Readonly<Record<string, number>>) {
  const id = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: Object.entries(movements).map(([libelle, amount]) => ({
      type: "MOUVEMENT",
      date_operation: inYear(day),
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  const found = await desk.books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_transaction WHERE document_id = $1",
    [id],
  );
  return Object.fromEntries(found.map((movement) => [movement.label, movement.id]));
}

async function periodOf(type: string, day: string): Promise<string> {
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = $1 AND $2 BETWEEN start_date AND end_date",
    [type, inYear(day)],
  );
  return period?.id ?? "";
}

/**
 * Hands back the answer of a refused closing as well as of a successful one, so that tests can
 * read its message.
 */
const close = (period_id: string) => desk.call("period_action", "CLOSE", { period_id });
const payable = async (period_id: string) =>
  (await desk.books.rows("SELECT form_payable_amount($1, 'CA3') AS amount", [period_id]))[0];

test("a quarter declares what is understood, and closes once nothing is left to explain", async () => {
  const quarter = await periodOf("TVA", "02-01");
  const goods = await sale("G-1", "02-10", "vente_marchandises", 10_000);
  const service = await sale("S-1", "02-11", "prestation_services", 5000);
  const found = await statement("03-20", { "VIR BELLEVUE S-1": 6000, "CB 9": -9 });
  const pay = (doc_id: string, txn_id: string | undefined, amount: number) =>
    desk.done("reconciliation_action", "RECONCILE_DOC", {
      doc_id,
      lignes: [{ type: "TXN", txn_id, amount }],
    });
  await pay(service, found["VIR BELLEVUE S-1"], 6000);
  // Only part of the message is compared, because a refusal lists up to three things and counts
  // the rest.
  expect(await close(quarter)).toMatchObject({ message: expect.stringContaining("G-1") });
  await desk.approveAll();
  // 20% of 10,000 for the goods, still unpaid, plus 20% of 5,000 for the service, paid in March:
  // 2,000 + 1,000 = 3,000.
  expect(await payable(quarter)).toEqual({ amount: 3000 });

  // The whole message is compared here: it proves that the card movement is the only thing left
  // after the approval.
  expect(await close(quarter)).toMatchObject({
    status: "ERROR",
    message: `Clôture impossible pour le moment. Le mouvement «\u00a0CB 9\u00a0» du 20/03/${desk.year} (\u22129,00\u00a0€) reste à expliquer.`,
  });
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
    txn_id: found["CB 9"],
    resolution_action: "POST_TO_471",
  });
  // Resolving the movement isn't enough to close: what was booked for it needs approval too.
  await desk.approveAll();
  expect(await close(quarter)).toMatchObject({ status: "OK", effects: { messages: [] } });

  // Paid after the quarter closed: the money belongs to the day on which it came.
  const later = await statement("04-15", { "VIR BELLEVUE G-1": 12_000 });
  await pay(goods, later["VIR BELLEVUE G-1"], 12_000);
  expect(
    await desk.books.rows(
      "SELECT entry_date, decision FROM journal_entry_header WHERE source_txn_id = $1",
      [later["VIR BELLEVUE G-1"]],
    ),
  ).toEqual([{ entry_date: inYear("04-15"), decision: "PENDING" }]);
  await desk.approveAll();
});

test("an invoice is told by the sum on its paper, without the deposit that it takes off", async () => {
  const line = (montant_ht: number, accounting_category: string) => ({
    ...{ montant_ht, taux_tva: "20.00", accounting_category },
  });
  // The lines come to 1,250 - 250 = 1,000 before tax, hence 1,200 with it. Counting the first line
  // alone would give 1,500.
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "D-1",
    date_facture: inYear("08-10"),
    accounting_category: "prestation_services",
    montants: { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] },
    lignes_economiques: [line(1250, "prestation_services"), line(-250, "acompte_fournisseur")],
    sender: us,
    receiver: { nom: "Hôtel Bellevue" },
  });
  expect(await close(await periodOf("TVA", "08-10"))).toMatchObject({
    message: expect.stringContaining("(1\u202f200,00\u00a0€)"),
  });
  // The next test asks to close this same quarter, and this invoice would otherwise take one of
  // the three named places in its refusal.
  await desk.approveAll();
});

test("an entry that settles VAT is told by what is to pay, not by its rounding or all that was collected", async () => {
  // Both sides come to 150.40: 50 deducted, 100 to pay and 0.40 of rounding. The refusal must show
  // the 100.
  await desk.bring("OD", {
    type_od: "autre",
    date_piece: inYear("09-30"),
    libelle: "TVA du trimestre",
    lignes: [
      { compte: "44571", debit: 150.4 },
      { compte: "44566", credit: 50 },
      { compte: "44551", credit: 100 },
      { compte: "758", credit: 0.4 },
    ],
  });
  expect(await close(await periodOf("TVA", "09-30"))).toMatchObject({
    message: expect.stringContaining("(100,00\u00a0€)"),
  });
  await desk.approveAll();
});

test("a year closes with its unpaid invoice and its half explained statement in the result", async () => {
  const exercise = await periodOf("EXERCICE", "12-31");
  const found = await statement("12-15", { "PRLV URSSAF": -800, "CB 77": -77 });
  const direct = (label: string, category: string) =>
    desk.done("reconciliation_action", "MATCH_DIRECT", {
      txn_id: found[label],
      category,
      justification: "Relevé",
    });
  await direct("PRLV URSSAF", "urssaf");
  await desk.invoice({
    numero_facture: "H-12",
    date_facture: inYear("12-20"),
    accounting_category: "honoraires",
    montants: { ttc: 1200, has_taxes: false },
    sender: { nom: "Cabinet Morel" },
  });
  await desk.approveAll();
  // One of the two movements is explained and approved, so the statement still holds back the year
  // through the other.
  expect(await close(exercise)).toMatchObject({ message: expect.stringContaining("CB 77") });
  await direct("CB 77", "services_bancaires");
  await desk.approveAll();
  // Once the movements are settled, the tax on the year's profit still has to be booked, and its
  // entry approved, before closing succeeds.
  expect(await close(exercise)).toMatchObject({ message: expect.stringContaining("impôt") });
  await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", { period_id: exercise });
  await desk.approveAll();
  expect(await close(exercise)).toMatchObject({ status: "OK" });
  // Debit minus credit, so charges show as positive. The invoice counts in full, 1,200, although
  // nothing paid it.
  const balances = await desk.books.rows<{ account: string; amount: number }>(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE exercise_id = $1 AND account_code IN ('431', '6226', '627') GROUP BY 1 ORDER BY 1`,
    [exercise],
  );
  expect(balances.map(({ account, amount }) => `${account} ${amount}`)).toEqual([
    "431 800",
    "6226 1200",
    "627 77",
  ]);
});

test("a piece that nobody has read yet may belong to any open period", async () => {
  // Without any content it has no day, and missing days are replaced by the bounds of whichever
  // period is checked, so it matches them all. Brought before the previous test, it would have
  // kept the exercise from closing.
  const unread = await desk.bring("FACTURE_FOURNISSEUR", {});
  const may = await periodOf("TVA", "05-01");
  expect(await close(may)).toMatchObject({ status: "ERROR" });
  // Nothing else changes between the two attempts, so the deletion alone explains why the second
  // one succeeds.
  await desk.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: unread },
  });
  expect(await close(may)).toMatchObject({ status: "OK" });
});
