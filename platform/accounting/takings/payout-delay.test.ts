/*
 * Tells two invoices as paid by two payouts of a card service, then checks what the database
 * function `payer_known` derives from their dates.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { openMovements, statement } from "../testing/tellings";

const desk = await openFreshBookkeeping();

test("an invoice that missed a payout tells how long a card service takes", async () => {
  const days = ["03-03", "03-06"];
  const invoices: string[] = [];
  for (const day of days) {
    const id = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `F-${day}`,
      date_facture: `${desk.year}-${day}`,
      montants: taxed(100),
      accounting_category: "vente_marchandises",
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Librairie Orsel" },
    });
    invoices.push(id);
  }
  const payouts = ["03-10", "03-17"].map((day) => [day, "VIR PAYPLUG", 118] as const);
  const movements = await openMovements(desk, await statement(...payouts).tell(desk));
  for (const [index, txn_id] of movements.entries()) {
    const payment = { role: "PAYMENT", amount_eur: 120, document_id: invoices[index] };
    // The payment less the fee makes up the payout: 120 - 2 = 118.
    const items = [payment, { role: "FEE", amount_eur: -2 }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  }
  // The invoice of 03-06 was not in the payout of 03-10, 4 days later, so the delay is at least 5.
  // It was paid on 03-17, after 11 days, the slower of the two.
  const sql = `SELECT delay, slowest FROM payer_known('VIR PAYPLUG', '${desk.year}-03-24')`;
  expect(await desk.books.rows(sql)).toEqual([{ delay: 5, slowest: 11 }]);
});
