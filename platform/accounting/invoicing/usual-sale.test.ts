import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";

test("the first invoice after a deposit sells what the deposit was for", async () => {
  const { books, done, year } = await openBookkeeping();
  const order = {
    buyer_name: "Hôtel Bellevue",
    issue_date: `${year}-03-10`,
    lines: [{ description: "Tables", unit_price: 1000 }],
  };
  const deposit = { ...order, is_deposit: true, accounting_category: "vente_produits_finis" };
  await done("invoice_action", "CREATE", deposit);
  const { id } = await done("invoice_action", "CREATE", order);
  const sql = "SELECT metadata->>'accounting_category' AS sold FROM document WHERE id = $1";
  expect(await books.rows(sql, [id])).toEqual([{ sold: "vente_produits_finis" }]);
  await books.close();
});
