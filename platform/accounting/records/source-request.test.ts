/*
 * Runs source attributes through scoping and request building against one fixed set of periods.
 * The first table reads the start day back out of the finished SQL, the next test looks at the
 * scope itself, and the last compares whole requests, including those that wait or are refused.
 */
import { expect, test } from "vitest";
import { type KnownPeriod, type SourceContext, scopingOf, sourceRequest } from "./source-request";

const year = (name: string, stage: "open" | "closed"): KnownPeriod => ({
  periodId: name,
  label: `Exercice ${name}`,
  periodType: "EXERCICE",
  exerciseId: name,
  startDate: `${name}-01-01`,
  endDate: `${name}-12-31`,
  stage,
});
const march: SourceContext = {
  kind: "period",
  periodId: "m3",
  label: "Mars 2025",
  periodType: "TVA",
  exerciseId: "2025",
  startDate: "2025-03-01",
  endDate: "2025-03-31",
};
/**
 * Each year rules out a wrong choice: 2026 ends later than 2025 but is closed, 9999 is open but
 * starts after today, and 2024 is taken only where a source asks for "begun" without a period.
 */
const periods = [
  ...[year("2025", "open"), year("2026", "closed")],
  { ...year("2024", "closed"), isOnShow: true },
  // It is there early, for an entry that it takes back.
  year("9999", "open"),
];
const global: SourceContext = { kind: "global" };
const entries = { sql: "SELECT sum(debit) FROM v_ecritures" };
const yearly = { ...entries, exercice: "entry_date" };

// "period" and "begun" each depend on the context: without a period, "period" falls back to the
// latest open exercise, and with March chosen, "begun" gives way to March's own exercise.
test.each([
  ["the period itself", entries, march, "2025-03-01"],
  ["its exercise", yearly, march, "2025-01-01"],
  ["the period, asked for", { ...yearly, scope: "period" }, march, "2025-03-01"],
  [
    "the latest open exercise, without a period",
    { ...yearly, scope: "period" },
    global,
    "2025-01-01",
  ],
  ["no period", { ...entries, exercice: "entry_date:all" }, march, undefined],
  ["the whole company", entries, global, undefined],
  ["the latest open exercise", yearly, global, "2025-01-01"],
  ["the exercise that has begun", { ...yearly, scope: "begun" }, global, "2024-01-01"],
  ["its exercise, begun or not", { ...yearly, scope: "begun" }, march, "2025-01-01"],
])("a source reads %s", (_, attributes, context, from) => {
  // Without a condition the pattern finds nothing, which is how the rows with `undefined` pass.
  const request = sourceRequest(attributes, { context, periods, filters: {} });
  const sql = request.kind === "query" ? request.sql : "";
  expect(/entry_date >= '([\d-]+)'/.exec(sql)?.[1]).toBe(from);
});

test("what another scope stands for is told", () => {
  const told = (context: SourceContext) => scopingOf(yearly, context, periods).scope;
  expect(told(march)).toMatchObject({ label: "Exercice 2025", fallbackFromLabel: "Mars 2025" });
  expect(told(global)).toMatchObject({ periodId: "2025", fallbackFromLabel: "Global" });
});

// A filled filter beats a parameter of the same name, so "2033B" replaces 007, and a bare `all`
// becomes true. The empty `name` filter is dropped, while `period_mode` keeps March's id from
// being added.
test.each([
  [{ view: "formulaire", required: "form_code" }, {}, { kind: "waiting" }],
  [
    { view: "formulaire", exercice: "start_date", params: "form_code=007, all" },
    { form_code: "2033B" },
    {
      kind: "view",
      name: "formulaire",
      params: { form_code: "2033B", all: "true", period_id: "2025" },
    },
  ],
  [
    { tool: "treasury_action", action: "PROJECT", params: "horizon_months=12" },
    { name: "", period_mode: "all" },
    {
      kind: "tool",
      tool: "treasury_action",
      action: "PROJECT",
      params: { horizon_months: 12, period_mode: "all" },
    },
  ],
  [
    { tool: "entity_action", action: "DELETE" },
    {},
    { kind: "refused", reason: "Cette action ne peut pas être lancée depuis une vue." },
  ],
  [
    { sql: "SELECT '{{start_date}}', '{{annee}}'" },
    {},
    { kind: "refused", reason: expect.stringContaining("{{annee}} n’existe pas") },
  ],
])("%o asks for what it needs", (attributes, filters, request) => {
  expect(sourceRequest(attributes, { context: march, periods, filters })).toEqual(request);
});
