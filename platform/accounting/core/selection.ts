import type pg from "pg";

/** Rows with the names of their columns, which an empty answer has too. */
export interface Selection {
  readonly columns: string[];
  readonly rows: Record<string, unknown>[];
}

/** For results read with `rowMode: "array"`; a repeated name gets a number. */
export function toSelection(result: pg.QueryArrayResult): Selection {
  const columns = uniqueNames(result.fields.map((field) => field.name));
  const rows = result.rows.map((row: unknown[]) =>
    Object.fromEntries(columns.map((name, index) => [name, row[index]])),
  );
  return { columns, rows };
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
