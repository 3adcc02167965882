import {
  type Accessor,
  createEffect,
  createMemo,
  createSignal,
  on,
  onCleanup,
  untrack,
} from "solid-js";
import { cellOf } from "../row";
import {
  DEFAULT_COLUMN_WIDTH,
  fitColumnWidthsWithLocks,
  GROUP_COLUMN_WIDTH,
  isDateColumn,
  isNumericColumn,
  longestAmount,
  type Measures,
  minColumnWidth,
  readableColumnWidth,
  spreadWidths,
  sumWidths,
  widthsInSight,
} from "./column-widths";
import type { ColumnShape } from "./columns";

/** Less than this is what rounding left over. */
const ROUNDING = 8;
/** A press of Shift and an arrow key. */
const KEY_STEP = 16;
const SIGN_WIDTH = 8;
/** What a cell gives up at each side in a table whose columns hardly fit. */
const TIGHTER = 5;

/** Everything that new widths are measured for; new rows aren't. */
const signature = (columns: readonly ColumnShape[], hasExpansion: boolean) =>
  JSON.stringify([
    hasExpansion,
    ...columns.map(({ key, label, width, grow, tag, align, filter }) => [
      key,
      label,
      width,
      grow,
      tag,
      align,
      filter?.type,
    ]),
  ]);

/** What the content of a cell needs; the label of a column head is cut on its own. */
function neededWidth(cell: HTMLElement): number {
  const label = cell.querySelector<HTMLElement>("[data-label]");
  return cell.scrollWidth + (label ? label.scrollWidth - label.clientWidth : 0) + 1;
}

/** In parts of a pixel: a hair too little shows "…" in place of a figure. */
function isCut(cell: HTMLElement): boolean {
  const { overflowX, paddingLeft, paddingRight } = getComputedStyle(cell);
  if (overflowX === "visible") return false;
  const content = document.createRange();
  content.selectNodeContents(cell);
  const sides = Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight);
  const room = cell.getBoundingClientRect().width - sides;
  return content.getBoundingClientRect().width > room + 0.05;
}

/** The cells with the most signs in each column: only these may be cut, and to look at all takes a while. */
function longest(cells: readonly HTMLElement[]): readonly HTMLElement[] {
  const most = new Map<number, number>();
  const signsOf = (cell: HTMLElement) => cell.textContent?.length ?? 0;
  const place = (cell: HTMLElement) => (cell instanceof HTMLTableCellElement ? cell.cellIndex : 0);
  for (const cell of cells) {
    most.set(place(cell), Math.max(most.get(place(cell)) ?? 0, signsOf(cell)));
  }
  return cells.filter((cell) => signsOf(cell) === most.get(place(cell)));
}

const nothing: Measures = { wanted: [], needed: [], signs: [] };

function measureHeads(scroller: HTMLElement) {
  const heads = [...scroller.querySelectorAll<HTMLElement>("th[data-column]")];
  // Rounded up: a hair less would cut the last sign.
  const widths = () => heads.map((head) => Math.ceil(head.getBoundingClientRect().width));
  const table = scroller.querySelector("table");
  const sized = table ? [table, ...heads] : heads;
  const before = sized.map(({ style }) => style.width);
  for (const { style } of heads) if (style.width === "100%") style.width = "";
  if (table) table.style.width = "max-content";
  const wanted = widths();
  for (const { style } of sized) style.width = "0";
  const needed = widths();
  for (const [index, { style }] of sized.entries()) style.width = before[index] ?? "";
  return { wanted, needed };
}

