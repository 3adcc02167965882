/*
 * Checks what is paid ahead of VAT (form 3514) and of corporate tax (form 2571), by preparing,
 * completing and submitting instalments as a user would and reading obligations and declarations
 * back from the database. The tests that use the shared desk build on what earlier ones left
 * there, so their order counts. Those that need another founding date, other settings or untouched
 * answers open books of their own and close them. The expected amounts follow from the tax or VAT
 * told in the same test.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
  // An exercise that is no calendar year keeps this regime after 2026.
  const regime = { ...monthlyRegime, regime_tva: "SIMPLIFIE", closing_month: 1 };
  // The company is dated back before its regime is set, so that obligations planned from the
  // settings already count it as present the year before.
  await cameBefore(desk);
  await desk.books.done("init_fiscal_config", regime);
});
afterAll(() => desk.books.close());

/** What was due before a company came is asked about first. */
const cameBefore = ({ books, year }: Bookkeeping) =>
  books.prepare("UPDATE company SET created_at = $1", [`${Number(year) - 1}-01-01`]);

/**
 * Takes the 3514 obligation whose period ends first. Both parts hang on that one period, so the
 * same row is expected to change its day and status as the parts are filed.
 */
const obligation = async () =>
  (
    await desk.books.rows<{ day: string; status: string; period_id: string }>(
      `SELECT to_char(due_date, 'MM-DD') AS day, status, period_id
       FROM fiscal_obligation JOIN period ON period.id = period_id
       WHERE form_code = '3514' ORDER BY end_date`,
    )
  )[0];

test("the simplified regime pays its VAT in two parts, one after the other", async () => {
  const first = await obligation();
  expect(first).toMatchObject({ day: "07-21", status: "LATE" });
  const params = { period_id: first?.period_id, form_code: "3514" };
  // A running year always has something that waits.
  await desk.invoice();
  // Reads the prepared declaration only: null means a figure that isn't known, undefined that
  // nothing is prepared.
  const payable = async () =>
    (
      await desk.books.rows<{ payable: number }>(
        "SELECT payable FROM fiscal_declaration WHERE state = 'PREPARED'",
      )
    )[0]?.payable;
  // The last yearly return is not known: a figure could only be guessed.
  const unknown = await desk.done("fiscal_action", "PREPARE", params);
  expect(unknown.to_check).toEqual([expect.stringContaining("ligne 57")]);
  expect(unknown.to_tell).toMatchObject([{ cell_ref: "base" }]);
  // The amount has to stay null here, since a 0 would read as nothing to pay.
  expect(await payable()).toBeNull();
  const tell = (cell_ref: string, amount: number) =>
    desk.done("fiscal_action", "UPSERT_INPUTS", { ...params, inputs: [{ cell_ref, amount }] });
  await tell("base", 2000);
  // The first part is 55 percent of the VAT told: 2000 gives 1100.
  expect(await payable()).toBe(1100);
  // Whoever lowers one instalment says nothing of the other.
  await tell("a_payer", 1000);
  expect(await payable()).toBe(1000);
  // The id from the first PREPARE still serves, because telling inputs prepared the same
  // declaration again instead of adding one.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id: unknown.declaration_id });

  // The first part is filed, yet the obligation isn't done with: it moves on to December.
  expect(await obligation()).toMatchObject({ day: "12-21", status: "LATE" });
  // Whoever looks at the plan or at the declarations finds the second part still to prepare.
  const answer = await desk.books.done("workflow_status", { period_id: first?.period_id });
  const { action_plan, inventory } = answer.presentation as WorkflowPresentation;
  // Not every entry of the plan is a list of actions, hence the test for an array.
  const actions = Object.values(action_plan).flatMap((bucket) =>
    Array.isArray(bucket) ? bucket.map(({ subject_key }) => subject_key) : [],
  );
  expect(actions).toContain("declaration.prepare:3514");
  // The submitted first part must not stand for the second one, which counts as not computed.
  expect(inventory.declarations).toEqual([]);
  expect(inventory.obligations).toContainEqual(
    expect.objectContaining({ form_code: "3514", declaration_status: "not_computed" }),
  );

  // Its form shows what is to come, not what was paid.
  const { rows } = await desk.books.done("view", { name: "formulaire", params });
  // The second part is 40 percent of the base of 2000, so 800. The 1000 typed in for the first
  // part has no effect on it.
  expect(rows).toContainEqual(expect.objectContaining({ cell_ref: "a_payer", amount: 800 }));

  const second = await desk.done("fiscal_action", "PREPARE", params);
  // The second part needs a declaration of its own, as the first was submitted and must stay as it
  // was.
  expect(second.declaration_id).not.toBe(unknown.declaration_id);
  expect(await payable()).toBe(800);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id: second.declaration_id });
  expect(await obligation()).toMatchObject({ status: "FILED" });
});

