/*
 * Runs a shop's closing, its payouts and the service's bill of fees through a test set of books,
 * and checks when the bill asks whether it was paid by what the payouts left open. Each test opens
 * its own shop, then brings papers, approves and answers in an order of its own. The shop's
 * helpers share the one closing, so payouts told without a bill leave 24 of its 960 open, and that
 * rest is what the question is about.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

/** A web shop's month of 960, paid out in two parts by a service that keeps 24 and bills them by another name. */
async function openShop() {
  const desk = await openBookkeeping();
  // Registered with the running test, so the books are closed even where an expectation fails. It
  // works only if the shop is opened inside a test.
  onTestFinished(() => desk.books.close());
  const on = (day: string) => `${desk.year}-${day}`;
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Ventes en ligne 11",
    date_facture: on("11-30"),
    settlement_channel: "bank",
    accounting_category: "vente_marchandises",
    montants: taxed(800),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  return {
    ...desk,
    // A net of 20 makes 24 with tax, just what the payouts leave: 960 - 585 - 351. Any other net
    // gives a bill that this rest doesn't match.
    bill: (net = 20) =>
      desk.invoice({
        date_facture: on("11-30"),
        accounting_category: "services_bancaires",
        sender: { nom: "Paylune" },
        montants: taxed(net),
      }),
    /** Told as for the closing alone, or the last one with the bill that was kept from it. */
    async payouts(bill?: string) {
      const paid = [
        ["11-12", 585],
        ["11-26", 351],
      ] as const;
      const statement = await desk.bring("RELEVE_BANCAIRE", {
        iban: "FR7630006000011234567890189",
        operations: paid.map(([day, montant]) => ({
          type: "MOUVEMENT",
          date_operation: on(day),
          libelle: "VIR SEPA LUNE FINANCIAL SVCS",
          sens: "CREDIT",
          montant,
        })),
      });
      const movements = await desk.books.rows<{ id: string; amount: number }>(
        "SELECT id, amount FROM bank_transaction WHERE document_id = $1 ORDER BY value_date",
        [statement],
      );
      for (const { id, amount } of movements) {
        // Only the second payout can carry the bill: 375 go to the closing and 24 to the bill,
        // which nets to the 351 received. With the first 585, the closing's 960 is then fully
        // paid.
        const kept = bill && amount === 351 ? 24 : 0;
        const items = [
          { role: "PAYMENT", document_id: closing, amount_eur: amount + kept },
          ...(kept ? [{ role: "PAYMENT", document_id: bill, amount_eur: kept }] : []),
        ];
        const group = { txn_id: id, items, justification: "Relevé" };
        await desk.done("reconciliation_action", "CREATE_GROUP", group);
      }
    },
    asked: async (id: string) =>
      (await desk.questionsOf(id))
        .filter(({ code }) => code === "fees_withheld")
        .map(({ description }) => description.replaceAll("\u00a0", " ")),
    answer: (document_id: string, action: string) =>
      desk.done("document_action", "RESOLVE_BLOCKING", {
        document_id,
        code: "fees_withheld",
        resolution: { action },
      }),
  };
}

const question =
  "24,00 € restent dus sur « Ventes en ligne 11 ». S’agit-il des frais de cette facture ?";

test.each([
  ["comes after the payouts", ["payouts", "approveAll", "bill"]],
  ["was approved before them", ["bill", "approveAll", "payouts"]],
  ["was approved together with them", ["bill", "payouts", "approveAll"]],
] as const)("what is left of a closing pays the bill of its fees, which %s", async (_, steps) => {
  const shop = await openShop();
  // Steps run without arguments: the bill is the one of 24, and the payouts are told for the
  // closing alone.
  for (const step of steps) await shop[step]();
  const [bill] = await shop.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'FACTURE_FOURNISSEUR'",
  );
  const id = bill?.id ?? "";
  expect(await shop.asked(id)).toEqual([question]);
  await shop.answer(id, "paid");
  expect(await shop.asked(id)).toEqual([]);
  await shop.approveAll();
  const held = await shop.books.rows<{ account: string; amount: number }>(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'APPROVED' GROUP BY 1 HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );
  // Accounts that come to zero are left out, so the equality also proves that nothing stays on any
  // other account. The bank holds 585 + 351 = 936, and the 24 kept are split into 20 of fees and 4
  // of tax.
  expect(Object.fromEntries(held.map(({ account, amount }) => [account, amount]))).toEqual({
    44566: 4,
    44571: -160,
    512: 936,
    627: 20,
    707: -800,
  });
  const open = await shop.books.rows("SELECT id FROM v_open_doc_balance WHERE left_to_pay <> 0");
  expect(open).toEqual([]);
});

test("a payout that takes the bill along leaves nothing open, and nothing to ask", async () => {
  const shop = await openShop();
  const bill = await shop.bill();
  await shop.payouts(bill);
  expect(await shop.asked(bill)).toEqual([]);
  const open = await shop.books.rows("SELECT id FROM v_open_doc_balance WHERE left_to_pay <> 0");
  expect(open).toEqual([]);
});

test("a bill of another sum, or one that stays to pay, isn't asked about", async () => {
  const shop = await openShop();
  await shop.payouts();
  // 21 net make 25.20, not the 24 that are left.
  expect(await shop.asked(await shop.bill(21))).toEqual([]);
  const bill = await shop.bill();
  expect(await shop.asked(bill)).toEqual([question]);
  await shop.answer(bill, "keep");
  await shop.approveAll();
  // Asked again after approval, since "keep" leaves both the bill and the rest open and the answer
  // alone holds the question back.
  expect(await shop.asked(bill)).toEqual([]);
});
