import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";

test("money on its way into the books is in the bank or expected, never neither", async () => {
  const keeper = await openBookkeeping();
  try {
    const ahead = async () => {
      const projection = await keeper.done("treasury_action", "PROJECT", { horizon_months: 1 });
      const { opening_balance, total_inflows } = Object(projection.annual_summary);
      return [opening_balance, total_inflows];
    };
    const { id: doc_id } = await keeper.done("invoice_action", "CREATE", {
      buyer_name: "Hôtel Bellevue",
      issue_date: `${keeper.year}-03-10`,
      accounting_category: "vente_marchandises",
      lines: [{ description: "Lampe", unit_price: 1000 }],
    });
    expect(await ahead()).toEqual([0, 1200]);
    const { txn_id } = await keeper.movement("04", 1200);
    const lignes = [{ type: "TXN", txn_id, amount: 1200 }];
    await keeper.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    expect(await ahead()).toEqual([1200, 0]);
    await keeper.approveAll();
    expect(await ahead()).toEqual([1200, 0]);
  } finally {
    await keeper.books.close();
  }
});
