import { onCleanup } from "solid-js";

/**
 * For the `ref` of what scrolls sideways: its ends fade while something is hidden behind them. Where
 * nothing scrolls any more, browsers would keep the last fade.
 */
export function fadeSideways(scroller: HTMLElement): void {
  const follow = () =>
    scroller.classList.toggle("tolvo-scroll-fade-x", scroller.scrollWidth > scroller.clientWidth);
  const sizes = new ResizeObserver(follow);
  sizes.observe(scroller);
  const contents = new MutationObserver(follow);
  contents.observe(scroller, { childList: true, characterData: true, subtree: true });
  onCleanup(() => {
    sizes.disconnect();
    contents.disconnect();
  });
}
