/*
 * Drives a bookkeeping end to end: a paper is brought in, a blocking question about it is
 * answered, and then the paper or a related one is corrected. What is checked is whether the
 * answer still holds, which shows in the codes of the open questions, the stage of the piece and
 * its journal lines. All tests share one `desk`, so papers of earlier tests stay in the books
 * unless a test removes them. Days, partners, numbers and sums therefore differ from test to test,
 * and a new test should not reuse them, or its pieces may be taken for doubles.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

/**
 * Assigned only in `beforeAll`, whereas the tables of `test.each` are built while the tests are
 * collected. A table row must therefore not call `on` or anything else that reads `desk`; that has
 * to wait for the test's body.
 */
let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const us = { nom: "Atelier Lumen" };
/**
 * Everything is taxed at 20 %: `taxed(1000)` has a net sum of 1000 and a total of 1200.
 */
const taxed = (ht: number) => ({
  montants: {
    ttc: ht * 1.2,
    has_taxes: true,
    detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
  },
});
const untaxed = (ttc: number) => ({
  montants: { ttc, has_taxes: false, detail_ht: [], montant_non_taxable: 0 },
});
const on = (day: string) => ({ date_facture: `${desk.year}-${day}` });
/**
 * `more` is spread last, so it can replace the sum or the category as well as add a
 * `settlement_channel`.
 */
const ticket = (day: string, ttc: number, more: object = {}) =>
  desk.bring("FRAIS", {
    date_frais: `${desk.year}-${day}`,
    emetteur: "Café de la Gare",
    ...untaxed(ttc),
    accounting_category: "postaux",
    ...more,
  });

/**
 * Gives the codes in the order of the questions, so a `toEqual` on the result also proves that
 * nothing else is asked.
 */
const codesOf = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);
/**
 * Lines of all entries of a piece in one flat list, each written as account and signed sum: "401
 * -400" is a credit of 400.
 */
const linesOf = async (id: string) => (await desk.entriesOf(id)).flatMap(({ lines }) => lines);

/**
 * Expects the question to be open before it answers. Calling this a second time for the same code
 * thus proves that the question came back after the correction.
 */
async function answer(document_id: string, code: string, action: string) {
  expect(await codesOf(document_id)).toContain(code);
  const resolution = { action };
  await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
}

const remove = (id: string) =>
  desk.books.done("entity_action", { entity: "document", action: "DELETE", params: { id } });

/**
 * Books a movement straight to a category, with no paper behind it.
 */
const explain = (txn_id: string, category: string) =>
  desk.done("reconciliation_action", "MATCH_DIRECT", {
    txn_id,
    category,
    justification: "Relevé",
  });

/** An invoice as it was misread, what was answered, what was put right, and what is asked then. */
test.each<[string, object, [string, string], object, string]>([
  [
    "small equipment that was dear",
    { accounting_category: "immo_corporelle_materiel", ...taxed(600) },
    ["immobilisation_pending", "expense"],
    taxed(6000),
    "immobilisation_pending",
  ],
  [
    "the VAT of a country that it doesn't come from",
    { sender: { nom: "Foto", country_code: "DE" }, ...untaxed(400) },
    ["tva_treatment_undetermined", "usual"],
    { sender: { nom: "Foto", country_code: "FR" }, ...taxed(400) },
    "no_match",
  ],
  [
    "a date that lies in another year to come",
    { date_facture: "2198-01-01" },
    ["date_future", "confirmed"],
    { date_facture: "2199-01-01" },
    "date_future",
  ],
])("an answer on %s is asked again", async (_, misread, [code, action], correction, next) => {
  // `misread` comes last so that its category or its date wins over the defaults; the case of the
  // future date depends on that.
  const id = await desk.invoice({ ...on("03-12"), accounting_category: "postaux", ...misread });
  await answer(id, code, action);
  expect(await codesOf(id)).not.toContain(code);
  await desk.correct(id, correction);
  // In the first and third case this is the same code as before: "expense" was said of 600 and not
  // of 6000, and "confirmed" of 2198 and not of 2199.
  expect(await codesOf(id)).toContain(next);
});

