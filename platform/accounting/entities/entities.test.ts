/*
 * Tests the entity actions through the same calls that a client makes, on one set of books opened
 * before the first test. Third parties, commitments, sales sources, fixed assets, bank accounts
 * and pieces are created, changed and deleted, and the rows or files are then read back. The order
 * matters: the lease made in the first test is the one whose instalments a later test changes.
 * Files are real PDFs written beside the books, so cutting, deleting and undoing can be seen on
 * disk.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { exists } from "../core/files";
import { lastChangeSql } from "../records/changes";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
let year: string;
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier Lumen" });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  // The year of the first exercise is used for dates throughout, so that they fall in an open
  // exercise.
  year = (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4) ?? "";
});
afterAll(() => books.close());

/**
 * Gives the answer as it is, errors included, for tests that expect a refusal.
 */
const act = (entity: string, action: string, params: object) =>
  books.call("entity_action", { entity, action, params });
/**
 * Fails the test at once when the answer isn't OK, and hands the answer on for its id.
 */
const done = async (...call: Parameters<typeof act>) => {
  const answer = await act(...call);
  expect(answer).toMatchObject({ status: "OK" });
  return answer;
};
const onPiece = (action: string, params: object) =>
  books.done("document_action", { action, params, context: { reason: "Essai" } });

/**
 * A change is undone by the correlation id that its own answer carries.
 */
const undo = (answer: Readonly<Record<string, unknown>>) =>
  books.done("undo_action", {
    action: "UNDO",
    params: {
      correlation_id: (answer.presentation as { _correlation_id: string })._correlation_id,
    },
  });

/**
 * Page n is 100 + n wide, so a page can still be recognised by its width after the PDF was cut.
 */
async function importPdf(name: string, pages: number) {
  const pdf = await PDFDocument.create();
  for (let page = 1; page <= pages; page += 1) pdf.addPage([100 + page, 200]);
  const path = join(books.folder, `../${name}.pdf`);
  await writeFile(path, await pdf.save());
  const answer = await onPiece("IMPORT", { path, doc_date: `${year}-05-04` });
  return { id: String(answer.id), file: String(answer.relative_path) };
}

test("a third party: created, changed by field, kept while something rests on it", async () => {
  // The name has spaces around it and the number has some inside; both are stored without them.
  const { id } = await done("third_party", "CREATE", {
    name: " Studio Ocre ",
    role: "SUPPLIER",
    registration_number: "321 654 987 00012",
    address: { line1: "3 quai Sud", city: "Brest" },
  });
  // The address is replaced whole: with only a city in the patch, the street line is gone
  // afterwards.
  await done("third_party", "PATCH", { id, patch: { address: { city: "Lorient" }, email: "" } });
  expect(await books.rows("SELECT name, registration_number, address FROM third_party")).toEqual([
    { name: "Studio Ocre", registration_number: "32165498700012", address: { city: "Lorient" } },
  ]);
  // Both faults are told in one answer, the missing name and the unknown role.
  expect(await act("third_party", "CREATE", { role: "AMI" })).toMatchObject({
    validation_errors: [{ loc: ["name"] }, { loc: ["role"] }],
  });

  // The amount is typed the French way, with a comma. From 5 January to 30 April this makes four
  // instalments.
  const lease = {
    type: "LEASE",
    label: "Bail",
    start_date: `${year}-01-05`,
    end_date: `${year}-04-30`,
    frequency: "MONTHLY",
    period_amount: "800,50",
    third_party_id: id,
  };
  await done("commitment", "CREATE", lease);
  // The lease above refers to the third party, and the refusal names what holds it.
  expect(await act("third_party", "DELETE", { id })).toMatchObject({
    error: expect.stringContaining("engagements"),
  });
});

test("a name that another third party has is taken only with another number", async () => {
  const role = "SUPPLIER";
  const { id } = await done("third_party", "CREATE", { name: "Hôtel Bellevue", role });
  const first = { registration_number: "732829320" };
  // First neither has a number, then both have the same one, and last they differ, which is the
  // one case where the same name passes.
  for (const [more, status] of [
    [{}, "ERROR"],
    [first, "ERROR"],
    [{ registration_number: "552100554" }, "OK"],
  ] as const) {
    // Case, accent and a double space don't make it another name.
    const twin = { name: "hotel  bellevue", role, ...more };
    expect(await act("third_party", "CREATE", twin)).toMatchObject({ status });
    // The first party gets its number after the first round. The later rounds write the same value
    // again.
    await done("third_party", "PATCH", { id, patch: first });
  }
  const other = await done("third_party", "CREATE", { name: "Auberge", role });
  const rename = (name: string) =>
    act("third_party", "PATCH", { id: other.id, patch: { name, email: "a@b.fr" } });
  expect(await rename("Hotel Bellevue")).toMatchObject({
    error: expect.stringContaining("s’appelle déjà"),
  });
  // A third party doesn't clash with its own name written in another case.
  expect(await rename("AUBERGE")).toMatchObject({ status: "OK" });
});

