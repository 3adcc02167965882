import { For, type JSX, Show } from "solid-js";
import { type Fields, listOf } from "../../foundation/values";
import { DepreciationPreview } from "./depreciation-preview";
import type { EntityConfig } from "./entity-config";
import { FieldRow } from "./field-row";
import { isFieldVisible } from "./form-values";
import { InstalmentsGenerator } from "./instalments-generator";
import { LinesField } from "./lines-field";
import "./entity-form.css";

/** All that one fills in for a record: its fields, what follows from them, its lines. */
export function FormFields(props: {
  readonly config: EntityConfig;
  readonly values: Fields;
  readonly setValue: (key: string, value: unknown) => void;
  readonly disabled?: boolean | undefined;
  /** Messages by the key of their field. */
  readonly messages?: ReadonlyMap<string, readonly string[]> | undefined;
}): JSX.Element {
  const visible = () => props.config.fields.filter((field) => isFieldVisible(field, props.values));
  const plain = () => visible().filter(({ type }) => type !== "lines");
  const lines = () => visible().filter(({ type }) => type === "lines");
  return (
    <>
      <Show when={plain().length > 0}>
        <div class="tolvo-canon-fieldrows">
          <For each={plain()}>
            {(field) => (
              <FieldRow
                field={field}
                value={props.values[field.key]}
                values={props.values}
                disabled={props.disabled}
                messages={props.messages?.get(field.key)}
                onChange={(value) => props.setValue(field.key, value)}
              />
            )}
          </For>
        </div>
      </Show>
      <Show when={props.config.preview === "depreciation"}>
        <DepreciationPreview values={props.values} />
      </Show>
      <Show when={lines().some(({ key }) => key === "echeances")}>
        <InstalmentsGenerator
          values={props.values}
          onGenerate={(rows) => props.setValue("echeances", rows)}
        />
      </Show>
      <For each={lines()}>
        {(field) => (
          <LinesField
            field={field}
            rows={listOf<Fields>(props.values[field.key])}
            onChange={(rows) => props.setValue(field.key, rows)}
            // What is wrong with all of them together is said beside the button.
            messages={(place) =>
              (place.length > 0 && props.messages?.get([field.key, ...place].join("."))) || []
            }
          />
        )}
      </For>
    </>
  );
}
