import pg from "pg";
import { type PackedColumn, packColumn } from "../records/packed-table";
import type { ColumnKind, ColumnKinds } from "../records/table-page";

/** Rows with their columns, which an empty answer has too. */
export interface Selection {
  readonly columns: string[];
  readonly column_kinds: ColumnKinds;
  readonly rows: Record<string, unknown>[];
}

/** Tens of thousands of rows, column by column; `rows` is empty. */
export interface PackedSelection extends Selection {
  readonly cells: readonly PackedColumn[];
}

/** For results read with `rowMode: "array"`; a repeated name gets a number. */
export function toSelection({ fields, rows }: pg.QueryArrayResult): Selection {
  const columns = uniqueNames(fields.map((field) => field.name));
  return {
    columns,
    column_kinds: Object.fromEntries(
      fields.map((field, index) => [columns[index] ?? "", kindOf(field)]),
    ),
    rows: rows.map((row: unknown[]) =>
      Object.fromEntries(columns.map((name, index) => [name, row[index]])),
    ),
  };
}

export function toPackedSelection(result: pg.QueryArrayResult): PackedSelection {
  const cells = result.fields.map((_, index) => packColumn(result.rows, index));
  return { ...toSelection({ ...result, rows: [] }), cells };
}

const { DATE, FLOAT4, FLOAT8, INT2, INT4, INT8, NUMERIC, TIMESTAMP, TIMESTAMPTZ } =
  pg.types.builtins;
const numbers: readonly number[] = [INT2, INT4, INT8, FLOAT4, FLOAT8];
const days: readonly number[] = [DATE, TIMESTAMP, TIMESTAMPTZ];

/**
 * Money is `numeric(14,2)`, and so are its sums, which have no length of their own. Rates have another
 * one; counts are whole numbers.
 */
export function kindOf({ dataTypeID, dataTypeModifier }: pg.FieldDef): ColumnKind {
  if (days.includes(dataTypeID)) return "date";
  if (numbers.includes(dataTypeID)) return "number";
  if (dataTypeID !== NUMERIC) return "text";
  const money = (14 << 16) + 2 + 4;
  return dataTypeModifier === -1 || dataTypeModifier === money ? "amount" : "number";
}

function uniqueNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((name) => {
    let unique = name;
    for (let count = 2; taken.has(unique); count += 1) unique = `${name}_${count}`;
    taken.add(unique);
    return unique;
  });
}
