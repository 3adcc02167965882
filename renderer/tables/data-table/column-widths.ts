import { formatAmount } from "../amount";
import { cellOf } from "../row";
import { type ColumnShape, normalizedColumnName } from "./columns";

export const DEFAULT_COLUMN_WIDTH = 150;
const DEFAULT_COLUMN_MIN_WIDTH = 56;
const DATE_COLUMN_MIN_WIDTH = 124;
const NUMBER_COLUMN_MIN_WIDTH = 112;
const TAG_COLUMN_MIN_WIDTH = 88;
const GROW_COLUMN_MIN_WIDTH = 96;
/** Of texts on several lines, where that brings another column into sight. */
const BROKEN_TEXT_WIDTH = 84;
/** Of the column with the chevrons. */
export const GROUP_COLUMN_WIDTH = 24;
const GROW_COLUMN_WIDTH = 240;
/** Names are read well on several lines of this width; wider ones would push figures out of sight. */
const READABLE_TEXT_WIDTH = 120;
/** The width over which texts fade out before a kept column. */
const FADE = 8;
/** Less than this is no excess worth another round. */
const TOLERANCE = 0.5;

/** How wide the columns of a table would be. */
export interface Measures {
  /** With every text on one line. */
  readonly wanted: readonly number[];
  /** As narrow as the drawn cells let them be. */
  readonly needed: readonly number[];
  /** How many signs the longest amount among these cells takes. */
  readonly signs: readonly number[];
}

const wholeWord = (words: string) => new RegExp(`(?<![a-z0-9])(?:${words})(?![a-z0-9])`);
const dateWords = wholeWord("date|echeance");
const numberWords = wholeWord("montant|amount|debit|credit|solde|balance|total|ttc|ht|tva");
const tagWords = wholeWord("tag|badge|statut|status|etat");

export const isDateColumn = (column: ColumnShape) =>
  column.filter?.type === "date" || dateWords.test(normalizedColumnName(column));

export function isNumericColumn(column: ColumnShape): boolean {
  if (column.key === "__actions" || column.key === "__row") return false;
  return (
    column.filter?.type === "number" ||
    Boolean(column.class?.split(/\s+/).includes("tabular-nums")) ||
    numberWords.test(normalizedColumnName(column)) ||
    column.align === "right"
  );
}

const isTagColumn = (column: ColumnShape) =>
  Boolean(column.tag) || tagWords.test(normalizedColumnName(column));

/** How many signs the longest amount of a column takes. */
export function longestAmount(rows: readonly object[], key: string): number {
  let [least, most, longest] = [0, 0, 0];
  for (const row of rows) {
    const cell = cellOf(row, key);
    if (typeof cell === "number") {
      least = Math.min(least, cell);
      most = Math.max(most, cell);
    } else if (cell) longest = Math.max(longest, String(cell).length);
  }
  return Math.max(longest, formatAmount(least).length, formatAmount(most).length);
}

export function minColumnWidth(column: ColumnShape): number {
  // A number that is cut is another number, and buttons can't be cut.
  if (["__row", "__actions"].includes(column.key)) return column.width ?? DEFAULT_COLUMN_MIN_WIDTH;
  if (isDateColumn(column)) return column.needed ?? DATE_COLUMN_MIN_WIDTH;
  if (isNumericColumn(column)) return column.needed ?? NUMBER_COLUMN_MIN_WIDTH;
  if (isTagColumn(column)) return column.needed ?? TAG_COLUMN_MIN_WIDTH;
  if (column.whole) return column.needed ?? DEFAULT_COLUMN_MIN_WIDTH;
  return column.grow ? GROW_COLUMN_MIN_WIDTH : DEFAULT_COLUMN_MIN_WIDTH;
}

/** The least in which one reads a column well, whose cells want a width. */
export function readableColumnWidth(column: ColumnShape, wanted: number): number {
  const most = column.grow
    ? READABLE_TEXT_WIDTH
    : column.shrink
      ? GROW_COLUMN_WIDTH
      : DEFAULT_COLUMN_WIDTH;
  return column.needed ?? Math.max(minColumnWidth(column), Math.min(wanted, most));
}

/**
 * Of a table that scrolls sideways: texts break so that as many columns as may be are in sight, and take
 * the room that these leave.
 */
export function widthsInSight(
  columns: readonly ColumnShape[],
  readable: readonly number[],
  { wanted, needed }: Pick<Measures, "wanted" | "needed">,
  available: number,
): readonly number[] {
  const least = readable.map((width, index) =>
    // What a row is about stands in its first column.
    columns[index]?.grow && index > 0
      ? Math.min(width, Math.max(BROKEN_TEXT_WIDTH, needed[index] ?? 0))
      : width,
  );
  // What stays at the edge has its room already.
  const taken = least.map((width, index) => (columns[index]?.kept ? 0 : width));
  let [end, spare] = [0, available - sumWidths(least) + sumWidths(taken)];
  while (end < least.length && (taken[end] ?? 0) <= spare) spare -= taken[end++] ?? 0;
  const rooms = least.map((width, index) =>
    index < end && columns[index]?.grow ? Math.max(0, (wanted[index] ?? 0) - width) : 0,
  );
  // The next column begins out of sight: a part of a number would be read as another one.
  const isBeforeKept = columns.slice(end).some(({ key, kept }) => kept && key !== "__actions");
  const free = Math.max(0, spare - (isBeforeKept ? FADE : 0));
  const share = Math.min(1, free / Math.max(1, sumWidths(rooms)));
  const shown = columns.slice(0, end).filter(({ kept }) => !kept).length;
  const rest = Math.max(0, free - share * sumWidths(rooms)) / Math.max(1, shown);
  return readable.map((width, index) => {
    // Out of sight it costs no room, and fewer lines keep the rows low.
    if (index >= end) {
      return columns[index]?.grow
        ? Math.max(width, Math.min(wanted[index] ?? 0, GROW_COLUMN_WIDTH))
        : width;
    }
    const more = (rooms[index] ?? 0) * share + (columns[index]?.kept ? 0 : rest);
    return (least[index] ?? 0) + Math.floor(more);
  });
}

