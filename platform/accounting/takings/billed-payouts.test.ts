/*
 * Tests how the books find an invoice that was written for a payout although the sales behind it
 * are counted elsewhere, in a closing or in the customers' own invoices. A typical test brings a
 * bank statement, bills one of its movements, brings the closing and then answers the question
 * payout_billed: "once" takes the invoice out, while "keep" and "alone" leave it. Whether the
 * question comes up depends on what is known about the payer. In the expected balances, credits
 * are negative.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

/**
 * One desk serves all the tests, yet the balances expected below add up from the papers of a
 * single test, so a test has to bring all that it needs.
 */
const desk = await openFreshBookkeeping();

const on = (day: string) => `${desk.year}-${day}`;

/** Brings a statement, and gives the ids of its movements. */
async function statement(
  ...movements: readonly (readonly [day: string, text: string, sum: number])[]
) {
  const id = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: movements.map(([day, libelle, montant]) => ({
      type: "MOUVEMENT",
      date_operation: on(day),
      libelle,
      sens: "CREDIT",
      montant,
    })),
  });
  // The ids come back by value date and not in the order of the arguments, so movements should be
  // listed by day wherever the result is taken apart.
  const found = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY value_date",
    [id],
  );
  return found.map((one) => one.id);
}

/**
 * The sum is given without VAT, and taxed adds 20 %: a net of 1000 is a closing of 1200.
 */
const closing = (
  day: string,
  net: number,
  {
    receiver = "Clients de passage",
    accounting_category = "vente_marchandises",
    numero_facture = `Z ${day}`,
  } = {},
) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture,
    date_facture: on(day),
    settlement_channel: "bank",
    accounting_category,
    montants: taxed(net),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: receiver },
  });

/** What the payment form offers where nothing explains the money: an invoice of its day, to be matched with it. */
async function bill(
  txn_id: string | undefined,
  day: string,
  sum: number,
  { buyer_name = "Carteo", accounting_category = "vente_marchandises" } = {},
) {
  // The total comes back to sum: 352.80 / 1.2 is a unit price of 294, and 20 % VAT makes it 352.80
  // again.
  const { id } = await desk.done("invoice_action", "CREATE", {
    buyer_name,
    issue_date: on(day),
    accounting_category,
    lines: [{ description: "Ventes", unit_price: sum / 1.2, vat_rate: 20 }],
  });
  if (txn_id) {
    const lignes = [{ type: "TXN", txn_id, amount: sum }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  }
  return String(id);
}

const asked = async (id: string) =>
  (await desk.questionsOf(id)).filter(({ code }) => code === "payout_billed");

const answer = (document_id: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "payout_billed",
    resolution: { action },
  });

async function vatRemarks() {
  // Only the VAT period that ends on 31 December is prepared, which is where the closing of the
  // payouts test falls.
  const [month] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
    [on("12-31")],
  );
  const form = { period_id: month?.id, form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", form);
  return (to_check as string[]).join("\n");
}

/**
 * The pattern skips the accounts that begin with 512, so the bank's side of the entries doesn't
 * show.
 */
const balances = () => desk.balances("^(?!512)");

test("an invoice for a payout leaves its money to the customers' own invoices, also when these come later", async () => {
  const [payout = ""] = await statement(["12-07", "VIR CARTEO PAYOUT 0712", 352.8]);
  const id = await bill(payout, "12-07", 352.8);
  for (const [place, receiver] of ["Librairie du Port", "Hôtel Roux"].entries()) {
    await closing(`12-0${place + 1}`, 150, { receiver, numero_facture: `O-${place}` });
  }
  // The invoice wasn't approved yet, so this answer rejects it; an approved one is reversed
  // instead, as the next test shows.
  await answer(id, "once");
  expect(await desk.stageOf(id)).toBe("rejected");
  await desk.approveAll();
  // Two sales of 180 with VAT make 360, the payout brought 352.80, and the missing 7.20 go to 627.
  expect(await balances()).toEqual({ 44571: -60, 627: 7.2, 707: -300 });
});

