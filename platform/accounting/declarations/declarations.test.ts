/*
 * Runs tax returns through their whole life on one set of books: prepared, filed, settled,
 * corrected, outdated and prepared again. The tests share one desk and build on each other in
 * order, so entries, answers and filed returns from one test are the starting point of the next.
 * Requests go through the desk's actions, and the results are read back from the database or from
 * the PDF on disk. The expected amounts follow from the few papers brought in at the start, so a
 * change to one of those moves figures in several tests.
 */
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { companyFiguresSql } from "../../../renderer/session/start/figures-sql";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { taxed } from "../testing/monthly-papers";
import { correlationOf, undo } from "../testing/recorder";

let desk: Bookkeeping;
/**
 * Maps names such as "TVA 03" or "EXERCICE 12", the type and the month of the last day, to period
 * ids.
 */
const periods = new Map<string, string>();

const us = { nom: "Atelier Lumen" };

beforeAll(async () => {
  desk = await openBookkeeping();
  // With quarterly VAT, the papers from February and March fall into one return, "TVA 03", while
  // the June sale stays out of it.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  // Only periods that end in the desk's year are taken, since the name holds no year and two years
  // would overwrite each other in the map.
  const found = await desk.books.rows<{ id: string; name: string }>(
    `SELECT id, type || ' ' || to_char(end_date, 'MM') AS name FROM period
     WHERE extract(year FROM end_date) = $1`,
    [Number(desk.year)],
  );
  for (const { id, name } of found) periods.set(name, id);

  // A negative net amount becomes a credit note with a positive amount: -500 is brought as an
  // AVOIR_CLIENT of 500.
  const sale = (numero_facture: string, day: string, ht: number) =>
    desk.bring(ht < 0 ? "AVOIR_CLIENT" : "FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${desk.year}-${day}`,
      accounting_category: "vente_marchandises",
      montants: taxed(Math.abs(ht)),
      sender: us,
      receiver: { nom: "Boutique Clarté" },
    });
  const purchase = (nom: string, day: string, accounting_category: string, more: object) =>
    desk.bring("FACTURE_FOURNISSEUR", {
      numero_facture: `${nom} ${day}`,
      date_facture: `${desk.year}-${day}`,
      accounting_category,
      sender: { nom },
      receiver: us,
      ...more,
    });
  // The first quarter's VAT at 20 % comes from these papers: 1000 on the sale less 100 on the
  // credit note leaves 900 collected, and the 2385 of goods gives 477 to deduct.
  await sale("F-1", "02-10", 5000);
  await sale("A-1", "02-20", -500);
  await purchase("Verrerie du Nord", "03-02", "achat_marchandises", { montants: taxed(2385) });
  // The foreign supplier charges no VAT, so the buyer owes 20 on the 100 and deducts the same 20.
  // It changes both sides of the return but not what is payable: 900 + 20 - 477 - 20 = 423.
  await purchase("Pixelwerk GmbH", "03-05", "abonnement_logiciel", {
    sender: { nom: "Pixelwerk GmbH", country_code: "DE" },
    intra_eu: true,
    reverse_charge: true,
    montants: { ttc: 100, has_taxes: false },
  });
  // This sale and the insurance below lie outside the first quarter and serve the annual forms.
  // Together with the quarter's papers they give a profit of 4500 + 120,000 - 2385 - 100 - 20,015
  // = 102,000.
  await sale("F-2", "06-10", 120_000);
  await purchase("Assureur", "07-01", "assurance", {
    montants: { ttc: 20_015, has_taxes: false },
  });
});
afterAll(() => desk.books.close());

const period = (name: string) => periods.get(name) ?? "";
const prepare = (name: string, form_code: string, regenerate = false) =>
  desk.call("fiscal_action", "PREPARE", { period_id: period(name), form_code, regenerate });

