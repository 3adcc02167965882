/*
 * Checks how the fees that a card service keeps from its payouts are matched with the bill it
 * sends for them later. The first cases give plain lists to `billedFees`; the others work on
 * opened books, where takings, statements and bills are brought in and the piece is then asked for
 * its questions. A match shows as the question `fees_withheld` on the bill. Answering it with
 * `paid` settles the bill from the fees, which the tests read back in entry lines, open balances
 * and the fee items that are left. The last test is about a platform's weekly bills and the
 * payouts they belong to.
 */
import { expect, onTestFinished, test } from "vitest";
import { toCents } from "../records/money";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { playMonths } from "../testing/played-months";
import type { Movement } from "../testing/tellings";
import { bill, takings } from "../testing/usual-papers";
import { billedFees, type Kept } from "./kept-fees";

/**
 * Days are given as month and day and all fall in 2026. The label also serves as payer, so the
 * fees of one call belong to one service.
 */
const kept = (label: string, ...fees: readonly (readonly [day: string, amount: number])[]) =>
  fees.map(
    ([day, amount]): Kept => ({
      id: `${label} ${day}`,
      closing: null,
      group_id: "",
      amount,
      day: `2026-${day}`,
      label: `${label} ${day}`,
      payer: label,
    }),
  );
const weekly = kept(
  "CARTE PLUS",
  ["10-12", 14.2],
  ["10-19", 18.1],
  ["10-26", 19.05],
  ["11-02", 17.05],
  ["11-09", 20.4],
  ["11-16", 19.6],
  ["11-23", 21],
  ["11-30", 20],
);
const shop = kept("PLACE DU MARCHE", ["10-20", 9], ["11-20", 7]);
/**
 * ISO days sort as text in order of time. The two payers get mixed: the 9 of 10-20 lands between
 * the weekly fees of 10-19 and 10-26, so fees of one bill need not be neighbours in the list.
 */
const byDay = [...weekly, ...shop].toSorted((one, other) => one.day.localeCompare(other.day));

test.each<[string, number, string, readonly string[]]>([
  ["weekly payouts, the last of which comes after the month", 68.4, "10-01", ["10-12", "11-02"]],
  ["those of the next month", 81, "11-01", ["11-09", "11-30"]],
  ["one payout a month, in the next one", 7, "10-01", ["11-20", "11-20"]],
  ["another sum", 70, "10-01", []],
])("a bill tells once more the fees of %s", (_, billed, month, ends) => {
  // 68.40 is 14.20 + 18.10 + 19.05 + 17.05, which reaches 11-02. 81 is 20.40 + 19.60 + 21 + 20 and
  // leaves 11-02 out, and 7 is the other payer's fee of 11-20 alone.
  const found = billedFees(byDay, toCents(billed), `2026-${month}`);
  // Only the first and last fee are compared. A single fee is both, hence the same day twice, and
  // where nothing is found the missing fee becomes an empty list that `flatMap` drops.
  expect([found[0], found.at(-1)].flatMap((fee) => fee?.day.slice(5) ?? [])).toEqual(ends);
});

/** Takings by card, of which a service keeps its fees, and what it bills of them. */
async function openTill() {
  const desk = await openBookkeeping();
  // Registered before any paper is brought, so the books are closed even when a later step or
  // expectation fails.
  onTestFinished(() => desk.books.close());
  return {
    ...desk,
    // The total holds no tax, since VAT is reverse charged: a bill of 10 is 10 of fees, and its
    // VAT is booked beside it.
    bill: (day: string, ttc: number, nom = "Carte Plus") =>
      desk.invoice({
        date_facture: `${desk.year}-${day}`,
        accounting_category: "services_bancaires",
        sender: { nom, country_code: "IE" },
        intra_eu: true,
        reverse_charge: true,
        montants: { ttc, has_taxes: false },
      }),
    codes: async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code),
    /** The statement on which they came in. */
    async takings(day: string, amount: number, fee: number, libelle = "Encaissement") {
      const date = `${desk.year}-${day}`;
      const sale = await desk.bring("FACTURE_CLIENT", {
        numero_facture: `Z-${day}`,
        date_facture: date,
        accounting_category: "vente_marchandises",
        montants: taxed(amount / 1.2),
        sender: { nom: "Atelier Lumen" },
        receiver: { nom: "Clients de passage" },
      });
      // The bank sees the sale less the fee: takings of 150 with a fee of 3 come in as 147.
      const movement = { type: "MOUVEMENT", sens: "CREDIT", montant: amount - fee };
      const statement = await desk.bring("RELEVE_BANCAIRE", {
        banque: "Banque du Port",
        iban: "FR7630006000011234567890189",
        operations: [{ ...movement, date_operation: date, libelle }],
      });
      // The statement was brought with a single operation, so the first row is its movement.
      const [txn] = await desk.books.rows<{ id: string }>(
        "SELECT id FROM bank_transaction WHERE document_id = $1",
        [statement],
      );
      // The sale is paid in full and the fee makes up the difference from the movement, 150 - 3 =
      // 147. The fee is given here above zero but is stored below it, as the queries further down
      // show.
      const items = [
        { role: "PAYMENT", document_id: sale, amount_eur: amount },
        { role: "FEE", amount_eur: fee },
      ];
      const group = { txn_id: txn?.id, items, justification: "Relevé" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
      return statement;
    },
  };
}

