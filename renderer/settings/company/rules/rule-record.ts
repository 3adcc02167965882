/*
 * Ties one rule, looked up by key in the list of rules, to a kept record that saves its changes
 * through the qualification action.
 */
import type { DeductibilityRule } from "../../../../platform/accounting/records/qualification";
import { createKeptRecord } from "../../../forms/kept-record";
import type { CompanyReading } from "../../company-reads";

export type RulesReading = CompanyReading<readonly DeductibilityRule[]>;

/** One rule that saves itself. Regulatory ones can only be switched on and off. */
export function createRuleRecord(reading: RulesReading, key: () => string) {
  return createKeptRecord<DeductibilityRule>({
    reading,
    id: key,
    stored: () => reading.value()?.find((rule) => rule.key === key()),
    save({ key, enabled }, changed, { mcpCall }) {
      // The joined names equal "enabled" only if nothing else changed. Switching a rule off sends
      // TOGGLE_RULE; a new title along with it sends UPSERT_RULE with just the changed fields and
      // the key.
      return Object.keys(changed).join() === "enabled"
        ? mcpCall("qualification_action", { action: "TOGGLE_RULE", params: { key, enabled } })
        : mcpCall("qualification_action", { action: "UPSERT_RULE", params: { ...changed, key } });
    },
    undoes: [
      "enabled",
      "deduction_mode",
      "default_rate",
      "bracket_floor",
      "bracket_ceiling",
      "tva_deductible",
      "requires_validation",
      "default_memo",
      "conditions",
    ],
    // A title of blanks falls back to the stored one, so a rule can't lose its name.
    tidy: (entered, stored) => ({ ...entered, title: entered.title.trim() || stored.title }),
  });
}

export type RuleRecord = ReturnType<typeof createRuleRecord>;
