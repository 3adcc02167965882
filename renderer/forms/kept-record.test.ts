/*
 * Tests createKeptRecord against books whose server is a fake fetch. Each call waits in a list
 * until the test answers it, so a test decides how reads, saves, typing and changes of company
 * overlap. Saves are logged when they are sent but change the stored row only when they are
 * answered without a refusal. A test therefore has to answer the first read before it can enter
 * anything, and later calls in the order it wants to examine.
 */
import { createRoot, createSignal } from "solid-js";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { answerOrThrow } from "../data/calls/answers";
import { openBooks } from "../data/open-books";
import { createReading } from "../data/reading";
import { announce } from "../foundation/window-events";
import { createKeptRecord } from "./kept-record";

/**
 * vi.mock is moved above the imports, so the spy has to be made by vi.hoisted to exist when the
 * mock's factory runs.
 */
const { showToast } = vi.hoisted(() => ({ showToast: vi.fn() }));
vi.mock("../kit/toast/toast", () => ({ showToast, toaster: { dismiss: () => {} } }));

interface Defaults {
  readonly threshold: string;
  readonly method: string;
}

/**
 * Gives each test folders of its own: the first gets numbers ending in 1001 and 1002, the next
 * 1011 and 1012. Entries outlive a closed tab, so a shared folder could carry them into another
 * test.
 */
let companies = 0;
/**
 * A timer runs after the promise callbacks that are already queued, so calls and answers under way
 * can move on first.
 */
const pause = () => new Promise((done) => setTimeout(done));

/** Two companies whose every answer waits until the test gives it. */
function openCompanies() {
  const [bakery, garage] = [1, 2].map((place) => `/books/55210${1000 + 10 * companies + place}`);
  companies++;
  if (!bakery || !garage) throw new Error("no companies");
  const stored: Record<string, Defaults> = {
    [bakery]: { threshold: "500", method: "LINEAR" },
    [garage]: { threshold: "900", method: "DECLINING" },
  };
  const waiting: { tool: string; of: string; answer: (refusal?: string) => void }[] = [];
  const sent: string[] = [];

  const serve = (of: string) => (_: unknown, init?: RequestInit) =>
    new Promise<Response>((resolve) => {
      const { tool, args } = JSON.parse(String(init?.body));
      const reads = tool === "query";
      const { path: threshold, content: method } = args;
      if (!reads) sent.push(`${threshold} ${method}`);
      // The row is taken when the read is asked for, not when it is answered. Saves put a new
      // object in its place, so a read that was waiting still brings the older row.
      const read = { status: "OK", rows: [stored[of]] };
      const answer = (refusal?: string) => {
        // A refusal ends here, before the stored row is touched.
        if (refusal) return resolve(Response.json({ status: "ERROR", error: refusal }));
        if (!reads) stored[of] = { threshold, method };
        resolve(Response.json(reads ? read : { status: "OK" }));
      };
      waiting.push({ tool: reads ? "query" : "save", of, answer });
    });
  const openAt = (directory: string) =>
    openBooks({
      fetch: serve(directory),
      platform: { dbReady: () => true, reconnectMCP: async () => {} },
      sdk: { directory, url: "http://server" },
    });
  const [books, setBooks] = createSignal(openAt(bakery));

  /** Answers the oldest waiting call of a tool. */
  async function answer(tool: "query" | "save", refusal?: string, of = books().directory) {
    // The first pause lets the record send the call that is looked for, the second lets it take in
    // the answer.
    await pause();
    const index = waiting.findIndex((call) => call.tool === tool && call.of === of);
    waiting.splice(index, 1)[0]?.answer(refusal);
    await pause();
  }

  // Each tab has its own reactive root, so a test can close one early and open another on the same
  // books. Roots that are still open are disposed when the test ends.
  const openTab = () =>
    createRoot((close) => {
      onTestFinished(close);
      const reading = createReading(
        books,
        () => "defaults",
        async ({ mcpCall }) => answerOrThrow(await mcpCall("query", { sql: "SELECT" })).rows,
      );
      // The path and content of view_write only carry the two fields to the fake server, which
      // reads them back under the same names. Of the two, only method is listed in undoes, and it
      // is the one that goes back after a refusal.
      const record = createKeptRecord<Defaults>({
        reading,
        stored: () => reading.value()?.[0] as Defaults | undefined,
        save: ({ threshold, method }, _, { mcpCall }) =>
          mcpCall("view_write", { path: threshold, content: method }),
        undoes: ["method"],
      });
      return { reading, record, close };
    });
  const setFolder = (directory: string) => void setBooks(openAt(directory));
  return { bakery, garage, books: stored, sent, answer, setFolder, openTab };
}

// The spy is shared by the whole module, so toasts of one test would otherwise count in the next.
beforeEach(() => void showToast.mockClear());

test("each company keeps what was entered for it, however late the answers come", async () => {
  const { bakery, garage, books, answer, setFolder, openTab } = openCompanies();
  const { record } = openTab();
  // Nothing has been read yet, so this choice is dropped: the bakery still has LINEAR at the end.
  record.choose({ method: "DECLINING" });
  expect(record.value()).toBeUndefined();

  await answer("query");
  record.type({ threshold: "1250" });
  setFolder(garage);
  expect(record.value()).toBeUndefined();
  await answer("query");
  record.choose({ threshold: "80" });
  // The bakery's save ends while the garage is shown, and must not touch the garage's 80.
  await answer("save", undefined, bakery);
  expect(record.value()).toEqual({ threshold: "80", method: "DECLINING" });

  setFolder(bakery);
  await answer("query");
  expect(record.value()).toEqual({ threshold: "1250", method: "LINEAR" });
  await answer("save", undefined, garage);
  expect(books).toEqual({
    [bakery]: { threshold: "1250", method: "LINEAR" },
    [garage]: { threshold: "80", method: "DECLINING" },
  });
});

