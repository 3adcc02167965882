/*
 * Pins down how views gather steps, how a step gets its label and which data is kept as a table.
 * The first test builds up one map of views across its calls, so the order of its steps matters;
 * the other two call functions with plain values.
 */
import { expect, test } from "vitest";
import {
  type AgentView,
  resolveCurrentStep,
  upsertViewStep,
  viewStepLabel,
  viewStepSnapshot,
} from "./agent-views";

const balance = (params: Record<string, unknown>, more: object = {}) => ({
  component: "mdx",
  name: "balance",
  label: "Balance",
  path: "views/balance.mdx",
  params,
  ...more,
});
const piece = (doc_id: string) => ({
  component: "document-detail",
  name: "document-detail",
  params: { doc_id },
});

test("a view keeps its steps, each piece is a view of its own", () => {
  const views = new Map<string, AgentView>();
  const { view } = upsertViewStep(views, balance({ period_id: "P1", nature: "A" }), { at: 1 });
  // The same params in another order make no second step: the one there is takes the new time, 2.
  upsertViewStep(views, balance({ nature: "A", period_id: "P1" }), { at: 2 });
  expect(view.steps).toMatchObject([{ at: 2, params: { path: "views/balance.mdx", filters: {} } }]);
  expect(view.shown).toBe(false);

  // A pick holds only as long as no step has come since. There are two steps after the next call,
  // so a pick made at 2 stands, while one made at 1 gives way to the newest.
  const picked = { stepId: view.steps[0]?.id ?? "", atCount: 1 };
  const { step } = upsertViewStep(views, balance({ period_id: "P2" }, { show: true }));
  expect(view.shown).toBe(true);
  expect(resolveCurrentStep(view, { ...picked, atCount: 2 })).toBe(view.steps[0]);
  expect(resolveCurrentStep(view, picked)).toBe(step);

  upsertViewStep(views, piece("d1"), { data: {} });
  upsertViewStep(views, piece("d2"), { data: {} });
  expect([...views.values()].map(({ shown, steps }) => [shown, steps.length])).toEqual([
    [true, 2],
    [true, 1],
    [true, 1],
  ]);
});

test("a step is named by what narrows the view", () => {
  // Empty and null params leave no trace in the label, and empty filters let the params speak. A
  // scope_label goes before them.
  const params = { period_id: "P1", empty: "", none: null };
  expect(viewStepLabel(balance(params, { filters: {} }))).toBe("period_id\u00a0: P1");
  expect(viewStepLabel(balance(params, { scope_label: "Mars 2025" }))).toBe("Mars 2025");
  expect(viewStepLabel(balance(params, { filters: { a: 1, b: 2 } }))).toBe(
    "a\u00a0: 1 · b\u00a0: 2",
  );
  const posted = { nature: "AVOIR_CLIENT", effective_stage: "posted" };
  expect(viewStepLabel(balance(posted))).toBe("Avoir client · Comptabilisé");
  expect(viewStepLabel(balance({ form_code: "CA3" }))).toBe("TVA (CA3)");
  expect(viewStepLabel(balance({}))).toBe("Vue complète");
  expect(viewStepLabel(piece("doc_8f2a"))).toBe("Vue complète");
});

test("only tables are kept as tables", () => {
  expect(viewStepSnapshot({ columns: [], rows: [] })).toBeUndefined();
  expect(viewStepSnapshot({ columns: ["a"], rows: "?" })).toBeUndefined();
  // Rows that aren't objects fall out, so one of three remains, and has_more turns from 1 into
  // true.
  const part = { columns: ["a"], column_kinds: { a: "amount" }, rows: [{ a: 1 }, null, 3] };
  expect(viewStepSnapshot({ ...part, has_more: 1 })).toEqual({
    columns: ["a"],
    kinds: { a: "amount" },
    rows: [{ a: 1 }],
    hasMore: true,
  });
});
