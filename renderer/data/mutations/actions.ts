/*
 * Offers the changes to the books as functions that build the parameters of a tool call and,
 * except for reclassifying, send it through `runMutation` with a key and, where needed, the
 * queries to read again. Creating, patching, deleting and undoing turn refusals and thrown errors
 * into a result with `ok: false`. Blocking and declaration actions hand on the answer without
 * catching, so their callers deal with both.
 */
import type {
  EntityName,
  EntityPatch,
  MutationContext,
  NewEntity,
  ToolParams,
  Written,
} from "../../../platform/accounting/calls";
import type { ToldAmount } from "../../../platform/accounting/records/declarations";
import type { ToolRefusal, ValidationError } from "../../../platform/accounting/records/refusals";
import type { Fields } from "../../foundation/values";
import { isMcpError, type McpToolResult, mcpErrorText, remarksOf } from "../calls/answers";
import type { ToolCalls } from "../calls/tool-calls";
import { plainReason } from "../plain-reason";
import type { QueryKey } from "../queries/queries";
import type { MutationRunner } from "./runner";

interface Failed {
  readonly ok: false;
  readonly error: string;
  readonly code?: ToolRefusal["code"];
  /** The fields that weren't taken. */
  readonly validationErrors?: readonly ValidationError[] | undefined;
}

/**
 * `ok` has to be checked first: it decides whether the told fields or the error are there.
 */
type Done<Told = object> = ({ readonly ok: true } & Told) | Failed;

type BlockingEntity = "document" | "period";

interface Submission {
  readonly submittedAt?: string;
  /** 0 counts. */
  readonly paymentAmount?: number;
  readonly acknowledgementRef?: string;
}

/**
 * Periods come through functions, since what is worked on changes while the actions live on.
 */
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

/**
 * For what was thrown: unlike a refusal, it has neither code nor fields to show.
 */
const failed = (error: unknown): Failed => ({ ok: false, error: plainReason(error) });
const refused = (refusal: ToolRefusal): Failed => ({
  ok: false,
  error: mcpErrorText(refusal),
  ...(refusal.code && { code: refusal.code }),
  validationErrors: refusal.validation_errors,
});

