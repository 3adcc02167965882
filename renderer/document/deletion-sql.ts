/*
 * Builds the query for the latest action that deleted a document and still stands: undo actions
 * are left out, and so are actions that another one has undone.
 */
import { sql } from "../foundation/sql";

interface Deletion {
  readonly id: string;
  readonly day: string;
}

/** The action that deleted a piece, unless it was taken back. */
export const deletionSql = (id: string) => sql<Deletion>`SELECT action.correlation_id AS id,
  action.action_at::date::text AS day
  FROM audit_change change JOIN audit_action action USING (correlation_id)
  WHERE change.table_name = 'document' AND change.row_id = '${id}' AND change.op = 'delete'
    AND action.undo_of IS NULL
    AND NOT EXISTS (SELECT FROM audit_action undo WHERE undo.undo_of = action.correlation_id)
  ORDER BY action.action_at DESC LIMIT 1`;
