/*
 * Draws the inputs of a column filter for text, for numbers and for a choice of options. Each body
 * reads the current filter from `value`, takes one of another type as unset, and hands a whole new
 * filter to `onChange`, or null once nothing is left of it. Only text that isn't a filter yet is
 * kept here: the characters typed for a bound and the search among the options.
 */
import { createEffect, createMemo, createSignal, For, on, Show } from "solid-js";
import { findsWords, wordsText } from "../../kit/plain-text";
import { parseTypedAmount } from "../amount";
import { FilterCheckbox, FilterInput } from "./controls";
import type { ColumnFilterValue, FilterOption, NumberFilter } from "./filters";
import { toggleKey } from "./months";

export interface FilterBodyProps {
  value: ColumnFilterValue | undefined;
  /** Null when nothing is asked for any more. */
  onChange: (value: ColumnFilterValue | null) => void;
}

/**
 * Only the empty text lifts the filter; a space alone is still handed on.
 */
export function TextFilterBody(props: FilterBodyProps) {
  return (
    <FilterInput
      placeholder="Rechercher..."
      value={props.value?.type === "text" ? props.value.value : ""}
      onInput={(value) => props.onChange(value === "" ? null : { type: "text", value })}
    />
  );
}

interface BoundProps {
  name: string;
  value: number | undefined;
  hint: number | undefined;
  onChange: (value: number | undefined) => void;
}

/** Keeps what is typed: "1," is on its way to "1,5". */
function Bound(props: BoundProps) {
  const [typed, setTyped] = createSignal("");
  createEffect(
    on(
      () => props.value,
      (value) => {
        // A value that merely comes back from typing equals the parsed text, which then stays as
        // typed. Another value, such as a filter cleared elsewhere, replaces it: 1.5 is written
        // "1,5", undefined as empty text.
        if (parseTypedAmount(typed()) !== value) setTyped(`${value ?? ""}`.replace(".", ","));
      },
    ),
  );
  return (
    <FilterInput
      kind="number"
      placeholder={props.name}
      min={props.hint}
      value={typed()}
      onInput={(text) => {
        // Stored first, so that the effect compares the returning value with the new text and not
        // with the one before.
        setTyped(text);
        props.onChange(parseTypedAmount(text));
      }}
    />
  );
}

interface NumberFilterBodyProps extends FilterBodyProps {
  /**
   * The labels of the two sign chips; without them no chips are drawn.
   */
  signs?: readonly [positive: string, negative: string] | undefined;
  inputMin?: number | undefined;
}

export function NumberFilterBody(props: NumberFilterBodyProps) {
  const current = (): NumberFilter =>
    props.value?.type === "number" ? props.value : { type: "number" };
  function change(part: Partial<NumberFilter>) {
    // A part may carry undefined to take something away. `{ min: undefined }` on a filter with a
    // minimum of 5 and a sign leaves the sign; without a sign or maximum it gives null. A bound of
    // 0 still counts, as only undefined is empty.
    const next = { ...current(), ...part };
    const isEmpty = next.min === undefined && next.max === undefined && next.sign === undefined;
    props.onChange(isEmpty ? null : next);
  }
  const Chip = (chip: { sign: "positive" | "negative"; label: string }) => {
    // There is one sign at most: the other chip replaces it, and the active one takes it off.
    const isOn = () => current().sign === chip.sign;
    return (
      <button
        type="button"
        class="tolvo-table-filter-chip"
        aria-pressed={isOn()}
        data-active={isOn() ? "true" : undefined}
        onClick={() => change({ sign: isOn() ? undefined : chip.sign })}
      >
        {chip.label}
      </button>
    );
  };
  return (
    <>
      <Show when={props.signs}>
        {(signs) => (
          <div class="tolvo-table-filter-pair">
            <Chip sign="positive" label={signs()[0]} />
            <Chip sign="negative" label={signs()[1]} />
          </div>
        )}
      </Show>
      <div class="tolvo-table-filter-pair">
        <Bound
          name="min"
          hint={props.inputMin}
          value={current().min}
          onChange={(min) => change({ min })}
        />
        <span aria-hidden="true">—</span>
        <Bound
          name="max"
          hint={props.inputMin}
          value={current().max}
          onChange={(max) => change({ max })}
        />
      </div>
    </>
  );
}

export function SelectFilterBody(props: FilterBodyProps & { options: readonly FilterOption[] }) {
  const [search, setSearch] = createSignal("");
  const selected = (): ReadonlySet<string> =>
    props.value?.type === "select" ? props.value.selected : new Set();
  // The search is prepared once per change and then tried on each label.
  const shown = createMemo(() => {
    const isFound = findsWords(search());
    return props.options.filter(([, label]) => isFound(wordsText(label)));
  });
  function toggle(key: string) {
    // Starts from the whole selection, not from the options shown, so a search doesn't drop what
    // it hides.
    const next = toggleKey(selected(), key);
    props.onChange(next.size > 0 ? { type: "select", selected: next } : null);
  }
  /** Whoever typed enough to leave one means it. */
  function takeOnly() {
    const [only, ...others] = shown();
    // Without a search, Enter would tick the option of a list that has just one. An option already
    // selected is left alone, as toggling would take it off.
    if (search().trim() && only && others.length === 0 && !selected().has(only[0])) toggle(only[0]);
  }
  return (
    <>
      <FilterInput
        placeholder="Rechercher..."
        value={search()}
        onInput={setSearch}
        onEnter={takeOnly}
      />
      <div class="tolvo-table-filter-list">
        <For each={shown()} fallback={<div class="tolvo-table-filter-empty">Aucun résultat</div>}>
          {([key, label]) => (
            <FilterCheckbox
              checked={selected().has(key)}
              label={label}
              onClick={() => toggle(key)}
            />
          )}
        </For>
      </div>
    </>
  );
}
