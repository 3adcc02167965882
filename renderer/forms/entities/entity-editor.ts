import { batch, createResource, createSignal, onMount } from "solid-js";
import type { ToolRefusal, ValidationError } from "../../../platform/accounting/records/refusals";
import { remarksOf } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { Database } from "../../data/database";
import { type Fields, isSame, listOf, recordOf, textOf } from "../../foundation/values";
import type { CompanySearchResult } from "../company-search/search";
import { buildChangedTopLevelPatch } from "../schema/changed-fields";
import type { EntityConfig, EntityFieldConfig } from "./entity-config";
import {
  buildInitialValues,
  collectData,
  hasEntityFieldValue,
  isFieldVisible,
  nestData,
  thirdPartyFields,
  validateFields,
} from "./form-values";

export type SaveResult =
  | { readonly ok: true; readonly id?: string; readonly remarks?: string | undefined }
  | {
      readonly ok: false;
      readonly error: string;
      readonly validationErrors?: readonly ValidationError[] | undefined;
    };

/** Why a record wasn't taken, also by the key of its fields. */
export interface Refused {
  readonly error: string;
  readonly fields: ReadonlyMap<string, readonly string[]>;
}

export const refusedBy = (error: string, problems: readonly ValidationError[] = []): Refused => ({
  error,
  fields: new Map(problems.map(({ loc, msg }) => [loc.join("."), [msg]])),
});

/** The tool checks what the compiler can't: fields that a configuration names. */
type AnyEntity = never;

/** Brings what a form holds to the books; a record that is there gets what changed alone. */
export async function saveEntity(
  database: Database,
  config: EntityConfig,
  data: Fields,
  stored?: { readonly id: string; readonly data: Fields },
): Promise<SaveResult> {
  const { entityType, action, method } = config;
  if (action) {
    const answer = await database.runMutation({
      key: ["mutation", "action", action],
      run: () =>
        database.mcpAction(
          action,
          (stored ? "UPDATE" : method) as AnyEntity,
          (stored ? { ...data, id: stored.id } : data) as AnyEntity,
        ) as Promise<{ readonly ok: true } | ({ readonly ok: false } & Partial<ToolRefusal>)>,
    });
    if (answer.ok) return { ok: true, remarks: remarksOf(answer) };
    const { error = "Échec", validation_errors: validationErrors } = answer;
    return { ok: false, error, validationErrors };
  }
  if (!entityType) return { ok: false, error: "Échec" };
  if (!stored) return database.createEntity(entityType, data);
  const patch = buildChangedTopLevelPatch(data, stored.data);
  return patch ? database.patchEntity(entityType, stored.id, patch) : { ok: true };
}

export interface EditorSource {
  readonly config: EntityConfig;
  readonly initialValues?: Fields | undefined;
  /** A new record begins with the company's habits. */
  readonly isNew: boolean;
}

/** What is typed in the form of one record, and all that fills it besides the user. */
export function createEntityEditor({ config, initialValues = {}, isNew }: EditorSource) {
  const database = useDatabase();
  /** What the form holds before anybody enters something. */
  const [known, setKnown] = createSignal<Fields>(buildInitialValues(config.fields, initialValues));
  const [values, setValues] = createSignal<Fields>(known());
  const fill = (more: Fields) => setValues((now) => ({ ...now, ...more }));
  const visible = () => config.fields.filter((field) => isFieldVisible(field, values()));
  const isEntered = (key: string) => !isSame(values()[key] ?? null, known()[key] ?? null);
  /** Takes over what is known by now, except where something else was entered. */
  const learn = (more: Fields) =>
    batch(() => {
      fill(Object.fromEntries(Object.entries(more).filter(([key]) => !isEntered(key))));
      setKnown((now) => ({ ...now, ...more }));
    });

  const habits = async () => {
    const [row = {}] = config.defaultsQuery ? await database.query(config.defaultsQuery) : [];
    const missing = Object.entries(row).filter(
      ([key, value]) => hasEntityFieldValue(value) && !hasEntityFieldValue(values()[key]),
    );
    learn(Object.fromEntries(missing));
  };
  // Without them the form is empty, nothing worse.
  if (isNew) onMount(() => void habits().catch(() => {}));

  const existing = () => (isNew ? config.searchExisting : undefined);
  const [candidates] = createResource(existing, ({ source }) =>
    database.query(source).catch(() => []),
  );

  async function suggest({ suggest: rule, key }: EntityFieldConfig, value: unknown) {
    if (!rule || !hasEntityFieldValue(value)) return;
    const params = { [rule.paramKey ?? key]: value };
    const answer: Fields = recordOf(
      await database.mcpAction(rule.action, rule.method as AnyEntity, params as AnyEntity),
    );
    const { label, compte_debit, compte_credit } = recordOf(answer.defaults);
    if (label && !hasEntityFieldValue(values().libelle)) fill({ libelle: label });
    const lines = config.fields.find(({ type }) => type === "lines");
    if (!lines || !(compte_debit || compte_credit)) return;
    const typed = listOf<Fields>(values()[lines.key]);
    // More lines than are proposed were written by the user, and amounts are always theirs.
    if (typed.length > 2) return;
    const proposed = [compte_debit, compte_credit].map((compte, place) => ({
      compte: compte ?? "",
      libelle: label ?? "",
      debit: typed[place]?.debit ?? null,
      credit: typed[place]?.credit ?? null,
    }));
    fill({ [lines.key]: proposed });
  }

  function setValue(key: string, value: unknown) {
    fill({ [key]: value });
    const field = config.fields.find((one) => one.key === key);
    if (field) void suggest(field, value);
  }

  return {
    config,
    values,
    setValue,
    learn,
    entered: (): Fields =>
      Object.fromEntries(
        visible()
          .filter(({ key }) => isEntered(key))
          .map(({ key }) => [key, values()[key]]),
      ),
    /** What keeps it from being sent. */
    problem: () => validateFields(visible(), values()),
    data: () => {
      const flat = collectData(visible(), values());
      return config.action ? flat : nestData(flat);
    },
    selectCompany: (found: CompanySearchResult) => void fill(thirdPartyFields(found)),
    existing: {
      options: () =>
        (candidates.latest ?? []).map(recordOf).map((row) => {
          const { displayColumn = "label", descriptionColumn = "" } = config.searchExisting ?? {};
          const { options } = config.fields.find(({ key }) => key === descriptionColumn) ?? {};
          const description = row[descriptionColumn];
          const told = options?.find(({ value }) => value === description)?.label ?? description;
          const parts = [row[displayColumn], told].filter(hasEntityFieldValue);
          return { value: textOf(row.id), label: parts.join(" — ") };
        }),
      /** Copies a record's answers; what is made of them is a new one. */
      take(id: string) {
        const row = recordOf((candidates.latest ?? []).find((one) => recordOf(one).id === id));
        const taken = config.fields.filter(
          ({ key, type }) => type !== "lines" && hasEntityFieldValue(row[key]),
        );
        fill(Object.fromEntries(taken.map(({ key }) => [key, row[key]])));
      },
    },
  };
}

export type EntityEditor = ReturnType<typeof createEntityEditor>;
