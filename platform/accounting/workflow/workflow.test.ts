/*
 * Drives two accounting stories through the books' tools and checks that the plan alone leads them
 * to their end. Each story maps a plan subject to the tool call that settles it; follow repeatedly
 * reads the plan, runs the step for its first action and records the subject. The recorded order
 * is then compared with the expected one. Steps look up ids when they run, because the rows they
 * need are created by earlier steps.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { WorkContextRecord } from "../records/periods";
import type { WorkflowPresentation } from "../records/workflow";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

/**
 * Replaced before each test, so the queries below that expect a single declaration or entry see
 * nothing from the other story.
 */
let books: TestBooks;
beforeEach(async () => {
  books = await openTestBooks();
});
afterEach(() => books.close());

const context = { reason: "Plan d’action" };
/**
 * Shared by the bank account that is created and the statements that are read, so both name the
 * same account.
 */
const iban = "FR7630006000011234567890189";
// Wholly past, whenever the test runs.
const year = new Date().getFullYear() - 1;

const act = (tool: string, action: string, params: object, entity?: string) =>
  books.done(tool, { action, params, context, ...(entity && { entity }) });

/**
 * Without a period the global scope is asked for outright, so the answer does not depend on the
 * session's current period.
 */
async function snapshot(period_id?: string): Promise<WorkflowPresentation> {
  const scope = period_id ? { period_id } : { scope: "global" };
  const answer = await books.done("workflow_status", { read_only: true, ...scope });
  return answer.presentation as WorkflowPresentation;
}

async function periodOf(label: string): Promise<string> {
  // Closed periods are included because the exercise is looked up again after its closing.
  const { contexts } = await books.done("work_contexts", { include_closed: true });
  const found = (contexts as WorkContextRecord[]).find((one) => one.label === label);
  return found?.period_id ?? "";
}

/** The actions that can be done now, whenever they are due; what is only watched waits for nobody. */
const ready = ({ action_plan: { quick_actions, soon, later } }: WorkflowPresentation) => [
  ...quick_actions,
  ...soon,
  ...later,
];
/**
 * Quick actions come before soon and later ones, so this is the most pressing action that nothing
 * blocks.
 */
const next = (presentation: WorkflowPresentation) => ready(presentation)[0];

/** Carries out what the plan puts first until nothing is left; each action has to go by it. */
async function follow(
  steps: Readonly<Record<string, () => Promise<unknown>>>,
  label?: string,
): Promise<string[]> {
  const done: string[] = [];
  // The plan is read afresh each time, since a step can change which actions exist and their
  // order. Without a label the whole company is followed.
  const look = async () => next(await snapshot(label && (await periodOf(label))));
  for (let first = await look(); first; ) {
    const step = steps[first.subject_key];
    // An action the story did not foresee fails here by its title instead of being passed over.
    if (!step) throw new Error(`Nobody knows how to do "${first.title}" (${first.subject_key})`);
    await step();
    done.push(first.subject_key);
    const after = await look();
    // Ids are compared, not subjects: the same subject may rightly come back later, as
    // entries.approve does once the return is filed.
    expect(after?.id, `${first.title} is still there`).not.toBe(first.id);
    first = after;
  }
  return done;
}

/**
 * The file's content is just its name, so different names give different bytes. What the document
 * says is supplied separately by read.
 */
async function bring(name: string): Promise<string> {
  const path = join(books.folder, "..", `${name}.pdf`);
  await writeFile(path, name);
  const args = { action: "IMPORT", params: { path, doc_date: `${year}-11-03` }, context };
  return String((await books.done("document_action", args, { actor: "LLM" })).id);
}

const read = (document_id: string, nature: string, extract_json: object) =>
  books.done(
    "document_action",
    { action: "ANNOTATE", params: { document_id, nature, extract_json }, context },
    { actor: "LLM" },
  );

/**
 * Takes the first row, so the query has to single out one record.
 */
const idOf = async (sql: string) => (await books.rows<{ id: string }>(sql))[0]?.id ?? "";

async function approveAll() {
  // Approves what is pending in the whole company, not just in the period being followed.
  for (const { id: header_id } of await books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE decision = 'PENDING'",
  )) {
    await act("accounting_action", "APPROVE_ENTRY", { header_id });
  }
}

async function setUp(regime: object) {
  await books.done("init_company", {
    siren: monthlyRegime.siren,
    name: "Atelier Lumen",
    adresse: "3 quai des Verriers",
    forme_juridique: "SASU",
    date_creation: `${year}-10-01`,
  });
  await books.done("init_fiscal_config", { ...monthlyRegime, ...regime });
  // It came here as it began: nobody else filed anything.
  await books.prepare("UPDATE company SET created_at = creation_date");
}