/** Without a column that takes the rest, all get their share of it. */
export function spreadWidths(
  columns: readonly ColumnShape[],
  wanted: readonly number[],
  available: number,
): readonly number[] {
  const spare = available - sumWidths(wanted);
  const takesPart = columns.map(({ grow, width }) => !grow && width === undefined);
  const shared = sumWidths(wanted.filter((_, index) => takesPart[index]));
  if (spare <= 0 || shared === 0 || columns.some(({ grow }) => grow)) return wanted;
  return wanted.map((width, index) => width * (takesPart[index] ? 1 + spare / shared : 1));
}

function preferredColumnWidth(column: ColumnShape, measured: number | undefined): number {
  const usual = column.grow ? GROW_COLUMN_WIDTH : DEFAULT_COLUMN_WIDTH;
  return Math.max(minColumnWidth(column), measured ?? column.width ?? usual);
}

/** The lower, the sooner a column gives up width: text first, amounts and dates last. */
export function columnShrinkPriority(column: ColumnShape): 0 | 1 | 2 | 3 {
  if (isDateColumn(column) || isNumericColumn(column)) return 3;
  if (isTagColumn(column)) return 2;
  return column.grow || column.shrink ? 0 : 1;
}

export const sumWidths = (widths: readonly number[]) =>
  widths.reduce((sum, width) => sum + width, 0);

/** Narrows some columns in proportion to the room above their minimum; gives the excess left. */
function shrinkColumnWidthsForPriority(
  widths: number[],
  minWidths: readonly (number | undefined)[],
  excess: number,
  takesPart: (index: number) => boolean,
): number {
  let left = excess;
  for (let round = 0; round < widths.length + 2 && left > TOLERANCE; round++) {
    const rooms = widths.map((width, index) =>
      takesPart(index) ? Math.max(0, width - (minWidths[index] ?? 0)) : 0,
    );
    const total = sumWidths(rooms);
    if (total <= 0) break;
    const wanted = left;
    for (const [index, room] of rooms.entries()) {
      const given = Math.min(room, wanted * (room / total));
      widths[index] = (widths[index] ?? 0) - given;
      left -= given;
    }
    if (left === wanted) break;
  }
  return left;
}

function shrinkColumnWidths(
  columns: readonly ColumnShape[],
  widths: readonly number[],
  available: number,
): number[] {
  const minWidths = columns.map(minColumnWidth);
  const priorities = columns.map(columnShrinkPriority);
  const next = [...widths];
  let excess = sumWidths(widths) - available;
  // Days, amounts, tags and what takes the rest have room to spare before any text has to be cut.
  const needed = columns.map(
    (column, index) =>
      column.needed ?? (column.grow || column.shrink ? GROW_COLUMN_WIDTH : widths[index]),
  );
  excess = shrinkColumnWidthsForPriority(next, needed, excess, () => true);
  for (const priority of [...new Set(priorities)].sort()) {
    const takesPart = (index: number) => priorities[index] === priority;
    excess = shrinkColumnWidthsForPriority(next, minWidths, excess, takesPart);
  }
  return next.map((width, index) => Math.max(Math.floor(width), minWidths[index] ?? 0));
}

/** The columns in the width of the table. Those that cannot get narrower make it scroll. */
export function fitColumnWidths(
  columns: readonly ColumnShape[],
  measured: readonly (number | undefined)[],
  containerWidth: number,
  reservedWidth: number,
): number[] {
  const available = Math.floor(containerWidth) - reservedWidth;
  const preferred = columns.map((column, index) => preferredColumnWidth(column, measured[index]));
  if (available <= 0) return preferred;
  const spare = available - sumWidths(preferred);
  if (spare >= 0) {
    const growing = columns.filter((column) => column.grow).length;
    if (growing === 0) return preferred;
    return preferred.map((width, index) =>
      Math.floor(columns[index]?.grow ? width + spare / growing : width),
    );
  }
  const least = columns.map(minColumnWidth);
  return sumWidths(least) >= available ? least : shrinkColumnWidths(columns, preferred, available);
}

/** The same around the widths that the user set, by column index. */
export function fitColumnWidthsWithLocks(
  columns: readonly ColumnShape[],
  measured: readonly (number | undefined)[],
  containerWidth: number,
  reservedWidth: number,
  locks: ReadonlyMap<number, number>,
): number[] {
  const locked = columns.map((column, index) => {
    const width = locks.get(index);
    return width !== undefined && Number.isFinite(width)
      ? Math.max(Math.floor(width), minColumnWidth(column))
      : undefined;
  });
  const taken = locked.filter((width) => width !== undefined);
  if (taken.length === 0) return fitColumnWidths(columns, measured, containerWidth, reservedWidth);
  const available = Math.floor(containerWidth) - reservedWidth;
  const isFree = (_: unknown, index: number) => locked[index] === undefined;
  // Without a known width, or when the locked columns fill it, the others keep what they prefer.
  const fitted = fitColumnWidths(
    columns.filter(isFree),
    columns.map((_, index) => measured[index]).filter(isFree),
    available <= 0 ? 0 : available - sumWidths(taken),
    0,
  );
  const widths = locked.map((width) => width ?? fitted.shift() ?? 0);
  return available <= 0 ? widths : widths.map(Math.floor);
}