test("what was told of VAT abroad goes with the country and the goods that it was told of", async () => {
  // The company is the sender here, so the country that matters for VAT is the buyer's.
  const sale = (nom: string, country_code: string, accounting_category = "vente_marchandises") => ({
    numero_facture: nom,
    ...on("04-10"),
    sender: us,
    receiver: { nom, country_code },
    accounting_category,
    ...untaxed(300),
  });
  const operationOf = async (id: string) => {
    // An aggregate without GROUP BY returns one row even if nothing is booked, and `max` passes
    // over lines without the key. The result is null when no line carries an operation.
    const [told] = await desk.books.rows<{ operation: string | null }>(
      `SELECT max(fiscal_metadata->>'type_operation_tva') AS operation FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id WHERE source_doc_id = $1`,
      [id],
    );
    return told?.operation;
  };
  const code = "tva_treatment_undetermined";
  // The first sale changes only its country, the second only its category. Either change alone has
  // to bring the question back.
  for (const [nom, misread, correction, operation] of [
    ["Musée", sale("Musée", "BE"), sale("Musée", "CH"), "export_hors_ue"],
    [
      "Halle",
      sale("Halle", "BE", "prestation_services"),
      sale("Halle", "BE"),
      "livraison_intracom",
    ],
  ] as const) {
    const id = await desk.bring("FACTURE_CLIENT", misread);
    await answer(id, code, "usual");
    expect(await codesOf(id), nom).not.toContain(code);
    await desk.correct(id, correction);
    // The same answer, "usual", now leads to another operation, because it is applied to the
    // corrected country or goods.
    await answer(id, code, "usual");
    expect(await operationOf(id)).toBe(operation);
  }
  // Building work without VAT would be owed by its buyer.
  const bill = { ...on("04-11"), accounting_category: "postaux", ...untaxed(400) };
  const id = await desk.invoice({ ...bill, sender: { nom: "Bau", country_code: "DE" } });
  await answer(id, code, "usual");
  // While the supplier is German, "usual" books VAT on accounts starting with 445, although the
  // bill itself shows none.
  expect((await linesOf(id)).join()).toMatch(/445/);
  await desk.correct(id, { sender: { nom: "Bau", country_code: "FR" } });
  // The exact list matters: with a French supplier no 445 line may be left over from the withdrawn
  // answer.
  expect(await linesOf(id)).toEqual(["626 400", "401 -400"]);
});

test("who owes the VAT stands among the data, where the answer can be taken back", async () => {
  const bill = { ...on("04-12"), accounting_category: "postaux", ...untaxed(400) };
  const id = await desk.invoice({ ...bill, sender: { nom: "Post", country_code: "DE" } });
  await answer(id, "tva_treatment_undetermined", "usual");
  const { source_file: shown } = await desk.books.done("database_document", { id });
  // The answer is written into the extracted data as `reverse_charge`, beside what was read from
  // the paper.
  expect(shown).toMatchObject({ extract_json: { reverse_charge: true } });
  await desk.books.done("entity_action", {
    entity: "source_file",
    action: "PATCH",
    params: {
      id: Object(shown).id,
      patch: { extract_json: { reverse_charge: false } },
      known: { extract_json: { reverse_charge: true } },
    },
  });
  // Patching that field to false withdraws the answer, so the question is open again.
  expect(await codesOf(id)).toContain("tva_treatment_undetermined");
});

test.each([
  ["a deposit that was misread", 1000, 4000, "deduct", { 401: -3600, 4091: -1000, 607: 4000 }],
  ["an invoice that was misread", 1000, 3000, "deducted", { 401: -3600, 4091: -1000, 607: 4000 }],
])("%s: what the invoice takes off follows", async (name, deposit, ht, action, expected) => {
  // The case's name serves as the supplier's name, which keeps the deposit of one case away from
  // the invoice of the other.
  const piece = (number: string, day: string, amount: number) => ({
    numero_facture: number,
    ...on(day),
    sender: { nom: name },
    receiver: us,
    accounting_category: "achat_marchandises",
    ...taxed(amount),
  });
  // With "deduct" the deposit is misread (10 instead of 1000) and the invoice still shows the full
  // 4000; 4800 less 1200 leaves 3600 owed. With "deducted" the invoice is misread (30,000 instead
  // of 3000) and its sum is already net of the deposit: 3600 is owed as printed, and the purchase
  // is 3000 + 1000 = 4000.
  const isDeposit = action === "deduct";
  const paid = await desk.bring("ACOMPTE_FOURNISSEUR", piece("A", "05-01", isDeposit ? 10 : 1000));
  const id = await desk.bring("FACTURE_FOURNISSEUR", piece("B", "05-20", isDeposit ? ht : 30_000));
  await answer(id, "advance_to_deduct", action);
  await desk.correct(isDeposit ? paid : id, taxed(isDeposit ? deposit : ht));
  // Turns "607 4000" into a key and a value, both strings, which is why the expected sums are made
  // strings too. If an account had two lines, only the last would be kept.
  const amounts = Object.fromEntries((await linesOf(id)).map((line) => line.split(" ")));
  expect(amounts).toMatchObject(
    Object.fromEntries(Object.entries(expected).map(([account, sum]) => [account, `${sum}`])),
  );
  // Without its deposit the invoice has nothing to take off, so account 4091 must vanish from its
  // lines.
  await remove(paid);
  expect((await linesOf(id)).join()).not.toContain("4091");
});

