/*
 * Checks how keyed reads of the books are shared, repeated and dropped, through a database opened
 * with canned answers. Each test opens its own, loads or registers something, and then compares
 * what is shown with the requests that were recorded. Changes reach the reads in three ways here:
 * a direct revalidation by key, a mutation, or an announcement on the window. Where the order of
 * answers matters, the test keeps the resolvers and settles them by hand.
 */
import { createEffect, createRoot } from "solid-js";
import { expect, test, vi } from "vitest";
import { announce } from "../../foundation/window-events";
import { openDatabase, refused } from "../testing/open-database";

test("changes during a reload make exactly one more", async () => {
  const { database } = openDatabase({});
  const ends: ((error?: Error) => void)[] = [];
  // Each run leaves its settling function in `ends`, so the length of `ends` is the number of
  // reloads started so far.
  const reload = () =>
    new Promise<void>((resolve, reject) =>
      ends.push((error) => (error ? reject(error) : resolve())),
    );
  database.registerQuery(["a"], reload);
  const revalidate = () => database.revalidateQueries([["a"]]);
  const run = revalidate();
  // These three calls come while the first reload is still open, so none of them starts a read of
  // its own.
  for (let change = 0; change < 3; change++) void revalidate();
  // The running pass fails, and the news that came meanwhile must still get its pass: a failure
  // may not swallow it.
  ends[0]?.(new Error("busy"));
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  ends[1]?.();
  // The first caller waits for the extra pass too. The count of two after it shows that three
  // changes made one pass, not three.
  await run;
  expect(ends).toHaveLength(2);
  void revalidate();
  expect(ends).toHaveLength(3);
});

test("a key answers to the beginnings of itself, part by part", async () => {
  const { database } = openDatabase({});
  const key = ["workflow", "P10"];
  let count = 0;
  // A registered query counts as followed at all times, so whether it runs depends on the prefix
  // alone.
  database.registerQuery(key, async () => ++count);
  const answers = async (prefix: string[]) => {
    const before = count;
    await database.revalidateQueries([prefix]);
    return count > before;
  };
  const answered: boolean[] = [];
  // The empty prefix fits any key. "P1" is compared with "P10" as a whole part, not as text, and
  // so fails; a prefix longer than the key fails by its length.
  for (const prefix of [[], ["workflow"], key, ["workflow", "P1"], [...key, "x"]]) {
    answered.push(await answers(prefix));
  }
  expect(answered).toEqual([true, true, true, false, false]);
});

test("a view is one, whatever the order of its parameters, and keeps its rows when a read fails", async () => {
  // Rows come as records and are shown as lists in the order of `columns`: { b: 2, a: 1 } becomes
  // [1, 2], and the missing b of the second row becomes undefined.
  let answer: object = { columns: ["a", "b"], rows: [{ b: 2, a: 1 }, { a: 3 }], total: 2 };
  const { database, requests } = openDatabase({ view: () => answer });
  await database.loadView("tiers", { b: 1, a: 2 });
  // The id holds the parameters sorted by name, so { b: 1, a: 2 } and { a: 2, b: 1 } lead to the
  // same entry.
  const shown = () => database.viewData('tiers::{"a":2,"b":1}');
  const rows = shown()?.rows;
  expect(rows).toEqual([
    [1, 2],
    [3, undefined],
  ]);

  await database.loadView("tiers", { a: 2, b: 1 });
  // `toBe` asks for the very same array: an equal answer must not replace the rows, or whatever
  // draws them would see a change.
  expect(shown()?.rows).toBe(rows);

  answer = { status: "ERROR", message: "Vue inconnue" };
  // Nobody calls `loadView` here; the announcement alone has the view read again, and this time
  // the answer is an error.
  announce("tolvo-db-changed", { tool: "entity_action" });
  await vi.waitFor(() => expect(shown()?.error).toBe("Vue inconnue"));
  expect(shown()).toMatchObject({ rows, total: 2, loading: false });
  expect(database.queryState(["view", 'tiers::{"a":2,"b":1}'])?.error).toBe("Vue inconnue");
  expect(requests).toHaveLength(3);
});

