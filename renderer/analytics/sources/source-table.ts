/*
 * Brings answers of different shapes into one table held column by column. A path picks the part
 * to show, the shape of that part decides how it is read, and nested values become JSON text on
 * the way. The scope comes from the whole answer, whatever the path. Rows are built from the
 * columns on request and remembered.
 */
import { type PackedColumn, unpackRows } from "../../../platform/accounting/records/packed-table";
import type { ColumnKinds } from "../../../platform/accounting/records/table-page";
import { isRecord, listOf, recordOf, textOf } from "../../foundation/values";
import type { CellValue, SourceCells, SourceRow } from "./contexts";
import type { MdxScopeInfo } from "./scope-registry";

/** What a source shows of an answer. */
export interface SourceTable {
  readonly columns: readonly string[];
  readonly kinds: ColumnKinds;
  readonly cells: SourceCells;
  /** The scope that the tool says it used. */
  readonly scope?: MdxScopeInfo;
}

export const noTable: SourceTable = { columns: [], kinds: {}, cells: [] };

/**
 * Keyed by the cells array itself: the same array gives back the same rows, and they can be freed
 * along with it.
 */
const unpacked = new WeakMap<SourceCells, readonly SourceRow[]>();

/** Made when somebody asks for them: of the longest tables nobody does. */
export function rowsOf(cells: SourceCells): readonly SourceRow[] {
  const rows = unpacked.get(cells) ?? unpackRows(cells);
  unpacked.set(cells, rows);
  return rows;
}

const isCell = (value: unknown): value is CellValue =>
  value === null || (typeof value !== "object" && value !== undefined);

/** A list or a record inside a row is its own text. */
const cellOf = (value: unknown): CellValue =>
  isCell(value) ? value : value === undefined ? null : JSON.stringify(value);

/** The part of an answer that a dotted path names: "arrears_summary.items". */
const partAt = (answer: unknown, path: string): unknown =>
  path
    .split(".")
    .filter((key) => key.trim())
    .reduce((part, key) => {
      // Lists are entered by index, so "items.0" names the first item. A key that is not there
      // gives undefined, which the next steps pass on; an empty path gives the whole answer.
      const parts = Array.isArray(part) ? part : recordOf(part);
      return Object.hasOwn(parts, key) ? (parts as Record<string, unknown>)[key] : undefined;
    }, answer);

export function tableOf(answer: object, path = ""): SourceTable {
  const scope = scopeOf(recordOf(recordOf(answer).presentation));
  return { ...noTable, ...readPart(partAt(answer, path)), ...(scope && { scope }) };
}

function readPart(part: unknown): Partial<SourceTable> {
  if (part === undefined) return noTable;
  if (Array.isArray(part)) return readRows(part);
  // A single record or plain value is treated as a list of one: { total: 5 } at "total" becomes
  // one column "value" holding 5.
  if (!isRecord(part) || !Array.isArray(part.rows)) return readRows([part]);
  const columns = listOf(part.columns).map(String);
  // Packed cells win over rows when there are some; if not, the rows are read under the told
  // columns.
  const packed = listOf<PackedColumn>(part.cells);
  return {
    ...(packed.length > 0
      ? { columns, cells: packed.map(({ values, ...places }) => column(values, places)) }
      : readRows(part.rows, columns)),
    kinds: recordOf(part.column_kinds) as ColumnKinds,
  };
}

const column = (values: readonly unknown[], places: Omit<PackedColumn, "values"> = {}) => ({
  // Long columns are copied only when a cell needs it.
  values: values.every(isCell) ? values : values.map(cellOf),
  ...places,
});

function readRows(rows: readonly unknown[], told: readonly string[] = []): Partial<SourceTable> {
  const [first] = rows;
  // Told columns survive an empty list, each with no values, so a table can still show its
  // headings.
  if (rows.length === 0) return { columns: told, cells: told.map(() => column([])) };
  // The first row decides how all are read. In lists, cells match the told columns by position,
  // and a short row leaves null.
  if (Array.isArray(first)) {
    return {
      columns: told,
      cells: told.map((_, place) => column(rows.map((row) => listOf(row)[place]))),
    };
  }
  if (!isRecord(first)) return { columns: ["value"], cells: [column(rows)] };
  const records = rows.map(recordOf);
  // Without told columns, the keys of all records are gathered in order of first appearance: { a:
  // 1 } and { b: 2 } give "a" and "b", with null where a record lacks the key.
  const columns = told.length > 0 ? told : [...new Set(records.flatMap(Object.keys))];
  return { columns, cells: columns.map((name) => column(records.map((row) => row[name]))) };
}

/**
 * The label decides: without one there is no scope, even if dates are given.
 */
function scopeOf(presentation: Readonly<Record<string, unknown>>): MdxScopeInfo | undefined {
  const { scope_label, scope_kind, scope_date_from, scope_date_to } = presentation;
  if (!scope_label) return undefined;
  const fallback = presentation.scope_fallback_from_label;
  return {
    kind: textOf(scope_kind, "period"),
    label: String(scope_label),
    ...(scope_date_from ? { dateFrom: String(scope_date_from) } : {}),
    ...(scope_date_to ? { dateTo: String(scope_date_to) } : {}),
    ...(fallback ? { fallbackFromLabel: String(fallback) } : {}),
  };
}

/** Whether a cell tells something: zeros, blanks and "no" don't. */
export function isMeaningfulCell(cell: unknown): boolean {
  if (typeof cell !== "string") return Boolean(cell);
  // Text is weighed as a number: "0.00" gives 0 and says nothing, while "a" gives NaN, which
  // differs from 0 and so counts.
  return cell.trim() !== "" && Number(cell) !== 0;
}
