/*
 * Checks how money from a card terminal and from voucher services is matched when fees are held
 * back or debited. The first test reads the likely items proposed for open bank movements, the
 * second the share that a payer is known to keep. Each opens books of its own and closes them when
 * it finishes.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

test("beside a bank's terminal, whoever else bills fees pays out vouchers: all of them where he debits his bill", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const us = { nom: "Atelier Lumen" };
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
  // The bills are 3.60 and 2.40 with VAT. The first service pays its 100 in full and debits 3.60
  // separately; the second pays 70 − 2.40 = 67.60. Together 100 + 70 make the 170 in vouchers.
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
  // The terminal's 596.70 is the 600 by card less 3.30 kept back.
  expect(paid).toEqual([[600, -3.3], [100], [70, 2.4], [3.6]]);
});

test("who bills each lot of vouchers by itself kept that bill, and no part of the next one", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  for (const [day, fee] of [
    ["03-05", 10],
    ["03-23", 15],
  ] as const) {
    await desk.invoice({
      date_facture: `${desk.year}-${day}`,
      accounting_category: "services_bancaires",
      montants: taxed(fee),
      sender: { nom: "Coopérative Sésame" },
    });
  }
  const label = "VIR COOP SESAME TITRES LOT";
  await statement(["03-05", `${label} 231`, 168], ["03-23", `${label} 232`, 232]).tell(desk);
  const [payer] = await desk.books.rows<{ billed: { share: number }[] }>(
    `SELECT billed FROM payer_known('${label} 231', '${desk.year}-03-05')`,
  );
  // A share is the bill over payment plus bill: 12 / (168 + 12) = 0.067 and 18 / (232 + 18) =
  // 0.072.
  expect(payer?.billed.map(({ share }) => share.toFixed(3))).toEqual(["0.067", "0.072"]);
});
