import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openDatabase, refused } from "../testing/open-database";
import { isMcpError, isTolvoMcpError } from "./answers";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ["a lost session", refused(401), 3, "HTTP 401"],
  ["a lost database", refused(500, { error: "Connection refused" }), 3, "Connection refused"],
  ["a refusal", refused(500, { error: "Montant faux", status: "error" }), 1, "Montant faux"],
])(
  "a call is sent again only where nothing was carried out: %s",
  async (_, answer, times, error) => {
    const { database, requests, reconnected } = openDatabase({ entity_action: answer });
    const call = database.mcpCall("entity_action", { id: 1 });
    await vi.advanceTimersByTimeAsync(749);
    expect(requests).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1_501);
    expect(await call).toMatchObject({ error });
    expect(requests).toHaveLength(times);
    expect(reconnected()).toBe(times > 1 ? 1 : 0);
  },
);

test("a call goes out for the bound session, for another one, or for none", async () => {
  const { database, requests } = openDatabase({});
  database.bindWorkflowSession("ses_1");
  await database.mcpCall("query");
  await database.mcpCall("query", {}, { sessionId: "ses_2" });
  await database.mcpCall("query", {}, { sessionId: null });
  expect(requests.map(({ session }) => session)).toEqual(["ses_1", "ses_2", undefined]);
  database.bindWorkflowSession(null);
});

test("an action tells how it went, also when it couldn't be sent", async () => {
  const { database, requests } = openDatabase({
    refusing: { status: "ERROR", code: 4 },
    offline: () => Promise.reject(new Error("offline")),
  });
  expect(await database.mcpAction("refusing", "A")).toEqual({
    ok: false,
    error: "Échec",
    status: "ERROR",
    code: 4,
  });
  expect(await database.mcpAction("offline", "A")).toEqual({ ok: false, error: "Error: offline" });
  expect(await database.mcpAction("tool", "B", { x: 1 }, { reason: "Parce que" })).toMatchObject({
    ok: true,
  });
  expect(requests[2]?.args).toEqual({
    action: "B",
    params: { x: 1 },
    context: { reason: "Parce que", basis: { kind: "ui_click" } },
  });
});

test("a failure may hide in what the tool wraps", () => {
  const wrapped = { status: "OK", output: { error: "non" } };
  expect([isMcpError(wrapped), isTolvoMcpError(wrapped)]).toEqual([true, false]);
  expect([isMcpError({ error: "" }), isTolvoMcpError({ error: "" })]).toEqual([false, true]);
});
