import type { Reader } from "../core/database";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { groupBy } from "../records/group";

/** Rows that are parts of a record: whoever touches them touches the record. */
const owners: Readonly<Record<string, { table: string; column: string }>> = {
  commitment_schedule: { table: "commitment", column: "commitment_id" },
  depreciation_schedule: { table: "fixed_asset", column: "fixed_asset_id" },
  document_link: { table: "document", column: "child_id" },
  fiscal_input: { table: "period", column: "period_id" },
  fiscal_obligation: { table: "period", column: "period_id" },
  journal_entry_line: { table: "journal_entry_header", column: "header_id" },
  lettering_item: { table: "lettering_group", column: "group_id" },
  reconciliation_item: { table: "reconciliation_group", column: "group_id" },
};

export interface Entity {
  readonly type: string;
  readonly id: string;
  readonly op: RowChange["op"] | undefined;
  /** Its row, when the action changed it. */
  readonly row: Row | undefined;
}

/** The records that an action touched, each once, in order of their first change. */
export function touchedEntities(changes: readonly RowChange[]): Entity[] {
  const entities = new Map<string, Entity>();
  const touch = (entity: Entity) => {
    const key = `${entity.type}:${entity.id}`;
    const known = entities.get(key);
    if (!known?.row) entities.set(key, { ...entity, op: entity.op ?? known?.op });
  };
  for (const change of changes) {
    const row = rowOf(change);
    const owner = owners[change.table];
    if (owner)
      touch({ type: owner.table, id: String(row[owner.column]), op: "update", row: undefined });
    else touch({ type: change.table, id: change.id, op: change.op, row });
    // A reconciliation is about its movement, whose own row may stay as it is.
    if (change.table === "reconciliation_group" && row.txn_id) {
      touch({ type: "bank_transaction", id: String(row.txn_id), op: undefined, row: undefined });
    }
  }
  return [...entities.values()];
}

/** Entities with their current rows; those that are gone keep the last one. */
export async function withRows(tx: Reader, entities: readonly Entity[]): Promise<Entity[]> {
  const missing = groupBy(
    entities.filter((entity) => !entity.row),
    (entity) => entity.type,
  );
  const rows = new Map<string, Row>();
  for (const [type, group] of missing) {
    const found = await tx.all<{ id: string; row: Row }>(
      `SELECT id, to_jsonb(entity) AS row FROM ${type} entity WHERE id = ANY ($1)`,
      [group.map((entity) => entity.id)],
    );
    for (const { id, row } of found) rows.set(`${type}:${id}`, row);
  }
  return entities.map((entity) =>
    entity.row ? entity : { ...entity, row: rows.get(`${entity.type}:${entity.id}`) },
  );
}