test("of two reads of one table the older answer is dropped", async () => {
  const answers: ((page: object) => void)[] = [];
  const { database, requests } = openDatabase({
    "tables/v%20x/rows": () => new Promise<object>((resolve) => answers.push(resolve)),
  });
  // This call stores its page, sort and order before it waits. The next one names just page 3 and
  // takes over "date" and "desc" from there.
  const older = database.loadTableData("v x", { page: 2, sort: "date", order: "desc" });
  const newer = database.loadTableData("v x", { page: 3 });
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // The newer read is answered first, so the late "old" rows would overwrite "new" if the order of
  // the requests were not kept.
  answers[1]?.({ columns: ["a"], rows: [["new"]], total: 9 });
  await newer;
  answers[0]?.({ columns: ["a"], rows: [["old"]], total: 9 });
  await older;
  expect(database.tableData("v x")).toMatchObject({ rows: [["new"]], page: 3, loading: false });
  // The offset is page times limit, 3 × 50 = 150, with pages counted from zero.
  expect(requests[1]?.args).toEqual({ offset: "150", limit: "50", sort: "date", order: "desc" });
});

test("a list without its columns is read again, one with rows is not", async () => {
  const page = { columns: ["code"], rows: [["512"]], total: 1 };
  const { database, requests } = openDatabase({ "tables/ref_account/rows": () => page });
  // The answer has no "label" column, so it is refused as a whole and the list stays empty, which
  // leaves the next load free to ask again.
  await database.loadAccounts();
  expect(database.accounts()).toEqual([]);
  page.columns = ["label", "code"];
  page.rows = [["Banque", "512"]];
  await database.loadAccounts();
  // Rows are there by now, so this load sends nothing and the total stays at two requests.
  await database.loadAccounts();
  expect(database.accounts()).toEqual([{ code: "512", label: "Banque", sens_calc: "" }]);
  expect(requests).toHaveLength(2);
});

test("a file is looked up once, until the books change or the look-up failed", async () => {
  // Taken in turn: the failure is forgotten, so the second call asks again; its empty result is
  // remembered, so the third call sends nothing. The found row is left for after the announcement.
  const answers = [refused(500), { rows: [] }, { rows: [{ id: "d1" }] }];
  const { database, requests } = openDatabase({ view: () => answers.shift() ?? {} });
  expect(await database.resolveDocumentByPath("a.pdf")).toBeNull();
  expect(await database.resolveDocumentByPath("a.pdf")).toBeNull();
  expect(await database.resolveDocumentByPath("a.pdf")).toBeNull();
  expect(requests).toHaveLength(2);
  announce("tolvo-db-changed", { source: "mutation" });
  expect(await database.resolveDocumentByPath("a.pdf")).toMatchObject({ id: "d1", stage: "" });
});

test("a history goes on from page to page, that of a period for the bound session", async () => {
  // One row more than a page of 50: the 51st is not returned and merely tells that there is more,
  // hence the limit of 51 in the request below.
  const rows = Array.from({ length: 51 }, (_, index) => ({
    correlation_id: `c${index}`,
    subjects: [{ entity_type: "document", entity_id: 1, label: " Facture " }, { label: "x" }],
  }));
  const { database, requests } = openDatabase({ view: { rows } });
  database.bindWorkflowSession("ses_1");
  const page = await database.loadWorkflowHistory({ periodId: "P1", beforeTs: "2025" });
  database.bindWorkflowSession(null);
  expect([page.entries.length, page.hasMore]).toEqual([50, true]);
  // Ids become text and labels are trimmed; the second subject, which has neither type nor id, is
  // left out.
  expect(page.entries[0]?.subjects).toEqual([
    { entityType: "document", entityId: "1", label: "Facture" },
  ]);
  expect(requests[0]?.args).toEqual({
    name: "audit-history",
    params: { limit: 51, period_id: "P1", session_id: "ses_1", before_ts: "2025" },
    limit: 0,
  });
});

test("what no screen shows any more is read again when it is opened, not with every change", async () => {
  const { database, requests } = openDatabase({ "document/d1": { document: { id: "d1" } } });
  const load = () => Promise.all([database.loadDocument("d1"), database.loadView("tiers")]);
  const readBy = async (work: () => Promise<unknown>) => {
    // Emptied in place, because the database goes on writing to this same array.
    requests.length = 0;
    await work();
    return requests.length;
  };
  const change = () => database.runMutation({ key: ["change"], run: async () => ({}) });
  // An effect that reads both values makes them count as shown. Disposing of the root ends that,
  // as closing a screen would.
  const close = createRoot((dispose) => {
    createEffect(() => [database.documentDetail("d1"), database.viewData("tiers")]);
    return dispose;
  });

  expect([await readBy(load), await readBy(change)]).toEqual([2, 2]);
  close();
  // The change sends nothing for what is closed but leaves it out of date, so opening it again
  // costs two reads.
  expect([await readBy(change), await readBy(load)]).toEqual([0, 2]);
});