test("an instalment of nothing is done with once it is prepared; one on an unknown tax isn't nothing", async () => {
  // The two earliest instalments are taken, since the second has to make up for the first further
  // down.
  const [first, second] = await desk.books.rows<{ period_id: string }>(
    `SELECT period_id FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = '2571' ORDER BY end_date LIMIT 2`,
  );
  const params = { period_id: first?.period_id, form_code: "2571" };
  const outcome = () =>
    desk.books.rows(
      `SELECT payable, status FROM fiscal_declaration JOIN fiscal_obligation USING (period_id, form_code)
       WHERE period_id = $1`,
      [first?.period_id],
    );
  const unknown = await desk.done("fiscal_action", "PREPARE", params);
  expect(unknown.to_tell).toContainEqual(expect.objectContaining({ cell_ref: "impot_precedent" }));
  // An unknown tax leaves the obligation late and the amount null, unlike the EXEMPT that follows
  // once a small tax is told.
  expect(await outcome()).toEqual([{ payable: null, status: "LATE" }]);
  // Both cells get the same amount, so that the answer serves whichever of the two years the
  // instalment rests on. Null takes both answers back.
  const tell = (period_id: string | undefined, amount: number | null) => {
    const inputs = ["impot_reference", "impot_precedent"].map((cell_ref) => ({ cell_ref, amount }));
    return desk.done("fiscal_action", "UPSERT_INPUTS", { ...params, period_id, inputs });
  };
  await tell(first?.period_id, 2400);
  // A quarter of 2400 would be 600, but a tax this small asks for no instalment.
  expect(await outcome()).toEqual([{ payable: 0, status: "EXEMPT" }]);

  // What is told for another one counts here too: it is as small, and asks for nothing.
  await tell(second?.period_id, 2400);
  // The first instalment loses its own answer and has to live on what was told for the second.
  // Telling 2000 there prepares it again, and it has to stay prepared.
  await tell(first?.period_id, null);
  await tell(second?.period_id, 2000);
  const state = "SELECT state FROM fiscal_declaration WHERE period_id = $1";
  expect(await desk.books.rows(state, [first?.period_id])).toEqual([{ state: "PREPARED" }]);

  // Nothing was due while the last tax was unknown: the next instalment makes up for that, and says so.
  const inputs = [{ cell_ref: "impot_reference", amount: 4000 }];
  const late = { ...params, period_id: second?.period_id };
  await desk.done("fiscal_action", "UPSERT_INPUTS", { ...late, inputs });
  const { payable, to_check } = await desk.done("fiscal_action", "PREPARE", late);
  // A quarter of 4000 is 1000; the first instalment paid nothing, so the second asks for two
  // quarters, 2000.
  expect(payable).toBe(2000);
  expect(to_check).toContainEqual(expect.stringContaining("rattrape ce qui manquait"));
});

test("the tax that was told for one instalment is asked for by no other that is prepared", async () => {
  // The shared desk already has answers about the tax, which would hide whether one answer reaches
  // the others.
  const own = await openBookkeeping();
  await own.books.prepare("UPDATE company SET creation_date = '2015-03-01'");
  const due = await own.books.rows<{ period_id: string }>(
    "SELECT period_id FROM fiscal_obligation WHERE form_code = '2571' AND status = 'LATE'",
  );
  const places = due.map(({ period_id }) => ({ period_id, form_code: "2571" }));
  // The instalments are prepared while the tax is still unknown, so that the single answer below
  // has declarations to renew.
  for (const place of places) await own.done("fiscal_action", "PREPARE", place);
  const inputs = ["impot_reference", "impot_precedent"].map((cell_ref) => ({
    cell_ref,
    amount: 12_000,
  }));
  await own.done("fiscal_action", "UPSERT_INPUTS", { ...places[0], inputs });
  // DISTINCT leaves one row only if the declarations agree: a quarter of 12 000, 3000, for the one
  // that was told and for those that weren't.
  expect(await own.books.rows("SELECT DISTINCT state, payable FROM fiscal_declaration")).toEqual([
    { state: "PREPARED", payable: 3000 },
  ]);
  await own.books.close();
});

