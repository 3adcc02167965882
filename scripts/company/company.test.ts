/*
 * Fills the books of the first sample company once, then checks the story behind them, the words
 * of the activity, the agent's plan and the copies made in the database. The two story tests call
 * `tellStory` on their own and need no books. The others share `books`, and the activity test also
 * reads the answers recorded while the books were filled. The last test approves what waits and
 * multiplies the books, so tests that need them as `fillBooks` left them belong before it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Answer } from "../../platform/accounting/core/tool";
import { blockingTitle } from "../../platform/accounting/records/blockings";
import type { ToolPresentation } from "../../platform/accounting/records/presentation";
import { openTestBooks, type TestBooks } from "../../platform/accounting/testing/books";
import { buildEpisodes } from "../../renderer/activity/episodes/episodes";
import { collectEvents } from "../../renderer/activity/events/collect";
import { companies } from "./companies";
import { fillBooks } from "./index";
import { BookKeeper } from "./keep-books";
import { multiplyBooks } from "./multiply";
import { tellStory, withVat } from "./story";

const [company] = companies;
let books: TestBooks;
const answers: Answer[] = [];
beforeAll(async () => {
  books = await openTestBooks(company.siren);
  // Stands between `fillBooks` and the tools to record what succeeded. Refused calls are left out,
  // and later tests call `books` directly, so nothing is added after the filling.
  const callTool: TestBooks["call"] = async (...call) => {
    const answer = await books.call(...call);
    if (answer.status === "OK") answers.push(answer);
    return answer;
  };
  // At 36 pieces everything goes through the tools: no copies are made, so no `place` is needed,
  // and VAT is declared month by month.
  await fillBooks(callTool, { company, pieces: 36 });
});
afterAll(() => books.close());

test("the same number tells the same story, of as many pieces as asked", () => {
  const tell = (pieces: number, seed: number) =>
    tellStory({ company, pieces, seed, today: "2026-05-20" });
  expect(tell(40, 7)).toEqual(tell(40, 7));
  expect(tell(40, 7)).not.toEqual(tell(40, 8));
  // The story itself has no upper limit: 900 is more than `fillBooks` would ask of it at once.
  for (const pieces of [12, 40, 900]) {
    expect(tell(pieces, 1).flatMap((month) => month.pieces)).toHaveLength(pieces);
  }
});

test("statements go on where the last one ended, with the VAT that was paid", () => {
  const months = tellStory({ company, pieces: 40, seed: 1, today: "2026-05-28" });
  const balances = months.map((month, index) => {
    // Follows the running sums of `fillBooks`, with 100 of VAT from the second month on. The last
    // argument is what earlier months paid: 0, 0, 100, 200 and so on.
    const { pieces } = withVat(company, month, index > 0 ? 100 : 0, 100 * Math.max(index - 1, 0));
    const operations = pieces.at(-1)?.data.operations as readonly {
      sens: string;
      montant: number;
    }[];
    // The last piece of a month is its bank statement. Debits count as negative, so the amounts
    // can simply be added up.
    const amounts = operations.map(({ sens, montant }) => (sens === "DEBIT" ? -montant : montant));
    // The first operation is the opening balance and the last the closing one. With 500, -120, 40,
    // 420 the movements are -120 and 40, and 500 - 120 + 40 gives 420.
    const [opening = 0, ...moved] = amounts.slice(0, -1);
    const closing = amounts.at(-1);
    expect(closing).toBeCloseTo(moved.reduce((sum, amount) => sum + amount, opening));
    return { opening, closing };
  });
  expect(balances.slice(1).map(({ opening }) => opening)).toEqual(
    balances.slice(0, -1).map(({ closing }) => closing),
  );
});

test("the activity tells every change in words that an owner knows", () => {
  const calls = answers.map((answer) => {
    const presentation = answer.presentation as ToolPresentation | undefined;
    return {
      tool: "",
      input: {},
      output: "",
      at: 0,
      status: "completed" as const,
      presentation,
      mutations: presentation?._db_mutations ?? [],
    };
  });
  // Recorded answers are put into the shape of finished agent calls, from which the activity is
  // built.
  const events = collectEvents(calls, () => undefined);
  const changes = calls.flatMap(({ presentation }) => presentation?._correlation_id ?? []);
  const told = events.flatMap((event) => event.changes.map(({ correlationId }) => correlationId));
  // Compared as sets in both directions: no change goes untold, and none is told that no tool
  // reported.
  expect(new Set(told)).toEqual(new Set(changes));

  const lines = [
    ...events.flatMap(({ title, done, detail, facts, effects }) => [
      ...[title, done, detail ?? ""],
      ...facts.map(({ text }) => text),
      ...effects.map(({ code }) => blockingTitle(code)),
    ]),
    ...buildEpisodes(events).flatMap(({ title, summary }) => [title, summary]),
  ];
  // Traces of the program in a sentence: names with underscores, values that were never filled in,
  // and English states among the French words.
  const odd = /_|undefined|null|\[object|NaN|\b[A-Z]+_[A-Z]+|\b(pending|done|draft|open|closed)\b/;
  expect(lines.filter((line) => odd.test(line) || line !== line.trim())).toEqual([]);
  // Without a lower limit the check above would also pass on an empty activity.
  expect(lines.length).toBeGreaterThan(200);
});

test("the plan that the agent reads stays short, and names what it needs to go on", async () => {
  const { presentation } = await books.done(
    "workflow_status",
    { scope: "global" },
    { actor: "LLM" },
  );
  expect(JSON.stringify(presentation).length).toBeLessThan(20_000);
  const { plan } = presentation as { plan: Readonly<Record<string, readonly object[]>> };
  // One matching item in any list of the plan is enough.
  expect(Object.values(plan).flat()).toContainEqual(
    expect.objectContaining({
      title: expect.any(String),
      period_id: expect.stringMatching(/^per_/),
    }),
  );
});

/**
 * Each part returns a row for a broken rule, so sound books give no rows. Numbers must run without
 * a gap: 1, 2, 4 are three numbers with a highest of 4, which is a fault. Documents in another
 * currency are left out of the last part.
 */
