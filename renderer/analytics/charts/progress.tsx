import { useSource } from "../sources/contexts";
import { formatMetricValue } from "../sources/figures";
import "./progress.css";

/** How far a figure is on its way to another one. */
export function MdxProgress(props: {
  /** A column of the source's first row, or a number. */
  readonly value?: string;
  readonly max?: string;
  readonly label?: string;
  readonly format?: string;
}) {
  const source = useSource();
  function read(written: string | undefined, fallback: number): number {
    if (!written) return fallback;
    const column = source.columns().indexOf(written);
    const [first] = source.rows();
    const number = Number(column < 0 ? written : first ? first[column] : fallback);
    return Number.isNaN(number) ? fallback : number;
  }
  const value = () => read(props.value, 0);
  const most = () => Math.max(1, read(props.max, 100));
  // Before they were read, and when they can't be, no figure is 0.
  const told = () => (source.columns().length > 0 ? value() : undefined);
  const share = () => Math.min(100, Math.max(0, (value() / most()) * 100));
  return (
    <div class="tolvo-canon-card mdx-progress">
      <span>{props.label || props.value}</span>
      <span class="tabular-nums">{formatMetricValue(told(), props.format)}</span>
      <div
        role="progressbar"
        aria-label={props.label || props.value}
        aria-valuenow={Math.round(share())}
        style={{ "--share": `${share()}%` }}
      />
    </div>
  );
}
