/*
 * Draws one figure with its label and, where there is something to compare with, its change since
 * another figure. Both are looked up in the columns and rows of the source around the tag, which
 * may be absent. What is derived from them is a function, so the cell follows when rows arrive or
 * filters change.
 */
import { Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { resolveIcon } from "../../kit/icons/outline-icons";
import { hasCellValue } from "../../tables/row";
import { useOptionalSource } from "../sources/contexts";
import {
  formatMetricValue,
  resolveMdxMetricValue,
  toneOfFigure,
  toneStyle,
} from "../sources/figures";

interface MetricProps {
  /** The column whose first value is the figure. */
  readonly value?: string;
  readonly label?: string;
  readonly format?: string;
  readonly color?: string;
  readonly row?: string;
  readonly col?: string;
  readonly icon?: string;
  readonly compareValue?: string;
  readonly compareLabel?: string;
  readonly deltaFormat?: string;
}

/** One figure of its source, with how it has moved. */
export function MdxMetric(props: MetricProps) {
  const source = useOptionalSource();
  // The main figure is looked up with its row and col, the compared one by its name alone.
  const find = (value = "", place: Pick<MetricProps, "row" | "col"> = {}) =>
    resolveMdxMetricValue({ value, ...place, columns: source?.columns(), rows: source?.rows() });
  const figure = () => find(props.value, { row: props.row, col: props.col });
  const delta = () => {
    const { compareValue, format, deltaFormat } = props;
    const [now, before] = [figure(), find(compareValue)];
    // In its first year a company has nothing to compare with.
    if (!compareValue || !now.resolved || !hasCellValue(before.value)) return undefined;
    // Figures that come as text count too: "12.5" becomes 12.5. Words become NaN, and then no
    // change is shown.
    const [value, base] = [Number(now.value), Number(before.value)];
    if (Number.isNaN(value) || Number.isNaN(base)) return undefined;
    // With 120 now and 100 before, the change is 20, and its text starts with a "+".
    return { change: value - base, text: changeText(value - base, base, format, deltaFormat) };
  };
  return (
    <div class="tolvo-canon-statstrip-cell" data-slot="mdx-metric">
      <span class="tolvo-canon-statstrip-label">
        <Show when={resolveIcon(props.icon)}>{(name) => <OutlineIcon name={name()} />}</Show>
        {props.label}
      </span>
      <span
        class="tolvo-canon-statstrip-value"
        data-empty={!figure().resolved}
        style={figure().resolved ? toneStyle(toneOfFigure(props.color, figure().value)) : undefined}
      >
        {formatMetricValue(figure().value, props.format)}
      </span>
      <Show when={delta()}>
        {(told) => (
          <span class="tolvo-canon-statstrip-delta">
            <span style={toneStyle(toneOfChange(told().change, props.color))}>{told().text}</span>
            {props.compareLabel}
          </span>
        )}
      </Show>
    </div>
  );
}

/** Costs that fall are no alarm: their figure is "neutral". */
const toneOfChange = (change: number, color: string | undefined) =>
  change === 0 || color === "neutral" ? undefined : change > 0 ? "success" : "critical";

/**
 * Only a rise needs a sign written, as a negative number brings its own. The percentage is taken
 * of the base's absolute value so that it keeps the direction of the change: from -100 to -50 the
 * change is 50, and 50 / 100 gives +0.5, where dividing by -100 would show a fall. A base of 0 is
 * never divided by.
 */
function changeText(change: number, base: number, format?: string, deltaFormat?: string): string {
  const sign = change > 0 ? "+" : "";
  if (deltaFormat !== "percent") return `${sign}${formatMetricValue(change, format)}`;
  return `${sign}${base === 0 ? "n/a" : formatMetricValue(change / Math.abs(base), "percent")}`;
}
