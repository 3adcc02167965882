import { cellOf, hasCellValue } from "../row";
import { type ColumnShape, normalizedColumnName } from "./columns";

const DETAIL_FLEXIBLE_COLUMN_HINTS = ["label", "libelle", "description", "designation", "intitule"];
/**
 * As wide as the content, narrower without room for it, and wider where the block fills its place. Some
 * words always stay, then the block scrolls sideways; a narrow place keeps fewer, for the sake of its amounts.
 */
const DETAIL_PRIMARY_FLEX_TRACK = "minmax(var(--detail-words, 120px), 1fr)";
const DETAIL_SECONDARY_FLEX_TRACK = "minmax(72px, max-content)";
const FIXED_TRACK = "max-content";
/** Where there is no room for all, tags may give theirs to the amounts. */
const TAG_TRACK = "var(--detail-tag, max-content)";

/** The columns under an open row: those made for it, else the table's own. */
function detailColumns<Column extends ColumnShape>(
  columns: readonly Column[],
  childColumns: readonly (readonly Column[])[] = [],
): readonly Column[] {
  const withoutActions = (list: readonly Column[]) => list.filter(({ key }) => key !== "__actions");
  const own = withoutActions(childColumns.flat());
  return own.length > 0 ? own : withoutActions(columns);
}

/** Without those that no child row has a value for. */
export const activeDetailColumns = <Column extends ColumnShape>(
  columns: readonly Column[],
  childColumns: readonly (readonly Column[])[] | undefined,
  childrenRows: readonly object[],
) =>
  detailColumns(columns, childColumns).filter(({ key }) =>
    childrenRows.some((row) => hasCellValue(cellOf(row, key))),
  );

/** The column that gives way when the block is too wide. */
export function detailFlexibleColumnIndex(columns: readonly ColumnShape[]): number | undefined {
  const isText = (column: ColumnShape) =>
    DETAIL_FLEXIBLE_COLUMN_HINTS.some((hint) => normalizedColumnName(column).includes(hint));
  const choices = [
    columns.findIndex((column) => column.grow),
    columns.findIndex((column) => column.shrink && isText(column)),
    columns.findIndex((column) => column.shrink),
  ];
  return choices.find((index) => index >= 0);
}

const trackList = (tracks: readonly string[], hasActionColumn: boolean) =>
  [...(hasActionColumn ? [FIXED_TRACK] : []), ...tracks].join(" ") || "minmax(0, 1fr)";

export function inlineDetailGridTemplate(
  columns: readonly ColumnShape[],
  hasActionColumn: boolean,
): string {
  const flexible = detailFlexibleColumnIndex(columns);
  const tracks = columns.map((_, index) =>
    index === flexible ? DETAIL_PRIMARY_FLEX_TRACK : FIXED_TRACK,
  );
  return trackList(tracks, hasActionColumn);
}

export function gridDetailGridTemplate(
  columns: readonly ColumnShape[],
  hasActionColumn: boolean,
): string {
  const flexible = detailFlexibleColumnIndex(columns);
  const tracks = columns.map((column, index) => {
    if (index === flexible) return DETAIL_PRIMARY_FLEX_TRACK;
    if (column.shrink) return DETAIL_SECONDARY_FLEX_TRACK;
    return column.tag ? TAG_TRACK : FIXED_TRACK;
  });
  return trackList(tracks, hasActionColumn);
}
