/*
 * Checks how a supplier's bill of fees is recognised in what was kept back from payouts, and what
 * is left to pay once it is settled. The shop built by `openShop` brings sales, explains bank
 * movements by them and then receives the bill; the tests read the question `fees_withheld`,
 * answer it, and look at the balances. Amounts are chosen so that the part kept back and the bill
 * agree to the cent, unless a test is about their difference.
 */
import { expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed, untaxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

/** A till, those who pay out what it takes, and their bills of fees. */
async function openShop() {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const on = (day: string) => `${desk.year}-${day}`;
  // Takes the total with VAT and passes on the net amount, so that payouts can be compared with it
  // directly.
  const sale = (numero_facture: string, day: string, total: number, nom = "Clients de passage") =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: on(day),
      settlement_channel: "bank",
      accounting_category: "vente_marchandises",
      montants: taxed(total / 1.2),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom },
    });
  // Hands back the movement and its items along with the group, so that a test can cancel the
  // group and tell the same once more.
  const explain = async (txn_id: string | undefined, items: readonly object[]) => {
    const group = { txn_id, items, justification: "Relevé" };
    const { group_id } = await desk.done("reconciliation_action", "CREATE_GROUP", group);
    return { txn_id, items, group_id };
  };
  const moved = async (day: string, label: string, amount: number, items: readonly object[]) => {
    const paper = await statement([day, label, amount]).tell(desk);
    // The movement is looked up by the statement that brought it, as its id is needed to explain
    // it.
    const [txn] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1",
      [paper],
    );
    return explain(txn?.id, items);
  };
  const paid = (document_id: string, amount_eur: number) => ({
    role: "PAYMENT",
    document_id,
    amount_eur,
  });
  return {
    ...desk,
    sale,
    explain,
    moved,
    paid,
    bill: (day: string, nom: string, montants: object, description = "Commissions") =>
      desk.invoice({
        date_facture: on(day),
        description,
        accounting_category: "services_bancaires",
        sender: { nom },
        montants,
      }),
    /** Sales of a day, paid out less a fee that somebody told. */
    async takings(day: string, label: string, amount: number, fee: number) {
      // The closing is paid in full and the fee stands beside it: 3000 paid less a fee of 50
      // explains the 2950 that arrived.
      const closing = await sale(`Z ${day}`, day, amount);
      const items = [paid(closing, amount), { role: "FEE", amount_eur: fee }];
      return moved(day, label, amount - fee, items);
    },
    // Only questions about kept fees count here. No-break spaces in the amounts become plain ones,
    // so that the expected texts can be typed normally.
    asked: async (id: string) =>
      (await desk.questionsOf(id))
        .filter(({ code }) => code === "fees_withheld")
        .map(({ description }) => description.replaceAll("\u00a0", " ")),
    sayYes: (document_id: string) =>
      desk.done("document_action", "RESOLVE_BLOCKING", {
        document_id,
        code: "fees_withheld",
        resolution: { action: "paid" },
      }),
    // Undefined, rather than zero, if the view has no row for the document.
    leftOf: async (id: string) =>
      (
        await desk.books.rows<{ left: number }>(
          "SELECT left_to_pay AS left FROM v_open_doc_balance WHERE id = $1",
          [id],
        )
      )[0]?.left,
  };
}

