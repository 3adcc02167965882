import { createEffect, on, onCleanup } from "solid-js";

/** How far each plan, or list of returns, was scrolled. */
const places = new Map<string, number>();

/** For the `ref` of a scroller: whoever looks at something else meanwhile comes back to where he was. */
export const keepPlace = (scope: () => string) => (scroller: HTMLElement) => {
  let restoring = 0;
  onCleanup(() => cancelAnimationFrame(restoring));
  scroller.addEventListener("scroll", () => places.set(scope(), scroller.scrollTop));
  createEffect(
    on(scope, (shown) => {
      const place = places.get(shown) ?? 0;
      restoring = requestAnimationFrame(() => scroller.scrollTo(0, place));
    }),
  );
};