test("the plan leads a new company from its first day to its filed VAT return", async () => {
  const quarter = `TVA T4 ${year}`;
  // Taken before setUp, while there is no company yet: its setup must come first and be the one
  // hard diagnostic.
  const empty = await snapshot();
  expect(next(empty)?.subject_key).toBe("company.tax_setup");
  expect(empty.action_plan.diagnostics_summary.hard).toBe(1);
  await setUp({ regime_tva: "TRIMESTRIEL" });

  // A company in its first exercise pays no instalments of corporate tax.
  const instalments = await books.rows(
    `SELECT DISTINCT status FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = '2571' AND end_date < $1`,
    [`${year + 1}-01-01`],
  );
  // DISTINCT folds the rows into one, so this also fails if no instalment exists at all or if a
  // single one has another status.
  expect(instalments).toEqual([{ status: "EXEMPT" }]);

  // Imported before the plan is followed, so that a piece already waits to be read.
  const bill = await bring("verrerie");
  const steps = {
    "bank.setup": () =>
      act("entity_action", "CREATE", { label: "Compte courant", iban }, "bank_account"),
    "bank.import_statements": async () => {
      // Signed amounts keep the list short; -1200 becomes a DEBIT of 1200 and 5000 a CREDIT of
      // 5000.
      await read(await bring("releve"), "RELEVE_BANCAIRE", {
        iban,
        operations: [
          ["10-05", "VIR APPORT ANA PETIT", 5000],
          ["12-22", "PRLV VERRERIE DU NORD", -1200],
        ].map(([day, libelle, amount]) => ({
          type: "MOUVEMENT",
          date_operation: `${year}-${day}`,
          libelle,
          sens: Number(amount) < 0 ? "DEBIT" : "CREDIT",
          montant: Math.abs(Number(amount)),
        })),
      });
    },
    "pieces.read": () =>
      read(bill, "FACTURE_FOURNISSEUR", {
        numero_facture: "V-104",
        date_facture: `${year}-11-03`,
        accounting_category: "achat_marchandises",
        // The total is misread.
        montants: {
          ttc: 1300,
          has_taxes: true,
          detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }],
        },
        sender: { nom: "Verrerie du Nord" },
        receiver: { nom: "Atelier Lumen" },
      }),
    "pieces.complete": async () => {
      // The correction is made on the source file, whose id differs from that of the document
      // imported above.
      const id = await idOf(`SELECT source_file_id AS id FROM document WHERE id = '${bill}'`);
      // 1000 before tax at 20 % makes 1200, where 1300 was read. Only the total is patched.
      const patch = { extract_json: { montants: { ttc: 1200 } } };
      await act("entity_action", "PATCH", { id, patch }, "source_file");
    },
    "movements.explain": async () => {
      const movement = (word: string) =>
        idOf(`SELECT id FROM bank_transaction WHERE label LIKE '%${word}%'`);
      // The 1200 debit equals the bill's corrected total, so one line settles it in full.
      const lignes = [{ type: "TXN", txn_id: await movement("VERRERIE"), amount: 1200 }];
      await act("reconciliation_action", "RECONCILE_DOC", { doc_id: bill, lignes });
      const direct = { category: "apport_associe", justification: "Apport" };
      const params = { txn_id: await movement("APPORT"), ...direct };
      await act("reconciliation_action", "MATCH_DIRECT", params);
    },
    "entries.approve": approveAll,
    "declaration.prepare:CA3": async () =>
      act("fiscal_action", "PREPARE", { period_id: await periodOf(quarter), form_code: "CA3" }),
    "declaration.submit:CA3": async () => {
      // No filter is needed, as this story prepares a single declaration.
      const declaration_id = await idOf("SELECT id FROM fiscal_declaration");
      await act("fiscal_action", "SUBMIT", { declaration_id });
    },
  };
  const waiting = await snapshot(await periodOf(quarter));
  expect(waiting.period_status).toMatchObject({
    phase: "prerequisites_pending",
    is_partial: false,
  });
  // The return is listed as blocked, not ready, while its pieces and movements are still open.
  expect(waiting.action_plan.blocked.map(({ title }) => title)).toEqual([
    "Préparer la déclaration de TVA (CA3)",
  ]);
  const done = await follow(steps, quarter);
  // The account has no date of its own: until the return is nearly due, it is asked for first.
  expect(done).toContain("bank.setup");
  // The place of bank.setup shifts with the date the test runs, so it is left out; the rest must
  // follow exactly this order.
  expect(done.filter((subject) => subject !== "bank.setup")).toEqual([
    "pieces.read",
    "pieces.complete",
    "entries.approve",
    "bank.import_statements",
    "movements.explain",
    "declaration.prepare:CA3",
    "declaration.submit:CA3",
    "entries.approve", // of the VAT that is owed now
  ]);
  // Read again after the last step: nothing may still stand in the way of closing the quarter.
  const filed = await snapshot(await periodOf(quarter));
  expect(filed.period_status).toMatchObject({ closable: true, closure_blocking_codes: [] });
  expect(filed.inventory).toMatchObject({
    total: 3,
    transactions: [{ is_reconciled: true }, { is_reconciled: true }],
    obligations: [{ form_code: "CA3", status: "FILED", declaration_status: "filed" }],
  });
  expect(filed.plan_projection?.lanes).toMatchObject([
    { label: quarter, trustworthy: true, stages: { declaration: { state: "done" } } },
  ]);
});

