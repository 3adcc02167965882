/*
 * Turns the row changes of an action into the list of mutations that its answer shows, grouped by
 * table. `mutationsOf` counts inserts, updates and deletes for each table and, where the rows are
 * few enough, adds their data. `linksOf` looks up the related pieces, amounts and names in one
 * query beforehand and returns a function that picks those of a single change.
 */
import { json, type Reader } from "../core/database";
import { entryAmount } from "../core/entry-amount";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { toInstant } from "../core/values";
import type { TableMutations } from "../records/changes";
import { groupBy } from "../records/group";

/** Above this number only the counts are told. */
const mostListed = 6;
/**
 * Compared with the length of the value after `json`, for strings and objects only; a longer
 * column is left out whole, not cut.
 */
const longestColumn = 4096;

export async function mutationsOf(
  tx: Reader,
  changes: readonly RowChange[],
): Promise<TableMutations[]> {
  const tables = [...groupBy(changes, (change) => change.table)];
  // The limit holds for each table by itself: six rows are listed, seven are only counted and need
  // no lookup.
  const listed = tables.flatMap(([, rows]) => (rows.length > mostListed ? [] : rows));
  const links = await linksOf(tx, listed, changes);
  return tables.map(([table, rows]) => {
    const count = (op: RowChange["op"]) => rows.filter((row) => row.op === op).length;
    const counts = {
      table,
      inserts: count("insert"),
      updates: count("update"),
      deletes: count("delete"),
    };
    if (rows.length > mostListed) return counts;
    return {
      ...counts,
      changes: rows.map((change) => ({
        type: change.op,
        data: { ...shown(rowOf(change)), ...links(change) },
        ...(change.op === "update" && { before: shown(change.before) }),
      })),
    };
  });
}

/** A row as the answers show it, without what is too long to follow. */
function shown(row: Row): Row {
  const entries = Object.entries(row).flatMap(([name, value]) => {
    const long = typeof value === "object" || typeof value === "string";
    if (name === "extract_json" || (long && json(value).length > longestColumn)) return [];
    // Text in columns ending in `_at` goes through `toInstant`; a null there stays null.
    return [[name, name.endsWith("_at") && typeof value === "string" ? toInstant(value) : value]];
  });
  return Object.fromEntries(entries);
}

/** Which piece a row belongs to, so that the pages can open it. */
async function linksOf(
  tx: Reader,
  listed: readonly RowChange[],
  all: readonly RowChange[],
): Promise<(change: RowChange) => Row> {
  const ids = (table: string, column?: string) =>
    listed.flatMap((change) => {
      const id = column ? rowOf(change)[column] : change.id;
      return change.table === table && id ? [id] : [];
    });
  // All branches share one text column `value`, which is why the amount is cast and turned back
  // into a number below. Where several documents share a file or a group, `min` settles on one of
  // them, so a key never has two candidates.
  const found = await tx.all<{ kind: string; id: string; value: string }>(
    `SELECT 'source_file' AS kind, source_file_id AS id, min(id) AS value
       FROM document WHERE source_file_id = ANY ($1) GROUP BY source_file_id
     UNION ALL SELECT 'entry', id, source_doc_id FROM journal_entry_header
       WHERE id = ANY ($2) AND source_doc_id IS NOT NULL
     UNION ALL SELECT 'group', group_id, min(doc_id) FROM reconciliation_item
       WHERE group_id = ANY ($3) AND doc_id IS NOT NULL GROUP BY group_id
     UNION ALL SELECT 'amount', id, ${entryAmount("header")}::text FROM journal_entry_header header
       WHERE id = ANY ($5)
     UNION ALL SELECT 'third_party', id, name FROM third_party WHERE id = ANY ($4)`,
    [
      ids("source_file"),
      ids("journal_entry_line", "header_id"),
      ids("reconciliation_group"),
      ids("document", "third_party_id"),
      ids("journal_entry_header"),
    ],
  );
  const values = new Map(found.map(({ kind, id, value }) => [`${kind} ${id}`, value]));
  // Rows that the same call deleted are only known from its changes.
  for (const change of all) {
    const row = rowOf(change);
    const known = (key: string, value: unknown) => {
      // What the query found wins, and among the changes the first one does. Amounts are not
      // filled in here, so a deleted entry gets none from this lookup.
      if (value && !values.has(key)) values.set(key, String(value));
    };
    if (change.table === "document") known(`source_file ${row.source_file_id}`, change.id);
    if (change.table === "journal_entry_header") known(`entry ${change.id}`, row.source_doc_id);
    if (change.table === "reconciliation_item") known(`group ${row.group_id}`, row.doc_id);
  }
  const piece = (key: string) => {
    const id = values.get(key);
    // An empty object lets callers spread the result without adding a `document_id` key.
    return id ? { document_id: id } : {};
  };
  return (change) => {
    const row = rowOf(change);
    switch (change.table) {
      case "source_file":
        return piece(`source_file ${change.id}`);
      case "journal_entry_header": {
        const amount = values.get(`amount ${change.id}`);
        // The amount is still text when tested, so a zero such as "0" is truthy and gets shown.
        return { ...piece(`entry ${change.id}`), ...(amount && { amount: Number(amount) }) };
      }
      case "journal_entry_line":
        return { ...piece(`entry ${row.header_id}`), account_number: row.account_code };
      case "reconciliation_group":
        return piece(`group ${change.id}`);
      case "reconciliation_item":
        // An item's own document goes first; an item without one falls back to the piece found for
        // its group.
        return row.doc_id ? { document_id: row.doc_id } : piece(`group ${row.group_id}`);
      case "document": {
        const name = values.get(`third_party ${row.third_party_id}`);
        return name ? { third_party_name: name } : {};
      }
      default:
        return {};
    }
  };
}
