/*
 * Checks how actions are spread over the plan: which subjects come under "now", how they are
 * grouped, and where the rest goes. Small builders make entries and actions with neutral defaults,
 * so each test names only the fields it is about. The first two tests call the steps behind "now"
 * directly, while the next ones go through planSections as a whole. The last one is about the
 * order within a list.
 */
import { expect, test } from "vitest";
import type { NextEntry, ProjectionLane } from "../../platform/accounting/records/plan-projection";
import { ofPeriod, workflowAction } from "../data/testing/workflow-action";
import { arrangeActions } from "./action-list";
import { groupNextEntries, planSections, selectNowEntries } from "./sections";

/**
 * The title repeats the subject key, so expectations can name entries by either. All have rank 1,
 * which leaves the order to the urgency of their actions.
 */
const entry = (subject_key: string, fields: Partial<NextEntry> = {}): NextEntry => ({
  subject_key,
  title: subject_key,
  rank: 1,
  period_ids: [],
  blocking: false,
  because: [],
  unlocks: [],
  deadline: null,
  deadline_label: "",
  overdue: false,
  ...fields,
});
/**
 * The days lie far ahead, so this lane is not overdue whenever the tests run.
 */
const openYear: ProjectionLane = {
  period_id: "P1",
  label: "Exercice 2097",
  status: "open",
  deadline: "2098-05-03",
  deadline_label: "03/05/2098",
  overdue: false,
  trustworthy: true,
  notes: [],
  stages: {},
};
const score = (score: number) => ({
  priority: { score, urgency: 0, workflow_weight: 0, actionability: 0, materiality: 0 },
});
/**
 * The number ends up as priority.score; the field called urgency stays 0.
 */
const item = (name: string, urgency: number, fields: Partial<NextEntry> = {}) => ({
  entry: entry(name, fields),
  actions: [workflowAction({ subject_key: name, ...score(urgency) })],
});

// The most urgent hard item is "hard" with 60, so its day, 2026-12-21, picks the hard ones: "as
// hard" shares it and stays, "later deadline" has another day and is left out. Of the others only
// "soft" with 90 is kept, and it comes last for want of a deadline. The two late ones stand before
// all of them, from 2025 to 2026.
test("now: all that is late, from the oldest on; what holds up the next return; one thing more", () => {
  const kept = selectNowEntries([
    item("soft", 90),
    item("softer", 80),
    item("later deadline", 50, { blocking: true, deadline: "2026-12-01" }),
    item("late", 10, { overdue: true, deadline: "2026-02-01" }),
    item("hard", 60, { blocking: true, deadline: "2026-12-21" }),
    item("as hard", 20, { blocking: true, deadline: "2026-12-21" }),
    item("latest", 5, { overdue: true, deadline: "2025-01-01" }),
  ]);
  expect(kept.map(({ entry }) => entry.title)).toEqual([
    "latest",
    "late",
    "hard",
    "as hard",
    "soft",
  ]);
});

// "entries" unlocks the same as "statements" and "movements", yet stands alone: other keys came
// between, so a new run has begun. Only returns are brought together across such gaps.
test("now: returns stand together, and all else in the order of its deadlines", () => {
  const groups = groupNextEntries([
    item("declaration.submit:CA3", 0),
    item("statements", 0, { unlocks: ["CA3"] }),
    item("movements", 0, { unlocks: ["CA3"] }),
    item("allocation", 0),
    item("declaration.prepare:2571", 0, { unlocks: ["closing"] }),
    item("entries", 0, { unlocks: ["CA3"] }),
  ]);
  expect(groups.map(({ actions }) => actions.map(({ subject_key }) => subject_key))).toEqual([
    ["declaration.submit:CA3", "declaration.prepare:2571"],
    ["statements", "movements"],
    ["allocation"],
    ["entries"],
  ]);
});

// The entry "now" names P1 only, so the action of P2 with the same subject falls to its lane.
// "done" has no action and vanishes. "held up" is carried forward like "unpaid", but it blocks, so
// it goes to its period instead of being watched.
test("each action stands in one place, also one of a period that the plan tells nothing about", () => {
  const actions = [
    ofPeriod("P1", { subject_key: "now" }),
    ofPeriod("P2", { subject_key: "now" }),
    workflowAction({ id: "company" }),
    ofPeriod("P3", { id: "watched", subject_key: "unpaid", carry_forward: true }),
    ofPeriod("P3", { id: "held up", severity: "blocking", carry_forward: true }),
  ];
  const next = [entry("now", { period_ids: ["P1"] }), entry("done")];
  const { now, company, lanes, watch } = planSections(actions, { next, lanes: [] }, []);
  expect(now.flatMap(({ actions }) => actions.map(({ id }) => id))).toEqual(["a-P1"]);
  expect(company.map(({ id }) => id)).toEqual(["company"]);
  expect(lanes.map(({ lane, actions }) => [lane.period_id, actions[0]?.id])).toEqual([
    ["P2", "a-P2"],
    ["P3", "held up"],
  ]);
  expect(watch.map(({ id }) => id)).toEqual(["unpaid"]);
});

// A step moves the day of its lane only when it falls earlier: 2097-06-30 replaces 2098-05-03,
// 2098-07-31 does not. The step of 2020 also makes the lane overdue.
test.each([
  ["2097-06-30", "30/06/2097", false],
  ["2020-06-30", "30/06/2020", true],
  ["2098-07-31", "03/05/2098", false],
])("a year that is due on 3 May 2098 with a step of %s shows %s", (due_date, shown, overdue) => {
  // The second step is later than the lane and the first step in each row, so it must never show.
  const steps = [ofPeriod("P1", { due_date }), ofPeriod("P1", { due_date: "2098-12-31" })];
  const { lanes } = planSections(steps, { next: [], lanes: [openYear] }, []);
  expect(lanes).toMatchObject([{ lane: { deadline_label: shown, overdue } }]);
});

test("a list begins with what is late, then what holds others up", () => {
  // Given in the reverse of the expected order, so neither the order of arrival nor that of the
  // subject keys can pass for the right one.
  const groups = arrangeActions(
    [
      workflowAction({ id: "soft", subject_key: "1" }),
      workflowAction({ id: "hard", subject_key: "2", severity: "blocking" }),
      workflowAction({ id: "late", subject_key: "3", due_date: "2020-01-01" }),
    ],
    [],
    true,
  );
  expect(groups.flatMap(({ actions }) => actions.map(({ id }) => id))).toEqual([
    "late",
    "hard",
    "soft",
  ]);
});