test("a piece that was put aside for another one comes back when that says something else", async () => {
  const bill = (day: string, ttc: number, numero_facture: string) =>
    desk.invoice({
      numero_facture,
      ...on(day),
      sender: { nom: "Grossiste" },
      ...untaxed(ttc),
      accounting_category: "postaux",
    });
  const misread = await bill("06-01", 131, "G-2");
  const double = await bill("06-01", 131, "G-2");
  await answer(double, "duplicate_suspect", "reject");
  // A correction that leaves number, day and sum alone gives no reason to bring the double back.
  await desk.correct(misread, { description: "Timbres" });
  expect(await desk.stageOf(double)).toBe("rejected");
  // Now the numbers differ, G-1 against G-2, and the rejected piece is booked again without anyone
  // asking for it.
  await desk.correct(misread, { numero_facture: "G-1" });
  expect(await linesOf(double)).toEqual(["626 131", "401 -131"]);

  const listed = await bill("06-10", 301, "G-3");
  await bill("06-11", 202, "G-4");
  // 301 + 202 = 503, so this bill looks like a list of the two before it.
  const list = await bill("06-12", 503, "G-5");
  await answer(list, "bills_listed", "reject");
  // With 31 instead of 301 the two make 233, and 495 even with both bills of 131 from above, so
  // nothing adds up to 503 any more.
  await desk.correct(listed, untaxed(31));
  expect(await linesOf(list)).toEqual(["626 503", "401 -503"]);
});

test("a piece that comes back keeps what was answered to other questions", async () => {
  const bill = (numero_facture: string) =>
    desk.invoice({
      numero_facture,
      ...on("06-20"),
      sender: { nom: "Druck Kiel", country_code: "DE" },
      accounting_category: "postaux",
      ...untaxed(numero_facture === "P-1" ? 151 : 152),
    });
  const misread = await bill("P-1");
  const double = await bill("P-2");
  // Given before the piece is put aside, so this answer has to outlast both the rejection and the
  // return.
  await answer(double, "tva_treatment_undetermined", "exempt");
  // Number and sum have to change together, since `bill` gave the two pieces different ones; only
  // now do they look alike.
  await desk.correct(misread, { numero_facture: "P-2", ...untaxed(152) });
  await answer(double, "duplicate_suspect", "reject");
  await desk.correct(misread, { numero_facture: "P-1", ...untaxed(151) });
  expect(await codesOf(double)).toContain("no_match");
});

