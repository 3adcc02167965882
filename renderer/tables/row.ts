/** What a table shows a row from: any record; cells are looked up by the key of their column. */
export type TableRow = Readonly<Record<string, unknown>>;

export const cellOf = (row: object, key: string): unknown => (row as TableRow)[key];

/** Zero and false are values; a missing one, null and empty text are not. */
export const hasCellValue = (value: unknown) =>
  value !== undefined && value !== null && value !== "";
