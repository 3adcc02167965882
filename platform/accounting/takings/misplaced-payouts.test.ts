/*
 * Checks which payouts move from the closing that they were told to, which are asked about and
 * which are left alone. In the first two tests the payments are told before the closing that names
 * their payer comes in, as the search looks at what other closings already hold. What decides is
 * whether the bank's label fits the new closing's description and not the old one's, so these
 * texts matter as much as days and amounts.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

test.each([
  ["while all is open", false],
  ["once the till's month is approved", true],
])(
  "payouts told to the till go to the closing that names their payer, %s",
  async (_, isApproved) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    const on = (day: string) => `${desk.year}-${day}`;
    // The closings share one receiver because `findMisplacedPayouts` compares only those whose
    // third party counts as the till's. With tax, a net 2500 comes to 3000.
    const closing = (numero_facture: string, net: number, description: string) =>
      desk.bring("FACTURE_CLIENT", {
        numero_facture,
        description,
        date_facture: on("11-30"),
        settlement_channel: "bank",
        accounting_category: "vente_marchandises",
        montants: taxed(net),
        sender: { nom: "Atelier Lumen" },
        receiver: { nom: "Clients de passage" },
      });
    const statement = await desk.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: [
        ["11-16", "VIR ZENPAYO EU 8H2K", 688],
        ["11-17", "VIR MIAMGO FRANCE S46", 330],
        ["11-28", "VIR ZENPAYO EU 9J3L", 300],
        ["11-30", "VIR TIKTERM SAS 3011", 3000],
      ].map(([day, libelle, montant]) => ({
        type: "MOUVEMENT",
        date_operation: on(String(day)),
        libelle,
        sens: "CREDIT",
        montant,
      })),
    });
    const till = await closing("Z novembre", 2500, "Caisse, clôture de novembre");
    // The order matters: the payout of 3000 has to come last, or it would fill the till's closing
    // alone and leave nothing for the others.
    const movements = await desk.books.rows<{ id: string; amount: number }>(
      "SELECT id, amount FROM bank_transaction WHERE document_id = $1 ORDER BY value_date",
      [statement],
    );
    let left = 3000;
    // 688, 330 and 300 go in whole and leave 1682, so 1318 of the last payout stays untold.
    // `fillUp` can draw on such a rest once other payouts leave the till.
    for (const { id, amount } of movements) {
      const amount_eur = Math.min(amount, left);
      left -= amount_eur;
      const items = [{ role: "PAYMENT", document_id: till, amount_eur }];
      const group = { txn_id: id, items, justification: "Relevé" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
    }
    // Approval comes before the right closing does, so here payouts have to leave a closing that
    // is already approved.
    if (isApproved) await desk.approveAll();
    const answer = (document_id: string, code: string, action: string) =>
      desk.done("document_action", "RESOLVE_BLOCKING", {
        document_id,
        code,
        resolution: { action },
      });
    // This description names Zenpayo and the till's doesn't, so 688 and 300 belong here. Both fit
    // into the 1020 due and leave the 32 expected below.
    const shop = await closing("Boutique 11", 850, "Ventes en ligne, payées par Zenpayo");
    // Its payouts follow from that.
    await answer(shop, "sales_told_twice", "other");
    // The 330 from Miamgo would fit into this closing too, but after the answer `keep` it doesn't
    // count here, and the full 480 stays open.
    const platform = await closing("Miamgo 11", 400, "Ventes livrées par Miamgo");
    await answer(platform, "payment_counted", "keep");
    const open = await desk.books.rows<{ id: string; left_to_pay: number }>(
      "SELECT id, left_to_pay FROM v_open_doc_balance",
    );
    expect(Object.fromEntries(open.map((one) => [one.id, one.left_to_pay]))).toEqual({
      // The card reader's last payout takes what the others leave of it.
      [till]: -330,
      [shop]: 32,
      [platform]: 480,
    });
    await desk.approveAll();
  },
);

test("a payout of a month's first days stays with the month before", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const closing = (date: string, description: string) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: date,
      description,
      date_facture: `${desk.year}-${date}`,
      settlement_channel: "bank",
      accounting_category: "vente_marchandises",
      montants: taxed(1000),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
  // October's closing names no payer, so its text doesn't tie Zenpayo's payouts to it; their dates
  // have to.
  const shop = await closing("10-31", "Ventes de la boutique");
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: ["11-03", "11-06"].map((day) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-${day}`,
      libelle: "VIR ZENPAYO EU",
      sens: "CREDIT",
      montant: 200,
    })),
  });
  const movements = await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  for (const { id } of movements)
    await desk.done("reconciliation_action", "CREATE_GROUP", {
      txn_id: id,
      items: [{ role: "PAYMENT", document_id: shop, amount_eur: 200 }],
      justification: "Relevé",
    });
  // Payments told to an earlier month are considered from the 1st plus five days, here the 6th. So
  // the payout of the 6th is asked about, while that of the 3rd stays with October.
  const statement = await closing("11-30", "Paiements par Zenpayo");
  const [question] = await desk.questionsOf(statement);
  expect(question?.description).toContain(`du 06/11/${desk.year}`);
});

test("a payout of a month's sales and of an invoice that was paid by card needs no question", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const sold = (numero_facture: string, day: string, net: number, more: object) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${desk.year}-${day}`,
      settlement_channel: "bank",
      accounting_category: "prestation_services",
      montants: taxed(net),
      sender: { nom: "Atelier Lumen" },
      ...more,
    });
  // A named customer's invoice is no closing of the till, so the 60 told to it isn't taken for
  // misplaced, though the payout's label fits the month's description and not the invoice.
  const invoice = await sold("F-12", "11-04", 50, { receiver: { nom: "Cabinet Orsel" } });
  const month = await sold("Ventes 11", "11-30", 1000, {
    receiver: { nom: "Clients de passage" },
    description: "SumUp, ventes par carte",
  });
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: `${desk.year}-11-09`,
        libelle: "VIR SUMUP PAYMENTS",
        sens: "CREDIT",
        montant: 200,
      },
    ],
  });
  const [payout] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  // The invoice's 50 comes to 60 with tax, and the month takes the other 140, so the payout of 200
  // is told in full.
  const items = [
    { role: "PAYMENT", document_id: invoice, amount_eur: 60 },
    { role: "PAYMENT", document_id: month, amount_eur: 140 },
  ];
  const group = { txn_id: payout?.id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  // The month may raise other questions; just this code has to be absent.
  const questions = await desk.questionsOf(month);
  expect(questions.filter(({ code }) => code === "payment_counted")).toEqual([]);
});
