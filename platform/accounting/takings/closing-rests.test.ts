/*
 * Follows the money that a payment service keeps back from its payouts, from the rest it leaves
 * open on a closing to the bill that the service writes for it. The tests bring closings, bank
 * statements and bills into fresh books, match the payouts by hand, and look at whether the bill
 * asks if it was paid by that rest. Answers and approvals then have to show in the open balances
 * and the journal. One last test checks by itself which wordings make a bill one of fees.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

/** A web shop's month of 960, paid out in two parts by a service that keeps 24 and bills them by another name. */
async function openShop() {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const on = (day: string) => `${desk.year}-${day}`;
  // The net 800 makes 960 with VAT at 20 %, while the payouts add up to 585 + 351 = 936. The 24
  // between them is what the tests are about.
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
    // The default net of 20 makes 24 with VAT, exactly the rest of the closing; another net gives
    // a bill that doesn't fit it.
    bill: (net = 20) =>
      desk.invoice({
        date_facture: on("11-30"),
        accounting_category: "services_bancaires",
        sender: { nom: "Paylune" },
        montants: taxed(net),
      }),
    /** Told as for the closing alone, or the last one with the fee or the bill that was kept from it. */
    async payouts(bill?: string) {
      // The later payout is recognised below by its amount of 351, so the two sums must stay
      // different.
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
        // With a bill or "fee" given, the second payout settles 351 + 24 = 375 of the closing,
        // which makes 585 + 375 = 960 and leaves nothing open. Without one, both payouts settle
        // just what arrived, and 24 stays.
        const kept = bill && amount === 351 ? 24 : 0;
        const items = [
          { role: "PAYMENT", document_id: closing, amount_eur: amount + kept },
          ...(kept && bill !== "fee"
            ? [{ role: "PAYMENT", document_id: bill, amount_eur: kept }]
            : []),
          ...(kept && bill === "fee" ? [{ role: "FEE", amount_eur: kept }] : []),
        ];
        const group = { txn_id: id, items, justification: "Relevé" };
        await desk.done("reconciliation_action", "CREATE_GROUP", group);
      }
    },
    // Other questions on the same document are left out. No-break spaces become plain ones, so
    // that the texts can be compared with sums typed as "24,00 €".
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
  // Each step runs without arguments, one after the other: the payouts name no bill, and the bill
  // is the one of 24. The order in the table is thus all that differs between the cases.
  for (const step of steps) await shop[step]();
  // The steps' results are dropped, so the bill is found again by its nature; it is the one
  // supplier invoice in these books.
  const [bill] = await shop.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'FACTURE_FOURNISSEUR'",
  );
  const id = bill?.id ?? "";
  expect(await shop.asked(id)).toEqual([question]);
  await shop.answer(id, "paid");
  expect(await shop.asked(id)).toEqual([]);
  // Approved again after the answer, since the sums below count approved entries alone.
  await shop.approveAll();
  const held = await shop.books.rows<{ account: string; amount: number }>(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'APPROVED' GROUP BY 1 HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );
  // Accounts that balance to zero are left out by the query, so a customer or supplier account
  // still holding money would show up here as an extra key. The bill is split into 20 of fees and
  // 4 of VAT, and the bank holds the 936 that arrived.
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

test("what the last payout of a month tells as its fee is a share of the month's sales", async () => {
  const shop = await openShop();
  await shop.payouts("fee");
  const [payer] = await shop.books.rows(
    `SELECT round(kept::numeric, 4) AS kept FROM payer_known('VIR SEPA LUNE FINANCIAL SVCS', '${shop.year}-12-05')`,
  );
  // The 24 is measured against the whole 960, which gives 0.025; against the last payout's 375 it
  // would be 0.064.
  expect(payer).toEqual({ kept: 24 / 960 });
});

test("a bill of another sum, or one that stays to pay, isn't asked about", async () => {
  const shop = await openShop();
  await shop.payouts();
  // A net of 21 makes 25.20 with VAT, which isn't the 24 left open, so this bill must not ask.
  expect(await shop.asked(await shop.bill(21))).toEqual([]);
  const bill = await shop.bill();
  expect(await shop.asked(bill)).toEqual([question]);
  // Unlike "paid", this answer leaves the bill to be paid on its own, and approving everything
  // must not bring the question back.
  await shop.answer(bill, "keep");
  await shop.approveAll();
  expect(await shop.asked(bill)).toEqual([]);
});

