/*
 * Exercises the rule actions from outside, through "qualification_action", and reads the outcome
 * back with LIST_RULES or straight from the table. All tests share one set of books opened before
 * the first, so what a test changes stays for those after it. The factory rule that is switched
 * off, for one, is never switched on again. The user's own rule is deleted by the test that
 * creates it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
});
afterAll(() => books.close());

const act = (action: string, params: object = {}) =>
  books.call("qualification_action", { action, params });

async function rules() {
  const answer = await act("LIST_RULES");
  return answer.rules as { key: string; source: string; priority: number; enabled: boolean }[];
}

test("factory rules keep their words, and can be switched off", async () => {
  const [factory] = (await rules()).filter(({ source }) => source === "factory");
  // The priority goes in as text and must come back as the number 7 below.
  expect(await act("UPSERT_RULE", { ...factory, priority: "7" })).toMatchObject({ status: "OK" });
  expect(await act("UPSERT_RULE", { ...factory, title: "Autre" })).toMatchObject({
    status: "ERROR",
  });
  expect(await act("DELETE_RULE", { key: factory?.key })).toMatchObject({ status: "ERROR" });
  await act("TOGGLE_RULE", { key: factory?.key, enabled: false });
  expect((await rules()).find(({ key }) => key === factory?.key)).toMatchObject({
    priority: 7,
    enabled: false,
    source: "factory",
  });
});

test("the bracket of meals follows the law, but for what the company chose", async () => {
  const key = "repas_seul";
  // Read past LIST_RULES, which fills an empty bracket with the figure of the law and so can't
  // show whether one was stored.
  const stored = () =>
    books.rows("SELECT bracket_floor, bracket_ceiling FROM qualification_rule WHERE key = $1", [
      key,
    ]);
  // The listed rule goes back whole, with the ceiling that the law filled in. Both columns must
  // stay null, or the figure of today would be frozen as the company's own choice.
  await act("UPSERT_RULE", { ...(await rules()).find((rule) => rule.key === key), priority: 99 });
  expect(await stored()).toEqual([{ bracket_floor: null, bracket_ceiling: null }]);
  await act("UPSERT_RULE", { key, bracket_floor: 7 });
  expect(await stored()).toEqual([{ bracket_floor: 7, bracket_ceiling: null }]);
  expect((await rules()).find((rule) => rule.key === key)).toMatchObject({
    priority: 99,
    bracket_floor: 7,
    bracket_ceiling: expect.any(Number),
  });
});

test("a rule of the user comes, changes and goes", async () => {
  const own = {
    key: "cafe",
    title: "Café du bureau",
    priority: 500,
    default_rate: 80,
    tva_deductible: "false",
    conditions: [{ field: "montants.ttc", op: "lt", value: 50 }],
  };
  expect(await act("UPSERT_RULE", own)).toMatchObject({ status: "OK" });
  expect(await act("UPSERT_RULE", { ...own, default_rate: 140 })).toMatchObject({
    validation_errors: [{ loc: ["default_rate"] }],
  });
  const [first] = await rules();
  // Priority 500 puts it ahead of the rule that was raised to 99, and the text "false" comes back
  // as a boolean.
  expect(first).toMatchObject({ ...own, tva_deductible: false, source: "user", patterns: [] });
  // The agent names only what it changes.
  await act("UPSERT_RULE", { key: own.key, title: own.title, default_rate: 60 });
  // Priority and conditions weren't sent in the last call, so they must be as they were at
  // creation.
  const changed = { ...own, tva_deductible: false, default_rate: 60 };
  expect((await rules())[0]).toMatchObject(changed);
  expect(await act("DELETE_RULE", { key: own.key })).toMatchObject({ status: "OK" });
  expect((await rules()).some(({ key }) => key === own.key)).toBe(false);
});

test("every field of a condition says what it can be compared with", async () => {
  const { fields } = await act("FIELD_SCHEMA");
  expect((fields as { field: string }[])[0]).toMatchObject({
    field: "expense_category",
    values: expect.arrayContaining([{ value: "loyer", label: "Loyer" }]),
  });
});
