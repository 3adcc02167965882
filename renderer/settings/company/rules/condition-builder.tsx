/*
 * Edits the list of conditions of a rule, one row for each condition. Nothing is held here: a row
 * reads its condition from the props, builds a new one with the helpers of `conditions`, and the
 * builder puts it into a copy of the list for `onChange`. What is shown changes only when the
 * owner passes the new list back. The field decides which operators are offered, and operator and
 * field type together decide which control asks for the value.
 */
import { type Accessor, Index, Match, Show, Switch } from "solid-js";
import type {
  ConditionField,
  RuleCondition,
} from "../../../../platform/accounting/records/qualification";
import { NumberField } from "../../../forms/number-field";
import { IconButton } from "../../../kit/button/icon-button";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { Select, type SelectProps } from "../../../kit/select/select";
import { SettingsSection, SettingsValue } from "../../blocks/blocks";
import {
  buildListCondition,
  conditionField,
  conditionListValues,
  defaultCondition,
  fieldNamed,
  OP_LABELS,
  valueOptions,
  withOperator,
} from "./conditions";
import "./condition-builder.css";

/**
 * The owner keeps the list and must replace it in `onChange`; the array passed in is never changed
 * in place.
 */
interface ConditionBuilderProps {
  readonly conditions: readonly RuleCondition[];
  /** Fields on offer, in the order in which they are shown. */
  readonly fields: readonly ConditionField[];
  /** Gets the whole new list. */
  readonly onChange: (conditions: RuleCondition[]) => void;
}

/** What a piece must be like for a rule to apply. Each field is tested once. */
export function ConditionBuilder(props: ConditionBuilderProps) {
  // Goes through `conditionField`, so a condition without a field counts as using the default one.
  const used = () => new Set(props.conditions.map(conditionField));
  // The next field to add, in the order of `fields`. Once each is used there is none, and the add
  // button goes away.
  const unused = () => props.fields.find(({ field }) => !used().has(field));

  // Rows go by position, not by object: each edit makes a new condition object, and a list keyed
  // by object would rebuild the row and lose the focus in its input. A row is offered its own
  // field and those that no condition uses, so with A and B used out of A, B and C, the first row
  // offers A and C.
  return (
    <SettingsSection title="Conditions">
      <Index each={props.conditions}>
        {(condition, index) => (
          <ConditionRow
            condition={condition}
            fields={props.fields.filter(
              ({ field }) => field === conditionField(condition()) || !used().has(field),
            )}
            onChange={(next) => props.onChange(props.conditions.with(index, next))}
            // A rule without any would take each purchase at once.
            isOnly={props.conditions.length === 1}
            onRemove={() => props.onChange(props.conditions.toSpliced(index, 1))}
          />
        )}
      </Index>
      <Show when={unused()}>
        {(field) => (
          <TolvoButton
            variant="secondary"
            class="condition-add"
            onClick={() => props.onChange([...props.conditions, defaultCondition(field())])}
          >
            Ajouter une condition
          </TolvoButton>
        )}
      </Show>
    </SettingsSection>
  );
}

/** A select as all rows have it, named for those who don't see its place. */
function Choice<Option>(props: SelectProps<Option> & { name: string }) {
  // The shared look comes after the spread, so it wins over the same props given by a row.
  return (
    <Select
      {...props}
      size="small"
      variant="secondary"
      triggerVariant="settings"
      triggerProps={{ "aria-label": props.name }}
    />
  );
}

/**
 * The condition comes as an accessor, because the row outlives the object it shows.
 */
function ConditionRow(props: {
  condition: Accessor<RuleCondition>;
  fields: readonly ConditionField[];
  isOnly: boolean;
  onChange: (condition: RuleCondition) => void;
  onRemove: () => void;
}) {
  const field = () => conditionField(props.condition());
  const op = () => props.condition().op ?? "eq";
  const definition = () => fieldNamed(props.fields, field());
  const values = () => valueOptions(definition());
  // Held values are turned into strings before they are compared, and the result follows the order
  // of the options, not that of the condition.
  const chosen = () => {
    const held = conditionListValues(props.condition());
    return values().filter(({ value }) => held.includes(value));
  };
  // Writes out the field and operator, which the condition may lack: one that has only a value is
  // saved with "expense_category" and "eq".
  const setValue = (value: unknown) =>
    props.onChange({ ...props.condition(), field: field(), op: op(), value });

  // The order of the matches matters. "is_null" comes first, as it takes no value whatever the
  // type, and "any" comes before the list type, which would otherwise show the single choice for
  // it. Numbers below zero are raised to zero, so -5 is saved as 0.
  return (
    <div class="condition-row">
      <Choice
        name="Champ"
        options={props.fields}
        current={props.fields.find((known) => known.field === field())}
        value={(known) => known.field}
        label={(known) => known.label}
        onSelect={(next) => {
          // Starts afresh, since the operator and value of the former field may not exist for the
          // new one.
          if (next) props.onChange(defaultCondition(next));
        }}
      />
      <Choice
        name="Comparaison"
        options={definition().ops}
        current={op()}
        label={(code) => OP_LABELS[code] ?? code}
        disabled={definition().type === "number" && definition().ops.length <= 1}
        onSelect={(next) => {
          if (next) props.onChange(withOperator(props.condition(), next, definition()));
        }}
      />
      <Switch>
        <Match when={op() === "is_null"}>
          <SettingsValue>—</SettingsValue>
        </Match>
        <Match when={definition().type === "number"}>
          <NumberField
            aria-label="Valeur"
            value={Number(props.condition().value ?? 0)}
            onNumber={(value) => setValue(Math.max(value, 0))}
          />
        </Match>
        <Match when={definition().type === "boolean"}>
          <Choice
            name="Valeur"
            options={["true", "false"]}
            current={String(props.condition().value !== false)}
            label={(value) => (value === "true" ? "Oui" : "Non")}
            onSelect={(value) => setValue(value === "true")}
          />
        </Match>
        <Match when={op() === "any"}>
          <Choice
            name="Valeurs"
            multiple
            search={values().length > 10}
            placeholder="Sélectionner..."
            options={values()}
            currentMultiple={chosen()}
            value={({ value }) => value}
            label={({ label }) => label}
            onSelectMultiple={(next) => {
              // An emptied selection is ignored, so the condition keeps its last value rather than
              // an empty list.
              if (next.length > 0) setValue(next.map(({ value }) => value));
            }}
          />
        </Match>
        <Match when={definition().type === "list"}>
          <Choice
            name="Valeur"
            search={values().length > 10}
            placeholder="Sélectionner..."
            options={values()}
            current={chosen()[0]}
            value={({ value }) => value}
            label={({ label }) => label}
            onSelect={(next) => {
              // No operator is passed on, so a single choice is saved with "eq".
              if (next) props.onChange(buildListCondition(field(), [next.value]));
            }}
          />
        </Match>
      </Switch>
      <IconButton
        icon="close-small"
        variant="ghost"
        aria-label="Supprimer la condition"
        disabled={props.isOnly}
        onClick={() => props.onRemove()}
      />
    </div>
  );
}
