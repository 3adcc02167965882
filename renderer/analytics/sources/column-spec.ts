/** A column as a table's attribute names it: "solde:Montant:euro". */
export interface ColumnSpec {
  readonly key: string;
  readonly label: string;
  readonly type?: string;
}

export const parseColumnSpec = (spec = ""): readonly ColumnSpec[] =>
  spec
    .split(",")
    .map((part) => part.split(":").map((word) => word.trim()))
    .flatMap(([key = "", label, type]) =>
      key ? [{ key, label: label || key, ...(type && { type }) }] : [],
    );

/** What a table shows of its source: all of it, unless it names its columns. */
export function shownColumns(spec: string | undefined, columns: readonly string[]) {
  const named = parseColumnSpec(spec);
  return named.length > 0 ? named : columns.map((key): ColumnSpec => ({ key, label: key }));
}

/** "sum:debit,credit": the columns whose totals stand below. */
export const parseFooterSpec = (spec = ""): readonly string[] =>
  spec.startsWith("sum:")
    ? spec
        .slice("sum:".length)
        .split(",")
        .map((key) => key.trim())
        .filter(Boolean)
    : [];

/**
 * The same, each with the column that names the row in which another one counts already. "sum:montant:caisse" shows all
 * amounts, and adds up those that no other row holds.
 */
export const parseTotals = (spec?: string): ReadonlyMap<string, string | undefined> =>
  new Map(
    parseFooterSpec(spec).map((one) => {
      const [key = "", holder] = one.split(":");
      return [key, holder];
    }),
  );

/** Rows of which none counts in another one, by their ids. */
export function countedOnce<Row>(
  rows: readonly Row[],
  holder: string | undefined,
  cell: (row: Row, column: string) => unknown,
): readonly Row[] {
  if (!holder) return rows;
  const ids = new Set(rows.map((row) => cell(row, "id")));
  return rows.filter((row) => !ids.has(cell(row, holder)));
}
