import { quote, type Transaction } from "../core/database";
import { changedColumns, type RecordedChange, type Row } from "../core/recorded";

/**
 * Puts rows back as they were, the last change first. What a deletion took along was recorded
 * after it, so references only hold again at the end.
 */
export async function restoreRows(
  tx: Transaction,
  changes: readonly RecordedChange[],
): Promise<void> {
  const references = await referenceNames(tx);
  await tx.run(`SET CONSTRAINTS ${references} DEFERRED`);
  await restoreEach(tx, changes);
  await tx.run(`SET CONSTRAINTS ${references} IMMEDIATE`);
}

async function referenceNames(tx: Transaction): Promise<string> {
  const references = await tx.all<{ name: string }>(
    `SELECT DISTINCT conname::text AS name FROM pg_constraint
     WHERE contype = 'f' AND connamespace = 'public'::regnamespace
       AND condeferrable AND NOT condeferred`,
  );
  return references.map(({ name }) => quote(name)).join(", ");
}

async function restoreEach(tx: Transaction, changes: readonly RecordedChange[]): Promise<void> {
  const keys = await primaryKeys(tx);
  for (const { table_name, before, after } of changes.toReversed()) {
    const table = quote(table_name);
    const key = (keys.get(table_name) ?? ["id"]).map(quote).join(", ");
    const recorded = (parameter: string, columns: string) =>
      `(SELECT ${columns} FROM jsonb_populate_record(NULL::${table}, ${parameter}::jsonb))`;
    if (!before && !after) continue;
    if (!after) {
      await tx.run(`INSERT INTO ${table} OVERRIDING SYSTEM VALUE ${recorded("$1", "*")}`, [before]);
    } else if (!before) {
      await tx.run(`DELETE FROM ${table} WHERE (${key}) = ${recorded("$1", key)}`, [after]);
    } else {
      await updateBack(tx, table, key, before, after, recorded);
    }
  }
}

async function updateBack(
  tx: Transaction,
  table: string,
  key: string,
  before: Row,
  after: Row,
  recorded: (parameter: string, columns: string) => string,
): Promise<void> {
  const columns = changedColumns(before, after).map(quote).join(", ");
  if (!columns) return;
  await tx.run(
    `UPDATE ${table} SET (${columns}) = ${recorded("$1", columns)}
     WHERE (${key}) = ${recorded("$2", key)}`,
    [before, after],
  );
}

async function primaryKeys(tx: Transaction): Promise<Map<string, string[]>> {
  const rows = await tx.all<{ table: string; columns: string[] }>(
    `SELECT class.relname::text AS table, array_agg(attname::text ORDER BY attnum) AS columns
     FROM pg_index JOIN pg_class class ON class.oid = indrelid
     JOIN pg_attribute ON attrelid = indrelid AND attnum = ANY (indkey)
     WHERE indisprimary AND relnamespace = 'public'::regnamespace GROUP BY class.relname`,
  );
  return new Map(rows.map(({ table, columns }) => [table, columns]));
}
