/*
 * Looks up in PostgreSQL's own catalogue which tables and views the schema public has, and the
 * columns and primary key of one of them. Both functions accept the same kinds of relation, so a
 * name that the list gives is one whose shape can be asked for.
 */
import type { Reader } from "../core/database";
import { notFound } from "../core/refusal";

interface TableShape {
  readonly columns: readonly string[];
  readonly primaryKey: readonly string[];
}

export async function tableNames(tx: Reader): Promise<string[]> {
  const tables = await tx.all<{ name: string }>(
    `SELECT relname::text AS name FROM pg_class
     WHERE relnamespace = 'public'::regnamespace AND relkind IN ('r', 'p', 'v', 'm')
     ORDER BY relname`,
  );
  return tables.map(({ name }) => name);
}

/** Names of tables and columns come from the callers: only those of the catalogue enter SQL. */
export async function tableShape(tx: Reader, table: string): Promise<TableShape> {
  // The places in indkey count from 0, so the first column of a key has the place 0 and columns
  // outside it have null. A key (b, a) comes back in that order, even where the table has a before
  // b.
  const columns = await tx.all<{ name: string; key: number | null }>(
    `SELECT attname::text AS name, array_position(indkey::int2[], attnum) AS key
     FROM pg_class class JOIN pg_attribute ON attrelid = class.oid
     LEFT JOIN pg_index ON indrelid = class.oid AND indisprimary
     WHERE relnamespace = 'public'::regnamespace AND relkind IN ('r', 'p', 'v', 'm')
       AND relname = $1 AND attnum > 0 AND NOT attisdropped
     ORDER BY attnum`,
    [table],
  );
  if (columns.length === 0) throw notFound("Cette table n’existe pas.");
  // The filter compares with null because a test for truth would drop the key column at place 0.
  return {
    columns: columns.map(({ name }) => name),
    primaryKey: columns
      .filter(({ key }) => key !== null)
      .sort((one, other) => Number(one.key) - Number(other.key))
      .map(({ name }) => name),
  };
}
