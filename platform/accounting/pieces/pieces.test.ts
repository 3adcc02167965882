/*
 * Takes pieces through their life in a set of test books: files are imported, annotated with the
 * data read from them, questioned through blocking codes, answered, corrected, undone and locked
 * by approval. The tests act through the same actions as a caller would, then read stage, codes,
 * rows and the place of the file back. They share one set of books that is opened once, so order
 * matters: suppliers, invoice numbers and imported contents of one test are still there for the
 * next. A new test therefore needs an invoice number of its own, unless it is about duplicates.
 */
import { link, mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { exists } from "../core/files";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
let year: string;
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", {
    siren: monthlyRegime.siren,
    name: "Atelier Lumen",
    dirigeant: "Ana Petit",
  });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  // The tests date their pieces within the year in which the first exercise starts, so that they
  // don't raise the question about dates outside the books.
  year = (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4) ?? "";
});
afterAll(() => books.close());

const context = { reason: "Lecture de la pièce" };
/**
 * The reason in the context ends up in the history: the test of drafts expects it again in the
 * summary of the last action.
 */
const act = (action: string, params: object) =>
  books.call("document_action", { action, params, context }, { actor: "LLM" });

const lumen = { nom: "Atelier Lumen", registration_number: "123 456 789" };
const papeterie = { nom: "Papeterie du Port", registration_number: "32165498700012" };

/**
 * By default 100 net at 20 % makes 20 of VAT and the total of 120, written here with a French
 * decimal comma. What is given replaces whole keys: a `montants` of one's own must bring its total
 * and its lines, as nothing is merged inside it.
 */
function invoice(more: object = {}) {
  return {
    numero_facture: "F-1",
    date_facture: `${year}-03-12`,
    accounting_category: "fournitures_consommables",
    montants: { ttc: "120,00", has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: 20 }] },
    sender: papeterie,
    receiver: lumen,
    ...more,
  };
}

let files = 0;
async function importFile(nature = "FACTURE_FOURNISSEUR") {
  // The counter goes into the name and into the contents. The contents must differ, since a file
  // that the books already hold is refused, and the name tells a later reader which import it was.
  files += 1;
  const path = join(books.folder, `../reçu n°${files}.pdf`);
  await writeFile(path, `contents ${files}`);
  const answer = await act("IMPORT", { path, nature });
  expect(answer).toMatchObject({ status: "OK" });
  return { path, id: String(answer.id), relative_path: String(answer.relative_path) };
}

/**
 * Doesn't insist that the annotation succeeds, so that tests of refused data can use it too: the
 * id comes from the import and is there in any case, while the codes are undefined when the answer
 * lists no blockings.
 */
async function annotated(data: object, nature = "FACTURE_FOURNISSEUR") {
  const { id } = await importFile(nature);
  const answer = await act("ANNOTATE", { document_id: id, nature, extract_json: data });
  return { id, answer, codes: codesOf(answer) };
}

function codesOf({ blockings }: Readonly<Record<string, unknown>>) {
  return (blockings as { code: string }[] | undefined)?.map(({ code }) => code);
}

/**
 * Reads the piece from the books again instead of trusting the answer of an action, so that it
 * also shows what a correction of the source file did to the piece.
 */
async function stateOf(id: string) {
  const answer = await books.done("database_document", { id });
  const document = answer.document as {
    stage: string;
    blocking_reasons: { code: string }[];
    third_party_id: string;
    amount: number;
  };
  return { ...document, codes: document.blocking_reasons.map(({ code }) => code) };
}

test("a file dropped on the conversation keeps the name that its user knows", async () => {
  const path = join(books.folder, ".chat-drops/1798016523204-Ticket.pdf");
  await mkdir(join(path, ".."), { recursive: true });
  await writeFile(path, "ticket");
  const { id, relative_path } = await act("IMPORT", { path });
  expect(relative_path).toMatch(/\/Ticket\.pdf$/);
  // The view is asked for the path as it was dropped, number included, though the file is now
  // filed under a name without it.
  const found = { name: "document-by-path", params: { path } };
  expect(await books.done("view", found)).toMatchObject({ rows: [{ id }] });
});

