import { createEffect, For, onCleanup, Show } from "solid-js";
import { createEntityCreateDraft } from "../forms/entities/create-draft";
import { EntityCreateRows } from "../forms/entities/create-rows";
import type { EntityConfig } from "../forms/entities/entity-config";
import { EntityFieldRows } from "../forms/entities/entity-rows";
import type { Fields } from "../foundation/values";
import { TolvoButton } from "../kit/button/tolvo-button";
import type { PieceDesk } from "./piece-desk";
import type { LeafId } from "./rules/navigation";

/** Records that hang on a piece, its contracts or its equipment, and the way to a new one. */
export function RecordsList(props: {
  readonly desk: PieceDesk;
  readonly leaf: LeafId;
  readonly config: EntityConfig;
  readonly records: readonly { readonly id: string; readonly label: string }[];
  /** What a new one begins with. */
  readonly initialValues: Fields;
  readonly newLabel: string;
}) {
  const isEditable = () => props.desk.capability(props.leaf).editable;
  return (
    <>
      <For each={props.records}>
        {(record) => (
          <EntityFieldRows
            config={props.config}
            entityId={record.id}
            record={{ ...record }}
            title={record.label}
            readOnly={!isEditable()}
            showDelete
            onSaved={props.desk.refresh}
            onDeleted={props.desk.refresh}
          />
        )}
      </For>
      <Show when={isEditable()}>
        <Show
          when={props.desk.isAdded(props.leaf)}
          fallback={
            <TolvoButton
              variant="secondary"
              size="small"
              icon="plus-small"
              onClick={() => props.desk.add(props.leaf)}
            >
              {props.newLabel}
            </TolvoButton>
          }
        >
          <NewRecord {...props} />
        </Show>
      </Show>
    </>
  );
}

function NewRecord(props: Parameters<typeof RecordsList>[0]) {
  const close = () => props.desk.drop(props.leaf);
  const draft = createEntityCreateDraft({
    config: props.config,
    initialValues: props.initialValues,
    label: props.newLabel,
    onCreated() {
      close();
      props.desk.refresh();
    },
    onCancel: close,
  });
  const id = `new:${props.leaf}`;
  createEffect(() => props.desk.setDraft(id, draft.controller));
  onCleanup(() => props.desk.setDraft(id, undefined));
  return <EntityCreateRows draft={draft} />;
}