test("after another accountant's books the second instalment asks for the last tax, whatever is known of the one before", async () => {
  const own = await openBookkeeping();
  const instalments = await own.books.rows<{ id: string }>(
    `SELECT period.id FROM period JOIN fiscal_obligation ON period_id = period.id
     WHERE form_code = '2571' ORDER BY end_date LIMIT 2`,
  );
  // The instalments are sorted by the end of their period, so the first is March's and the second
  // June's.
  const [march, june] = instalments.map(({ id }) => ({ period_id: id, form_code: "2571" }));
  const founded = (year: number) =>
    own.books.prepare("UPDATE company SET creation_date = $1", [`${year}-03-01`]);
  const prepared = () => own.done("fiscal_action", "PREPARE", { ...june });
  // Only the tax of the year before is asked for, and the amount stays open until it is known.
  const asksForTax = {
    payable: null,
    to_tell: [
      { cell_ref: "impot_reference", label: `Impôt de ${Number(own.year) - 1} (2572, case 15)` },
    ],
  };
  // The question has to be the same for a company founded last year and, below, for one founded in
  // 2015.
  await founded(Number(own.year) - 1);
  expect(await prepared()).toMatchObject(asksForTax);
  await founded(2015);
  const tell = (place: object | undefined, cell_ref: string, amount: number) =>
    own.done("fiscal_action", "UPSERT_INPUTS", { ...place, inputs: [{ cell_ref, amount }] });
  // What March rested on says nothing of the tax that June needs, so June still asks. The 8000
  // counts again at the end of the test.
  await tell(march, "impot_precedent", 8000);
  expect(await prepared()).toMatchObject(asksForTax);

  // A former version took it for nothing, and never asked again.
  const status = () =>
    own.books.rows(
      "SELECT status FROM fiscal_obligation WHERE period_id = $1 AND form_code = '2571'",
      [june?.period_id],
    );
  // Writes the wrong zero by hand, to bring the books into the state that the migration has to
  // repair.
  await own.books.prepare("UPDATE fiscal_declaration SET payable = 0 WHERE period_id = $1", [
    june?.period_id,
  ]);
  // Setting the same database again makes the status follow the row that was changed by hand;
  // without it the next expectation would read the old one.
  await own.books.done("set_database", { dsn: own.books.address });
  expect(await status()).toEqual([{ status: "EXEMPT" }]);
  const migration = "../../../resources/database/migrations/0049_instalments-on-unknown-tax.sql";
  await own.books.prepare(await readFile(join(import.meta.dirname, migration), "utf8"));
  await own.books.done("set_database", { dsn: own.books.address });
  expect(await status()).not.toEqual([{ status: "EXEMPT" }]);
  // Two quarters of 12 000 are 6000. March stood at a quarter of 8000, 2000, so June asks for the
  // remaining 4000.
  expect(await tell(june, "impot_reference", 12_000)).toMatchObject({ payable: 4000 });
  await own.books.close();
});

test("the year after one that others kept is no first year; what was due before the books begin is nobody's to pay here", async () => {
  const own = await openBookkeeping();
  await cameBefore(own);
  await own.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "SIMPLIFIE" });
  const former = [`${Number(own.year) - 1}-01-01`, `${Number(own.year) - 1}-12-31`];
  // The year before is there but was kept elsewhere. With the company founded on its first day,
  // the current year is the second one, not the first.
  await own.books.prepare(
    `INSERT INTO period (id, type, start_date, end_date, managed_externally)
     VALUES ('per_former', 'EXERCICE', $1, $2, true)`,
    former,
  );
  await own.books.prepare("UPDATE company SET creation_date = $1", [former[0]]);
  const due = () =>
    own.books.rows<{ period_id: string; day: string; status: string }>(
      `SELECT period_id, to_char(due_date, 'MM-DD') AS day, status FROM fiscal_obligation
       WHERE form_code = '3514' ORDER BY due_date LIMIT 1`,
    );
  const [first] = await due();
  const params = { period_id: first?.period_id, form_code: "3514" };
  const toCheck = async () => (await own.done("fiscal_action", "PREPARE", params)).to_check;
  expect(await toCheck()).toEqual([expect.stringContaining("ligne 57")]);

  // Enters opening balances on the given day of the year and approves them, which is what makes
  // the books begin there.
  const opens = async (day: string) => {
    await own.done("od_manual_action", "CREATE", {
      type_od: "soldes_depart",
      libelle: "Soldes de départ",
      justification: "Balance",
      date_piece: `${own.year}-${day}`,
      lignes: [
        { compte: "512", debit: 5000 },
        { compte: "101", credit: 5000 },
      ],
    });
    await own.approveAll();
  };
  expect(first).toMatchObject({ day: "07-21", status: "LATE" });
  await opens("10-01");
  // Books that begin on 1 October leave out the July part, and December's becomes the first to
  // pay.
  expect(await due()).toMatchObject([{ day: "12-21", status: "LATE" }]);
  expect(await toCheck()).toEqual([expect.stringContaining("ligne 57")]);
  // Looked up before the second opening is written, while there is just one such document.
  const [october] = await own.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'OPENING_BALANCES'",
  );
  await own.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: october?.id,
    date_piece: `${own.year}-10-01`,
  });
  // With the opening reversed, the July part is due again: the plan follows the entries in both
  // directions.
  expect(await due()).toMatchObject([{ day: "07-21", status: "LATE" }]);
  await opens("12-31");
  // On 31 December both parts lie before the beginning, so nothing is left to pay.
  expect(await due()).toMatchObject([{ status: "EXEMPT" }]);
  await own.books.close();
});

