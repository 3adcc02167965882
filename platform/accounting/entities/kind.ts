/*
 * Gives differing kinds of record one common shape, so that a caller can handle them without
 * knowing their fields. entityKind builds that shape from a definition typed by its own schemas,
 * parsing the loose input before the definition sees it. The remaining helpers are refusals that
 * kinds share, for links to missing records and for records still in use.
 */
import type { z } from "zod";
import type { Reader } from "../core/database";
import { parse } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";

type Params = Readonly<Record<string, unknown>>;

type Created = {
  readonly id: string;
  /** What is left to look at. */
  readonly to_check?: readonly string[];
};

/** What can be done with the records of one kind. */
export interface EntityKind<
  Create extends z.ZodType = z.ZodType,
  Patch extends z.ZodType = z.ZodType,
> {
  /** For agent and pages: the fields at creation and in a patch. */
  readonly createFields?: Create;
  readonly patchFields?: Patch;
  /**
   * Methods are optional: a kind leaves out what can't be done with it, and callers must test
   * before calling.
   */
  create?(params: Params, call: ChangeCall): Promise<Created>;
  patch?(id: string, patch: Params, call: ChangeCall): Promise<void>;
  remove?(id: string, call: ChangeCall): Promise<void>;
  /** Fields that pages show otherwise than their column has them. */
  shown?(id: string, tx: Reader): Promise<Params>;
}

interface Definition<Create extends z.ZodType, Patch extends z.ZodType> {
  readonly createFields: Create;
  readonly patchFields: Patch;
  /**
   * May return the bare id when there is nothing to look at; entityKind wraps it into a Created.
   */
  create(fields: z.output<Create>, call: ChangeCall): Promise<string | Created>;
  patch(id: string, fields: z.output<Patch>, call: ChangeCall): Promise<void>;
  remove(id: string, call: ChangeCall): Promise<void>;
}

/**
 * The result has no "shown", as a Definition has no place for it: a kind that needs one must add
 * it to what this returns.
 */
export function entityKind<Create extends z.ZodType, Patch extends z.ZodType>(
  definition: Definition<Create, Patch>,
): Required<Omit<EntityKind<Create, Patch>, "shown">> {
  const { createFields, patchFields } = definition;
  return {
    createFields,
    patchFields,
    create: async (params, call) => {
      const created = await definition.create(parse(createFields, params), call);
      return typeof created === "string" ? { id: created } : created;
    },
    patch: (id, patch, call) => definition.patch(id, parse(patchFields, patch), call),
    remove: definition.remove,
  };
}

interface Use {
  readonly what: string;
  readonly count: number;
}

/** Refuses to delete what other records rest on, and says which. */
export async function refuseUsed(tx: Reader, sql: string, id: string): Promise<void> {
  // The query takes the id as $1 and returns rows of what and count. Rows with 0 drop out, so
  // counts of 2 and 0 refuse and name only the first.
  const uses = (await tx.all<Use>(sql, [id])).filter(({ count }) => count > 0);
  if (uses.length === 0) return;
  const list = uses.map(({ what, count }) => `${what}\u00a0: ${count}`).join(", ");
  throw new Refusal(`Suppression impossible, cet élément sert encore ailleurs (${list}).`);
}

export const unknownRecord = () => notFound("Cet élément n’existe pas, ou n’existe plus.");

export async function refuseUnknown(
  tx: Reader,
  table: "third_party" | "document" | "ref_account",
  id: string | null | undefined,
  field: string,
): Promise<void> {
  // An empty link passes, so whether a field is required is up to the schema.
  if (!id) return;
  // Accounts are identified by their code, the other tables by id.
  const key = table === "ref_account" ? "code" : "id";
  if (await tx.first(`SELECT 1 FROM ${table} WHERE ${key} = $1`, [id])) return;
  throw new Refusal("Un élément indiqué n’existe pas.", {
    validation_errors: [{ loc: [field], msg: "Élément inconnu" }],
  });
}
