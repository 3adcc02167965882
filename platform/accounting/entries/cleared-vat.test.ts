/*
 * Checks when VAT leaves the waiting account 4458 for 44571 or 44566, and that it does so once, as
 * invoices meet payments, credit notes, deposits, refunds and reversals. The tests bring pieces
 * and bank movements, approve them in a chosen order, then read the balances of the VAT accounts
 * or the amounts by month. The order of approval is often the very thing under test, so moving an
 * approve call changes what a test proves. Credits are negative: VAT owed on sales stands below
 * zero, deductions above.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";

/**
 * The helpers below sum over all the books, so the expected figures hold only where no other test
 * has left entries in them.
 */
const desk = await openFreshBookkeeping();

/** Net amount by category, then its rate of VAT. */
type Part = readonly [category: string, net: number, rate: number];
/**
 * VAT on work waits on 4458 until the customer pays, while that on goods falls due with the
 * invoice, or with the money where it comes in an earlier month.
 */
const work = (net: number, rate = 20): Part => ["prestation_services", net, rate];
const goods = (net: number, rate = 20): Part => ["vente_marchandises", net, rate];
const machine = (net: number): Part => ["vente_immobilisation", net, 20];
/**
 * On the purchase side, VAT on fees waits for payment and VAT on small equipment is deducted at
 * once.
 */
const help = (net: number): Part => ["honoraires", net, 20];
const paper = (net: number): Part => ["petit_materiel", net, 20];

/** By month. */
type Declared = readonly (readonly [month: string, amount: number])[];

const own = { nom: "Atelier Lumen" };
const other = { nom: "Garage Petit" };

/**
 * The number is made of the nature's first two letters and the month, so two invoices of one test
 * need different months to get different numbers.
 */
function bill(nature: string, month: string, ...parts: readonly Part[]) {
  const isSale = nature.endsWith("CLIENT");
  // Net plus VAT, part by part: work(500) and goods(500) at 20 % make 1,200.
  const total = parts.reduce((sum, [, net, rate]) => sum + net * (1 + rate / 100), 0);
  return desk.bring(nature, {
    numero_facture: `${nature.slice(0, 2)}-${month}`,
    date_facture: `${desk.year}-${month}-05`,
    accounting_category: parts[0]?.[0],
    montants: {
      ttc: total,
      has_taxes: true,
      detail_ht: parts.map(([, montant_ht, rate]) => ({ montant_ht, taux_tva: rate.toFixed(2) })),
    },
    lignes_economiques: parts.map(([accounting_category, montant_ht, rate]) => ({
      accounting_category,
      description: accounting_category,
      montant_ht,
      taux_tva: rate.toFixed(2),
    })),
    sender: isSale ? own : other,
    receiver: isSale ? other : own,
  });
}

/**
 * Counts entries whatever their decision, so pending ones show here, while declared takes approved
 * ones alone. An account back at zero is left out: no 4458 line means that nothing waits.
 */
const vat = () =>
  desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line FROM journal_entry_line
     WHERE account_code LIKE '445%' GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );

/** What each month's return counts, deductions above zero. */
const declared = async () =>
  (
    await desk.books.rows<{ month: string; amount: number }>(
      `SELECT to_char(entry_date, 'MM') AS month, sum(debit - credit) AS amount
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE account_code ~ '^445[67]' AND decision = 'APPROVED'
       GROUP BY 1 HAVING sum(debit - credit) <> 0 ORDER BY 1`,
    )
  ).map(({ month, amount }) => [month, amount]);

/**
 * The amount is signed as the bank sees it, positive for money received, while the matched line
 * takes it without its sign. The statement is approved here, but the piece is not.
 */
async function pay(piece: string, month: string, amount: number) {
  const { statement, txn_id } = await desk.movement(month, amount);
  const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: piece, lignes });
  await desk.approve(statement);
  return statement;
}

