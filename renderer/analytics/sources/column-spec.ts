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
