/*
 * Draws a notice with a title, an optional figure and its children, if its condition holds. The
 * figure is resolved against the columns and rows of the surrounding source, when there is one.
 * The same figure decides in holds whether the notice appears and is then formatted behind the
 * title.
 */
import { type ParentProps, Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { Tone } from "../../kit/tone";
import { useOptionalSource } from "../sources/contexts";
import { formatMetricValue, resolveMdxMetricValue } from "../sources/figures";

interface AlertProps {
  readonly level?: string;
  readonly title?: string;
  readonly value?: string;
  readonly format?: string;
  /** "lt:0" */
  readonly when?: string;
}

/**
 * Levels that aren't listed here are drawn as "info".
 */
const tones = new Map<string, Tone>([
  ["danger", "critical"],
  ["warning", "warning"],
  ["success", "success"],
]);

const comparisons = new Map<string, (value: number, limit: number) => boolean>([
  ["lt", (value, limit) => value < limit],
  ["lte", (value, limit) => value <= limit],
  ["gt", (value, limit) => value > limit],
  ["gte", (value, limit) => value >= limit],
  ["eq", (value, limit) => value === limit],
  ["ne", (value, limit) => value !== limit],
]);

/**
 * Without a condition the notice shows. "lt:0" with -5 becomes the numbers -5 and 0, and -5 < 0
 * holds; with 3 it doesn't.
 */
export function holds(condition: string | undefined, value: unknown): boolean {
  if (!condition) return true;
  const [operator = "", limit] = condition.split(":");
  const numbers = [Number(value), Number(limit)] as const;
  // A figure that isn't resolved becomes NaN, as does a missing limit, and hides the notice.
  if (numbers.some(Number.isNaN)) return false;
  // An unknown operator shows the notice, but only once both sides are numbers.
  return comparisons.get(operator.trim())?.(...numbers) ?? true;
}

/** A notice that may wait until a figure asks for it. */
export function MdxAlert(props: ParentProps<AlertProps>) {
  const source = useOptionalSource();
  // A function and not a constant, so that Solid tracks the source's columns and rows where it is
  // called and updates the notice when they change.
  const figure = () => {
    const { value = "" } = props;
    const found = resolveMdxMetricValue({
      value,
      columns: source?.columns(),
      rows: source?.rows(),
    });
    return found.resolved ? found.value : undefined;
  };
  return (
    <Show when={holds(props.when, figure())}>
      <div class="tolvo-canon-alert" data-tone={tones.get(props.level ?? "") ?? "info"}>
        <OutlineIcon name="triangle-alert" />
        <div class="tolvo-canon-alert-body">
          <p class="tolvo-canon-alert-title" data-slot="mdx-alert-title">
            {props.title}
            <Show when={props.value}>
              <span class="tabular-nums">{formatMetricValue(figure(), props.format)}</span>
            </Show>
          </p>
          <div class="tolvo-canon-alert-text">{props.children}</div>
        </div>
      </div>
    </Show>
  );
}
