/*
 * Chooses the control for one form field and reports edits back to the caller. The branches are
 * tried in order and the first that holds wins, so a field's own render beats its type, and what
 * fits no branch ends in a plain text input. Typing goes to onChange and leaving the field to
 * onCommit, while a choice from a list or switch passes through choose, which calls both. None of
 * the controls keeps the value here: it comes back in through props.value.
 */
import { createEffect, type JSX, Match, Show, Switch as When } from "solid-js";
import { useDatabase } from "../../data/context";
import type { Fields } from "../../foundation/values";
import { textOf } from "../../foundation/values";
import { Combobox } from "../../kit/select/combobox";
import { Select } from "../../kit/select/select";
import { Switch } from "../../kit/switch/switch";
import type { Tone } from "../../kit/tone";
import { asWritten, formatFigure } from "../../tables/amount";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import { expenseWords } from "../schema/expense-words";
import { annotationValueLabel } from "../schema/labels";
import { TypedInput } from "../typed-input";
import type { EntityFieldConfig, SelectOption } from "./entity-config";
import { hasEntityFieldValue, isAmountField, mayHaveThousandths } from "./form-values";
import { KnownText } from "./known-text";
import { findSelectOption } from "./select-option";
import { SettingsLink } from "./settings-link";

/**
 * FieldRow takes these props over without labelledBy and name, since it names the control by the
 * id of its own title. The caller has to put what onChange reports back into value, or the control
 * goes on being given the old one.
 */
export interface FieldControlProps {
  readonly field: EntityFieldConfig;
  /**
   * May be a number or a text still as typed, and writtenText tells the two apart by typeof. A
   * choice that was taken back arrives as null.
   */
  readonly value: unknown;
  /** Told at each key, and of each choice. */
  readonly onChange: (value: unknown) => void;
  /** Told once a field was left, or a choice made. */
  readonly onCommit?: ((value: unknown) => void) | undefined;
  /** All values of the form, for fields that draw themselves. */
  readonly values?: Fields | undefined;
  /** Told of the record that was chosen among known texts, and of its changes since. */
  readonly onTake?: ((row: Fields) => void) | undefined;
  readonly disabled?: boolean | undefined;
  readonly tone?: Extract<Tone, "critical" | "warning"> | undefined;
  /** Id of the text that names it, or its name where none is in sight. */
  readonly labelledBy?: string | undefined;
  readonly name?: string | undefined;
  /**
   * Reaches the date input and the text input; the other controls here are not given it.
   */
  readonly density?: "compact" | undefined;
}

/**
 * Compared with ">", so eight options show no search and nine do. A stored value that choices()
 * appends counts too: eight configured options and an unknown one make nine.
 */
const MOST_WITHOUT_SEARCH = 8;

/** The control of one field, in a row of a form as in a cell of its lines. */
export function FieldControl(props: FieldControlProps): JSX.Element {
  const naming = () => ({ "aria-labelledby": props.labelledBy, "aria-label": props.name });
  // A choice is finished as soon as it is made, so both callbacks hear of it. onChange goes first,
  // so a caller that stores the value has it before the commit.
  const choose = (value: unknown) => {
    props.onChange(value);
    props.onCommit?.(value);
  };
  /** What is stored stays in sight, also where nobody would choose it. */
  const choices = () => {
    const { type, options, otherLabel } = props.field;
    // Undefined lets the switch go on to later branches, so a select without options ends as
    // another control. An empty list is truthy and still gives a select.
    if (type !== "select" || !options) return undefined;
    // An empty value needs no option of its own, but 0 and false count as values. findSelectOption
    // also accepts other spellings, so a value that merely differs in case is not appended a
    // second time.
    const isKnown = !hasEntityFieldValue(props.value) || findSelectOption(options, props.value);
    if (isKnown) return options;
    const label = otherLabel
      ? `${otherLabel(props.value)} (actuel)`
      : annotationValueLabel(props.value);
    // The value is appended as a string, so that findSelectOption finds it as the current option.
    // Where otherLabel turns 216 into "18 ans", the list ends with value "216", shown as "18 ans
    // (actuel)". Spreading into a new array leaves the options of the config untouched.
    return [...options, { value: String(props.value), label }];
  };
  const statement = () => (props.field.type === "select-dynamic" ? props.field.source : undefined);
  return (
    <When fallback={<TextControl {...props} naming={naming()} />}>
      <Match when={props.field.render}>
        {(render) =>
          render()({
            field: props.field,
            // A getter, so that markup reading it follows later values; a plain property would
            // hand over the value once, as it was when render was called.
            get value() {
              return props.value;
            },
            setValue: choose,
            disabled: props.disabled ?? false,
          })
        }
      </Match>
      <Match when={props.onTake && props.field.known}>
        {(source) => (
          <KnownText
            source={source()}
            column={props.field.key}
            value={textOf(props.value)}
            onType={props.onChange}
            onTake={(row) => props.onTake?.(row)}
            naming={naming()}
            placeholder={props.field.placeholder}
            disabled={props.disabled}
            tone={props.tone}
          />
        )}
      </Match>
      <Match when={choices()}>
        {(options) => (
          <Select
            options={options()}
            current={findSelectOption(options(), props.value)}
            value={({ value }) => value}
            label={({ label }) => label}
            foundBy={({ value }) => expenseWords[value]?.split(", ")}
            onSelect={(option) => choose(option?.value ?? null)}
            clearable={!props.field.required}
            search={options().length > MOST_WITHOUT_SEARCH}
            placeholder={props.field.placeholder ?? "—"}
            disabled={props.disabled}
            variant="secondary"
            size="small"
            triggerVariant="settings"
            triggerProps={naming()}
            tone={props.tone}
          />
        )}
      </Match>
      <Match when={statement()}>
        <DynamicSelectField {...props} onChoose={choose} naming={naming()} />
      </Match>
      <Match when={props.field.type === "boolean"}>
        <Switch
          checked={Boolean(props.value)}
          onChange={choose}
          disabled={props.disabled}
          hideLabel
        >
          {props.field.label}
        </Switch>
      </Match>
      <Match when={props.field.multiline}>
        <textarea
          {...naming()}
          class="tolvo-canon-textfield"
          rows={1}
          data-tone={props.tone}
          placeholder={props.field.placeholder}
          disabled={props.disabled}
          value={textOf(props.value)}
          onInput={({ currentTarget }) => props.onChange(currentTarget.value)}
          onBlur={({ currentTarget }) => props.onCommit?.(currentTarget.value)}
        />
      </Match>
      <Match when={props.field.type === "date"}>
        <TolvoDateInput
          {...naming()}
          value={textOf(props.value)}
          onValueChange={props.onChange}
          onCommit={props.onCommit}
          onUnread={choose}
          disabled={props.disabled}
          tone={props.tone}
          density={props.density}
        />
      </Match>
    </When>
  );
}

