type Made = "bank_account" | "commitment" | "third_party";

const isSubject = (table: Made, id: string) =>
  `subjects @> jsonb_build_array(jsonb_build_object('entity_type', '${table}', 'entity_id', ${id}))`;

/** Condition in SQL: the record came along with a piece that was read, and nobody asked for it. */
export const cameAlong = (table: Made, id: string) => `EXISTS (
  SELECT FROM audit_change made LEFT JOIN audit_action action USING (correlation_id)
  WHERE table_name = '${table}' AND row_id = ${id} AND op = 'insert'
    AND (action.correlation_id IS NULL OR NOT ${isSubject(table, id)}))`;

/** Nor has anybody changed it by hand since, or he took that back. */
export const isUntouched = (table: Made, id: string) => `${cameAlong(table, id)} AND NOT EXISTS (
  SELECT FROM audit_action change WHERE entities @> ARRAY['${table}:' || ${id}]
    AND ${isSubject(table, id)} AND undo_of IS NULL
    AND NOT EXISTS (SELECT FROM audit_action undoing WHERE undoing.undo_of = change.correlation_id))`;
