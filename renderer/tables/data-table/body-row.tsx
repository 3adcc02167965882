/*
 * Draws one row of a data table and, while it is open and has children, a second row below with
 * their detail. Which rows are open is the caller's state: a click reports the row's key through
 * `onToggle`, and the row reads the answer back from `expandedKeys`. Rows that can't expand hand
 * the click to `onRowClick` instead.
 */
import { type Accessor, Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { cellContent } from "./cell";
import type { DataTableColumn } from "./columns";
import { ExpandedDetail } from "./expanded-detail";
import type { DataTableExpansion } from "./groups";

interface BodyRowProps<Row extends object, Child extends object> {
  row: Row;
  index: number;
  columns: readonly DataTableColumn<Row>[];
  expansion: DataTableExpansion<Row, Child> | undefined;
  onRowClick: ((row: Row) => void) | undefined;
  rowClass: ((row: Row, index: number) => string | undefined) | undefined;
  /** Of all rows one takes the focus; the arrow keys reach the others. */
  isReachable: boolean;
  /** Told when not all rows are drawn: only then do their numbers say more than their order. */
  isNumbered: boolean;
  /**
   * Adds a filler cell at the end of the row; the detail below must then span one column more.
   */
  hasRest: boolean;
  /**
   * Receives the detail row's element when it is created, with the key of the row it belongs to.
   */
  watchDetail: (element: HTMLElement, key: string) => void;
}

export function BodyRow<Row extends object, Child extends object>(props: BodyRowProps<Row, Child>) {
  // Read once, so Solid doesn't track it: another row object needs another `BodyRow`. The index is
  // read through `props` and may change.
  const { row } = props;
  const key = () => props.expansion?.getKey(row, props.index) ?? "";
  const children = () => props.expansion?.getChildren?.(row) ?? [];
  // The caller's own `canExpand` outranks the children. If it says yes for a row with none, the
  // chevron still turns, but no detail row appears until there are children.
  const canExpand = () => {
    const { expansion } = props;
    return expansion?.canExpand ? expansion.canExpand(row) : children().length > 0;
  };
  const isOpen = () => Boolean(props.expansion?.expandedKeys.has(key()));
  const isClickable = () => props.onRowClick !== undefined || canExpand();

  // A row that can expand toggles and never calls `onRowClick`, even when both are given. The
  // chevron button has no handler of its own: its click bubbles up to the row. Clicks from the
  // keyboard have a `detail` of 0, so a selection elsewhere doesn't block them.
  function use(event: MouseEvent) {
    // Who marks an amount to copy it wants nothing else from the row.
    const isMarking = event.detail > 0 && getSelection()?.type === "Range";
    if (isMarking) return;
    if (canExpand()) props.expansion?.onToggle(key(), row);
    else props.onRowClick?.(row);
  }

  // The head counts as row 1 and indexes start at 0, so the row with index 0 is announced as row
  // 2. Both rows must cover the same columns: with five columns and a filler, the detail row has
  // its narrow first cell and one that spans six.
  return (
    <>
      <tr
        class={props.rowClass?.(row, props.index)}
        data-index={props.index}
        data-clickable={isClickable() ? "true" : undefined}
        data-expanded={isOpen() ? "true" : undefined}
        aria-rowindex={props.isNumbered ? props.index + 2 : undefined}
        tabIndex={isClickable() ? (props.isReachable ? 0 : -1) : undefined}
        onClick={use}
      >
        <Show when={props.expansion}>
          <td class="tolvo-table-expand">
            <Show when={canExpand()}>
              <button type="button" tabIndex={-1} aria-label="Détail" aria-expanded={isOpen()}>
                <OutlineIcon name={isOpen() ? "chevron-down" : "chevron-right"} />
              </button>
            </Show>
          </td>
        </Show>
        {props.columns.map((column) => (
          <td
            class={column.class}
            data-align={column.align}
            data-kept={column.kept}
            data-whole={column.whole}
          >
            {cellContent(column, row)}
          </td>
        ))}
        <Rest when={() => props.hasRest} />
      </tr>
      <Show when={isOpen() && children().length > 0 && props.expansion}>
        {(expansion) => (
          <tr data-detail="true" ref={(element) => props.watchDetail(element, key())}>
            <td class="tolvo-table-expand" />
            <td colSpan={props.columns.length + (props.hasRest ? 1 : 0)}>
              <ExpandedDetail
                childrenRows={children()}
                columns={
                  props.columns as readonly DataTableColumn<object>[] as readonly DataTableColumn<Child>[]
                }
                childColumns={expansion().childColumns}
                layout={expansion().childLayout}
                renderAction={expansion().renderChildAction}
              />
            </td>
          </tr>
        )}
      </Show>
    </>
  );
}

/** Fills the width that the columns leave, so that the lines between rows go on to the edge. */
export const Rest = (props: { when: Accessor<boolean> }) => (
  <Show when={props.when()}>
    <td aria-hidden="true" />
  </Show>
);
