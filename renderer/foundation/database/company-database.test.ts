/*
 * Drives the company database service against a real local HTTP server that plays the tool server,
 * while stubs stand for the main process. The server logs requests and answers from two variables
 * that a test changes between steps; a gate holds some answers back, so that an event can be
 * placed before they arrive. The list of watched companies doubles as a record of boots that
 * succeeded, since the watcher starts only once the books are found healthy.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { PostgresHealthEvent } from "../../../bridge/companies";
import { keepBooksOpen } from "./changes-under-way";
import { createCompanyDatabase } from "./company-database";

let health: unknown;
let query: { status: number; body: unknown };
/** Settles when queries and questions about health may be answered. */
let gate = Promise.resolve();
/**
 * Call it before the request that is to hang: the server awaits whichever gate is in place when
 * the request comes in. Connecting and set_database pass regardless.
 */
const holdAnswers = () => {
  let release = () => {};
  gate = new Promise((resolve) => {
    release = resolve;
  });
  return release;
};
const requests: string[] = [];
const server = createServer(async (request, response) => {
  const { "x-ferrolin-directory": directory, authorization } = request.headers;
  let body = "";
  for await (const chunk of request) body += chunk;
  const { tool } = JSON.parse(body || "{}");
  requests.push([request.url, tool, directory, authorization].filter(Boolean).join(" "));
  if (tool === "query" || request.url === "/database/health") await gate;
  // Connecting and set_database get the health body as well; it has no invoices_back, so the
  // service ignores it.
  const answer = tool === "query" ? query : { status: 200, body: health };
  response.statusCode = answer.status;
  response.end(JSON.stringify(answer.body));
});

beforeAll(async () => {
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
});
afterAll(() => server.close());
beforeEach(() => {
  const serverUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // A new event target for each test, so listeners that an earlier test added are not on it.
  const page = Object.assign(new EventTarget(), {
    __TOLVO__: { serverUrl, serverPassword: "run" },
  });
  vi.stubGlobal("window", page);
  requests.length = 0;
  health = { healthy: true };
});

/** A page's database service, and the companies whose pieces it watches. */
function open(furnish = async (_directory: string) => {}) {
  const watched: string[] = [];
  const listeners: ((event: PostgresHealthEvent) => void)[] = [];
  const database = createCompanyDatabase({
    getCompanyWorkingDir: async (siren) => `/books/${siren}`,
    startPostgresServer: async () => "postgres://a",
    furnish,
    checkAutoBackup: async () => false,
    startPiecesWatcher: async (siren) => {
      watched.push(siren);
    },
    onTolvoPostgresHealth: (listener) => {
      listeners.push(listener);
      return () => {};
    },
  } as Parameters<typeof createCompanyDatabase>[0]);
  const tell = (event: { status: "closed" | "failed" | "restored" }, siren: string) => {
    const failure = { error: "timeout", consecutive_failures: 1 };
    for (const listener of listeners) listener({ ...failure, ...event, siren, port: 5433 });
  };
  return {
    ...database,
    watched,
    close: (siren: string) => tell({ status: "closed" }, siren),
    restore: (siren: string) => tell({ status: "restored" }, siren),
    fail: (siren: string) => tell({ status: "failed" }, siren),
  };
}

test("a company's books open behind the tools of its folder", async () => {
  const database = open();
  await database.bootDatabase("1");
  const folder = `/books/1 Basic ${btoa("ferrolin:run")}`;
  // The order is fixed: set_database needs the address of the started server and the connected
  // tools, and health is asked last, once the tools have answered.
  expect(requests).toEqual([
    `/mcp/vor-evovuz/connect ${folder}`,
    `/database/mcp-call set_database ${folder}`,
    `/database/health ${folder}`,
  ]);
  expect([database.dbReady(), database.dbError(), database.watched]).toEqual([
    true,
    undefined,
    ["1"],
  ]);
});

