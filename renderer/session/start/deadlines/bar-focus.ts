/*
 * Lets the keyboard walk the bars of the chart as a single Tab stop. The focused bar is remembered
 * as the entry, and arrow keys find the next button in the page itself, by its lane and its place
 * on the screen.
 */
import { type Accessor, createMemo, createSignal } from "solid-js";
import type { GanttBar, GanttRow } from "./bars";

const LANE = ".tolvo-canon-gantt-lane";
const BUTTON = "button.tolvo-canon-gantt-bar";

const buttonsIn = (element: Element | null | undefined) => [
  ...(element?.querySelectorAll<HTMLElement>(BUTTON) ?? []),
];
const middleOf = (element: Element) => {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2;
};

/** In the next lane that has any, the button nearest in time. */
function acrossLanes(from: HTMLElement, chart: HTMLElement, step: 1 | -1) {
  const lanes = [...chart.querySelectorAll(LANE)].filter((lane) => buttonsIn(lane).length > 0);
  // Lanes without buttons are left out beforehand, so a step skips them. Past the first or last
  // lane this is undefined, which gives no buttons and so no move.
  const lane = lanes[lanes.indexOf(from.closest(LANE) as Element) + step];
  const distance = (button: HTMLElement) => Math.abs(middleOf(button) - middleOf(from));
  return buttonsIn(lane).toSorted((a, b) => distance(a) - distance(b))[0];
}

/** The bars that can be pressed are one stop of the Tab key; arrow keys lead from one to the next. */
export function createBarFocus(
  rows: Accessor<readonly GanttRow[]>,
  isInSight: (bar: GanttBar) => boolean,
) {
  const [latest, setLatest] = createSignal<GanttBar>();
  // Bars are compared by identity: if the rows are built anew, the remembered bar is no longer
  // found, and the first one in sight takes over, or else the first of all.
  const entry = createMemo(() => {
    const bars = rows().flatMap(({ bars }) => bars.filter(({ action }) => action));
    return bars.find((bar) => bar === latest()) ?? bars.find(isInSight) ?? bars[0];
  });

  return {
    isEntry: (bar: GanttBar) => bar === entry(),
    onFocus: setLatest,
    onKeyDown(event: KeyboardEvent & { currentTarget: HTMLElement }) {
      const { currentTarget: chart, target } = event;
      if (!(target instanceof HTMLElement) || !target.matches(BUTTON)) return;
      const lane = buttonsIn(target.closest(LANE));
      const moves: Readonly<Record<string, () => HTMLElement | undefined>> = {
        // On the first button the index is -1, which gives undefined and not the last button, so
        // focus doesn't wrap round.
        ArrowLeft: () => lane[lane.indexOf(target) - 1],
        ArrowRight: () => lane[lane.indexOf(target) + 1],
        ArrowUp: () => acrossLanes(target, chart, -1),
        ArrowDown: () => acrossLanes(target, chart, 1),
        Home: () => lane[0],
        End: () => lane.at(-1),
      };
      const move = moves[event.key];
      if (!move) return;
      // Done even when there is nowhere to go, so that the page doesn't scroll at the edge of the
      // chart.
      event.preventDefault();
      event.stopPropagation();
      move()?.focus();
    },
  };
}
