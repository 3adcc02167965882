import { createEffect, createSignal, onCleanup, onMount } from "solid-js";
import { Tooltip } from "../../kit/tooltip/tooltip";

/** A label on one line. Where it is cut, the pointer shows the whole of it. */
export function DetailLabel(props: { label: string }) {
  const [isCut, setIsCut] = createSignal(false);
  const text = (
    <span class="tolvo-detail-label" data-cut={isCut() ? "true" : undefined}>
      {props.label}
    </span>
  ) as HTMLElement;
  const check = () => setIsCut(text.scrollWidth > text.clientWidth);
  createEffect(() => {
    void props.label;
    check();
  });
  onMount(() => {
    const observer = new ResizeObserver(check);
    observer.observe(text);
    onCleanup(() => observer.disconnect());
  });
  return (
    <Tooltip value={props.label} placement="top" inactive={!isCut()} class="tolvo-detail-hint">
      {text}
    </Tooltip>
  );
}