test("books are ready while a slow disk still takes what ships, and without it too", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  let fail = (_reason: Error) => {};
  const written = new Promise<void>((_, reject) => {
    fail = reject;
  });
  const database = open(() => written);
  await database.bootDatabase("1");
  // The boot does not wait for furnishing, whose promise is still pending here.
  expect([database.dbReady(), database.isFurnished()]).toEqual([true, false]);
  fail(new Error("read-only"));
  // A failed furnishing is only logged and still counts as over, so that screens waiting for it go
  // on.
  await vi.waitFor(() => expect(database.isFurnished()).toBe(true));
});

test("books that don't answer are told in the signals, a missing server to the caller too", async () => {
  const database = open();
  health = { healthy: false };
  // This resolves although the books are unusable: an unhealthy answer is put in the signals, and
  // only a thrown error is passed on as well.
  await database.bootDatabase("1");
  expect([database.dbReady(), database.dbError()]).toEqual([false, "DB unhealthy after boot"]);

  vi.stubGlobal("window", {});
  await expect(database.bootDatabase("1")).rejects.toThrow("Server URL not available");
  expect([database.dbReady(), database.dbError()]).toEqual([false, "Server URL not available"]);
  expect(database.watched).toEqual([]);
});

test("a company that another window closed is told, and does not come back by itself", async () => {
  // Only these two are faked: the requests to the local server still need real timeouts.
  vi.useFakeTimers({ toFake: ["Date", "setInterval"] });
  const database = open();
  await database.bootDatabase("1");
  database.close("2");
  expect(database.dbReady()).toBe(true);
  database.close("1");
  expect([database.dbReady(), database.dbError()]).toEqual([
    false,
    "Cette société n’est plus ouverte.",
  ]);
  // The next tick sees a gap of about 125 s, over the 30 s that count as sleep. Closing has
  // cleared the last booted company, though, so there is nothing to boot.
  vi.setSystemTime(Date.now() + 120_000);
  vi.advanceTimersByTime(5_000);
  expect(database.dbReady()).toBe(false);
  vi.useRealTimers();
});

test("the open company's books come back when their server died, those of others don't", async () => {
  const database = open();
  await database.bootDatabase("1");
  await database.reconnectMCP("vor-evovuz", { siren: "1" });
  // The books were healthy, so reconnecting asked about them but did not boot again.
  expect(database.watched).toEqual(["1"]);
  health = { healthy: false };
  // The folder of company 2 is not the open one's, so the bad health is not even asked about and
  // company 1 stays ready.
  await database.reconnectMCP("vor-evovuz", { siren: "2" });
  expect(database.dbReady()).toBe(true);
  await database.reconnectMCP("vor-evovuz", { siren: "1" });
  expect([database.dbReady(), database.dbError()]).toEqual([false, "DB unhealthy after boot"]);
});

test("a database that died comes back by itself, and the screens read again", async () => {
  const database = open();
  const readAgain = vi.fn();
  window.addEventListener("tolvo-db-changed", readAgain);
  const questions = () => requests.filter((request) => request.includes("/database/health")).length;
  // The answer is worked out when it is written, after its own request was logged, so exactly the
  // third question about health is answered with false.
  health = { toJSON: () => ({ healthy: questions() !== 3 }) };
  await database.bootDatabase("1");

  // The tools still reach it: it was only slow.
  database.fail("1");
  // The boot asked the first question. This failure asks the second, which is answered healthy, so
  // no boot follows.
  await vi.waitFor(() => expect(questions()).toBe(2));
  database.fail("1");
  // The third answer is bad and leads to a boot, whose own question is the fourth and healthy.
  // Booting the same company again is what announces the change.
  await vi.waitFor(() => expect(readAgain).toHaveBeenCalledOnce());
  expect([database.dbReady(), database.watched]).toEqual([true, ["1", "1"]]);
});

test("screens read anew once another window has restored their company", async () => {
  const database = open();
  await database.bootDatabase("1");
  const news = vi.fn();
  window.addEventListener("tolvo-db-changed", news);
  database.restore("2");
  expect(news).not.toHaveBeenCalled();
  database.restore("1");
  expect(news).toHaveBeenCalledOnce();
});

