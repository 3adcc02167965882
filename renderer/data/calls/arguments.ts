/*
 * Builds the argument objects that tool calls send, without sending anything. The action helpers
 * all pass through mcpActionArgs, so each of their results has an action, its params and a context
 * whose reason and basis are filled in when the caller gives none. The remaining helpers shape
 * single payloads for a reclassification, a workflow status and a view.
 */
import type { Fields } from "../../foundation/values";

/** Why a change is made, for the history of the books. */
export interface MutationContext {
  readonly reason?: string;
  readonly basis?: { readonly kind: "ui_click"; readonly ref?: string };
  /** The blocking that it answers: type, id and code, joined by colons. */
  readonly blocking_ref?: string;
}

export function mcpActionArgs(action: string, params: Fields = {}, context: MutationContext = {}) {
  // Reason and basis are taken out of the spread, so an explicit undefined falls back to the
  // default instead of overwriting it. CLOSE without a context gets the reason "Action CLOSE
  // depuis l'application".
  const { reason, basis, ...more } = context;
  return {
    action,
    params,
    context: {
      ...more,
      reason: reason ?? `Action ${action} depuis l'application`,
      basis: basis ?? { kind: "ui_click" },
    },
  };
}

export const entityActionArgs = (
  action: string,
  entity: string,
  params?: Fields,
  context?: MutationContext,
) => ({ ...mcpActionArgs(action, params, context), entity });

/**
 * The params are spread last, so a document_id or code among them wins over the argument.
 */
export const documentBlockingActionArgs = (
  action: string,
  documentId: string,
  code: string,
  params: Fields = {},
  context?: MutationContext,
) => mcpActionArgs(action, { document_id: documentId, code, ...params }, context);

export const periodBlockingActionArgs = (
  action: string,
  periodId: string,
  code: string,
  params: Fields = {},
  context?: MutationContext,
) => mcpActionArgs(action, { period_id: periodId, code, ...params }, context);

export const blockingResolveParams = (resolution?: Fields) => (resolution ? { resolution } : {});

export const reclassifyDocumentArgs = (documentId: string, segments: readonly Fields[]) => ({
  document_id: documentId,
  segments,
});

/** Of one period, or of the whole company. */
export const workflowStatusArgs = (periodId?: string | null) =>
  periodId ? { read_only: true, period_id: periodId } : { read_only: true, scope: "global" };

export const viewArgs = (name: string, params: Fields = {}, limit = 0) => ({ name, params, limit });