test.each<[string, readonly Part[], number, readonly Part[], string]>([
  ["parts beside work", [work(500), goods(500)], 900, [goods(250)], "44571 -150"],
  ["work at another rate", [work(1000), work(1000, 10)], 1200, [work(1000, 10)], "44571 -200"],
  ["goods, for a service", [work(1000)], 900, [goods(250)], "44571 -150"],
  ["a service, for goods", [goods(1000)], 900, [work(250)], "44571 -150"],
  ["all of it, and nobody pays", [work(1000)], 0, [goods(1000)], ""],
])("a credit note on %s leaves no VAT waiting", async (_, sold, paid, back, expected) => {
  // In the first case, 900 paid and a note of 300 settle 1,200. Of 200 of VAT the note takes 50
  // back, so 150 is due and none waits.
  const invoice = await bill("FACTURE_CLIENT", "03", ...sold);
  await desk.approve(invoice);
  if (paid > 0) await pay(invoice, "04", paid);
  await desk.approve(await bill("AVOIR_CLIENT", "05", ...back));
  expect((await vat()).map(({ line }) => line)).toEqual(expected ? [expected] : []);
});

test("a bill's VAT is deducted as well, and waits again when the credit note is taken back", async () => {
  const invoice = await bill("FACTURE_FOURNISSEUR", "03", help(500), paper(500));
  await desk.approve(invoice);
  await pay(invoice, "04", -900);
  const note = await bill("AVOIR_FOURNISSEUR", "05", paper(250));
  await desk.approve(note);
  // Paying 900 of 1,200 made 75 of the 100 on fees deductible, beside 100 on equipment. The note
  // settles the rest: 175 plus 25, less its own 50, is 150.
  expect(await vat()).toEqual([{ line: "44566 150" }]);
  const params = { document_id: note, date_piece: `${desk.year}-05-05` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", params);
  expect(await vat()).toEqual([{ line: "44566 175" }, { line: "4458 25" }]);
});

test("what was paid in cash and given back by bank is open again, and its VAT waits", async () => {
  const invoice = await bill("FACTURE_CLIENT", "03", work(1000));
  const cash = { doc_id: invoice, amount_settled: 1200 };
  await desk.done("reconciliation_action", "MATCH_530_CASH_PAYMENT", cash);
  await desk.approveAll();
  const { statement, txn_id } = await desk.movement("04", -1200);
  // Naming the invoice in the refund is what opens it again; its 200 of VAT then returns to 4458.
  const items = [{ role: "REFUND", amount_eur: 1200, document_id: invoice }];
  const told = { txn_id, items, justification: "Rendu" };
  await desk.done("reconciliation_action", "CREATE_GROUP", told);
  await desk.approve(statement);
  const left = "SELECT left_to_pay::int AS left FROM v_open_doc_balance WHERE id = $1";
  expect(await desk.books.rows(left, [invoice])).toEqual([{ left: 1200 }]);
  expect(await vat()).toEqual([{ line: "4458 -200" }]);
});

test("VAT that fell due with a credit note can't be taken back alone", async () => {
  await desk.approve(await bill("FACTURE_CLIENT", "03", work(1000)));
  await desk.approve(await bill("AVOIR_CLIENT", "05", work(1000)));
  // Approving the credit note has left a piece of its own that makes the waiting VAT due, and
  // brings_due marks it.
  const [due] = await desk.books.rows<{ document_id: string }>(
    "SELECT id AS document_id FROM document WHERE metadata ? 'brings_due'",
  );
  const answer = await desk.call("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { ...due });
  expect(JSON.stringify(answer)).toContain("suit ce qui a soldé la pièce");
});

/** An invoice of 2,520 that was paid in cash, and takes off a deposit of 960 that wasn't paid yet. */
async function payWithDeposit() {
  const deposit = await bill("ACOMPTE_CLIENT", "03", work(800));
  await desk.approve(deposit);
  const invoice = await bill("FACTURE_CLIENT", "05", work(2100));
  // This is the invoice's full 2,100 plus 420 of VAT: the deposit is only deducted afterwards,
  // when the cash is already matched.
  const cash = { doc_id: invoice, amount_settled: 2520 };
  await desk.done("reconciliation_action", "MATCH_530_CASH_PAYMENT", cash);
  const answer = { code: "advance_to_deduct", resolution: { action: "deduct" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: invoice, ...answer });
  return { deposit, invoice };
}

test("who pays an invoice together with the unpaid deposit that it takes off makes the VAT of both due", async () => {
  await payWithDeposit();
  await desk.approveAll();
  // The 420 covers both pieces: 160 for the deposit of 800 net and 260 for the remaining 1,300.
  expect(await vat()).toEqual([{ line: "44571 -420" }]);
});

test("a deposit that is paid once more after its invoice was paid whole is owed back", async () => {
  const { deposit, invoice } = await payWithDeposit();
  const { statement, txn_id } = await desk.movement("06", 960);
  const lignes = [{ type: "TXN", txn_id, amount: 960 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: deposit, lignes });
  const owed = () => desk.books.rows("SELECT sum(left_to_pay) AS left FROM v_open_doc_balance");
  await desk.approve(invoice);
  // The 960 is owed back while the statement still waits for approval, and approving it must not
  // count the money twice.
  expect(await owed()).toEqual([{ left: -960 }]);
  await desk.approve(statement);
  expect(await owed()).toEqual([{ left: -960 }]);
});

test("an invoice that turns out to owe a part of its deposit back leaves no VAT waiting", async () => {
  const invoice = await bill("FACTURE_CLIENT", "05", work(2200));
  const { txn_id } = await desk.movement("06", 2640);
  const lignes = [{ type: "TXN", txn_id, amount: 2640 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: invoice, lignes });
  await bill("ACOMPTE_CLIENT", "03", work(4000));
  const answer = { code: "advance_to_deduct", resolution: { action: "deduct" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: invoice, ...answer });
  await desk.approveAll();
  // The deposit of 4,800 exceeds the invoice of 2,640, yet only the invoice's own 440 is due and
  // nothing stays on 4458.
  expect(await vat()).toEqual([{ line: "44571 -440" }]);
});

test.each([
  ["FACTURE_CLIENT", work(100), 120, ["44571 -20", "4458 -20"]],
  ["FACTURE_FOURNISSEUR", help(100), -120, ["44566 20", "4458 20"]],
] as const)(
  "a payment whose own piece waits for approval ends no other of that party (%s)",
  async (nature, part, amount, halfway) => {
    const march = await bill(nature, "03", part);
    await desk.approve(march);
    const april = await bill(nature, "04", part);
    // The statement is approved while April's invoice is still pending. March's has the same party
    // and amount, so the money could be mistaken for its payment.
    await pay(april, "04", amount);
    const open = () =>
      desk.books.rows("SELECT left_to_pay AS left FROM v_open_doc_balance WHERE id = $1", [march]);
    expect(await open()).toEqual([{ left: 120 }]);
    await desk.approve(april);
    expect((await vat()).map(({ line }) => line)).toEqual(halfway);
    expect(await open()).toEqual([{ left: 120 }]);
    await pay(march, "05", amount);
    // One line alone must remain, with both invoices' VAT of 20 each: 44571 at -40 or 44566 at 40.
    expect(await vat()).toMatchObject([{ line: expect.stringMatching(/^445(71 -|66 )40$/) }]);
  },
);

test.each([
  ["CLIENT", 1, work(1000), work(1000), []],
  ["CLIENT", 1, work(1000), work(250), ["44571 -150"]],
  ["FOURNISSEUR", -1, help(1000), help(1000), []],
] as const)(
  "VAT goes back once, also where money does before its credit note comes: %s",
  async (side, way, sold, back, left) => {
    const invoice = await bill(`FACTURE_${side}`, "03", sold);
    await desk.approve(invoice);
    await pay(invoice, "03", way * 1200);
    // Gives back the note's gross amount before the note exists: for 250 net, 300 goes back, and
    // with it 50 of VAT in April.
    await pay(invoice, "04", way * -1.2 * back[1]);
    const before = await declared();
    expect(before).toMatchObject([
      ["03", way * -200],
      ["04", way * (back[1] / 5)],
    ]);
    await desk.approve(await bill(`AVOIR_${side}`, "05", back));
    expect((await vat()).map(({ line }) => line)).toEqual(left);
    // Returns that were filed in between stay right.
    expect(await declared()).toEqual(before);
  },
);

test.each<[string, readonly Part[], Declared, Declared]>([
  ["bounces", [goods(1000)], [["03", -200]], []],
  ["bounces", [machine(1000)], [["03", -200]], []],
  ["turns out to be for another invoice", [goods(1000)], [["04", -200]], []],
  [
    "bounces",
    [goods(400), work(600)],
    [
      ["03", -200],
      ["05", 120],
    ],
    [["06", -120]],
  ],
  ["turns out to be for another invoice", [work(600), goods(400)], [["04", -80]], [["06", -120]]],
])(
  "VAT on goods that were paid ahead is due with them once that money %s",
  async (how, sold, due, later) => {
    // The invoice is dated April and its money March, which makes it paid ahead: all its VAT
    // counts in March at first.
    const invoice = await bill("FACTURE_CLIENT", "04", ...sold);
    const { statement, txn_id } = await desk.movement("03", 1200);
    const told = { doc_id: invoice, lignes: [{ type: "TXN", txn_id, amount: 1200 }] };
    await desk.done("reconciliation_action", "RECONCILE_DOC", told);
    await desk.approveAll();
    expect(await declared()).toEqual([["03", -200]]);
    if (how === "bounces") await pay(invoice, "05", -1200);
    else {
      const [entry] = await desk.entriesOf(statement);
      // Dated in March like the payment, the reversal brings that month to zero, so it vanishes
      // from the list and the goods' VAT moves to April.
      const reversal = { header_id: entry?.id, date_piece: `${desk.year}-03-20` };
      await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
    }
    // For goods of 400 and work of 600, a bounce in May returns the 120 on work alone; the 80 on
    // goods stays due.
    expect(await declared()).toEqual(due);
    // Who pays in the end owes the VAT on services alone.
    await pay(invoice, "06", 1200);
    expect(await declared()).toEqual([...due, ...later]);
    const bases = await desk.books.rows(
      `SELECT sum((fiscal_metadata->>'base_ht')::numeric)::int AS net FROM journal_entry_line WHERE account_code = '44571'`,
    );
    // The net bases must follow the VAT: after booking, taking back and booking again they still
    // add up to the invoice's 1,000.
    expect(bases).toEqual([{ net: 1000 }]);
  },
);

test("of two payments ahead the one that stands pays no more than was told of it, once the other is taken back", async () => {
  const invoice = await bill("FACTURE_CLIENT", "04", goods(1000));
  const statements: string[] = [];
  // The first movement is of 700, but only 600 of it is told to be for the invoice.
  for (const moved of [700, 600]) {
    const { statement, txn_id } = await desk.movement("03", moved);
    const items = [{ role: "PAYMENT", amount_eur: 600, document_id: invoice }];
    const told = { txn_id, items, justification: "Acompte" };
    await desk.done("reconciliation_action", "CREATE_GROUP", told);
    await desk.approve(statement);
    statements.push(statement);
  }
  await desk.approveAll();
  const [last] = await desk.entriesOf(statements[1] ?? "");
  const reversal = { header_id: last?.id, date_piece: `${desk.year}-03-20` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  await desk.approveAll();
  // With 600 of 1,200 left, the invoice is no longer wholly paid ahead, so its VAT falls in its
  // own month.
  expect(await declared()).toEqual([["04", -200]]);
});

test("VAT on goods is due once where the money paid ahead is gone before their invoice is approved", async () => {
  const invoice = await bill("FACTURE_CLIENT", "04", goods(1000));
  const statement = await pay(invoice, "03", 1200);
  // The money is taken back while the invoice is still pending, so its approval must not rely on a
  // payment in March.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: statement });
  await desk.approveAll();
  expect(await declared()).toEqual([["04", -200]]);
  expect(await vat()).toEqual([{ line: "44571 -200" }]);
});

test.each([
  ["CLIENT", 1, work(1000)],
  ["FOURNISSEUR", -1, help(1000)],
] as const)(
  "VAT goes back in the month in which money does, though that statement was approved before the payment's: %s",
  async (side, way, part) => {
    const doc_id = await bill(`FACTURE_${side}`, "03", part);
    await desk.approve(doc_id);
    const statements: string[] = [];
    for (const [month, amount] of [
      ["03", 600],
      ["05", -240],
    ] as const) {
      const { statement, txn_id } = await desk.movement(month, way * amount);
      const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
      await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
      statements.push(statement);
    }
    // May's refund is approved before March's payment, so the months must come from the movements
    // and not from the order of approval.
    for (const statement of statements.toReversed()) await desk.approve(statement);
    await desk.approveAll();
    // Half of 1,200 came in March, hence 100 of the 200 of VAT; the 240 returned in May takes 40
    // back.
    expect(await declared()).toEqual([
      ["03", way * -100],
      ["05", way * 40],
    ]);
  },
);
