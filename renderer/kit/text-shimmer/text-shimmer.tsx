import { createEffect, createSignal, on, onCleanup, type ValidComponent } from "solid-js";
import { Dynamic } from "solid-js/web";
import "./text-shimmer.css";

const SWAP_MS = 220;

interface TextShimmerProps {
  text?: string | undefined;
  active?: boolean | undefined;
  /** Characters before it on the same line, so that one band crosses all pieces. */
  offset?: number | undefined;
  as?: ValidComponent | undefined;
  class?: string | undefined;
}

/** A label that a bright band crosses while its work runs. */
export function TextShimmer(props: TextShimmerProps) {
  const isActive = () => props.active ?? true;
  const [isRunning, setRunning] = createSignal(isActive());

  createEffect(
    on(isActive, (active) => {
      if (active) {
        setRunning(true);
        return;
      }
      const stop = setTimeout(() => setRunning(false), SWAP_MS);
      onCleanup(() => clearTimeout(stop));
    }),
  );

  return (
    <Dynamic
      component={props.as ?? "span"}
      data-component="text-shimmer"
      data-active={isActive()}
      class={props.class}
      // A plain element has no name of its own; one that the caller chose may be a heading.
      role={props.as ? undefined : "img"}
      aria-label={props.text ?? ""}
      style={{
        "--text-shimmer-swap": `${SWAP_MS}ms`,
        "--text-shimmer-index": props.offset ?? 0,
      }}
    >
      <span data-slot="text-shimmer-char">
        <span data-slot="text-shimmer-char-base" aria-hidden="true">
          {props.text}
        </span>
        <span data-slot="text-shimmer-char-shimmer" data-run={isRunning()} aria-hidden="true">
          {props.text}
        </span>
      </span>
    </Dynamic>
  );
}
