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
    expect(parts).toEqual([
      { role: "PAYMENT", amount: 110.4, dollars: 120, rate: 1 },
      { role: "FX_DIFF", amount: 9.6, dollars: null, rate: null },
    ]);
  },
);