test("what a till counts is answered for a day: a new program leaves what was before, a mistake doesn't", async () => {
  const id = "src_bar";
  await books.prepare(`INSERT INTO sales_source (id, kind, name) VALUES ('${id}', 'till', 'Bar')`);
  const tell = (about: string, answer: string, since?: string) =>
    done("sales_source", "PATCH", { id, patch: { answer: { about, answer, since } } });
  // Asks for the answer on both sides of 1 May, the day on which the new program starts.
  const told = async (about = "invoices") => {
    const [answers] = await books.rows(
      `SELECT source_says(source, $2, '2026-04-30') AS april, source_says(source, $2, '2026-05-01') AS may
       FROM sales_source source WHERE id = $1`,
      [id, about],
    );
    return answers;
  };
  expect(await told()).toEqual({ april: null, may: null });
  // Without a day the answer holds for all time. The next one starts on 1 May, given as
  // day/month/year, and leaves April as it was.
  await tell("invoices", "none");
  await tell("invoices", "paid", "01/05/2026");
  await tell("deposits", "counted");
  expect(await told()).toEqual({ april: "none", may: "paid" });
  expect(await told("deposits")).toEqual({ april: "counted", may: "counted" });
  // An answer from 1 April also replaces the one that began on 1 May, so nothing of "paid" is
  // left.
  await tell("invoices", "all", "2026-04-01");
  expect(await told()).toEqual({ april: "all", may: "all" });
  // Told again without a day, it corrects the past as well: April changes along with May.
  await tell("invoices", "paid");
  expect(await told()).toEqual({ april: "paid", may: "paid" });
  // With before, a single call says both what held until the day and what holds from it.
  const answer = { about: "invoices", answer: "paid", since: "2026-05-01", before: "none" };
  await done("sales_source", "PATCH", { id, patch: { answer } });
  expect(await told()).toEqual({ april: "none", may: "paid" });
  expect(await act("sales_source", "PATCH", { id, patch: { answer: {} } })).toMatchObject({
    validation_errors: expect.arrayContaining([
      expect.objectContaining({ loc: ["answer", "answer"] }),
    ]),
  });
});

test("a change that rests on books as they were is refused once they have changed", async () => {
  const [last] = await books.rows<{ id: number }>(lastChangeSql);
  // By default each change claims to rest on the books as they were before the first one.
  const change = (phone: string, as_of = last?.id) =>
    books.call("entity_action", {
      action: "PATCH",
      entity: "third_party",
      params: { id, patch: { phone } },
      context: { as_of },
    });
  const [{ id } = {}] = await books.rows<{ id: string }>("SELECT id FROM third_party LIMIT 1");
  expect(await change("01")).toMatchObject({ status: "OK" });
  // The first change has moved the books on, so the same as_of is now too old, and the phone stays
  // "01".
  expect(await change("02")).toMatchObject({ code: "outdated" });
  const known = await books.rows("SELECT phone FROM third_party WHERE id = $1", [id]);
  expect(known).toEqual([{ phone: "01" }]);
});

// The stored state is the city Brest and the phone "01". A line1 known as null matches one that is
// absent, while a city known as null or a phone known as "02" doesn't match.
test.each([
  [{ address: { city: "Brest", line1: null } }, "OK"],
  [{ address: { city: null } }, "ERROR"],
  [{ phone: "02", email: null }, "ERROR"],
])("a change by who had read %j", async (known, status) => {
  // The known values serve as the name, which gives each row of the table a third party of its
  // own.
  const { id } = await act("third_party", "CREATE", {
    name: JSON.stringify(known),
    role: "CLIENT",
  });
  await act("third_party", "PATCH", { id, patch: { address: { city: "Brest" }, phone: "01" } });
  const answer = await act("third_party", "PATCH", { id, patch: { phone: "03" }, known });
  expect(answer).toMatchObject({ status });
});

