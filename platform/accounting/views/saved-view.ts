import { z } from "zod";
import type { Reader } from "../core/database";
import { parse } from "../core/fields";
import type { Answer } from "../core/tool";
import { type Scope, wholeCompany } from "../periods/scope";

export interface Statement {
  readonly sql: string;
  /** Apart from the text, for readers that count the rows or sort them in another way. */
  readonly order?: string;
  readonly values?: readonly unknown[];
  /** Of figures: with the same values, the `entries` that they leave out until these are approved, and their `vat`. */
  readonly waiting?: string;
}

export const inOrder = ({ sql, order }: Statement) => (order ? `${sql} ORDER BY ${order}` : sql);

/** A reading of the books that pages and view files ask for by name. */
export interface SavedView {
  readonly name: string;
  /** French title. */
  readonly label: string;
  /** Reads one period, or the whole company when its scope has no dates. */
  readonly scoped: boolean;
  /** Names of its parameters. */
  readonly asks: readonly string[];
  /** A row as the agent reads it: of what pages draw with, each word costs him. */
  brief?(row: Answer): Answer;
  /** What the agent has to know beside the rows. */
  remarks?(tx: Reader): Promise<string[]>;
  /** View file that shows the rows to the user when the agent reads them. */
  readonly file?: string;
  prepare(params: unknown): (scope: Scope) => Statement;
  /** What it reads when this is asked for. */
  place(tx: Reader, asked: Scope, params: unknown): Promise<Scope>;
}

interface Definition<Schema extends z.ZodType>
  extends Omit<SavedView, "asks" | "scoped" | "prepare" | "place"> {
  readonly scoped?: true;
  readonly params: Schema;
  /** Without it, all that is asked for. */
  place?(tx: Reader, asked: Scope, params: z.output<Schema>): Promise<Scope>;
  statement(params: z.output<Schema>, scope: Scope): Statement;
}

export function savedView<Schema extends z.ZodType>(definition: Definition<Schema>): SavedView {
  const { params: schema, statement, place, scoped = false, ...view } = definition;
  return {
    ...view,
    scoped,
    asks: schema instanceof z.ZodObject ? Object.keys(schema.shape) : [],
    prepare: (raw) => {
      const params = parse(schema, raw);
      return (scope) => statement(params, scope);
    },
    place: async (tx, asked, raw) => (place ? place(tx, asked, parse(schema, raw)) : asked),
  };
}

/** Figures need an exercise. A list of one would hide in January what December still waits for. */
export const asList = async (_: unknown, asked: Scope): Promise<Scope> =>
  asked.insteadOf ? wholeCompany : asked;
