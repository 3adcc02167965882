/*
 * Shows one line of text in two stacked layers, the entering and the leaving one, and lets the
 * stylesheet move between them. A change of `text` either extends the current layer or starts a
 * swap, in which the old text moves to the other layer and a flag is set for a frame. The track
 * gets a measured width in pixels, which is taken on mount, again once fonts are loaded, and after
 * each change.
 */
import { createEffect, createSignal, on, onCleanup, onMount } from "solid-js";
import "./text-reveal.css";

interface TextRevealProps {
  text?: string | undefined;
  class?: string | undefined;
  truncate?: boolean | undefined;
  duration?: number | string | undefined;
  /** Length of the soft edge, in per cent. */
  edge?: number | undefined;
  travel?: number | string | undefined;
  spring?: string | undefined;
  springSoft?: string | undefined;
}

/**
 * A no-break space, so that a layer without text still holds a line.
 */
const NOTHING = "\u00a0";

const withUnit = (value: number | string, unit: string) =>
  typeof value === "number" ? `${value}${unit}` : value;

/** One line of text that wipes from the old to the new when it changes. */
export function TextReveal(props: TextRevealProps) {
  const [current, setCurrent] = createSignal(props.text);
  const [old, setOld] = createSignal<string>();
  const [width, setWidth] = createSignal<number>();
  const [isReady, setReady] = createSignal(false);
  const [isSwapping, setSwapping] = createSignal(false);
  let entering: HTMLElement | undefined;
  let leaving: HTMLElement | undefined;
  let frame = 0;

  // Never narrows: at 120 px, a text that needs 90 leaves it at 120, and one that needs 150 raises
  // it. Layers not yet drawn count as 0.
  function widen(...layers: (HTMLElement | undefined)[]) {
    const needed = Math.max(...layers.map((layer) => layer?.scrollWidth ?? 0));
    if (needed > (width() ?? 0)) setWidth(needed);
  }

  createEffect(
    on(
      () => props.text,
      (text) => {
        const previous = current();
        if (text === previous) return;
        // "Lecture" to "Lecture des relevés" only adds to the end, so the layer is kept and no
        // swap runs. A text that was or becomes undefined takes the path below.
        if (text !== undefined && previous !== undefined && text.startsWith(previous)) {
          setCurrent(text);
          // The text is drawn once this effect is over.
          queueMicrotask(() => widen(entering));
          return;
        }
        // The flag goes up with the new texts and comes down in the next frame. Both states must
        // be laid out, or the browser would see only the last one and have nothing to animate.
        setSwapping(true);
        setOld(previous);
        setCurrent(text);
        // When texts follow each other within a frame, only the last one ends the swap.
        cancelAnimationFrame(frame);
        frame = requestAnimationFrame(() => {
          widen(entering, leaving);
          // The transitions start from what is laid out here.
          void entering?.offsetHeight;
          setSwapping(false);
        });
      },
      { defer: true },
    ),
  );

  onMount(() => {
    widen(entering);
    // The promise of the fonts can't be cancelled, so it may settle after the component is gone.
    // The flag stops the frame it asks for, which `cancelAnimationFrame` above doesn't know of.
    let isGone = false;
    onCleanup(() => {
      isGone = true;
      cancelAnimationFrame(frame);
    });
    const start = () =>
      requestAnimationFrame(() => {
        if (isGone) return;
        widen(entering);
        setReady(true);
      });
    // Loaded fonts can change the width of the text, hence the second measurement. `start` stands
    // for both outcomes, so a failure doesn't keep the line from becoming ready.
    document.fonts.ready.then(start, start);
  });

  // A truncated line takes the room it's given and ignores the measurement; before the first one
  // the width is left to the browser.
  const trackWidth = () => {
    if (props.truncate) return "100%";
    const known = width();
    return known === undefined ? "auto" : `${known}px`;
  };

  return (
    <span
      data-component="text-reveal"
      data-ready={isReady()}
      data-swapping={isSwapping()}
      data-truncate={props.truncate ?? false}
      class={props.class}
      role="img"
      aria-label={props.text ?? ""}
      style={{
        "--text-reveal-duration": withUnit(props.duration ?? 450, "ms"),
        "--text-reveal-edge": `${props.edge ?? 17}%`,
        "--text-reveal-travel": withUnit(props.travel ?? 0, "px"),
        "--text-reveal-spring": props.spring ?? "cubic-bezier(0.34, 1.08, 0.64, 1)",
        "--text-reveal-spring-soft": props.springSoft ?? "cubic-bezier(0.34, 1, 0.64, 1)",
      }}
    >
      <span data-slot="text-reveal-track" style={{ width: trackWidth() }}>
        <span ref={entering} data-slot="text-reveal-entering">
          {current() ?? NOTHING}
        </span>
        <span ref={leaving} data-slot="text-reveal-leaving">
          {old() ?? NOTHING}
        </span>
      </span>
    </span>
  );
}
