/*
 * Drives the period tools from end to end on one set of test books, opened before the first test
 * and closed after the last. The tests build on each other and need their order: a session's
 * choice of context, changed settings and stored entries all stay for those that follow. Calls
 * expected to fail go through books.call, whose answer carries the status, and the database is
 * read directly where the answer alone would not prove the effect.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
let exercises: { period_id: string; label: string; start_date: string; end_date: string }[];
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  const answer = await books.done("init_fiscal_config", monthlyRegime);
  // Oldest first: the tests take the first as the former exercise and the second as the one its
  // balances go to.
  exercises = answer.exercises as typeof exercises;
});
afterAll(() => books.close());

/**
 * Hands back the answer as it is, so that a test can also look at a refusal.
 */
const act = (action: string, params: object, tool = "period_action") =>
  books.call(tool, { action, params });

/**
 * Closed exercises have to be asked for, since the closing test looks up the former one after it
 * was closed. The result is undefined when no context has this id.
 */
async function contextOf(id: string | undefined) {
  const answer = await books.done("work_contexts", { include_closed: "true" });
  const contexts = answer.contexts as { period_id: string }[];
  return contexts.find(({ period_id }) => period_id === id);
}

test("work contexts: newest exercise first, each with its periods", async () => {
  const { contexts } = await books.done("work_contexts", { read_only: true });
  const list = contexts as { period_type: string; exercise_id: string; period_id: string }[];
  const [, latest] = exercises;
  expect(list[0]).toMatchObject({
    period_id: latest?.period_id,
    exercise_id: latest?.period_id,
    label: latest?.label,
    stage: "open",
    phase: "in_progress",
    closable: false,
  });
  // The 36 contexts are two exercises with 18 each. The first 18 must all belong to the latest, so
  // the two groups do not mix.
  expect(list.slice(0, 18).every(({ exercise_id }) => exercise_id === latest?.period_id)).toBe(
    true,
  );
  expect(list).toHaveLength(36);
});

test("a session keeps its own work context, the others keep theirs", async () => {
  const [former] = exercises;
  const chosen = await books.done(
    "set_work_context",
    { mode: "period", period_id: former?.period_id },
    { session: "one", actor: "LLM" },
  );
  expect(chosen).toMatchObject({
    kind: "period",
    label: former?.label,
    presentation: { action: "set_work_context", period_id: former?.period_id },
  });
  expect(
    await books.call("set_work_context", { mode: "period", period_id: "per_x" }),
  ).toMatchObject({
    status: "ERROR",
    code: "not_found",
  });
  // Choosing a context leaves no trace among the audited actions, neither the choice that worked
  // nor the one that failed.
  expect(
    await books.rows("SELECT 1 FROM audit_action WHERE business_action = 'set_work_context'"),
  ).toEqual([]);
});

test("what the agent looked at says its period: pages read it again when the session has gone on", async () => {
  const [former] = exercises;
  // Asks as the agent in session "one", which chose the former exercise in the test before.
  const paramsOf = async (args: object) => {
    const options = { session: "one", actor: "LLM" } as const;
    const answer = await books.done("view", { name: "balance", ...args }, options);
    return (answer.presentation as { params: object }).params;
  };
  // Without a period in the call, the answer names the one from the session, so a page that
  // repeats these params later does not depend on where the session has moved.
  expect(await paramsOf({})).toEqual({ period_id: former?.period_id });
  // A mode given in the call wins, and the session's period is not added to it.
  expect(await paramsOf({ period_mode: "all" })).toEqual({ period_mode: "all" });
});

test("formalities of an ended exercise: skipped means filed outside, and can be asked again", async () => {
  const [former] = exercises;
  const period_id = former?.period_id;
  const status = () =>
    books.rows(
      `SELECT status FROM fiscal_obligation WHERE period_id = $1 AND form_code = 'DEPOT_COMPTES'`,
      [period_id],
    );
  // The code of the question and the form_code of the obligation differ: depot_comptes_required is
  // the question about DEPOT_COMPTES.
  const question = { period_id, code: "depot_comptes_required" };
  const skipped = await books.done("period_action", {
    action: "SKIP_BLOCKING",
    params: { ...question, reason: "Déposé par le cabinet" },
  });
  expect(skipped.effects).toMatchObject({
    period_id,
    resolved_blockings: [{ entity_type: "period", entity_id: period_id, code: question.code }],
  });
  expect(skipped.presentation).toMatchObject({
    _tolvo_activity: [{ items: [{ detail: `${former?.label} · Dépôt des comptes` }] }],
  });
  expect(await status()).toEqual([{ status: "FILED" }]);
  // Reads the whole table, so no earlier test may skip a question.
  expect(
    await books.rows("SELECT code, outcome, period_id, unskipped_at FROM audit_blocking"),
  ).toEqual([{ code: question.code, outcome: "skipped", period_id, unskipped_at: null }]);
  // Skipping once more is no second action.
  expect((await act("SKIP_BLOCKING", question)).presentation).not.toHaveProperty("_correlation_id");

  await books.done("period_action", { action: "UNSKIP_BLOCKING", params: question });
  expect(await status()).not.toEqual([{ status: "FILED" }]);
  // Asking again keeps the row of the skip and marks it with a time, so the history stays
  // complete.
  expect(
    await books.rows("SELECT 1 FROM audit_blocking WHERE unskipped_at IS NOT NULL"),
  ).toHaveLength(1);
  expect(await act("SKIP_BLOCKING", { period_id, code: "inconnu" })).toMatchObject({
    status: "ERROR",
  });
});

