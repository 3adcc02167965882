import type { z } from "zod";
import type { ActivityDomain } from "../records/changes";
import type { Company } from "./company";
import type { Reader, Transaction } from "./database";
import { parse } from "./fields";

/** Pages act for the user, the agent for itself, the calendar for nobody. */
type Actor = "USER" | "LLM" | "SYSTEM";

export interface Caller {
  readonly actor: Actor;
  /** Chat session; absent for calls outside of one. */
  readonly session: string | undefined;
}

/** What every operation gets beside its own parameters. */
export interface Call {
  readonly caller: Caller;
  readonly company: Company;
  /** `entity` of an `entity_action` call. */
  readonly entity: string | undefined;
}

export interface ReadCall extends Call {
  readonly tx: Reader;
}

export interface ChangeCall extends Call {
  readonly tx: Transaction;
  /** One more part of the sentence that the history shows for this action. */
  detail(text: string): void;
  /** Takes back what the database cannot: moved files, for instance. Runs when the call fails. */
  onFailure(restore: () => Promise<void>): void;
  /** What may only happen once the books have changed for certain. */
  onSuccess(finish: () => Promise<void>): void;
  /** Marks this action as the one that takes back another. */
  undoes(correlationId: string): void;
}

/** Result fields; they stand at the top level of the answer. */
export type Answer = Readonly<Record<string, unknown>>;

interface Described {
  /** What was done, in French: shown in the chat and in the history. */
  readonly label: string;
  readonly schema: z.ZodType;
}

interface ReadOperation extends Described {
  readonly kind: "read";
  prepare(params: unknown): (call: ReadCall) => Promise<Answer>;
}

export interface ChangeOperation extends Described {
  readonly kind: "change";
  prepare(params: unknown): (call: ChangeCall) => Promise<Answer>;
}

/** Works without a transaction on the books: connection, files, schemas. */
interface PlainOperation extends Described {
  readonly kind: "plain";
  prepare(params: unknown): (call: Call) => Promise<Answer>;
}

export type Operation = ReadOperation | ChangeOperation | PlainOperation;

interface Definition<Schema extends z.ZodType, Context> {
  readonly label: string;
  readonly params: Schema;
  run(params: z.output<Schema>, call: Context): Promise<Answer> | Promise<void>;
}

function prepared<Schema extends z.ZodType, Context>(definition: Definition<Schema, Context>) {
  return {
    label: definition.label,
    schema: definition.params,
    prepare(raw: unknown) {
      const params = parse(definition.params, raw);
      return async (call: Context): Promise<Answer> => (await definition.run(params, call)) ?? {};
    },
  };
}

/** Reads the books, in one consistent picture of them. */
export function reads<Schema extends z.ZodType>(
  definition: Definition<Schema, ReadCall>,
): ReadOperation {
  return { kind: "read", ...prepared(definition) };
}

/** Changes the books: one transaction, evaluated and entered in the history when `run` is done. */
export function changes<Schema extends z.ZodType>(
  definition: Definition<Schema, ChangeCall>,
): ChangeOperation {
  return { kind: "change", ...prepared(definition) };
}

export function plain<Schema extends z.ZodType>(
  definition: Definition<Schema, Call>,
): PlainOperation {
  return { kind: "plain", ...prepared(definition) };
}

interface ToolBase {
  readonly name: string;
  /** For the agent. */
  readonly description: string;
  /** Under which the activity list files its actions. */
  readonly domain: ActivityDomain;
}

/** A tool with plain arguments. */
export interface SimpleTool extends ToolBase {
  readonly operation: Operation;
}

/** A tool whose `action` chooses the operation, with the operation's own `params`. */
export interface ActionTool extends ToolBase {
  readonly actions: Readonly<Record<string, Operation>>;
  /** Values of the argument `entity`, for the tool that takes one. */
  readonly entities?: readonly string[];
}

export type Tool = SimpleTool | ActionTool;
