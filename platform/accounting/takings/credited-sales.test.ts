import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { statement, type Telling } from "../testing/tellings";
import { sale, soldBack, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const invoice = sale({ numero_facture: "F-1", montants: taxed(200) });
const closing = (gross: number) =>
  takings("Z 03-31", "03-31", gross / 1.2, { description: "Clôture de caisse" });
const credit = soldBack({
  numero_facture: "A-1",
  date_facture: "03-20",
  montants: taxed(50),
  description: "Avoir sur facture F-1",
});
const refund = statement(["03-24", "VIR SEPA LIBRAIRIE DU PORT", -60]);

async function sold(...papers: readonly Telling[]): Promise<number> {
  await desk.restart();
  for (const paper of papers) {
    await paper.tell(desk);
    const [asked] = await desk.books.rows<{ document_id: string }>(
      `SELECT id AS document_id FROM document WHERE blocking_reasons @> '[{"code": "invoices_counted"}]'`,
    );
    const answer = { ...asked, code: "invoices_counted", resolution: { action: "all" } };
    if (asked) await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  }
  await desk.approveAll();
  return -((await desk.balances("^707"))["707"] ?? 0);
}

test("what a till gave back of an invoice that it counts is off once, in any order", async () => {
  const orders = [
    [invoice, credit, closing(660)],
    [closing(660), invoice, credit],
    [closing(660), credit, invoice],
  ];
  for (const papers of orders) expect(await sold(...papers)).toBe(550);
});

test("what went back by a transfer is no part of the till's sales", async () => {
  expect(await sold(invoice, credit, closing(720), refund)).toBe(550);
  expect(await sold(refund, closing(720), invoice, credit)).toBe(550);
});
