/*
 * Lists the records of one leaf as editable rows, each followed by its schedule, and places the
 * form for a new one. The desk holds all state: whether rows can be edited, whether more records
 * are taken, and the draft of a new one. Saving or deleting a row calls the desk's refresh, and
 * the rows follow the records passed in.
 */
import { For, type JSX, Show } from "solid-js";
import type { EntityCreateDraft } from "../forms/entities/create-draft";
import { EntityCreateRows } from "../forms/entities/create-rows";
import { EntityFieldRows } from "../forms/entities/entity-rows";
import { focusRefused } from "../forms/entities/focus-refused";
import { TolvoButton } from "../kit/button/tolvo-button";
import { saveByEnter } from "./draft-bar";
import { attachable, type RecordsLeaf } from "./new-records";
import type { PieceDesk } from "./piece-desk";

/** Records that hang on a piece, its contracts or its equipment, and the way to a new one. */
export function RecordsList<Row extends { readonly id: string; readonly label: string }>(props: {
  readonly desk: PieceDesk;
  readonly leaf: RecordsLeaf;
  /**
   * Ids must be stable and unique, since rows are kept by id and each looks up its record here
   * again. A record that leaves the list takes its row with it.
   */
  readonly records: readonly Row[];
  readonly renderSchedule: (record: Row) => JSX.Element;
}) {
  const isEditable = () => props.desk.capability(props.leaf).editable;
  const kind = () => attachable[props.leaf];
  // Stricter than editing: where the desk takes no new records, existing ones can still be changed
  // or deleted.
  const takesMore = () => isEditable() && props.desk.takesRecords(props.leaf);
  // A draft that the user didn't add was asked for by the piece. It stands above the list and
  // hides the button; one that the user added stands below, in the button's place.
  const isAsked = () => props.desk.newRecord(props.leaf) && !props.desk.isAdded(props.leaf);
  return (
    <>
      {/* What the piece asks for stands below its question. */}
      <Show when={takesMore() && isAsked() && props.desk.newRecord(props.leaf)}>
        {(draft) => <NewRecord draft={draft()} />}
      </Show>
      {/* By id: a record that changes keeps what is being typed in it. */}
      <For each={props.records.map(({ id }) => id)}>
        {(id) => (
          <Show when={props.records.find((record) => record.id === id)}>
            {(record) => (
              <>
                <EntityFieldRows
                  config={kind().config}
                  entityId={id}
                  record={{ ...record() }}
                  title={record().label}
                  readOnly={!isEditable()}
                  showDelete
                  read={props.desk.readAgain}
                  onSaved={props.desk.refresh}
                  onDeleted={props.desk.refresh}
                />
                {props.renderSchedule(record())}
              </>
            )}
          </Show>
        )}
      </For>
      <Show when={takesMore() && !isAsked()}>
        <Show
          when={props.desk.newRecord(props.leaf)}
          fallback={
            <TolvoButton
              variant="secondary"
              size="small"
              icon="plus-small"
              onClick={() => props.desk.addRecord(props.leaf)}
            >
              {kind().newLabel}
            </TolvoButton>
          }
        >
          {(draft) => <NewRecord draft={draft()} />}
        </Show>
      </Show>
    </>
  );
}

/**
 * Both callbacks read props.draft when they run, not when the form is built. The listener is bound
 * with on: directly to this element, so it hears keys from all fields inside without Solid's
 * delegation at the document.
 */
function NewRecord(props: { readonly draft: EntityCreateDraft }) {
  return (
    <div
      class="piece-new-record"
      ref={(form) => focusRefused(form, () => props.draft.messages())}
      on:keydown={(event: KeyboardEvent) => saveByEnter(event, props.draft.controller)}
    >
      <EntityCreateRows draft={props.draft} />
    </div>
  );
}
