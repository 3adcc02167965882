/*
 * Checks the question whether single invoices or deposits are already among the sales of a
 * closing: who asks it, about which invoice, and what waits for the answer. Small helpers make
 * papers with gross amounts, read the open questions from the database and answer them. The tests
 * share one set of books and restart it before they tell their papers, so none relies on what
 * another left there.
 */
import { expect, test } from "vitest";
import type { Data } from "../pieces/facts";
import type { WorkflowPresentation } from "../records/workflow";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import type { Telling } from "../testing/tellings";
import { deposit, sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const service = { accounting_category: "prestation_services", settlement_channel: "bank" };
/**
 * The gross amount is divided by 1.2 because the helper is given the net one: 1500 becomes 1250.
 * Whatever `more` holds comes last and replaces the defaults.
 */
const closing = (day: string, gross: number, more: Data = {}) =>
  takings(`Z ${day}`, day, gross / 1.2, { ...service, ...more });
const invoice = (day: string, gross: number, more: Data = {}) =>
  sale({
    ...service,
    numero_facture: `F ${day}`,
    date_facture: day,
    montants: taxed(gross / 1.2),
    description: "Réparation",
    ...more,
  });
/**
 * The cash channel has to follow the spread of `service`, or the bank channel from there would
 * win.
 */
const paidAhead = (day: string, gross: number) =>
  deposit({
    ...service,
    numero_facture: `A ${day}`,
    date_facture: day,
    montants: taxed(gross / 1.2),
    settlement_channel: "company_cash_530",
  });
const platform = (day: string, gross: number) =>
  closing(day, gross, { sales_source: "platform", sales_source_name: "Nuitalis" });

/** Why the VAT return of a month can't be prepared. */
async function refusalOf(month: string): Promise<unknown> {
  // The VAT period is found by its first day. The result is the message of the refusal, or
  // undefined when the return could be prepared.
  const [period] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-${month}-01`],
  );
  return (await desk.call("fiscal_action", "PREPARE", { ...period, form_code: "CA3" })).message;
}

interface Asked {
  readonly document_id: string;
  readonly code: string;
  readonly about: string;
}
/**
 * One row per question, so a paper with two questions appears twice and one without any not at
 * all. The codes are a regular expression: `_counted$` finds invoices_counted and deposits_counted
 * alike.
 */
const asked = (codes: string) =>
  desk.books.rows<Asked>(
    `SELECT id AS document_id, question->>'code' AS code, question #>> '{about,0}' AS about
     FROM document, jsonb_array_elements(blocking_reasons) AS question
     WHERE question->>'code' ~ $1 ORDER BY doc_date, id`,
    [codes],
  );
const answer = ({ document_id, code }: Asked, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution: { action } });

const firm = { receiver: { nom: "Concept Lila SARL" } };

// Each case gives a name, the months whose returns must wait, and the papers. Some papers are
// there to distract: an invoice of zero, a sold van, a second scan.
test.each<[string, readonly string[], readonly Telling[]]>([
  [
    "deposits at the desk, and a closing each week",
    ["03"],
    [
      ...[paidAhead("03-03", 360), paidAhead("03-10", 480)],
      ...["03-07", "03-14", "03-21", "03-28"].map((day, week) => closing(day, 1500 + 130 * week)),
    ],
  ],
  [
    "a platform's guest, and a firm that pays later",
    ["03"],
    [
      invoice("03-12", 600),
      invoice("03-25", 720, { ...firm, date_echeance: "04-24" }),
      platform("03-31", 2500),
    ],
  ],
  [
    "an invoice, and one that costs nothing",
    ["03"],
    [invoice("03-12", 600), invoice("03-20", 0, firm), closing("03-31", 2500)],
  ],
  [
    "an invoice, and the van that was sold",
    ["03"],
    [
      invoice("03-12", 600),
      invoice("03-20", 6000, { ...firm, accounting_category: "vente_immobilisation" }),
      closing("03-31", 2500),
    ],
  ],
  [
    "an invoice that was scanned twice",
    ["03"],
    [invoice("03-12", 600), invoice("03-12", 600), closing("03-31", 2500)],
  ],
  [
    "invoices and closings of two months",
    ["03", "04"],
    [
      ...[invoice("03-12", 600), invoice("04-14", 720)],
      ...[closing("03-31", 2500), closing("04-30", 2700)],
    ],
  ],
])("no return is prepared before somebody said who counts: %s", async (_, months, papers) => {
  // Papers are told in both orders, because the question must arise whether the closing or the
  // invoice comes first.
  for (const order of [papers, papers.toReversed()]) {
    await desk.restart();
    for (const paper of order) {
      await paper.tell(desk);
      // Suspected copies are rejected before the approval, so that of the invoice scanned twice
      // only one goes on and no other question stands in the way of the return.
      for (const copy of await asked("duplicate_suspect")) await answer(copy, "reject");
      await desk.approveAll();
    }
    for (const month of months) expect(await refusalOf(month)).toMatch(/comme (celui de )?«/);
    const open = await asked("_counted$");
    // Several closings may ask, but all about the same thing. A size of 1 also proves that at
    // least one question is open.
    expect(new Set(open.map(({ about }) => about)).size).toBe(1);
    // Just one question is answered, and those of the other papers must go with it. Deposits have
    // their own action, `apart`, where invoices take `none`.
    for (const one of open.slice(0, 1)) {
      await answer(one, one.code === "deposits_counted" ? "apart" : "none");
    }
    expect(await asked("_counted$")).toEqual([]);
    for (const month of months) expect(await refusalOf(month)).toBeUndefined();
  }
});

test("each paper asks as long as a sale of its days hangs on the answer, and names the next one when that one goes", async () => {
  await desk.restart();
  const [first, second] = [invoice("03-05", 600), invoice("03-12", 720)];
  const closings = [closing("03-07", 1500), closing("03-14", 1700)];
  const asking = [];
  // The closings come before the invoices, so their questions can only arise from papers that are
  // told later.
  for (const paper of closings) asking.push(await paper.tell(desk));
  const ids = [await first.tell(desk), await second.tell(desk)];
  await desk.approveAll();
  // Gives pairs of ids, the asking closing and the invoice it names, in the order of the closings'
  // days. Only the first question of a paper is read.
  const named = async () =>
    (
      await desk.books.rows<{ told: string }>(
        `SELECT id || ' ' || (blocking_reasons #>> '{0,details,context,other_document_id}') AS told
         FROM document WHERE blocking_reasons @> '[{"code": "invoices_counted"}]' ORDER BY doc_date`,
      )
    ).map(({ told }) => told);
  // Both name the invoice of 03-05, the earliest one, even though that of 03-12 is nearer to the
  // second closing.
  expect(await named()).toEqual(asking.map((id) => `${id} ${ids[0]}`));
  await closings[0]?.takeBack(desk, asking[0] ?? "");
  await desk.approveAll();
  // The other closing asks for itself, so it goes on when the first is taken back.
  expect(await named()).toEqual([`${asking[1]} ${ids[0]}`]);
  await first.takeBack(desk, ids[0] ?? "");
  await desk.approveAll();
  // With the earliest invoice gone, the question passes to that of 03-12 instead of ending.
  expect(await named()).toEqual([`${asking[1]} ${ids[1]}`]);
  await second.takeBack(desk, ids[1] ?? "");
  await desk.approveAll();
  expect(await named()).toEqual([]);
});

test("the plan has the returns of all months wait where their closings ask the same", async () => {
  await desk.restart();
  for (const month of ["03", "04"]) {
    await closing(`${month}-14`, 1700).tell(desk);
    await invoice(`${month}-12`, 720).tell(desk);
  }
  await desk.approveAll();
  const plan = async () => {
    const asks = { read_only: true, scope: "global" };
    const { presentation } = await desk.books.done("workflow_status", asks);
    // Three lists of the plan are joined, so that the test doesn't depend on how urgent a step is
    // held to be.
    const { quick_actions, soon, later } = (presentation as WorkflowPresentation).action_plan;
    return [...quick_actions, ...soon, ...later];
  };
  /** What can be prepared now, of these two months. */
  const ready = async () => {
    // A match yields the name of the month and a label without one yields nothing. Sorting puts
    // avril before mars, hence the order expected below.
    return (await plan())
      .filter(({ family }) => family === "declaration.prepare")
      .flatMap(({ business_scope: { label } }) => /mars|avril/.exec(label ?? "") ?? [])
      .toSorted();
  };
  expect(await ready()).toEqual([]);
  // A closing stands there with its own day, not with that of the invoice it asks about.
  const examples = (await plan()).flatMap(({ caused_by }) =>
    caused_by.flatMap(({ code, examples = [] }) => (code === "invoices_counted" ? examples : [])),
  );
  // Closings are of the 14th and invoices of the 12th, so the day tells which paper is shown. Two
  // months ask the same, yet there is one example, from March.
  expect(examples.map(({ subject }) => subject?.date?.slice(5))).toEqual(["03-14"]);
  const [first] = await asked("invoices_counted");
  // A single answer, given to the closing of March, must free April as well.
  if (first) await answer(first, "all");
  await desk.approveAll();
  expect(await ready()).toEqual(["avril", "mars"]);
});

test("what an invoice asked in former versions is asked by its closing once the books are opened", async () => {
  await desk.restart();
  const { books } = desk;
  const asking = await closing("03-14", 1500).tell(desk);
  const invoiced = await invoice("03-12", 600).tell(desk);
  await desk.approveAll();
  const question = "SELECT blocking_reasons FROM document WHERE id = $1";
  // Moves the question in one statement: the subquery still reads the closing's row as it was
  // before the update, so the invoice receives it, while the CASE without ELSE sets the closing's
  // own to null.
  await books.prepare(
    `UPDATE document SET blocking_reasons = CASE id WHEN $2 THEN (${question}) END WHERE id = ANY ($3)`,
    [asking, invoiced, [asking, invoiced]],
  );
  await books.prepare("UPDATE fiscal_settings SET metadata = metadata - 'examined_by'");
  // Proves that the former state is really there, as the last check would otherwise pass without
  // anything having been moved.
  expect(await asked("_counted$")).toMatchObject([{ document_id: invoiced }]);
  // Opening the same address again is what brings the question back to the closing, now that
  // `examined_by` has been removed.
  await books.done("set_database", { dsn: books.address });
  expect(await asked("_counted$")).toMatchObject([{ document_id: asking }]);
});