/**
 * Reads the declaration afresh at each call, so a test can compare its state before and after an
 * action. The left join keeps a declaration that has no file, and an unknown id throws instead of
 * letting a later expectation fail on undefined.
 */
async function stored(id: unknown) {
  const [row] = await desk.books.rows<{
    state: string;
    payable: number;
    payload_json: Record<string, Record<string, { amount: number }>>;
    storage_url: string;
  }>(
    `SELECT state, payable, payload_json, storage_url FROM fiscal_declaration declaration
     LEFT JOIN source_file ON source_file.id = source_file_id WHERE declaration.id = $1`,
    [id],
  );
  if (!row) throw new Error("no declaration");
  return row;
}

test("nothing is declared while an entry waits, nor before its time", async () => {
  // The papers from the setup haven't been approved yet, and this refusal depends on it. The next
  // test approves them first.
  expect(await prepare("TVA 03", "CA3")).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("attend votre validation"),
  });
  // Looked at all the same, it doesn't pass for a return of nothing.
  const nothing = await desk.books.rows(
    "SELECT 1 FROM form_cell_values($1, 'CA3') WHERE cell_ref = 'neant' AND amount = 1",
    [period("TVA 03")],
  );
  expect(nothing).toEqual([]);
  // The period that holds today isn't over, so its return can't be prepared yet; the message tells
  // from which day it can.
  const [running] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND current_date BETWEEN start_date AND end_date",
  );
  const early = { period_id: running?.id, form_code: "CA3" };
  expect(await desk.call("fiscal_action", "PREPARE", early)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("à partir du"),
  });
  expect(await prepare("TVA 03", "2572")).toMatchObject({ status: "ERROR" });
});