test("a bill of fees that were kept from card takings is paid by them, and counts once", async () => {
  const { takings, bill, codes, ...desk } = await openTill();
  const fees = await bill("12-02", 10);
  // With no takings in the books yet there is nothing to match, so the question can only come from
  // the payouts that follow.
  expect(await codes(fees)).not.toContain("fees_withheld");
  await takings("10-28", 150, 3);
  await takings("11-12", 200, 4);
  await takings("11-26", 350, 7);
  expect(await codes(fees)).toEqual(["fees_withheld"]);
  expect(await codes(await bill("11-30", 30))).not.toContain("fees_withheld");
  // The first statement brought is that of 10-28. It is approved before the question is answered,
  // the other two after it.
  const [first] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'RELEVE_BANCAIRE' ORDER BY created_at LIMIT 1",
  );
  await desk.approve(first?.id ?? "");
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: fees,
    code: "fees_withheld",
    resolution: { action: "paid" },
  });
  await desk.approveAll();
  // The bank holds 147 + 196 + 343 = 686. Fees are the two bills, 10 + 30, plus the 3 and the 1
  // that no bill covers yet, so 44; the VAT due is 20 % of the 40 billed.
  const held = await desk.books.rows(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE account_code IN ('627', '401', '4452', '512') GROUP BY account_code ORDER BY account_code`,
  );
  // One euro more was kept than the bill tells, October's has not come yet, and the other bill is open.
  expect(held).toEqual([
    { account: "401", amount: -30 },
    { account: "4452", amount: -8 },
    { account: "512", amount: 686 },
    { account: "627", amount: 44 },
  ]);
  const left = await desk.books.rows(
    `SELECT to_char(value_date, 'MM-DD') AS day, item.amount::int AS fee
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id WHERE role = 'FEE' ORDER BY day`,
  );
  // The bill of 10 uses up the 4 of 11-12 and 6 of the 7 of 11-26. A fee is thus split when the
  // bill ends inside it, and the rest stays on its movement.
  expect(left).toEqual([
    { day: "10-28", fee: -3 },
    { day: "11-26", fee: -1 },
  ]);
});

test("a month's bill is paid by the payouts of its weeks, the last of which reaches into the next month", async () => {
  const { takings, bill, codes, ...desk } = await openTill();
  await takings("10-12", 1000, 15);
  await takings("10-19", 1100, 16.5);
  await takings("10-26", 900, 13.5);
  await takings("11-02", 1000, 15);
  // The four fees add up to 15 + 16.50 + 13.50 + 15 = 60, which is 2.70 more than the bill. The
  // match bears such a gap and takes in the payout of 11-02, later than the bill's own date.
  const fees = await bill("10-31", 57.3);
  expect(await codes(fees)).toEqual(["fees_withheld"]);
  const paid = { document_id: fees, code: "fees_withheld", resolution: { action: "paid" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", paid);
  const left = await desk.books.rows(
    `SELECT left_to_pay AS bill, (SELECT sum(amount) FROM reconciliation_item WHERE role = 'FEE') AS fees
     FROM v_open_doc_balance WHERE id = $1`,
    [fees],
  );
  // Nothing is left to pay on the bill, and of the 60 kept 2.70 remains.
  expect(left).toEqual([{ bill: 0, fees: -2.7 }]);
});

test("a payout that comes once its bill was approved unpaid asks whether its fee pays it", async () => {
  const { takings, ...desk } = await openTill();
  await takings("10-19", 1000, 18);
  const bill = await desk.bill("10-31", 35);
  await desk.approveAll();
  await takings("11-02", 900, 17);
  const asked = async () =>
    (await desk.questionsOf(bill)).filter(({ code }) => code === "fees_withheld");
  // The list must hold exactly one such question. The sum it tells is 18 + 17 = 35, the fee
  // already approved and the one that came after.
  expect(await asked()).toMatchObject([{ description: expect.stringContaining("35,00") }]);
  // November's bill is nearly as much, but that fee is October's.
  const next = await desk.bill("11-30", 18);
  expect(await desk.questionsOf(next)).not.toContainEqual(
    expect.objectContaining({ code: "fees_withheld" }),
  );
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: bill,
    code: "fees_withheld",
    resolution: { action: "paid" },
  });
  expect(await asked()).toEqual([]);
  await desk.approveAll();
  // Only the two bills weigh on the fees account, 35 + 18 = 53. Had the fees kept been left on top
  // of them, it would hold 88.
  expect(
    await desk.books.rows(
      `SELECT (SELECT left_to_pay FROM v_open_doc_balance WHERE id = $1) AS left,
         (SELECT sum(debit - credit) FROM journal_entry_line WHERE account_code = '627') AS fees`,
      [bill],
    ),
  ).toEqual([{ left: 0, fees: 35 + 18 }]);
});

test("who has two card services is asked about each bill with the fees of its own", async () => {
  const { takings, bill, ...desk } = await openTill();
  const asked = async (id: string) =>
    (await desk.questionsOf(id)).map(({ description }) => description).join(" ");
  const carteo = await bill("11-30", 50.7, "Carteo Paiements");
  // This bill is approved before any of its fees came in, so the last expectation also covers a
  // question asked after approval.
  await desk.approveAll();
  await takings("11-09", 700, 10.5, "VIREMENT RECU CARTEO PAIEMENTS");
  await takings("11-12", 1000, 15, "VIREMENT RECU LUNE FINANCIAL");
  const paylune = await bill("11-28", 24, "Paylune");
  expect(await asked(paylune)).not.toMatch(/de frais/);
  // The first service has now kept 10.50 + 13.50 = 24, just what the second one bills. The sum
  // alone can't tell them apart: the question below must rest on the second one's own 15 + 9.
  await takings("11-16", 900, 13.5, "VIR SEPA CARTEO PAIEMENTS VERST 1611");
  await takings("11-19", 600, 9, "VIREMENT RECU LUNE FINANCIAL");
  expect(await asked(paylune)).toMatch(
    /^24,00.€ de frais, retenus sur 2 encaissements «.LUNE FINANCIAL.» /,
  );
  await takings("11-23", 680, 10.2, "VIR SEPA CARTEO PAIEMENTS VERST 2311");
  await takings("11-30", 1100, 16.5, "VIR SEPA CARTEO PAIEMENTS VERST 3011");
  // 10.50 + 13.50 + 10.20 + 16.50 = 50.70, the four payouts of this service among six.
  expect(await asked(carteo)).toMatch(/50,70.€ de frais, retenus sur 4 encaissements/);
});

test("a bank's bill for the account isn't what a card service kept", async () => {
  const { takings, bill, codes } = await openTill();
  // The sender is the bank that issues the statements, and the fees below add up to exactly its
  // bill, 11 + 14 = 25. An equal sum must not be enough.
  const account = await bill("11-30", 25, "Banque du Port");
  await takings("11-09", 700, 11, "VIR SUMUP 0911");
  await takings("11-30", 800, 14, "VIR SUMUP 3011");
  expect(await codes(account)).not.toContain("fees_withheld");
});

test("a platform that bills each week keeps that bill of its payout, though the next one is nearer", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const weeks = [
    ["03-01", 300],
    ["03-08", 280],
    ["03-15", 320],
    ["03-22", 360],
  ] as const;
  const ofPlatform = { sales_source: "platform", receiver: { nom: "Clients Livrami" } };
  // Each week has its sales and a bill for a quarter of them: 300 sold gives a bill of 75 and a
  // payout of 225.
  const papers = weeks.flatMap(([day, sold]) => [
    takings(`Livrami ${day}`, day, sold / 1.2, ofPlatform),
    bill({
      numero_facture: day,
      date_facture: day,
      accounting_category: "services_bancaires",
      sender: { nom: "Livrami" },
      montants: taxed((sold * 0.25) / 1.2),
    }),
  ]);
  const moved = weeks.map(([day, sold]): Movement => {
    // Five days after the bill, so 03-01 is paid on 03-06. The next bill, of 03-08, is only two
    // days from that payout.
    const paidOn = String(Number(day.slice(3)) + 5).padStart(2, "0");
    return [`03-${paidOn}`, "VIR LIVRAMI SAS", sold * 0.75];
  });
  await playMonths(desk, [{ papers, moved }]);
  // Bills are read in the order of the payouts they were settled with, so a bill tied to a
  // neighbouring week would show out of place.
  const paid = await desk.books.rows<{ bill: string }>(
    `SELECT document.metadata->>'invoice_number' AS bill FROM bank_transaction txn
     JOIN reconciliation_group settlement ON txn_id = txn.id
     JOIN reconciliation_item ON group_id = settlement.id JOIN document ON document.id = doc_id
     WHERE document.nature = 'FACTURE_FOURNISSEUR' ORDER BY value_date, item_no`,
  );
  expect(paid.map((one) => one.bill)).toEqual(weeks.map(([day]) => day));
});
