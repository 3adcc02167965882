/*
 * Checks what the list of open movements proposes when card takings and meal vouchers of one sales
 * document come in through several payers. One payer keeps his fee from the payout, another pays
 * in full and debits his bill apart. Nothing is matched here: the test reads the proposals alone.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

test("beside a bank's terminal, whoever else bills fees pays out vouchers: all of them where he debits his bill", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const us = { nom: "Atelier Lumen" };
  // 700 and 10 % of tax make 770, which is 600 by card and 170 in vouchers.
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z1",
    date_facture: `${desk.year}-03-09`,
    accounting_category: "prestation_services",
    paid_by_card: 600,
    paid_in_vouchers: 170,
    montants: taxed(700, 10),
    sender: us,
    receiver: { nom: "Clients de passage" },
  });
  const bill = (nom: string, fee: number) =>
    desk.invoice({
      description: "Commissions du mois",
      date_facture: `${desk.year}-03-15`,
      accounting_category: "services_bancaires",
      montants: taxed(fee),
      sender: { nom },
    });
  await bill("Edenred France", 3);
  await bill("Midipass", 2);
  await statement(
    ["03-10", "REMISE CB 4471820", 596.7],
    ["03-12", "VIR EDENRED FRANCE REMB 44812", 100],
    ["03-13", "VIR MIDIPASS SAS REGLEMENT", 67.6],
    ["03-16", "PRLV EDENRED FRANCE FRAIS", -3.6],
  ).tell(desk);

  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const paid = (movements as { likely: { items: { amount_eur: number }[] }[] }[]).map(
    ({ likely }) => likely[0]?.items.map((item) => item.amount_eur),
  );
  // 596.70 is 600 less a fee of 3.30. The vouchers split into 100, paid whole since that payer's
  // bill of 3.60 is debited, and 70, from which the other bill of 2.40 was kept: 67.60.
  expect(paid).toEqual([[600, -3.3], [100], [70, 2.4], [3.6]]);
});