test("the quarter's VAT is prepared, filed, settled and corrected", async () => {
  await desk.approveAll();
  const answer = await prepare("TVA 03", "CA3");
  const { declaration_id, presentation } = answer;
  // The quarter ends in March, so the due date must fall in April.
  expect(answer).toMatchObject({ payable: 423, due_date: expect.stringMatching(/-04-/) });
  expect(presentation).toMatchObject({ action: "open_declarations", form_code: "CA3" });
  const first = await stored(declaration_id);
  expect(first).toMatchObject({ state: "PREPARED", payable: 423 });
  // Looks up the address again at each call and reads the file from disk, so it shows what the
  // declaration points to at that moment.
  const printed = async () => {
    const { storage_url } = await stored(declaration_id);
    return readFile(join(desk.books.folder, storage_url));
  };
  // These bytes are the reference for the rest of the test: a new preparation must change them and
  // an undo must bring them back.
  const paper = await printed();
  expect((await PDFDocument.load(paper)).getPageCount()).toBeGreaterThan(0);

  // What is prepared again is the same return, wherever its former paper was named.
  const again = await desk.done("fiscal_action", "UPSERT_INPUTS", {
    period_id: period("TVA 03"),
    form_code: "CA3",
    inputs: [{ cell_ref: "5B_TAXE", amount: 500 }],
  });
  const { storage_url } = first;
  // The 500 added by hand raises the 423 to 923, while the address stays the one of the first
  // preparation.
  expect(await stored(declaration_id)).toMatchObject({ payable: 923, storage_url });
  expect(paper.equals(await printed())).toBe(false);
  const named = { name: "declaration-artifact", params: { path: first.storage_url } };
  expect((await desk.books.done("view", named)).rows).toMatchObject([{ declaration_id }]);
  // Taken back, it has its paper again.
  expect(await undo(desk.books, correlationOf(again))).toMatchObject({ status: "OK" });
  // The whole row is compared, so the undo has to restore the payload and the address as well as
  // the payable amount.
  expect(await stored(declaration_id)).toEqual(first);
  expect(paper.equals(await printed())).toBe(true);
  // Whoever deleted it prints it again.
  await rm(join(desk.books.folder, first.storage_url));
  await prepare("TVA 03", "CA3");
  expect((await printed()).length).toBeGreaterThan(0);
  const outflows = async () => {
    const projection = await desk.done("treasury_action", "PROJECT", {});
    return (projection.annual_summary as { total_outflows: number }).total_outflows;
  };
  // Taken before the return is filed, to be compared with the projection afterwards. Filing alone
  // mustn't remove the VAT from the money still expected to go out.
  const expected = await outflows();
  // The wrong date has to be tried before the real filing, because a second SUBMIT is refused for
  // being already filed, whatever its date.
  const mistyped = { declaration_id, submitted_at: "2020-04-12" };
  expect(await desk.call("fiscal_action", "SUBMIT", mistyped)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("vérifiez la date"),
  });
  const filed = await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  // It is filed, not paid.
  expect(await outflows()).toBe(expected);
  expect(filed.message).toContain("n’envoie rien");
  expect(filed.message).toContain("payez");
  expect(await desk.call("fiscal_action", "SUBMIT", { declaration_id })).toMatchObject({
    status: "ERROR",
    message: "Cette déclaration est déjà déposée",
  });
  // Everything was approved before the filing, so the pending lines are the ones that the filing
  // wrote. They clear 900 and 20 of VAT due against 497 to deduct, and leave 423 owed on 44551;
  // debits are positive, and the four lines add up to zero.
  const entries = await desk.books.rows(
    `SELECT account_code || ' ' || trim_scale(debit - credit) AS line
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'PENDING' ORDER BY account_code`,
  );
  expect(entries.map((entry) => Object.values(entry)[0])).toEqual([
    ...["4452 20", "44551 -423", "44566 -497", "44571 900"],
  ]);
  await desk.approveAll();

  // A filed return isn't prepared again by default. Only the regenerate flag starts a correction,
  // which is a declaration with its own id beside the filed one.
  expect(await prepare("TVA 03", "CA3")).toMatchObject({ status: "ERROR" });
  const correction = await prepare("TVA 03", "CA3", true);
  expect(correction.declaration_id).not.toBe(declaration_id);
  // The settlement entry approved just before doesn't reduce the VAT that the correction declares.
  expect(await stored(correction.declaration_id)).toMatchObject({ payable: 423 });
  // A function, since the same question is asked before and after the payment.
  const left = async () =>
    (
      await desk.books.rows<{ left: number }>(
        "SELECT left_to_pay(filed) AS left FROM fiscal_declaration filed WHERE id = $1",
        [correction.declaration_id],
      )
    )[0]?.left;
  // Who noted the first one by mistake has paid nothing with it.
  expect(await left()).toBe(423);
  expect(correction.to_check).toContainEqual(expect.stringMatching(/423.€ .* ne sont pas payés/));
  // The payment is dated in April, after the quarter's end, and still counts for the quarter's
  // return through account 44551.
  const payment = await desk.bring("OD", {
    type_od: "autre",
    date_piece: `${desk.year}-04-24`,
    libelle: "TVA payée",
    lignes: [
      { compte: "44551", debit: 423 },
      { compte: "512", credit: 423 },
    ],
  });
  await desk.approve(payment);
  expect(await left()).toBe(0);
  // The start page still asks to file the correction, but shows nothing to pay for it.
  const [onStart] = await desk.books.rows<{ tva_payable: number | null }>(companyFiguresSql());
  expect(onStart).toMatchObject({ tva_step: "FILE", tva_payable: 0 });
  const corrected = await desk.done("fiscal_action", "SUBMIT", {
    declaration_id: correction.declaration_id,
  });
  // It asks for no more than what was paid before.
  expect(corrected.message).not.toContain("payez");
  // Filing the correction archives the first declaration and gives the new one the state RECTIFIED
  // instead of SUBMITTED.
  expect(await stored(declaration_id)).toMatchObject({ state: "ARCHIVED" });
  expect(await stored(correction.declaration_id)).toMatchObject({ state: "RECTIFIED" });
});

