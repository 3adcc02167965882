import type { DeductibilityRule } from "../../../../platform/accounting/records/qualification";
import type { CompanyReading } from "../record/company-read";
import { createKeptRecord } from "../record/kept-record";
import { rulesIn } from "./rule-list";

export type RulesReading = CompanyReading<Parameters<typeof rulesIn>[0]>;

/** One rule that saves itself. Regulatory ones can only be switched on and off. */
export function createRuleRecord(reading: RulesReading, key: () => string) {
  return createKeptRecord<DeductibilityRule>({
    reading,
    id: key,
    stored: () => rulesIn(reading.value() ?? {}).find((rule) => rule.key === key()),
    save(rule, changed, { mcpCall }) {
      const isSwitch = Object.keys(changed).join() === "enabled";
      return mcpCall("qualification_action", {
        action: isSwitch ? "TOGGLE_RULE" : "UPSERT_RULE",
        params: isSwitch ? { key: rule.key, enabled: rule.enabled } : rule,
      });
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
    tidy: (entered, stored) => ({ ...entered, title: entered.title.trim() || stored.title }),
  });
}

export type RuleRecord = ReturnType<typeof createRuleRecord>;