const faults = `SELECT 'unbalanced' AS fault, id FROM journal_entry_header
    WHERE total_debit <> (SELECT sum(debit) FROM journal_entry_line WHERE header_id = journal_entry_header.id)
  UNION ALL
  SELECT 'number', exercise_id FROM journal_entry_header GROUP BY exercise_id
    HAVING count(ecriture_num) <> coalesce(max(ecriture_num::int), 0)
  UNION ALL
  SELECT 'twice lettered', entry_line_id FROM lettering_item GROUP BY entry_line_id
    HAVING sum(amount) > (SELECT debit + credit FROM journal_entry_line WHERE id = entry_line_id)
  UNION ALL
  SELECT 'owed by customers', ''
    WHERE (SELECT sum(open_balance) FROM v_owed WHERE direction = 'CLIENT') <> (
      SELECT sum(debit - credit) FROM journal_entry_line JOIN journal_entry_header h ON h.id = header_id
      WHERE account_code LIKE '411%' AND decision IS DISTINCT FROM 'REJECTED')
  UNION ALL
  SELECT 'read otherwise', document.id FROM document JOIN source_file f ON f.id = source_file_id
    WHERE amount <> abs((extract_json #>> '{montants,ttc}')::numeric) AND extract_json ->> 'devise' IS NULL`;

test("copied books are as sound as their originals, and go on", async () => {
  const count = async (where: string) => {
    const [found] = await books.rows<{ count: number }>(
      `SELECT count(*) FROM document WHERE ${where}`,
    );
    return Number(found?.count);
  };
  // Approves without a limit of days, so that as much as possible is settled and can be copied.
  await new BookKeeper(books.call).approve();
  expect(await books.rows(faults)).toEqual([]);
  const [done, open] = [await count("stage = 'done'"), await count("stage <> 'done'")];
  // Copies share the returns and the statements' balances of their originals.
  await books.beside(() => multiplyBooks(books.address, books.folder, 2));
  // Unsettled documents have no copies, and copies are stored as done, so the number of open ones
  // must not move.
  expect(await count("stage <> 'done'")).toBe(open);
  // What is still to be paid is there once.
  expect(await count("stage = 'done'")).toBeGreaterThan(2 * done);
  expect(await books.rows(faults)).toEqual([]);

  await new BookKeeper(books.call).approve();
  expect(await books.rows(faults)).toEqual([]);
});
