import type { JSX } from "solid-js";
import type { TableRow } from "../row";
import type { DataTableColumn } from "./columns";

/** How an owner lets rows open: what is under them, and which are open. */
export interface DataTableExpansion<Row extends object = TableRow, Child extends object = Row> {
  readonly expandedKeys: ReadonlySet<string>;
  getKey(row: Row, index: number): string;
  onToggle(key: string, row: Row): void;
  getChildren?(row: Row): readonly Child[];
  /** Without it, a row with children can. */
  canExpand?(row: Row): boolean;
  readonly childColumns?: readonly (readonly DataTableColumn<Child>[])[] | undefined;
  readonly childLayout?: "grid" | "inline" | undefined;
  renderChildAction?(row: Child): JSX.Element;
}

export interface DataTableGroup<Row extends object = TableRow, Child extends object = Row> {
  readonly key: string;
  /** The row that stands for the group. */
  readonly parent: Row;
  readonly children: readonly Child[];
  readonly subgroups?: readonly DataTableGroup<Row, Child>[] | undefined;
  /** 0 for the groups at the top. */
  readonly level: number;
}

interface GroupedRow<Child extends object> {
  readonly key: string;
  readonly level: number;
  readonly expandable: boolean;
  readonly children: readonly Child[];
}

interface GroupedRows<Row extends object, Child extends object = Row> {
  readonly rows: readonly Row[];
  /** What is known of each row, by the row itself. */
  readonly details: ReadonlyMap<Row, GroupedRow<Child>>;
}

/** The rows to draw: every group, and under the open ones their subgroups. */
export function flattenGroupedRowsForExpansion<Row extends object, Child extends object = Row>(
  groups: readonly DataTableGroup<Row, Child>[],
  expandedKeys: ReadonlySet<string>,
): GroupedRows<Row, Child> {
  const details = new Map<Row, GroupedRow<Child>>();
  const rows: Row[] = [];
  function add(group: DataTableGroup<Row, Child>) {
    const { key, level, parent, children, subgroups = [] } = group;
    const expandable = children.length > 0 || subgroups.length > 0;
    rows.push(parent);
    details.set(parent, { key, level, expandable, children });
    if (expandedKeys.has(key)) subgroups.forEach(add);
  }
  groups.forEach(add);
  return { rows, details };
}

/** What a table needs to open the rows of such a list. */
export const expansionOf = <Row extends object, Child extends object = Row>(
  details: ReadonlyMap<Row, GroupedRow<Child>>,
) => ({
  getKey: (row: Row, index: number) => details.get(row)?.key ?? String(index),
  canExpand: (row: Row) => details.get(row)?.expandable ?? false,
  getChildren: (row: Row) => details.get(row)?.children ?? [],
});