test("instalments follow the terms, and paid ones stay", async () => {
  const schedule = () =>
    books.rows(
      `SELECT due_date, amount, paid_at IS NOT NULL AS paid FROM commitment_schedule
       JOIN commitment ON commitment.id = commitment_id WHERE label = 'Bail' ORDER BY due_date`,
    );
  // Takes the first commitment there is, which works because the lease is the only one so far.
  const [lease] = await books.rows<{ id: string; total_amount: number }>(
    "SELECT id, total_amount FROM commitment",
  );
  // Four instalments of 800.50.
  expect(lease?.total_amount).toBe(3202);
  await books.prepare("UPDATE commitment_schedule SET paid_at = now() WHERE due_date = $1", [
    `${year}-01-05`,
  ]);
  // The end moves to February and the amount to 900. January is paid and keeps its 800.50,
  // February is planned anew, and March and April go.
  await done("commitment", "PATCH", {
    id: lease?.id,
    patch: { period_amount: 900, end_date: `${year}-02-28` },
  });
  expect(await schedule()).toEqual([
    { due_date: `${year}-01-05`, amount: 800.5, paid: true },
    { due_date: `${year}-02-05`, amount: 900, paid: false },
  ]);
  // The patch names only the end date, which is checked against the stored start.
  expect(
    await act("commitment", "PATCH", { id: lease?.id, patch: { end_date: "1999-01-01" } }),
  ).toMatchObject({ validation_errors: [{ loc: ["end_date"] }] });
  expect(
    await act("commitment", "PATCH", { id: lease?.id, patch: { period_amount: -900 } }),
  ).toMatchObject({ validation_errors: [{ loc: ["period_amount"] }] });
  // Without an amount nothing more is expected.
  await done("commitment", "PATCH", { id: lease?.id, patch: { period_amount: null } });
  expect(await schedule()).toEqual([{ due_date: `${year}-01-05`, amount: 800.5, paid: true }]);
});

test("listed instalments stay while the terms are filled in one by one", async () => {
  // Neither frequency nor amount is given, so the terms alone tell no instalments and the list is
  // what counts.
  const { id } = await done("commitment", "CREATE", {
    type: "LOAN",
    label: "Prêt",
    start_date: `${year}-01-05`,
    echeances: [
      { due_date: `${year}-02-05`, amount: 510 },
      { due_date: `${year}-03-05`, amount: 505 },
    ],
  });
  const listed = () =>
    books.rows<{ amount: number }>(
      "SELECT amount FROM commitment_schedule WHERE commitment_id = $1 ORDER BY due_date",
      [id],
    );
  // Two patches complete the terms except for the amount, so there is still nothing to put in
  // place of 510 and 505.
  await done("commitment", "PATCH", { id, patch: { frequency: "MONTHLY" } });
  await done("commitment", "PATCH", { id, patch: { end_date: `${year}-03-05` } });
  expect(await listed()).toEqual([{ amount: 510 }, { amount: 505 }]);
  // Null gives the list up. The terms take over and, lacking an amount, plan nothing.
  await done("commitment", "PATCH", { id, patch: { echeances: null } });
  expect(await listed()).toEqual([]);
});