test("a statement that was put aside comes back when the other one tells other days", async () => {
  const statement = (month: string) => ({
    iban: "FR7610107001011234567890129",
    operations: ["02", "28"].map((day) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-${month}-${day}`,
      libelle: "Carte",
      sens: "DEBIT",
      montant: 50,
    })),
  });
  // Both statements have the same account, days and sums, which is what makes the second a
  // suspected duplicate.
  const misread = await desk.bring("RELEVE_BANCAIRE", statement("07"));
  const double = await desk.bring("RELEVE_BANCAIRE", statement("07"));
  await answer(double, "bank_statement_duplicate", "reject");
  expect(await desk.stageOf(double)).toBe("rejected");
  await desk.correct(misread, statement("08"));
  // Only the question about its unexplained movements is left: they count again, and the duplicate
  // is no longer asked about.
  expect(await codesOf(double)).toEqual(["unreconciled_outflow"]);
});

test("two pieces kept side by side are no answer about a third one", async () => {
  const bill = (number: string, ttc: number) =>
    desk.invoice({
      numero_facture: number,
      ...on("07-01"),
      sender: { nom: "Imprimeur" },
      ...untaxed(ttc),
      accounting_category: "postaux",
    });
  await bill("I-1", 141);
  await bill("I-2", 142);
  const id = await bill("I-1", 141);
  await answer(id, "duplicate_suspect", "keep");
  expect(await codesOf(id)).not.toContain("duplicate_suspect");
  // "keep" was said about the first I-1 of 141. Now the piece equals I-2 of 142, a pair that
  // nobody has judged.
  await desk.correct(id, { numero_facture: "I-2", ...untaxed(142) });
  expect(await codesOf(id)).toContain("duplicate_suspect");
  // Misread, or corrected by its sender.
  await desk.correct(id, untaxed(124));
  expect(await codesOf(id)).toContain("number_used_twice");
});

test("who keeps two receipts is still asked about a payment that counts already", async () => {
  // Paid by the manager personally, so this receipt is settled without the bank movement of the
  // same sum that follows.
  await ticket("08-20", 300, { settlement_channel: "manager_personal_455" });
  const { txn_id } = await desk.movement("08", -300);
  await desk.done("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason: "Perdue" });
  const second = await ticket("08-20", 300);
  await answer(second, "duplicate_suspect", "keep");
  // "keep" settles whether the receipts are doubles, but not whether the 300 was already counted,
  // so exactly that one question remains.
  expect(await codesOf(second)).toEqual(["payment_counted"]);
});

test("a missing receipt that was left aside hides no charge that counts twice", async () => {
  const bill = { numero_facture: "S-1", ...on("09-01"), accounting_category: "assurance" };
  const id = await desk.invoice({ ...bill, sender: { nom: "Assureur" }, ...untaxed(310) });
  await desk.skipPayment(id);
  await desk.approve(id);
  const operations = [12, 310].map((montant) => ({
    type: "MOUVEMENT",
    date_operation: `${desk.year}-09-20`,
    libelle: `Carte ${montant}`,
    sens: "DEBIT",
    montant,
  }));
  const iban = "FR7630006000011234567890189";
  const statement = await desk.bring("RELEVE_BANCAIRE", { iban, operations });
  // Sorting by `extract_index` yields the movements in the order of `operations`, 12 before 310.
  const [small, large] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [statement],
  );
  const waiting = { txn_id: small?.id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", waiting);
  await desk.done("document_action", "SKIP_BLOCKING", {
    document_id: statement,
    code: "unreconciled_outflow",
  });
  // Both skips come before the large movement is explained, so the later question has to get past
  // a statement whose gaps were left aside.
  await desk.done("document_action", "SKIP_BLOCKING", {
    document_id: statement,
    code: "supporting_document_missing",
  });
  // Same sum and category as the approved bill S-1, so the insurance would be charged a second
  // time.
  await explain(large?.id ?? "", "assurance");
  expect(await codesOf(statement)).toContain("charge_counted_twice");
});

test("a paper keeps nothing of what it was first read as", async () => {
  const statement = {
    iban: "FR7630006000011234567890189",
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: `${desk.year}-10-20`,
        libelle: "Virement",
        sens: "DEBIT",
        montant: 45,
      },
    ],
  };
  const payslip = {
    periode: `${desk.year}-10-31`,
    employe: "Léo Roux",
    salaire_brut: 2000,
    cotisations_patronales: 800,
    prelevement_source: 0,
    net_a_payer: 1500,
  };
  // The last argument names who acts: the paper is read anew by the "LLM" and not corrected by a
  // person.
  const read = (document_id: string, nature: string, extract_json: object) =>
    desk.done("document_action", "ANNOTATE", { document_id, nature, extract_json }, "LLM");
  const settlements = (id: string) =>
    desk.books.rows("SELECT 1 FROM reconciliation_item WHERE doc_id = $1", [id]);
  for (const settlement_channel of ["company_cash_530", "manager_personal_455"]) {
    const first = await ticket("10-20", 1500, { settlement_channel });
    // Cash or the manager's account settles the receipt at once, which makes two entries for one
    // paper.
    expect(await desk.entriesOf(first)).toHaveLength(2);
    await read(first, "RELEVE_BANCAIRE", statement);
    expect(await linesOf(first)).toEqual([]);
    expect(await settlements(first)).toEqual([]);
    // The next ticket has the same day and sum, so the first must be gone before it arrives.
    await remove(first);

    const second = await ticket("10-20", 1500, { settlement_channel });
    await read(second, "BULLETIN_PAIE", payslip);
    // The payslip's net pay is 1500, just what the ticket cost, so a leftover settlement would fit
    // it exactly. It must still ask for its payment.
    expect(await codesOf(second)).toContain("no_match");
    expect(await settlements(second)).toEqual([]);
    await remove(second);
  }
});

test("a receipt that was paid by card after all is paid once", async () => {
  const id = await ticket("11-20", 60, { settlement_channel: "company_cash_530" });
  const { txn_id } = await desk.movement("11", -60);
  const lignes = [{ type: "TXN", txn_id, amount: 60 }];
  const { group_id } = await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: id,
    lignes,
  });
  // Once the bank movement pays the receipt, the cash line on 530 has to go, or the 60 would be
  // paid twice.
  expect(await linesOf(id)).toEqual(["626 60", "401 -60"]);
  const reason = "Erreur";
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason });
  // Cancelling the group brings the payment in cash back; `arrayContaining` leaves the other lines
  // open.
  expect(await linesOf(id)).toEqual(expect.arrayContaining(["530 -60"]));
});

test("invoices stay the company's own when its name is put right", async () => {
  const id = await desk.invoice({ numero_facture: "N-1", ...on("12-01") });
  const before = await linesOf(id);
  await desk.books.done("init_company", { siren: "123456789", name: "Atelier Lumen et fils" });
  expect(await linesOf(id)).toEqual(before);
  const next = await desk.invoice({ numero_facture: "N-2", ...on("12-02") });
  expect(await codesOf(next)).not.toContain("orientation_undetermined");
  // Who takes the name that it gave up is somebody else.
  const [sender, receiver] = [us, { nom: "Atelier Lumen et fils" }];
  // The sender now bears the company's former name and the receiver its present one. The invoice
  // must be booked like N-1, with the former name treated as another party's.
  const other = await desk.invoice({ numero_facture: "N-3", ...on("12-03"), sender, receiver });
  expect(await codesOf(other)).not.toContain("orientation_undetermined");
  expect(await linesOf(other)).toEqual(before);
});

test("what former versions kept of questions and answers goes on counting", async () => {
  const data = { ...on("02-01"), sender: { nom: "Ancien" }, accounting_category: "postaux" };
  await desk.invoice({ numero_facture: "V-1", ...data });
  const double = await desk.invoice({ numero_facture: "V-1", ...data });
  // Stores the answer as a bare string, with no note of which pieces it was about. `||` merges
  // only the top level, so any `answers` object already there is replaced whole.
  await desk.books.prepare(
    `UPDATE document SET metadata = metadata || '{"answers": {"duplicate_suspect": "keep"}}' WHERE id = $1`,
    [double],
  );
  // "v 1" is still taken for the number V-1, so the correction has the piece judged again without
  // giving the old answer a reason to lapse.
  await desk.correct(double, { numero_facture: "v 1" });
  expect(await codesOf(double)).toEqual(["no_match", "accounting_validation_pending"]);

  await desk.bring("ACOMPTE_FOURNISSEUR", {
    numero_facture: "V-2",
    ...data,
    receiver: us,
    ...taxed(50),
  });
  const id = await desk.invoice({ numero_facture: "V-3", ...data });
  // Removes the `about` key from each open question, so the answer below has to work without
  // knowing which deposit was meant.
  await desk.books.prepare(
    `UPDATE document SET blocking_reasons =
       (SELECT jsonb_agg(question - 'about') FROM jsonb_array_elements(blocking_reasons) AS question)
     WHERE id = $1`,
    [id],
  );
  await answer(id, "advance_to_deduct", "deduct");
  // The deposit of 50 net, 60 with VAT, is found all the same and taken off at its net sum.
  expect(await linesOf(id)).toContain("4091 -50");
});
