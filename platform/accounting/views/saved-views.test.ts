/*
 * Reads the saved views by name from one seeded ledger and compares their rows with figures worked
 * out from the entries booked at the start. The ledger is shared by all tests, and later ones add
 * periods, obligations and filed declarations to it, so their order counts: the form's figure for
 * the previous year is 100 until a submitted declaration makes it 90. `read` puts a statement and
 * its order together, and `texts` flattens rows for comparison.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { book, enter, type Ledger, openLedger } from "../database/testing/ledger";
import { type Scope, wholeCompany } from "../periods/scope";
import { savedViews } from "./index";

let ledger: Ledger;

/**
 * The id is built like those of the seeded exercises, `per_2024` and `per_2025`, so that views
 * which look up the period find its row.
 */
const exercise = (year: number): Scope => ({
  kind: "period",
  periodId: `per_${year}`,
  label: `Exercice ${year}`,
  from: `${year}-01-01`,
  to: `${year}-12-31`,
});

beforeAll(async () => {
  ledger = await openLedger();
  // The rows cover the awkward cases: a stored path with backslashes, an internal address instead
  // of a path, a document with neither file, date nor third party, and periods of several types
  // that overlap within 2025.
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date) VALUES
       ('per_2024', 'EXERCICE', '2024-01-01', '2024-12-31'),
       ('per_2025', 'EXERCICE', '2025-01-01', '2025-12-31'),
       ('per_march', 'TVA', '2025-03-01', '2025-03-31'),
       ('per_spring', 'IS_ACOMPTE', '2025-04-01', '2025-06-30'),
       ('per_is', 'IS_SOLDE', '2025-01-01', '2025-12-31')`,
    `INSERT INTO fiscal_obligation (period_id, form_code, due_date)
     VALUES ('per_march', 'CA3', '2025-04-21'), ('per_is', '2572', '2026-05-15')`,
    "INSERT INTO third_party (id, name, role) VALUES ('tp_a', 'Alma', 'CLIENT'), ('tp_b', 'Bric', 'CLIENT')",
    `INSERT INTO source_file (id, filename, type, storage_url) VALUES
       ('sf_a', 'a.pdf', 'PDF', 'pieces/2025/03/FACTURE_CLIENT/a.pdf'),
       ('sf_old', 'a.pdf', 'PDF', 'C:\\Compta\\pieces\\2024\\a.pdf'),
       ('sf_fec', 'AC12', 'FEC', 'internal://fec/AC12'),
       ('sf_ca3', 'ca3.pdf', 'PDF', 'exports/ca3.pdf')`,
    `INSERT INTO document (id, source_file_id, nature, stage, doc_date, third_party_id, metadata) VALUES
       ('doc_a', 'sf_a', 'FACTURE_CLIENT', 'done', '2025-03-10', 'tp_a', '{"invoice_number": "F-7"}'),
       ('doc_old', 'sf_old', 'FACTURE_CLIENT', 'done', '2024-03-10', 'tp_b', '{}'),
       ('doc_fec', 'sf_fec', 'FACTURE_FOURNISSEUR', 'done', '2024-05-01', NULL, '{}'),
       ('doc_new', NULL, 'FRAIS', 'pending', NULL, NULL, '{}')`,
    `INSERT INTO fiscal_declaration (id, period_id, form_code, state, payload_json, source_file_id)
     VALUES ('decl_1', 'per_2025', 'CA3', 'PREPARED', '{}', 'sf_ca3')`,
  );
  // What `book` writes shows up among the approved figures, while the entry made with `enter`
  // stays PENDING. Amounts are debits when positive and credits when negative, and each entry sums
  // to zero.
  await ledger.write(async (tx) => {
    // A sale of 100 with 20 of VAT, owed by the client as 120.
    const sale = "411 120, 706 -100, 44571 -20";
    // The books of another program came whole, with what they began with.
    const before = { exercise: "per_2024", journal: "AN" };
    await book(tx, { ...before, day: "2024-01-01", lines: "512 900, 101 -900" });
    await book(tx, { day: "2024-03-10", exercise: "per_2024", lines: sale });
    // Hands on the client and VAT balances of the 2024 sale, with its 100 of income now in account
    // 120. Over all exercises this entry must be left out, or that sale would count twice.
    await book(tx, { day: "2025-01-01", journal: "AN", lines: "411 120, 44571 -20, 120 -100" });
    // The only booked entry with a document, from which the general ledger takes nature and
    // invoice number.
    await book(tx, { day: "2025-03-10", document: "doc_a", journal: "VE", lines: sale });
    await book(tx, {
      day: "2025-04-02",
      journal: "BQ",
      lines: "512 70, 411 -70",
    });
    // Must stay out of the balances and appear in the draft view with both of its lines.
    await enter(tx, {
      day: "2025-05-02",
      lines: "471 5, 401 -5",
    });
  });
});
afterAll(() => ledger.close());

/**
 * Joins the order to the SQL by hand, as a statement keeps them apart. A name that isn't in the
 * list leaves the text `undefined` as SQL, so the query fails instead of giving no rows.
 */
async function read(name: string, scope: Scope, params: object = {}) {
  const view = savedViews.find((one) => one.name === name);
  const statement = view?.prepare(params)(scope);
  const order = statement?.order ? `ORDER BY ${statement.order}` : "";
  return ledger.rows<Record<string, unknown>>(`${statement?.sql} ${order}`, statement?.values);
}

/**
 * Values come in the order of the SELECT list, so moving a column changes the text. Nulls join as
 * empty strings and leave a gap between two bars.
 */
const texts = (rows: readonly Record<string, unknown>[]) =>
  rows.map((row) => Object.values(row).join(" | "));

test("the trial balance of an exercise, and of all of them", async () => {
  // Account 411 has 120 handed on and 120 of the March sale, less 70 paid: 170. For account 120
  // only the code and the figures are checked, not its label. Over the whole company 411 is again
  // 240, from the two sales; with the balance handed on it would be 360.
  expect(texts(await read("balance", exercise(2025)))).toEqual([
    expect.stringMatching(/^120 .* 0 \| 100 \| -100$/),
    "411 | Clients | 240 | 70 | 170",
    "44571 | TVA collectée | 0 | 40 | -40",
    "512 | Banques | 70 | 0 | 70",
    "706 | Prestations de services | 0 | 100 | -100",
  ]);
  // What the second year began with is there already.
  expect(texts(await read("balance", wholeCompany))).toEqual([
    "101 | Capital | 0 | 900 | -900",
    "411 | Clients | 240 | 70 | 170",
    "44571 | TVA collectée | 0 | 40 | -40",
    "512 | Banques | 970 | 0 | 970",
    "706 | Prestations de services | 0 | 200 | -200",
  ]);
});

test("the general ledger names piece and third party of each line", async () => {
  // The slice skips account 120 and the opening line of 411. The payment has no document, so its
  // third party, nature and number are empty.
  expect(texts(await read("grand_livre", exercise(2025))).slice(2, 4)).toEqual([
    "411 | Clients | 2025-03-10 | VE | Alma | FACTURE_CLIENT | F-7 | Essai | 120 | 0",
    "411 | Clients | 2025-04-02 | BQ |  |  |  | Essai | 0 | 70",
  ]);
});

test("entries that wait tell what to look at", async () => {
  const rows = await read("brouillard-comptable", exercise(2025));
  expect(rows.map(({ compte, decision, risk_labels }) => [compte, decision, risk_labels])).toEqual([
    ["471", "PENDING", "Compte d’attente, Sans pièce"],
    ["401", "PENDING", "Tiers absent, Sans pièce"],
  ]);
});

test("pieces and third parties of an exercise; an undated piece may belong to any", async () => {
  const ids = async (name: string, params?: object) =>
    (await read(name, exercise(2025), params)).map(({ id }) => id);
  // The undated piece comes first because the view sorts nulls first; the piece of 2024 falls
  // outside the dates.
  expect(await ids("documents")).toEqual(["doc_new", "doc_a"]);
  expect(await ids("documents", { nature: "FACTURE_CLIENT", effective_stage: "done" })).toEqual([
    "doc_a",
  ]);
  // The other client has a document in 2024 only, so nothing of his lies within the exercise.
  expect(await ids("tiers")).toEqual(["tp_a"]);
});

// The same file is asked for as stored, under another root and with backslashes. With two `pieces`
// folders in a path the last one counts. A bare file name, or a folder whose name merely ends in
// `pieces`, finds nothing.
test.each([
  ["pieces/2025/03/FACTURE_CLIENT/a.pdf", "doc_a"],
  ["/home/anne/compta/pieces/2025/03/FACTURE_CLIENT/a.pdf", "doc_a"],
  ["D:\\Compta\\pieces\\2025\\03\\FACTURE_CLIENT\\a.pdf", "doc_a"],
  ["/home/anne/pieces/compta/pieces/2024/a.pdf", "doc_old"],
  ["internal://fec/AC12", "doc_fec"],
  ["a.pdf", undefined],
  ["autres-pieces/2024/a.pdf", undefined],
])("the piece at %s is %s", async (path, id) => {
  expect((await read("document-by-path", wholeCompany, { path }))[0]?.id).toBe(id);
});

test("a declaration is found by its id or by its file", async () => {
  const found = { declaration_id: "decl_1", form_code: "CA3", filename: "ca3.pdf" };
  const find = (params: object) => read("declaration-artifact", wholeCompany, params);
  expect(await find({ declaration_id: "decl_1" })).toMatchObject([found]);
  // Only the part from `exports/` on agrees with the stored address, and that is enough.
  expect(await find({ path: "/elsewhere/exports/ca3.pdf" })).toMatchObject([found]);
  // With neither id nor path the parameters themselves are refused, before any SQL runs.
  await expect(find({})).rejects.toThrow();
});

test("a form shows the books of two years, and what was filed once it was", async () => {
  const sales = async (scope: Scope) =>
    (await read("formulaire", scope, { form_code: "2052" })).find(
      ({ cell_ref }) => cell_ref === "FI",
    );
  // Each year has one sale of 100, so both columns agree as long as nothing has been filed.
  expect(await sales(exercise(2025))).toMatchObject({
    pdf_code: "FI",
    amount: 100,
    amount_n1: 100,
  });
  expect(await sales(wholeCompany)).toMatchObject({ amount: null, amount_n1: null });

  // Of a month a yearly form shows the year, and of a year a monthly one its last month.
  const march = { ...exercise(2025), periodId: "per_march" };
  expect(await sales(march)).toMatchObject({ amount: 100 });
  // Keeps the cells with an amount other than zero, so that the comparisons below look at figures
  // and not at the empty boxes of the form.
  const vat = async (scope: Scope) =>
    (await read("formulaire", scope, { form_code: "CA3" })).filter(({ amount }) => Number(amount));
  // Without this the equalities that follow would also hold between two empty lists.
  expect(await vat(march)).not.toEqual([]);
  expect(await vat(exercise(2025))).toEqual(await vat(march));
  // No VAT is declared for the days of an instalment.
  expect(await vat({ ...march, periodId: "per_spring" })).toEqual(await vat(march));

  await ledger.run(
    `INSERT INTO fiscal_declaration (period_id, form_code, state, payload_json) VALUES
       ('per_2024', 'LIASSE_RN', 'SUBMITTED', '{"2052": {"FI": {"amount": 90}}}'),
       ('per_is', '2572', 'SUBMITTED', '{"2572": {"11": {"amount": 7}}}')`,
  );
  // The year filed now shows its submitted 90 instead of the 100 in the books; 2025 has no such
  // filing and still shows the books.
  expect(await sales(exercise(2025))).toMatchObject({ amount: 100, amount_n1: 90 });
  expect(await read("formulaire", exercise(2025), { form_code: "2572" })).toContainEqual(
    expect.objectContaining({ cell_ref: "11", amount: 7 }),
  );
});

test("of instalments the one of the running quarter is shown: it is paid before the quarter ends", async () => {
  // Dates are counted from `current_date`, so `per_now` spans today whenever the test runs. The
  // choice has to fall on it although it hasn't ended and an older period and a later one have
  // obligations for the same form.
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date, metadata) VALUES
       ('per_now', 'IS_ACOMPTE', current_date - 70, current_date + 20, '{"label": "now"}'),
       ('per_next', 'IS_ACOMPTE', current_date + 21, current_date + 110, '{"label": "next"}')`,
    `INSERT INTO fiscal_obligation (period_id, form_code, due_date) VALUES
       ('per_spring', '2571', '2025-06-15'), ('per_now', '2571', current_date + 5),
       ('per_next', '2571', current_date + 95)`,
  );
  const [row] = await read("formulaire", wholeCompany, { form_code: "2571" });
  expect(row).toMatchObject({ period_label: "now" });
});

test("a new exercise shows the return of its first month, which isn't over", async () => {
  // The year is so far ahead that neither month has begun; with no month over, the earliest must
  // be shown and not the last.
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date, metadata) VALUES
       ('per_2090', 'EXERCICE', '2090-01-01', '2090-12-31', '{}'),
       ('per_first', 'TVA', '2090-01-01', '2090-01-31', '{"label": "first"}'),
       ('per_second', 'TVA', '2090-02-01', '2090-02-28', '{"label": "second"}')`,
    `INSERT INTO fiscal_obligation (period_id, form_code, due_date)
     VALUES ('per_first', 'CA3', '2090-02-21'), ('per_second', 'CA3', '2090-03-21')`,
  );
  const [row] = await read("formulaire", exercise(2090), { form_code: "CA3" });
  expect(row).toMatchObject({ period_label: "first" });
});
