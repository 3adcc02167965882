/*
 * Draws the date filter: years with their months to tick, and below them a range of days. The tree
 * and the limits of the range come from the column's cells, the ticks and bounds from the current
 * filter, so only the folding of years is kept here. Changes go through `emitDate`, which hands
 * the owner a whole new filter, or null when nothing is left of it.
 */
import { createMemo, createSignal, For, Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { FilterBodyProps } from "./bodies";
import { FilterCheckbox, FilterInput } from "./controls";
import type { DateFilter } from "./filters";
import { changedDates, dayRange, monthTree, toggleKey, toggleYear, type YearCount } from "./months";

export function DateFilterBody(props: FilterBodyProps & { dataValues: readonly unknown[] }) {
  // Holds the folded years and not the open ones, so a year starts open, even one that appears
  // with later data.
  const [folded, setFolded] = createSignal<ReadonlySet<string>>(new Set());
  // Depends on the data alone: ticking a month does not count the cells again.
  const years = createMemo(() => monthTree(props.dataValues));
  const range = createMemo(() => dayRange(props.dataValues));
  // A filter of another kind counts as none, and the next change starts a fresh date filter.
  const current = () => (props.value?.type === "date" ? props.value : undefined);
  const chosen = (): ReadonlySet<string> => current()?.months ?? new Set();
  // A change names only the fields it touches: new months leave the range as it was, and a new day
  // leaves the months.
  const emitDate = (change: Partial<DateFilter>) =>
    props.onChange(changedDates(current(), change, range()));

  const Year = (own: { year: YearCount }) => {
    const isOpen = () => !folded().has(own.year.year);
    // Months of this year that are ticked. With November and December in the data and only
    // November chosen it is 1 of 2, which shows as mixed; 2 of 2 shows as checked.
    const count = () => own.year.months.filter(({ key }) => chosen().has(key)).length;
    return (
      <>
        <div class="tolvo-table-filter-year">
          <button
            type="button"
            class="tolvo-table-filter-fold"
            aria-label={own.year.year}
            aria-expanded={isOpen()}
            onClick={() => setFolded(toggleKey(folded(), own.year.year))}
          >
            <OutlineIcon name="chevron-down" />
          </button>
          <FilterCheckbox
            class="tolvo-table-filter-whole"
            checked={count() === own.year.months.length}
            indeterminate={count() > 0}
            label={own.year.year}
            count={own.year.count}
            onClick={() => emitDate({ months: toggleYear(chosen(), own.year) })}
          />
        </div>
        <Show when={isOpen()}>
          <For each={own.year.months}>
            {({ key, label, count }) => (
              <FilterCheckbox
                class="tolvo-table-filter-month"
                checked={chosen().has(key)}
                label={label}
                count={count}
                onClick={() => emitDate({ months: toggleKey(chosen(), key) })}
              />
            )}
          </For>
        </Show>
      </>
    );
  };

  // Each day field is limited by the other one, so that the start does not pass the end, and by
  // the data's first or last day while the other is empty.
  return (
    <>
      <div class="tolvo-table-filter-list" data-kind="months">
        <For each={years()}>{(year) => <Year year={year} />}</For>
      </div>
      <hr />
      <div class="tolvo-table-filter-caption">Plage de dates</div>
      <div class="tolvo-table-filter-pair">
        <FilterInput
          kind="date"
          label="Du"
          value={current()?.from ?? ""}
          min={range().first}
          max={current()?.to ?? range().last}
          onInput={(from) => emitDate({ from })}
        />
        <span aria-hidden="true">—</span>
        <FilterInput
          kind="date"
          label="Au"
          value={current()?.to ?? ""}
          min={current()?.from ?? range().first}
          max={range().last}
          onInput={(to) => emitDate({ to })}
        />
      </div>
    </>
  );
}
