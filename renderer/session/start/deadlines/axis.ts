import { capitalise } from "../../../foundation/values";
import { formatPeriodLabel } from "../../../state/suggestions/deadlines";
import type { BarTone, GanttBar, GanttRow } from "./bars";

const VISIBLE_MONTHS = 4;
/** A bar of one day can still be seen. */
const THINNEST = 0.3;

/** A stretch of the time axis, in percent of its length. */
export interface Span {
  readonly left: number;
  readonly width: number;
}

export type LabelledSpan = Span & { readonly label: string; readonly isYearStart: boolean };

const monthOf = (day: string, step = 0) =>
  Date.UTC(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1 + step);
const isoOf = (time: number) => new Date(time).toISOString().slice(0, 10);

function monthName(day: string): string {
  const [name = ""] = formatPeriodLabel({ period_start: day, period_end: day }).split(" ");
  return capitalise(name);
}

/** Whole months, from the earliest bar or today to the last bar; never less than can be seen. */
export function createAxis(bars: readonly GanttBar[], today: string) {
  const start = Math.min(
    ...[today, ...bars.map(({ prepDate }) => prepDate)].map((day) => monthOf(day)),
  );
  const end = Math.max(
    monthOf(isoOf(start), VISIBLE_MONTHS),
    ...[today, ...bars.map(({ dueDate }) => dueDate)].map((day) => monthOf(day, 1)),
  );
  const at = (time: number) => ((time - start) / (end - start)) * 100;
  const between = (from: number, to: number): Span => ({
    left: at(from),
    width: at(to) - at(from),
  });

  const months: LabelledSpan[] = [];
  const years: LabelledSpan[] = [];
  for (let time = start; time < end; time = monthOf(isoOf(time), 1)) {
    const day = isoOf(time);
    const isYearStart = day.endsWith("-01-01");
    const span = between(time, monthOf(day, 1));
    months.push({ ...span, label: monthName(day), isYearStart });
    if (!isYearStart && time > start) continue;
    const nextYear = Math.min(end, Date.UTC(Number(day.slice(0, 4)) + 1, 0));
    years.push({ ...between(time, nextYear), label: day.slice(0, 4), isYearStart });
  }

  return {
    months,
    years,
    today: at(Date.parse(today)),
    /** Of the whole axis, in percent of what can be seen at once. */
    width: (months.length / VISIBLE_MONTHS) * 100,
    spanOf({ prepDate, dueDate }: GanttBar): Span {
      const { left, width } = between(Date.parse(prepDate), Date.parse(dueDate));
      return { left, width: Math.max(THINNEST, width) };
    },
  };
}

export type Axis = ReturnType<typeof createAxis>;

/** What the user sees of the axis, in pixels. */
export interface Viewport {
  readonly left: number;
  readonly width: number;
  /** Of the whole axis. */
  readonly inner: number;
}

interface HiddenBars {
  readonly side: "left" | "right";
  /** The one nearest to what can be seen. */
  readonly bar: GanttBar;
  readonly count: number;
  readonly lane: number;
}

const pressing: readonly BarTone[] = ["critical", "warning"];

/** Late and due bars that are scrolled out of sight, by lane and side. */
export function foldedBarIndicators(
  rows: readonly GanttRow[],
  axis: Axis,
  { left, width, inner }: Viewport,
): HiddenBars[] {
  if (width <= 0 || inner <= 0) return [];
  const startOf = (bar: GanttBar) => (axis.spanOf(bar).left / 100) * inner;
  const endOf = (bar: GanttBar) => startOf(bar) + (axis.spanOf(bar).width / 100) * inner;
  return rows.flatMap(({ bars }, lane) => {
    const calling = bars.filter(({ tone }) => pressing.includes(tone));
    const before = calling.filter((bar) => endOf(bar) < left);
    const after = calling.filter((bar) => startOf(bar) > left + width);
    const [last] = before.toSorted((a, b) => endOf(b) - endOf(a));
    const [next] = after.toSorted((a, b) => startOf(a) - startOf(b));
    return [
      ...(last ? [{ side: "left" as const, bar: last, count: before.length, lane }] : []),
      ...(next ? [{ side: "right" as const, bar: next, count: after.length, lane }] : []),
    ];
  });
}
