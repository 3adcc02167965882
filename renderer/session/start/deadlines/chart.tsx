/*
 * Draws lanes of bars on a scrollable time axis, with headings, a line for today, buttons that
 * point to bars out of sight, and a legend. The axis places everything in percent of the inner
 * width, while the viewport gives that width and the scroll position in pixels; names, label
 * positions and the test for what is in sight combine the two, and so follow every scroll and
 * resize. A lane first settles on one form of name for all its bars, then a bar partly scrolled
 * away may take a shorter one. Bars with an action are buttons, the others are images with a
 * spoken label.
 */
import { createMemo, For, type JSX, Show } from "solid-js";
import { addMonths } from "../../../../platform/accounting/records/days";
import { OutlineIcon } from "../../../kit/icons/outline-icon";
import { Tooltip } from "../../../kit/tooltip/tooltip";
import { formatDisplay } from "../../../tables/date-field/days";
import { createAxis, foldedBarIndicators, type LabelledSpan, type Span } from "./axis";
import { createBarFocus } from "./bar-focus";
import type { GanttBar, GanttRow } from "./bars";
import { createChartScroll } from "./chart-scroll";
import { BARE_NAME, barNames, commonForm } from "./short-names";
import "./chart.css";

/**
 * Gives the order of the legend and also the state spoken by toldOf, so every tone needs an entry
 * here.
 */
const legend = [
  ["done", "Fait"],
  ["critical", "Retard"],
  ["warning", "À faire"],
  ["upcoming", "À venir"],
  ["planned", "Prévu"],
] as const;

/**
 * Pixels, from which the indicators get their height, as they lie outside the scrolled area: lane
 * 0 has its button at 46 + 0 + 6 = 52, lane 2 at 46 + 64 + 6 = 116. The drawn header and lanes
 * must keep the same heights, or the buttons slip away from their lanes.
 */
const HEAD = 46;
const LANE = 32;
const INDICATOR = 20;
/** Shorter than this, a heading tells nothing. */
const LEAST_LABEL = 40;
/** Between the ends of a bar and its name, which comes nearer to them rather than lose its month. */
const BAR_INSET = 6;
const LEAST_INSET = 2;

const percent = ({ left, width }: Span) => ({ left: `${left}%`, width: `${width}%` });
const nameOf = ({ group, label }: GanttBar) => `${group} ${label}`;

/** What its place and its colour say. */
function toldOf(bar: GanttBar): string {
  const state = legend.find(([tone]) => tone === bar.tone)?.[1].toLowerCase();
  return `${nameOf(bar)}, ${state}, échéance ${formatDisplay(bar.dueDate)}`;
}

function hintOf(bar: GanttBar): string {
  const [prep, due, start, end] = [bar.prepDate, bar.dueDate, bar.periodStart, bar.periodEnd].map(
    formatDisplay,
  );
  return `${nameOf(bar)} — déclaration ${prep} → éch. ${due} · période ${start} → ${end}`;
}

interface ChartProps {
  readonly rows: readonly GanttRow[];
  readonly today: string;
  /** The request that is being sent. */
  readonly sending: string | undefined;
  /**
   * Called only for bars that have an action, since the others are not buttons.
   */
  readonly onBarClick: (bar: GanttBar) => void;
}