test.each([
  ["goods", "vente_marchandises", { 44571: -1000, 707: -5000 }],
  // The VAT of both is due when the customers pay, and not with the payouts.
  ["services", "prestation_services", { 44571: -1000, 706: -5000 }],
])(
  "payouts of %s that were billed and approved leave their invoices once a closing counts them",
  async (_, accounting_category, sold) => {
    const [first = "", second = ""] = await statement(
      ["12-07", "VIR SEPA CARTEO PAIEMENTS VERST 0712", 1084.6],
      ["12-14", "VIR SEPA CARTEO PAIEMENTS VERST 1412", 1084.6],
    );
    const invoices = [
      await bill(first, "12-07", 1084.6, { accounting_category }),
      await bill(second, "12-14", 1084.6, { accounting_category }),
    ];
    // Whoever keeps them is asked again when there is a closing.
    for (const id of invoices) await answer(id, "alone");
    await desk.approveAll();
    const z = await closing("12-31", 5000, { accounting_category });
    await desk.approveAll();
    // 2169.20 is the sum of both payouts, whose sales stand on the invoices and in the closing at
    // this point.
    expect(await vatRemarks()).toContain("2\u202f169,20");
    for (const id of invoices) {
      const choices = [{ label: "Oui, contrepasser cette facture" }, { value: "keep" }];
      expect(await asked(id)).toMatchObject([
        { details: { context: { other_document_id: z } }, resolution_schema: { choices } },
      ]);
      // It was approved, and stays so until then.
      expect(
        await desk.books.rows("SELECT effective_stage FROM v_document_list WHERE id = $1", [id]),
      ).toEqual([{ effective_stage: "accounting" }]);
      await answer(id, "once");
      expect(await desk.stageOf(id)).toBe("reversed");
    }
    await desk.approveAll();
    // Only the closing of 6000 with VAT is left as a sale. The two payouts are set against it, so
    // 3830.80 stay open in 411.
    expect(await balances()).toEqual({ 411: 6000 - 2 * 1084.6, ...sold });
    expect(await vatRemarks()).not.toContain("versements");
  },
);

test("a payout billed beside its closing goes there less what was kept, and comes back with its invoice", async () => {
  const z = await closing("11-30", 1000, { receiver: "Clientèle du marché" });
  const [first = ""] = await statement(
    ["11-16", "VIR SUMUP PAYOUT 9301", 590],
    ["11-30", "VIR SUMUP PAYOUT 9412", 589],
  );
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: z,
    lignes: [{ type: "TXN", txn_id: first, amount: 590 }],
  });
  // Asked before anybody matches them.
  const invoice = await bill(undefined, "11-30", 589);
  await answer(invoice, "once");
  expect(await desk.stageOf(invoice)).toBe("rejected");
  await desk.approveAll();
  // The closing is 1200 with VAT. After the 590 matched by hand 610 are open, the payout brings
  // 589, and the 21 between them go to 627.
  expect(await balances()).toEqual({ 44571: -200, 627: 21, 707: -1000 });
  // Who takes the closing back has the sale on its invoice again.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: z });
  expect(await desk.stageOf(invoice)).not.toBe("rejected");
});

test("of several closings a payout goes to the one that its payer's last payout was told for", async () => {
  const [first, later] = await statement(
    ["11-16", "VIREMENT RECU LUNE FINANCIAL", 100],
    ["11-30", "VIR SEPA LUNE FINANCIAL REF 78904", 585],
  );
  // This closing is 600 with VAT and so nearer to the payout of 585 than the shop's 960, but the
  // earlier 100 were matched to the shop, and that decides.
  await closing("11-30", 500);
  const shop = await closing("11-30", 800, { numero_facture: "Ventes en ligne 11" });
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: shop,
    lignes: [{ type: "TXN", txn_id: first, amount: 100 }],
  });
  const [question] = await asked(await bill(later, "11-30", 585));
  expect(question).toMatchObject({ details: { context: { other_document_id: shop } } });
});

test("a platform's payout is the whole sale less the commission that it billed", async () => {
  const [payout = ""] = await statement(["11-30", "VIR SEPA MIAMFLOT BV 3011", 1205]);
  await desk.invoice({
    date_facture: on("11-30"),
    accounting_category: "honoraires",
    description: "Commissions de novembre",
    sender: { nom: "Miamflot BV" },
    montants: taxed(595 / 1.2),
  });
  const invoice = await bill(payout, "11-30", 1205, { buyer_name: "Miamflot BV" });
  await closing("11-30", 1500);
  await answer(invoice, "once");
  await desk.approveAll();
  // The sale is 1800 with VAT and the commission 595, which leaves the 1205 paid out. The
  // commission splits into 495.83 in 6226 and 99.17 of VAT in 44566.
  expect(await balances()).toEqual({ 44566: 99.17, 44571: -300, 6226: 495.83, 707: -1500 });
});

test("a commission that was told as a fee pays its bill when that comes, whatever it is called there", async () => {
  const [payout = ""] = await statement(["11-30", "VIR SEPA MIAMFLOT BV 3011", 1205]);
  // The group explains the payout of 1205 as a sale of 1800 less a fee of 595, before any bill for
  // that fee is there.
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id: payout,
    items: [
      { role: "PAYMENT", document_id: await closing("11-30", 1500), amount_eur: 1800 },
      { role: "FEE", amount_eur: 595 },
    ],
    justification: "Relevé de la plateforme",
  });
  const bills = ["Miamflot BV", "Cabinet Noël"].map((nom) =>
    desk.invoice({
      date_facture: on("11-30"),
      accounting_category: "honoraires",
      sender: { nom },
      montants: taxed(595 / 1.2),
    }),
  );
  // Both bills have the same date, category and sum, so the sender alone can tell which one
  // belongs to the withheld fee.
  const codes = (await Promise.all(bills.map(async (id) => desk.questionsOf(await id)))).map(
    ([first]) => first?.code,
  );
  expect(codes).toEqual(["fees_withheld", "no_match"]);
});