test("the year goes on to its tax and its annual return", async () => {
  const tax = await prepare("IS_SOLDE 12", "2572");
  // The profit of 102,000 is taxed at 15 % up to 42,500 and at 25 % above: 6375 + 14,875 = 21,250.
  // Nobody has answered the question about the reduced rate yet, so it is applied and reported
  // among the remarks.
  expect(await stored(tax.declaration_id)).toMatchObject({ payable: 21_250 });
  expect(tax.to_check).toContainEqual(expect.stringContaining("15\u00a0%"));

  const annual = await prepare("EXERCICE 12", "LIASSE_RSI");
  expect(annual.presentation).toMatchObject({
    params: { visible_forms: expect.arrayContaining(["2033A", "2033B"]) },
  });
  // Small companies tell nothing of their value added.
  expect(annual.presentation).not.toMatchObject({
    params: { visible_forms: expect.arrayContaining(["2033E"]) },
  });
  const { payload_json } = await stored(annual.declaration_id);
  // The annual return shows the same 102,000 that the tax was computed from.
  expect(payload_json["2033B"]?.["370"]?.amount).toBe(102_000);

  // A credit note that comes late changes what was filed.
  const late = await desk.bring("AVOIR_CLIENT", {
    numero_facture: "T-1",
    date_facture: `${desk.year}-03-20`,
    sender: us,
    receiver: { nom: "Tard" },
    accounting_category: "vente_marchandises",
    montants: taxed(100),
  });
  await desk.approve(late);
  const states = await desk.books.rows<{ form_code: string; state: string }>(
    `SELECT form_code, state FROM fiscal_declaration
     WHERE state <> 'ARCHIVED' ORDER BY form_code`,
  );
  // One approved entry dated in March outdates the quarter's VAT, the year's tax and the annual
  // return alike, whether they were filed or only prepared.
  expect(states).toEqual([
    { form_code: "2572", state: "NEEDS_REVISION" },
    { form_code: "CA3", state: "NEEDS_REVISION" },
    { form_code: "LIASSE_RSI", state: "NEEDS_REVISION" },
  ]);
  expect((await prepare("TVA 03", "CA3")).message).toContain("rectificative");
  const corrected = await prepare("TVA 03", "CA3", true);
  const { to_check, declaration_id } = corrected;
  // The late credit note of 100 takes back 20 of VAT, so 423 becomes 403. As 423 was already paid,
  // 20 is now owed to the company.
  expect(await stored(declaration_id)).toMatchObject({ payable: 403 });
  // Asking for the remarks later must give the same list as the preparation did.
  const now = await desk.done("fiscal_action", "LIST_REMARKS", { declaration_id });
  expect(now).toMatchObject({ to_check });
  expect(to_check).toContainEqual(expect.stringMatching(/20.€ vous sont dus/));
  const { presentation } = await desk.books.done("workflow_status", {
    period_id: period("TVA 03"),
  });
  // A negative amount left to pay means money due back to the company: 403 - 423 = -20.
  const told = { id: corrected.declaration_id, left_to_pay: -20 };
  expect(presentation).toHaveProperty(
    "inventory.declarations",
    expect.arrayContaining([expect.objectContaining(told)]),
  );
  // Both annual forms were outdated by the credit note and are prepared again, so that the next
  // steps start from current figures: a profit of 101,900.
  await prepare("IS_SOLDE 12", "2572");
  await prepare("EXERCICE 12", "LIASSE_RSI");

  // What the user adds changes the return that is prepared already.
  const inputs = [{ cell_ref: "316", amount: 1000 }];
  const params = { period_id: period("EXERCICE 12"), form_code: "2033B", inputs };
  await desk.done("fiscal_action", "UPSERT_INPUTS", params, "LLM");
  const completed = await stored(annual.declaration_id);
  // The 1000 entered in box 316 is added to the profit of 101,900. The input names form 2033B, yet
  // the LIASSE_RSI declaration that contains it is updated without another PREPARE.
  expect(completed.payload_json["2033B"]?.["370"]?.amount).toBe(102_900);
  // The tax on it was prepared with the former profit.
  expect(await stored(tax.declaration_id)).toMatchObject({ state: "NEEDS_REVISION" });
  await prepare("IS_SOLDE 12", "2572");
  // On 102,900 the tax is 6375 + 25 % of 60,400, which is 15,100, so 21,475 in all.
  expect(await stored(tax.declaration_id)).toMatchObject({ payable: 21_475 });
  // These two inputs must both be refused, a figure for box 310 and a negative one for 29_TAXE.
  // Each is sent alone, so one refusal can't hide the other.
  const total = { ...params, inputs: [{ cell_ref: "310", amount: 5 }] };
  const inputsOfVat = [{ cell_ref: "29_TAXE", amount: -5 }];
  const below = { period_id: period("TVA 03"), form_code: "CA3", inputs: inputsOfVat };
  // Its boxes are told by the form that they stand on.
  const misplaced = { ...params, form_code: "LIASSE_RSI" };
  expect(await desk.call("fiscal_action", "UPSERT_INPUTS", misplaced)).toMatchObject({
    message: expect.stringContaining("donnez comme form_code 2033B"),
  });
  for (const wrong of [total, below]) {
    expect(await desk.call("fiscal_action", "UPSERT_INPUTS", wrong)).toMatchObject({
      status: "ERROR",
    });
  }

  const rate = { period_id: period("IS_SOLDE 12"), form_code: "2572" };
  await desk.done("fiscal_action", "UPSERT_INPUTS", {
    ...rate,
    inputs: [{ cell_ref: "taux_reduit", amount: 0 }],
  });
  // Without the reduced rate the whole 102,900 is taxed at 25 %, which gives 25,725. The answer
  // updates the prepared return at once.
  expect(await stored(tax.declaration_id)).toMatchObject({ payable: 25_725 });
  // The same answer given for another return.
  await desk.done("fiscal_action", "UPSERT_INPUTS", {
    period_id: period("EXERCICE 12"),
    form_code: "2065",
    inputs: [{ cell_ref: "taux_reduit", amount: 1 }],
  });
  // An answer given on the 2065 also concerns the 2572, but there it only marks the prepared tax
  // as outdated, because the figures were made with the opposite answer.
  expect(await stored(tax.declaration_id)).toMatchObject({ state: "NEEDS_REVISION" });

  // An answer brings an outdated return up to date; what becomes of too much paid is asked once.
  const tell = async (cell_ref: string, amount: number) => {
    const told = { ...rate, inputs: [{ cell_ref, amount }] };
    const { payable, to_check } = await desk.done("fiscal_action", "UPSERT_INPUTS", told);
    return { payable, asked: /12.€ de trop/.test(String(to_check)) };
  };
  // The reduced rate applies again, so the tax is 21,475. Having paid 21,487 leaves -12, and the
  // remarks ask what to do with the 12 paid in excess.
  expect(await tell("deja_verse", 21_475 + 12)).toEqual({ payable: -12, asked: true });
  // Box 13 disposes of the 12, so the balance is zero and the question goes away.
  expect(await tell("13", 12)).toEqual({ payable: 0, asked: false });
});