/** Measures the columns once, fits them into the table, and keeps the widths that the user set. */
export function useColumnWidths(options: {
  scroller: Accessor<HTMLElement | undefined>;
  columns: Accessor<readonly ColumnShape[]>;
  hasExpansion: Accessor<boolean>;
  rows: Accessor<readonly object[]>;
  /** Those of all pages, unless others are still to come. */
  allRows: Accessor<readonly object[] | undefined>;
}) {
  const { scroller } = options;
  const [measures, setMeasures] = createSignal(nothing);
  const isMeasured = () => measures().wanted.length > 0;
  const described = createMemo(() => {
    const rows = options.allRows();
    const { needed, signs } = measures();
    return options.columns().map((column, index) => {
      const width = needed[index];
      const isWhole = column.tag || column.whole || isDateColumn(column) || isNumericColumn(column);
      if (!rows || width === undefined || !isWhole) return column;
      // Longer ones may come into sight later, and none may be cut.
      const more = longestAmount(rows, column.key) - (signs[index] ?? 0);
      return { ...column, needed: width + SIGN_WIDTH * Math.max(0, more) };
    });
  });
  const [locks, setLocks] = createSignal<ReadonlyMap<number, number>>(new Map());
  const [containerWidth, setContainerWidth] = createSignal(0);
  const reserved = () => (options.hasExpansion() ? GROUP_COLUMN_WIDTH : 0);
  const available = () => containerWidth() - reserved();
  const readable = (columns: readonly ColumnShape[]) =>
    columns.map((column, index) => readableColumnWidth(column, measures().wanted[index] ?? 0));
  /** Cells stand closer before a figure gets out of sight, or a text breaks at each word. */
  const isTight = createMemo(
    () => isMeasured() && available() > 0 && sumWidths(readable(described())) > available(),
  );
  const columns = createMemo(() =>
    described().map((column, index, { length }) => {
      if (!isTight() || column.needed === undefined) return column;
      // The table's own edges stay.
      const sides = index === 0 || index === length - 1 ? 1 : 2;
      return { ...column, needed: column.needed - TIGHTER * sides };
    }),
  );
  const shape = createMemo(() => signature(options.columns(), options.hasExpansion()));

  const measured = createMemo(() => spreadWidths(columns(), measures().wanted, available()));

  const cells = (selector: string) => [
    ...(scroller()?.querySelectorAll<HTMLElement>(selector) ?? []),
  ];

  let frame = 0;
  function measureAnew() {
    setMeasures(nothing);
    measure();
  }
  function measure() {
    cancelAnimationFrame(frame);
    // The table is laid out by then, and not yet painted.
    frame = requestAnimationFrame(() => {
      const element = scroller();
      const head = element?.querySelector("th[data-column]");
      // A narrow table may have folded its columns away: they are measured once they are back.
      if (!element || !head?.clientWidth || getComputedStyle(head).display !== "table-cell") return;
      const drawn = options.rows().slice(0, cells("[data-index]").length);
      const signs = options.columns().map(({ key }) => longestAmount(drawn, key));
      setMeasures({ ...measureHeads(element), signs });
    });
  }
  onCleanup(() => cancelAnimationFrame(frame));
  createEffect(
    on(shape, () => {
      if (options.columns().length === 0) return;
      setMeasures(nothing);
      setLocks(new Map());
      measure();
    }),
  );
  createEffect(on(containerWidth, () => !isMeasured() && measure(), { defer: true }));
  /** Tags show the label of a code, which may be longer: new codes are measured too. */
  const tags = new Set<string>();
  createEffect(() => {
    const known = tags.size;
    for (const { key, tag } of options.columns()) {
      if (tag) for (const row of options.rows()) tags.add(`${key} ${cellOf(row, key)}`);
    }
    if (tags.size > known && untrack(isMeasured)) measureAnew();
  });
  /** A total grows with its rows, past the longest of their amounts, and no two numbers are equally wide. */
  createEffect(
    on(
      options.rows,
      () => {
        const figures = () => cells("tfoot [data-align=right], [data-index] > [data-whole]");
        const look = requestAnimationFrame(
          () => isMeasured() && longest(figures()).some(isCut) && measureAnew(),
        );
        onCleanup(() => cancelAnimationFrame(look));
      },
      // The first rows are measured as they are.
      { defer: true },
    ),
  );
  createEffect(() => {
    const element = scroller();
    if (!element) return;
    // `clientWidth` would round 644.6 up, and the last column would lie over the one before.
    const observer = new ResizeObserver(([entry]) =>
      setContainerWidth(Math.floor(entry?.contentRect.width ?? 0)),
    );
    observer.observe(element);
    onCleanup(() => observer.disconnect());
  });

  const widths = createMemo(() => {
    if (!isMeasured()) return [];
    const fitted = fitColumnWidthsWithLocks(
      columns(),
      measured(),
      containerWidth(),
      reserved(),
      locks(),
    );
    if (sumWidths(fitted) + reserved() <= containerWidth()) return fitted;
    // It scrolls sideways anyway: texts may then be as wide as one reads them well.
    const widths = readable(columns()).map((width, index) =>
      locks().has(index) ? (fitted[index] ?? 0) : width,
    );
    return locks().size > 0 ? widths : widthsInSight(columns(), widths, measures(), available());
  });
  const total = createMemo(() => sumWidths(widths()) + reserved());
  const widthOf = (index: number) =>
    locks().get(index) ?? widths()[index] ?? measured()[index] ?? DEFAULT_COLUMN_WIDTH;

  function lock(index: number, width: number) {
    const column = columns()[index];
    if (column) setLocks(new Map(locks()).set(index, Math.max(width, minColumnWidth(column))));
  }

  /** As wide as its widest cell, but no wider than half of the table. */
  function autoFitColumn(index: number) {
    const column = columns()[index];
    if (!column) return;
    const place = index + (options.hasExpansion() ? 2 : 1);
    const needed = cells(`:is(tr:has(> [data-column]), [data-index]) > :nth-child(${place})`).map(
      neededWidth,
    );
    const most = Math.floor((scroller()?.clientWidth || 800) / 2);
    const width = Math.min(most, Math.max(minColumnWidth(column), ...needed));
    if (Math.abs(width - widthOf(index)) >= 1) lock(index, width);
  }

  return {
    isMeasured,
    isTight,
    widths,
    /** Set when the columns don't fit: the table scrolls sideways. */
    minWidth: () => (containerWidth() > 0 && total() > containerWidth() ? total() : undefined),
    /** Whether room is left after the last column. */
    hasRest: createMemo(() => isMeasured() && containerWidth() - total() > ROUNDING),
    autoFitColumn,
    /** Begins at the column's width; the answer sets how much it grew. */
    startResize(index: number) {
      const start = untrack(() => widths()[index] ?? widthOf(index));
      return (moved: number) => lock(index, start + moved);
    },
    resizeByKey: (index: number, direction: 1 | -1) =>
      lock(index, (widths()[index] ?? widthOf(index)) + direction * KEY_STEP),
  };
}

export type ColumnWidths = ReturnType<typeof useColumnWidths>;
