/*
 * Checks how a `workflow_status` answer becomes a snapshot, which answers are refused, and when a
 * snapshot counts as being there.
 */
import { expect, test } from "vitest";
import {
  emptyWorkflowSnapshot,
  hasTolvoWorkflowSnapshot,
  parsePlanProjection,
  parseWorkflowPresentationData,
} from "./snapshot";

test("a snapshot holds what was sent, and defaults for the rest", () => {
  const inventory = { phases: [] };
  // The empty code is dropped and the number 1 becomes `true`. In the next line `plan_projection`
  // lacks `lanes`, and so the whole projection comes out null.
  const period_status = { closure_blocking_codes: ["das2_required", ""], declarable: 1 };
  const presentation = { inventory, checklist: [], period_status, plan_projection: { next: [] } };
  const snapshot = parseWorkflowPresentationData({ status: "OK", presentation });
  expect(snapshot).toMatchObject({
    inventory,
    checklist: {},
    actionPlan: {},
    planProjection: null,
  });
  expect(snapshot.periodStatus).toMatchObject({
    periodState: "open",
    declarable: true,
    closable: false,
    closureBlockingCodes: ["das2_required"],
    declarations: [],
  });
  expect(parsePlanProjection({ next: [], lanes: [] })?.counts.overdue_lanes).toBe(0);
});

// The second answer has a good status, yet throws because it brings no presentation.
test.each([
  [{ status: "ERROR", error: "Fermé" }, "Fermé"],
  [{ status: "OK" }, "workflow_status must include presentation"],
] as const)("the answer %o is a failure", (answer, message) => {
  expect(() => parseWorkflowPresentationData(answer)).toThrow(message);
});

// A plan with one key is enough, even though the list under that key is empty.
test("an empty snapshot is none; one with a plan alone is", () => {
  expect(hasTolvoWorkflowSnapshot(emptyWorkflowSnapshot)).toBe(false);
  expect(hasTolvoWorkflowSnapshot({ ...emptyWorkflowSnapshot, actionPlan: { soon: [] } })).toBe(
    true,
  );
});
