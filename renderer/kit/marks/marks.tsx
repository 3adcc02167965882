/*
 * Draws the marks as SVG, one rectangle for each run of filled pixels. `Logo` and `Splash` share
 * one drawing and differ in their attributes, while the wordmark has its own runs and a wider box.
 */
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

/**
 * The caller's props are spread first, so the fixed attributes below win over them. Hidden from
 * assistive technology, unlike the wordmark, which has a role and a name.
 */
function Mark(props: ComponentProps<"svg">) {
  return (
    <svg
      {...props}
      viewBox="0 0 33 35"
      fill="var(--icon-strong-base)"
      shape-rendering="crispEdges"
      aria-hidden="true"
    >
      <Pixels runs={MARK_PIXELS} />
    </svg>
  );
}

export const Logo = (props: MarkProps) => <Mark class={props.class} />;

/** The mark of waiting screens. */
export const Splash = (props: MarkProps & Pick<ComponentProps<"svg">, "ref">) => (
  <Mark ref={props.ref} class={props.class} data-component="logo-splash" />
);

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
