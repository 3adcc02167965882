import { Key } from "@solid-primitives/keyed";
import { createEffect, createMemo, createResource, createSignal, For, on, Show } from "solid-js";
import type { Nature } from "../../../platform/accounting/records/labels";
import { useDatabase } from "../../data/context";
import type { CompanySearchResult } from "../../forms/company-search/search";
import { CompanySelector } from "../../forms/entities/company-selector";
import { FieldRow } from "../../forms/entities/field-row";
import { markedIn } from "../../forms/entities/focus-refused";
import { addressFields, nestData } from "../../forms/entities/form-values";
import { LinesField } from "../../forms/entities/lines-field";
import { draftPathKey, type FieldPath, hasPathOverlap } from "../../forms/schema/field-path";
import type { SchemaField } from "../../forms/schema/schema-fields";
import { type Fields, isRecord, listOf, recordOf } from "../../foundation/values";
import { enterControl, firstFocusable } from "../../kit/focusable";
import { taxSwitch } from "./data-draft";
import type { DataWork, Messages } from "./data-work";
import {
  filledCount,
  formField,
  isReadOnly,
  isRequired,
  isShown,
  rateField,
  readTyped,
} from "./form-field";
import { knownPartiesSql, type PartyField } from "./known-parties-sql";
import { rateMeaning } from "./rate-meaning";
import { loadDataFields } from "./schemas";
import "./data-editor.css";

interface DataEditorProps {
  readonly nature: Nature;
  readonly work: DataWork;
  /** Messages of open questions, by the key of their field. */
  readonly messages: Messages;
  /** Shows these fields alone. */
  readonly only?: readonly string[];
  /** Asked for in another form, unless it was changed here already. */
  readonly askedElsewhere?: string | undefined;
  /** What is known otherwise of fields that hold nothing. */
  readonly fallback?: Fields;
}

/** What is said below a field. */
const SAID = '.tolvo-canon-message[data-tone="critical"]';

const isPlain = ({ type }: SchemaField) => type !== "object" && type !== "array";

/** Where the other party of an invoice stands: whoever sent it, or whoever gets it. */
const otherParty = (nature: Nature) => {
  if (nature.endsWith("_FOURNISSEUR")) return "sender";
  return nature.endsWith("_CLIENT") ? "receiver" : undefined;
};

function partyField(nature: Nature): PartyField | undefined {
  const party = otherParty(nature);
  if (party) return `${party}.nom`;
  return nature === "FRAIS" ? "emetteur" : undefined;
}

