/*
 * Tests how the desk carries out the steps of a declaration row, against a database whose answers
 * are set by action name and whose requests are recorded. Each test builds its own desk, acts
 * through take or complete, and then looks at the row's state, the typed text, the requests or the
 * question that was asked.
 */
import { expect, test, vi } from "vitest";
import { openDatabase } from "../data/testing/open-database";
import { tellDone } from "../forms/tell-done";
import { createDeclarationDesk } from "./desk";
import type { DeclarationRow } from "./rows";

// Being a mock, it records its calls, so the last test can fetch the third argument, the callback
// that takes a step back.
vi.mock("../forms/tell-done", () => ({ tellDone: vi.fn() }));

const row = { key: "november:CA3", code: "CA3", periodId: "november" } as DeclarationRow;

test("a return is prepared once, however often it is clicked, and why it can't be stays below it", async () => {
  const refusal = "Préparation impossible pour le moment.";
  const { database, requests } = openDatabase({
    fiscal_action: { status: "ERROR", error: refusal },
  });
  const desk = createDeclarationDesk(database, async () => undefined);
  const first = desk.take(row, "prepare");
  // The second click comes before the first has an answer. For a step that asks no day, take marks
  // the row as running before its first await, so the second call returns without sending
  // anything.
  await Promise.all([first, desk.take(row, "prepare")]);
  expect(requests.filter(({ name }) => name === "fiscal_action")).toHaveLength(1);
  expect(desk.stepOf(row)).toEqual({ kind: "refused", notes: [refusal], lacksWork: false });
});

// The code incomplete_books isn't enough for lacksWork: the row must also have obstacles. The desk
// compares them with undefined, so an empty list still gives true.
test.each([
  ["the plan lists what is missing", [], true],
  ["no plan knows what is missing, and its own words tell it", undefined, false],
])("a return is refused and %s", async (_, obstacles, lacksWork) => {
  const refusal = "« taxi.pdf » n’a pas encore été lue.";
  const { database } = openDatabase({
    fiscal_action: { status: "ERROR", error: refusal, code: "incomplete_books" },
  });
  const desk = createDeclarationDesk(database, async () => undefined);
  await desk.take({ ...row, obstacles }, "prepare");
  expect(desk.stepOf(row)).toEqual({ kind: "refused", notes: [refusal], lacksWork });
});

test("whoever corrects a filed return is told to pay the difference only", async () => {
  // It resolves to no day, so take stops after the question and files nothing.
  const ask = vi.fn(async () => undefined);
  const desk = createDeclarationDesk(openDatabase({}).database, ask);
  const declaration = { payable: 900, left_to_pay: 200 } as DeclarationRow["declaration"];
  await desk.take({ ...row, declaration }, "submit");
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ payable: 200 }));
});

test("what is typed into the boxes of a return stays until it is noted", async () => {
  // Answers are used up in order: the first complete is refused and keeps the typed text, the
  // second succeeds and clears it.
  const answers: object[] = [{ status: "ERROR", error: "Non" }, { status: "OK" }];
  const { database, requests } = openDatabase({ fiscal_action: () => answers.shift() ?? {} });
  const desk = createDeclarationDesk(database, async () => undefined);
  desk.type(row, { 982: "7400" });
  desk.type(row, { 903: "1" });
  // Another session begins.
  desk.reset();
  const inputs = [{ cell_ref: "982", amount: 7400, form_code: "2033D" }];
  await desk.complete(row, inputs);
  expect(desk.typedFor(row)).toEqual({ 982: "7400", 903: "1" });
  await desk.complete(row, inputs);
  expect(requests.at(-1)).toMatchObject({
    args: { action: "UPSERT_INPUTS", params: { form_code: "2033D", inputs } },
  });
  expect(desk.typedFor(row)).toEqual({});
});

test("what was noted by a slip is taken back, and stands in its boxes again", async () => {
  const told = { status: "OK", presentation: { _correlation_id: "told" } };
  const { database, requests } = openDatabase({
    fiscal_action: told,
    undo_action: { status: "OK" },
  });
  const desk = createDeclarationDesk(database, async () => undefined);
  desk.type(row, { 903: "12" });
  await desk.complete(row, [{ cell_ref: "903", amount: 12, form_code: "2033F" }]);
  const notice = vi.mocked(tellDone).mock.lastCall;
  // The callback returns before the undo has been answered, and the text is put back only after
  // that, hence the waiting below.
  notice?.[2]?.();
  await vi.waitFor(() => expect(desk.typedFor(row)).toEqual({ 903: "12" }));
  expect(requests.at(-1)).toMatchObject({ args: { params: { correlation_id: "told" } } });
});