test("the reduced rate is asked about once for a year's tax and its return", async () => {
  // The answers are given on the 2065 of the exercise, while the remarks below are read from the
  // 2572, so each step crosses from one return to the other.
  const answer = (amount: number | null) =>
    desk.done("fiscal_action", "UPSERT_INPUTS", {
      period_id: period("EXERCICE 12"),
      form_code: "2065",
      inputs: [{ cell_ref: "taux_reduit", amount }],
    });
  // Null takes back the answer left by the test before; otherwise the question wouldn't be asked.
  await answer(null);
  await prepare("EXERCICE 12", "2065");
  const { declaration_id } = await prepare("IS_SOLDE 12", "2572");
  const asks = expect.arrayContaining([expect.stringContaining("taux réduit")]);
  const asked = () => desk.done("fiscal_action", "LIST_REMARKS", { declaration_id });
  expect(await asked()).toMatchObject({ to_check: asks });
  // Who clicked the wrong answer finds the question again.
  await answer(0);
  expect(await asked()).toMatchObject({
    to_check: asks,
    to_tell: [{ cell_ref: "taux_reduit", isQuestion: true }],
  });
  await answer(1);
  expect(await asked()).not.toMatchObject({ to_check: asks });
  // No PREPARE was needed after the last answer: without an answer the tax is computed with the
  // reduced rate too, so confirming it leaves the prepared figures right.
  expect(await stored(declaration_id)).toMatchObject({ state: "PREPARED" });
});

