/*
 * Checks how a payment is split when a currency or a bank's fee keeps it from equalling the
 * invoice. Each test brings in an invoice and a bank movement, matches them through the desk's
 * actions and reads back the items that were stored or offered. All share one set of books, opened
 * once, so what one test leaves is there for the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

// 120 dollars, for which the bank took 120 euros.
test.each([
  ["rate", { booking_rate: 0.95 }],
  ["currency", { devise: "EUR" }],
])(
  "a bill whose %s is put right after its payment is paid, with the loss that it brought",
  async (_, wrong) => {
    const right = { devise: "USD", booking_rate: 0.92 };
    // The wrong fields are spread last and override the right ones, so the bill starts at a rate
    // of 0.95, or in euros, until it is corrected below.
    const id = await desk.invoice({
      accounting_category: "abonnement_logiciel",
      montants: { ttc: 120, has_taxes: false },
      sender: { nom: "Pixel Cloud", country_code: "US" },
      reverse_charge: true,
      ...right,
      ...wrong,
    });
    const { txn_id } = await desk.movement("devise" in wrong ? "05" : "04", -120);
    const lignes = [{ type: "TXN", txn_id, amount: 120 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
    await desk.correct(id, right);
    const parts = await desk.books.rows(
      `SELECT role, item.amount, item.original_amount AS dollars, settlement_rate AS rate
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     LEFT JOIN document ON document.id = doc_id WHERE txn_id = $1 ORDER BY item_no`,
      [txn_id],
    );
    // At 0.92 the 120 dollars are worth 110.40 euros; the bank took 120, which leaves 9.60 as the
    // loss. Both parts still add up to the movement.
    expect(parts).toEqual([
      { role: "PAYMENT", amount: 110.4, dollars: 120, rate: 1 },
      { role: "FX_DIFF", amount: 9.6, dollars: null, rate: null },
    ]);
  },
);

test("what a bank kept of a Swiss customer's transfer closes his invoice, and makes him no card service", async () => {
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-1",
    date_facture: `${desk.year}-06-01`,
    accounting_category: "prestation_services",
    montants: { ttc: 1200, has_taxes: false },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Alpenglas AG", country_code: "CH" },
  });
  const libelle = "VIR ALPENGLAS AG";
  const transfer = { type: "MOUVEMENT", date_operation: `${desk.year}-06-20`, libelle };
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [{ ...transfer, sens: "CREDIT", montant: 1188 }],
  });
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const [paid] = movements as { txn_id: string; likely: { items: object[] }[] }[];
  const items = paid?.likely[0]?.items;
  // 1200 less 12 is the 1188 that came in, so the offer explains the whole movement and the whole
  // invoice.
  expect(items).toMatchObject([{ amount_eur: 1200 }, { role: "FEE", amount_eur: -12 }]);
  const group = { txn_id: paid?.txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  const sql = `SELECT told, kept FROM payer_known('${libelle}', '${desk.year}-07-20')`;
  expect(await desk.books.rows(sql)).toEqual([{ told: "other", kept: null }]);
});