test("books that another window closed meanwhile are left to it", async () => {
  const database = open();
  await database.bootDatabase("1");
  health = { healthy: false };
  const release = holdAnswers();
  requests.length = 0;
  // Reconnecting connects the tools, then asks about health, and that answer is held until the
  // company has been closed.
  const reconnection = database.reconnectMCP("vor-evovuz", { siren: "1" });
  await vi.waitFor(() => expect(requests.at(-1)).toContain("/database/health"));
  database.close("1");
  release();
  await reconnection;
  // Just the connection and the question: the bad answer finds another last booted company than
  // when it was asked for, so no boot adds requests.
  expect(requests).toHaveLength(2);
  expect(database.dbError()).toBe("Cette société n’est plus ouverte.");
});

test("a company is left after the changes begun on its books, which may need them opened again", async () => {
  const database = open();
  await database.bootDatabase("1");
  let end = () => {};
  const change = new Promise<void>((resolve) => {
    end = resolve;
  });
  void keepBooksOpen(change);
  // This waits for the change before it boots, so company 1 remains the last booted one and can
  // still be reopened.
  const leaving = database.bootDatabase("2");
  health = { healthy: false };
  await database.reconnectMCP("vor-evovuz", { siren: "1" });
  health = { healthy: true };
  // The reopening of company 1 ended unhealthy, which adds no entry, and company 2 has not
  // started.
  expect(database.watched).toEqual(["1"]);
  end();
  await leaving;
  expect(database.watched).toEqual(["1", "2"]);
});

test("after a sleep the last company's database starts again, unless it was deleted", async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval"] });
  const database = open();
  await database.bootDatabase("1");
  // Sets the clock ahead without running timers, then lets one wake check of 5 s tick and notice
  // the gap.
  const sleep = () => {
    vi.setSystemTime(Date.now() + 120_000);
    vi.advanceTimersByTime(5_000);
  };
  sleep();
  await vi.waitFor(() => expect(database.watched).toEqual(["1", "1"]));
  database.forget("1");
  sleep();
  // A boot would have set this to undefined at once, so true shows that none began.
  expect(database.dbReady()).toBe(true);
  vi.useRealTimers();
});

test("deadlines reach every screen, a refused query only its caller", async () => {
  const database = open();
  await database.bootDatabase("1");
  const told: unknown[] = [];
  window.addEventListener("tolvo-fiscal-deadlines", (event) => told.push(event));

  // An error can come with HTTP 200: the body's status decides, and its text reaches the caller.
  query = { status: 200, body: { status: "ERROR", error: "no books" } };
  await expect(database.syncFiscalDeadlines()).rejects.toThrow("no books");
  query = { status: 502, body: "bad gateway" };
  await expect(database.syncFiscalDeadlines()).rejects.toThrow("HTTP 502");
  expect(told).toEqual([]);

  // A row as the database gives it: the numeric id becomes text, the form code serves as label,
  // the date loses its time and a null status becomes PENDING.
  const row = { id: 7, form_code: "CA3", due_date: "2026-04-21T00:00:00Z", status: null };
  query = { status: 200, body: { rows: [row] } };
  const [deadline] = await database.syncFiscalDeadlines();
  expect(deadline).toMatchObject({
    id: "7",
    label: "CA3",
    due_date: "2026-04-21",
    prep_date: "",
    prep_offset_days: 0,
    status: "PENDING",
  });
  // The two refused reads announced nothing, so this one is from the last call.
  expect(told).toHaveLength(1);
});

test("deadlines that come when their company was left reach no screen", async () => {
  const database = open();
  await database.bootDatabase("1");
  const told: unknown[] = [];
  window.addEventListener("tolvo-fiscal-deadlines", (event) => told.push(event));
  query = { status: 200, body: { rows: [] } };
  const release = holdAnswers();
  const late = database.syncFiscalDeadlines();
  // Once the query is out, the service has noted company 1 as the one it reads for.
  await vi.waitFor(() => expect(requests.at(-1)).toContain(" query "));
  const next = database.bootDatabase("2");
  // No change is under way, so company 2 takes over before the released answer has travelled back,
  // and the deadlines go to the caller alone.
  release();
  await Promise.all([late, next]);
  expect(told).toEqual([]);
  // The same read for the company now open is announced, so the silence before came from the
  // switch.
  await database.syncFiscalDeadlines();
  expect(told).toHaveLength(1);
});