test.each(["DAS2", "DECLOYER", "DEPOT_COMPTES", "REVENU_DIRIGEANT", "2065"])(
  "%s is prepared and noted as filed",
  async (form) => {
    const { declaration_id } = await prepare("EXERCICE 12", form);
    expect(await stored(declaration_id)).toMatchObject({ state: "PREPARED" });
    // Filing matters beyond this test: the one about the normal regime expects to find the 2065
    // filed from here.
    await desk.done("fiscal_action", "SUBMIT", { declaration_id });
    const [obligation] = await desk.books.rows(
      "SELECT status FROM fiscal_obligation WHERE period_id = $1 AND form_code = $2",
      [period("EXERCICE 12"), form],
    );
    expect(obligation).toEqual({ status: "FILED" });
  },
);

test.each([
  ["DEPOT_COMPTES", "626"],
  ["REVENU_DIRIGEANT", "641"],
])("%s is outdated once the books that it was made from change", async (form, account) => {
  // The previous test filed both forms, so a new preparation needs the regenerate flag.
  const { declaration_id } = await prepare("EXERCICE 12", form, true);
  // Books 70 from one account to the other and approves it, so swapping the accounts cancels an
  // earlier call exactly.
  const write = async (debit: string, credit: string) => {
    const entry = await desk.bring("OD", {
      type_od: "autre",
      date_piece: `${desk.year}-05-04`,
      libelle: "Oubli",
      lignes: [
        { compte: debit, debit: 70 },
        { compte: credit, credit: 70 },
      ],
    });
    await desk.approve(entry);
  };
  await write(account, "455");
  expect(await stored(declaration_id)).toMatchObject({ state: "NEEDS_REVISION" });
  // Taken back, it says again what its document says.
  await write("455", account);
  // The state returns to PREPARED without a new preparation, so it depends on whether the figures
  // still agree and not on whether an entry was ever added.
  expect(await stored(declaration_id)).toMatchObject({ state: "PREPARED" });
});

test("an account that the annual return has no line for is told", async () => {
  // As the books of another program bring it.
  await desk.books.prepare(
    "INSERT INTO ref_account (code, label, is_added) VALUES ('489', 'Répartition', true)",
  );
  const entry = await desk.bring("OD", {
    type_od: "autre",
    date_piece: `${desk.year}-05-05`,
    libelle: "Répartition",
    lignes: [
      { compte: "489", debit: 50 },
      { compte: "455", credit: 50 },
    ],
  });
  await desk.approve(entry);
  const { to_check } = await prepare("EXERCICE 12", "LIASSE_RSI");
  expect(to_check).toContainEqual(expect.stringContaining("ne compte le compte 489"));
  const [{ id = "" } = {}] = await desk.entriesOf(entry);
  await desk.done("accounting_action", "REVERSE_ENTRY", {
    header_id: id,
    date_piece: `${desk.year}-05-05`,
  });
  // The reversal waits for approval like other entries. Once it is approved, account 489 is back
  // to zero and the remark must disappear.
  await desk.approveAll();
  expect((await prepare("EXERCICE 12", "LIASSE_RSI")).to_check).not.toContainEqual(
    expect.stringContaining("ne compte"),
  );
});

