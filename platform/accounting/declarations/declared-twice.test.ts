/*
 * Plays a shop whose till total was first declared as separate from its invoices, then corrects
 * that answer after the month was filed. The order matters: the papers are booked, approved and
 * filed under the first answer, and only then is the answer changed. declaredTwice, asked from the
 * current period, must then find the VAT counted twice in the filed month.
 */
import { expect, test } from "vitest";
import { Database } from "../core/database";
import { type Day, todayIso } from "../records/days";
import { monthlyRegime } from "../testing/books";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { declaredTwice } from "./declared-twice";

const desk = await openFreshBookkeeping();

interface Period {
  readonly id: string;
  readonly start_date: Day;
}

test("who learns that his till counts invoices too gets the VAT of a filed month back, and reads so", async () => {
  // The running exercise began months ago.
  const [closing_month, closing_day] = Number(todayIso().slice(5, 7)) > 6 ? [12, 31] : [6, 30];
  // In March the exercise runs from last July, in September from January, so its first month is
  // long over and can be filed on whatever day the test runs.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, closing_month, closing_day });
  // The rows are ordered by start, so the exercise's first VAT period comes first and the one that
  // holds today second.
  const [first, now] = await desk.books.rows<Period>(
    `SELECT vat.id, vat.start_date FROM period vat JOIN period exercise ON exercise.type = 'EXERCICE'
       AND current_date BETWEEN exercise.start_date AND exercise.end_date
     WHERE vat.type = 'TVA' AND (vat.start_date = exercise.start_date OR current_date BETWEEN vat.start_date AND vat.end_date)
     ORDER BY vat.start_date`,
  );
  // The day isn't padded with a zero, so it must have two digits.
  const on = (day: number) => `${first?.start_date.slice(0, 8)}${day}`;
  const bring = (numero_facture: string, net: number, more: object) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      accounting_category: "prestation_services",
      settlement_channel: "bank",
      date_facture: on(12),
      montants: taxed(net),
      description: "Payée par carte",
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Librairie du Port" },
      ...more,
    });
  await bring("F-1", 300, { accounting_category: "vente_marchandises" });
  const work = await bring("F-2", 100, {});
  const closing = await bring("Z 14", 1000, {
    receiver: { nom: "Clients de passage" },
    description: "Z de caisse",
    date_facture: on(14),
  });
  const asked = { document_id: closing, code: "invoices_counted", resolution: { action: "none" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", asked);
  const { txn_id } = await desk.movement("", 120, undefined, on(20));
  // The 120 pays F-2 in full, 100 and 20 of VAT, within the month that is filed.
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: work, lignes });
  await desk.approveAll();
  const form = { period_id: first?.id, form_code: "CA3" };
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", form);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });

  const [source] = await desk.books.rows<{ id: string }>("SELECT id FROM sales_source");
  // Now the till total is said to contain all invoices, the opposite of the answer that the return
  // was filed with.
  const patch = { answer: { about: "invoices", answer: "all" } };
  await desk.books.done("entity_action", {
    entity: "sales_source",
    action: "PATCH",
    params: { id: source?.id, patch },
  });
  await desk.approveAll();
  const database = new Database(desk.books.address);
  const found = await database.read((tx) => declaredTwice(tx, now?.id ?? ""));
  await database.close();
  // F-1 and F-2 were declared beside the till total that already held them: 20 % of 300 and of 100
  // make 60 + 20 = 80.
  expect(found).toEqual([{ month: first?.start_date, vat: 80 }]);
  // The filed return itself stays as it was, and no second declaration appears.
  expect(await desk.books.rows("SELECT state FROM fiscal_declaration")).toEqual([
    { state: "SUBMITTED" },
  ]);
});
