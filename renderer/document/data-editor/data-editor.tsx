import {
  createEffect,
  createMemo,
  createResource,
  createSignal,
  For,
  onCleanup,
  Show,
} from "solid-js";
import type { Nature } from "../../../platform/accounting/records/labels";
import type { ValidationError } from "../../../platform/accounting/records/refusals";
import { useDatabase } from "../../data/context";
import type { CompanySearchResult } from "../../forms/company-search/search";
import type { DraftController } from "../../forms/draft-controller";
import { CompanySelector } from "../../forms/entities/company-selector";
import { FieldRow } from "../../forms/entities/field-row";
import { addressFields, nestData, validateFields } from "../../forms/entities/form-values";
import { LinesField } from "../../forms/entities/lines-field";
import { draftPathKey, type FieldPath, hasPathOverlap } from "../../forms/schema/field-path";
import { annotationValueLabel } from "../../forms/schema/labels";
import type { SchemaField } from "../../forms/schema/schema-fields";
import { createTask } from "../../forms/task";
import { type Fields, isRecord, listOf, recordOf } from "../../foundation/values";
import {
  changeField,
  conflictsOf,
  type DataDraft,
  draftData,
  insisted,
  patchOf,
  valueAt,
  withoutMessages,
  withoutSaved,
} from "./data-draft";
import { filledCount, formField, isReadOnly, isShown, readTyped } from "./form-field";
import { loadDataFields } from "./schemas";
import "./data-editor.css";

type Messages = ReadonlyMap<string, readonly string[]>;

interface DataEditorProps {
  readonly nature: Nature;
  readonly data: Fields;
  readonly sourceFileId: string;
  /** Messages of open questions, by the key of their field. */
  readonly messages: Messages;
  /** Shows these fields alone. */
  readonly only?: readonly string[];
  readonly setDraft: (id: string, controller: DraftController | undefined) => void;
}

/** Where the other party of an invoice stands: whoever sent it, or whoever gets it. */
const otherParty = (nature: Nature) => {
  if (nature.endsWith("_FOURNISSEUR")) return "sender";
  return nature.endsWith("_CLIENT") ? "receiver" : undefined;
};

/** What was read from a piece, to be put right. */
export function DataEditor(props: DataEditorProps) {
  const database = useDatabase();
  const [fields] = createResource(
    () => props.nature,
    (nature) => loadDataFields(database, nature),
  );
  const [draft, setDraft] = createSignal<DataDraft>(new Map());
  const [refused, setRefused] = createSignal<Messages>(new Map());
  const [error, setError] = createSignal<string>();
  const [chosen, choose] = createSignal<string>();
  const saving = createTask();
  const data = createMemo(() => draftData(props.data, draft()));

  const shown = createMemo(() =>
    (fields.latest ?? []).filter(
      (field) => (!props.only || props.only.includes(field.key)) && isShown(field, data(), data()),
    ),
  );
  const isPlain = ({ type }: SchemaField) => type !== "object" && type !== "array";
  const sections = createMemo(() => {
    const plain = shown().filter(isPlain);
    const others = shown().filter(
      (field) => !isPlain(field) && (field.children ?? field.itemFields),
    );
    return [
      ...(plain.length > 0 ? [{ key: "", title: "Général", fields: plain }] : []),
      ...others.map((field) => ({ key: field.key, title: field.title, fields: [field] })),
    ];
  });
  const section = () => sections().find(({ key }) => key === chosen()) ?? sections()[0];

  function change(path: FieldPath, value: unknown) {
    setDraft((now) => changeField(now, props.data, path, value));
    setRefused((now) => withoutMessages(now, path));
    setError(undefined);
  }
  const messagesAt = (path: FieldPath, isExact = true) =>
    [...props.messages, ...refused()]
      .filter(([key]) =>
        isExact ? key === draftPathKey(path) : hasPathOverlap(key.split("."), path),
      )
      .flatMap(([, messages]) => messages);

  const save = () =>
    saving.start(async () => {
      const problem = validateFields(shown().map(formField).map(optional), data());
      if (problem) return setError(problem);
      // Held back once, so that nobody's correction is written over unseen.
      const conflicts = conflictsOf(draft(), props.data);
      const held = new Set(conflicts.map(({ path }) => draftPathKey(path)));
      const sent: DataDraft = new Map([...draft()].filter(([key]) => !held.has(key)));
      const notes = conflicts.map(({ path }) => {
        const there = annotationValueLabel(valueAt(props.data, path));
        return [draftPathKey(path), [`Modifié entre-temps : ${there}`]] as const;
      });
      setDraft((now) => insisted(now, props.data));
      setRefused(new Map(notes));
      if (sent.size === 0) return;
      const result = await database.patchEntity("source_file", props.sourceFileId, {
        extract_json: patchOf(sent),
      });
      if (result.ok) setDraft((now) => withoutSaved(now, sent));
      else place(result.error, result.validationErrors);
    });

  /** A refusal stands beside the field that it names, or that alone was changed. */
  function place(reason: string, problems: readonly ValidationError[] = []) {
    const [only] = draft().size === 1 ? [...draft().keys()] : [];
    const named = problems.filter(({ loc }) => loc.length > 0);
    if (named.length > 0) setRefused(new Map(named.map(({ loc, msg }) => [loc.join("."), [msg]])));
    else if (only) setRefused(new Map([[only, [reason]]]));
    else setError(reason);
  }
  const controller: DraftController = {
    dirtyCount: () => draft().size,
    isSaving: saving.running,
    error,
    save: () => void save(),
    cancel() {
      if (saving.running()) return;
      setDraft(new Map());
      setRefused(new Map());
      setError(undefined);
    },
  };
  const id = `data:${(props.only ?? []).join()}`;
  createEffect(() => props.setDraft(id, draft().size > 0 ? controller : undefined));
  onCleanup(() => props.setDraft(id, undefined));

  return (
    <div class="data-editor">
      <Show when={fields.loading}>
        <p class="tolvo-canon-message">Chargement des champs...</p>
      </Show>
      <Show when={sections().length > 1}>
        <fieldset class="data-editor-tabs" aria-label="Sections du document">
          <For each={sections()}>
            {({ key, title, fields }) => {
              const problems = () => fields.flatMap((one) => messagesAt([one.key], false)).length;
              const filled = () => filledCount(fields.map((one) => data()[one.key]));
              return (
                <button
                  type="button"
                  aria-pressed={section()?.key === key}
                  data-tone={problems() > 0 ? "critical" : undefined}
                  onClick={() => choose(key)}
                >
                  {title} <small>{problems() || filled()}</small>
                </button>
              );
            }}
          </For>
        </fieldset>
      </Show>
      <Show when={section()?.key === otherParty(props.nature) && otherParty(props.nature)}>
        {(party) => (
          <div class="tolvo-canon-fieldrows">
            <CompanySelector
              onSelect={(company) => {
                for (const [path, value] of partyFields(company)) change([party(), ...path], value);
              }}
            />
          </div>
        )}
      </Show>
      <For each={section()?.fields}>
        {(field) => (
          <DataField
            field={field}
            path={[field.key]}
            beside={data()}
            data={data()}
            change={change}
            messagesAt={messagesAt}
          />
        )}
      </For>
      <Show when={error()}>
        <p class="tolvo-canon-message" data-tone="critical" role="alert">
          {error()}
        </p>
      </Show>
    </div>
  );
}

