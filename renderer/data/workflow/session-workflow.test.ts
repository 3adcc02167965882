/*
 * Tests the path from an inventory to the declarations that wait to be filed, first through the
 * pure functions and then through the whole session workflow. The tables build small obligations
 * and declarations whose defaults are neither ready nor done. The last test drives the session
 * with signals in place of the page and a database that records its requests.
 */
import { createRoot, createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import type {
  FiscalDeclarationRow,
  FiscalObligationRow,
} from "../../../platform/accounting/records/declarations";
import { openDatabase } from "../testing/open-database";
import { actionPlan, ofPeriod } from "../testing/workflow-action";
import {
  countableTolvoDeclarationDepositRows,
  declarationDepositTarget,
} from "./declarations-to-deposit";
import { parseInventory } from "./inventory";
import { createSessionWorkflow } from "./session-workflow";

/**
 * By default it is pending and not computed, which settles nothing by itself: what a case expects
 * comes from the fields it overrides.
 */
const obligation = (form_code: string, fields: Partial<FiscalObligationRow>) => ({
  form_code,
  period_id: "P1",
  status: "PENDING",
  declaration_status: "not_computed",
  ...fields,
});
const declaration = (form_code: string, state: FiscalDeclarationRow["state"]) => ({
  form_code,
  period_id: "P1",
  state,
});
/**
 * Goes through the inventory parser, so that the rows are counted from the same shape that the
 * session uses.
 */
const count = (obligations: object[], declarations: object[] = [], period: string | null = null) =>
  countableTolvoDeclarationDepositRows(parseInventory({ obligations, declarations }), period);

// The first case also mixes "ca3" with "CA3": both have to fall on one row for the count to be 1.
// In the case without a period there is no current period to fall back on either, so the row is
// dropped.
test.each([
  [
    "ready, though one was filed",
    [obligation("ca3", { declaration_status: "ready_to_submit" })],
    [declaration("CA3", "SUBMITTED")],
    1,
  ],
  ["prepared, without obligation", [], [declaration("CA3", "PREPARED")], 1],
  [
    "prepared, not due yet",
    [obligation("CA3", { declaration_status: "not_due" })],
    [declaration("CA3", "PREPARED")],
    0,
  ],
  ["filed by hand", [obligation("CA3", { status: "FILED" })], [declaration("CA3", "PREPARED")], 0],
  [
    "of no period",
    [obligation("CA3", { period_id: null, declaration_status: "file_zero" })],
    [],
    0,
  ],
  [
    "an annual return, which has many forms",
    [obligation("2065", {}), obligation("LIASSE_RSI", {})],
    [declaration("2065", "PREPARED"), declaration("LIASSE_RSI", "PREPARED")],
    2,
  ],
])("a declaration to file: %s", (_, obligations, declarations, expected) => {
  expect(count(obligations, declarations)).toHaveLength(expected);
});

test("the shortcut leads to the one declaration, or to the summary of several", () => {
  const due = { declaration_status: "file_zero" } as const;
  const one = count([obligation("CA3", due)]);
  expect(declarationDepositTarget(one, null)).toEqual({ periodId: "P1", formCode: "CA3" });
  // The rows belong to P1 while P9 is selected, which shows that the selection decides the period.
  const two = count([obligation("CA3", due), obligation("2571", due)]);
  expect(declarationDepositTarget(two, "P9")).toEqual({ periodId: "P9", formCode: "SUMMARY" });
  expect(declarationDepositTarget([], "P1")).toBeUndefined();
});

test("the page reads what its scope lacks, once the scope is known", async () => {
  // CA3 is prepared but has a blocked action for the same form and period, whereas nothing holds
  // 2571 back. Two quick actions and the blocked one make the three that are counted below.
  const presentation = {
    checklist: { groups: [] },
    action_plan: actionPlan({
      quick_actions: [ofPeriod("P1"), ofPeriod("P1", { subject_key: "b" })],
      blocked: [
        ofPeriod("P1", {
          id: "file",
          key: {
            scope_type: "period",
            scope_id: "P1",
            qualifiers: [{ key: "form", value: "CA3" }],
          },
          blocked_by: ["a-P1"],
        }),
      ],
    }),
    inventory: {
      phases: [],
      obligations: [],
      declarations: [declaration("CA3", "PREPARED"), declaration("2571", "PREPARED")],
    },
  };
  const { database, requests } = openDatabase({ workflow_status: { presentation } }, "/session");
  // Starts as true, to show that nothing is requested while the work context is being brought
  // back.
  const [restoring, setRestoring] = createSignal(true);
  const [target, setTarget] = createSignal("__workflow__");
  // The root gives the memos and effects an owner, and its dispose function ends them with the
  // test.
  const { workflow, dispose } = createRoot((dispose) => ({
    dispose,
    workflow: createSessionWorkflow(database, {
      isCompanySession: () => true,
      viewMode: () => "period",
      selectedPeriodId: () => "P1",
      restoring,
      activeReviewTarget: target,
      latestWorkflowEffects: () => undefined,
    }),
  }));
  // Undefined rather than 0, since nothing is known yet.
  expect(workflow.actionCount()).toBeUndefined();
  expect(requests).toEqual([]);
  setRestoring(false);
  // The answer arrives asynchronously, so the count is polled.
  await vi.waitFor(() => expect(workflow.actionCount()).toBe(3));
  // The other one lacks something.
  expect(workflow.declarationsToDeposit()).toEqual([{ code: "2571", periodId: "P1" }]);
  // Leaving the tab and coming back runs the loading effect again; the snapshot already held must
  // keep it from sending a second request.
  setTarget("x");
  setTarget("__workflow__");
  expect(requests.map(({ name }) => name)).toEqual(["workflow_status"]);
  dispose();
});
