/*
 * Draws one month as a grid of day buttons, with buttons to turn the month, to clear and to take
 * today. The shown month, the chosen day and the limits come from the caller, and changes go back
 * through callbacks, so nothing is kept here. The arrow and page keys compute an ISO day from the
 * focused button's `data-iso`, hold it within the limits, turn the month if needed and then move
 * the focus. A click hands the day to `onChoose`.
 */
import { createMemo, For, Index } from "solid-js";
import { addDays, addMonths } from "../../../platform/accounting/records/days";
import { frenchDays } from "../../../platform/accounting/records/texts";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import {
  calendarCells,
  clampIso,
  type Limits,
  type Month,
  monthFromIso,
  moveMonth,
  withinBounds,
} from "./days";

/**
 * Starts on Monday, as the rows of `calendarCells` do. The letters are hidden from screen readers,
 * since each day's label spells its weekday out.
 */
const WEEKDAYS = ["L", "M", "M", "J", "V", "S", "D"];
/**
 * The title formats midnight UTC of the first. In a local zone west of UTC that moment would still
 * belong to the month before.
 */
const MONTH_FORMATTER = new Intl.DateTimeFormat("fr-FR", {
  month: "long",
  year: "numeric",
  timeZone: "UTC",
});
const dayName = frenchDays({ dateStyle: "full", timeZone: "UTC" });

/**
 * Seven days are one row of the grid. The month steps keep the day where the month has it:
 * 2024-01-31 goes on to 2024-02-29.
 */
const steps: Readonly<Record<string, (iso: string) => string>> = {
  ArrowLeft: (iso) => addDays(iso, -1),
  ArrowRight: (iso) => addDays(iso, 1),
  ArrowUp: (iso) => addDays(iso, -7),
  ArrowDown: (iso) => addDays(iso, 7),
  PageUp: (iso) => addMonths(iso, -1),
  PageDown: (iso) => addMonths(iso, 1),
};

interface CalendarProps {
  ref?: (element: HTMLDivElement) => void;
  view: Month;
  onViewChange: (view: Month) => void;
  /** An ISO day, or empty. */
  selected: string;
  today: string;
  limits: Limits;
  /** Empty text clears. */
  onChoose: (iso: string) => void;
}

/** A month of days. One of them takes the focus, and the arrow keys go on from there. */
export function Calendar(props: CalendarProps) {
  let days: HTMLDivElement | undefined;
  const cells = createMemo(() => calendarCells(props.view));
  const title = () => MONTH_FORMATTER.format(Date.UTC(props.view.year, props.view.month - 1));
  // Days of neighbouring months are in the grid, but don't count as shown.
  const isShown = (iso: string) => cells().some((cell) => cell.iso === iso && !cell.outside);
  // The single day that Tab reaches: the selected one if this month has it, else today, else the
  // first.
  const reachable = createMemo(() => {
    const first = cells().find((cell) => !cell.outside)?.iso ?? "";
    // A disabled button can't take the focus. With a minimum of 2026-11-05, the first of November
    // gives way to the fifth.
    return clampIso([props.selected, props.today].find(isShown) ?? first, props.limits);
  });

  function onKeyDown(event: KeyboardEvent & { target: Element }) {
    const from = event.target.getAttribute("data-iso");
    const step = steps[event.key];
    // Other keys pass untouched, so Enter still presses the focused day and Tab still leaves.
    if (!from || !step) return;
    event.preventDefault();
    // With a maximum of 2027-01-05, ArrowDown on 2027-01-04 lands on the fifth and not on the
    // eleventh.
    const iso = clampIso(step(from), props.limits);
    // Has to come before the focus, which looks for a button that the new month may only now have
    // drawn. From 2026-11-30, ArrowRight turns to December although the first was already in the
    // grid as an outside day.
    if (!isShown(iso)) props.onViewChange(monthFromIso(iso, props.limits));
    days?.querySelector<HTMLElement>(`[data-iso="${iso}"]`)?.focus();
  }

  // Turning isn't held to the limits; days beyond them are drawn disabled.
  const turn = (months: number) => props.onViewChange(moveMonth(props.view, months));

  return (
    // The text field keeps the focus while the pointer is used here.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only holds the focus back
    <div
      ref={props.ref}
      class="tolvo-canon-datefield-calendar"
      onMouseDown={(event) => event.preventDefault()}
    >
      <div class="tolvo-canon-datefield-calendar-head">
        <div class="tolvo-canon-datefield-calendar-title" aria-live="polite">
          {title()}
        </div>
        <button
          type="button"
          class="tolvo-canon-datefield-calendar-nav"
          aria-label="Mois précédent"
          onClick={() => turn(-1)}
        >
          <OutlineIcon name="chevron-left" />
        </button>
        <button
          type="button"
          class="tolvo-canon-datefield-calendar-nav"
          aria-label="Mois suivant"
          onClick={() => turn(1)}
        >
          <OutlineIcon name="chevron-right" />
        </button>
      </div>
      <div class="tolvo-canon-datefield-weekdays" aria-hidden="true">
        <For each={WEEKDAYS}>{(letter) => <span>{letter}</span>}</For>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame */}
      <div
        ref={days}
        role="group"
        aria-label={title()}
        class="tolvo-canon-datefield-days"
        onKeyDown={onKeyDown}
      >
        <Index each={cells()}>
          {(cell) => {
            // `Index` keeps the button at each position and changes its cell, so these must be
            // functions that read `cell()` anew.
            const isOpen = () => withinBounds(cell().iso, props.limits);
            const isSelected = () => cell().iso === props.selected;
            const isToday = () => cell().iso === props.today;
            return (
              <button
                type="button"
                class="tolvo-canon-datefield-day"
                aria-label={dayName(new Date(cell().iso))}
                aria-pressed={isSelected()}
                aria-current={isToday() ? "date" : undefined}
                tabIndex={cell().iso === reachable() ? 0 : -1}
                disabled={!isOpen()}
                data-iso={cell().iso}
                data-outside={cell().outside ? "true" : undefined}
                data-selected={isSelected() ? "true" : undefined}
                data-today={isToday() ? "true" : undefined}
                data-disabled={isOpen() ? undefined : "true"}
                onClick={() => props.onChoose(cell().iso)}
              >
                {cell().day}
              </button>
            );
          }}
        </Index>
      </div>
      <div class="tolvo-canon-datefield-calendar-actions">
        <TolvoButton variant="ghost" size="small" onClick={() => props.onChoose("")}>
          Effacer
        </TolvoButton>
        <TolvoButton
          variant="ghost"
          size="small"
          disabled={!withinBounds(props.today, props.limits)}
          onClick={() => props.onChoose(props.today)}
        >
          Aujourd'hui
        </TolvoButton>
      </div>
    </div>
  );
}
