import type { Reader } from "./database";

export type Row = Readonly<Record<string, unknown>>;

/** What a call did to one row in the end, whatever it did in between. */
export type RowChange = { readonly table: string; readonly id: string } & (
  | { readonly op: "insert"; readonly after: Row }
  | { readonly op: "update"; readonly before: Row; readonly after: Row }
  | { readonly op: "delete"; readonly before: Row }
);

export interface RecordedChange {
  readonly table_name: string;
  readonly row_id: string;
  readonly before: Row | null;
  readonly after: Row | null;
}

interface StoredChange {
  readonly table_name: string;
  readonly row_id: string;
  readonly op: RowChange["op"];
  /** What the change replaced. */
  readonly before: Row | null;
}

interface TouchedRow {
  readonly table_name: string;
  readonly row_id: string;
  readonly content: Row;
}

/** The row changes that the database recorded under an action, oldest first. */
export async function recordedChanges(
  tx: Reader,
  correlationId: string,
): Promise<RecordedChange[]> {
  const stored = await tx.all<StoredChange>(
    `SELECT table_name, row_id, op, before FROM audit_change
     WHERE correlation_id = $1 ORDER BY id DESC`,
    [correlationId],
  );
  if (stored.length === 0) return [];
  const touched = await tx.all<TouchedRow>("SELECT * FROM touched_rows($1)", [correlationId]);
  const keyOf = ({ table_name, row_id }: StoredChange | TouchedRow) => `${table_name} ${row_id}`;
  // From the rows as they stand now back to what each change found.
  const rows = new Map<string, Row | null>(touched.map((row) => [keyOf(row), row.content]));
  const changes = stored.map((change): RecordedChange => {
    const { table_name, row_id, op } = change;
    const after = rows.get(keyOf(change)) ?? null;
    // A prepared entry may have been written anew since: nobody knows the rest of a row that is gone.
    const isKnown = op === "delete" || (op === "update" && after !== null);
    const before = isKnown ? { ...after, ...change.before } : null;
    rows.set(keyOf(change), before);
    return { table_name, row_id, before, after };
  });
  return changes.reverse();
}

/** What a change has done so far. Most rules change nothing: it is read again only where there is more since. */
export function followChanges(tx: Reader, correlationId: string): () => Promise<RowChange[]> {
  let known: { readonly last: number | null; readonly changes: RowChange[] } | undefined;
  return async () => {
    const recorded = await tx.first<{ last: number | null }>(
      "SELECT max(id) AS last FROM audit_change WHERE correlation_id = $1",
      [correlationId],
    );
    const last = recorded?.last ?? null;
    if (known?.last !== last) {
      known = { last, changes: netChanges(await recordedChanges(tx, correlationId)) };
    }
    return known.changes;
  };
}

/** The row as it stands now, or as it was when it is gone. */
export function rowOf(change: RowChange): Row {
  return change.op === "delete" ? change.before : change.after;
}

export function netChanges(recorded: readonly RecordedChange[]): RowChange[] {
  const rows = new Map<string, { first: RecordedChange; last: RecordedChange }>();
  for (const change of recorded) {
    const key = `${change.table_name} ${change.row_id}`;
    rows.set(key, { first: rows.get(key)?.first ?? change, last: change });
  }
  return [...rows.values()].flatMap(({ first, last }): RowChange[] => {
    const row = { table: first.table_name, id: first.row_id };
    const before = first.before;
    const after = last.after;
    if (!before) return after ? [{ ...row, op: "insert", after }] : [];
    if (!after) return [{ ...row, op: "delete", before }];
    return changedColumns(before, after).length > 0
      ? [{ ...row, op: "update", before, after }]
      : [];
  });
}

/** Names of the columns that differ, apart from the moment of the change itself. */
export function changedColumns(before: Row, after: Row): string[] {
  return Object.keys(after).filter(
    (name) => name !== "updated_at" && JSON.stringify(before[name]) !== JSON.stringify(after[name]),
  );
}