type Naming = Pick<JSX.AriaAttributes, "aria-labelledby" | "aria-label">;

/**
 * Replaces the first point only, which is enough for a number written by String.
 */
const withComma = (number: string) => number.replace(".", ",");

/** An amount shows what was understood of it once it is left. */
function writtenText(field: EntityFieldConfig, value: unknown): string {
  // Fields with thousandths keep the typed text as it is, because "2.000" in a unit price may mean
  // 2000 or 2,000 and must stay visible until the user settles it.
  const isAmount = field.type === "number" && isAmountField(field) && !mayHaveThousandths(field);
  if (typeof value !== "number") return isAmount ? asWritten(textOf(value)) : textOf(value);
  // 1234.5 reads "1 234,50" in an amount field and "1234,5" in any other number field.
  return isAmountField(field) ? formatFigure(value) : withComma(String(value));
}

function TextControl(props: FieldControlProps & { readonly naming: Naming }) {
  const isNumber = () => props.field.type === "number";
  return (
    <TypedInput
      {...props.naming}
      value={writtenText(props.field, props.value)}
      inputmode={isNumber() ? "decimal" : undefined}
      align={isNumber() ? "right" : undefined}
      mono={props.field.mono}
      unit={props.field.unit}
      placeholder={isNumber() ? withComma(props.field.placeholder ?? "") : props.field.placeholder}
      disabled={props.disabled}
      tone={props.tone}
      density={props.density}
      onType={props.onChange}
      onLeave={props.onCommit}
    />
  );
}

/** Above the others: a name that was typed stands in no list, to be chosen once more. */
const noChoice: SelectOption = { value: "", label: "Retirer ce choix" };

/** Choices of the books. A value that was stored as it is spelt takes the form of its option. */
function DynamicSelectField(
  props: FieldControlProps & {
    readonly naming: Naming;
    /**
     * This is choose from FieldControl, which also commits. The plain onChange is used below for
     * respelling a stored value, which nobody chose.
     */
    readonly onChoose: (value: unknown) => void;
  },
) {
  const known = useDatabase().rows(() => props.field.source);
  // Until the rows have come, the list holds at most the extra option of the field, which stands
  // last.
  const options = () => [
    ...(known.value() ?? []),
    ...(props.field.besides ? [props.field.besides] : []),
  ];
  const asNew = (text: string): SelectOption => ({ value: text, label: text });
  // A value found in no option becomes an option itself where the field takes new names; otherwise
  // nothing is shown as chosen.
  const current = () =>
    findSelectOption<SelectOption>(options(), props.value) ??
    (props.field.takesNew && props.value ? asNew(String(props.value)) : undefined);
  // Where "SOCIETE GENERALE" is stored and the option is "societe_generale", the form is given the
  // latter without a commit. Once it is stored both sides are equal and the effect rests. A new
  // name never triggers it, as its option is made from the value itself.
  createEffect(() => {
    const option = current();
    if (option && option.value !== String(props.value)) props.onChange(option.value);
  });
  // The entry that removes a choice is offered only where there is one and the field may be empty;
  // its empty value becomes null through "||", just as clearing does. The message for an empty
  // list waits for loaded rows, since an undefined length is not 0.
  return (
    <>
      <Combobox
        options={current() && !props.field.required ? [noChoice, ...options()] : options()}
        current={current()}
        asNew={props.field.takesNew ? asNew : undefined}
        onSelect={(option) => props.onChoose(option?.value || null)}
        clearable={!props.field.required}
        placeholder={known.isWaiting() ? "Chargement..." : (props.field.placeholder ?? "—")}
        disabled={props.disabled}
        variant="secondary"
        triggerVariant="settings"
        triggerProps={props.naming}
        tone={props.tone}
      />
      <Show when={known.value()?.length === 0 && props.field.none}>
        {(none) => (
          <Show
            when={props.field.settings}
            fallback={<span class="tolvo-canon-message">{none()}</span>}
          >
            {(tab) => <SettingsLink tab={tab()}>{none()}</SettingsLink>}
          </Show>
        )}
      </Show>
    </>
  );
}