test("a file comes into the books once, and is filed by month and nature once it was read", async () => {
  const { id, path, relative_path } = await importFile();
  expect(await exists(join(books.folder, relative_path))).toBe(true);
  expect(await stateOf(id)).toMatchObject({ stage: "pending", codes: [] });
  // The same contents are refused twice in this test, with different words: as long as the piece
  // has no data, the message gives its id and says that they are still to come; after the
  // annotation it only says that the file is in the books.
  expect(await act("IMPORT", { path })).toMatchObject({
    status: "ERROR",
    // A reading that was stopped goes on with it.
    error: expect.stringMatching(`${id}.*ses données n’y sont pas encore`),
  });

  const answer = await act("ANNOTATE", {
    document_id: id,
    nature: "FACTURE_FOURNISSEUR",
    extract_json: invoice(),
  });
  expect(answer).toMatchObject({ status: "OK", id, stage: "qualified" });
  // The month comes from the date of the invoice, 12 March, and not from the day of the import.
  // The number 1 holds only while no earlier test calls `importFile`.
  const moved = `pieces/${year}/03/FACTURE_FOURNISSEUR/reçu n°1.pdf`;
  expect(await exists(join(books.folder, moved))).toBe(true);
  const again = await act("IMPORT", { path });
  expect(again.error).toBe(`Ce fichier est déjà dans les livres (pièce ${id}).`);
  const [piece] = await books.rows(
    `SELECT storage_url, doc_date, amount, third_party.name, role, document.metadata->>'invoice_number' AS number
     FROM document JOIN source_file file ON file.id = source_file_id
     JOIN third_party ON third_party.id = third_party_id WHERE document.id = $1`,
    [id],
  );
  expect(piece).toEqual({
    storage_url: moved,
    doc_date: `${year}-03-12`,
    amount: 120,
    name: "Papeterie du Port",
    role: "SUPPLIER",
    number: "F-1",
  });
});

test("a piece that has lost its file takes it back when it is imported again", async () => {
  const { id, path, relative_path } = await importFile();
  await rm(join(books.folder, relative_path));
  // Known contents are refused only while the filed copy exists. With the copy gone, the import
  // restores it under the same id and path instead of making a second piece, and the import after
  // that is refused again.
  expect(await act("IMPORT", { path })).toMatchObject({ status: "OK", id, relative_path });
  expect(await readFile(join(books.folder, relative_path))).toEqual(await readFile(path));
  expect(await act("IMPORT", { path })).toMatchObject({ status: "ERROR" });
});

test("files of one name come in, be it as long as the system allows", async () => {
  // In UTF-8 each é takes two bytes, so 125 of them and the five of the extension make 255, the
  // usual limit for a file name. The second file can't just get " (2)" behind its name, which
  // would make 259: the name must be shortened first, without cutting an é in half.
  const name = `${"é".repeat(125)}.heic`;
  for (const folder of ["un", "deux"]) {
    const path = join(books.folder, "..", folder, name);
    await mkdir(join(path, ".."));
    await writeFile(path, folder);
    const { id, relative_path } = await act("IMPORT", { path });
    expect(relative_path).toMatch(/é( \(2\))?\.heic$/);
    // Only the name on disk is shortened or numbered; the source file keeps the full one that the
    // user gave.
    expect(await books.done("database_document", { id })).toMatchObject({
      source_file: { filename: name, type: "IMAGE" },
    });
  }
});

test("a piece is found by the path that its file had, wherever it was filed since", async () => {
  const { id, relative_path } = await importFile();
  const find = async (path: string) => {
    const { rows } = await books.done("view", { name: "document-by-path", params: { path } });
    return (rows as { id: string; storage_url: string }[])[0];
  };
  const annotate = (date: string) =>
    act("ANNOTATE", {
      document_id: id,
      nature: "FACTURE_FOURNISSEUR",
      extract_json: invoice({ numero_facture: "F-77", date_facture: date }),
    });
  await annotate(`${year}-04-12`);
  const first = (await find(relative_path))?.storage_url ?? "";
  expect(first).toContain(`pieces/${year}/04/`);
  await annotate(`${year}-05-12`);
  // Both former places lead to the present one: the path from the import, relative to the books,
  // and the first filing under April, given as an absolute path. After the second annotation the
  // file lies under May.
  for (const path of [relative_path, join(books.folder, first)]) {
    expect(await find(path)).toMatchObject({ id, storage_url: first.replace("/04/", "/05/") });
  }
  await books.done("entity_action", { entity: "document", action: "DELETE", params: { id } });
  expect(await find(relative_path)).toBeUndefined();
});

