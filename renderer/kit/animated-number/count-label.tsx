/*
 * Shows counts with their words, such as "2 recherches, 1 liste", with digits that roll. The list
 * renders every item, counted or not, and only switches `data-active` on the items, commas and
 * fallback, so the elements stay in place for the styles to show or hide. Items are kept by
 * position, so a changed count reaches the number already there and makes it roll.
 */
import { Index } from "solid-js";
import { AnimatedNumber } from "./animated-number";
import { labelParts, shownCount } from "./rules";
import "./count-label.css";

interface AnimatedCountLabelProps {
  /**
   * The list passes this through `shownCount`, so the digits and the choice between singular and
   * plural rest on the same whole number.
   */
  count: number;
  /** Both with the place of the count in them: "{{count}} pièce", "{{count}} pièces". */
  one: string;
  other: string;
  class?: string | undefined;
}

function AnimatedCountLabel(props: AnimatedCountLabelProps) {
  // For "{{count}} pièce" and "{{count}} pièces" the stem is " pièce" and the tail "s" at 3; at 1
  // the tail is empty and its slot inactive. Being a function, it follows the props.
  const parts = () => labelParts(props.count, props.one, props.other);
  return (
    <span data-component="tool-count-label" class={props.class}>
      <span data-slot="tool-count-label-before">{parts().before}</span>
      <AnimatedNumber value={props.count} />
      <span data-slot="tool-count-label-word">
        <span data-slot="tool-count-label-stem">{parts().stem}</span>
        <span data-slot="tool-count-label-suffix" data-active={parts().tail !== ""}>
          <span data-slot="tool-count-label-suffix-inner">{parts().tail}</span>
        </span>
      </span>
    </span>
  );
}

interface CountItem {
  key: string;
  count: number;
  one: string;
  other: string;
}

interface AnimatedCountListProps {
  items: CountItem[];
  /** Stands there while no item counts anything. */
  fallback?: string | undefined;
  class?: string | undefined;
}

export function AnimatedCountList(props: AnimatedCountListProps) {
  const isShown = (item: CountItem) => item.count > 0;
  // Empty as soon as one item counts. This decides only the mark: the words of the fallback are
  // rendered either way.
  const fallback = () => (props.items.some(isShown) ? "" : (props.fallback ?? ""));
  return (
    <span data-component="tool-count-summary" class={props.class}>
      <span data-slot="tool-count-summary-empty" data-active={fallback() !== ""}>
        <span data-slot="tool-count-summary-empty-inner">{props.fallback}</span>
      </span>
      <Index each={props.items}>
        {(item, index) => (
          <>
            <span
              data-slot="tool-count-summary-prefix"
              data-active={isShown(item()) && props.items.slice(0, index).some(isShown)}
            >
              ,
            </span>
            <span data-slot="tool-count-summary-item" data-active={isShown(item())}>
              <span data-slot="tool-count-summary-item-inner">
                <AnimatedCountLabel
                  one={item().one}
                  other={item().other}
                  count={shownCount(item().count)}
                />
              </span>
            </span>
          </>
        )}
      </Index>
    </span>
  );
}
