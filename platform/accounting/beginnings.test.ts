import { expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "./records/workflow";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";
import { takeOver } from "./testing/former-books";

/** A company that came here in July of last year, the first months of which somebody else kept. */
async function openInJuly(created: string, regime: object = {}): Promise<Bookkeeping> {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const { books, year } = desk;
  await books.done("init_company", { siren: monthlyRegime.siren, date_creation: created });
  await books.done("init_fiscal_config", { ...monthlyRegime, ...regime });
  await books.prepare("UPDATE company SET created_at = $1", [`${year}-07-06`]);
  return desk;
}

const lastYear = new Date().getFullYear() - 1;

async function declaredElsewhere({ books, done, year }: Bookkeeping) {
  const periods = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date BETWEEN $1 AND $2",
    [`${year}-01-01`, `${year}-06-30`],
  );
  for (const { id } of periods) {
    await done("period_action", "SET_MANAGED_EXTERNALLY", { period_id: id, value: true });
  }
}

const missing = async ({ books }: Bookkeeping) =>
  (
    await books.rows<{ month: string }>(
      "SELECT to_char(first_day, 'MM-DD') AS month FROM missing_months() ORDER BY first_day",
    )
  ).map(({ month }) => month);

/** Brings balances along: debits count up. */
async function open(desk: Bookkeeping, day: string, balances: Readonly<Record<string, number>>) {
  const lignes = Object.entries(balances).map(([compte, amount]) => ({
    ...{ compte, debit: Math.max(amount, 0), credit: Math.max(-amount, 0) },
  }));
  const date_piece = `${desk.year}-${day}`;
  await desk.approve(await desk.bring("OPENING_BALANCES", { date_piece, lignes }));
}

/** The balances that the plan asks for, and what waits for something else. */
async function planOf({ books }: Bookkeeping) {
  const answer = await books.done("workflow_status", { read_only: true, scope: "global" });
  const { action_plan: plan } = answer.presentation as WorkflowPresentation;
  const actions = [...plan.quick_actions, ...plan.soon, ...plan.later, ...plan.blocked];
  return {
    start: actions.find(({ family }) => family === "opening_balances.manual")?.entry,
    waiting: plan.blocked.map(({ subject_key }) => subject_key),
  };
}

