/*
 * Checks what becomes of loaded data when the window moves to another company or opens the same
 * one anew. The first test holds back the answers for company A until B has been read, then
 * compares what each database shows. The second keeps the company and changes what its books
 * answer.
 */
import { expect, test, vi } from "vitest";
import { announce } from "../foundation/window-events";
import { openDatabase } from "./testing/open-database";

const booksOf = (name: string) => ({
  view: { columns: ["name"], rows: [{ name }] },
  work_contexts: { contexts: [{ period_id: name }] },
  workflow_status: { presentation: { inventory: { name } } },
  "document/d1": { document: { id: "d1", name } },
});

/** The same books, whose answers come when they are let go. */
function held(books: ReturnType<typeof booksOf>) {
  // Replaced as soon as the promise below is created, since its executor runs synchronously; the
  // empty function only satisfies the compiler until then.
  let release = () => {};
  const gate = new Promise<void>((resolve) => {
    release = resolve;
  });
  const entries = Object.entries(books).map(([name, answer]) => [
    name,
    () => gate.then(() => answer),
  ]);
  return { replies: Object.fromEntries(entries), release };
}

const readAll = ({ database }: ReturnType<typeof openDatabase>) =>
  Promise.all([
    database.loadView("tiers"),
    database.loadDocument("d1"),
    database.loadWorkContextOptions(),
    database.loadGlobalWorkflowSummary(),
    database.resolveDocumentByPath("a.pdf"),
  ]);

const shownBy = ({ database }: ReturnType<typeof openDatabase>) => ({
  view: database.viewData("tiers")?.rows,
  piece: database.documentDetail("d1")?.document,
  periods: database.workContextOptions().map(({ periodId }) => periodId),
  workflow: database.globalWorkflowData().inventory,
});

test("answers to a company that was left reach neither its screens nor the next one's", async () => {
  const { replies, release } = held(booksOf("A"));
  const left = openDatabase(replies, "/books/111111111");
  const reading = readAll(left);
  // Switching before the requests are out would prove nothing, so at least four must be waiting at
  // the gate first.
  await vi.waitFor(() => expect(left.requests.length).toBeGreaterThan(3));
  announce("tolvo-company-scope-changed", { mode: "company", siren: "222222222" });
  const next = openDatabase(booksOf("B"), "/books/222222222");
  await readAll(next);
  // A's answers arrive last, when B is already on screen, which is the order in which a late
  // answer could overwrite it.
  release();
  // The last read is resolveDocumentByPath, which hands its result to the caller instead of
  // storing it, so a dropped answer shows as null.
  expect((await reading).at(-1)).toBeNull();

  const nothing = { view: undefined, piece: undefined, periods: [], workflow: {} };
  expect(shownBy(left)).toEqual(nothing);
  expect(shownBy(next)).toMatchObject({
    view: [["B"]],
    piece: { name: "B" },
    periods: ["B"],
    workflow: { name: "B" },
  });
});

test("a company whose books are opened anew keeps its pieces on screen, and reads them again", async () => {
  let name = "A";
  // A function, so that each request reads the current name: "A" at first, "B" once it is
  // reassigned below.
  const answer = () => ({ document: { id: "d1", name } });
  const { database } = openDatabase({ "document/d1": answer }, "/books/111111111");
  await database.loadDocument("d1");
  // The siren matches the directory's last part, so this is the same company and its piece must
  // stay.
  announce("tolvo-company-scope-changed", { mode: "company", siren: "111111111" });
  expect(database.documentDetail("d1")?.document).toMatchObject({ name: "A" });
  name = "B";
  announce("tolvo-db-changed", {});
  await vi.waitFor(() =>
    expect(database.documentDetail("d1")?.document).toMatchObject({ name: "B" }),
  );
});