test("an empty file is no piece, found however its accents are written", async () => {
  const path = join(books.folder, "../abîmé.pdf");
  // The file is written with its accents as separate characters, and asked for as spelled above.
  // Where a file system tells the two apart, the import has to try the other spelling; that it
  // complains of an empty file, not of a missing one, shows that it found it.
  await writeFile(path.normalize("NFD"), "");
  expect(await act("IMPORT", { path })).toMatchObject({
    message: expect.stringContaining("est vide"),
  });
});

test("files that lie elsewhere in the folder are found again when the company opens", async () => {
  const { id, relative_path } = await importFile();
  const { id: deleted, relative_path: gone } = await importFile();
  await rename(join(books.folder, relative_path), join(books.folder, "pieces/égaré.pdf"));
  const removal = { entity: "document", action: "DELETE", params: { id: deleted } };
  await books.done("entity_action", removal);
  const cutOff = join(books.folder, "pieces/deux noms.pdf");
  const { relative_path: kept } = await importFile();
  // A hard link gives the same file a second name, as a move that stopped halfway would leave it.
  // Opening the company must remove the stray name and keep the one that the books know.
  await link(join(books.folder, kept), cutOff);
  // Opening the same books again is what sets the search for lost files going; the expectations
  // below hold only after it.
  await books.done("set_database", { dsn: books.address });
  expect([await exists(cutOff), await exists(join(books.folder, kept))]).toEqual([false, true]);
  expect(await exists(join(books.folder, relative_path))).toBe(true);
  expect(await exists(join(books.folder, gone))).toBe(false);
  expect(await stateOf(id)).toMatchObject({ stage: "pending" });
});

/**
 * The one line accounts for 100 net and 20 of VAT, so that 10 of the total of 130 remain
 * unexplained.
 */
const twoRates = {
  montants: { ttc: 130, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
};

// Each row changes the default invoice and tells the stage and the codes that must follow. The
// rows bring numbers of their own, because F-1 is in the books since an earlier test: the row
// without changes relies on that to be suspected as a duplicate. The computer for 1000 net is
// asked about as an asset, whereas the same category at the default 100 net passes as a charge.
test.each([
  ["a missing number", { numero_facture: null }, "extracted", ["extraction_failed"]],
  [
    "an amount whose rate of VAT nobody told",
    {
      numero_facture: "F-11",
      montants: { ttc: 100, has_taxes: true, detail_ht: [{ montant_ht: 100 }] },
    },
    "extracted",
    ["extraction_failed"],
  ],
  [
    "a total that does not add up",
    { numero_facture: "F-2", ...twoRates },
    "extracted",
    ["tva_mismatch"],
  ],
  [
    "a date outside the books",
    { numero_facture: "F-3", date_facture: "2011-05-02" },
    "extracted",
    ["period_mismatch"],
  ],
  [
    "other people's invoice",
    { numero_facture: "F-4", receiver: { nom: "Boulangerie Sel" } },
    "extracted",
    ["orientation_undetermined"],
  ],
  ["the same invoice again", {}, "extracted", ["duplicate_suspect"]],
  ["no accounting document", { type: "AUTRE" }, "extracted", ["classification_autre"]],
  [
    "an invoice without VAT from abroad",
    {
      numero_facture: "F-5",
      sender: { nom: "Kontor GmbH", country_code: "DE" },
      montants: { ttc: 80, has_taxes: false },
    },
    "validated",
    ["tva_treatment_undetermined"],
  ],
  [
    "a computer",
    {
      numero_facture: "F-6",
      accounting_category: "immo_materiel_informatique",
      montants: {
        ttc: 1200,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }],
      },
    },
    "validated",
    ["immobilisation_pending"],
  ],
  [
    "small equipment",
    { numero_facture: "F-7", accounting_category: "immo_materiel_informatique" },
    "qualified",
    ["no_match", "accounting_validation_pending"],
  ],
  [
    "a free sample: nothing to pay, nothing to book",
    { numero_facture: "F-10", montants: { ttc: 0, has_taxes: false } },
    "reconciled",
    [],
  ],
  [
    "an office at home",
    {
      numero_facture: "F-8",
      accounting_category: "loyer",
      rent_details: { local_type: "domicile" },
    },
    "validated",
    ["qualification_pending"],
  ],
])("%s", async (_, more, stage, codes) => {
  const { answer, codes: found } = await annotated(invoice(more));
  // The whole list is compared, in its order, so that a question too many fails a row just as a
  // missing one does.
  expect([answer.stage, found]).toEqual([stage, codes]);
});