test("a fixed asset: plan by exercise, locked once posted", async () => {
  const asset = {
    label: "Ordinateur",
    acquisition_date: `${year}-07-01`,
    acquisition_amount: 1800,
    account_code: "2183",
    useful_life_months: "36",
  };
  const { id } = await done("fixed_asset", "CREATE", asset);
  const plan = () =>
    books.rows<{ amount: number }>(
      "SELECT amount FROM depreciation_schedule WHERE fixed_asset_id = $1 ORDER BY period_start",
      [id],
    );
  // 1800 over 36 months is 50 a month: six months from July make 300, two full years 600 each, and
  // the last six months 300.
  expect((await plan()).map(({ amount }) => amount)).toEqual([300, 600, 600, 300]);
  expect(await act("fixed_asset", "CREATE", { ...asset, account_code: "512" })).toMatchObject({
    validation_errors: [{ loc: ["account_code"] }],
  });
  const tooHigh = { validation_errors: [{ loc: ["residual_value"], msg: "Trop élevée" }] };
  // A residual value equal to the cost is already too high, as nothing would be left to
  // depreciate.
  expect(await act("fixed_asset", "CREATE", { ...asset, residual_value: 1800 })).toMatchObject(
    tooHigh,
  );
  const patch = { residual_value: 2000 };
  expect(await act("fixed_asset", "PATCH", { id, patch })).toMatchObject(tooHigh);
  // Marks the first year as posted by tying it to an entry. The start day is needed in the
  // condition because the last year amounts to 300 as well.
  await books.prepare(
    `WITH header AS (
       INSERT INTO journal_entry_header (exercise_id, journal_code, entry_date, label, total_debit, total_credit)
       SELECT id, 'OD', end_date, 'Dotation', 300, 300 FROM period
       WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1 RETURNING id),
     lines AS (
       INSERT INTO journal_entry_line (header_id, line_no, account_code, debit, credit)
       SELECT id, 1, '6132', 300, 0 FROM header UNION ALL SELECT id, 2, '2183', 0, 300 FROM header)
     UPDATE depreciation_schedule SET posted_header_id = (SELECT id FROM header)
     WHERE fixed_asset_id = $1 AND amount = 300 AND period_start = $2`,
    [id, asset.acquisition_date],
  );
  // With a year posted, the useful life can't change any more.
  expect(
    await act("fixed_asset", "PATCH", { id, patch: { useful_life_months: 48 } }),
  ).toMatchObject({ validation_errors: [{ loc: ["useful_life_months"] }] });
  // An exit can still be told. It leaves the posted 300 and six months of the next year, 6 × 50 =
  // 300.
  await done("fixed_asset", "PATCH", { id, patch: { disposal_date: `${Number(year) + 1}-06-30` } });
  expect((await plan()).map(({ amount }) => amount)).toEqual([300, 300]);
  // Who says when it left needs to say nothing else, and may take that back.
  const status = () => books.rows("SELECT status FROM fixed_asset WHERE id = $1", [id]);
  expect(await status()).toEqual([{ status: "DISPOSED" }]);
  await done("fixed_asset", "PATCH", { id, patch: { disposal_date: null } });
  expect(await status()).toEqual([{ status: "ACTIVE" }]);
  // The delete is refused, although the asset is active again.
  expect(await act("fixed_asset", "DELETE", { id })).toMatchObject({ status: "ERROR" });
});

const land = {
  label: "Terrain",
  acquisition_date: "2025-07-01",
  acquisition_amount: 1800,
  account_code: "2111",
  useful_life_months: 36,
};

// The first case leaves one day before the purchase of 1 July.
test.each([
  ["an exit before the purchase", { disposal_date: "2025-06-30" }, "disposal_date"],
  ["an exit without its day", { status: "DISPOSED" }, "disposal_date"],
  ["an account of depreciation", { account_code: "2818" }, "account_code"],
])("%s is refused", async (_, more, field) => {
  // The account of equipment replaces that of land, unless the case brings an account of its own,
  // which wins because it is spread last.
  const asset = { ...land, account_code: "2183", ...more };
  expect(await act("fixed_asset", "CREATE", asset)).toMatchObject({
    validation_errors: [{ loc: [field] }],
  });
});

test("land loses nothing over the years, unless it was taken for something else", async () => {
  const { id } = await done("fixed_asset", "CREATE", land);
  const written = () =>
    books.rows("SELECT amount FROM depreciation_schedule WHERE fixed_asset_id = $1", [id]);
  // Land has no plan even though a life of 36 months was given.
  expect(await written()).toEqual([]);
  // Moved to another account, the same asset gets a plan from the life it already had.
  await done("fixed_asset", "PATCH", { id, patch: { account_code: "212" } });
  expect(await written()).not.toEqual([]);
});

test.each([
  ["2131", 360],
  ["2135", 60],
  ["2183", 60],
])(
  "what nobody says of the life of equipment follows from its account: %s",
  async (account, life) => {
    // Takes the life out of the shared example, so that the account alone decides: 360 months for
    // 2131, 60 for the other two.
    const { useful_life_months: _, ...told } = { ...land, account_code: account };
    const { id } = await done("fixed_asset", "CREATE", told);
    expect(
      await books.rows("SELECT useful_life_months AS life FROM fixed_asset WHERE id = $1", [id]),
    ).toEqual([{ life }]);
  },
);

test("two bank accounts never share an IBAN", async () => {
  const iban = "FR76 3000 4000 0312 3456 7890 143";
  const { id } = await done("bank_account", "CREATE", { label: "Courant", iban });
  expect(await act("bank_account", "CREATE", { label: "Autre", iban })).toMatchObject({
    validation_errors: [{ loc: ["iban"] }],
  });
  // Sending its own IBAN back is no clash; the patch also sets the number for the next check.
  await done("bank_account", "PATCH", { id, patch: { iban, fec_account: "512001" } });
  // The same number with two zeros added counts as already taken.
  const sameNumber = { label: "Livret", fec_account: "51200100" };
  expect(await act("bank_account", "CREATE", sameNumber)).toMatchObject({
    message: "Le compte «\u00a0Courant\u00a0» a déjà ce numéro.",
    validation_errors: [{ loc: ["fec_account"] }],
  });
  await done("bank_account", "DELETE", { id });
});

