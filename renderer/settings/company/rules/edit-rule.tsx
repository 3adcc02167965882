/*
 * Shows one rule, found by its key, and lets the user change or delete it if its source is "user";
 * any other rule is displayed as plain values. Two self-saving records stand behind the page, one
 * for the rule and one for the rates remembered per supplier, and the save mark covers both. Form
 * edits go to the rule record, which saves them without a submit button. Deleting has to settle
 * that record first and drop what both records hold afterwards.
 */
import { For, Match, Show, Switch } from "solid-js";
import type {
  ConditionField,
  DeductibilityRule,
} from "../../../../platform/accounting/records/qualification";
import { DeleteButton } from "../../../forms/delete-button";
import { SaveMark } from "../../../forms/save-mark";
import { tellChange } from "../../../forms/tell-change";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import {
  SettingsBadge,
  SettingsHeader,
  SettingsPage,
  SettingsSection,
  SettingsValue,
} from "../../blocks/blocks";
import { ConditionBuilder } from "./condition-builder";
import { conditionField, conditionHint, conditionText, fieldNamed } from "./conditions";
import { createRatesRecord, RememberedSuppliers } from "./remembered-suppliers";
import { RuleForm } from "./rule-form";
import { bracketText, rateText } from "./rule-list";
import { createRuleRecord, type RulesReading } from "./rule-record";

/** One rule: the user's own to change, a regulatory one to read. */
export function EditRule(props: {
  reading: RulesReading;
  ruleKey: string;
  /**
   * Empty as long as the field schema has not been read; the condition builder is left out then,
   * while the rest of the form can already be used.
   */
  fields: readonly ConditionField[];
  onBack: () => void;
}) {
  // The key is passed as a function, so the record reads the current prop each time instead of the
  // value from the first run.
  const record = createRuleRecord(props.reading, () => props.ruleKey);
  // Takes the accessor of the rule record, not a rule, so the rates follow whatever that record
  // holds at the moment.
  const rates = createRatesRecord(props.reading, record.value);

  // The order matters: settle pending changes, delete, forget both records, then leave the page.
  // The result tells the delete button whether the rule is gone.
  async function remove(): Promise<boolean> {
    // A change that came after the deletion would make the rule anew.
    await record.settle();
    const params = { key: props.ruleKey };
    const answer = await tellChange(props.reading.books(), ({ mcpCall }) =>
      mcpCall("qualification_action", { action: "DELETE_RULE", params }),
    );
    // Without an answer the rule counts as not deleted: both records keep their entries and the
    // page stays open.
    if (!answer) return false;
    // Another rule may get the same key.
    record.forget();
    // The rates are kept under an id built from the rule key, so they would turn up under a new
    // rule with that key just as the rule's own entries would.
    rates.forget();
    props.onBack();
    return true;
  }

  // Nothing is drawn while the key matches no rule. The child gets an accessor, so a change to the
  // rule updates the fields in place and doesn't rebuild the inputs under the user's cursor.
  // Remembered suppliers come after the inner Show and therefore appear for regulatory rules too.
  return (
    <Show when={record.value()}>
      {(rule) => (
        <SettingsPage>
          <SettingsHeader
            title={rule().title}
            description={
              rule().description || "Paramètres et conditions de cette règle de déductibilité."
            }
            onBack={props.onBack}
            actions={
              <>
                <SaveMark of={[record, rates]} />
                <Show when={rule().source === "user"}>
                  <DeleteButton remove={remove} />
                </Show>
              </>
            }
          />
          <Show
            when={rule().source === "user"}
            fallback={<RegulatoryRule rule={rule()} fields={props.fields} />}
          >
            <RuleForm
              rule={rule()}
              onType={record.type}
              onAdjust={record.adjust}
              onChoose={record.choose}
              onLeave={record.settle}
            />
            <Show when={props.fields.length > 0}>
              <ConditionBuilder
                conditions={rule().conditions}
                fields={props.fields}
                onChange={(conditions) => record.adjust({ conditions })}
              />
            </Show>
          </Show>
          <RememberedSuppliers reading={props.reading} rule={record.value} rates={rates} />
        </SettingsPage>
      )}
    </Show>
  );
}

/** What the law says can be read, not changed. */
function RegulatoryRule(props: { rule: DeductibilityRule; fields: readonly ConditionField[] }) {
  const yesOrNo = (answer: boolean) => (answer ? "Oui" : "Non");
  // Looks a field up by name among the definitions in the schema, which supply the label and the
  // wording of the values.
  const definition = (field: string) => fieldNamed(props.fields, field);

  // The second Match holds for whatever the first one leaves, so a mode other than "bracket" reads
  // as a rate. With bounds 5.45 and 21.1 the bracket row shows "5,45 – 21,10 €"; a missing bound
  // shows as "?".
  return (
    <>
      <SettingsSection>
        <Switch>
          <Match when={props.rule.deduction_mode === "bracket"}>
            <SettingsRow title="Tranche" description="Plancher – plafond déductible">
              <SettingsValue mono>{bracketText(props.rule, " – ")}</SettingsValue>
            </SettingsRow>
          </Match>
          <Match when={true}>
            <SettingsRow title="Taux" description="Pourcentage déductible">
              <SettingsValue mono>{rateText(props.rule)}</SettingsValue>
            </SettingsRow>
          </Match>
        </Switch>
        <SettingsRow title="TVA" description="TVA récupérable sur cette dépense">
          <SettingsValue>
            {props.rule.tva_deductible ? "Déductible" : "Non déductible"}
          </SettingsValue>
        </SettingsRow>
        <SettingsRow
          title="Validation requise"
          description="Bloque le document tant que l'utilisateur n'a pas confirmé le taux"
        >
          <SettingsValue>{yesOrNo(props.rule.requires_validation)}</SettingsValue>
        </SettingsRow>
        <SettingsRow
          title="Mémorisation fournisseur"
          description="Après validation, retient le choix par fournisseur"
        >
          <SettingsValue>{yesOrNo(props.rule.default_memo)}</SettingsValue>
        </SettingsRow>
      </SettingsSection>
      <Show when={props.rule.conditions.length > 0}>
        <SettingsSection title="Conditions">
          <For each={props.rule.conditions}>
            {(condition) => {
              // The definition gives the row its title and turns stored codes into labels, as in
              // "Repas" for the value "repas".
              const field = definition(conditionField(condition));
              return (
                <SettingsRow title={field.label} description={conditionHint(field.field)}>
                  <SettingsBadge tone="neutral">{conditionText(condition, field)}</SettingsBadge>
                </SettingsRow>
              );
            }}
          </For>
        </SettingsSection>
      </Show>
    </>
  );
}
