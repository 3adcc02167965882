/*
 * Pays a purchase and a sale slightly short, answers that the rest is a discount, and checks that
 * the rest is split between the discount and its VAT. Both invoices are for 100 plus 20 of VAT,
 * and `settle` takes each through the same steps.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

test("what is left of a paid invoice is a discount, with the VAT in it", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const goods = { numero_facture: "F-1", date_facture: `${desk.year}-03-12`, montants: taxed(100) };
  const bill = await desk.invoice({ ...goods, accounting_category: "achat_marchandises" });
  const sale = await desk.bring("FACTURE_CLIENT", {
    ...goods,
    accounting_category: "vente_marchandises",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Léa Fournel" },
  });
  // The question `partial_payment` can be answered only once a payment leaves a rest, so the
  // matching comes first.
  const settle = async (doc_id: string, month: string, amount: number) => {
    const { txn_id } = await desk.movement(month, amount);
    const lignes = [{ type: "TXN", txn_id, amount }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    const told = { code: "partial_payment", resolution: { action: "discount" } };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: doc_id, ...told });
  };
  // Leaves 2.40 of 120: a discount of 2 and 0.40 of VAT, which brings the deductible VAT from 20
  // to 19.60.
  await settle(bill, "03", -117.6);
  // Leaves 6: a discount of 5 and 1 of VAT, so 19 remains due.
  await settle(sale, "04", 114);
  await desk.approveAll();
  expect(await desk.balances("^[467]")).toEqual({
    607: 100,
    707: -100,
    765: -2,
    665: 5,
    44566: 19.6,
    44571: -19,
  });
  const entries = await desk.books.rows(
    "SELECT doc_date AS day FROM document WHERE nature = 'OD' ORDER BY doc_date",
  );
  // The discounts are dated in the months of the payments, not on the invoices' 12 March.
  expect(entries).toEqual([{ day: `${desk.year}-03-20` }, { day: `${desk.year}-04-20` }]);
  // From the invoice one finds what ended the rest of it.
  const { linked_ods } = await desk.books.done("database_document", { id: sale });
  expect(linked_ods).toMatchObject({ children: [{ nature: "OD", kind: "CLEARING", amount: 6 }] });
});