test("a PDF cut into pieces, and a deleted piece brought back with its file", async () => {
  const { id, file } = await importPdf("lot", 3);
  const cut = (segments: object[]) =>
    act("document", "RECLASSIFY_DOCUMENT", { document_id: id, segments });
  const bill = { type: "FACTURE_FOURNISSEUR", pages: "1-2", reannotate: true };
  // Page 2 would be in both parts, and in the next call page 4 doesn't exist. Both are refused, so
  // the piece is still whole for the cut that follows.
  expect(await cut([bill, { type: "FRAIS", pages: "2-3" }])).toMatchObject({ status: "ERROR" });
  expect(await cut([bill, { type: "FRAIS", pages: "4" }])).toMatchObject({ status: "ERROR" });

  const answer = await cut([bill, { type: "FRAIS", pages: "3", summary: "Ticket" }]);
  // The first part keeps the id of the piece that was cut. Both parts are listed as still to be
  // annotated.
  expect(answer).toMatchObject({
    status: "OK",
    mode: "segment",
    segments_to_annotate: [
      { segment_id: id, pages: "1-2" },
      { type: "FRAIS", pages: "3", summary: "Ticket" },
    ],
  });
  const parts = answer.segments_to_annotate as { file: string; segment_id: string }[];
  const sizes = await Promise.all(
    parts.map(async (part) => {
      const pdf = await PDFDocument.load(await readFile(join(books.folder, part.file)));
      return pdf.getPages().map((page) => page.getWidth());
    }),
  );
  // Widths 101 and 102 show that the first part has pages 1 and 2, and 103 that the second has
  // page 3.
  expect(sizes).toEqual([[101, 102], [103]]);
  // The original stays on disk while its parts are in use.
  expect(await exists(join(books.folder, file))).toBe(true);

  const ticket = parts[1];
  const path = join(books.folder, ticket?.file ?? "");
  // Deleting the ticket takes its file from its place, and undoing brings back the file as well as
  // the row with its nature.
  const deleted = await done("document", "DELETE", { id: ticket?.segment_id });
  expect(await exists(path)).toBe(false);
  await undo(deleted);
  expect(await exists(path)).toBe(true);
  expect(
    await books.rows("SELECT nature FROM document WHERE id = $1", [ticket?.segment_id]),
  ).toEqual([{ nature: "FRAIS" }]);
});

test("who corrects data by the id of their piece is told that of its file", async () => {
  const { id } = await importPdf("recu", 5);
  const [piece] = await books.rows<{ source_file_id: string }>(
    "SELECT source_file_id FROM document WHERE id = $1",
    [id],
  );
  // The id of the piece is given where that of its file is wanted. The error names the right one.
  expect(await act("source_file", "PATCH", { id, patch: { extract_json: {} } })).toMatchObject({
    code: "not_found",
    message: expect.stringContaining(`source_file_id «\u00a0${piece?.source_file_id}`),
  });
});

test("another nature keeps the data that fit it", async () => {
  const { id } = await importPdf("seul", 1);
  const montants = { ttc: 10, has_taxes: false };
  await onPiece("ANNOTATE", {
    document_id: id,
    nature: "FACTURE_FOURNISSEUR",
    extract_json: { numero_facture: "A1", montants },
  });
  const reclassify = (type: string) =>
    done("document", "RECLASSIFY_DOCUMENT", { document_id: id, segments: [{ type }] });
  // A credit note can use the data of an invoice, so nothing has to be read again.
  expect(await reclassify("AVOIR_FOURNISSEUR")).toMatchObject({
    mode: "reclassify",
    segments_to_annotate: [],
  });
  // The data of an invoice don't fit a payslip, so the piece is to be annotated anew: it is
  // pending again and its amount is gone.
  expect(await reclassify("BULLETIN_PAIE")).toMatchObject({
    segments_to_annotate: [{ segment_id: id, type: "BULLETIN_PAIE" }],
  });
  expect(
    await books.rows("SELECT stage, nature, amount FROM document WHERE id = $1", [id]),
  ).toEqual([{ stage: "pending", nature: "BULLETIN_PAIE", amount: null }]);
});
