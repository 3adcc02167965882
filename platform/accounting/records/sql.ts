declare const rowsOf: unique symbol;

/** A reading statement on the company's books, with the type of its rows. */
export type Sql<Row extends object = object> = string & { readonly [rowsOf]?: Row };

/** Statements stand in files named `*-sql.ts`: a test runs all that these export on real books. */
export const sql = <Row extends object>(
  parts: TemplateStringsArray,
  ...values: readonly (string | number)[]
): Sql<Row> =>
  parts.reduce((text, part, index) => `${text}${values[index - 1]}${part}`) as Sql<Row>;
