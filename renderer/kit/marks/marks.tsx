import { type ComponentProps, For } from "solid-js";
import { MARK_PIXELS, PIXEL_RENDER_H, type PixelRun, WORDMARK_PIXELS } from "./pixels";

interface MarkProps {
  class?: string;
}

function Pixels(props: { runs: readonly PixelRun[] }) {
  return (
    <For each={props.runs}>
      {([x, y, width]) => <rect x={x} y={y} width={width} height={PIXEL_RENDER_H} />}
    </For>
  );
}

/** The mark of waiting screens. */
export function Splash(props: MarkProps & Pick<ComponentProps<"svg">, "ref">) {
  return (
    <svg
      ref={props.ref}
      data-component="logo-splash"
      class={props.class}
      viewBox="0 0 33 35"
      fill="var(--icon-strong-base)"
      shape-rendering="crispEdges"
      aria-hidden="true"
    >
      <Pixels runs={MARK_PIXELS} />
    </svg>
  );
}

export function Logo(props: MarkProps) {
  return (
    <svg
      class={props.class}
      viewBox="0 0 33 35"
      fill="var(--icon-strong-base)"
      shape-rendering="crispEdges"
      aria-hidden="true"
    >
      <Pixels runs={MARK_PIXELS} />
    </svg>
  );
}

export function Wordmark(props: MarkProps) {
  return (
    <svg
      class={props.class}
      viewBox="0 0 171 35"
      fill="var(--icon-brand-base)"
      shape-rendering="crispEdges"
      role="img"
      aria-label="Tolvo"
    >
      <Pixels runs={WORDMARK_PIXELS} />
    </svg>
  );
}
