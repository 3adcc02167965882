/*
 * Lays out rows and columns as a table and leaves the content of each cell to the caller. It never
 * changes the rows: a click reports a position through onRemove, and the caller passes a new
 * array. Giving onRemove adds one column to head, body and foot alike, which keeps them aligned.
 * Rows are tied to their position and columns to their objects, so a new column object means new
 * cells.
 */
import { type Accessor, For, Index, type JSX, Show } from "solid-js";
import { TolvoIconButton } from "../button/tolvo-icon-button";
import { classNames } from "../classes";
import { RequiredMark } from "./section";
import "./section.css";

/**
 * Callers may extend this with fields of their own; renderCell and renderFooter get their type
 * back.
 */
interface SectionColumn {
  /**
   * For the caller to tell columns apart in renderCell; the table doesn't read it.
   */
  key: string;
  label: string;
  required?: boolean | undefined;
  align?: "left" | "right" | undefined;
  width?: string | undefined;
}

interface SectionFlexTableProps<Column extends SectionColumn, Row> {
  columns: readonly Column[];
  rows: readonly Row[];
  /**
   * Runs once per place, not once per change. The row must therefore be read by calling it within
   * the JSX, where Solid follows it; a value taken out beforehand would go stale. The position
   * counts from 0.
   */
  renderCell: (column: Column, row: Accessor<Row>, position: number) => JSX.Element;
  /** So many rows stay, whatever the user takes out. */
  minRows?: number | undefined;
  /**
   * Left out, it takes the whole column of buttons with it.
   */
  onRemove?: ((position: number) => void) | undefined;
  /** Rows that nobody takes out. */
  isFixed?: ((row: Row) => boolean) | undefined;
  /** What is wrong with a row, said below it. */
  rowMessages?: ((position: number) => readonly string[]) | undefined;
  /**
   * Called for each column. Show passes it on as an accessor, hence the two calls in a row below.
   */
  renderFooter?: ((column: Column) => JSX.Element) | undefined;
  headerClass?: string | undefined;
}

/** A small table inside a section, whose rows can be taken out. */
export function SectionFlexTable<Column extends SectionColumn, Row>(
  props: SectionFlexTableProps<Column, Row>,
) {
  // Fixed rows count too. With minRows at 2, three rows offer their buttons and two offer none;
  // without it, even the last row can go.
  const isRemovable = () => props.rows.length > (props.minRows ?? 0);
  // Taking out the first of three rows gives the first two places new values and drops the
  // elements of the third. State kept inside a cell's elements thus stays with the place, not with
  // the row. Each message that isn't empty adds a table row of its own below, as wide as the
  // columns and the one for the buttons.
  return (
    <table class="tolvo-table tolvo-section-flex-table">
      <thead>
        <tr class={classNames("tolvo-section-flex-table-head", props.headerClass)}>
          <For each={props.columns}>
            {(column) => (
              <th data-align={column.align} style={column.width ? { width: column.width } : {}}>
                {column.label}
                <Show when={column.required}>
                  <RequiredMark />
                </Show>
              </th>
            )}
          </For>
          <Show when={props.onRemove}>
            <th class="tolvo-section-flex-table-remove-head" />
          </Show>
        </tr>
      </thead>
      <tbody>
        {/* By place: who types in a cell stays in it while the row changes. */}
        <Index each={props.rows}>
          {(row, position) => (
            <>
              <tr>
                <For each={props.columns}>
                  {(column) => (
                    <td class="tolvo-section-flex-table-cell" data-align={column.align}>
                      {props.renderCell(column, row, position)}
                    </td>
                  )}
                </For>
                <Show when={props.onRemove}>
                  <td class="tolvo-section-flex-table-remove-cell">
                    <Show when={isRemovable() && !props.isFixed?.(row())}>
                      <TolvoIconButton
                        icon="x"
                        class="tolvo-section-flex-table-remove"
                        aria-label={`Supprimer la ligne ${position + 1}`}
                        onClick={() => props.onRemove?.(position)}
                      />
                    </Show>
                  </td>
                </Show>
              </tr>
              <For each={props.rowMessages?.(position).filter(Boolean)}>
                {(message) => (
                  <tr>
                    <td
                      class="tolvo-canon-message"
                      data-tone="critical"
                      colSpan={props.columns.length + 1}
                    >
                      {message}
                    </td>
                  </tr>
                )}
              </For>
            </>
          )}
        </Index>
      </tbody>
      <Show when={props.renderFooter}>
        {(footer) => (
          <tfoot>
            <tr class="tolvo-section-flex-table-foot">
              <For each={props.columns}>
                {(column) => <td data-align={column.align}>{footer()(column)}</td>}
              </For>
              <Show when={props.onRemove}>
                <td />
              </Show>
            </tr>
          </tfoot>
        )}
      </Show>
    </table>
  );
}