/** Why the annual return can't be prepared; nothing once it can. */
async function prepare({ books, call, year }: Bookkeeping, form_code: string) {
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${year}-12-31`],
  );
  const answer = await call("fiscal_action", "PREPARE", { period_id: exercise?.id, form_code });
  return answer.status === "OK" ? undefined : String(answer.message);
}

test("months that somebody else kept are missing until they were brought along", async () => {
  const desk = await openInJuly(`${lastYear}-03-02`);
  expect(await missing(desk)).toEqual([]);
  await declaredElsewhere(desk);
  expect(await missing(desk)).toEqual(["03-02", "04-01", "05-01", "06-01"]);
  const { start, waiting } = await planOf(desk);
  expect(start).toMatchObject({
    date_piece: `${desk.year}-07-01`,
    justification: `Balance au 30/06/${desk.year}`,
  });
  expect(waiting).toContain("declaration.prepare:LIASSE_RSI");
  expect(await prepare(desk, "LIASSE_RSI")).toContain(`manquent\u00a0: mars à juin ${desk.year}.`);
  // Whoever brings their papers along keeps them here.
  await desk.invoice({ date_facture: `${desk.year}-03-12` });
  expect(await missing(desk)).toEqual(["04-01", "05-01", "06-01"]);
});

test("what another program had booked covers the days until its last payment", async () => {
  const desk = await openInJuly("2015-05-04");
  await declaredElsewhere(desk);
  await takeOver(desk, [
    ["0101 AN", "512 8000", "101 -8000"],
    ["0612 BQ", "512 -100", "627 100"],
    ["0620 AC", "627 100", "401 Banque -100"],
  ]);
  const [day] = await desk.books.rows("SELECT movements_begin()");
  expect(day).toEqual({ movements_begin: `${desk.year}-06-13` });
  expect(await missing(desk)).toEqual([]);
});

test("what founders paid before the first day is booked on it, and keeps its own date", async () => {
  const desk = await openInJuly(`${lastYear}-03-02`);
  const piece = await desk.invoice({ date_facture: `${lastYear}-02-20` });
  const { statement, txn_id } = await desk.movement("02", -120);
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: piece,
    lignes: [{ type: "TXN", txn_id, amount: 120 }],
  });
  const days = await desk.books.rows(
    `SELECT DISTINCT entry_date, doc_date FROM journal_entry_header
     JOIN document ON document.id = source_doc_id WHERE source_doc_id = ANY ($1)`,
    [[piece, statement]],
  );
  expect(days).toEqual([{ entry_date: `${lastYear}-03-02`, doc_date: `${lastYear}-02-20` }]);
  // One of years before was misread.
  const misread = await desk.invoice({ date_facture: `${lastYear - 5}-02-20` });
  expect((await desk.questionsOf(misread))[0]?.description).toContain("Aucun exercice");
});

test("what is older than the opening balances counts in them alone", async () => {
  const desk = await openInJuly("2015-05-04");
  const piece = await desk.invoice({ date_facture: `${lastYear}-06-12` });
  const { statement } = await desk.movement("06", -120);
  const held = () => desk.books.rows("SELECT bank_balance(current_date)::int AS held");
  expect(await held()).toEqual([{ held: -120 }]);
  await open(desk, "07-01", { 512: 8000, 101: -8000 });
  expect(await held()).toEqual([{ held: 8000 }]);
  const [asked] = await desk.questionsOf(piece);
  expect(asked?.description).toContain("est tenu ailleurs, avec cette pièce");
  const [txn] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  const wait = { txn_id: txn?.id, resolution_action: "POST_TO_471" };
  const refused = await desk.call("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", wait);
  expect(refused.message).toContain("compris dans les soldes de départ");
  expect(await desk.stageOf(statement)).toBe("extracted");
  // Unless nobody had counted it.
  const answer = { document_id: piece, code: "period_mismatch" };
  const resolution = { action: "current_exercise" };
  await desk.done("document_action", "RESOLVE_BLOCKING", { ...answer, resolution });
  const [entry] = await desk.books.rows<{ day: string }>(
    "SELECT entry_date AS day FROM journal_entry_header WHERE source_doc_id = $1",
    [piece],
  );
  expect(entry?.day).toBe(`${lastYear + 1}-01-01`);
});

test("the bank's money is what its last statement says, whatever the books hold of it", async () => {
  const desk = await openInJuly("2015-05-04");
  const line = (type: string, day: string, libelle: string, montant: number) => ({
    ...{ type, date_operation: `${desk.year}-${day}`, libelle, sens: "CREDIT", montant },
  });
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      line("SOLDE", "07-01", "Ancien solde", 8200),
      line("MOUVEMENT", "07-12", "VIR CLIENT", 600),
      line("SOLDE", "07-31", "Nouveau solde", 8800),
    ],
  });
  await desk.movement("08", -100);
  const [held] = await desk.books.rows("SELECT bank_balance(current_date)::int AS held");
  expect(held).toEqual({ held: 8700 });
  // Nobody said that these months were kept elsewhere: their statements are asked for.
  expect(await missing(desk)).toEqual(["01-01", "02-01", "03-01", "04-01", "05-01", "06-01"]);
  expect(await prepare(desk, "LIASSE_RSI")).toContain(`janvier à juin ${desk.year}`);
  await open(desk, "07-01", { 512: 8200, 101: -8200 });
  expect(await missing(desk)).toEqual([]);
  expect(await desk.books.rows("SELECT bank_balance(current_date)::int AS held")).toEqual([held]);
});