test.each([7, 9, 11])(
  "an instalment of VAT that is due can be prepared in an exercise that ends in month %d",
  async (closing_month) => {
    const regime = { ...monthlyRegime, regime_tva: "SIMPLIFIE", closing_month };
    // This changes the regime of the shared desk, so a test placed after it would no longer find
    // the exercise that ends in January.
    await desk.books.done("init_fiscal_config", regime);
    // The late period that ends last is taken, whichever exercise it falls in.
    const [due] = await desk.books.rows<{ period_id: string }>(
      `SELECT period_id FROM fiscal_obligation JOIN period ON period.id = period_id
       WHERE form_code = '3514' AND status = 'LATE' ORDER BY end_date DESC LIMIT 1`,
    );
    const params = { period_id: due?.period_id, form_code: "3514" };
    expect(await desk.done("fiscal_action", "PREPARE", params)).toMatchObject({ status: "OK" });
  },
);

test("nothing is paid ahead of VAT for the time in franchise", async () => {
  const own = await openBookkeeping();
  const franchise = { regime_tva: "FRANCHISE", assujetti_tva: false };
  await own.books.done("init_fiscal_config", { ...monthlyRegime, ...franchise });
  // The order of the two settings counts: franchise first, then the simplified regime from 18
  // September, so that the year has a part without VAT.
  await own.books.done("init_fiscal_config", {
    ...monthlyRegime,
    regime_tva: "SIMPLIFIE",
    tva_depuis: `${own.year}-09-18`,
  });
  const [first] = await own.books.rows<{ day: string; period_id: string }>(
    `SELECT to_char(due_date, 'MM-DD') AS day, period_id FROM fiscal_obligation
     WHERE form_code = '3514' ORDER BY due_date LIMIT 1`,
  );
  // July falls in the time of franchise, so only the December part remains.
  expect(first?.day).toBe("12-21");
  const params = { period_id: first?.period_id, form_code: "3514" };
  const { to_tell } = await own.done("fiscal_action", "PREPARE", params);
  // There was no yearly return to take a line from.
  expect(to_tell).toMatchObject([{ cell_ref: "a_payer" }]);
  await own.books.close();
});

test("the balance of corporate tax names instalments that were filed, until their payment is there", async () => {
  const own = await openBookkeeping();
  // Registered at once, so that the books are closed even when an expectation fails.
  onTestFinished(() => own.books.close());
  await own.books.prepare("UPDATE company SET creation_date = '2015-03-01'");
  // IS_ACOMPTE sorts before IS_SOLDE, so the limit keeps the two earliest instalments.
  const periods = await own.books.rows<{ id: string; type: string }>(
    `SELECT id, type FROM period WHERE to_char(end_date, 'YYYY') = $1
       AND type IN ('IS_ACOMPTE', 'IS_SOLDE') ORDER BY type, end_date LIMIT 2`,
    [own.year],
  );
  const inputs = ["impot_reference", "impot_precedent"].map((cell_ref) => ({
    cell_ref,
    amount: 12_000,
  }));
  for (const { id } of periods) {
    const place = { period_id: id, form_code: "2571" };
    const { declaration_id } = await own.done("fiscal_action", "PREPARE", place);
    await own.done("fiscal_action", "UPSERT_INPUTS", { ...place, inputs });
    await own.done("fiscal_action", "SUBMIT", { declaration_id });
  }
  // Prepares the balance again and picks the amount of instalments out of its remarks, or
  // undefined when they name none. The pattern allows for the special spaces that French numbers
  // have between thousands.
  const named = async () => {
    const [balance] = await own.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'IS_SOLDE' AND end_date = $1",
      [`${own.year}-12-31`],
    );
    const place = { period_id: balance?.id, form_code: "2572" };
    const { to_check } = await own.done("fiscal_action", "PREPARE", place);
    return /([\d\s]+)\s€ d’acomptes/.exec(String(to_check))?.[1];
  };
  // A payment is a bank movement of 3000 going out, booked directly as corporate tax; it has to be
  // approved before it counts.
  const pay = async (month: string) => {
    const { txn_id } = await own.movement(month, -3000);
    const told = { txn_id, category: "impot_benefice", justification: "Relevé" };
    await own.done("reconciliation_action", "MATCH_DIRECT", told);
    await own.approveAll();
  };
  // Two instalments of 3000 were filed and none is paid, so 6000 is named. The first payment
  // leaves 3000, the second removes the remark.
  expect(await named()).toMatch(/^6\s000$/);
  await pay("03");
  expect(await named()).toMatch(/^3\s000$/);
  await pay("06");
  expect(await named()).toBeUndefined();
});
