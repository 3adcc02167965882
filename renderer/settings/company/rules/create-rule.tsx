/*
 * Keeps an unsaved rule as a draft and turns it into a single UPSERT_RULE call on submit. Edits
 * from the form and from the condition builder all go into the draft through setRule. Submitting
 * derives the key from the title, compares it with the rules already read and gives back either a
 * refusal to show or the call to make. The button stays disabled while the title is blank, there
 * is no condition or a creation is running.
 */
import { Show } from "solid-js";
import {
  type ConditionField,
  type DeductibilityRule,
  usualRule,
} from "../../../../platform/accounting/records/qualification";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { TolvoDialogActions } from "../../../kit/dialog/tolvo-dialog";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import type { CompanyReading } from "../../company-reads";
import { createNewRecord } from "../record/new-record";
import { createNewFields } from "../record/unsaved";
import { ConditionBuilder } from "./condition-builder";
import { generateKey } from "./conditions";
import { changeMode, RuleForm } from "./rule-form";

/**
 * The fields after the spread win over those of usualRule. The key stays empty until submit, when
 * one is made from the title.
 */
const newRule: DeductibilityRule = {
  ...usualRule,
  key: "",
  title: "",
  description: "",
  source: "user",
  conditions: [],
  patterns: [],
};

export function CreateRule(props: {
  reading: CompanyReading;
  rules: readonly DeductibilityRule[];
  fields: readonly ConditionField[];
  onBack: () => void;
}) {
  const [rule, setRule, isEntered] = createNewFields(props.reading, "rule", newRule);
  const record = createNewRecord(props, () => {
    // Edits to an existing rule go through UPSERT_RULE as well, so a key that is already taken is
    // refused here, before the call could change that other rule.
    const key = generateKey(rule.title);
    const known = props.rules.find((other) => other.key === key);
    if (known) return `Une règle existe déjà avec ce titre ou cette clé\u00a0: "${known.title}".`;
    // Later entries win: in rate mode changeMode sets both bounds to null, in bracket mode it sets
    // the rate to 100, and the generated key replaces the empty one.
    const params = { ...rule, ...changeMode(rule), key };
    return ({ mcpCall }) => mcpCall("qualification_action", { action: "UPSERT_RULE", params });
  });

  return (
    <SettingsPage onSubmit={record.create} isEntered={isEntered()}>
      <SettingsHeader
        title="Nouvelle règle"
        description="Créez une règle personnalisée pour qualifier automatiquement vos dépenses. Si ses conditions correspondent, elle sera proposée à la place des règles standard. Désactivez la règle standard pour éviter les doublons."
        onBack={props.onBack}
      />
      <RuleForm isNew rule={rule} onType={setRule} onAdjust={setRule} onChoose={setRule} />
      <Show when={props.fields.length > 0}>
        <ConditionBuilder
          conditions={rule.conditions}
          fields={props.fields}
          onChange={(conditions) => setRule({ conditions })}
        />
      </Show>
      <TolvoDialogActions>
        <TolvoButton
          type="submit"
          variant="primary"
          disabled={record.isRunning() || !rule.title.trim() || rule.conditions.length === 0}
        >
          Créer
        </TolvoButton>
      </TolvoDialogActions>
    </SettingsPage>
  );
}
