import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

test("what was paid for invoices of the next year are deposits in the balance sheet of this one", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const next = `${Number(desk.year) + 1}-01-01`;
  const bought = { accounting_category: "achat_marchandises", sender: { nom: "Scierie Blanc" } };
  const sold = {
    accounting_category: "vente_marchandises",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Léa Fournel" },
  };
  const payAhead = async (doc_id: string, month: string, amount: number) => {
    const { txn_id } = await desk.movement(month, amount);
    const lignes = [{ type: "TXN", txn_id, amount }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  };
  const later = { date_facture: next, montants: taxed(100) };
  await payAhead(await desk.invoice({ ...bought, ...later, numero_facture: "2" }), "11", -40);
  const sale = await desk.bring("FACTURE_CLIENT", { ...sold, ...later, numero_facture: "V-2" });
  await payAhead(sale, "12", 70);
  // What the same two owe, or are owed, stays what it is.
  const before = { date_facture: `${desk.year}-10-02`, montants: taxed(10) };
  await desk.invoice({ ...bought, ...before, numero_facture: "1" });
  await desk.bring("FACTURE_CLIENT", { ...sold, ...before, numero_facture: "V-1" });
  await desk.approveAll();
  const cells = await desk.books.rows<{ cell_ref: string; amount: number }>(
    `SELECT cell_ref, amount FROM period, form_values(period.id, '{2033A}')
     WHERE type = 'EXERCICE' AND end_date = $1::date - 1 AND cell_ref IN ('064', '068', '164', '166')`,
    [next],
  );
  expect(Object.fromEntries(cells.map(({ cell_ref, amount }) => [cell_ref, amount]))).toEqual({
    "064": 40,
    "068": 12,
    164: 70,
    166: 12,
  });
});
