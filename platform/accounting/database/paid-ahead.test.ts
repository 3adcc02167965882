/*
 * Follows money that moves in one year for an invoice dated on the first day of the next. Each
 * test opens its own books, lets a desk do the steps through the same named actions, and reads the
 * outcome from the database. The first checks that a return already submitted stays the only one;
 * the second, that the balance sheet shows such payments as deposits, apart from ordinary debts
 * and claims.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

test("neither a deposit whose bill comes once the annual return was sent nor an update asks for another one", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // The payment has no invoice yet and waits on 471 when the return is prepared, so the later
  // match changes what an already submitted year is about.
  const { txn_id } = await desk.movement("12", -120);
  const wait = { txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", wait);
  await desk.approveAll();
  const [exercise] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${desk.year}-12-31`],
  );
  const params = { ...exercise, form_code: "LIASSE_RSI" };
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", params);
  // Submitting comes before the changes below, as the test is about a return that has already
  // left.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  // It was filed by a version that counted other things in this box.
  await desk.books.prepare(
    `UPDATE fiscal_declaration SET payload_json = jsonb_set(payload_json, '{2033A,064}', '{"amount": 70}')`,
  );
  // The mark on schema_migrations is changed and the same database chosen again, which is the
  // update of the test's title.
  await desk.books.prepare("COMMENT ON TABLE schema_migrations IS 'updated again'");
  await desk.books.done("set_database", { dsn: desk.books.address });
  const doc_id = await desk.invoice({ date_facture: `${Number(desk.year) + 1}-01-01` });
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  await desk.approveAll();
  // No filter on period or form: a second return of any kind, even a mere draft, would make the
  // list longer and fail the test.
  const states = await desk.books.rows("SELECT form_code, state FROM fiscal_declaration");
  expect(states).toEqual([{ form_code: "LIASSE_RSI", state: "SUBMITTED" }]);
});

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
  // The invoice exists before its payment here, and the match ties the two. The amount keeps its
  // sign: -40 goes out to the supplier, 70 comes in from the customer.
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
  // These two are dated within the year and never paid, so they are a plain debt and a plain
  // claim. Each comes to 12, the 10 with its tax, and must not be netted with the deposits of the
  // same parties.
  await desk.invoice({ ...bought, ...before, numero_facture: "1" });
  await desk.bring("FACTURE_CLIENT", { ...sold, ...before, numero_facture: "V-1" });
  await desk.approveAll();
  // The day before 1 January is the year's last day, which picks the exercise by its end. Of the
  // later invoices only the 40 and 70 paid count, not their full amounts.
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
