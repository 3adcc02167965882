/*
 * Shows a record read-only: plain values as labelled rows, then nested records and lists as titled
 * sections below. ExtractedFacts loads the form's fields for the nature and passes them to Facts,
 * which takes from them the order of the keys and the fields of nested parts. Facts calls itself
 * for a nested record and hands a list to Lines as a table. Both get their entries from contentOf
 * and their cell texts from textOfValue.
 */
import { createResource, For, Show } from "solid-js";
import type { Nature } from "../../platform/accounting/records/labels";
import { useDatabase } from "../data/context";
import { annotationValueLabel, EXCLUDED_FIELDS, fieldTitle } from "../forms/schema/labels";
import type { SchemaField } from "../forms/schema/schema-fields";
import { type Fields, isRecord, listOf } from "../foundation/values";
import { formatFigure } from "../tables/amount";
import { formatDisplay } from "../tables/date-field/days";
import { loadDataFields } from "./data-editor/schemas";

/** What was read from a piece, to look at, in the order of its form. */
export function ExtractedFacts(props: { readonly nature: Nature; readonly data: Fields }) {
  const database = useDatabase();
  // The books keep no order, and without the form any will do.
  const [fields] = createResource(
    () => props.nature,
    (nature) => loadDataFields(database, nature).catch(() => []),
  );
  // While the fields of another nature load, `latest` still gives the former ones, so the facts
  // stay on screen. A failed load ends as an empty list and costs the order, not the values.
  return <Facts record={props.data} fields={fields.latest ?? []} />;
}

function textOfValue(value: unknown): string {
  if (typeof value === "boolean") return value ? "Oui" : "Non";
  if (typeof value === "number") return formatFigure(value);
  const text = annotationValueLabel(value);
  // Only a text that is a whole day, like 2024-03-05, is formatted as one. With a time behind it,
  // it stays as it is.
  return /^\d{4}-\d{2}-\d{2}$/.test(text) ? formatDisplay(text) : text;
}

/**
 * Zero and false stay, since they are values somebody may look for; null, empty text and empty
 * lists go.
 */
function contentOf(record: Fields, fields: readonly SchemaField[]) {
  // A key that the form lacks is placed behind all known ones. With fields a, b and a record of x,
  // b, a the places are 2, 1, 0, so a, b, x is shown. The sort is stable, so several unknown keys
  // keep the record's order.
  const placeOf = (key: string) => {
    const place = fields.findIndex((field) => field.key === key);
    return place < 0 ? fields.length : place;
  };
  return Object.entries(record)
    .filter(
      ([key, value]) =>
        !EXCLUDED_FIELDS.has(key) &&
        value !== null &&
        value !== "" &&
        !(Array.isArray(value) && value.length === 0),
    )
    .toSorted(([a], [b]) => placeOf(a) - placeOf(b));
}

function Facts(props: { readonly record: Fields; readonly fields: readonly SchemaField[] }) {
  const entries = () => contentOf(props.record, props.fields);
  const plain = () => entries().filter(([, value]) => typeof value !== "object");
  // Null is an object to typeof as well, but contentOf has dropped it, so what is left here is a
  // record or a list.
  const groups = () => entries().filter(([, value]) => typeof value === "object");
  const fieldOf = (key: string) => props.fields.find((field) => field.key === key);
  return (
    <>
      <Show when={plain().length > 0}>
        <div class="tolvo-canon-fieldrows" data-readonly="true">
          <For each={plain()}>
            {([key, value]) => (
              <div class="tolvo-canon-fieldrow">
                <span class="tolvo-canon-fieldrow-label">{fieldTitle(key)}</span>
                <span class="tolvo-canon-fieldrow-value">{textOfValue(value)}</span>
              </div>
            )}
          </For>
        </div>
      </Show>
      <For each={groups()}>
        {([key, value]) => (
          <section>
            <h4>{fieldTitle(key)}</h4>
            <Show
              when={isRecord(value) && value}
              fallback={
                <Lines rows={listOf(value).filter(isRecord)} fields={fieldOf(key)?.itemFields} />
              }
            >
              {(record) => <Facts record={record()} fields={fieldOf(key)?.children ?? []} />}
            </Show>
          </section>
        )}
      </For>
    </>
  );
}

/** The lines of a list below each other, with the columns that say something. */
function Lines(props: {
  readonly rows: readonly Fields[];
  readonly fields: readonly SchemaField[] | undefined;
}) {
  const columns = () => {
    // Each row is stripped of its empty values before the merge, so a blank in a later row can't
    // wipe out what an earlier one holds. Rows {taux: 20, note: ""} and {taux: 10, note: null}
    // merge to {taux: 10}: one column, no note.
    const filled = Object.assign(
      {},
      ...props.rows.map((row) => Object.fromEntries(contentOf(row, []))),
    );
    // The merged value is the last filled one of its column, and its type decides the alignment of
    // the whole column, head included.
    return contentOf(filled, props.fields ?? [])
      .filter(([, value]) => typeof value !== "object")
      .map(([key, value]) => ({ key, align: typeof value === "number" ? "right" : undefined }));
  };
  return (
    <div class="piece-facts-lines">
      <table class="tolvo-table" data-density="compact">
        <thead>
          <tr>
            <For each={columns()}>
              {({ key, align }) => <th data-align={align}>{fieldTitle(key)}</th>}
            </For>
          </tr>
        </thead>
        <tbody>
          <For each={props.rows}>
            {(row) => (
              <tr>
                <For each={columns()}>
                  {({ key, align }) => (
                    <td data-align={align}>
                      {row[key] === null || row[key] === undefined ? "" : textOfValue(row[key])}
                    </td>
                  )}
                </For>
              </tr>
            )}
          </For>
        </tbody>
      </table>
    </div>
  );
}