/** What is missing stays a question of the piece: it doesn't keep the rest from being saved. */
const optional = (field: ReturnType<typeof formField>): typeof field => ({
  ...field,
  required: false,
  ...(field.fields && { fields: field.fields.map(optional) }),
});

function* partyFields(company: CompanySearchResult): Iterable<readonly [FieldPath, unknown]> {
  yield [["nom"], company.denomination];
  yield [["country_code"], "FR"];
  if (company.siret) yield [["registration_number"], company.siret];
  if (company.tvaIntra) yield [["tax_id"], company.tvaIntra];
  const address = recordOf(nestData(addressFields(company.adresse ?? "")).address);
  if (company.adresse)
    for (const [key, value] of Object.entries(address)) yield [["address", key], value];
}

interface DataFieldProps {
  readonly field: SchemaField;
  readonly path: FieldPath;
  /** The record in which it stands. */
  readonly beside: Fields;
  readonly data: Fields;
  readonly change: (path: FieldPath, value: unknown) => void;
  readonly messagesAt: (path: FieldPath, isExact?: boolean) => readonly string[];
}

/** A field, the members of an object below its name, or the lines of a list. */
function DataField(props: DataFieldProps) {
  const value = () => props.beside[props.field.key];
  const own = () => recordOf(value());
  return (
    <Show
      when={props.field.type === "object"}
      fallback={
        <Show
          when={props.field.type === "array"}
          fallback={
            <div class="tolvo-canon-fieldrows">
              <FieldRow
                field={formField(props.field)}
                value={value()}
                messages={props.messagesAt(props.path)}
                disabled={isReadOnly(props.field, props.beside, props.data)}
                onChange={(next) => props.change(props.path, readTyped(props.field, next))}
              />
            </div>
          }
        >
          <LinesField
            field={formField(props.field)}
            rows={listOf(value()).filter(isRecord)}
            onChange={(rows) => props.change(props.path, readTyped(props.field, rows))}
          />
          <For each={props.messagesAt(props.path, false)}>
            {(message) => (
              <p class="tolvo-canon-message" data-tone="critical">
                {message}
              </p>
            )}
          </For>
        </Show>
      }
    >
      <Show when={props.path.length > 1}>
        <h4>{props.field.title}</h4>
      </Show>
      <For each={(props.field.children ?? []).filter((one) => isShown(one, own(), props.data))}>
        {(child) => (
          <DataField {...props} field={child} path={[...props.path, child.key]} beside={own()} />
        )}
      </For>
    </Show>
  );
}