test("VAT on a passenger car does not come back: it is a part of what is written off", async () => {
  const montants = {
    ttc: 24000,
    has_taxes: true,
    detail_ht: [{ montant_ht: 20000, taux_tva: "20.00" }],
  };
  const { id, codes } = await annotated(
    invoice({ numero_facture: "F-9", accounting_category: "immo_corporelle_vehicule", montants }),
  );
  expect(codes).toEqual(["qualification_pending", "immobilisation_pending"]);
  const resolution = { rule_key: "vehicule_tourisme", rate: 100, memo: false };
  // Answering the first question leaves the one about the asset at the head of the list, which is
  // why the query below reads index 0. Its price is 24000, the 20000 net with the 4000 of VAT that
  // can't be deducted.
  await act("RESOLVE_BLOCKING", { document_id: id, code: "qualification_pending", resolution });
  expect(
    await books.rows(
      `SELECT blocking_reasons->0->'details'->'context'->'acquisition_amount' AS price
       FROM document WHERE id = $1`,
      [id],
    ),
  ).toEqual([{ price: 24000 }]);
});

test("values of the wrong kind are refused by name", async () => {
  // The thirtieth of February has the form of a date but isn't one. Both wrong fields must be
  // named in a single answer, so that the caller can correct them at once.
  const { answer } = await annotated(
    invoice({ date_facture: "2024-02-30", is_avoir: "peut-être" }),
  );
  expect(answer).toMatchObject({ status: "ERROR" });
  expect((answer.validation_errors as { loc: string[] }[]).map(({ loc }) => loc.join("."))).toEqual(
    ["date_facture", "is_avoir"],
  );
});

