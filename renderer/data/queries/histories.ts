/*
 * Reads what was done in the books from two audit views, one for a single piece and one for the
 * whole work, page by page. Rows arrive untyped, and toAction turns those of both views into the
 * same shape, with toSubjects for what each action was about. Nothing is sorted here: entries keep
 * the order in which the view gives them.
 */
import { type Fields, isRecord, listOf, numberOf, textOf } from "../../foundation/values";
import type { Books } from "../books";
import { readView } from "./views";

const HISTORY_PAGE_SIZE = 50;

interface HistoryAction {
  readonly correlationId: string;
  readonly businessAction: string;
  /** "USER", "LLM" or "SYSTEM". */
  readonly actor: string;
  /** Milliseconds; not a number when the time can't be read. */
  readonly actionAt: number;
  readonly mutationCount: number;
  readonly entities: readonly unknown[];
  readonly operations: readonly unknown[];
  readonly summary: string;
  readonly subjects: readonly WorkflowHistorySubject[];
  readonly undone: boolean;
}

/** An action that touched a piece. */
export interface DocumentHistoryEntry extends HistoryAction {
  readonly inScopeCount: number;
  readonly otherEntitiesCount: number;
  readonly isCreation: boolean;
}

export type WorkflowHistoryEntry = HistoryAction;

/** Something that an action was about. */
export interface WorkflowHistorySubject {
  readonly entityType: string;
  readonly entityId: string;
  readonly label: string;
  /**
   * This and the next three are missing, not empty, when the row has no value for them.
   */
  readonly detail?: string;
  readonly amount?: string;
  readonly date?: string;
  readonly target?: string;
}

interface HistoryPage<Entry> {
  readonly entries: readonly Entry[];
  /**
   * Found out by asking for one row too many, not by counting.
   */
  readonly hasMore: boolean;
}

interface PageOptions {
  readonly periodId?: string | null;
  /** Time of the last entry that is there. */
  readonly beforeTs?: string;
  readonly limit?: number;
  readonly sessionId?: string | null;
}

/**
 * Both loaders build on this, so the two views must name these columns alike.
 */
const toAction = (row: Fields): HistoryAction => ({
  correlationId: textOf(row.correlation_id),
  businessAction: textOf(row.business_action),
  actor: textOf(row.actor),
  actionAt: Date.parse(textOf(row.action_at)),
  mutationCount: numberOf(row.mutation_count),
  entities: listOf(row.entities),
  operations: listOf(row.operations),
  summary: textOf(row.summary),
  subjects: toSubjects(row.subjects),
  undone: Boolean(row.undone),
});

function toSubjects(value: unknown): WorkflowHistorySubject[] {
  return listOf(value)
    .filter(isRecord)
    .map((item) => {
      // Only null and undefined are left out: an amount of 0 is kept as "0".
      const more = ["detail", "amount", "date", "target"].flatMap((field) => {
        const told = item[field];
        return told === undefined || told === null ? [] : [[field, String(told)]];
      });
      return {
        entityType: textOf(item.entity_type),
        entityId: textOf(item.entity_id),
        label: textOf(item.label).trim(),
        ...Object.fromEntries(more),
      };
    })
    .filter(({ entityType, entityId, label }) => entityType && entityId && label);
}

/** What was done, newest first. */
export function createHistories(books: Books, boundSessionId: () => string | null) {
  return {
    async loadDocumentHistory(docId: string): Promise<DocumentHistoryEntry[]> {
      const { rows } = await readView(books, "audit-document-history", { doc_id: docId });
      return rows.map((row) => ({
        ...toAction(row),
        inScopeCount: numberOf(row.in_scope_count),
        otherEntitiesCount: numberOf(row.other_entities_count),
        isCreation: Boolean(row.is_creation),
      }));
    },

    async loadWorkflowHistory({
      limit = HISTORY_PAGE_SIZE,
      periodId,
      beforeTs,
      sessionId,
    }: PageOptions = {}): Promise<HistoryPage<WorkflowHistoryEntry>> {
      // A session that is given wins. Otherwise the bound one counts, but only together with a
      // period; without either, the view is asked for no particular session.
      const session = sessionId ?? (periodId ? boundSessionId() : undefined);
      const { rows } = await readView(books, "audit-history", {
        // One row more tells whether another page follows.
        limit: limit + 1,
        ...(periodId && { period_id: periodId }),
        ...(session && { session_id: session }),
        ...(beforeTs && { before_ts: beforeTs }),
      });
      // With a limit of 50, 51 rows are asked for. If 51 come, 50 are returned and hasMore is
      // true; if exactly 50 come, it is false.
      return { entries: rows.slice(0, limit).map(toAction), hasMore: rows.length > limit };
    },
  };
}