test("an annual return waits for depreciation that isn't in the books yet", async () => {
  // Bought on 1 January for 5000 and written off over 60 months, this asset owes a full year of
  // 1000, the amount expected in the message below.
  const created = await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: {
      label: "Four",
      account_code: "2154",
      acquisition_date: `${desk.year}-01-01`,
      acquisition_amount: 5000,
      depreciation_method: "LINEAR",
      useful_life_months: 60,
    },
    context: { reason: "Essai" },
  });
  // What went back to its seller isn't written off.
  const purchase = await desk.invoice();
  await desk.approve(purchase);
  // If this asset were counted, it would add 120 for the year and the message would say 1120. The
  // reversal of its purchase below keeps it out.
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: {
      label: "Pétrin",
      account_code: "2154",
      acquisition_date: `${desk.year}-01-01`,
      acquisition_amount: 600,
      useful_life_months: 60,
      source_doc_id: purchase,
    },
    context: { reason: "Essai" },
  });
  const reversal = { document_id: purchase, date_piece: `${desk.year}-03-12` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  expect(await prepare("EXERCICE 12", "LIASSE_RSI")).toMatchObject({
    code: "incomplete_books",
    message: expect.stringMatching(/1.000,00.€ d’amortissements ne sont pas encore comptabilisés/),
  });
  // The desk is shared, so the asset has to go: its missing depreciation would hold up the annual
  // returns of the tests that follow.
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "DELETE",
    params: { id: created.id },
    context: { reason: "Essai" },
  });
});

test("whoever is taxed on the profit himself is told of his own return", async () => {
  const taxBy = (tax: string, category: string) =>
    desk.books.prepare(
      "UPDATE fiscal_settings SET regime_imposition = $1, categorie_activite = $2",
      [tax, category],
    );
  await taxBy("IR", "BNC");
  const { to_check } = await prepare("EXERCICE 12", "LIASSE_RSI");
  expect(to_check).toContainEqual(expect.stringContaining("formulaire 2035"));
  // What a year sets aside for the next one changes nothing for him.
  expect(JSON.stringify(to_check)).not.toMatch(/payées d’avance|pas encore facturé/);
  // Puts the company back under corporate tax for the test that follows.
  await taxBy("IS", "BIC");
});

test("an exercise may choose the normal regime", async () => {
  const exercise = period("EXERCICE 12");
  const choice = { period_id: exercise, regime_fiscal: "RN" };
  const filed = async () =>
    (
      await desk.books.rows<{ state: string }>(
        "SELECT state FROM fiscal_declaration WHERE form_code = '2065' AND state <> 'ARCHIVED'",
      )
    ).map(({ state }) => state);
  // The 2065 was filed by an earlier test; choosing another regime then marks even this filed
  // return for revision.
  expect(await filed()).toEqual(["SUBMITTED"]);
  await desk.done("fiscal_action", "CONFIRM_LIASSE_REGIME", choice);
  // What was told of the result follows from the other forms now.
  expect(await filed()).toEqual(["NEEDS_REVISION"]);
  const { declaration_id } = await prepare("EXERCICE 12", "LIASSE_RN");
  const { payload_json, storage_url } = await stored(declaration_id);
  // The result is 102,000 less the late credit note of 100. The 1000 added by hand in 2033B isn't
  // in the books and doesn't count here; the balance sheet on 2051 must show the same result.
  expect(payload_json["2053"]?.HN?.amount).toBe(101_900);
  expect(payload_json["2051"]?.DI?.amount).toBe(101_900);
  const pdf = await PDFDocument.load(await readFile(join(desk.books.folder, storage_url)));
  expect(pdf.getPageCount()).toBe(5);
});
