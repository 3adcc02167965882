/*
 * Renders rows as a compact table and folds the middle away when there are too many. One signal
 * holds whether the reader unfolded it; from it and the row count, parts() yields either one block
 * of rows or two. Each block becomes a tbody, and the second opens with the button that unfolds
 * the rest.
 */
import { createSignal, For, Show } from "solid-js";
import { TolvoButton } from "../../kit/button/tolvo-button";

interface FoldedTableProps<Row> {
  readonly columns: readonly {
    readonly label: string;
    readonly align?: "right";
    readonly cell: (row: Row) => string;
  }[];
  readonly rows: readonly Row[];
  /** So many rows at each end stay in sight; a table that is hardly longer is shown whole. */
  readonly ends: readonly [first: number, last: number];
  /** Shown whole up to here. */
  readonly most: number;
  /** "années masquées" */
  readonly hidden: string;
  readonly fold: string;
}

/** A long schedule, of which the middle is seldom looked at. */
export function FoldedTable<Row>(props: FoldedTableProps<Row>) {
  const [isWhole, setWhole] = createSignal(false);
  // Exactly as many rows as most are still shown whole.
  const isLong = () => props.rows.length > props.most;
  const parts = () => {
    const [first, last] = props.ends;
    // With 20 rows, most 12 and ends [3, 2], the blocks hold rows 1 to 3 and 19 to 20, and the
    // button counts 15 hidden. The last count must be at least 1, because slice(-0) returns the
    // whole list.
    return isLong() && !isWhole()
      ? [props.rows.slice(0, first), props.rows.slice(-last)]
      : [props.rows];
  };
  return (
    <Show when={props.rows.length > 0}>
      <table class="tolvo-table" data-density="compact">
        <thead>
          <tr>
            <For each={props.columns}>
              {({ label, align }) => <th data-align={align}>{label}</th>}
            </For>
          </tr>
        </thead>
        <For each={parts()}>
          {(part, index) => (
            <tbody>
              <Show when={index() > 0}>
                <tr>
                  <td colspan={props.columns.length}>
                    <TolvoButton variant="ghost" size="small" onClick={() => setWhole(true)}>
                      ... {props.rows.length - props.ends[0] - props.ends[1]} {props.hidden} ...
                    </TolvoButton>
                  </td>
                </tr>
              </Show>
              <For each={part}>
                {(row) => (
                  <tr>
                    <For each={props.columns}>
                      {({ align, cell }) => <td data-align={align}>{cell(row)}</td>}
                    </For>
                  </tr>
                )}
              </For>
            </tbody>
          )}
        </For>
      </table>
      <Show when={isLong() && isWhole()}>
        <TolvoButton variant="ghost" size="small" onClick={() => setWhole(false)}>
          {props.fold}
        </TolvoButton>
      </Show>
    </Show>
  );
}
