import { type Accessor, createEffect, createSignal, onCleanup, onMount } from "solid-js";

/** Whether a text on one line lacks room; measured again when `content` or the room changes. */
export function createIsCut(
  text: () => HTMLElement,
  content: Accessor<unknown>,
): Accessor<boolean> {
  const [isCut, setIsCut] = createSignal(false);
  const check = () => setIsCut(text().scrollWidth > text().clientWidth);
  createEffect(() => {
    content();
    check();
  });
  onMount(() => {
    const observer = new ResizeObserver(check);
    observer.observe(text());
    onCleanup(() => observer.disconnect());
  });
  return isCut;
}
