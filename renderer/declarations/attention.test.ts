/*
 * Checks which title `attentionFor` gives for a set of rows, a period status and a plan. Each case
 * lays its own fields over `ready`, an open period that can be declared, and so names only what
 * differs. An undefined title means that there is nothing to tell.
 */
import { expect, test } from "vitest";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { actionPlan, workflowAction } from "../data/testing/workflow-action";
import type { PeriodStatus } from "../data/workflow/snapshot";
import { attentionFor } from "./attention";
import type { DeclarationRow, Standing } from "./rows";

const ready: PeriodStatus = {
  isPartial: false,
  periodState: "open",
  periodEndDate: "2026-11-30",
  message: null,
  phase: "ready_to_declare",
  declarable: true,
  closable: false,
  closureBlockingCodes: [],
  declarations: [],
};
const barred = { declarable: false, phase: "prerequisites_pending" };
const plan = (hard: number, total_issues: number, watched: WorkflowAction[] = []) =>
  actionPlan({
    diagnostics_summary: { hard, total_issues, soft: 0, missing_capabilities: [] },
    watch: watched,
  });
/**
 * A standing is all that `attentionFor` reads of a row, so the cast leaves out the rest.
 */
const rows = (...standings: Standing[]) =>
  standings.map((standing) => ({ standing }) as DeclarationRow);

// In the first case `filed` is done, which leaves two returns; they come before the plan's two
// issues. With 2 hard issues out of 5 the title tells both numbers, with 1 out of 1 only the
// blocking one. In a running period `later` isn't counted, so `to_prepare` and `later` make one
// point.
test.each([
  [
    "returns to finish",
    rows("to_file", "to_prepare", "filed"),
    {},
    plan(0, 2),
    "2 points déclaratifs à finaliser",
  ],
  [
    "points in the way",
    rows("to_prepare"),
    barred,
    plan(2, 5),
    "5 points à traiter, dont 2 points bloquants",
  ],
  [
    "only points in the way",
    rows("to_prepare"),
    barred,
    plan(1, 1),
    "1 point bloquant à lever avant déclaration",
  ],
  [
    "period still running",
    rows("later"),
    { ...barred, isPartial: true },
    plan(3, 3),
    "Période encore en cours",
  ],
  [
    "instalment of a running period",
    rows("to_prepare", "later"),
    { ...barred, isPartial: true },
    plan(3, 3),
    "1 point déclaratif à finaliser",
  ],
  // Its returns can be made up for.
  [
    "late return of a closed year",
    rows("to_prepare"),
    { ...barred, periodState: "closed", phase: "closed" },
    plan(0, 1),
    "1 point déclaratif à finaliser",
  ],
  [
    "closed and filed",
    rows("filed"),
    { ...barred, periodState: "closed", phase: "closed" },
    plan(0, 3),
    undefined,
  ],
  [
    "kept elsewhere",
    rows("later"),
    { ...barred, phase: "managed_externally" },
    plan(0, 0),
    undefined,
  ],
  ["left before closing", rows("filed"), {}, plan(0, 1), "1 point à traiter avant clôture"],
  ["something to watch", rows("filed"), {}, plan(0, 0, [workflowAction()]), "1 point à surveiller"],
  ["all done", rows("filed"), {}, plan(0, 0), undefined],
] as const)("%s", (_, returns, status, actions, title) => {
  expect(attentionFor(returns, { ...ready, ...status }, actions)?.title).toBe(title);
});
