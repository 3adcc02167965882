/*
 * Plays a bank statement against two till closings, accepts the first proposal for each open
 * movement, and checks that a negative card movement is settled together with the payouts.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

test("what the bank's terminal takes back by itself was paid out for the closing that deducts it", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const closing = (day: string, card: number, vouchers: number) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z${day}`,
      date_facture: `${desk.year}-${day}`,
      accounting_category: "prestation_services",
      paid_by_card: card,
      paid_in_vouchers: vouchers,
      montants: taxed((card + vouchers) / 1.1, 10),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
  await closing("03-09", 536, 90);
  await closing("03-10", 500, 0);
  // For 9 March, 597 - 64 = 533 € stands against 536 € by card; for 10 March, 497.50 € stands
  // against 500 €. The differences of 3 € and 2.50 € must not stay open either.
  await statement(
    ["03-10", "REMISE CB 4471820 38 OP", 597],
    ["03-10", "REMISE CB 4471820 CREDIT PORTEUR", -64],
    ["03-11", "REMISE CB 4471820 21 OP", 497.5],
  ).tell(desk);

  type Open = { txn_id: string; likely: { items: object[] }[] };
  const list = async () =>
    (await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {})).movements as Open[];
  // The list is read once, so these proposals were all made before the first group existed.
  for (const { txn_id, likely } of await list()) {
    const told = { txn_id, items: likely[0]?.items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", told);
  }
  const open = await desk.books.rows(
    `SELECT metadata->>'invoice_number' AS closing, left_to_pay::float AS open
     FROM v_open_doc_balance JOIN document USING (id) WHERE left_to_pay <> 0`,
  );
  // The 90 € in vouchers never came through the terminal, so they alone stay to be paid.
  expect(open).toEqual([{ closing: "Z03-09", open: 90 }]);
});
