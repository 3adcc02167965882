import type { Fields } from "../../foundation/values";
import {
  isMcpError,
  type McpToolResult,
  mcpErrorText,
  mcpPayload,
  mcpValidationErrors,
} from "../calls/answers";
import {
  blockingResolveParams,
  documentBlockingActionArgs,
  entityActionArgs,
  type MutationContext,
  mcpActionArgs,
  periodBlockingActionArgs,
  reclassifyDocumentArgs,
} from "../calls/arguments";
import type { ToolCalls } from "../calls/tool-calls";
import type { QueryKey } from "../queries/registry";
import type { MutationRunner } from "./runner";

interface Failed {
  readonly ok: false;
  readonly error: string;
}

type Done<Fields = object> = ({ readonly ok: true } & Fields) | Failed;

type PatchResult =
  | { readonly ok: true }
  | (Failed & {
      readonly validationErrors?: readonly unknown[];
      /** The whole answer, when there was one. */
      readonly raw?: McpToolResult;
    });

type BlockingEntity = "document" | "period";

interface Submission {
  readonly submittedAt?: string;
  /** 0 counts. */
  readonly paymentAmount?: number;
  readonly acknowledgementRef?: string;
}

interface Desk {
  readonly calls: ToolCalls;
  readonly runMutation: MutationRunner["runMutation"];
  readonly revalidateQueries: (prefixes: readonly QueryKey[]) => Promise<void>;
  /** Of a period, else of what the session works on. */
  readonly workflowInvalidationKey: (periodId?: string | null) => QueryKey;
  readonly dropDocument: (docId: string) => void;
  /** The period to read again after an undo that names none. */
  readonly currentPeriodId: () => string | null;
}

const failed = (error: unknown): Failed => ({ ok: false, error: String(error) });