test("answers to open questions", async () => {
  // Annotates a new piece, makes sure that the question is really asked, answers it and checks
  // that it is gone. Without the first check an answer to a question that never came up would pass
  // for a success.
  const answered = async (data: object, code: string, resolution: object, nature?: string) => {
    const { id, codes } = await annotated(data, nature);
    expect(codes).toContain(code);
    const answer = await act("RESOLVE_BLOCKING", { document_id: id, code, resolution });
    expect(answer).toMatchObject({ status: "OK" });
    const state = await stateOf(id);
    expect(state.codes).not.toContain(code);
    return { ...state, id };
  };
  const wrong = invoice({ numero_facture: "R-1", ...twoRates });
  const amounts = { montant_ht: "100", montant_tva: "20", montant_ttc: "120" };
  expect(await answered(wrong, "tva_mismatch", amounts)).toMatchObject({ amount: 120 });

  // With reverse charge the supplier doesn't collect the VAT, yet this total of 110 includes 10 of
  // it. Either answer must settle the question: 100 without VAT, or 110 as billed.
  const detail_ht = [{ montant_ht: 100, taux_tva: "10.00" }];
  const owed = { reverse_charge: true, montants: { ttc: 110, has_taxes: true, detail_ht } };
  const works = invoice({ numero_facture: "R-0", ...owed });
  const { id } = await answered(works, "tva_mismatch", {
    montant_ht: 100,
    montant_tva: 0,
    montant_ttc: 100,
  });
  // The answer lowers the total to 100 but leaves the line with its rate of 10 %, as the buyer
  // still has to account for the VAT himself.
  expect(await books.done("database_document", { id })).toMatchObject({
    source_file: { extract_json: { montants: { ttc: 100, detail_ht } } },
  });
  const billed = { montant_ht: 100, montant_tva: 10, montant_ttc: 110 };
  await answered(invoice({ numero_facture: "R-00", ...owed }), "tva_mismatch", billed);

  const montants = { ttc: 240, tva: 50, has_taxes: true };
  const tooMuch = { ...montants, detail_ht: [{ montant_ht: 190, taux_tva: "20.00" }] };
  // The invoice claims 50 of VAT, but 20 % of 190 is 38. The other 12 are declared as not taxable,
  // so that 190 + 38 + 12 still gives the 240 to be paid.
  const deducted = { montant_ht: 190, montant_tva: 38, montant_ttc: 240, montant_non_taxable: 12 };
  const overbilled = invoice({ numero_facture: "R-01", montants: tooMuch });
  expect(await answered(overbilled, "tva_mismatch", deducted)).toMatchObject({ amount: 240 });

  const sale = invoice({ numero_facture: "R-2", sender: lumen, receiver: papeterie });
  const side = { action: "FACTURE_CLIENT" };
  expect(await answered(sale, "orientation_undetermined", side)).toMatchObject({
    nature: "FACTURE_CLIENT",
    stage: "qualified",
  });
  // The stationer was a supplier since the earlier invoices. The answer turned this piece into a
  // sale to him, so that the same third party now has both roles instead of being entered twice.
  expect(await books.rows("SELECT role FROM third_party WHERE name = 'Papeterie du Port'")).toEqual(
    [{ role: "BOTH" }],
  );
  const personal = invoice({ numero_facture: "R-20", receiver: { nom: "Ana Sel" } });
  const received = { action: "FACTURE_FOURNISSEUR" };
  // Addressed to somebody of the company, it is still owed to whoever sent it.
  expect(await answered(personal, "orientation_undetermined", received)).toMatchObject({
    third_party_id: expect.any(String),
  });

  const strangers = { nom: "Aubry & Filles", registration_number: "987 654 324" };
  const astray = invoice({ numero_facture: "R-21", receiver: strangers });
  const away = await answered(astray, "orientation_undetermined", { action: "reject" });
  expect(away).toMatchObject({ stage: "rejected", codes: [] });
  // Its receiver was misread.
  const patch = { extract_json: { receiver: lumen } };
  const [file] = await books.rows("SELECT source_file_id AS id FROM document WHERE id = $1", [
    away.id,
  ]);
  // The id is that of the source file, not of the piece. Correcting the data there has the piece
  // judged anew, so that even one that was rejected comes back.
  const params = { ...file, patch };
  await books.done("entity_action", { entity: "source_file", action: "PATCH", params });
  expect(await stateOf(away.id)).toMatchObject({ stage: "qualified" });

  const payOf = (employe: string, employeur: string) => ({
    periode: `${year}-05-31`,
    employe,
    employeur,
    salaire_brut: 2000,
    cotisations_patronales: 700,
    prelevement_source: 0,
    net_a_payer: 1560,
  });
  const asked = "classification_needs_review";
  for (const [action, stage] of [
    ["reject", "rejected"],
    ["keep", "qualified"],
  ]) {
    // The action is a part of the employee's name so that the two payslips differ; otherwise they
    // would have the same data.
    const elsewhere = payOf(`Ana ${action}`, "Clinique Saint-Yves");
    expect(await answered(elsewhere, asked, { action }, "BULLETIN_PAIE")).toMatchObject({ stage });
  }
  // The company is called Atelier Lumen in the books. An employer written as SARL LUMEN must still
  // be taken for it, and no question be asked.
  const own = await annotated(payOf("Léo", "SARL LUMEN"), "BULLETIN_PAIE");
  expect(own.codes).not.toContain(asked);

  // Both pieces repeat F-1 from the earlier tests. Rejecting one settles its question for good,
  // and keeping the next lets it go on like any other invoice.
  expect(await answered(invoice(), "duplicate_suspect", { action: "reject" })).toMatchObject({
    stage: "rejected",
    codes: [],
  });
  expect(await answered(invoice(), "duplicate_suspect", { action: "keep" })).toMatchObject({
    stage: "qualified",
  });

  const home = { accounting_category: "loyer", rent_details: { local_type: "domicile" } };
  // With `memo` the answer is kept for later pieces, which the rent R-4 below relies on. The rate
  // applies to the total: 30 % of 120 gives the deductible 36, and no share of the VAT.
  const rate = { rule_key: "bureau_domicile", rate: 30, memo: true };
  expect(
    await answered(invoice({ numero_facture: "R-3", ...home }), "qualification_pending", rate),
  ).toMatchObject({
    metadata: {
      qualification: { rate: 30, deductible_amount: 36, vat_share: 0, needs_qualification: false },
    },
  });
  // The next rent of the same landlord needs no answer.
  expect(await annotated(invoice({ numero_facture: "R-4", ...home }))).toMatchObject({
    codes: ["no_match", "accounting_validation_pending"],
  });
});