// Two ways to learn that the payer is a payment service. The first brings a bill and doesn't need
// the earlier movement; the second matches that movement of 300 to a closing.
test.each<[string, (before: string) => Promise<unknown>]>([
  [
    "its bill of fees",
    () =>
      desk.invoice({
        date_facture: on("12-31"),
        accounting_category: "services_bancaires",
        sender: { nom: "Orbipay SAS" },
      }),
  ],
  [
    "what its last payment was told as",
    async (txn_id) =>
      desk.done("reconciliation_action", "RECONCILE_DOC", {
        doc_id: await closing("11-30", 2000),
        lignes: [{ type: "TXN", txn_id, amount: 300 }],
      }),
  ],
])("a new service is known by %s, and a customer by what was answered", async (_, learn) => {
  const [before = "", first = "", second = "", third = ""] = await statement(
    ["11-14", "VIR SEPA ORBIPAY 1411", 300],
    ["12-07", "VIR SEPA ORBIPAY 0712", 120],
    ["12-14", "VIR SEPA ORBIPAY 1412", 240],
    ["12-15", "VIR LEA FOURNEL COURS", 36],
  );
  const invoices = [
    await bill(first, "12-07", 120, { buyer_name: "Orbipay" }),
    await bill(second, "12-14", 240, { buyer_name: "Orbipay" }),
    await bill(third, "12-15", 36, { buyer_name: "Léa Fournel" }),
  ];
  await closing("12-31", 5000);
  const questions = async () => (await Promise.all(invoices.map(asked))).map((all) => all.length);
  // Even with a closing that could count the money, nothing is asked while the payer is unknown.
  expect(await questions()).toEqual([0, 0, 0]);
  await learn(before);
  expect(await questions()).toEqual([1, 1, 0]);
  // One answer settles both invoices of this payer, although only the first is named.
  await answer(invoices[0] ?? "", "keep");
  expect(await questions()).toEqual([0, 0, 0]);
});

test("a payer whose next money pays an invoice of before is no longer taken for a service", async () => {
  const [first, next] = await statement(
    ["12-07", "VIR SEPA CARTEO PAIEMENTS VERST 0712", 600],
    ["12-14", "VIR SEPA CARTEO PAIEMENTS VERST 1412", 240],
  );
  const invoice = await bill(first, "12-07", 600);
  expect(await asked(invoice)).toHaveLength(1);
  // This invoice is dated four days before its money, as a customer's would be, while the first
  // one bears the day of its payout. That changes how the payer is seen and withdraws the question
  // on the first.
  await bill(next, "12-10", 240);
  expect(await asked(invoice)).toEqual([]);
});

test("a payer whose money a till counts is one for what was billed to him months before, too", async () => {
  const [first, next] = await statement(
    ["07-07", "VIR ZENIO VENTES JUILLET", 600],
    ["12-14", "VIR ZENIO VENTES DECEMBRE", 240],
  );
  const invoice = await bill(first, "07-07", 600);
  expect(await asked(invoice)).toEqual([]);
  const lignes = [{ type: "TXN", txn_id: next, amount: 240 }];
  const doc_id = await closing("12-12", 200);
  // 200 net are 240 with VAT, exactly the December payment. Matching them shows the payer as a
  // service, and the question then reaches back to the invoice of July.
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  expect(await asked(invoice)).toHaveLength(1);
});

test("an invoice that was written for an insurer's money asks once a list of the month counts its sales", async () => {
  const accounting_category = "prestation_services";
  const [care, repair] = await statement(
    ["12-07", "VIR CPAM HERAULT 26343", 412.8],
    ["12-09", "VIR MUTUELLE DES ARTS 8812", 240],
  );
  const toInsurer = { buyer_name: "CPAM de l’Hérault", accounting_category };
  // This customer had his invoice before his insurer paid it.
  const owed = await bill(repair, "12-01", 240, { buyer_name: "M. Roy", accounting_category });
  // Dated on the day of its payment, unlike the invoice above, which is eight days older than its
  // money. That difference is why only this one is asked about later.
  const written = await bill(care, "12-07", 412.8, toInsurer);
  expect(await asked(written)).toEqual([]);
  await closing("12-31", 3000, { accounting_category });
  expect([await asked(written), await asked(owed)]).toMatchObject([
    [{ description: expect.stringMatching(/caisse ou une mutuelle.*déjà comptées par/) }],
    [],
  ]);
});
