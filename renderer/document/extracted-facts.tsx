import { For, Show } from "solid-js";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { annotationValueLabel, EXCLUDED_FIELDS, fieldTitle } from "../forms/schema/labels";
import { type Fields, isRecord, listOf } from "../foundation/values";
import { formatAmount } from "../tables/amount";
import { formatDisplay } from "../tables/date-field/days";

/** What was read from a piece, to look at. */
export const ExtractedFacts = (props: { readonly detail: DocumentDetail }) => (
  <Facts record={props.detail.source_file?.extract_json ?? {}} />
);

function textOfValue(value: unknown): string {
  if (typeof value === "boolean") return value ? "Oui" : "Non";
  if (typeof value === "number") return formatAmount(value);
  const text = annotationValueLabel(value);
  return /^\d{4}-\d{2}-\d{2}$/.test(text) ? formatDisplay(text) : text;
}

const hasContent = ([key, value]: readonly [string, unknown]) =>
  !EXCLUDED_FIELDS.has(key) &&
  value !== null &&
  value !== "" &&
  !(Array.isArray(value) && !value.length);

function Facts(props: { readonly record: Fields }) {
  const entries = () => Object.entries(props.record).filter(hasContent);
  const plain = () => entries().filter(([, value]) => typeof value !== "object");
  const groups = () => entries().filter(([, value]) => isRecord(value));
  const lists = () => entries().filter(([, value]) => Array.isArray(value));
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
            <Facts record={value as Fields} />
          </section>
        )}
      </For>
      <For each={lists()}>
        {([key, value]) => (
          <section>
            <h4>{fieldTitle(key)}</h4>
            <For each={listOf(value).filter(isRecord)}>{(row) => <Facts record={row} />}</For>
          </section>
        )}
      </For>
    </>
  );
}