/** The changes that several screens offer. */
export function createAccountingActions(desk: Desk) {
  const { calls, runMutation, workflowInvalidationKey } = desk;

  // Without a period, the key is that of what the session works on.
  const workOf = (periodId?: string | null): QueryKey[] => [workflowInvalidationKey(periodId)];
  // For declarations, which have the list of work contexts read again as well; blockings and undo
  // make do with `workOf`.
  const withPeriods = (periodId?: string | null) => [...workOf(periodId), ["work-contexts"]];

  // Puts "mutation" before the key, so ["undo", "c1"] runs as ["mutation", "undo", "c1"]. Without
  // `invalidate` the runner gets undefined.
  const change = <Answer extends object>(
    key: readonly unknown[],
    run: () => Promise<Answer>,
    invalidate?: readonly QueryKey[],
  ) => runMutation({ key: ["mutation", ...key], invalidate, run });

  /** Answers, skips or asks again what a blocking is about. */
  function changeBlocking(
    verb: "RESOLVE" | "SKIP" | "UNSKIP",
    [type, id, code]: readonly [type: BlockingEntity, id: string, code: string],
    params: { readonly resolution?: Fields; readonly reason?: string },
    reason: string | undefined,
    periodId: string | null | undefined,
  ): Promise<McpToolResult> {
    // Code "X" on document "d1" gives "document:d1:X", and when resolved the basis below reads
    // "blocking:resolve:document:d1:X".
    const blocking_ref = `${type}:${id}:${code}`;
    const word = verb.toLowerCase();
    // An empty reason is left out altogether. `as const` keeps the literal types of the basis.
    const context = {
      ...(reason && { reason }),
      basis: { kind: "ui_click", ref: `blocking:${word}:${blocking_ref}` },
      blocking_ref,
    } as const;
    const action = `${verb}_BLOCKING` as const;
    // The same id goes out as `document_id` or `period_id`, each with the tool that knows it.
    const run = (): Promise<McpToolResult> =>
      type === "document"
        ? calls.callAction("document_action", action, { document_id: id, code, ...params }, context)
        : calls.callAction("period_action", action, { period_id: id, code, ...params }, context);
    // The verb is part of the key, so skipping and resolving one blocking are told apart.
    return change(["blocking", type, id, code, word], run, workOf(periodId));
  }

  return {
    async createEntity<Entity extends EntityName, Data extends object>(
      entity: Entity,
      data: Written<Data, NewEntity<Entity>>,
    ): Promise<Done<{ readonly id: string; readonly remarks: string | undefined }>> {
      try {
        const run = () => calls.callEntity("CREATE", entity, data as NewEntity<Entity>);
        // There is no id yet, so all creations of one kind of entity share this key.
        const answer = await change(["entity", entity, "create"], run);
        if (isMcpError(answer)) return refused(answer);
        return { ok: true, id: answer.id, remarks: remarksOf(answer) };
      } catch (error) {
        return failed(error);
      }
    },

    async patchEntity<Entity extends EntityName, Data extends object>(
      entity: Entity,
      id: string,
      patch: Written<Data, EntityPatch<Entity>>,
      { known, ...context }: MutationContext & { readonly known?: Fields | undefined } = {},
    ): Promise<Done> {
      try {
        // `known` was taken out of the context above: it travels with the patch, and only if
        // given, while the rest goes as context.
        const params = { id, patch: patch as EntityPatch<Entity>, ...(known && { known }) };
        const run = () => calls.callEntity("PATCH", entity, params, context);
        const answer = await change(["entity", entity, id, "patch"], run);
        return isMcpError(answer) ? refused(answer) : { ok: true };
      } catch (error) {
        return failed(error);
      }
    },

    /** `onTaken` runs before screens read again what is gone. */
    async deleteEntity(
      entity: EntityName,
      id: string,
      onTaken?: () => void,
    ): Promise<Done<{ readonly correlationId: string | undefined }>> {
      try {
        // `onTaken` sits inside `run`, so it is done before the runner has the answer. A refusal
        // leaves it uncalled.
        const run = async () => {
          const answer = await calls.callEntity("DELETE", entity, { id });
          if (!isMcpError(answer)) onTaken?.();
          return answer;
        };
        const answer = await change(["entity", entity, id, "delete"], run);
        if (isMcpError(answer)) return refused(answer);
        // Comes after the check for a refusal: a piece that stays in the books keeps its loaded
        // detail.
        if (entity === "document") desk.dropDocument(id);
        return { ok: true, correlationId: answer.presentation?._correlation_id };
      } catch (error) {
        return failed(error);
      }
    },

    // Goes straight to the tool, without the runner: no mutation key, no queries named to read
    // again, and the answer comes back as it is.
    reclassifyDocument: (
      document_id: string,
      segments: ToolParams<"entity_action", "RECLASSIFY_DOCUMENT">["segments"],
    ) => calls.callEntity("RECLASSIFY_DOCUMENT", "document", { document_id, segments }),

    // Without a resolution the parameter is left out, but the reason is sent all the same.
    resolveBlocking: (
      entityType: BlockingEntity,
      entityId: string,
      code: string,
      resolution?: Fields,
      periodId?: string | null,
    ) =>
      changeBlocking(
        "RESOLVE",
        [entityType, entityId, code],
        resolution ? { resolution } : {},
        `Résolution du blocage ${code} depuis l'application`,
        periodId,
      ),

    // The reason goes both into the parameters and into the context; without one, neither has it.
    skipBlocking: (
      entityType: BlockingEntity,
      entityId: string,
      code: string,
      reason?: string,
      periodId?: string | null,
    ) =>
      changeBlocking(
        "SKIP",
        [entityType, entityId, code],
        reason ? { reason } : {},
        reason,
        periodId,
      ),

    // Takes nothing but the blocking itself: the parameters stay empty and the reason is a fixed
    // sentence.
    unskipBlocking: (
      entityType: BlockingEntity,
      entityId: string,
      code: string,
      periodId?: string | null,
    ) =>
      changeBlocking(
        "UNSKIP",
        [entityType, entityId, code],
        {},
        `Réactivation du blocage ${code} depuis l'application`,
        periodId,
      ),

    declarationPrepare(periodId: string, formCode: string, regenerate = false) {
      const params = { period_id: periodId, form_code: formCode, regenerate };
      return change(
        ["declaration", periodId, formCode, "prepare"],
        () => calls.callAction("fiscal_action", "PREPARE", params),
        withPeriods(periodId),
      );
    },

    /** Amounts by their box: the return is prepared again with them. */
    declarationComplete(periodId: string, formCode: string, inputs: readonly ToldAmount[]) {
      // The first amount that names a form decides. With `formCode` "A" and inputs [{}, {
      // form_code: "B" }], "B" is sent, while the mutation key keeps "A".
      const form_code = inputs.find((one) => one.form_code)?.form_code ?? formCode;
      const params = { period_id: periodId, form_code, inputs: [...inputs] };
      return change(
        ["declaration", periodId, formCode, "complete"],
        () => calls.callAction("fiscal_action", "UPSERT_INPUTS", params),
        withPeriods(periodId),
      );
    },

    declarationSubmit(declarationId: string, told: Submission = {}, periodId?: string | null) {
      // Empty texts are left out, but an amount of 0 is sent: { submittedAt: "", paymentAmount: 0
      // } adds just `payment_amount: 0` to the id.
      const params = {
        declaration_id: declarationId,
        ...(told.submittedAt && { submitted_at: told.submittedAt }),
        ...(told.paymentAmount !== undefined && { payment_amount: told.paymentAmount }),
        ...(told.acknowledgementRef && { acknowledgement_ref: told.acknowledgementRef }),
      };
      // The key goes by the declaration; the period only says what to read again, and falls back
      // to what is worked on.
      return change(
        ["declaration", declarationId, "submit"],
        () => calls.callAction("fiscal_action", "SUBMIT", params),
        withPeriods(periodId),
      );
    },

    /** Takes back an action of the history. */
    async undoAction(correlationId: string, periodId?: string | null): Promise<Done> {
      // Settled before the call, so the comparison further down holds even if the screen moves to
      // another period meanwhile.
      const target = periodId ?? desk.currentPeriodId();
      try {
        const answer = await change(
          ["undo", correlationId],
          () => calls.callAction("undo_action", "UNDO", { correlation_id: correlationId }),
          workOf(target),
        );
        if (isMcpError(answer)) {
          const { suggested_alternative: advice } = answer;
          // The advice gets a line of its own; `filter` drops it when there is none.
          return { ok: false, error: [mcpErrorText(answer), advice].filter(Boolean).join("\n") };
        }
        const { period_id: changed } = answer;
        // The undone action may belong to another period. With target "p1" and answer "p2",
        // `change` has named "p1" and this adds "p2"; the same period or none needs nothing more.
        if (changed && changed !== target) await desk.revalidateQueries(workOf(changed));
        return { ok: true };
      } catch (error) {
        return failed(error);
      }
    },
  };
}
