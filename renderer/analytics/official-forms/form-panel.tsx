/*
 * Draws one panel of the form as an HTML table: its heads, then headings and lines, with a line
 * followed by one more row for each label among its parts. The panel's width is the number of
 * columns beside the label, and it is handed down so that the rows can fill it, with a label cell
 * before and a margin cell after. Lines take their ids from FootnotesCtx, the same source that
 * links in labels use. Boxes in columns are left to FormCellBox.
 */
import { createMemo, For, Match, Show, Switch, useContext } from "solid-js";
import { columnLabel } from "../../../platform/accounting/records/form-columns";
import { groupBy } from "../../foundation/values";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { BoxCode } from "./box-code";
import { FormCellBox } from "./form-cell";
import { FootnotesCtx, FormLabel } from "./form-label";
import { cleanLabel, ownFootnote } from "./labels";
import type { FormPanel, PanelHead } from "./panels";
import { columnsOf, type FormHeading, type FormLine } from "./rows";

interface Look {
  readonly showsBoxes: boolean;
  /**
   * Without amounts the boxes can still show their codes, but each amount is drawn as a dash.
   */
  readonly hasAmounts: boolean;
}

/** Titles, columns and lines of one table of the form. */
export function FormPanelTable(props: { readonly panel: FormPanel } & Look) {
  const columns = () => (props.panel.block.kind === "table" ? props.panel.block.columns : []);
  const rows = () => {
    const { block } = props.panel;
    // Footnotes hold lines only, so subheadings appear in tables alone.
    return block.kind === "table" ? block.rows : block.lines;
  };
  const kind = () => {
    if (props.panel.block.kind === "footnotes") return "footnotes";
    const hasTexts = rows().some((row) => row.kind === "line" && row.textField);
    // "texts" needs a table without columns and at least one line with a text field. A table of
    // bare labels counts as "amounts" and has a width of 0.
    return columns().length === 0 && hasTexts ? "texts" : "amounts";
  };
  /** Footnotes have their amounts in one column, whatever they are amounts of. */
  const width = () => (kind() === "amounts" ? columns().length : 1);
  // A row has to add up to width + 2 columns: the label, the amounts and the margin. Three amount
  // columns make five in all, and a title across the table spans four of them.
  return (
    <table data-form-panel={kind()} style={{ "--columns": width() }}>
      <colgroup>
        <col data-form-label-column />
        <For each={Array.from({ length: width() })}>{() => <col data-form-amount-column />}</For>
        <col data-form-margin />
      </colgroup>
      <Show when={props.panel.heads.length > 0}>
        <thead>
          <For each={props.panel.heads}>{(head) => <Head head={head} width={width()} />}</For>
        </thead>
      </Show>
      <tbody>
        <For each={rows()}>
          {(row) => (
            <Show
              when={row.kind === "line" && row}
              fallback={<Subheading heading={row as FormHeading} width={width()} />}
            >
              {(line) => (
                <Line
                  line={line()}
                  columns={kind() === "footnotes" ? columnsOf(line()).slice(0, 1) : columns()}
                  width={width()}
                  showsBoxes={props.showsBoxes}
                  hasAmounts={props.hasAmounts}
                />
              )}
            </Show>
          )}
        </For>
      </tbody>
    </table>
  );
}

function Head(props: { readonly head: PanelHead; readonly width: number }) {
  // Groups with their spans win over plain columns. A head with neither has no cells, and its
  // title then spans the label and all columns.
  const cells = () =>
    props.head.spans ??
    props.head.columns?.map((column) => ({ label: columnLabel(column), span: 1 }));
  // A head without a title is marked as depth 2, and a depth below 0 as 0, while --level takes the
  // title's depth as it is.
  return (
    <tr
      data-form-section-row={props.head.title?.label}
      data-form-section-depth={Math.max(0, props.head.title?.depth ?? 2)}
      style={{ "--level": props.head.title?.depth }}
    >
      <Show when={props.head.title} fallback={<td />}>
        {(title) => (
          <th data-form-section-title={title().label} colSpan={cells() ? 1 : props.width + 1}>
            <FormLabel label={title().label} />
          </th>
        )}
      </Show>
      <For each={cells()}>
        {({ label, span }) => (
          <th data-form-column-head scope="col" colSpan={span}>
            {label}
          </th>
        )}
      </For>
      <td />
    </tr>
  );
}

/** A title between the lines of a table: its columns go on. */
const Subheading = (props: { readonly heading: FormHeading; readonly width: number }) => (
  <tr
    data-form-section-row={props.heading.label}
    data-form-section-depth={Math.max(1, props.heading.depth)}
    style={{ "--level": props.heading.depth }}
  >
    <th data-form-section-title={props.heading.label}>
      <FormLabel label={props.heading.label} />
    </th>
    <For each={Array.from({ length: props.width })}>
      {() => <td data-form-section-column-continuation />}
    </For>
    <td />
  </tr>
);

interface LineProps extends Look {
  readonly line: FormLine;
  /**
   * The columns of the table, or for a footnote the first column it has an amount in; empty where
   * there is none.
   */
  readonly columns: readonly string[];
  /**
   * Columns of the whole table beside the label, never fewer than those of this line.
   */
  readonly width: number;
}

