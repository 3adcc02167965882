/*
 * Draws one filter control and keeps its choice, always as text, in the source around it.
 * MdxFilter reads the value from the source's filters by name and hands it down with a callback.
 * Neither drawing holds a choice of its own: a pick goes up through setFilter and comes back as a
 * new value. A "search-select" takes its choices from written options or from a query, while the
 * other kinds share one plain field. An empty string stands for no choice.
 */
import { createEffect, createUniqueId, Match, Show, Switch } from "solid-js";
import { useDatabase } from "../../data/context";
import type { Sql } from "../../foundation/sql";
import { textOf } from "../../foundation/values";
import { Combobox, type ComboboxOption } from "../../kit/select/combobox";
import { Select } from "../../kit/select/select";
import { TolvoNumberInput, TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import { useSource } from "../sources/contexts";

interface FilterProps {
  readonly type?: string;
  readonly name?: string;
  readonly label?: string;
  /** "a, b:Bé, :Tous" */
  readonly options?: string;
  readonly default?: string;
  /** The choices of a "search-select": rows with a value, and a label where it reads otherwise. */
  readonly sql?: string;
  readonly placeholder?: string;
}

/**
 * Commas are cut first and blank items dropped, so neither a value nor a label can hold a comma.
 * "a, b:Bé, :Tous" gives a labelled a, b labelled Bé, and an empty value labelled Tous.
 */
const parseFilterOptions = (text = ""): ComboboxOption[] =>
  text
    .split(",")
    .map((item) => item.trim())
    .filter(Boolean)
    .map((item) => {
      // Only the first colon parts the value from its label, the rest are put back: "h:à 10:30"
      // gives the value "h" and the label "à 10:30".
      const [value = "", ...label] = item.split(":");
      return { value, label: label.length > 0 ? label.join(":") : value };
    });

/** Lets the reader choose what the source around it shows. */
export function MdxFilter(props: FilterProps) {
  const source = useSource();
  const { name = "" } = props;
  const value = () => source.filters()[name] ?? "";
  const choose = (next: string) => source.setFilter(name, next);
  // The source asks for the first time when its tags are there.
  if (props.default && !value()) choose(props.default);
  return (
    <Show
      when={props.type === "search-select"}
      fallback={<PlainFilter {...props} value={value()} onChoose={choose} />}
    >
      <SearchSelectFilter {...props} value={value()} onChoose={choose} />
    </Show>
  );
}

interface ChoiceProps extends FilterProps {
  readonly value: string;
  readonly onChoose: (value: string) => void;
}

/**
 * In a number field a typed "1 234,5" is passed on as "1234.5", and a kept "1234.5" is shown as
 * "1234,5".
 */
function PlainFilter(props: ChoiceProps) {
  const id = createUniqueId();
  // The getters keep the field live when it is spread into an input: plain values would be read
  // once, here, and never follow the source.
  const field = {
    id,
    get placeholder() {
      return props.placeholder ?? props.label;
    },
    get value() {
      return props.value;
    },
    onInput: (event: { currentTarget: HTMLInputElement }) =>
      props.onChoose(event.currentTarget.value),
  };
  const options = () => parseFilterOptions(props.options);
  return (
    <div data-slot="mdx-filter">
      <Show when={props.label}>
        <label for={id}>{props.label}</label>
      </Show>
      <Switch fallback={<TolvoTextInput {...field} />}>
        <Match when={props.type === "select"}>
          <Select
            options={options()}
            current={options().find(({ value }) => value === props.value)}
            value={({ value }) => value}
            label={({ label }) => label}
            onSelect={(option) => props.onChoose(option?.value ?? "")}
            triggerVariant="canon"
            triggerProps={{ id }}
          />
        </Match>
        <Match when={props.type === "date-range"}>
          <TolvoDateInput id={id} value={props.value} onValueChange={props.onChoose} />
        </Match>
        <Match when={props.type === "number"}>
          {/* The books read "1234.5". */}
          <TolvoNumberInput
            {...field}
            value={props.value.replace(".", ",")}
            onInput={({ currentTarget }) =>
              props.onChoose(currentTarget.value.replace(/\s/g, "").replace(",", "."))
            }
          />
        </Match>
      </Switch>
    </div>
  );
}

function SearchSelectFilter(props: ChoiceProps) {
  const database = useDatabase();
  const found = database.rows(() => props.sql as Sql<Readonly<Record<string, unknown>>>);
  const options = () => {
    const fixed = parseFilterOptions(props.options);
    if (fixed.length > 0) return fixed;
    // Until the rows have come the list is empty. A row without a "value" column gives its first
    // column instead, so the order of the columns in the query matters. This holds for a missing
    // column only, not for a null.
    return (found.value() ?? []).map((row) => {
      // A list of names has seldom a column called so.
      const { value = Object.values(row)[0], label } = row;
      return { value: textOf(value), label: textOf(label, textOf(value)) };
    });
  };
  // A choice with a default always has one.
  createEffect(() => {
    // Clearing the box sends an empty string, and this puts the default back. The check in
    // MdxFilter runs only once, when the filter is made.
    if (props.default && !props.value) props.onChoose(props.default);
  });
  // An option with an empty value is never the current one, so with nothing chosen there is no
  // current option.
  return (
    <div data-slot="mdx-filter" data-wide>
      <Combobox
        options={options()}
        current={options().find(({ value }) => value !== "" && value === props.value)}
        placeholder={props.placeholder ?? props.label ?? "Sélectionner..."}
        onSelect={(option) => props.onChoose(option?.value ?? "")}
        clearable
        triggerVariant="canon"
        triggerProps={{ "aria-label": props.label ?? props.placeholder }}
      />
    </div>
  );
}