test("a formality that was done elsewhere is done with, also when its document was prepared here", async () => {
  const question = { period_id: exercises[0]?.period_id, code: "revenu_dirigeant_required" };
  const { period_id } = question;
  const params = { period_id, form_code: "REVENU_DIRIGEANT" };
  // Preparing the document first gives the obligation a state of its own, which the skip then has
  // to override.
  await books.done("fiscal_action", { action: "PREPARE", params });
  // Searches the whole action plan as text, so the form counts as left wherever the plan mentions
  // it.
  const left = async () => {
    const { presentation } = await books.done("workflow_status", { read_only: true, period_id });
    return JSON.stringify((presentation as WorkflowPresentation).action_plan).includes(
      "REVENU_DIRIGEANT",
    );
  };
  expect(await act("SKIP_BLOCKING", question)).toMatchObject({ status: "OK" });
  expect(await left()).toBe(false);
  expect(await act("UNSKIP_BLOCKING", question)).toMatchObject({ status: "OK" });
  expect(await left()).toBe(true);
});

test("the kind of annual return is asked for each exercise that the settings leave open", async () => {
  const { siren } = monthlyRegime;
  const period_id = exercises[0]?.period_id;
  const question = { period_id, code: "liasse_regime_choice" };
  // Not limited to one period: the returns of both exercises show up here.
  const returns = () =>
    books.rows(
      "SELECT form_code FROM fiscal_obligation WHERE form_code LIKE 'LIASSE%' ORDER BY form_code",
    );
  await books.done("init_fiscal_config", { siren, regime_fiscal: "" });
  expect(await returns()).toEqual([]);
  // This question needs an answer and cannot be skipped, because the answer decides which form is
  // due.
  expect(await act("SKIP_BLOCKING", question)).toMatchObject({ status: "ERROR" });
  await books.done("period_action", {
    action: "RESOLVE_BLOCKING",
    params: { ...question, resolution: { regime_fiscal: "RN" } },
  });
  // One row although there are two exercises: the answer holds for the exercise it was given for,
  // not for the company's settings.
  expect(await returns()).toEqual([{ form_code: "LIASSE_RN" }]);
  expect(await contextOf(period_id)).toMatchObject({ phase: "ready_to_declare" });
  await books.done("init_fiscal_config", { siren, regime_fiscal: "RSI" });
  // The settings now bring a return of their own, while the one chosen for the single exercise
  // stays as it was.
  expect(await returns()).toEqual([{ form_code: "LIASSE_RN" }, { form_code: "LIASSE_RSI" }]);
});

