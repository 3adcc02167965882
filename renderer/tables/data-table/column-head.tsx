/*
 * Draws the head of one column, with its label, sort button, filter and the handle that resizes
 * it. Sorting and filtering go up through callbacks and come back as `order` and `filter`, while
 * widths live in the `widths` object, which handle and keys both change. A click on the head
 * sorts, so the handle must keep its own events from getting there.
 */
import { createSignal, For, Show } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { TolvoColumnFilter } from "../filters/column-filter";
import type { ColumnFilterValue } from "../filters/filters";
import { cellOf } from "../row";
import { type ColumnShape, labelLines } from "./columns";
import type { ColumnWidths } from "./use-column-widths";

interface ColumnHeadProps {
  column: ColumnShape;
  /**
   * The column's place in `widths`, by which it is read, resized and fitted.
   */
  index: number;
  widths: ColumnWidths;
  /** Set while the rows are sorted by this column. */
  order: "asc" | "desc" | undefined;
  onSort: ((key: string) => void) | undefined;
  filter: ColumnFilterValue | undefined;
  onFilter: ((key: string, value: ColumnFilterValue | undefined) => void) | undefined;
  /**
   * Their cells in this column are handed to the filter as its `dataValues`.
   */
  rows: readonly object[];
}

const directions = { asc: "ascending", desc: "descending" } as const;

/** The edge of a column: pulled it sets the width, pressed twice it fits the content. */
function ResizeHandle(props: { index: number; widths: ColumnWidths }) {
  const [isResizing, setIsResizing] = createSignal(false);
  const stop = (event: Event) => event.stopPropagation();
  // Set only during a drag, so that a pointer merely passing over the handle changes nothing.
  let resize: ((moved: number) => void) | undefined;
  let startX = 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys do the same on the column head
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys do the same on the column head
    <span
      class="tolvo-table-resize"
      data-resizing={isResizing() ? "true" : undefined}
      onPointerDown={(event) => {
        event.stopPropagation();
        // Only the main button resizes.
        if (event.button !== 0) return;
        // The press would select text, and the release would sort the column it ends on.
        event.preventDefault();
        // Moves keep arriving here after the pointer has left the narrow handle. Release and
        // cancellation both end the capture, so `onLostPointerCapture` is the one place that ends
        // a drag.
        event.currentTarget.setPointerCapture(event.pointerId);
        // Moves are measured from here, not from the last event: pressed at 200, a pointer at 215
        // and then at 230 passes 15 and then 30.
        startX = event.clientX;
        resize = props.widths.startResize(props.index);
        setIsResizing(true);
      }}
      onPointerMove={(event) => resize?.(event.clientX - startX)}
      onLostPointerCapture={() => {
        resize = undefined;
        setIsResizing(false);
      }}
      onClick={stop}
      onDblClick={(event) => {
        event.stopPropagation();
        props.widths.autoFitColumn(props.index);
      }}
    />
  );
}

export function ColumnHead(props: ColumnHeadProps) {
  const isSortable = () => props.column.sortable !== false && props.onSort !== undefined;
  // A fitted width outranks the declared one: 180 fitted and 120 declared give "180px". A growing
  // column asks for the whole width only when it has neither.
  const width = () => {
    const fitted = props.widths.widths()[props.index];
    if (fitted !== undefined) return `${fitted}px`;
    if (props.column.width !== undefined) return `${props.column.width}px`;
    return props.column.grow ? "100%" : undefined;
  };
  function onKeyDown(event: KeyboardEvent) {
    // Arrows without Shift are left to whoever else handles them.
    if (!event.shiftKey || (event.key !== "ArrowLeft" && event.key !== "ArrowRight")) return;
    event.preventDefault();
    props.widths.resizeByKey(props.index, event.key === "ArrowLeft" ? -1 : 1);
  }
  // A component rather than a shared element, since Solid's JSX makes real nodes and each branch
  // below needs its own. The space between the lines keeps their words apart in the text of the
  // head.
  const Label = () => (
    <span data-label="">
      <For each={labelLines(props.column.label)}>
        {(line, index) => (
          <>
            {index() > 0 && " "}
            <span>{line}</span>
          </>
        )}
      </For>
    </span>
  );
  // The click handler sits on the cell, so the whole head sorts and the button's clicks, from keys
  // too, reach it by bubbling. The filter may answer null, which is passed on as undefined, the
  // value for no filter.
  return (
    <th
      scope="col"
      // Without the name of its filter, which voices would say with each cell.
      aria-label={props.column.label || undefined}
      data-column={props.column.key}
      data-align={props.column.align}
      data-kept={props.column.kept}
      aria-sort={props.order && directions[props.order]}
      style={{ width: width() }}
      onClick={() => isSortable() && props.onSort?.(props.column.key)}
      onKeyDown={onKeyDown}
    >
      <div class="tolvo-table-head">
        <Show when={isSortable()} fallback={<Label />}>
          <button type="button" class="tolvo-table-sort">
            <Label />
            <Show when={props.order}>
              {(order) => <OutlineIcon name={order() === "asc" ? "chevron-up" : "chevron-down"} />}
            </Show>
          </button>
        </Show>
        <Show when={props.onFilter && props.column.filter}>
          {(config) => (
            <TolvoColumnFilter
              label={props.column.label}
              config={config()}
              value={props.filter}
              onChange={(value) => props.onFilter?.(props.column.key, value ?? undefined)}
              dataValues={props.rows.map((row) => cellOf(row, props.column.key))}
            />
          )}
        </Show>
      </div>
      <ResizeHandle index={props.index} widths={props.widths} />
    </th>
  );
}
