/*
 * Explains bank movements by several parts, then deletes a piece or reverses its entries and
 * checks which items the movement still has. Changes go through the desk's actions, and the
 * outcome is read back from reconciliation_item with SQL. All tests share one set of books that is
 * opened once and not emptied in between, so each keeps to months of its own.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * The number doubles as the month of the date, so it has to be two digits from 01 to 12: "03" is
 * dated 5 March.
 */
const sale = (numero_facture: string, ttc: number) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture,
    date_facture: `${desk.year}-${numero_facture}-05`,
    accounting_category: "vente_marchandises",
    montants: taxed(ttc / 1.2),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: `Client ${numero_facture}` },
  });

const platformBill = (month: string, ttc: number) =>
  desk.invoice({
    numero_facture: `P-${month}`,
    date_facture: `${desk.year}-${month}-28`,
    accounting_category: "services_bancaires",
    sender: { nom: "Place du Marché", country_code: "IE" },
    intra_eu: true,
    reverse_charge: true,
    montants: { ttc, has_taxes: false },
  });

/** A movement of 160 or so, and what it was for. */
async function receive(month: string, amount: number, parts: readonly object[]) {
  const { txn_id } = await desk.movement(month, amount);
  const group = { txn_id, items: parts, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  return txn_id;
}

const piece = (document_id: string, amount_eur: number) => ({
  role: "PAYMENT",
  document_id,
  amount_eur,
});

const remove = (id: string) =>
  desk.books.done("entity_action", { entity: "document", action: "DELETE", params: { id } });

/**
 * Sorted by item_no, as the tests compare whole lists. An empty list means that no group of the
 * movement holds an item any more, not that the group itself is gone.
 */
const toldOf = (txn_id: string) =>
  desk.books.rows<{ role: string; amount: number }>(
    `SELECT role, item.amount FROM reconciliation_item item
     JOIN reconciliation_group recon ON recon.id = group_id WHERE txn_id = $1 ORDER BY item_no`,
    [txn_id],
  );

test("of a sale less a bill neither alone explains what came in", async () => {
  // The index picks the piece to delete: the sale in month 01, the bill in month 02. Only both
  // together give 200 - 40 = 160.
  for (const [month, which] of [
    ["01", 0],
    ["02", 1],
  ] as const) {
    const pieces = [await sale(month, 200), await platformBill(month, 40)] as const;
    const txn_id = await receive(month, 160, [piece(pieces[0], 200), piece(pieces[1], 40)]);
    await remove(pieces[which]);
    expect(await toldOf(txn_id)).toEqual([]);
  }
});

test("a movement is to explain again when only a part is left that needed no piece", async () => {
  const bill = await desk.invoice({ numero_facture: "L-05", date_facture: `${desk.year}-05-02` });
  const own = {
    role: "DIRECT",
    amount_eur: 20,
    metadata: { direct_category: "depense_personnelle_associe" },
  };
  // The bill's 120 and the 20 without a piece make up the 140 that went out. The 20 alone would
  // leave 120 unexplained, so they must go too.
  const txn_id = await receive("05", -140, [piece(bill, 120), own]);
  await remove(bill);
  expect(await toldOf(txn_id)).toEqual([]);
});

test("fees that paid a bill are fees again once it is deleted", async () => {
  const sold = await sale("03", 200);
  const txn_id = await receive("03", 196, [piece(sold, 200), { role: "FEE", amount_eur: 4 }]);
  // Brought after the movement was explained, so the 4 are a FEE item first and become a payment
  // of this bill only by the resolution below.
  const bill = await platformBill("03", 4);
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: bill,
    code: "fees_withheld",
    resolution: { action: "paid" },
  });
  const told = (role: string) => [
    { role: "PAYMENT", amount: 200 },
    expect.objectContaining({ role }),
  ];
  expect(await toldOf(txn_id)).toEqual(told("PAYMENT"));
  await remove(bill);
  expect(await toldOf(txn_id)).toEqual(told("FEE"));
});

test("an invoice that is made anew takes a card payment, of which a fee was kept", async () => {
  const sold = await sale("04", 200);
  const txn_id = await receive("04", 196, [piece(sold, 200), { role: "FEE", amount_eur: 4 }]);
  await desk.approveAll();
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: sold,
    date_piece: `${desk.year}-04-30`,
  });
  const again = await sale("04", 200);
  // 200 is more than the 196 that moved. settlePiece accepts that only from a credit that covers
  // it: here 196 and the fee of 4.
  const answer = await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: again,
    lignes: [{ type: "TXN", txn_id, amount: 200 }],
  });
  expect(answer.to_check).toBeUndefined();
  // The fee keeps its place and its negative amount, and the new payment follows it: 200 - 4 =
  // 196.
  expect(await toldOf(txn_id)).toEqual([
    { role: "FEE", amount: -4 },
    { role: "PAYMENT", amount: 200 },
  ]);
});