test("closing an exercise carries its balances over; reopened, only the difference follows", async () => {
  const [former, latest] = exercises;
  // Books a purchase on the last day of the former exercise, 606 in debit and 512 in credit. The
  // lines take the header's id from RETURNING, because in PostgreSQL a statement does not see rows
  // it has just inserted when it selects from the table.
  const pay = (id: string, amount: number) =>
    books.prepare(
      `WITH header AS (
         INSERT INTO journal_entry_header (id, exercise_id, journal_code, entry_date, label, total_debit, total_credit)
         VALUES ($1, $2, 'AC', $3, 'Achat', $4, $4) RETURNING id)
       INSERT INTO journal_entry_line (header_id, line_no, account_code, debit, credit)
       SELECT id, 1, '606', $4::numeric, 0 FROM header UNION ALL SELECT id, 2, '512', 0, $4::numeric FROM header`,
      [id, former?.period_id, former?.end_date, amount],
    );
  // Approves every waiting entry, whichever exercise it is in, and uses its id as its number.
  const approveAll = () =>
    books.prepare(
      `UPDATE journal_entry_header SET decision = 'APPROVED', ecriture_num = id, approved_at = now()
       WHERE decision = 'PENDING'`,
    );
  // Only entries that still wait for approval, so an opening approved earlier does not show up
  // again.
  const opening = () =>
    books.rows(
      `SELECT account_code, debit, credit FROM journal_entry_line JOIN journal_entry_header header
         ON header.id = header_id
       WHERE exercise_id = $1 AND journal_code = 'AN' AND decision = 'PENDING' ORDER BY account_code`,
      [latest?.period_id],
    );
  await pay("jeh_1", 120.1);
  // An entry still waiting for approval holds up the closing.
  expect(await act("CLOSE", { period_id: former?.period_id })).toMatchObject({
    error: expect.stringContaining("attend votre validation"),
  });
  await approveAll();
  const closed = await books.done("period_action", {
    action: "CLOSE",
    params: { period_id: former?.period_id },
  });
  expect(closed.effects).toMatchObject({
    transitions: { period_finalized: true, final_entry_generated: true },
  });
  // The charge of 120.1 is the whole result, a loss, so it opens on 129 in debit against the same
  // credit on 512.
  expect(await opening()).toEqual([
    { account_code: "129", debit: 120.1, credit: 0 },
    { account_code: "512", debit: 0, credit: 120.1 },
  ]);
  expect(await contextOf(former?.period_id)).toMatchObject({ stage: "closed", phase: "closed" });
  // Closing a closed exercise again writes nothing.
  expect((await act("CLOSE", { period_id: former?.period_id })).presentation).not.toHaveProperty(
    "_db_mutations",
  );

  await approveAll();
  // Its owners decide on this loss before it grows.
  await books.done("od_manual_action", {
    action: "CREATE",
    params: {
      type_od: "affectation_resultat",
      date_piece: latest?.start_date,
      libelle: "Affectation",
      justification: "Assemblée",
      lignes: [
        { compte: "119", debit: 120.1 },
        { compte: "129", credit: 120.1 },
      ],
    },
  });
  await approveAll();
  // A reason made of blanks counts as none.
  expect(await act("REOPEN", { period_id: former?.period_id, reason: " " })).toMatchObject({
    status: "ERROR",
  });
  await books.done("period_action", {
    action: "REOPEN",
    params: { period_id: former?.period_id, reason: "Facture oubliée" },
  });
  expect(
    await books.rows(
      "SELECT metadata->'reopens'->0->>'reason' AS reason FROM period WHERE id = $1",
      [former?.period_id],
    ),
  ).toEqual([{ reason: "Facture oubliée" }]);
  await pay("jeh_2", 10);
  await approveAll();
  // The loss is now 130.1, of which 120.1 is already in the approved opening entry.
  const again = await act("CLOSE", { period_id: former?.period_id });
  // Before it is approved, the next exercise still begins with the old result.
  expect(String(again.to_check)).toMatch(/À valider pour l’ouverture.*À-nouveaux.*\(10,00.€\)/);
  // The dot before the euro sign accepts whatever kind of space the amount is formatted with.
  expect(String(again.to_check)).toMatch(/affectation du résultat, 10,00.€ de moins à répartir/);
  // 130.1 less the approved 120.1 leaves 10 on each account. The transfer from 129 to 119 does not
  // disturb this, since only entries of the journal AN are set against the new balances.
  expect(await opening()).toEqual([
    { account_code: "129", debit: 10, credit: 0 },
    { account_code: "512", debit: 0, credit: 10 },
  ]);
  expect(await act("CLOSE", { period_id: latest?.period_id })).toMatchObject({ status: "ERROR" });
});

test("a missing period is added once, with its obligations, and only where the regime has it", async () => {
  // The year before the first exercise, for which no period exists yet.
  const year = Number(exercises[0]?.start_date.slice(0, 4)) - 1;
  const asked = { type: "TVA", period_month: `${year}-05` };
  const added = await books.done("period_action", { action: "INITIALIZE_PERIOD", params: asked });
  expect(added).toMatchObject({ noop: false });
  // The second request finds the period and answers with the same id instead of adding a twin.
  expect(await act("INITIALIZE_PERIOD", asked)).toMatchObject({
    noop: true,
    period_id: added.period_id,
  });
  expect(
    await books.rows("SELECT form_code FROM fiscal_obligation WHERE period_id = $1", [
      added.period_id,
    ]),
  ).toEqual([{ form_code: "CA3" }]);
  // Under IR the company pays no corporate tax, so the calendar has no IS_SOLDE period to add.
  await books.done("init_fiscal_config", { siren: monthlyRegime.siren, regime_imposition: "IR" });
  expect(
    await act("INITIALIZE_PERIOD", { type: "IS_SOLDE", period_month: `${year}-05` }),
  ).toMatchObject({
    status: "ERROR",
  });
});
