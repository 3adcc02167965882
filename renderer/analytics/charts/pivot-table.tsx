/*
 * Shows the rows of a source as a cross table with a total at the end of each line. A memo passes
 * the written attributes and the source's data to pivotOf, and the markup lays out and formats the
 * result. The scrolling element serves both an observer, which measures the head cells to set the
 * width of a cover, and the edges shown beside the table.
 */
import { createMemo, createSignal, For, onCleanup } from "solid-js";
import { SidewaysEdges } from "../../tables/sideways-edges";
import { useSource } from "../sources/contexts";
import { formatMetricValue } from "../sources/figures";
import { SourceContent } from "../sources/source-content";
import { headText, keyText, pivotOf } from "./pivot";
import "./pivot-table.css";

/** The totals cover a column that isn't whole beside them: a part of a number would be read as another one. */
function coverCutColumn(scroller: HTMLElement): void {
  // The last head's measured width is taken to include the cover, so the cover's width is
  // remembered from one measurement to the next and added back.
  let covered = 0;
  const observer = new ResizeObserver(() => {
    const heads = [...scroller.querySelectorAll("th")];
    const widths = heads.map((head) => head.getBoundingClientRect().width);
    // pop takes the total's head off the list, so the search below sees only the columns before
    // it. With 500 px, a total of 100 and heads of 150, 120, 120 and 120, room starts at 400 and
    // falls to 250, 130 and 10; the last head doesn't fit, and 10 px are covered.
    let room = scroller.clientWidth - (widths.pop() ?? 0) + covered;
    // The search also does the subtraction: it has to stop at the first column that doesn't fit,
    // so that room is what remains beside the whole ones.
    const cut = widths.find((width) => {
      // Rounding leaves a hair.
      if (width > room + 1) return true;
      room -= width;
      return false;
    });
    // When all columns fit there is nothing to cover. Room can be negative in a very narrow
    // scroller, hence the floor at 0.
    covered = cut ? Math.max(0, Math.floor(room)) : 0;
    scroller.style.setProperty("--covered", `${covered}px`);
  });
  // Watching the table as well catches new columns or longer figures that leave the scroller's
  // size alone. Observing also reports once at the start, which gives the first measurement.
  for (const element of [scroller, ...scroller.children]) observer.observe(element);
  onCleanup(() => observer.disconnect());
}

/** Sums of a source's rows by two of its columns. */
export function MdxPivotTable(props: {
  readonly rows?: string;
  readonly columns?: string;
  readonly values?: string;
  readonly agg?: string;
  readonly format?: string;
}) {
  const source = useSource();
  // An attribute left out becomes an empty name. When a name isn't among the source's columns,
  // pivotOf returns neither rows nor columns.
  const pivot = createMemo(() => {
    const { rows = "", columns = "", values = "", agg } = props;
    return pivotOf({ rows, columns, values, agg }, source.columns(), source.rows());
  });
  // A signal, because the element exists only once the ref has run, and the edges must hear of it
  // then.
  const [scroller, setScroller] = createSignal<HTMLElement>();
  const Amount = (cell: { readonly value: number }) => (
    <span classList={{ "tolvo-table-zero": cell.value === 0 }}>
      {formatMetricValue(cell.value, props.format)}
    </span>
  );
  return (
    <SourceContent source={source}>
      <div class="tolvo-table-container mdx-pivot">
        <div
          class="tolvo-table-scroll"
          ref={(element) => {
            setScroller(element);
            coverCutColumn(element);
          }}
        >
          <table class="tolvo-table">
            <thead>
              <tr>
                <th>{headText(props.rows)}</th>
                <For each={pivot().columns}>
                  {(column) => <th data-align="right">{keyText(column)}</th>}
                </For>
                <th data-align="right">Total</th>
              </tr>
            </thead>
            <tbody>
              <For each={pivot().rows}>
                {({ key, values, total }) => (
                  <tr>
                    <td title={keyText(key)}>{keyText(key)}</td>
                    <For each={values}>
                      {(value) => (
                        <td data-align="right">
                          <Amount value={value} />
                        </td>
                      )}
                    </For>
                    <td data-align="right">{formatMetricValue(total, props.format)}</td>
                  </tr>
                )}
              </For>
            </tbody>
          </table>
        </div>
        <SidewaysEdges scroller={scroller()} />
      </div>
    </SourceContent>
  );
}