/** What was read from a piece, to be put right. */
export function DataEditor(props: DataEditorProps) {
  const database = useDatabase();
  const [fields] = createResource(
    () => props.nature,
    (nature) => loadDataFields(database, nature),
  );
  const [chosen, choose] = createSignal<string>();
  const { change, refused } = props.work;
  const data = createMemo(() => {
    const own = Object.entries(props.work.data()).filter(([, value]) => value || !props.fallback);
    return { ...props.fallback, ...Object.fromEntries(own) };
  });

  const shown = createMemo(() =>
    (fields.error ? [] : (fields.latest ?? [])).filter(
      (field) =>
        (!props.only || props.only.includes(field.key)) &&
        (field.key !== props.askedElsewhere || props.work.isChanged(field.key)) &&
        isShown(field, data(), data()),
    ),
  );
  const sections = createMemo(() => {
    const plain = shown().filter(isPlain);
    const others = shown()
      .filter((field) => !isPlain(field) && (field.children ?? field.itemFields))
      .toSorted((a, b) => Number(a.type === "object") - Number(b.type === "object"));
    return [
      ...(plain.length > 0 ? [{ key: "", title: "Général", fields: plain }] : []),
      ...others.map((field) => ({ key: field.key, title: field.title, fields: [field] })),
    ];
  });
  const section = () => sections().find(({ key }) => key === chosen()) ?? sections()[0];
  const messagesAt = (path: FieldPath, isExact = true) =>
    // An answer that isn't saved yet is an answer.
    [...[...props.messages].filter(([key]) => !props.work.isChanged(key)), ...refused()]
      .filter(([key]) =>
        isExact ? key === draftPathKey(path) : hasPathOverlap(key.split("."), path),
      )
      .flatMap(([, messages]) => messages);

  const problemsOf = ({ fields }: { readonly fields: readonly SchemaField[] }) =>
    fields.flatMap(({ key }) => messagesAt([key], false)).length;
  // What is wrong is in sight from the beginning.
  createEffect(
    on(
      () => sections().length > 0,
      (isThere, wasThere) => {
        const wrong = isThere && !wasThere && sections().find((one) => problemsOf(one) > 0);
        if (wrong) choose(wrong.key);
      },
    ),
  );
  let form!: HTMLDivElement;
  createEffect(() => {
    const met = props.work.met();
    if (!met || sections().length === 0) return;
    props.work.endMet();
    const isMet = (path: FieldPath) =>
      [...met.keys()].some((key) => hasPathOverlap(key.split("."), path));
    const wrong = sections().find((one) => one.fields.some(({ key }) => isMet([key])));
    if (!wrong) return;
    choose(wrong.key);
    // Its tab is drawn by then.
    queueMicrotask(() => {
      const fields = [...form.querySelectorAll<HTMLElement>("[data-path]")];
      const field = fields.find(({ dataset }) => isMet(dataset.path?.split(".") ?? []));
      if (!field) return;
      // What is wrong with a list as a whole marks none of its cells.
      enterControl(firstFocusable(markedIn(field) ?? field));
      field.querySelector(SAID)?.scrollIntoView({ block: "nearest" });
    });
  });

  return (
    <div
      class="data-editor"
      ref={(element) => {
        form = element;
      }}
    >
      <Show when={fields.loading}>
        <p class="tolvo-canon-message">Chargement des champs...</p>
      </Show>
      <Show when={fields.error}>
        <p class="tolvo-canon-message" data-tone="critical" role="alert">
          Les champs de cette pièce n'ont pas pu être chargés.
        </p>
      </Show>
      <Show when={sections().length > 1}>
        <fieldset class="data-editor-tabs" aria-label="Sections du document">
          {/* A field that is left by a click here changes them between press and release. */}
          <Key each={sections()} by="key">
            {(one) => {
              const problems = () => problemsOf(one());
              const filled = () =>
                one().fields.reduce((sum, { key }) => sum + filledCount(data()[key]), 0);
              return (
                <button
                  type="button"
                  aria-pressed={section()?.key === one().key}
                  data-tone={problems() > 0 ? "critical" : undefined}
                  onClick={() => choose(one().key)}
                >
                  {one().title} <small>{problems() || filled()}</small>
                </button>
              );
            }}
          </Key>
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
            party={partyField(props.nature)}
            take={props.work.take}
            asksRate={props.work.asksRate()}
            messagesAt={messagesAt}
          />
        )}
      </For>
    </div>
  );
}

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
  /** The field whose text may be the name of a known third party. */
  readonly party: PartyField | undefined;
  readonly take: (path: FieldPath, row: Fields) => void;
  /** Whether amounts bear VAT is asked with its rate. */
  readonly asksRate: boolean;
  readonly messagesAt: (path: FieldPath, isExact?: boolean) => readonly string[];
}

/** A field, the members of an object below its name, or the lines of a list. */
function DataField(props: DataFieldProps) {
  const value = () => props.beside[props.field.key];
  const own = () => recordOf(value());
  const isRate = () => props.asksRate && draftPathKey(props.path) === draftPathKey(taxSwitch);
  const known = () =>
    props.party && props.party === draftPathKey(props.path)
      ? knownPartiesSql(props.party)
      : undefined;
  /** What is typed in a line each comes before whole tables. */
  const members = createMemo(() =>
    (props.field.children ?? [])
      .filter((one) => isShown(one, own(), props.data))
      .toSorted((a, b) => Number(isPlain(b)) - Number(isPlain(a))),
  );
  return (
    <Show
      when={props.field.type === "object"}
      fallback={
        <Show
          when={props.field.type === "array"}
          fallback={
            <div class="tolvo-canon-fieldrows" data-path={draftPathKey(props.path)}>
              <FieldRow
                field={{
                  ...(isRate() ? rateField(props.field) : formField(props.field)),
                  known: known(),
                  // Its list stays open while other fields change.
                  get required() {
                    return isRequired(props.field, props.beside);
                  },
                }}
                value={value()}
                messages={props.messagesAt(props.path)}
                note={props.field.key === "booking_rate" ? rateMeaning(props.data) : undefined}
                disabled={isReadOnly(props.field, props.beside, props.data)}
                onChange={(next) => props.change(props.path, readTyped(props.field, next))}
                onTake={(row) => props.take(props.path, row)}
              />
            </div>
          }
        >
          <div data-path={draftPathKey(props.path)}>
            <LinesField
              field={formField(props.field)}
              rows={listOf(value()).filter(isRecord)}
              onChange={(rows) => props.change(props.path, readTyped(props.field, rows))}
              messages={(place) => props.messagesAt([...props.path, ...place])}
            />
          </div>
        </Show>
      }
    >
      <Show when={props.path.length > 1}>
        <h4>{props.field.title}</h4>
      </Show>
      <For each={props.messagesAt(props.path).filter(Boolean)}>
        {(message) => (
          <p class="tolvo-canon-message" data-tone="critical">
            {message}
          </p>
        )}
      </For>
      <For each={members()}>
        {(child) => (
          <DataField {...props} field={child} path={[...props.path, child.key]} beside={own()} />
        )}
      </For>
    </Show>
  );
}
