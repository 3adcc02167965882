import { createMemo, createSignal, For } from "solid-js";
import { SidewaysEdges } from "../../tables/sideways-edges";
import { useSource } from "../sources/contexts";
import { formatMetricValue } from "../sources/figures";
import { SourceContent } from "../sources/source-content";
import { headText, keyText, pivotOf } from "./pivot";
import "./pivot-table.css";

/** Sums of a source's rows by two of its columns. */
export function MdxPivotTable(props: {
  readonly rows?: string;
  readonly columns?: string;
  readonly values?: string;
  readonly agg?: string;
  readonly format?: string;
}) {
  const source = useSource();
  const pivot = createMemo(() => {
    const { rows = "", columns = "", values = "", agg } = props;
    return pivotOf({ rows, columns, values, agg }, source.columns(), source.rows());
  });
  const [scroller, setScroller] = createSignal<HTMLElement>();
  const Amount = (cell: { readonly value: number }) => (
    <span classList={{ "tolvo-table-zero": cell.value === 0 }}>
      {formatMetricValue(cell.value, props.format)}
    </span>
  );
  return (
    <SourceContent source={source}>
      <div class="tolvo-table-container mdx-pivot">
        <div class="tolvo-table-scroll" ref={setScroller}>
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