test("an unpaid invoice is put aside, asked again, and never twice in the history", async () => {
  const { id } = await annotated(invoice({ numero_facture: "U-1" }));
  const question = { document_id: id, code: "no_match" };
  const resolution = { action: "unpaid_invoice", reason: "Échéance en mai" };
  expect(await act("RESOLVE_BLOCKING", { ...question, resolution })).toMatchObject({
    status: "OK",
  });
  // The answer is stored as a skipped blocking with its reason. The piece moves on to posted
  // without a payment, and only the approval of its entry remains open.
  expect(await stateOf(id)).toMatchObject({
    stage: "posted",
    codes: ["accounting_validation_pending"],
    metadata: { skipped_blockings: [{ code: "no_match", reason: "Échéance en mai" }] },
  });
  // The question is already put aside, so that skipping it again changes nothing: the answer has
  // no correlation id, as there is no action to undo.
  expect((await act("SKIP_BLOCKING", question)).presentation).not.toHaveProperty("_correlation_id");
  expect(await act("UNSKIP_BLOCKING", question)).toMatchObject({ status: "OK" });
  expect(await stateOf(id)).toMatchObject({
    stage: "qualified",
    codes: ["no_match", "accounting_validation_pending"],
  });
});

test("what is corrected on a receipt holds, also when it was read as an invoice", async () => {
  const { id } = await annotated(
    invoice({ numero_facture: "T-4471", settlement_channel: "manager_personal_455" }),
    "FRAIS",
  );
  const [file] = await books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [id],
  );
  const correct = async (extract_json: object) => {
    const params = { id: file?.id, patch: { extract_json } };
    await books.done("entity_action", { entity: "source_file", action: "PATCH", params });
    const [piece] = await books.rows(
      `SELECT doc_date AS day, document.metadata->>'invoice_number' AS number, name
       FROM document JOIN third_party ON third_party.id = third_party_id WHERE document.id = $1`,
      [id],
    );
    return piece;
  };
  const day = `${year}-04-20`;
  // These are the field names of a receipt, whereas the piece was read with those of an invoice.
  // The typed values must win over `date_facture`, `sender` and `numero_facture`, which are still
  // in the data.
  const typed = { date_frais: day, emetteur: "Marché aux vins", numero_ticket: "99" };
  expect(await correct(typed)).toEqual({ day, number: "99", name: "Marché aux vins" });
  // An explicit null means that there is no number. Falling back to T-4471 from the first reading
  // would bring back what the user has just removed.
  expect(await correct({ numero_ticket: null })).toMatchObject({ number: null });
});

test("an invoice that is typed in by hand asks for no name of one's own company", async () => {
  const { id } = await importFile();
  const [file] = await books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [id],
  );
  // The receiver is left out altogether: a purchase was imported, so that the company itself is
  // the one who received it.
  const { receiver: _, ...extract_json } = invoice({ numero_facture: "T-9001" });
  const params = { id: file?.id, patch: { extract_json } };
  await books.done("entity_action", { entity: "source_file", action: "PATCH", params });
  expect(await stateOf(id)).toMatchObject({ stage: "qualified" });
});