test.each<[string, fees: readonly number[], string]>([
  ["as rests", [0, 0], "240,00 € restent dus sur « V-1 » et « V-2 ». S’agit-il"],
  [
    "once as a fee",
    [0, 144],
    "96,00 € restent dus sur « V-1 », et 144,00 € comptent déjà en frais. S’agit-il",
  ],
])(
  "a marketplace's monthly bill is paid by what two payouts kept, told %s",
  async (_, fees, asked) => {
    const shop = await openShop();
    const sold = [480, 765.5];
    // The two sums make 240, the total of the bill of net 200 below, so neither payout explains
    // the bill alone.
    const kept = [96, 144];
    for (const [index, ttc] of sold.entries()) {
      const closing = await shop.bring("FACTURE_CLIENT", {
        numero_facture: `V-${index + 1}`,
        date_facture: `${shop.year}-10-${index === 0 ? 15 : 31}`,
        settlement_channel: "bank",
        accounting_category: "vente_marchandises",
        montants: taxed(ttc / 1.2),
        sender: { nom: "Atelier Lumen" },
        receiver: { nom: "Clients de passage" },
      });
      const paid = ttc - (kept[index] ?? 0);
      // The second closing is paid out in November, after the date of the October bill that covers
      // it.
      const on = `${shop.year}-${index === 0 ? "10-18" : "11-03"}`;
      const statement = await shop.bring("RELEVE_BANCAIRE", {
        iban: "FR7630006000011234567890189",
        operations: [
          {
            type: "MOUVEMENT",
            date_operation: on,
            libelle: "VIR KIOSQUO VENTES",
            sens: "CREDIT",
            montant: paid,
          },
        ],
      });
      const [txn] = await shop.books.rows<{ id: string }>(
        "SELECT id FROM bank_transaction WHERE document_id = $1",
        [statement],
      );
      const fee = fees[index] ?? 0;
      // Told as a fee, the 144 is added to the payment, so V-2 is settled in full at 765.50 and
      // just the 96 of V-1 stays open. Told as a rest, the payment is the 621.50 that arrived.
      const items = [
        { role: "PAYMENT", document_id: closing, amount_eur: paid + fee },
        ...(fee ? [{ role: "FEE", amount_eur: fee }] : []),
      ];
      await shop.done("reconciliation_action", "CREATE_GROUP", {
        txn_id: txn?.id,
        items,
        justification: "Relevé",
      });
    }
    const bill = await shop.invoice({
      date_facture: `${shop.year}-10-31`,
      description: "Commissions d'octobre",
      accounting_category: "honoraires",
      sender: { nom: "Kiosquo SAS" },
      montants: taxed(200),
    });
    expect(await shop.asked(bill)).toEqual([expect.stringContaining(asked)]);
    await shop.answer(bill, "paid");
    await shop.approveAll();
    // The shop's own closing of 960 stays open because its payouts are never brought in here; V-1,
    // V-2 and the bill must all be gone.
    const open = await shop.books.rows(
      "SELECT left_to_pay AS left FROM v_open_doc_balance WHERE left_to_pay <> 0",
    );
    // The web shop's own sales.
    expect(open).toEqual([{ left: 960 }]);
    const booked = await shop.books.rows(
      `SELECT sum(debit - credit) FILTER (WHERE account_code = '44566') AS vat,
       coalesce(sum(debit - credit) FILTER (WHERE account_code = '627'), 0) AS fees
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id WHERE decision = 'APPROVED'`,
    );
    // The VAT of 40 comes from the bill. The 144 first told as a fee must not remain in 627 beside
    // it, or the same cost would count twice.
    expect(booked).toEqual([{ vat: 40, fees: 0 }]);
  },
);

test("a platform's bill of fees is known in whichever words, and category, it was read", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // The category is the same for all four, so the wording has to decide; the last one has "Frais"
  // in it too, yet is no bill of a platform's fees.
  const told = {
    "Commissions d’octobre": true,
    "Frais de vente d’octobre": true,
    "Abonnement et frais, retenus sur vos versements": true,
    "Frais de service de l’hôtel": false,
  };
  // Rising days let the query's order by date give the answers back in the order of the table.
  for (const [index, description] of Object.keys(told).entries())
    await desk.invoice({
      description,
      date_facture: `${desk.year}-10-0${index + 1}`,
      accounting_category: "etudes_prestations",
      sender: { nom: `Kiosquo ${index}` },
      montants: taxed(100 + index),
    });
  const found = await desk.books.rows<{ fees: boolean }>(
    "SELECT bills_fees(document) AS fees FROM document ORDER BY doc_date",
  );
  expect(found.map(({ fees }) => fees)).toEqual(Object.values(told));
});
