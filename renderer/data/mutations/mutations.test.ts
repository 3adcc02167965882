/*
 * Runs changes through a database from openDatabase, which is given its answers by tool name and
 * keeps the calls it makes in requests. Most tests first load a view or plan, then make a change,
 * and check which calls followed, in what order, and what news the screens heard. Refusals come as
 * answers and failures as rejected promises, because the runner treats the two differently: a
 * refusal is followed by fresh reads, a failure is not.
 */
import { expect, test } from "vitest";
import { listen } from "../../foundation/window-events";
import { isOwnNews } from "../../sync/events/own-changes";
import { openDatabase } from "../testing/open-database";

/**
 * A function, so that each call gets its own rejection and none exists before somebody waits for
 * it.
 */
const offline = () => Promise.reject(new Error("offline"));

/** The screens' news while something runs. */
async function newsDuring(work: () => Promise<unknown>) {
  const heard: unknown[] = [];
  const stop = listen("tolvo-db-changed", (news) => heard.push(news));
  // The listener goes even when the work rejects; otherwise it would go on hearing the news of
  // later work.
  await work().finally(stop);
  return heard;
}

test("a change is under way until what it touches was read again, a refused one too", async () => {
  const { database, requests } = openDatabase({
    entity_action: {
      status: "ERROR",
      error: "Non",
      validation_errors: [{ loc: ["vat_number"], msg: "Incorrect" }],
    },
  });
  // Something must have been read before the change, or there would be nothing to read again after
  // it.
  await database.loadView("tiers");
  const key = ["mutation", "entity", "third_party", "create"];
  const news = await newsDuring(async () => {
    // Not awaited yet: the runner counts a change before its first await, so it is already pending
    // on the next line. isPending compares keys as JSON, so the parts and their order must match.
    const create = database.createEntity("third_party", { name: "X", role: "CLIENT" });
    expect([database.isPending(key), database.anyPending()]).toEqual([true, true]);
    expect(await create).toMatchObject({
      error: "Non",
      validationErrors: [{ loc: ["vat_number"] }],
    });
  });
  expect(news).toEqual([{ source: "mutation" }]);
  // The second "view" comes after the refusal. The change stays pending until that read is done,
  // so nothing is pending once newsDuring returns.
  expect(requests.map(({ name }) => name)).toEqual(["view", "entity_action", "view"]);
  expect(database.anyPending()).toBe(false);
});

test("a change that couldn't be sent reads nothing again", async () => {
  const { database, requests } = openDatabase({ period_action: offline });
  await database.loadView("tiers");
  const news = await newsDuring(() =>
    expect(database.periodClose("P1")).rejects.toThrow("offline"),
  );
  // The two requests are the first view and the failed attempt itself. No news is told, since no
  // part of the change went out.
  expect([news, requests.length, database.anyPending()]).toEqual([[], 2, false]);
});

test("the server's news of a page's own change is no news, of others' it is", async () => {
  const { database, requests } = openDatabase({});
  await database.periodClose("P1");
  await database.mcpCall("period_action", { action: "CLOSE", params: { period_id: "P1" } });
  // The first call ran inside a mutation and carries its name; mcpCall on its own has none. One
  // foreign name in the list is enough to make it news for this page.
  const [named = "", unnamed] = requests.map(({ change }) => change);
  expect(unnamed).toBeUndefined();
  expect([[named], [named, "other"], undefined].map(isOwnNews)).toEqual([true, false, false]);
});

test("a change of which only a part went out is news after all", async () => {
  const { database, requests } = openDatabase({ period_action: offline });
  const news = await newsDuring(async () => {
    const run = async () => {
      await database.mcpCall("ik_action", { action: "LIST_VEHICLES" });
      // Plays the server's news of the first call, arriving while the change still runs and taken
      // for the page's own. The next call comes after an await, when the runner's current name is
      // already cleared. As it fails, no fresh read follows, so the runner has to announce the
      // change itself, without a source.
      isOwnNews(requests.map(({ change = "" }) => change));
      await database.mcpCall("period_action", { action: "CLOSE", params: { period_id: "P1" } });
    };
    const mutation = database.runMutation({ key: ["mutation"], run });
    await expect(mutation).rejects.toThrow("offline");
  });
  expect(news).toEqual([{}]);
});