/** The company's declarations on a time axis; what is late or due can be pressed. */
export function FiscalGantt(props: ChartProps) {
  // Built from the bars of all lanes together, so that a day stands at the same place in each of
  // them.
  const axis = createMemo(() =>
    createAxis(
      props.rows.flatMap(({ bars }) => bars),
      props.today,
    ),
  );
  const scroll = createChartScroll(axis);
  const hidden = createMemo(() => foldedBarIndicators(props.rows, axis(), scroll.viewport()));

  /** Where a label stays in sight while its stretch is scrolled through. */
  function placeOf({ left, width }: Span, inset: number) {
    const { inner: length, left: seen } = scroll.viewport();
    const whole = (width / 100) * length;
    // The part left of the visible edge, never less than nothing nor more than the whole. On an
    // inner width of 2000, a span at 10% that is 10% wide starts at 200; scrolled to 250 it hides
    // 50, and an inset of 6 leaves 200 - 50 - 12 = 138 pixels of room after a margin of 56.
    const hiddenPart = Math.min(whole, Math.max(0, Math.round(seen - (left / 100) * length)));
    const room = Math.max(0, whole - hiddenPart - 2 * inset);
    return { room, style: { "margin-left": `${hiddenPart + inset}px`, "max-width": `${room}px` } };
  }

  // Used only to measure text and never put on the page. Without a context every width is 0, and
  // so every name counts as fitting.
  const pen = document.createElement("canvas").getContext("2d");
  const widths = new Map<string, number>();
  function widthOf(text: string): number {
    const known = widths.get(text);
    if (known !== undefined || !pen) return known ?? 0;
    // The marker stands inside the chart, so its computed font is the one that the chart passes
    // down.
    pen.font = getComputedStyle(scroll.marker).font;
    const width = Math.ceil(pen.measureText(text).width);
    // Away from the page there is no font to measure with.
    if (document.fonts.status === "loaded" && scroll.marker.isConnected) widths.set(text, width);
    // While fonts are still loading the width is returned but not remembered, so that the width of
    // a fallback font does not stay for good.
    return width;
  }
  // The whole bar in pixels, seen or not, so scrolling alone does not change the form chosen for a
  // lane.
  const lengthOf = (bar: GanttBar) => (axis().spanOf(bar).width / 100) * scroll.viewport().inner;
  // A form is an index into the names of a bar, and one is chosen for the lane so that its bars
  // read alike. The narrow inset is tried only when the wide one leads to the bare name or beyond:
  // a bar of 80 pixels first offers 68, then 76.
  function formOf({ bars }: GanttRow): number {
    const formWithin = (inset: number) =>
      commonForm(
        bars.map((bar) => ({ names: barNames(bar), room: lengthOf(bar) - 2 * inset })),
        widthOf,
      );
    const form = formWithin(BAR_INSET);
    return form < BARE_NAME ? form : formWithin(LEAST_INSET);
  }
  /** What has scrolled out of sight leaves room for a shorter name. */
  function barLabel(bar: GanttBar, form: number) {
    // Names before the lane's form are left out, so a bar never shows a longer form than its
    // neighbours may.
    const names = barNames(bar).slice(form);
    const [name = ""] = names;
    // Half of what the name leaves over, kept between the two insets: in a bar of 80, a name of 72
    // gets 4 on each side, one of 60 gets 6 instead of 10, and one of 79 gets 2 instead of 0.5.
    const free = (lengthOf(bar) - widthOf(name)) / 2;
    const inset = Math.min(BAR_INSET, Math.max(LEAST_INSET, free));
    const { room, style } = placeOf(axis().spanOf(bar), inset);
    // Takes the first name that fits the part in sight. If none does, the lane's own form is still
    // given when at least 40 pixels are left, and no text below that.
    const whole = names.find((one) => widthOf(one) <= room);
    return { text: whole ?? (room >= LEAST_LABEL ? name : ""), style };
  }

  const focus = createBarFocus(
    () => props.rows,
    (bar) => {
      const { left, width } = axis().spanOf(bar);
      const { left: seen, width: length, inner } = scroll.viewport();
      const start = (left / 100) * inner;
      // True as soon as some part of the bar is in sight; one that merely touches an edge from
      // outside is not.
      return start + (width / 100) * inner > seen && start < seen + length;
    },
  );

  const Heading = (heading: { kind: "year" | "month"; span: LabelledSpan }) => {
    // Read for both the style and the room, but computed once per change.
    const place = createMemo(() => placeOf(heading.span, 8));
    return (
      <div class={`tolvo-canon-gantt-${heading.kind}`} style={percent(heading.span)}>
        <span class={`tolvo-canon-gantt-${heading.kind}-label`} style={place().style}>
          <Show when={place().room >= LEAST_LABEL}>{heading.span.label}</Show>
        </span>
      </div>
    );
  };

  return (
    <div class="tolvo-canon-gantt">
      {scroll.marker}
      <div class="tolvo-canon-gantt-frame">
        <div class="tolvo-canon-gantt-scroll" ref={scroll.area} onScroll={scroll.onScroll}>
          <div
            class="tolvo-canon-gantt-inner"
            ref={scroll.inner}
            style={{ width: `${axis().width}%` }}
            role="toolbar"
            aria-label="Échéances fiscales"
            onKeyDown={focus.onKeyDown}
          >
            <div class="tolvo-canon-gantt-today" style={{ left: `${axis().today}%` }}>
              <span class="tolvo-canon-gantt-today-dot" />
              <span class="tolvo-canon-gantt-today-line" />
            </div>
            <div class="tolvo-canon-gantt-header">
              <For each={axis().years}>{(span) => <Heading kind="year" span={span} />}</For>
              <For each={axis().months}>{(span) => <Heading kind="month" span={span} />}</For>
            </div>
            <For each={props.rows}>
              {(row) => {
                // One memo per lane, because choosing the form measures all its bars; each bar
                // then only reads the result.
                const form = createMemo(() => formOf(row));
                return (
                  <div class="tolvo-canon-gantt-lane">
                    <For each={axis().months}>
                      {(month) => (
                        <span
                          class="tolvo-canon-gantt-gridline"
                          data-year-start={month.isYearStart ? "true" : undefined}
                          style={{ left: `${month.left}%` }}
                        />
                      )}
                    </For>
                    <For each={row.bars}>
                      {(bar) => (
                        <div class="tolvo-canon-gantt-bar-slot" style={percent(axis().spanOf(bar))}>
                          <Tooltip value={hintOf(bar)} placement="top" class="fiscal-bar">
                            <Bar
                              bar={bar}
                              label={barLabel(bar, form())}
                              isFar={bar.dueDate > addMonths(props.today, 1)}
                              isEntry={focus.isEntry(bar)}
                              onFocus={() => focus.onFocus(bar)}
                              isSending={props.sending === bar.action?.prompt}
                              onClick={() => props.onBarClick(bar)}
                            />
                          </Tooltip>
                        </div>
                      )}
                    </For>
                  </div>
                );
              }}
            </For>
          </div>
        </div>
        <div class="tolvo-canon-gantt-indicators">
          <For each={hidden()}>
            {({ side, bar, count, lane }) => (
              <Tooltip
                placement="top"
                value={`${count > 1 ? `${count} échéances hors vue, dont ` : ""}${nameOf(bar)} — cliquer pour recentrer`}
              >
                <button
                  type="button"
                  class="tolvo-canon-gantt-indicator"
                  data-side={side}
                  data-tone={bar.tone}
                  style={{ top: `${HEAD + lane * LANE + (LANE - INDICATOR) / 2}px` }}
                  aria-label={`Recentrer ${nameOf(bar)}`}
                  // A bar that gets the focus comes into sight by itself.
                  tabIndex={-1}
                  onClick={() => scroll.centre(axis().spanOf(bar))}
                >
                  <Show when={count === 1} fallback={count}>
                    <OutlineIcon name={side === "left" ? "chevron-left" : "chevron-right"} />
                  </Show>
                </button>
              </Tooltip>
            )}
          </For>
        </div>
      </div>
      <div class="tolvo-canon-gantt-legend">
        <For each={legend}>
          {([tone, text]) => (
            <span class="tolvo-canon-gantt-legend-item">
              <span class="tolvo-canon-gantt-legend-swatch" data-tone={tone} />
              {text}
            </span>
          )}
        </For>
      </div>
    </div>
  );
}