test.each([
  ["FACTURE_FOURNISSEUR", "FACTURE_CLIENT", "sender", "receiver"],
  ["FACTURE_CLIENT", "FACTURE_FOURNISSEUR", "receiver", "sender"],
])(
  "a %s typed in by hand and told to be a %s asks only for the other's name",
  async (taken, action, own, other) => {
    const { id } = await importFile(taken);
    const [file] = await books.rows("SELECT source_file_id AS id FROM document WHERE id = $1", [
      id,
    ]);
    const type = (extract_json: object) =>
      books.done("entity_action", {
        entity: "source_file",
        action: "PATCH",
        params: { ...file, patch: { extract_json } },
      });
    const { sender: _, receiver: __, ...data } = invoice({ numero_facture: `T-${action}` });
    // The company stands on the side that contradicts the nature of the import, for instance as
    // the sender of a purchase. That raises the question of the direction, and the answer turns
    // the piece round; then only the name on the other side is missing.
    await type({ ...data, [own]: { nom: "Atelier Lumen" } });
    const code = "orientation_undetermined";
    const answer = await act("RESOLVE_BLOCKING", { document_id: id, code, resolution: { action } });
    expect(answer).toMatchObject({ status: "OK" });
    await type({ [other]: { nom: "Menuiserie Roc" } });
    expect(await stateOf(id)).toMatchObject({ nature: action, stage: "qualified" });
  },
);

test("an expense paid by the manager is settled by that", async () => {
  const ticket = {
    date_frais: `${year}-04-02`,
    emetteur: "Café de la Gare",
    accounting_category: "fournitures_consommables",
    montants: { ttc: 12.5, has_taxes: false },
  };
  const { id, codes } = await annotated(ticket, "FRAIS");
  expect(codes).toEqual(["payment_method_undetermined"]);
  await act("RESOLVE_BLOCKING", {
    document_id: id,
    code: "payment_method_undetermined",
    resolution: { action: "manager_personal_455" },
  });
  // Another choice in between, taken for a moment, leaves nothing behind.
  const [file] = await books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [id],
  );
  for (const settlement_channel of ["bank", "manager_personal_455"]) {
    const params = { id: file?.id, patch: { extract_json: { settlement_channel } } };
    await books.done("entity_action", { entity: "source_file", action: "PATCH", params });
  }
  expect(await stateOf(id)).toMatchObject({
    stage: "posted",
    codes: ["accounting_validation_pending"],
  });
  // Exactly one row may be left. A second one would mean that switching to the bank and back had
  // settled the 12.50 twice, or that the former settlement had stayed.
  expect(
    await books.rows(
      `SELECT source_kind, recon.metadata->>'mode' AS mode, amount FROM reconciliation_item
       JOIN reconciliation_group recon ON recon.id = group_id WHERE doc_id = $1`,
      [id],
    ),
  ).toEqual([{ source_kind: "CCA", mode: "PAYMENT_455", amount: 12.5 }]);
});

// A payslip counts with its net pay, and one that lacks contributions and tax withheld stays at
// extracted. A manual entry needs equal sides: 5 against 5 is posted, 5 against 4 is not, though
// its amount is 5 in both cases. A commitment has no amount.
test.each([
  [
    "BULLETIN_PAIE",
    {
      periode: "06-30",
      employe: "Léo Roux",
      salaire_brut: 2000,
      net_a_payer: 1560,
      cotisations_patronales: 700,
      prelevement_source: 0,
    },
    "qualified",
    1560,
  ],
  [
    // The employer's share is a cost, and part of what was held back may be tax.
    "BULLETIN_PAIE",
    { periode: "07-31", employe: "Léo Roux", salaire_brut: 2000, net_a_payer: 1560 },
    "extracted",
    1560,
  ],
  [
    "AVIS_FISCAL",
    { date_emission: "06-01", type_impot: "CFE", montant_a_payer: 310 },
    "qualified",
    310,
  ],
  [
    "ENGAGEMENT",
    { date_debut: "01-01", type_engagement: "bail", organisme: "SCI du Port", objet: "Bureau" },
    "done",
    null,
  ],
  [
    "OD",
    {
      date_piece: "06-30",
      type_od: "autre",
      libelle: "Reclassement",
      lignes: [
        { compte: "471", debit: 5 },
        { compte: "512", credit: 5 },
      ],
    },
    "posted",
    5,
  ],
  [
    "OD",
    {
      date_piece: "06-30",
      type_od: "autre",
      libelle: "Reclassement",
      lignes: [
        { compte: "471", debit: 5 },
        { compte: "512", credit: 4 },
      ],
    },
    "extracted",
    5,
  ],
])("%s", async (nature, data, stage, amount) => {
  // The table is built when the tests are collected, before the books are open and the year is
  // known. It therefore holds only month and day, and the year is put in front here.
  const dated = Object.fromEntries(
    Object.entries(data).map(([key, value]) => [
      key,
      typeof value === "string" && /^\d\d-\d\d$/.test(value) ? `${year}-${value}` : value,
    ]),
  );
  const { id } = await annotated(dated, nature);
  expect(await stateOf(id)).toMatchObject({ stage, amount });
});

