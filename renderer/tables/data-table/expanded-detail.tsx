/*
 * Draws the rows under an open row in one of three forms: inline without a head, a grid with one,
 * or cards whose cells each carry their own label. The active columns and the actions of the drawn
 * rows decide the shared grid template, so head, lines and tracks must agree on the leading action
 * column. Rows come in batches: an extra table body after them raises the limit as it nears the
 * view, until all are drawn.
 */
import {
  type Accessor,
  children,
  createMemo,
  createSignal,
  For,
  type JSX,
  mapArray,
  onCleanup,
  onMount,
  type ParentProps,
  Show,
} from "solid-js";
import { fadeSideways } from "../../kit/scroll-fade";
import { cellOf, hasCellValue } from "../row";
import { cellContent } from "./cell";
import type { DataTableColumn } from "./columns";
import {
  activeDetailColumns,
  detailFlexibleColumnIndex,
  gridDetailGridTemplate,
  inlineDetailGridTemplate,
} from "./detail-columns";
import { DetailLabel } from "./detail-label";
import "./expanded-detail.css";

interface ExpandedDetailProps<Row extends object> {
  childrenRows: readonly Row[];
  columns: readonly DataTableColumn<Row>[];
  childColumns: readonly (readonly DataTableColumn<Row>[])[] | undefined;
  /**
   * Undefined is treated like grid.
   */
  layout: "grid" | "inline" | undefined;
  renderAction: ((row: Row) => JSX.Element) | undefined;
}

/** An account can hold thousands of entries: more are drawn as their end comes into view. */
const LINES_AT_ONCE = 150;

/** Calls back whenever the element comes near the view. */
function MoreLines(props: { onNear: () => void }) {
  let end: HTMLTableSectionElement | undefined;
  // The ref is filled by the time this runs; during setup it is still undefined.
  onMount(() => {
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && props.onNear(),
      { rootMargin: "800px" },
    );
    if (end) observer.observe(end);
    onCleanup(() => observer.disconnect());
  });
  return (
    <tbody ref={end}>
      <tr>
        <td />
      </tr>
    </tbody>
  );
}

/** The rows under an open one. */
export function ExpandedDetail<Row extends object>(props: ExpandedDetailProps<Row>) {
  // With 400 rows the limit goes 150, 300, 450; the slice then holds all 400 and the extra body
  // goes away.
  const [limit, setLimit] = createSignal(LINES_AT_ONCE);
  const isInline = () => props.layout === "inline";
  const columns = createMemo(() =>
    activeDetailColumns(props.columns, props.childColumns, props.childrenRows),
  );
  // mapArray keeps the entry of a row object it already has, so a higher limit renders actions for
  // the added rows alone. The children helper resolves each action once, so hasActions can inspect
  // the same nodes that the line places.
  const lines = createMemo(
    mapArray(
      () => props.childrenRows.slice(0, limit()),
      (row) => ({ row, action: children(() => props.renderAction?.(row)) }),
    ),
  );
  // One action is enough to give every line the extra cell; undefined, null and false count as
  // none. Only drawn lines are asked, so the column may first appear with a later batch.
  const hasActions = createMemo(() =>
    lines().some(({ action }) =>
      action.toArray().some((part) => part !== undefined && part !== null && part !== false),
    ),
  );
  const flexible = createMemo(() => detailFlexibleColumnIndex(columns()));
  // A grid in which no column can give way becomes cards, without head or template.
  const isShared = () => isInline() || flexible() !== undefined;
  const template = () =>
    (isInline() ? inlineDetailGridTemplate : gridDetailGridTemplate)(columns(), hasActions());

  // Marks more cells than the one flexible track: in a grid also those of any other grow or shrink
  // column.
  const canGiveWay = (column: DataTableColumn<Row>, index: number) =>
    index === flexible() || (!isInline() && Boolean(column.grow || column.shrink));

  const Item = (item: ParentProps<{ column: DataTableColumn<Row>; index: number }>) => (
    <td
      class={isInline() ? undefined : item.column.class}
      data-align={item.column.align}
      data-flexible={canGiveWay(item.column, item.index) ? "true" : undefined}
      data-tag={item.column.tag}
    >
      {item.children}
    </td>
  );

  /** In a row of values alone, a missing one leaves its place empty. */
  const renderChildCell = (column: DataTableColumn<Row>, row: Row) =>
    isInline() && !hasCellValue(cellOf(row, column.key)) ? undefined : cellContent(column, row);

  // The action cell stays even where this row has no action, or its values would slide one track
  // over.
  const Line = (line: { row: Row; action: Accessor<JSX.Element> }) => (
    <tr class="tolvo-detail-line">
      <Show when={hasActions()}>
        <td>{line.action()}</td>
      </Show>
      <For each={columns()}>
        {(column, index) => (
          <Item column={column} index={index()}>
            <Show when={!isShared()}>
              <DetailLabel label={column.label} />
            </Show>
            {renderChildCell(column, line.row)}
          </Item>
        )}
      </For>
    </tr>
  );

  return (
    <table
      // Half an amount reads as another one.
      ref={fadeSideways}
      class="tolvo-detail"
      data-last={columns().at(-1)?.key}
      data-layout={isShared() ? (isInline() ? "inline" : "grid") : "cards"}
      style={{ "grid-template-columns": isShared() ? template() : undefined }}
    >
      <Show when={isShared() && !isInline()}>
        <thead>
          <tr class="tolvo-detail-line">
            <Show when={hasActions()}>
              <td />
            </Show>
            <For each={columns()}>
              {(column) => (
                <th scope="col" data-align={column.align} data-tag={column.tag}>
                  <DetailLabel label={column.label} />
                </th>
              )}
            </For>
          </tr>
        </thead>
      </Show>
      <tbody>
        <For each={lines()}>{(line) => <Line {...line} />}</For>
      </tbody>
      <Show when={lines().length < props.childrenRows.length}>
        <MoreLines onNear={() => setLimit(limit() + LINES_AT_ONCE)} />
      </Show>
    </table>
  );
}