/** The changes that several screens offer. */
export function createAccountingActions(desk: Desk) {
  const { calls, runMutation, workflowInvalidationKey } = desk;

  const touched = (periodId?: string | null, ...more: QueryKey[]): QueryKey[] => [
    ["document"],
    ["view"],
    workflowInvalidationKey(periodId),
    ...more,
  ];
  const withPeriods = (periodId?: string | null) => touched(periodId, ["work-contexts"]);

  const change = (key: readonly unknown[], tool: string, args: Fields, invalidate = touched()) =>
    runMutation({ key: ["mutation", ...key], invalidate, run: () => calls.mcpCall(tool, args) });

  function changeBlocking(
    [verb, action]: readonly [verb: string, action: string],
    [type, id, code]: readonly [type: BlockingEntity, id: string, code: string],
    params: Fields,
    reason: string | undefined,
    periodId: string | null | undefined,
  ): Promise<McpToolResult> {
    const blocking_ref = `${type}:${id}:${code}`;
    const context: MutationContext = {
      ...(reason && { reason }),
      basis: { kind: "ui_click", ref: `blocking:${verb}:${blocking_ref}` },
      blocking_ref,
    };
    const run = async (): Promise<McpToolResult> => {
      switch (type) {
        case "document": {
          const args = documentBlockingActionArgs(action, id, code, params, context);
          return calls.mcpCall("document_action", args);
        }
        case "period": {
          const args = periodBlockingActionArgs(action, id, code, params, context);
          return calls.mcpCall("period_action", args);
        }
        default: {
          const error = `Type d'entité non supporté pour les blocages: ${type}`;
          return { status: "ERROR", error };
        }
      }
    };
    const key = ["mutation", "blocking", type, id, code, verb];
    return runMutation({ key, run, invalidate: touched(periodId) });
  }

  return {
    async createEntity(entity: string, data: Fields): Promise<Done<{ readonly id: string }>> {
      try {
        const args = entityActionArgs("CREATE", entity, data);
        const answer = await change(["entity", entity, "create"], "entity_action", args);
        if (isMcpError(answer)) return { ok: false, error: mcpErrorText(answer, "Échec") };
        const id = mcpPayload(answer).id ?? answer.id;
        if (!id) return { ok: false, error: "Réponse CREATE sans id" };
        return { ok: true, id: String(id) };
      } catch (error) {
        return failed(error);
      }
    },

    async patchEntity(entity: string, id: string, patch: Fields): Promise<PatchResult> {
      try {
        const args = entityActionArgs("PATCH", entity, { id, patch });
        const answer = await change(["entity", entity, id, "patch"], "entity_action", args);
        if (!isMcpError(answer)) return { ok: true };
        return {
          ok: false,
          error: mcpErrorText(answer, "Échec"),
          validationErrors: mcpValidationErrors(answer),
          raw: answer,
        };
      } catch (error) {
        return failed(error);
      }
    },

    async deleteEntity(entity: string, id: string): Promise<Done> {
      try {
        const args = entityActionArgs("DELETE", entity, { id });
        const answer = await change(["entity", entity, id, "delete"], "entity_action", args);
        if (isMcpError(answer)) return { ok: false, error: mcpErrorText(answer, "Échec") };
        if (entity === "document") desk.dropDocument(id);
        return { ok: true };
      } catch (error) {
        return failed(error);
      }
    },

    reclassifyDocument(docId: string, segments: readonly Fields[]): Promise<McpToolResult> {
      const params = reclassifyDocumentArgs(docId, segments);
      const args = entityActionArgs("RECLASSIFY_DOCUMENT", "document", params);
      return calls.mcpCall("entity_action", args);
    },

    resolveBlocking: (
      entityType: BlockingEntity,
      entityId: string,
      code: string,
      resolution?: Fields,
      periodId?: string | null,
    ) =>
      changeBlocking(
        ["resolve", "RESOLVE_BLOCKING"],
        [entityType, entityId, code],
        blockingResolveParams(resolution),
        `Résolution du blocage ${code} depuis l'application`,
        periodId,
      ),

    skipBlocking: (
      entityType: BlockingEntity,
      entityId: string,
      code: string,
      reason?: string,
      periodId?: string | null,
    ) =>
      changeBlocking(
        ["skip", "SKIP_BLOCKING"],
        [entityType, entityId, code],
        reason ? { reason } : {},
        reason,
        periodId,
      ),

    unskipBlocking: (
      entityType: BlockingEntity,
      entityId: string,
      code: string,
      periodId?: string | null,
    ) =>
      changeBlocking(
        ["unskip", "UNSKIP_BLOCKING"],
        [entityType, entityId, code],
        {},
        `Réactivation du blocage ${code} depuis l'application`,
        periodId,
      ),

    declarationPrepare(periodId: string, formCode: string, regenerate = false) {
      const params = { period_id: periodId, form_code: formCode, regenerate };
      const key = ["declaration", periodId, formCode, "prepare"];
      const args = mcpActionArgs("PREPARE", params);
      return change(key, "fiscal_action", args, withPeriods(periodId));
    },

    declarationSubmit(declarationId: string, told: Submission = {}, periodId?: string | null) {
      const params = {
        declaration_id: declarationId,
        ...(told.submittedAt && { submitted_at: told.submittedAt }),
        ...(told.paymentAmount !== undefined && { payment_amount: told.paymentAmount }),
        ...(told.acknowledgementRef && { acknowledgement_ref: told.acknowledgementRef }),
      };
      const key = ["declaration", declarationId, "submit"];
      return change(key, "fiscal_action", mcpActionArgs("SUBMIT", params), withPeriods(periodId));
    },

    periodClose(periodId: string) {
      const args = mcpActionArgs("CLOSE", { period_id: periodId });
      return change(["period", periodId, "close"], "period_action", args, withPeriods(periodId));
    },

    /** Takes back an action of the history. */
    async undoAction(correlationId: string, periodId?: string | null): Promise<Done> {
      const target = periodId ?? desk.currentPeriodId();
      try {
        const result = await runMutation({
          key: ["mutation", "undo", correlationId],
          invalidate: touched(target),
          run: () => calls.mcpAction("undo_action", "UNDO", { correlation_id: correlationId }),
        });
        if (!result.ok) {
          const reason = String(result.message ?? result.error ?? "Echec");
          const advice = result.suggested_alternative;
          throw new Error(advice ? `${reason}\n${advice}` : reason);
        }
        const changed = result.period_id;
        if (typeof changed === "string" && changed !== target) {
          await desk.revalidateQueries(touched(changed));
        }
        return { ok: true };
      } catch (error) {
        return failed(error);
      }
    },
  };
}