test("answers to open questions carry what they are about", async () => {
  const { database, requests } = openDatabase({});
  await database.skipBlocking("document", "d1", "no_match");
  await database.resolveBlocking("period", "P1", "das2_required", { memo: true });
  // The kind of question picks the tool and the name of the id, document_id or period_id. Both
  // references are put together from kind, id and code, as in "document:d1:no_match".
  expect(requests.map(({ name, args }) => [name, args])).toEqual([
    [
      "document_action",
      {
        action: "SKIP_BLOCKING",
        params: { document_id: "d1", code: "no_match" },
        context: {
          reason: "Action SKIP_BLOCKING depuis l'application",
          basis: { kind: "ui_click", ref: "blocking:skip:document:d1:no_match" },
          blocking_ref: "document:d1:no_match",
        },
      },
    ],
    [
      "period_action",
      {
        action: "RESOLVE_BLOCKING",
        params: { period_id: "P1", code: "das2_required", resolution: { memo: true } },
        context: {
          reason: "Résolution du blocage das2_required depuis l'application",
          basis: { kind: "ui_click", ref: "blocking:resolve:period:P1:das2_required" },
          blocking_ref: "period:P1:das2_required",
        },
      },
    ],
  ]);
});

test("a declaration is submitted with what was told, an amount of 0 too", async () => {
  const { database, requests } = openDatabase({});
  await database.declarationSubmit("D1", { paymentAmount: 0, acknowledgementRef: "" });
  // 0 is an amount that was told and stays, while the empty reference is left out. A plain truth
  // test would lose both.
  expect(requests[0]?.args.params).toEqual({ declaration_id: "D1", payment_amount: 0 });
});

test("an undo reads the changed period again, or says what to do instead", async () => {
  // One answer for each undo, in order: the first names the changed period, the second refuses.
  const answers = [
    { period_id: "P2" },
    { status: "ERROR", error: "Écriture approuvée", suggested_alternative: "Contrepasser" },
  ];
  const { database, requests } = openDatabase(
    { undo_action: () => answers.shift() ?? {}, workflow_status: { presentation: {} } },
    "/undo",
  );
  database.persistInventoryPeriodId("P1");
  await database.loadInventory();
  await database.loadInventory("P2");
  // Emptied in place, because the database goes on adding to this same array.
  requests.length = 0;
  expect(await database.undoAction("act_1")).toEqual({ ok: true });
  const read = requests.filter(({ name }) => name === "workflow_status");
  // P1 is the period that was kept, P2 the one that the undo named.
  expect(read.map(({ args }) => args.period_id)).toEqual(["P1", "P2"]);
  expect(await database.undoAction("act_2")).toEqual({
    ok: false,
    error: "Écriture approuvée\nContrepasser",
  });
});

test("whoever settles a movement doesn't wait for the plan, which is read again all the same", async () => {
  // The second answer never comes, so the test would hang if runMutation waited for the plan.
  const answers = [{ presentation: {} }, new Promise<object>(() => {})];
  const { database, requests } = openDatabase({ workflow_status: () => answers.shift() ?? {} });
  await database.loadGlobalWorkflowSummary();
  const run = () => database.mcpCall("ik_action", { action: "LIST_VEHICLES" });
  await database.runMutation({ key: ["mutation"], leavesPlan: true, run });
  // One call from the first load and one from the read that the change started but didn't wait
  // for.
  expect(requests.filter(({ name }) => name === "workflow_status")).toHaveLength(2);
});
