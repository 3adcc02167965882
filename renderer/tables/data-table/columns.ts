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

export const normalizedColumnName = ({ key, label }: ColumnShape) => plainText(`${key} ${label}`);
