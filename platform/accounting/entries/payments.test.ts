/*
 * Drives a bookkeeping from end to end: documents and bank movements come in, actions match,
 * approve, reverse or declare them, and the resulting journal lines are compared. A line reads
 * "account amount", with debits above zero and credits below. Most tests share one set of books,
 * so whatever one records is still there for the next, and a query over a whole table sees it too.
 * Tests whose result hangs on a filed return for a month used elsewhere, or on totals of an
 * account, open books of their own and close them when they finish. Within a test the order of
 * approving, filing and paying is usually the very thing under test.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test("a loan is paid back with interest and insurance, as soon as its contract tells them", async () => {
  // Categorises the payment straight from the bank movement, with no document behind it, and hands
  // back the statement's id, because the entries are read through their source document.
  const pay = async (month: string) => {
    const { statement, txn_id } = await desk.movement(month, -512.34);
    const loan = { txn_id, category: "emprunt_versement", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", loan);
    return statement;
  };
  const linesOf = async (id: string) => (await desk.entriesOf(id)).map(({ lines }) => lines);
  const approved = await pay("03");
  // March is approved before the contract arrives and April is left pending. These are the two
  // states the contract has to deal with: a pending entry can be rewritten, an approved one can't.
  await desk.approveAll();
  const waiting = await pay("04");
  // Without a schedule nothing tells interest from capital, so the whole 512.34 goes against the
  // loan on 164.
  expect(await linesOf(waiting)).toEqual([["512 -512.34", "164 512.34"]]);
  const contract = await desk.bring("ENGAGEMENT", {
    type_engagement: "emprunt",
    organisme: "Banque du Port",
    objet: "Prêt four",
    date_debut: `${desk.year}-01-05`,
    montant_initial: 24_000,
    taux_interet: 3.6,
    montant_periode: 512.34,
  });
  // The contract came without its instalments, so it raises a question on "echeances" and can't
  // split any payment until that is corrected.
  const [asked] = await desk.questionsOf(contract);
  expect(asked?.details?.context?.errors).toEqual(["echeances: Tableau d’amortissement attendu"]);
  // Each instalment adds up to the payment: 470 + 32.34 + 10 = 512.34. May gets one as well,
  // although no movement pays it.
  await desk.correct(contract, {
    echeances: ["03", "04", "05"].map((month) => ({
      date_echeance: `${desk.year}-${month}-15`,
      montant_total: 512.34,
      montant_capital: 470,
      montant_interets: 32.34,
      montant_assurance: 10,
    })),
  });
  // The pending April entry is still a single entry, now split by the schedule, with no second one
  // beside it.
  expect(await linesOf(waiting)).toEqual([["512 -512.34", "164 470", "661 32.34", "616 10"]]);
  // What was approved gets the rest by one more entry.
  const [late] = await desk.books.rows<{ id: string }>(
    `SELECT source_doc_id AS id FROM journal_entry_header header
     JOIN bank_transaction txn ON txn.id = source_txn_id
     WHERE document_id = $1 AND decision = 'PENDING'`,
    [approved],
  );
  // The approved entry had put 512.34 on 164 where only 470 was capital, so 42.34 leaves that
  // account: 32.34 to interest and 10 to insurance.
  expect(await linesOf(late?.id ?? "")).toEqual([["164 -42.34", "661 32.34", "616 10"]]);

  // What is owed follows from the contract; whoever records it too completes that.
  const owed = () =>
    desk.books.rows(
      `SELECT label, count(*)::int AS due, count(paid_at)::int AS paid
       FROM commitment JOIN commitment_schedule ON commitment_id = commitment.id
       GROUP BY commitment.id, label`,
    );
  // March and April are paid by the two movements; May is due but has no payment.
  expect(await owed()).toEqual([{ label: "Prêt four", due: 3, paid: 2 }]);
  const params = {
    type: "LOAN",
    label: "Four à verre",
    start_date: `${desk.year}-01-05`,
    source_doc_id: contract,
    echeances: [{ due_date: `${desk.year}-05-15`, amount: 512.34 }],
  };
  await desk.books.done("entity_action", { entity: "commitment", action: "CREATE", params });
  // Still one row: the commitment created by hand names the contract as its source and merges with
  // what followed from it. It brings the new label, while the three instalments and both payments
  // stay, though its own list holds May alone.
  expect(await owed()).toEqual([{ label: "Four à verre", due: 3, paid: 2 }]);
});

test("a credit note takes a charge back where nothing of the supplier was an asset", async () => {
  const equipment = {
    accounting_category: "immo_materiel_informatique",
    sender: { nom: "Ordi Plus" },
  };
  // Builds amounts at 20% VAT from the net: 900 gives a total of 1080, and a net below zero gives
  // a total below zero.
  const amounts = (ht: number) => ({
    montants: {
      ttc: ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
    },
  });
  const screens = await desk.invoice({ ...equipment, ...amounts(900) });
  // The category would make the screens an asset. Answering "expense" sends them to a charge
  // account instead, which the credit note must then follow.
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: screens,
    code: "immobilisation_pending",
    resolution: { action: "expense" },
  });
  const back = await desk.invoice({ ...equipment, ...amounts(600), is_avoir: true });
  // Both are read only after the credit note is in, so this also shows that its arrival leaves the
  // bill's own entry alone.
  const [[bill], [credit]] = [await desk.entriesOf(screens), await desk.entriesOf(back)];
  expect(bill?.lines).toEqual(["6063 900", "44566 180", "401 -1080"]);
  // The same accounts as the bill with the signs turned: 600 net and 120 VAT come back, and 720 is
  // taken off what the supplier is owed.
  expect(credit?.lines).toEqual(["6063 -600", "44566 -120", "401 720"]);
  // Once the purchase is an asset after all, its credit note takes that back.
  const asset = {
    label: "Écrans",
    acquisition_date: `${desk.year}-03-12`,
    acquisition_amount: 900,
    account_code: "2183",
    useful_life_months: 36,
    source_doc_id: screens,
  };
  const created = { entity: "fixed_asset", action: "CREATE", params: asset };
  const { id } = await desk.books.done("entity_action", created);
  // Creating the asset rebooks the pending credit note: 2183 replaces 6063, 44562 replaces 44566
  // and 404 replaces 401, for the same amounts.
  expect((await desk.entriesOf(back))[0]?.lines).toEqual(["2183 -600", "44562 -120", "404 720"]);
  // Without this deletion the supplier would still have an asset, and the next documents would no
  // longer test the case of plain charges.
  await desk.books.done("entity_action", { ...created, action: "DELETE", params: { id } });
  // Some print no other word than a total below zero.
  const below = await desk.invoice({ ...equipment, ...amounts(-50) });
  expect((await desk.entriesOf(below))[0]?.lines).toEqual(["6063 -50", "44566 -10", "401 60"]);
  // Others print a dash that was read as a sign.
  await desk.correct(below, amounts(50));
  expect((await desk.entriesOf(below))[0]?.lines).toEqual(["6063 50", "44566 10", "401 -60"]);
});

test("a credit note that comes with the bill of a machine takes back the machine, however small", async () => {
  // Extra facts are spread last, so a caller can add is_avoir or override any default.
  const machine = (ht: number, more = {}) =>
    desk.invoice({
      accounting_category: "immo_corporelle_materiel",
      sender: { nom: "Fours Blanc" },
      montants: {
        ttc: ht * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
      },
      ...more,
    });
  // Nobody has recorded it yet.
  await machine(6000);
  const back = await machine(400, { is_avoir: true });
  // At 400 the credit note follows the machine to 2154, with its VAT on 44562 and the supplier on
  // 404, instead of being treated as a small purchase.
  expect((await desk.entriesOf(back))[0]?.lines).toEqual(["2154 -400", "44562 -80", "404 480"]);
});

test("VAT on services billed before the books began falls due with their payment", async () => {
  // The balances agree at 1250 on each side. The 4458 line after the client holds the 200 of VAT
  // waiting on its 1200, and the one after the supplier holds the 50 waiting on its 600.
  const opening = await desk.bring("OPENING_BALANCES", {
    date_piece: `${desk.year}-01-01`,
    lignes: [
      { compte: "411", tiers_name: "Auberge", debit: 1200 },
      { compte: "4458", credit: 200 },
      { compte: "401", tiers_name: "Papeterie", credit: 600 },
      { compte: "4458", debit: 50 },
      { compte: "101", credit: 450 },
    ],
  });
  // The client pays the full 1200, so the full 200 leaves 4458 for 44571 in the payment's own
  // entry.
  const { statement, txn_id } = await desk.movement("02", 1200);
  const lignes = [{ type: "TXN", txn_id, amount: 1200 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: opening, lignes });
  await desk.approveAll();
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual([
    ...["512 1200", "411 -1200", "44571 -200", "4458 200"],
  ]);
  const [february] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-02-01`],
  );
  const params = { period_id: february?.id, form_code: "CA3" };
  // Prepared before the supplier is paid, when its 50 still waits on 4458. The list must hold
  // exactly one item, so that waiting VAT may not add a second.
  const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
  // Whose VAT waits is known: its payment brings it due, and nobody has to add it.
  expect(to_check).toEqual([expect.stringContaining("reste à déposer")]);
  // The movement is negative because money leaves the bank, but the amount matched against the
  // document is given as a positive number.
  const paid = await desk.movement("03", -600);
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: opening,
    lignes: [{ type: "TXN", txn_id: paid.txn_id, amount: 600 }],
  });
  // The supplier's 50 becomes deductible with this March payment. Only the VAT lines matter here,
  // hence the partial match.
  expect((await desk.entriesOf(paid.statement))[0]?.lines).toEqual(
    expect.arrayContaining(["44566 50", "4458 -50"]),
  );
  // February holds the client's VAT alone: a base of 1000 and a tax of 200. The 50 deducted in
  // March must leave its 32_TAXE box at 200.
  expect(
    await desk.books.rows(
      `SELECT cell_ref AS box, amount FROM form_cell_values($1, 'CA3')
       WHERE cell_ref IN ('A1_BASE_HT', '08_TAXE', '32_TAXE') ORDER BY cell_ref`,
      [february?.id],
    ),
  ).toEqual([
    { box: "08_TAXE", amount: 200 },
    { box: "32_TAXE", amount: 200 },
    { box: "A1_BASE_HT", amount: 1000 },
  ]);
});

// The first string of each row is both the test's title and the justification sent with the match;
// after the month and the category, whatever remains is the expected lines.
test.each([
  [
    "cash that is withdrawn lies in the cash box: no statement of it will ever tell",
    ...["06", "depot_especes", "512 -100", "530 100"],
  ],
  [
    "a lease's deposit, for which no invoice comes, is given back one day",
    ...["08", "immo_depot_caution", "512 -100", "275 100"],
  ],
])("%s", async (justification, month = "", category, ...lines) => {
  const { statement, txn_id } = await desk.movement(month, -100);
  const paid = { txn_id, category, justification };
  await desk.done("reconciliation_action", "MATCH_DIRECT", paid);
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual(lines);
});

test("a small purchase that was approved stays paid when it is recorded as an asset after all", async () => {
  // The bill keeps the helper's default amounts; the payment of 120 covers it and the asset is
  // later recorded at 100, its net.
  const bill = await desk.invoice({
    accounting_category: "immo_materiel_informatique",
    sender: { nom: "Écrans Sud" },
  });
  const { statement, txn_id } = await desk.movement("07", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: bill, lignes });
  // Approval has to come before the asset is created. It fixes the bill's entry on 401, and that
  // is the account the payment has to settle.
  await desk.approve(bill);
  const params = {
    label: "Écran",
    acquisition_date: `${desk.year}-03-12`,
    acquisition_amount: 100,
    account_code: "2183",
    useful_life_months: 36,
    source_doc_id: bill,
  };
  await desk.books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  // Had the payment moved to 404 along with the asset, 401 would stay open on the approved bill
  // and 404 would show a debt paid that was never booked.
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual(["512 -120", "401 120"]);
});

test("VAT that a newer version no longer reads on an approved bill falls due with its payment all the same", async () => {
  const bill = await desk.invoice({ sender: { nom: "Assurances du Midi" } });
  await desk.skipPayment(bill);
  await desk.approve(bill);
  // Writes the new reading straight into the stored extract, after approval. The || operator
  // replaces the whole "montants" key, so the detail that bore the VAT is gone.
  await desk.books.prepare(
    `UPDATE source_file SET extract_json = extract_json || '{"montants": {"ttc": 120, "has_taxes": false}}'
     WHERE id = (SELECT source_file_id FROM document WHERE id = $1)`,
    [bill],
  );
  const { statement, txn_id } = await desk.movement("10", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: bill, lignes });
  // The extract now says there is no VAT, yet 20 moves from 4458 to 44566: what waits is taken
  // from the approved entry and not from the present reading.
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual([
    ...["512 -120", "401 120", "44566 20", "4458 -20"],
  ]);
});

test("VAT on a deposit for old parts that a former version let wait falls due with the rest of its bill", async () => {
  const line = (accounting_category: string, montant_ht: number) => ({
    accounting_category,
    montant_ht,
    taux_tva: "20.00",
  });
  // The VAT of the three lines is 40 on goods, 12 on the deposit and 20 on fees, which makes 72 on
  // a net of 360 and a total of 432.
  const bill = await desk.invoice({
    montants: taxed(360),
    lignes_economiques: [
      line("achat_marchandises", 200),
      line("consignes", 60),
      line("honoraires", 100),
    ],
  });
  await desk.skipPayment(bill);
  // Recreates the former split before approval freezes it: 40 deducted at once for the goods and
  // 32 left waiting, the deposit's 12 plus the 20 on fees. The sum stays 72, so the entry still
  // balances.
  await desk.books.prepare(
    `UPDATE journal_entry_line SET debit = CASE account_code WHEN '4458' THEN 32 ELSE 40 END
     WHERE account_code IN ('4458', '44566')
       AND header_id = (SELECT id FROM journal_entry_header WHERE source_doc_id = $1)`,
    [bill],
  );
  await desk.approve(bill);
  const { statement, txn_id } = await desk.movement("08", -432);
  const lignes = [{ type: "TXN", txn_id, amount: 432 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: bill, lignes });
  // All 32 that the approved entry left on 4458 comes due, the deposit's 12 included.
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual([
    ...["512 -432", "401 432", "44566 32", "4458 -32"],
  ]);
});

test("VAT on works that a former version deducted with their bill isn't deducted once more with their payment", async () => {
  const bill = await desk.invoice({
    accounting_category: "immo_agencement",
    montants: taxed(1000),
    sender: { nom: "Maçonnerie Le Bihan" },
  });
  const asset = { label: "Cloison", acquisition_date: `${desk.year}-03-12`, account_code: "2181" };
  const params = {
    ...asset,
    acquisition_amount: 1000,
    useful_life_months: 120,
    source_doc_id: bill,
  };
  // The asset must exist before the approval below, so that the bill is booked on 2181 and 404.
  await desk.books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  await desk.skipPayment(bill);
  // Puts the VAT on 44562 as if it had been deducted with the bill, leaving nothing on 4458 for
  // the payment to release.
  await desk.books.prepare(
    `UPDATE journal_entry_line SET account_code = '44562' WHERE account_code = '4458'
       AND header_id = (SELECT id FROM journal_entry_header WHERE source_doc_id = $1)`,
    [bill],
  );
  await desk.approve(bill);
  expect((await desk.entriesOf(bill))[0]?.lines).toEqual(["2181 1000", "44562 200", "404 -1200"]);
  const { statement, txn_id } = await desk.movement("11", -1200);
  const lignes = [{ type: "TXN", txn_id, amount: 1200 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: bill, lignes });
  // Just the bank and the supplier: a VAT line here would deduct the same 200 twice.
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual(["512 -1200", "404 1200"]);
});

test("VAT on goods that the next year's return deducts isn't deducted once more with their payment", async () => {
  // These books are its own because filing December would change what later December documents do
  // in the shared ones.
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const [period] = await own.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${own.year}-12-01`],
  );
  const { declaration_id } = await own.done("fiscal_action", "PREPARE", {
    ...period,
    form_code: "CA3",
  });
  // The December return is filed before the bill of 12 December comes in, so its VAT can't enter
  // that return any more.
  await own.done("fiscal_action", "SUBMIT", { declaration_id });
  const doc_id = await own.invoice({
    date_facture: `${own.year}-12-12`,
    accounting_category: "achat_marchandises",
  });
  await own.skipPayment(doc_id);
  await own.approveAll();
  // The bill parks its 20 on 4458, and a second entry already moves it to 44566 without waiting
  // for a payment.
  expect((await own.entriesOf(doc_id)).map(({ lines }) => lines)).toEqual([
    ["607 100", "4458 20", "401 -120"],
    ["44566 20", "4458 -20"],
  ]);
  // The payment falls in January of the following year, hence the explicit year start as last
  // argument.
  const { statement, txn_id } = await own.movement(
    "01",
    -120,
    undefined,
    `${Number(own.year) + 1}-01-01`,
  );
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await own.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  // 4458 was cleared by the second entry, so the payment may carry no VAT line.
  expect((await own.entriesOf(statement)).map(({ lines }) => lines)).toEqual([
    ["512 -120", "401 120"],
  ]);
});

test("a till's closing that a former version approved is paid as then, whatever this one reads", async () => {
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z-0911",
    date_facture: `${desk.year}-09-11`,
    accounting_category: "prestation_services",
    montants: { ttc: 240, has_taxes: true, detail_ht: [{ montant_ht: 200, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  await desk.skipPayment(closing);
  await desk.approve(closing);
  // The new reading differs twice from what was approved: it says the closing was settled by bank,
  // and it finds 40 of gift cards.
  const read = {
    settlement_channel: "bank",
    lignes_economiques: [{ accounting_category: "bons_cadeaux", montant_ttc: -40 }],
  };
  // The real migration file is run, so renaming or moving it breaks this test.
  const migration = "../../../resources/database/migrations/0048_gift-cards-approved-as-unpaid.sql";
  await desk.books.beside(async () => {
    // The new reading has to be stored before the migration runs, since the case is an approved
    // closing whose extract already says something else.
    await desk.books.prepare(
      `UPDATE source_file SET extract_json = extract_json || $2::jsonb
       WHERE id = (SELECT source_file_id FROM document WHERE id = $1)`,
      [closing, JSON.stringify(read)],
    );
    await desk.books.prepare(await readFile(join(import.meta.dirname, migration), "utf8"));
  });
  const { statement, txn_id } = await desk.movement("09", 120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: closing, lignes });
  // Half of the 240 is paid, so half of its 40 of VAT falls due: 20. Neither the gift cards nor
  // the settlement by bank changes that.
  expect((await desk.entriesOf(statement))[0]?.lines).toEqual([
    ...["512 120", "411 -120", "44571 -20", "4458 20"],
  ]);
});

test("cash for a service whose month was declared counts in the next return, or on the day that is told", async () => {
  const { year, done, approve, books } = desk;
  const sell = async (numero_facture: string) => {
    const id = await desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${year}-07-17`,
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Le petit faubourg" },
      accounting_category: "prestation_services",
      montants: { ttc: 600, has_taxes: true, detail_ht: [{ montant_ht: 500, taux_tva: "20.00" }] },
    });
    await desk.skipPayment(id);
    await approve(id);
    return id;
  };
  // Three equal bills of 600 dated 17 July, sold one after the other, so that only the moment and
  // the day told for the payment set them apart.
  const [early, late, told] = [await sell("F1"), await sell("F2"), await sell("F3")];
  const pay = async (doc_id: string, more: object = {}) => {
    // A cash line has no bank movement to take a date from; unless one is passed in, the books
    // have to choose the day.
    const lignes = [{ type: "CASH", amount: 600, ...more }];
    await done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    const [entry] = await books.rows<{ day: string }>(
      "SELECT entry_date AS day FROM journal_entry_header WHERE source_doc_id = $1 AND journal_code = 'CA'",
      [doc_id],
    );
    await desk.approveAll();
    return entry?.day;
  };
  // July isn't declared yet, so the cash counts on the bill's own date.
  expect(await pay(early)).toBe(`${year}-07-17`);
  const [july] = await books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${year}-07-01`],
  );
  const { declaration_id } = await done("fiscal_action", "PREPARE", { ...july, form_code: "CA3" });
  await done("fiscal_action", "SUBMIT", { declaration_id });
  await desk.approveAll();
  // Once July is filed, an undated payment moves to the first day of the next month.
  expect(await pay(late)).toBe(`${year}-08-01`);
  // A day that is told is kept as it is, even though August was open too.
  expect(await pay(told, { date: `${year}-09-03` })).toBe(`${year}-09-03`);
  const [declared] = await books.rows("SELECT state FROM fiscal_declaration WHERE id = $1", [
    declaration_id,
  ]);
  // Neither later payment may reopen or alter the state of the filed July return.
  expect(declared).toEqual({ state: "SUBMITTED" });
});

test("VAT of a service whose bill was found after its return is deducted in the next one", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const { year, done, books } = own;
  // The order is the point: the payment is parked on 471 and approved, its month is declared, and
  // only then does the bill turn up.
  const findLate = async (month: string, isToldAnew = false) => {
    const { txn_id, statement } = await own.movement(month, -120);
    const resolution_action = "POST_TO_471";
    await done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", { txn_id, resolution_action });
    await own.approveAll();
    const [period] = await books.rows<{ period_id: string }>(
      "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
      [`${year}-${month}-01`],
    );
    const { declaration_id } = await done("fiscal_action", "PREPARE", {
      ...period,
      form_code: "CA3",
    });
    await done("fiscal_action", "SUBMIT", { declaration_id });
    // Reverses the approved entry on the movement's own day, inside the declared month, so the
    // match below books the payment anew instead of clearing 471.
    if (isToldAnew) {
      const [{ id: header_id } = {}] = await own.entriesOf(statement);
      const date_piece = `${year}-${month}-20`;
      await done("accounting_action", "REVERSE_ENTRY", { header_id, date_piece });
    }
    const doc_id = await own.invoice({ date_facture: `${year}-${month}-12` });
    const lignes = [{ type: "TXN", txn_id, amount: 120 }];
    await done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    await own.approveAll();
    const [declared] = await books.rows("SELECT state FROM fiscal_declaration WHERE id = $1", [
      declaration_id,
    ]);
    expect(declared).toEqual({ state: "SUBMITTED" });
    // Only the OD entries tied to the movement are read: the later corrections, not the bank entry
    // itself. Lines are gathered in their written order, so the comparison depends on it.
    return books.rows(
      `SELECT entry_date AS day, array_agg(account_code || ' ' || trim_scale(debit - credit) ORDER BY line_no) AS lines
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE source_txn_id = $1 AND journal_code = 'OD' GROUP BY header.id ORDER BY entry_date`,
      [txn_id],
    );
  };
  // One entry on the first day of the next month settles the supplier, clears 471 and releases the
  // VAT.
  expect(await findLate("03")).toEqual([
    { day: `${year}-04-01`, lines: ["401 120", "44566 20", "4458 -20", "471 -120"] },
  ]);
  // What was taken back bore no VAT, and left that return as it was.
  expect(await findLate("05", true)).toEqual([
    { day: `${year}-06-01`, lines: ["44566 20", "4458 -20"] },
  ]);
  // What waits on 471 belongs to its year.
  expect(await findLate("12")).toEqual([
    { day: `${year}-12-20`, lines: ["401 120", "471 -120"] },
    { day: `${Number(year) + 1}-01-01`, lines: ["44566 20", "4458 -20"] },
  ]);
});

test.each([
  ["in", "03-25"],
  ["after", "04-02"],
])(
  "a payment whose VAT was deducted %s the return of its month is taken back, and open until it is told anew",
  async (place, takenBack) => {
    const own = await openBookkeeping();
    onTestFinished(() => own.books.close());
    const { year, done, books } = own;
    // Files the March return. When it is called decides whether the deduction lies in that return
    // or comes after it.
    const file = async () => {
      const [period] = await books.rows<{ period_id: string }>(
        "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
        [`${year}-03-01`],
      );
      const form = { ...period, form_code: "CA3" };
      const { declaration_id } = await done("fiscal_action", "PREPARE", form);
      await done("fiscal_action", "SUBMIT", { declaration_id });
    };
    // Filing before the payment exists forces its VAT out of March; in the other case the return
    // is filed below, once the VAT is booked.
    if (place === "after") await file();
    const { txn_id, statement } = await own.movement("03", -120);
    const doc_id = await own.invoice({ date_facture: `${year}-03-12` });
    const lignes = [{ type: "TXN", txn_id, amount: 120 }];
    const pay = () => done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    await pay();
    // Its VAT follows once the payment is approved.
    await books.hold();
    await own.approveAll();
    if (place === "in") await file();
    const [paid] = await own.entriesOf(statement);
    // The reversal is dated 25 March, inside the declared month, or 2 April, after it, to match
    // where the VAT was deducted.
    await done("accounting_action", "REVERSE_ENTRY", {
      header_id: paid?.id,
      date_piece: `${year}-${takenBack}`,
    });
    await own.approveAll();
    // Sums account 512 over the whole books, which works because they hold a single movement. The
    // inner select also needs exactly one declaration: with two, the query would fail.
    const held = () =>
      books.rows(
        `SELECT sum(debit - credit)::int AS bank, (SELECT state FROM fiscal_declaration) AS state
       FROM journal_entry_line WHERE account_code = '512'`,
      );
    // The payment and its reversal cancel out on the bank. The state isn't compared yet at this
    // point.
    expect(await held()).toMatchObject([{ bank: 0 }]);
    await pay();
    await own.approveAll();
    // Matching the same movement again must succeed, which shows it was open, and must count it
    // once: -120, not 0 or -240.
    expect(await held()).toEqual([{ bank: -120, state: "SUBMITTED" }]);
  },
);

test("what a client had paid too much brings the VAT of a later service due once that is billed", async () => {
  const sell = (month: string, ht: number) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: `C-${month}`,
      date_facture: `${desk.year}-${month}-05`,
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Hôtel du Parc" },
      accounting_category: "prestation_services",
      montants: {
        ttc: ht * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
      },
    });
  // The client pays 1320 in October against a bill of 1200, so 120 is left over until the December
  // bill uses it up.
  const { txn_id } = await desk.movement("10", 1320);
  const pay = async (doc_id: string, amount: number) => {
    const lignes = [{ type: "TXN", txn_id, amount }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    await desk.approveAll();
  };
  await pay(await sell("10", 1000), 1200);
  await pay(await sell("12", 100), 120);
  const due = await desk.books.rows(
    `SELECT entry_date AS day, credit::int AS vat FROM journal_entry_line
     JOIN journal_entry_header header ON header.id = header_id
     WHERE source_txn_id = $1 AND account_code = '44571' ORDER BY day`,
    [txn_id],
  );
  // VAT falls due on the later of the two days: 20 October for a bill already sent when the money
  // came, 5 December for a service billed after it.
  expect(due).toEqual([
    { day: `${desk.year}-10-20`, vat: 200 },
    { day: `${desk.year}-12-05`, vat: 20 },
  ]);
});

test("VAT that the bank prints in the line of its fee comes back", async () => {
  const fee = async (month: string, libelle: string) => {
    const date_operation = `${desk.year}-${month}-20`;
    const paid = { type: "MOUVEMENT", date_operation, libelle, sens: "DEBIT", montant: 9.9 };
    const iban = "FR7630006000011234567890189";
    // The statement is built by hand, since the wording of its line is what the VAT is read from.
    const statement = await desk.bring("RELEVE_BANCAIRE", { iban, operations: [paid] });
    const [movement] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1",
      [statement],
    );
    const direct = { txn_id: movement?.id, category: "services_bancaires", justification: "Frais" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", direct);
    return (await desk.entriesOf(statement))[0]?.lines;
  };
  const printed = "COTISATION PRO HT 8,25 TVA 1,65";
  // The printed parts add up to the movement, 8.25 + 1.65 = 9.90, so the VAT is split off the fee.
  expect(await fee("10", printed)).toEqual(["512 -9.9", "627 8.25", "44566 1.65"]);
  // With 8,00 printed the parts make only 9.65. They don't explain the 9.90, so no VAT is taken
  // and the whole amount is a charge.
  expect(await fee("11", printed.replace("8,25", "8,00"))).toEqual(["512 -9.9", "627 9.9"]);
});

test.each([
  ["before", "its bill is approved"],
  ["after", "its bill was approved"],
])(
  "a repair is paid, and its VAT comes back, once its insurer's part is told %s %s",
  async (moment) => {
    // Both rows run in the same books, so the moment goes into the bill's number and the payments
    // fall in different months.
    const repair = await desk.invoice({
      numero_facture: `CL-${moment}`,
      accounting_category: "entretien_reparation",
      repair_details: { vehicle_type: "vu" },
      sender: { nom: "Carrosserie Lesage" },
      montants: taxed(6400),
    });
    if (moment === "after") {
      await desk.skipPayment(repair);
      await desk.approve(repair);
    }
    // The payment is exactly the VAT, 20% of 6400. The net is what the insurer pays to the garage
    // directly.
    const { txn_id } = await desk.movement(moment === "after" ? "09" : "08", -1280);
    const lignes = [{ type: "TXN", txn_id, amount: 1280 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: repair, lignes });
    await desk.approveAll();
    const [asked] = await desk.questionsOf(repair);
    // The question arises by itself from a payment equal to the VAT; its code is then needed to
    // answer it.
    expect(asked?.description).toContain("Seule la TVA de cette réparation est réglée");
    const told = { document_id: repair, code: asked?.code, resolution: { action: "insurer" } };
    await desk.done("document_action", "RESOLVE_BLOCKING", told);
    await desk.approveAll();
    expect(await desk.questionsOf(repair)).toEqual([]);
    // Sums over all entries of the bill and of the movement, so that one expectation serves both
    // rows however many entries each needs. Accounts that net to zero are dropped, and the
    // supplier's must be among them.
    const movements = await desk.books.rows<{ line: string }>(
      `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE source_doc_id = $1 OR source_txn_id = $2
     GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY account_code`,
      [repair, txn_id],
    );
    expect(movements.map(({ line }) => line)).toEqual([
      ...["44566 1280", "512 -1280", "615 6400", "758 -6400"],
    ]);
  },
);

test("what others paid of a repair counts in its year, after its month was declared too", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const { year, done, books } = own;
  const payLate = async (month: string) => {
    // One bill is later settled by PERSO and the other by INSURER; both are approved, and their
    // month filed, before either settlement is recorded.
    const bills = ["PERSO", "INSURER"].map(async (type) => {
      const doc_id = await own.invoice({
        numero_facture: `${type}-${month}`,
        date_facture: `${year}-${month}-12`,
        accounting_category: "entretien_reparation",
        repair_details: { vehicle_type: "vu" },
      });
      await own.skipPayment(doc_id);
      return { type, doc_id };
    });
    const told = await Promise.all(bills);
    await own.approveAll();
    const [period] = await books.rows<{ period_id: string }>(
      "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
      [`${year}-${month}-01`],
    );
    const form = { ...period, form_code: "CA3" };
    const { declaration_id } = await done("fiscal_action", "PREPARE", form);
    await done("fiscal_action", "SUBMIT", { declaration_id });
    for (const { type, doc_id } of told) {
      const lignes = [{ type, amount: 120 }];
      await done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    }
    // Sorted by label, so the expected days stand in the order of the labels and not of time.
    const entries = await books.rows<{ day: string }>(
      `SELECT entry_date AS day FROM journal_entry_header
       WHERE source_doc_id = ANY ($1) AND journal_code = 'OD' ORDER BY label`,
      [told.map(({ doc_id }) => doc_id)],
    );
    return entries.map(({ day }) => day);
  };
  // After November is filed, both settlements move to the first day of December, still in the same
  // year.
  expect(await payLate("11")).toEqual([`${year}-12-01`, `${year}-12-01`]);
  // After December is filed, the next open month lies in another year, so the two part: one keeps
  // the bill's day, 12 December, and the other goes to 1 January.
  expect(await payLate("12")).toEqual([`${year}-12-12`, `${Number(year) + 1}-01-01`]);
});