/**
 * Both shapes carry the full description as their label, since the visible text may be shortened
 * or empty.
 */
function Bar(props: {
  bar: GanttBar;
  label: { readonly text: string; readonly style: JSX.CSSProperties };
  /** Nobody has to think of it this month. */
  isFar: boolean;
  /**
   * Also true for a bar without an action while nothing is being sent, as both prompts are then
   * undefined. This has no effect, because only the button reads it.
   */
  isSending: boolean;
  /**
   * One bar takes Tab for the whole chart; the other buttons get -1 and are reached by the arrow
   * keys.
   */
  isEntry: boolean;
  onFocus: () => void;
  onClick: () => void;
}) {
  // Shared by both branches. It reads props inside the markup instead of unpacking them first,
  // which in Solid would freeze the label at its first value while the chart scrolls.
  const Label = () => (
    <span class="tolvo-canon-gantt-bar-label" style={props.label.style}>
      {props.label.text}
    </span>
  );
  return (
    <Show
      when={props.bar.action}
      fallback={
        <div
          class="tolvo-canon-gantt-bar"
          data-tone={props.bar.tone}
          role="img"
          aria-label={toldOf(props.bar)}
        >
          <Label />
        </div>
      }
    >
      <button
        type="button"
        class="tolvo-canon-gantt-bar"
        data-tone={props.bar.tone}
        data-far={props.isFar ? "true" : undefined}
        data-sending={props.isSending ? "true" : undefined}
        aria-label={toldOf(props.bar)}
        tabIndex={props.isEntry ? 0 : -1}
        onFocus={() => props.onFocus()}
        onClick={() => props.onClick()}
      >
        <Label />
      </button>
    </Show>
  );
}
