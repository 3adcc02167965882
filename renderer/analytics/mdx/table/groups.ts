import { groupBy, sameList } from "../../../foundation/values";
import type { DataTableGroup } from "../../../tables/data-table/groups";
import { cellOf, type TableRow } from "../../../tables/row";
import { compareCodes, type SortOrder, sortRows } from "../../../tables/sort";
import { sumOf } from "./values";

export type TableGroup = DataTableGroup<TableRow>;

/** "account_code": rows of one value; "prefix:code": a tree of what codes begin with. */
interface Grouping {
  readonly mode: "value" | "prefix";
  readonly column: string;
}

export function parseGroupBy(spec = ""): Grouping | undefined {
  const [, prefix, column = ""] = /^(prefix:)?(.*)$/s.exec(spec.trim()) ?? [];
  return column.trim() ? { mode: prefix ? "prefix" : "value", column: column.trim() } : undefined;
}

export const codeOf = (row: TableRow, column: string) => String(cellOf(row, column) ?? "");

interface ValueGroups {
  readonly column: string;
  readonly summed: readonly string[];
  /** Whether a row has something to say below its group. */
  readonly isChild: (row: TableRow) => boolean;
}

interface GroupContent {
  readonly rows: readonly TableRow[];
  readonly parent: TableRow;
  readonly children: readonly TableRow[];
}

/** Of tens of thousands of groups a page shows fifty: only these are filled. */
class ValueGroup implements TableGroup {
  readonly level = 0;

  constructor(
    readonly key: string,
    private readonly rows: readonly TableRow[],
    private readonly fill: (rows: readonly TableRow[]) => GroupContent,
  ) {}

  get parent() {
    return this.fill(this.rows).parent;
  }

  get children() {
    return this.fill(this.rows).children;
  }
}

/** What groups of equal rows show stays the same, so that a table needn't draw it anew. */
export function createValueGroups({ column, summed, isChild }: ValueGroups) {
  const known = new WeakMap<TableRow, GroupContent>();
  function fill(rows: readonly TableRow[]): GroupContent {
    const [first = {}] = rows;
    const before = known.get(first);
    if (before && sameList(before.rows, rows)) return before;
    const sums = summed.map((name) => [name, sumOf(rows.map((row) => cellOf(row, name)))]);
    const parent = { ...first, ...Object.fromEntries(sums) };
    const content = { rows, parent, children: rows.filter(isChild) };
    known.set(first, content);
    return content;
  }
  return (rows: readonly TableRow[]): readonly TableGroup[] =>
    Array.from(
      groupBy(rows, (row) => codeOf(row, column)),
      ([key, own]) => new ValueGroup(key, own, fill),
    );
}

/** In the order of what they sum: that of their rows puts one large invoice before many others. */
export function sortGroups(groups: readonly TableGroup[], summed: string, order: SortOrder) {
  const known = new Map(groups.map((group) => [group.parent, group]));
  return sortRows([...known.keys()], summed, order).flatMap((parent) => known.get(parent) ?? []);
}

/** Accounts below what their numbers begin with: 4, 40, 401. */
export function createPrefixGroups(column: string) {
  const made = new Map<string, TableRow>();
  const standIn = (prefix: string) => {
    const row = made.get(prefix) ?? { [column]: prefix };
    made.set(prefix, row);
    return row;
  };
  const leaf = (parent: TableRow, level: number): TableGroup => ({
    key: codeOf(parent, column),
    parent,
    children: [],
    level,
  });
  function build(rows: readonly TableRow[], level: number): TableGroup[] {
    if (rows.length === 1) return rows.map((row) => leaf(row, level));
    const prefixes = groupBy(rows, (row) => codeOf(row, column).slice(0, level + 1));
    return [...prefixes].flatMap(([key, own]) => {
      const exact = own.find((row) => codeOf(row, column) === key);
      const others = own.filter((row) => row !== exact);
      if (exact && others.length === 0) return leaf(exact, level);
      // Several rows of one whole code: no further digit parts them.
      if (key.length <= level) return own.map((row) => leaf(row, level));
      const subgroups = build(others, level + 1);
      return { key, parent: exact ?? standIn(key), children: [], subgroups, level };
    });
  }
  return (rows: readonly TableRow[]): readonly TableGroup[] =>
    build(
      rows.toSorted((a, b) => compareCodes(codeOf(a, column), codeOf(b, column))),
      0,
    );
}

export const keysOf = (groups: readonly TableGroup[]): string[] =>
  groups.flatMap(({ key, subgroups = [] }) => [key, ...keysOf(subgroups)]);
