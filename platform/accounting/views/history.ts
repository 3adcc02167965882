/*
 * Defines three views of the audit trail: all actions, the actions that touched one document, and
 * the blocking questions that stand resolved. The first two share their columns and the shortening
 * of subjects; the first and the last share the paging parameters. Entries come newest first, and
 * the next page is asked for with the moment of the last one read.
 */
import { z } from "zod";
import { optional, text, verbatim, whole } from "../core/fields";
import type { Answer } from "../core/tool";
import { savedView } from "./saved-view";

/** The moment of an entry is the only mark by which pages go on, so it is unique. */
const page = { limit: optional(whole), before_ts: optional(verbatim) };

/**
 * A query that uses these columns must call its audit_action table "action", because the subquery
 * refers to it by that name. Whether an action is undone is worked out from a later action
 * pointing back at it.
 */
const columns = `correlation_id, business_action, actor, action_at, mutation_count, entities,
  operations, subjects, summary,
  EXISTS (SELECT 1 FROM audit_action undo WHERE undo.undo_of = action.correlation_id) AS undone`;

const mostSubjects = 3;

/** An approval of a whole month names each of its entries. */
function brief({ entities: _, operations: __, subjects, ...action }: Answer): Answer {
  // Subjects that are missing or not a list count as none. With five, three are named and
  // other_subjects is 2; with exactly three, the field is left out.
  const named = Array.isArray(subjects) ? subjects : [];
  const more = named.length - mostSubjects;
  return {
    ...action,
    subjects: named.slice(0, mostSubjects),
    ...(more > 0 && { other_subjects: more }),
  };
}

export const history = savedView({
  name: "audit-history",
  label: "Historique des actions",
  brief,
  params: z.object({ ...page, period_id: optional(text), session_id: optional(text) }),
  // A null parameter switches its condition off, and LIMIT NULL returns all rows. The comparison
  // with before_ts is strict, so the last entry of one page does not open the next. The CASE lets
  // a period take precedence: the session counts only when no period is given.
  statement: ({ limit, before_ts, period_id, session_id }) => ({
    // A period's history tells the work of all sessions.
    sql: `SELECT ${columns} FROM audit_action action
          WHERE ($1::timestamptz IS NULL OR action_at < $1)
            AND CASE WHEN $2::text IS NOT NULL THEN period_ids @> ARRAY[$2]
                     ELSE $3::text IS NULL OR session_id = $3 END
          ORDER BY action_at DESC LIMIT $4`,
    values: [before_ts ?? null, period_id ?? null, session_id ?? null, limit ?? null],
  }),
});

export const documentHistory = savedView({
  name: "audit-document-history",
  label: "Historique de la pièce",
  brief,
  params: z.object({ doc_id: text }),
  // Gathers the keys of the document and of what hangs on it, written as "table:id" like the
  // entities of an action, and keeps the actions that share at least one. The document's key is
  // built from the parameter, so the actions are found even if its row is gone. An action on five
  // entities, two of them in this set, gives in_scope_count 2 and other_entities_count 3.
  statement: ({ doc_id }) => ({
    sql: `WITH own AS (
            SELECT array_agg(entity) AS parts FROM (
              SELECT 'document:' || $1 AS entity
              UNION SELECT 'source_file:' || source_file_id FROM document WHERE id = $1
              UNION SELECT 'journal_entry_header:' || id FROM journal_entry_header
                WHERE source_doc_id = $1
              UNION SELECT 'reconciliation_group:' || group_id FROM reconciliation_item
                WHERE doc_id = $1
              UNION SELECT 'bank_transaction:' || id FROM bank_transaction WHERE document_id = $1
            ) part)
          SELECT ${columns}, touched AS in_scope_count,
            cardinality(action.entities) - touched AS other_entities_count,
            EXISTS (SELECT 1 FROM audit_change change
                    WHERE change.correlation_id = action.correlation_id
                      AND table_name = 'document' AND row_id = $1 AND op = 'insert') AS is_creation
          FROM audit_action action, own, LATERAL (
            SELECT count(*)::integer AS touched FROM unnest(action.entities) AS entity
            WHERE entity = ANY (parts)) scope
          WHERE action.entities && parts ORDER BY action_at DESC`,
    values: [doc_id],
  }),
});

export const resolvedBlockings = savedView({
  name: "audit-resolved",
  label: "Points résolus",
  params: z.object({ ...page, period_id: optional(text) }),
  // A point belongs to the asked period if it was raised there or if its document is dated within
  // it. The outer joins keep points that concern no document, such as a question about a period.
  // Points that were asked again or whose action was undone drop out, as they are open once more.
  statement: ({ limit, before_ts, period_id }) => ({
    // A piece lies in several periods; the answer names the one that was asked for.
    sql: `SELECT coalesce($2, blocking.period_id) AS period_id, entity_type, entity_id, code,
            blocking.label, document.nature AS entity_nature, document.amount AS entity_amount,
            kind, blocking.stage, resolved_at, actor, storage_url, correlation_id, business_action
          FROM audit_blocking blocking JOIN audit_action action USING (correlation_id)
          LEFT JOIN document ON entity_type = 'document' AND document.id = entity_id
          LEFT JOIN source_file ON source_file.id = source_file_id
          WHERE unskipped_at IS NULL AND ($1::timestamptz IS NULL OR resolved_at < $1)
            AND ($2::text IS NULL OR blocking.period_id = $2 OR EXISTS (
              SELECT 1 FROM period WHERE period.id = $2 AND doc_date BETWEEN start_date AND end_date))
            AND NOT EXISTS (SELECT 1 FROM audit_action undo WHERE undo.undo_of = correlation_id)
          ORDER BY resolved_at DESC LIMIT $3`,
    values: [before_ts ?? null, period_id ?? null, limit ?? null],
  }),
});
