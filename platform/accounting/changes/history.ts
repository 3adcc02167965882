/*
 * Writes a carried-out action into the audit tables, inside the transaction that is about to
 * commit it. `enterInHistory` inserts one `audit_action` row with a readable summary, then hands
 * the moment that the database gave it to `recordBlockings`, which logs the ended blockings and
 * marks skipped ones that came back. The correlation id ties the rows together.
 */
import type { Request } from "../core/arguments";
import { json, type Transaction } from "../core/database";
import type { RowChange } from "../core/recorded";
import type { Caller, Tool } from "../core/tool";
import { blockingPhase, blockingTitle } from "../records/blockings";
import type { BlockingChanges } from "./blocking-changes";
import type { Entity } from "./entities";
import type { Subject } from "./subjects";

/** A change that was carried out and is about to be committed. */
export interface Action {
  readonly correlationId: string;
  readonly tool: Tool;
  readonly request: Request;
  readonly caller: Caller;
  readonly label: string;
  readonly details: readonly string[];
  readonly changes: readonly RowChange[];
  readonly entities: readonly Entity[];
  readonly subjects: readonly Subject[];
  readonly blockings: BlockingChanges;
  /** Periods touched themselves, or whose days hold something touched. */
  readonly periodIds: readonly string[];
  /** The action that this one takes back. */
  readonly undoOf: string | undefined;
}

export async function enterInHistory(tx: Transaction, action: Action): Promise<void> {
  const { tool, request, caller, entities } = action;
  const { reason, basis, blockingRef } = request.motive;
  // The moment is the clock cut to milliseconds, or one past the latest entry if that is later:
  // with a last entry at .005 and the clock still at .005, this one gets .006. In an empty table
  // `max` is null, which `greatest` ignores. Entities without an `op` were touched only
  // indirectly: they are listed in `entities` but add nothing to `operations`.
  const entry = await tx.first<{ action_at: string }>(
    `INSERT INTO audit_action (correlation_id, action_at, business_action, action, actor, session_id,
       reason, basis, blocking_ref, summary, subjects, entities, operations, period_ids,
       mutation_count, undo_of)
     SELECT $1, greatest(date_trunc('milliseconds', clock_timestamp()),
                         (SELECT max(action_at) + interval '1 ms' FROM audit_action)),
       $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12, $13, $14, $15
     RETURNING action_at`,
    [
      action.correlationId,
      tool.name,
      request.action ?? null,
      caller.actor,
      caller.session ?? null,
      reason,
      json(basis),
      blockingRef ?? null,
      summarise(action),
      json(action.subjects),
      entities.map((entity) => `${entity.type}:${entity.id}`),
      [...new Set(entities.flatMap(({ type, op }) => (op ? [`${type}:${op}`] : [])))],
      action.periodIds,
      action.changes.length,
      action.undoOf ?? null,
    ],
  );
  if (entry) await recordBlockings(tx, action.correlationId, entry.action_at, action.blockings);
}

/** "titre · détail · Motif : raison" */
function summarise({ label, details, request, blockings }: Action): string {
  // Skipped blockings stay out of the summary; they are found in `audit_blocking` alone.
  const resolved = blockings.ended
    .filter(({ outcome }) => outcome === "resolved")
    .map(({ blocking }) => `Blocage résolu: ${blockingTitle(blocking.code)}`);
  const parts = [label, ...new Set([...details, ...resolved])];
  // The `reason` column is filled either way; the summary repeats it only when the motive counts
  // as given.
  if (request.motive.given) parts.push(`Motif : ${request.motive.reason}`);
  return parts.join(" · ");
}

async function recordBlockings(
  tx: Transaction,
  correlationId: string,
  at: string,
  { ended, reopened }: BlockingChanges,
): Promise<void> {
  // One insert at a time, because each reads the `max` that the one before it left: two blockings
  // ended at .100 get .100 and .101 if nothing later is on record. The period is the entity itself
  // or else the EXERCICE around the document's day, and null when neither is found. Two such years
  // around one day would make the subquery fail.
  for (const { entityType, entityId, blocking, outcome } of ended) {
    // Pages go through this list by its moments alone, so no two may be the same.
    await tx.run(
      `INSERT INTO audit_blocking (correlation_id, resolved_at, period_id, entity_type, entity_id,
         code, label, kind, stage, outcome)
       SELECT $1, greatest($2::timestamptz,
                           (SELECT max(resolved_at) + interval '1 ms' FROM audit_blocking)),
         coalesce(
           (SELECT id FROM period WHERE id = $4),
           (SELECT period.id FROM period JOIN document
              ON document.doc_date BETWEEN period.start_date AND period.end_date
            WHERE document.id = $4 AND period.type = 'EXERCICE')),
         $3, $4, $5, $6, $7, $8, $9`,
      [
        correlationId,
        at,
        entityType,
        entityId,
        blocking.code,
        blockingTitle(blocking.code),
        blocking.kind,
        blockingPhase(blocking.section),
        outcome,
      ],
    );
  }
  // Only skips still in force are stamped, so a skip that was lifted earlier keeps its first
  // moment and resolved rows stay as they are.
  for (const { entityType, entityId, code } of reopened) {
    await tx.run(
      `UPDATE audit_blocking SET unskipped_at = now()
       WHERE entity_type = $1 AND entity_id = $2 AND code = $3
         AND outcome = 'skipped' AND unskipped_at IS NULL`,
      [entityType, entityId, code],
    );
  }
}
