import type { JSX } from "solid-js";
import { plainText } from "../../kit/plain-text";
import type { ColumnFilterConfig } from "../filters/filters";
import type { TableRow } from "../row";

/** What is told of a column besides how it draws its cells. */
export interface ColumnShape {
  /** The field of the row. "__actions" holds buttons, "__row" line numbers. */
  readonly key: string;
  readonly label: string;
  /** In pixels, until the table has measured itself. */
  readonly width?: number | undefined;
  /** What its cells take, once the table has measured them. */
  readonly needed?: number | undefined;
  /** Takes the width that is left. */
  readonly grow?: boolean | undefined;
  /** Gives up width before others do. */
  readonly shrink?: boolean | undefined;
  readonly tag?: boolean | undefined;
  /** Holds short texts that say nothing once they are cut, such as numbers of invoices. */
  readonly whole?: boolean | undefined;
  /** Stays at the right edge while the table is wider than its place. */
  readonly kept?: boolean | undefined;
  readonly align?: "right" | "center" | undefined;
  /** Of its cells. */
  readonly class?: string | undefined;
  readonly sortable?: boolean | undefined;
  readonly filter?: ColumnFilterConfig | undefined;
}

export interface DataTableColumn<Row extends object = TableRow> extends ColumnShape {
  /** Writes the cell: amounts, dates and badges. Without it the raw value stands there. */
  readonly render?: ((row: Row) => JSX.Element) | undefined;
}

/** Shorter labels gain nothing by a second line, nor does one that would hold but a short word. */
const SHORT_LABEL = 9;
const SHORT_LINE = 3;

/** The lines of a label where room is scarce: two at most, and as short as may be. */
export function labelLines(label: string): readonly string[] {
  const rest = (blank: number) => label.length - blank - 1;
  const blanks = [...label.matchAll(/ /g)]
    .map(({ index }) => index)
    .filter((blank) => Math.min(blank, rest(blank)) >= SHORT_LINE);
  if (label.length <= SHORT_LABEL || blanks.length === 0) return [label];
  const longest = (blank: number) => Math.max(blank, rest(blank));
  const best = blanks.reduce((one, other) => (longest(other) < longest(one) ? other : one));
  return [label.slice(0, best), label.slice(best + 1)];
}

export const normalizedColumnName = ({ key, label }: ColumnShape) => plainText(`${key} ${label}`);
