import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import "./sideways-edges.css";

/** Less than this is what rounding left over. */
const ROUNDING = 1;

const headsOf = (scroller: HTMLElement) => [
  ...scroller.querySelectorAll(":scope > table > thead > tr > *"),
];

/** Columns that stay in sight lie over their neighbours: what is hidden goes on beside them. */
function hiddenPlaces(scroller: HTMLElement, heads: readonly Element[]) {
  const { scrollLeft, scrollWidth, clientWidth } = scroller;
  const { left } = scroller.getBoundingClientRect();
  let [start, end] = [0, clientWidth];
  for (const [index, head] of heads.entries()) {
    const style = getComputedStyle(head);
    const place = head.getBoundingClientRect();
    const before = heads[index - 1]?.getBoundingClientRect().right ?? place.left;
    const after = heads[index + 1]?.getBoundingClientRect().left ?? place.right;
    if (style.left !== "auto" && place.right > after + ROUNDING) start = place.right - left;
    // Without a word above it, it holds buttons that show under the pointer: nothing seems to cover the others.
    if (style.right !== "auto" && place.left < before - ROUNDING && head.textContent) {
      end = Math.min(end, place.left - left);
    }
  }
  return {
    start: scrollLeft > ROUNDING ? start : undefined,
    end: scrollLeft + clientWidth < scrollWidth - ROUNDING ? end : undefined,
  };
}

/** Shadows where a table goes on sideways. They stand beside its scroller, in the same container. */
export function SidewaysEdges(props: { readonly scroller: HTMLElement | undefined }) {
  const [shown, setShown] = createSignal({ top: 0, height: 0, ...noPlaces });
  createEffect(() => {
    const { scroller } = props;
    if (!scroller) return;
    const watched = new Set<Element>();
    let left = 0;
    const sizes = new ResizeObserver(follow);
    function follow() {
      if (!scroller) return;
      const heads = headsOf(scroller);
      // Columns come, and get other widths in a table that stays as wide.
      for (const element of [scroller, ...scroller.children, ...heads]) {
        if (!watched.has(element)) sizes.observe(element, { box: "border-box" });
        watched.add(element);
      }
      left = scroller.scrollLeft;
      const { offsetTop: top, clientHeight } = scroller;
      const height = Math.min(clientHeight, scroller.querySelector("table")?.offsetHeight ?? 0);
      setShown({ top, height, ...hiddenPlaces(scroller, heads) });
    }
    // Thousands of rows go by without it.
    const onScroll = () => scroller.scrollLeft !== left && follow();
    // Told at once, after the table was laid out: asked now, it would be laid out once more.
    sizes.observe(scroller, { box: "border-box" });
    scroller.addEventListener("scroll", onScroll, { passive: true });
    onCleanup(() => {
      sizes.disconnect();
      scroller.removeEventListener("scroll", onScroll);
    });
  });
  const Edge = (edge: { readonly side: keyof typeof noPlaces }) => (
    <Show when={shown()[edge.side] !== undefined}>
      <div
        aria-hidden="true"
        class="tolvo-table-edge"
        data-side={edge.side}
        style={{
          top: `${shown().top}px`,
          left: `${shown()[edge.side]}px`,
          height: `${shown().height}px`,
        }}
      />
    </Show>
  );
  return (
    <>
      <Edge side="start" />
      <Edge side="end" />
    </>
  );
}

const noPlaces: { readonly start: number | undefined; readonly end: number | undefined } = {
  start: undefined,
  end: undefined,
};
