import { type Accessor, createEffect, createSignal, on, onCleanup, onMount } from "solid-js";
import type { Axis, Span, Viewport } from "./axis";

/** Only an element of its own hears at once that it is on the page again, and scrolled back to its start. */
class OnPage extends HTMLElement {
  onPlaced = () => {};
  connectedCallback() {
    this.onPlaced();
  }
}
customElements.define("fiscal-chart-on-page", OnPage);

/** What can be seen of the chart. The same days stay in sight, whatever becomes of its column. */
export function createChartScroll(axis: Accessor<Axis>) {
  const [viewport, setViewport] = createSignal<Viewport>({ left: 0, width: 0, inner: 0 });
  let area!: HTMLDivElement;
  let inner!: HTMLDivElement;
  let frame = 0;

  /** What stands at the left edge, as a part of the axis, which was so wide then. */
  let place = 0;
  let length = 0;

  const read = () =>
    setViewport({ left: area.scrollLeft, width: area.clientWidth, inner: inner.clientWidth });
  function readSoon() {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(read);
  }
  onCleanup(() => cancelAnimationFrame(frame));

  function keepPlace() {
    length = inner.clientWidth;
    // The column may be away from the page for a while.
    if (length === 0) return;
    area.scrollLeft = place * length;
    readSoon();
  }
  const marker = new OnPage();
  marker.hidden = true;
  onMount(() => {
    marker.onPlaced = keepPlace;
    const sizes = new ResizeObserver(keepPlace);
    sizes.observe(area);
    sizes.observe(inner);
    onCleanup(() => sizes.disconnect());
  });

  // Last month stays in sight, and three lie ahead.
  createEffect(
    on(
      () => `${axis().width} ${axis().today}`,
      () => {
        place = (axis().today - 100 / axis().months.length) / 100;
        keepPlace();
      },
    ),
  );

  return {
    viewport,
    /** Stands anywhere in the chart, and goes and comes with it. */
    marker,
    area: (element: HTMLDivElement) => {
      area = element;
    },
    inner: (element: HTMLDivElement) => {
      inner = element;
    },
    onScroll() {
      // A change of width scrolls too, until the place is taken up again.
      if (length > 0 && inner.clientWidth === length) place = area.scrollLeft / length;
      readSoon();
    },
    centre({ left, width }: Span) {
      const middle = ((left + width / 2) / 100) * inner.clientWidth;
      area.scrollTo({ left: middle - area.clientWidth / 2, behavior: "smooth" });
    },
  };
}
