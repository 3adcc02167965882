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
  /** The user was asked about this very call, and wants it. */
  readonly isAgreed?: boolean;
  /** What the user wrote in the conversation that the call belongs to. */
  readonly said?: string;
  /** Where it keeps its views and reports, when that isn't the company's folder. */
  readonly folder?: string;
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
  /** Addresses whose file goes elsewhere with this change: another one may take their place. */
  readonly leaving: Set<string>;
  /** Adds what is to be read once everything that follows from the action is done. */
  tellAtEnd(read: () => Promise<Answer>): void;
  /** Marks this action as the one that takes back another. */
  undoes(correlationId: string): void;
}

/** Result fields; they stand at the top level of the answer. */
export type Answer = Readonly<Record<string, unknown>>;

interface Described<Schema extends z.ZodType> {
  /** What was done, in French: shown in the chat and in the history. */
  readonly label: string;
  readonly schema: Schema;
}

interface Prepared<Schema extends z.ZodType, Context, Given> extends Described<Schema> {
  prepare(params: unknown): (call: Context) => Promise<Given>;
}

interface ReadOperation<Schema extends z.ZodType = z.ZodType, Given = Answer>
  extends Prepared<Schema, ReadCall, Given> {
  readonly kind: "read";
}

export interface ChangeOperation<Schema extends z.ZodType = z.ZodType, Given = Answer>
  extends Prepared<Schema, ChangeCall, Given> {
  readonly kind: "change";
}

/** Works without a transaction on the books: connection, files, schemas. */
interface PlainOperation<Schema extends z.ZodType = z.ZodType, Given = Answer>
  extends Prepared<Schema, Call, Given> {
  readonly kind: "plain";
}

export type Operation = ReadOperation | ChangeOperation | PlainOperation;

interface Definition<Schema extends z.ZodType, Context, Given> {
  readonly label: string;
  readonly params: Schema;
  run(params: z.output<Schema>, call: Context): Promise<Given>;
}

/** What has nothing to tell answers an empty record. */
type Told<Given> = Given extends object ? Given : Record<never, unknown>;

function prepared<Schema extends z.ZodType, Context, Given>({
  label,
  params: schema,
  run,
}: Definition<Schema, Context, Given>): Prepared<Schema, Context, Told<Given>> {
  return {
    label,
    schema,
    prepare(raw) {
      const params = parse(schema, raw);
      return async (call) => ((await run(params, call)) ?? {}) as Told<Given>;
    },
  };
}

/** Reads the books, in one consistent picture of them. */
export const reads = <Schema extends z.ZodType, Given>(
  definition: Definition<Schema, ReadCall, Given>,
): ReadOperation<Schema, Told<Given>> => ({ kind: "read", ...prepared(definition) });

/** Changes the books: one transaction, evaluated and entered in the history when `run` is done. */
export const changes = <Schema extends z.ZodType, Given>(
  definition: Definition<Schema, ChangeCall, Given>,
): ChangeOperation<Schema, Told<Given>> => ({ kind: "change", ...prepared(definition) });

export const plain = <Schema extends z.ZodType, Given>(
  definition: Definition<Schema, Call, Given>,
): PlainOperation<Schema, Told<Given>> => ({ kind: "plain", ...prepared(definition) });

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
  /** Values of the argument `entity`, for the tool that takes one, with what people call them. */
  readonly entities?: Readonly<
    Record<string, { readonly domain: ActivityDomain; readonly noun: string }>
  >;
}

export type Tool = SimpleTool | ActionTool;
