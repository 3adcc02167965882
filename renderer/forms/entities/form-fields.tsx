import { For, type JSX, Show } from "solid-js";
import { type Fields, listOf } from "../../foundation/values";
import { DepreciationPreview } from "./depreciation-preview";
import type { EntityConfig, EntityFieldConfig } from "./entity-config";
import { FieldRow } from "./field-row";
import { isFieldVisible } from "./form-values";
import { InstalmentsGenerator } from "./instalments-generator";
import { LinesField } from "./lines-field";
import { StockDifference } from "./stock-difference";
import "./entity-form.css";

/** All that one fills in for a record: its fields, what follows from them, its lines. */
export function FormFields(props: {
  readonly config: EntityConfig;
  readonly values: Fields;
  readonly setValue: (key: string, value: unknown) => void;
  /** Told of a record that was chosen in the field that names it, and of its changes since. */
  readonly onTake?: ((key: string, row: Fields) => void) | undefined;
  readonly disabled?: boolean | undefined;
  /** Messages by the key of their field. */
  readonly messages?: ReadonlyMap<string, readonly string[]> | undefined;
}): JSX.Element {
  /** Fields that stand together; lines have a place of their own among them. */
  const groups = () => {
    const all: EntityFieldConfig[][] = [];
    for (const field of props.config.fields) {
      const last = all.at(-1);
      const isRow = (one?: EntityFieldConfig) => one !== undefined && one.type !== "lines";
      if (isRow(field) && isRow(last?.[0])) last?.push(field);
      else all.push([field]);
    }
    return all;
  };
  const isVisible = (field: EntityFieldConfig) => isFieldVisible(field, props.values);
  const Rows = (own: { readonly fields: readonly EntityFieldConfig[] }) => (
    <Show when={own.fields.some(isVisible)}>
      <div class="tolvo-canon-fieldrows">
        <For each={own.fields.filter(isVisible)}>
          {(field) => (
            <FieldRow
              field={field}
              value={props.values[field.key]}
              values={props.values}
              disabled={props.disabled}
              messages={props.messages?.get(field.key)}
              onChange={(value) => props.setValue(field.key, value)}
              onTake={props.onTake && ((row) => props.onTake?.(field.key, row))}
            />
          )}
        </For>
      </div>
    </Show>
  );
  const Lines = (own: { readonly field: EntityFieldConfig }) => (
    <Show when={isVisible(own.field)}>
      <Show when={own.field.key === "echeances"}>
        <InstalmentsGenerator
          values={props.values}
          onGenerate={(rows) => props.setValue("echeances", rows)}
        />
      </Show>
      <LinesField
        field={own.field}
        values={props.values}
        rows={listOf<Fields>(props.values[own.field.key])}
        onChange={(rows) => props.setValue(own.field.key, rows)}
        // What is wrong with all of them together is said beside the button.
        messages={(place) =>
          (place.length > 0 && props.messages?.get([own.field.key, ...place].join("."))) || []
        }
      />
      <Show when={own.field.key === "stock"}>
        <StockDifference values={props.values} />
      </Show>
    </Show>
  );
  return (
    <>
      <For each={groups()}>
        {(fields) => (
          <Show when={fields[0]?.type === "lines" && fields[0]} fallback={<Rows fields={fields} />}>
            {(field) => <Lines field={field()} />}
          </Show>
        )}
      </For>
      <Show when={props.config.preview === "depreciation"}>
        <DepreciationPreview values={props.values} />
      </Show>
    </>
  );
}
