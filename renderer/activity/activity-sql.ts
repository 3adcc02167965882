import { type UndoObstacle, undoObstacles } from "../../platform/accounting/records/undo-obstacles";
import { sql } from "../foundation/sql";

/** Actions that were taken back, by whomever. */
export const UNDONE_ACTIONS_SQL = sql<{ readonly id: string }>`
  SELECT undo_of AS id FROM audit_action WHERE undo_of IS NOT NULL ORDER BY id`;

/** What keeps some actions from being taken back. */
export const undoObstaclesSql = (ids: readonly string[]) =>
  sql<UndoObstacle>`${undoObstacles(`correlation_id IN ('${ids.join("','")}')`)}`;

interface OpenQuestion {
  readonly id: string;
  readonly code: string;
}

/** What is still to be answered on some pieces and periods. */
export const openQuestionsSql = (ids: readonly string[]) => sql<OpenQuestion>`
  SELECT record.id, reason->>'code' AS code
  FROM (SELECT id, blocking_reasons FROM document
    UNION ALL SELECT id, blocking_reasons FROM period) record
  CROSS JOIN jsonb_array_elements(record.blocking_reasons) reason
  WHERE record.id = ANY (ARRAY['${ids.join("','")}']) ORDER BY id, code`;