test("who pays out under his own name isn't asked about the fees of a terminal that names nobody", async () => {
  const shop = await openShop();
  await shop.takings("10-09", "REMISE CB 0910", 3000, 50);
  await shop.takings("10-23", "REMISE CB 2310", 3400, 58);
  // 480 less the 374.40 paid leaves 105.60, which is the commission of 88 with VAT.
  const week = await shop.sale("Uber Eats S43", "10-25", 480);
  await shop.moved("10-28", "VIR UBER EATS", 374.4, [shop.paid(week, 374.4)]);
  const commission = await shop.bill("10-25", "Uber Eats France", taxed(88));
  expect(await shop.asked(commission)).toEqual([
    "105,60 € restent dus sur « Uber Eats S43 ». S’agit-il des frais de cette facture ?",
  ]);
  // With VAT this one is 106.80. That is close to the 105.60 left, but a single rest has to match
  // exactly, and the 108 of the terminal belong to payouts that don't name this biller.
  const another = await shop.bill("10-31", "Uber Eats France", taxed(89));
  expect(await shop.asked(another)).toEqual([]);
  // The bank's 90 are 108 with VAT, the sum of the two told fees, 50 and 58.
  const ofBank = await shop.bill("10-31", "Banque du Port", taxed(90));
  expect(await shop.asked(ofBank)).toEqual([expect.stringContaining("108,00 € de frais")]);
});

test("a bill of the fees that were kept, and of the terminal's rental, leaves the rental to pay", async () => {
  const shop = await openShop();
  await shop.takings("10-09", "REMISE CB 0910", 3000, 60);
  await shop.takings("10-23", "REMISE CB 2310", 3400, 65.69);
  // The untaxed 125.69 are the fees of both payouts, 60 and 65.69. The other line, 25 net or 30
  // with VAT, is the rental, so no fees match the whole bill of 155.69.
  const bill = await shop.bill("10-31", "Banque du Port", {
    ttc: 155.69,
    has_taxes: true,
    detail_ht: [{ montant_ht: 25, taux_tva: "20.00" }],
    montant_non_taxable: 125.69,
  });
  expect(await shop.asked(bill)).toEqual([expect.stringContaining("125,69 € de frais")]);
  await shop.sayYes(bill);
  // The fees pay their own line only, and 155.69 less 125.69 remains.
  expect(await shop.leftOf(bill)).toBe(30);
});

test("a marketplace's bill is known in what is left of a sale to its own name", async () => {
  const shop = await openShop();
  // Here the customer of the sale and the sender of the bill are the same party. Of 241.20, 192.96
  // were paid, and the 48.24 left are the bill's 40.20 with VAT.
  const sale = await shop.sale("PM-2", "10-12", 241.2, "Place du Marché SAS");
  await shop.moved("10-15", "VIR PLACE DU MARCHE", 192.96, [shop.paid(sale, 192.96)]);
  const bill = await shop.bill("10-31", "Place du Marché SAS", taxed(40.2));
  expect(await shop.asked(bill)).toEqual([
    expect.stringContaining("48,24 € restent dus sur « PM-2 »"),
  ]);
  await shop.sayYes(bill);
  // The same 48.24 close the sale and pay the bill.
  expect([await shop.leftOf(bill), await shop.leftOf(sale)]).toEqual([0, 0]);
});

test("a payout that pays two parts of one closing has its fee added once", async () => {
  const shop = await openShop();
  const sale = await shop.sale("PM-3", "10-12", 241.2, "Place du Marché SAS");
  // Two items of one group point to the same sale. If the 48.24 were added to both, the sale would
  // be paid with 289.44 instead of 241.20.
  const parts = [shop.paid(sale, 100), shop.paid(sale, 92.96)];
  await shop.moved("10-15", "VIR PLACE DU MARCHE", 192.96, parts);
  const bill = await shop.bill("10-31", "Place du Marché SAS", taxed(40.2));
  await shop.sayYes(bill);
  expect([await shop.leftOf(bill), await shop.leftOf(sale)]).toEqual([0, 0]);
});

