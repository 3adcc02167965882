/*
 * Shows a title whose words change when an action ends, and animates the change. `prefix` finds
 * the start that both texts share, which stays outside the animated box; only the tail is
 * replaced, widened or narrowed, and faded in.
 */
import { createEffect, createSignal, on, Show } from "solid-js";
import { prefersReducedMotion } from "../../kit/reduced-motion";
import { TextShimmer } from "../../kit/text-shimmer/text-shimmer";

const WIDTH_MS = 480;
const FADE_MS = 240;
const EASING = "cubic-bezier(0.22, 1, 0.36, 1)";

interface ToolStatusTitleProps {
  active: boolean;
  activeText: string;
  doneText: string;
  /** Lets the beginning that both texts share stand still. */
  split?: boolean | undefined;
}

/**
 * Compares whole code points, so a surrogate pair is never cut in two. "Exploring" and "Explored"
 * give "Explor"; if `a` runs out first, all of it is returned.
 */
function sharedStart(a: string, b: string): string {
  const others = [...b];
  const end = [...a].findIndex((sign, index) => sign !== others[index]);
  return [...a].slice(0, end < 0 ? undefined : end).join("");
}

/** Says what is being done, then what was: the new words glide into the place of the old. */
export function ToolStatusTitle(props: ToolStatusTitleProps) {
  // A single letter isn't worth splitting off, and a whole text would leave one of the tails
  // empty; both cases swap the full text.
  const prefix = () => {
    const shared = props.split === false ? "" : sharedStart(props.activeText, props.doneText);
    const isWhole = shared === props.activeText || shared === props.doneText;
    return shared.length < 2 || isWhole ? "" : shared;
  };
  const text = () => (props.active ? props.activeText : props.doneText);
  const [box, setBox] = createSignal<HTMLElement>();
  // The width last measured, from which the next animation starts.
  let width = 0;

  createEffect(
    on(text, (_, before) => {
      const element = box();
      if (!element) return;
      // The old width must be taken before it is overwritten. The first run only measures, as
      // there is no earlier text to glide from.
      const from = width;
      width = element.scrollWidth;
      if (before === undefined || prefersReducedMotion()) return;
      element.animate([{ width: `${from}px` }, { width: `${width}px` }], {
        duration: WIDTH_MS,
        easing: EASING,
      });
      element.animate([{ opacity: 0 }, { opacity: 1 }], { duration: FADE_MS });
    }),
  );

  return (
    <span
      data-component="tool-status-title"
      data-active={props.active}
      data-mode={prefix() ? "suffix" : "swap"}
      role="img"
      aria-label={text()}
    >
      <Show when={prefix()}>
        <TextShimmer text={prefix()} active={props.active} />
      </Show>
      <span ref={setBox} data-slot="tool-status-title-tail">
        <TextShimmer
          text={text().slice(prefix().length)}
          active={props.active}
          offset={[...prefix()].length}
        />
      </span>
    </span>
  );
}
