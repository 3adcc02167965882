/*
 * Checks the three history views on real books that are opened once and set up with a company and
 * a tax configuration. The tests act through the ordinary actions and then read the views back. As
 * they share the books and add to the same history, they compare with a full reading or look for a
 * correlation id, rather than counting on fixed totals.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Answer } from "../core/tool";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
let exercise: string;
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  await books.done("init_fiscal_config", monthlyRegime);
  const [period] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  exercise = period?.id ?? "";
});
afterAll(() => books.close());

/**
 * The limit here belongs to the view call; the one that a test passes in params is a parameter of
 * the view's own SQL and sets the page size.
 */
async function read(name: string, params: object = {}): Promise<Answer[]> {
  return (await books.done("view", { name, params, limit: 0 })).rows as Answer[];
}

test("the history is read page by page, by period or by session, without gap or repetition", async () => {
  const manage = (value: boolean, session: string) =>
    books.done(
      "period_action",
      { action: "SET_MANAGED_EXTERNALLY", params: { period_id: exercise, value } },
      { session },
    );
  // Four changes start together, in sessions ses_0 and ses_1 by turns. Paging goes on strictly
  // before a moment, so if two of them shared one, a page break between them would lose an entry.
  await Promise.all(
    [true, false, true, false].map((value, index) => manage(value, `ses_${index % 2}`)),
  );
  await manage(false, "ses_1");
  const all = await read("audit-history");
  const seen: unknown[] = [];
  let before_ts = "";
  // Reads two entries at a time, passing on the moment of the last one, until a page comes back
  // empty. Comparing the ids with the full reading then reveals a gap, a repetition or a wrong
  // order alike.
  for (let page = await read("audit-history", { limit: "2" }); page.length > 0; ) {
    seen.push(...page.map(({ correlation_id }) => correlation_id));
    before_ts = String(page.at(-1)?.action_at);
    page = await read("audit-history", { limit: "2", before_ts });
  }
  expect(seen).toEqual(all.map(({ correlation_id }) => correlation_id));
  expect((await read("audit-history", { session_id: "ses_0" })).length).toBeGreaterThan(0);
  // When a period is given the session no longer filters: the work of ses_1 is there as well, and
  // just one action of the whole history does not concern the exercise.
  expect(await read("audit-history", { session_id: "ses_0", period_id: exercise })).toHaveLength(
    all.length - 1,
  );
});

test("the history of a piece tells its own actions, the newest first", async () => {
  const path = join(books.folder, "..", "facture.pdf");
  await writeFile(path, "facture");
  const act = (action: string, params: object) => books.done("document_action", { action, params });
  const { id: document_id } = await act("IMPORT", { path });
  await act("ANNOTATE", { document_id, nature: "FRAIS", extract_json: {} });
  // The annotation touched two records that belong to the piece, hence the count of 2, but only
  // the import inserted the document and is marked as its creation.
  expect(await read("audit-document-history", { doc_id: document_id })).toMatchObject([
    { summary: "Pièce annotée", is_creation: false, in_scope_count: 2, undone: false },
    { summary: "Pièce importée · facture.pdf", is_creation: true, actor: "USER" },
  ]);
});

test("a skipped question is told for its period until it is asked again or undone", async () => {
  const question = { period_id: exercise, code: "revenu_dirigeant_required" };
  // Returns the correlation id, by which the test can follow this one skip through the views.
  const skip = async () => {
    const answer = await books.done("period_action", { action: "SKIP_BLOCKING", params: question });
    return (answer.presentation as { _correlation_id: string })._correlation_id;
  };
  const told = async (correlation_id: string) =>
    (await read("audit-resolved", { period_id: exercise })).filter(
      (entry) => entry.correlation_id === correlation_id,
    );
  const first = await skip();
  expect(await told(first)).toMatchObject([
    {
      ...question,
      entity_type: "period",
      kind: "soft",
      actor: "USER",
      business_action: "period_action",
    },
  ]);
  await books.done("period_action", { action: "UNSKIP_BLOCKING", params: question });
  expect(await told(first)).toEqual([]);

  const second = await skip();
  expect(await told(second)).toHaveLength(1);
  await books.done("undo_action", { action: "UNDO", params: { correlation_id: second } });
  expect(await told(second)).toEqual([]);
  // Undoing takes the skip out of the resolved points, but the general history keeps the action
  // and marks it as undone.
  const entry = (await read("audit-history")).find(
    ({ correlation_id }) => correlation_id === second,
  );
  expect(entry).toMatchObject({ undone: true });
});
