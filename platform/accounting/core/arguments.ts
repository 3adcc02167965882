import { z } from "zod";
import { choice, optional, parse, record, text, whole } from "./fields";
import { toJsonSchema } from "./json-schema";
import { Refusal } from "./refusal";
import type { ActionTool, Caller, Operation, Tool } from "./tool";

/** Why a change was made; kept with it in the history. */
interface Motive {
  readonly reason: string;
  readonly basis: { readonly kind: string; readonly ref?: string | undefined };
  readonly blockingRef?: string | undefined;
  /** False when no person and no agent gave a reason: the history then shows none. */
  readonly given: boolean;
}

export interface Request {
  readonly operation: Operation;
  readonly action: string | undefined;
  readonly entity: string | undefined;
  readonly params: Readonly<Record<string, unknown>>;
  readonly motive: Motive;
  /** The last change of the books that the caller has seen; it wants none after that. */
  readonly asOf?: number | undefined;
}

const context = z.object({
  reason: optional(text),
  basis: optional(z.object({ kind: optional(text), ref: optional(text) })),
  blocking_ref: optional(text),
});

const envelope = z.looseObject({
  action: text,
  params: optional(record),
  context: optional(context.extend({ as_of: optional(whole) })),
  entity: optional(text),
});

/** Fields of `params` that say why, as the context does: the agent needs to give one of both. */
const spokenReasons = z.object({
  reason: optional(text).catch(undefined),
  justification: optional(text).catch(undefined),
  rejection_reason: optional(text).catch(undefined),
});

export function readRequest(tool: Tool, args: unknown, caller: Caller): Request {
  if ("operation" in tool) {
    return {
      operation: tool.operation,
      action: undefined,
      entity: undefined,
      params: parse(record, args ?? {}),
      motive: defaultMotive(tool.name),
    };
  }
  // Agents often forget to wrap the parameters.
  const { action, context: given, entity, params: wrapped, ...loose } = parse(envelope, args);
  const params = wrapped ?? loose;
  const operation = Object.hasOwn(tool.actions, action) ? tool.actions[action] : undefined;
  if (!operation) {
    const known = Object.keys(tool.actions).join(", ");
    throw new Refusal(`Cette action n’existe pas. Il y a\u00a0: ${known}.`, {
      code: "bad_request",
    });
  }
  const spoken = spokenReasons.parse(params);
  const reason = given?.reason ?? spoken.reason ?? spoken.justification ?? spoken.rejection_reason;
  if (!reason && caller.actor === "LLM" && operation.kind === "change") {
    throw new Refusal("Indiquez la raison de cette action.", {
      validation_errors: [{ loc: ["context", "reason"], msg: "Valeur obligatoire" }],
    });
  }
  const fallback = defaultMotive(action);
  return {
    operation,
    action,
    entity,
    params: caller.actor === "LLM" && reason ? withReason(operation, params, reason) : params,
    motive: {
      reason: reason ?? fallback.reason,
      basis: { kind: given?.basis?.kind ?? fallback.basis.kind, ref: given?.basis?.ref },
      blockingRef: given?.blocking_ref,
      // Pages fill in a sentence of their own where they ask for no reason.
      given: reason !== undefined && (caller.actor === "LLM" || !fromPages.test(reason)),
    },
    asOf: given?.as_of,
  };
}

/**
 * Names that the operation doesn't know. They change nothing, and an agent that isn't told takes an answer
 * for the whole company as that of the month it asked for.
 */
export function unknownNames({ operation: { schema }, params }: Request): string[] {
  if (!(schema instanceof z.ZodObject)) return [];
  const known = { ...schema.shape, ...spokenReasons.shape, context };
  return Object.keys(params).filter((key) => !Object.hasOwn(known, key));
}

const asksWhy = ({ schema }: Operation, key: string) =>
  key in spokenReasons.shape &&
  schema instanceof z.ZodObject &&
  key in schema.shape &&
  !schema.shape[key].safeParse(undefined).success;

function withReason(operation: Operation, params: Request["params"], reason: string) {
  const missing = Object.keys(spokenReasons.shape).filter(
    (key) => !(key in params) && asksWhy(operation, key),
  );
  return { ...params, ...Object.fromEntries(missing.map((key) => [key, reason])) };
}

const fromPages =
  / depuis (l'application|l'interface document|la pièce|le relevé bancaire|la synthèse déclarations|les paramètres [^.]+)\.?$/;

function defaultMotive(action: string): Motive {
  return {
    reason: `Action ${action} depuis l'application`,
    basis: { kind: "ui_click" },
    given: false,
  };
}

/** JSON schema of a tool's arguments, as the agent sees it. */
export function describeArguments(tool: Tool): Record<string, unknown> {
  if ("operation" in tool) return toJsonSchema(tool.operation.schema);
  const names = Object.keys(tool.actions) as [string, ...string[]];
  const frame = toJsonSchema(
    z.object({
      action: choice(names),
      ...(tool.entities && { entity: choice(Object.keys(tool.entities) as [string, ...string[]]) }),
      context: context.optional().describe("Why; a reason is needed for every change."),
    }),
  );
  const properties = frame.properties as Record<string, unknown>;
  return { ...frame, properties: { ...properties, params: describeParams(tool) } };
}

function describeParams(tool: ActionTool): unknown {
  const variants = Object.entries(tool.actions).map(([action, operation]) => {
    const { required, ...schema } = toJsonSchema(operation.schema);
    const needed = Array.isArray(required)
      ? required.filter((key) => !asksWhy(operation, key))
      : [];
    return { title: action, ...schema, ...(needed.length > 0 && { required: needed }) };
  });
  return { description: "Depends on the action: the schema that bears its name.", anyOf: variants };
}