test("text typed during a save stays, and goes to the books after it", async () => {
  const { sent, answer, openTab } = openCompanies();
  const { record } = openTab();
  await answer("query");
  // A choice is sent at once, while typed text waits for settle. Settling during the save sends
  // nothing yet: 75 follows only after 7 has been answered.
  record.choose({ threshold: "7" });
  record.type({ threshold: "75" });
  void record.settle();
  await pause();
  expect([sent, record.state()]).toEqual([["7 LINEAR"], "saving"]);

  await answer("save");
  await answer("query");
  expect([sent, record.value()?.threshold]).toEqual([["7 LINEAR", "75 LINEAR"], "75"]);
  await answer("save");
  expect([record.value()?.threshold, record.state()]).toEqual(["75", "saved"]);
  // The read after the last save fails, and the saved text must stay in view all the same.
  await answer("query", "Base arrêtée");
  expect(record.value()?.threshold).toBe("75");
});

test("text that is being typed when a save ends waits until its field is left", async () => {
  const { sent, answer, openTab } = openCompanies();
  const { record } = openTab();
  await answer("query");
  record.choose({ method: "DECLINING" });
  record.type({ threshold: "12" });
  await answer("save");
  await answer("query");
  // The save carries the stored 500, not the unfinished 12, and its end doesn't send the 12
  // either, since nobody has settled it.
  expect([sent, record.value()?.threshold]).toEqual([["500 DECLINING"], "12"]);

  record.type({ threshold: "1250" });
  void record.settle();
  await pause();
  expect(sent).toEqual(["500 DECLINING", "1250 DECLINING"]);
});

test("what others changed while a text was typed stays", async () => {
  const { bakery, books, answer, openTab } = openCompanies();
  const { record } = openTab();
  await answer("query");
  record.type({ threshold: "640" });
  // Changes the row behind the record's back; the announcement then makes it read again. The save
  // must join the typed 640 with the new method instead of writing back the LINEAR that was read
  // first.
  books[bakery] = { threshold: "500", method: "DECLINING" };
  announce("tolvo-db-changed", {});
  await answer("query");
  void record.settle();
  await answer("save");
  expect(books[bakery]).toEqual({ threshold: "640", method: "DECLINING" });
});

test("a tab that is closed saves what was typed, and shows it when it opens again", async () => {
  const { sent, answer, openTab } = openCompanies();
  const first = openTab();
  await answer("query");
  first.record.type({ threshold: "640" });
  // Closing sends the text without a call to settle. The new tab shows 640 while that save is
  // still unanswered.
  first.close();

  const { record } = openTab();
  await pause();
  expect([sent, record.value()?.threshold]).toEqual([["640 LINEAR"], "640"]);
  await answer("save");
  await answer("query");
  expect(record.value()?.threshold).toBe("640");
});

test("refused text stays to be sent again, a refused choice goes back", async () => {
  const { bakery, books, answer, openTab } = openCompanies();
  const { record } = openTab();
  await answer("query");
  record.type({ threshold: "-1" });
  record.choose({ method: "DECLINING" });
  await answer("save", "Montant positif attendu");
  expect([record.value(), record.state()]).toEqual([
    { threshold: "-1", method: "LINEAR" },
    "failed",
  ]);
  expect(showToast).toHaveBeenCalledWith(
    expect.objectContaining({ description: "Montant positif attendu" }),
  );

  // Only the text is left to send again, so the books get -1 with the old LINEAR.
  record.retry();
  await answer("save");
  expect(books[bakery]).toEqual({ threshold: "-1", method: "LINEAR" });
});

test("what was refused goes with its field, and is not tried again", async () => {
  const { sent, answer, openTab } = openCompanies();
  const { record } = openTab();
  await answer("query");
  record.choose({ threshold: "-1" });
  await answer("save", "Montant positif attendu");
  // The refused field is threshold, so forgetting method changes nothing. Forgetting threshold
  // brings back the stored 500 and clears the failure, which leaves retry nothing to send.
  record.forget("method");
  expect([record.value()?.threshold, record.state()]).toEqual(["-1", "failed"]);
  record.forget("threshold");
  expect([record.value()?.threshold, record.state()]).toEqual(["500", undefined]);
  record.retry();
  expect(sent).toHaveLength(1);
});

test("a failed read is no empty company: nothing can be saved, and it is read again", async () => {
  const { sent, answer, openTab } = openCompanies();
  const { reading, record } = openTab();
  await answer("query", "Base arrêtée");
  // Without a row that was read, the other field would be unknown, so the choice is neither sent
  // nor kept: after the second read the threshold is 500.
  record.choose({ threshold: "1" });
  expect([sent, reading.failure()]).toEqual([[], "Base arrêtée"]);

  reading.retry();
  await answer("query");
  expect([record.value()?.threshold, reading.failure()]).toEqual(["500", undefined]);
});