test("an annotation undone leaves the piece as it was imported, its file included", async () => {
  const { id, relative_path } = await importFile();
  // The whole row is compared, except for the time of its last change, so that any column that the
  // undoing forgets fails the test.
  const before = await books.rows(
    "SELECT to_jsonb(document) - 'updated_at' AS row FROM document WHERE id = $1",
    [id],
  );
  const annotation = await act("ANNOTATE", {
    document_id: id,
    nature: "AVOIR_FOURNISSEUR",
    extract_json: invoice({ sender: { nom: "Encres & Cie" } }),
  });
  // One correlation id covers everything that the annotation did: the data of the piece, the new
  // supplier and the move of the file. The checks below look at all three.
  const { _correlation_id } = annotation.presentation as { _correlation_id: string };
  await books.done("undo_action", { action: "UNDO", params: { correlation_id: _correlation_id } });
  expect(
    await books.rows(
      "SELECT to_jsonb(document) - 'updated_at' AS row FROM document WHERE id = $1",
      [id],
    ),
  ).toEqual(before);
  expect(await exists(join(books.folder, relative_path))).toBe(true);
  expect(await books.rows("SELECT 1 FROM third_party WHERE name = 'Encres & Cie'")).toEqual([]);
});

test("a draft waits for its confirmation", async () => {
  const drafts = [];
  for (const numero_facture of ["D-1", "D-2"]) {
    const { id } = await annotated(invoice({ numero_facture }));
    // The stage is set directly in the database, because annotating a complete invoice takes it to
    // qualified at once.
    await books.prepare("UPDATE document SET stage = 'draft' WHERE id = $1", [id]);
    drafts.push(id);
  }
  const [kept, dropped] = drafts;
  await act("CONFIRM_DRAFT", { document_id: kept });
  expect(await stateOf(kept ?? "")).toMatchObject({ stage: "qualified" });
  // Only a draft can be confirmed; the first confirmation has already moved it on.
  expect(await act("CONFIRM_DRAFT", { document_id: kept })).toMatchObject({ status: "ERROR" });
  await act("REJECT_DRAFT", { document_id: dropped, rejection_reason: "Erreur" });
  expect(await stateOf(dropped ?? "")).toMatchObject({
    stage: "rejected",
    metadata: { rejection_reason: "Erreur" },
  });
  const [last] = await books.rows(
    "SELECT summary FROM audit_action ORDER BY action_at DESC LIMIT 1",
  );
  // The summary carries the reason from the context of the call. The reason for the rejection,
  // "Erreur", is kept in the metadata of the piece instead.
  expect(last).toEqual({
    summary: "Pièce modifiée · Brouillon → Rejeté · Motif : Lecture de la pièce",
  });
});

test("what approved entries rest on no longer changes", async () => {
  const { id } = await annotated(invoice({ numero_facture: "V-1" }));
  // Without a payment the question about it has to be put aside first, so that the entry can be
  // approved. Once it is, taking that back, annotating anew and deleting are refused with the same
  // message, which asks for a reversal.
  await act("SKIP_BLOCKING", { document_id: id, code: "no_match", reason: "Plus tard" });
  const approval = { document_id: id, code: "accounting_validation_pending" };
  expect(await act("RESOLVE_BLOCKING", approval)).toMatchObject({ status: "OK" });
  const locked = { status: "ERROR", error: expect.stringContaining("Contrepassez-les d’abord") };
  expect(await act("UNSKIP_BLOCKING", { document_id: id, code: "no_match" })).toMatchObject(locked);
  const again = { document_id: id, nature: "FRAIS", extract_json: {} };
  expect(await act("ANNOTATE", again)).toMatchObject(locked);
  const remove = { entity: "document", action: "DELETE", params: { id } };
  expect(await books.call("entity_action", remove)).toMatchObject(locked);
});