function Line(props: LineProps) {
  const footnotes = useContext(FootnotesCtx);
  const number = () => props.line.footnote;
  const anchor = () => {
    // Only a line with a footnote number gets an id. It has to come from the same anchorOf that
    // FormLabel uses, or the links would find no element to scroll to.
    const own = number();
    return own && footnotes().anchorOf(own);
  };
  /** A box that spans several columns tells its code once. */
  const codes = createMemo(() => {
    // indexOf finds the first box with a given code, so repeats become null: 08, 08, 09 gives 08,
    // null, 09. FormCellBox still reads the repeated code from the cell when it names the box to
    // copy.
    const all = props.columns.map((column) => props.line.cells[column]?.code ?? null);
    return all.map((code, index) =>
      props.showsBoxes && all.indexOf(code) === index ? code : null,
    );
  });
  /** Cells of one label stand on one line. */
  const parts = createMemo(() => {
    // Parts in columns that are not drawn are left out; for a footnote these are the ones outside
    // its first column. Grouping goes by the cleaned label, so labels that differ only in what
    // cleanLabel removes share one row.
    const shown = props.line.parts.filter(({ column }) => props.columns.includes(column));
    return [...groupBy(shown, ({ label }) => cleanLabel(label))];
  });
  /** Totals that the user gives are lines like others. */
  const isSum = () =>
    /\btotal\b/i.test(props.line.label) &&
    !Object.values(props.line.cells).some(({ isToReport }) => isToReport);
  /** A cross or a sentence has the whole width. */
  const isAlone = () => columnsOf(props.line).length === 0 && !props.line.textField;
  // Empty cells that bring a row up to the width; none where its columns fill it already.
  const missing = () => Array.from({ length: props.width - props.columns.length });
  // The main row has three shapes. A line that stands alone lets its label span the columns; a
  // text field in a table without columns gets a single cell; otherwise there is a box for each
  // column. In a table with columns, a text is written behind the label instead.
  return (
    <>
      <tr
        id={anchor()}
        data-form-total={isSum() || undefined}
        style={{ "--level": props.line.sectionDepth + 1 }}
      >
        <th scope="row" colSpan={isAlone() ? props.width + 1 : 1}>
          <Show when={props.showsBoxes && props.line.checkbox}>
            {(box) => (
              <OutlineIcon
                name={box().amount ? "square-check" : "square"}
                size={14}
                role="img"
                aria-hidden="false"
                aria-label={box().amount ? "Case cochée" : "Case non cochée"}
                data-form-checkbox={box().amount ? "checked" : ""}
              />
            )}
          </Show>
          <Show when={number() && ownFootnote(props.line.label) === undefined}>
            <span data-form-footnote>({number()}) </span>
          </Show>
          <FormLabel label={props.line.label} own={number()} />
          <Show when={props.showsBoxes && props.line.checkbox?.code}>
            {(code) => <BoxCode code={code()} />}
          </Show>
          <Show when={props.columns.length > 0 && props.line.textField?.text}>
            {(text) => <span data-form-text-value> {text()}</span>}
          </Show>
        </th>
        <Switch>
          <Match when={isAlone()}>{null}</Match>
          <Match when={props.columns.length === 0 && props.line.textField}>
            {(field) => (
              <td data-form-text-value-cell>
                <Show when={props.showsBoxes && field().code}>
                  {(code) => <BoxCode code={code()} />}
                </Show>
                <span data-form-text-value>{field().text?.trim()}</span>
              </td>
            )}
          </Match>
          <Match when={true}>
            <For each={props.columns}>
              {(column, index) => (
                <FormCellBox
                  cell={props.line.cells[column]}
                  column={column}
                  label={cleanLabel(props.line.label)}
                  code={codes()[index()] ?? null}
                  showsBoxes={props.showsBoxes}
                  hasAmounts={props.hasAmounts}
                />
              )}
            </For>
            <For each={missing()}>{() => <td />}</For>
          </Match>
        </Switch>
        <td />
      </tr>
      <For each={parts()}>
        {([label, cells]) => (
          <tr data-form-inline-sub-row style={{ "--level": props.line.sectionDepth + 2 }}>
            <th scope="row" data-form-inline-sub-label>
              {label}
            </th>
            <For each={props.columns}>
              {(column) => {
                // Where two parts with the same label share a column, the last one is shown.
                const part = cells.findLast((cell) => cell.column === column);
                // The code comes straight from the part, without the check for repeats made for
                // the main row, so one code can appear in several boxes here.
                return (
                  <Show when={part} fallback={<td data-form-inline-sub-empty-amount-cell />}>
                    <FormCellBox
                      cell={part}
                      column={column}
                      label={label}
                      code={props.showsBoxes ? (part?.code ?? null) : null}
                      showsBoxes={props.showsBoxes}
                      hasAmounts={props.hasAmounts}
                    />
                  </Show>
                );
              }}
            </For>
            <For each={missing()}>{() => <td />}</For>
            <td />
          </tr>
        )}
      </For>
    </>
  );
}