test("an ended exercise is led through its last entries and its returns to its closing", async () => {
  // Without VAT the returns to file are those of the exercise, and the sale below counts for its
  // full 10,000.
  await setUp({ regime_tva: "FRANCHISE", assujetti_tva: false });
  const exercise = `Exercice ${year}`;
  const period_id = await periodOf(exercise);
  const sale = { description: "Luminaires", unit_price: 10_000 };
  await act("invoice_action", "CREATE", {
    buyer_name: "Hôtel Bellevue",
    issue_date: `${year}-12-01`,
    accounting_category: "vente_marchandises",
    lines: [sale],
  });
  const machine = {
    label: "Four",
    acquisition_date: `${year}-10-01`,
    acquisition_amount: 4000,
    account_code: "2154",
    useful_life_months: 48,
  };
  // Registering the asset gives the depreciation its basis; the entry that follows books the same
  // 4000 on the same account, 2154.
  await act("entity_action", "CREATE", machine, "fixed_asset");
  await act("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${year}-10-01`,
    libelle: "Four apporté par la gérante",
    justification: "Acheté avant la création",
    lignes: [
      { compte: "2154", debit: 4000 },
      { compte: "455", credit: 4000 },
    ],
  });
  // Each form needs two steps, prepared then submitted. The form code picks out the declaration,
  // since this story has several.
  const file = (code: string) => ({
    [`declaration.prepare:${code}`]: () =>
      act("fiscal_action", "PREPARE", { period_id, form_code: code }),
    [`declaration.submit:${code}`]: async () => {
      const sql = `SELECT id FROM fiscal_declaration WHERE form_code = '${code}'`;
      await act("fiscal_action", "SUBMIT", { declaration_id: await idOf(sql) });
    },
  });
  // These obligations are not filed here but marked as dealt with: das2, for instance, is skipped
  // under the code das2_required.
  const outside = (family: string) => ({
    [`declaration.service_backed.${family}`]: () =>
      act("period_action", "SKIP_BLOCKING", { period_id, code: `${family}_required` }),
  });
  const steps = {
    "bank.setup": () =>
      act("entity_action", "CREATE", { label: "Compte courant", iban }, "bank_account"),
    "bank.import_statements": async () => {
      // Two zero balances, on the first and last day, cover the exercise without any movement.
      // That is why these steps have none for movements.explain.
      const balance = { type: "SOLDE", libelle: "Solde", sens: "CREDIT", montant: 0 };
      const days = ["10-01", "12-31"].map((day) => ({
        ...balance,
        date_operation: `${year}-${day}`,
      }));
      await read(await bring("releve"), "RELEVE_BANCAIRE", { iban, operations: days });
    },
    "entries.approve": approveAll,
    "closing_operations.post_amort": () =>
      act("accounting_action", "POST_DEPRECIATION", { period_id }),
    "closing_operations.compute_tax": () =>
      act("od_manual_action", "CREATE", {
        type_od: "impot_societes",
        date_piece: `${year}-12-31`,
        libelle: "Impôt sur les sociétés",
        justification: "15 % du bénéfice",
        lignes: [
          { compte: "695", debit: 1462.5 },
          { compte: "444", credit: 1462.5 },
        ],
      }),
    ...file("2065"),
    ...file("LIASSE_RSI"),
    ...outside("das2"),
    ...outside("decloyer"),
    ...outside("revenu_dirigeant"),
    ...outside("depot_comptes"),
    "closing_operations.generate_closing": () => act("period_action", "CLOSE", { period_id }),
  };
  // Stops with the closing still undone: a blocked action is not among the ready ones, so follow
  // finds nothing left.
  const done = await follow(steps, exercise);
  // The balance of tax has a period of its own, and comes before the closing all the same.
  expect((await snapshot(period_id)).action_plan.blocked).toMatchObject([
    { title: "Clôturer l’exercice", summary: expect.stringContaining(`(Solde IS ${year})`) },
  ]);
  // The steps know nothing of this return because it belongs to another period; it is filed by
  // hand to release the closing.
  const balance = { period_id: await periodOf(`Solde IS ${year}`), form_code: "2572" };
  const { declaration_id } = await act("fiscal_action", "PREPARE", balance);
  await act("fiscal_action", "SUBMIT", { declaration_id });
  // Both passes are joined in one list, so the order of the closing operations is checked across
  // the interruption.
  done.push(...(await follow(steps, exercise)));
  expect(done.filter((subject) => subject.startsWith("closing"))).toEqual([
    "closing_operations.post_amort",
    "closing_operations.compute_tax",
    "closing_operations.generate_closing",
  ]);
  expect(done.at(-1)).toBe("closing_operations.generate_closing");
  // Entries still pending after the closing are approved before the next exercise is looked at.
  await approveAll();
  const following = await periodOf(`Exercice ${year + 1}`);
  // A function, not a value: the plan is read once to find the proposal and again to see it gone.
  const allocation = async () =>
    ready(await snapshot(following)).find(({ family }) => family.endsWith("compute_affectation"));
  // The entry proposed by the plan is posted unchanged, which shows that it is complete enough for
  // the tool to accept.
  await act("od_manual_action", "CREATE", (await allocation())?.entry ?? {});
  expect(await allocation()).toBeUndefined();
});