test("a card service's next bill is settled as the last one was, until somebody takes that back", async () => {
  const shop = await openShop();
  await shop.takings("10-09", "SUMUP PAYOUT", 3000, 50);
  const october = await shop.bill("10-31", "SumUp", untaxed(50));
  expect(await shop.asked(october)).toHaveLength(1);
  // This answer is the precedent: a later bill of the same party is settled without a question if
  // the one before it was paid so.
  await shop.sayYes(october);
  const payout = await shop.takings("11-09", "SUMUP PAYOUT", 3200, 54);
  const november = await shop.bill("11-30", "SumUp", untaxed(54));
  expect([await shop.asked(november), await shop.leftOf(november)]).toEqual([[], 0]);
  // Told anew, without the bill.
  await shop.done("reconciliation_action", "CANCEL_GROUP", {
    group_id: payout.group_id,
    reason: "Erreur",
  });
  await shop.explain(payout.txn_id, payout.items);
  // The bill still has its answer, but with nothing settled the answer no longer counts as known.
  // So the question returns and the whole 54 are open.
  expect([await shop.asked(november), await shop.leftOf(november)]).toEqual([
    [expect.anything()],
    54,
  ]);
});

// The same two steps in both orders: a payout must also find a bill that was approved before it.
test.each([
  ["comes after its payout was approved", ["payout", "bill"]],
  ["was approved before its payout", ["bill", "payout"]],
] as const)(
  "a bill that says itself that it was kept, and %s, needs no question",
  async (_, order) => {
    const shop = await openShop();
    const sale = await shop.sale("V-1", "10-12", 240);
    const steps = {
      payout: () => shop.moved("10-15", "VIR KIOSQUO", 192, [shop.paid(sale, 192)]),
      bill: () =>
        shop.bill("10-31", "Kiosquo", taxed(40), "Commission, retenue sur vos versements"),
    };
    for (const step of order) {
      await steps[step]();
      await shop.approveAll();
    }
    // Accounts that come to zero are left out, so a customer or supplier still owing or owed would
    // show up as an extra line.
    const held = await shop.books.rows<{ line: string }>(
      `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'APPROVED' GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY 1`,
    );
    // The sale stands at its full 200 net and 40 VAT although only 192 came in; the missing 48 are
    // the fee of 40 and its 8 of VAT.
    expect(held.map(({ line }) => line)).toEqual([
      "44566 8",
      "44571 -40",
      "512 192",
      "627 40",
      "707 -200",
    ]);
  },
);

test("what a shop on the net kept of its payout leads to its bill, and what a customer left of his invoice doesn't", async () => {
  const shop = await openShop();
  const orders = await shop.bring("FACTURE_CLIENT", {
    numero_facture: "Commandes 10",
    date_facture: `${shop.year}-10-31`,
    sales_source: "shop",
    settlement_channel: "bank",
    accounting_category: "vente_marchandises",
    montants: taxed(700),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  const invoice = await shop.sale("F-1", "10-30", 600, "Garage Petit");
  // Says that the invoice isn't among the shop's orders, so that the two are counted apart and
  // their payments can be compared.
  const apart = { document_id: orders, code: "invoices_counted", resolution: { action: "none" } };
  await shop.done("document_action", "RESOLVE_BLOCKING", apart);
  // Searches the plan's list of things to watch for the hint that a bill of fees is missing.
  const leadsToBill = async () => {
    const { presentation } = await shop.books.done("workflow_status", { read_only: true });
    const { action_plan } = presentation as WorkflowPresentation;
    return action_plan.watch.some(({ impact }) => impact?.includes("facture de frais"));
  };
  // The customer leaves 100 of his 600 unpaid, which is a debt and not a fee.
  await shop.moved("11-04", "VIR GARAGE PETIT", 500, [shop.paid(invoice, 500)]);
  await shop.approveAll();
  expect(await leadsToBill()).toBe(false);
  // The orders come to 840 with VAT, so this payout leaves 100.80.
  await shop.moved("11-05", "VIR BOUTIKA SAS", 739.2, [shop.paid(orders, 739.2)]);
  await shop.approveAll();
  expect(await leadsToBill()).toBe(true);
  // 84 net are the same 100.80 with VAT; once the bill is settled by them, the hint has to go.
  await shop.sayYes(await shop.bill("10-31", "Boutika SAS", taxed(84)));
  await shop.approveAll();
  expect(await leadsToBill()).toBe(false);
});
