import type { z } from "zod";
import type { EntityKinds } from "./entities/entity-action";
import type { ChangeAnswer } from "./records/changes";
import type { tools } from "./toolbox";

/** How pages call the tools, as the tools themselves tell it. For `import type` alone. */
type Tools = { readonly [Tool in (typeof tools)[number] as Tool["name"]]: Tool };

export type ToolName = keyof Tools;

type Actions<Name extends ToolName> = Tools[Name] extends { actions: infer All } ? All : never;

/** What a tool does is chosen by its action; most that only read have none. */
export type ActionName<Name extends ToolName> = Tools[Name] extends { actions: infer All }
  ? keyof All & string
  : never;

/** Tools with actions; those of an entity have their own functions. */
export type ActionToolName = {
  [Name in ToolName]: [ActionName<Name>] extends [never] ? never : Name;
}[Exclude<ToolName, "entity_action">];

/** An action as configurations name it. */
export type NamedAction = {
  [Name in ActionToolName]: { readonly action: Name; readonly method: ActionName<Name> };
}[ActionToolName];

type Operation<Name extends ToolName, Action> = Tools[Name] extends { operation: infer Only }
  ? Only
  : Actions<Name>[Action & keyof Actions<Name>];

/** As pages hold it: they don't change what they send, and null leaves out what may be left out. */
type Sent<Value> = Value extends readonly (infer Item)[]
  ? readonly Sent<Item>[]
  : Value extends object
    ? {
        readonly [Field in keyof Value]:
          | Sent<Value[Field]>
          | (undefined extends Value[Field] ? null : never);
      }
    : Value;

type Params<Schema> = Schema extends z.ZodType ? Sent<z.output<Schema>> : never;

export type ToolParams<Name extends ToolName, Action = unknown> =
  Operation<Name, Action> extends {
    schema: infer Schema;
  }
    ? Params<Schema>
    : never;

/** Why a change is made, for the history of the books. */
export interface MutationContext {
  readonly reason?: string;
  readonly basis?: { readonly kind: "ui_click"; readonly ref?: string };
  /** The blocking that it answers: type, id and code, joined by colons. */
  readonly blocking_ref?: string;
  /** `lastChangeSql` when the page read what it changes: refused when the books have changed since. */
  readonly as_of?: number;
}

/** Parameters may be left out where none has to be given. */
type ActionArguments<Action, Given> = {
  readonly action: Action;
  readonly context?: MutationContext;
} & (Record<never, unknown> extends Given
  ? { readonly params?: Given }
  : { readonly params: Given });

export type EntityName = keyof EntityKinds;

type Fields<Entity extends EntityName, When extends string> = EntityKinds[Entity] extends {
  readonly [Field in When]: infer Schema;
}
  ? Params<Schema>
  : never;

/**
 * Fields that somebody writes down are checked by the compiler; those of a form whose fields stand in a
 * configuration, a `Fields`, by the tool.
 */
export type Written<Data, Known> = string extends keyof Data ? Data : Known;

export type NewEntity<Entity extends EntityName> = Fields<Entity, "createFields">;
export type EntityPatch<Entity extends EntityName> = Fields<Entity, "patchFields">;

export interface EntityParams<Entity extends EntityName> {
  readonly CREATE: NewEntity<Entity>;
  readonly PATCH: {
    readonly id: string;
    readonly patch: EntityPatch<Entity>;
    /** Of the record as the page shows it: refused when the books have something else there. */
    readonly known?: Readonly<Record<string, unknown>> | undefined;
  };
  readonly DELETE: { readonly id: string };
  readonly RECLASSIFY_DOCUMENT: ToolParams<"entity_action", "RECLASSIFY_DOCUMENT">;
}

type EntityArguments<Action> = {
  [Entity in EntityName]: ActionArguments<
    Action,
    EntityParams<Entity>[Action & keyof EntityParams<Entity>]
  > & { readonly entity: Entity };
}[EntityName];

export type ToolArguments<Name extends ToolName, Action> = Name extends "entity_action"
  ? EntityArguments<Action>
  : Name extends ActionToolName
    ? ActionArguments<Action, ToolParams<Name, Action>>
    : // Lets the agent server send a call again that got lost.
      ToolParams<Name> & { readonly read_only?: true };

/** What a tool answers when it has done its work. */
export type ToolAnswer<Name extends ToolName, Action = unknown> =
  Operation<Name, Action> extends {
    kind: infer Kind;
    prepare(params: unknown): (call: never) => Promise<infer Given>;
  }
    ? Kind extends "change"
      ? Given & Partial<ChangeAnswer>
      : Given
    : never;
