/*
 * Checks which obligations `canBePrepared` offers, against a plan with one ready action and two
 * blocked ones.
 */
import { expect, test } from "vitest";
import type { FiscalObligationRow } from "../../platform/accounting/records/declarations";
import type { ActionPlan } from "../../platform/accounting/records/workflow-actions";
import { canBePrepared } from "./can-be-prepared";

const action = (family: string, form: string, readiness: string) => ({
  family,
  readiness,
  key: { qualifiers: [{ key: "form", value: form }] },
  business_scope: { period_id: "2026" },
  execution: { kind: "prompt_agent" },
});
const plan = {
  quick_actions: [action("declaration.service_backed.das2", "DAS2", "ready")],
  blocked: [
    action("declaration.prepare", "CA3", "blocked"),
    action("declaration.service_backed.depot_comptes", "DEPOT_COMPTES", "blocked"),
  ],
  ...{ soon: [], later: [], watch: [] },
} as unknown as ActionPlan;

// CA3 passes although its action is blocked, because its family is `declaration.prepare`.
// DEPOT_COMPTES is blocked under another family and fails, and 2572 has no action in the plan.
test.each([
  ["CA3", {}, true],
  ["CA3", { period_id: "2027" }, false],
  ["CA3", { declaration_status: "ready_to_submit" }, false],
  ["DAS2", {}, true],
  ["DEPOT_COMPTES", {}, false],
  ["2572", {}, false],
])("%s %o can be prepared: %s", (form_code, fields, expected) => {
  // `fields` is spread last, so that a case can replace the period or the status.
  const row = { form_code, period_id: "2026", declaration_status: "not_computed", ...fields };
  expect(canBePrepared(row as FiscalObligationRow, plan)).toBe(expected);
});
