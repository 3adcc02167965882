/*
 * Checks how tool calls behave against a database whose replies are scripted per tool: when they
 * are sent again, which session they carry and how failures reach the caller. Timers are faked
 * around each test, so the waits between attempts pass only when a test advances them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { noBooksOpen } from "../../../platform/accounting/records/refusals";
import type { Database } from "../database";
import { openDatabase, refused } from "../testing/open-database";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ["a lost session", refused(401), 3, "HTTP 401"],
  ["a lost database", refused(500, { error: "Connection refused" }), 3, "Connection refused"],
  ["a refusal", refused(500, { error: "Montant faux", status: "error" }), 1, "Montant faux"],
])(
  "a call is sent again only where nothing was carried out: %s",
  async (_, answer, times, error) => {
    const { database, requests, reconnected } = openDatabase({ ik_action: answer });
    const call = database.mcpCall("ik_action", { action: "LIST_VEHICLES" });
    // The first wait lasts 750 ms, so one millisecond earlier only the first request may have gone
    // out.
    await vi.advanceTimersByTimeAsync(749);
    expect(requests).toHaveLength(1);
    // This brings the clock to 2250 ms, which is the 750 ms after the first attempt plus the 1500
    // ms after the second, so the third request is out.
    await vi.advanceTimersByTimeAsync(1_501);
    expect(await call).toMatchObject({ error });
    expect(requests).toHaveLength(times);
    // Two further attempts still make a single reconnection, because the recovery of a request
    // remembers that it has reconnected.
    expect(reconnected()).toBe(times > 1 ? 1 : 0);
  },
);

test("books that another window closed refuse at once, and say how they come back", async () => {
  // "could not connect" alone would have the call sent again; the closed-books text beside it
  // stops that. No timer is advanced here, so another attempt would leave the call waiting.
  const closed = refused(503, { error: `could not connect: ${noBooksOpen}` });
  const { database, requests } = openDatabase({ query: closed }, undefined, false);
  const answer = await database.mcpCall("query", { sql: "SELECT 1" });
  expect(answer).toMatchObject({ message: expect.stringContaining("Reconnecter") });
  expect(requests).toHaveLength(1);
});

test("a call goes out for the bound session, for another one, or for none", async () => {
  const { database, requests } = openDatabase({});
  const read = { sql: "SELECT 1" };
  database.bindWorkflowSession("ses_1");
  await database.mcpCall("query", read);
  await database.mcpCall("query", read, { sessionId: "ses_2" });
  // An explicit null differs from a missing option: it sends no session at all, though ses_1 is
  // still bound.
  await database.mcpCall("query", read, { sessionId: null });
  expect(requests.map(({ session }) => session)).toEqual(["ses_1", "ses_2", undefined]);
  database.bindWorkflowSession(null);
});

test("an action tells how it went, also when it couldn't be sent", async () => {
  const { database, requests } = openDatabase({
    undo_action: { status: "ERROR", error: "Non", code: "bad_request" },
    // A rejected fetch gives no response to judge, so the change may or may not have been carried
    // out. It isn't sent again, and the error says that the result is unknown.
    period_action: () => Promise.reject(new TypeError("Failed to fetch")),
  });
  expect(await database.mcpAction("undo_action", "UNDO", { correlation_id: "act_1" })).toEqual({
    ok: false,
    error: "Non",
    status: "ERROR",
    code: "bad_request",
  });
  const offline = await database.mcpAction("period_action", "CLOSE", { period_id: "P1" });
  expect(offline).toMatchObject({ ok: false, error: expect.stringContaining("Résultat inconnu") });
  const reason = { reason: "Parce que" };
  expect(
    await database.mcpAction("ik_action", "REMOVE_VEHICLE", { vehicle_id: "v1" }, reason),
  ).toMatchObject({ ok: true });
  // Index 2 is the third request, which also shows that neither call before it was sent twice. The
  // given reason is kept while the missing basis gets its default.
  expect(requests[2]?.args).toEqual({
    action: "REMOVE_VEHICLE",
    params: { vehicle_id: "v1" },
    context: { reason: "Parce que", basis: { kind: "ui_click" } },
  });
});

/** Held by the compiler alone: what is misspelt in a call is an error. */
void (({ mcpCall, mcpAction, createEntity }: Database) => [
  // @ts-expect-error: the tool
  mcpCall("querry", { sql: "SELECT 1" }),
  // @ts-expect-error: an argument
  mcpCall("query", { sql: "SELECT 1", limmit: 1 }),
  // @ts-expect-error: the action
  mcpAction("period_action", "CLOZE", { period_id: "P1" }),
  // @ts-expect-error: a parameter that may be left out
  mcpAction("fiscal_action", "SUBMIT", { declaration_id: "D1", submited_at: "2026-01-01" }),
  // @ts-expect-error: a field
  createEntity("third_party", { name: "Aubry", role: "CLIENT", vat_numbr: "FR1" }),
  // @ts-expect-error: what the tool answers
  mcpAction("ik_action", "LIST_VEHICLES", {}).then((answer) => answer.ok && answer.vehicle),
]);
