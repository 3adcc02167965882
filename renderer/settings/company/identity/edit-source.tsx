/*
 * Shows the settings page of one sales source, looked up by its id in the list that the reading
 * holds, and sends edits as patches of the `sales_source` entity. Edits go two ways. Name and kind
 * go through the kept record, which has its own save mark in the header. Answers and joins go
 * through `change`, which waits for the result, tells it and then has the list read again. The
 * page depends on the source being in that list: while the list isn't read, or no longer holds the
 * id, nothing is shown.
 */
import { createSignal, For, Show } from "solid-js";
import {
  type SourceKind,
  sourceKinds,
} from "../../../../platform/accounting/records/sales-sources";
import { remarksOf } from "../../../data/calls/answers";
import { createKeptRecord } from "../../../forms/kept-record";
import { SaveMark } from "../../../forms/save-mark";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { tellDone } from "../../../forms/tell-done";
import { announce } from "../../../foundation/window-events";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { TolvoTextInput } from "../../../kit/text-field/tolvo-text-input";
import { SettingsHeader, SettingsPage, SettingsSection, SettingsValue } from "../../blocks/blocks";
import type { SalesSourceRow } from "../../company-sql";
import { createUnsavedSettings } from "../record/unsaved";
import { AnswerRow, SourceActions } from "./answer-row";
import type { SourcesReading } from "./sales-sources";
import { nameOf, toldOfSource } from "./source-answers";

/**
 * `Object.keys` gives plain strings, hence the cast back to `SourceKind`. The options keep the key
 * order of `sourceKinds`.
 */
const kinds = (Object.keys(sourceKinds) as SourceKind[]).map((value) => ({
  value,
  label: sourceKinds[value],
}));

/** One till, card service or shop on the net: what it is, and what its totals count too. */
export function EditSource(props: { reading: SourcesReading; id: string; onBack: () => void }) {
  const dialog = useDialog();
  const unsaved = createUnsavedSettings(props.reading, props.id);
  // A list that isn't read yet counts as empty, so the code below needs no second case for it.
  const all = () => props.reading.value() ?? [];
  // Looked up by id on each call and not kept, so the page follows the rows when a new reading
  // replaces them.
  const source = () => all().find(({ id }) => id === props.id);
  // Only name and kind are kept here. Both go into the same patch form that `change` uses, with
  // nothing but the changed fields in it.
  const record = createKeptRecord<Pick<SalesSourceRow, "name" | "kind">>({
    reading: props.reading,
    // A function, so that the id is read from the props when it is needed and not once at the
    // start.
    id: () => props.id,
    stored: source,
    // `patched` is a const declared further down, so this arrow must not run before the component
    // has got past that declaration.
    save: (_, changed, { mcpCall }) => mcpCall("entity_action", patched(changed)),
    undoes: ["kind"],
    // A source can't lose its name by an emptied field: " Caisse 2 " is saved as "Caisse 2", while
    // "   " trims to nothing and falls back to the stored name.
    tidy: (entered, stored) => ({ ...entered, name: entered.name.trim() || stored.name }),
  });
  // `as const` keeps the action and the entity as literal types, which a plain object would widen
  // to string.
  const patched = (patch: object) =>
    ({ action: "PATCH", entity: "sales_source", params: { id: props.id, patch } }) as const;

  /** Tells of months that were declared twice, and what becomes of their VAT. */
  async function change(patch: object, done: string): Promise<boolean> {
    // The books are read at the moment of the change, and the patch is sent through the `mcpCall`
    // handed to the callback.
    const answer = await tellChange(props.reading.books(), ({ mcpCall }) =>
      mcpCall("entity_action", patched(patch)),
    );
    // Without an answer nothing is told as done and the list isn't awaited. The false lets a
    // caller stay where it is, as the join below does.
    if (!answer) return false;
    tellDone(done, remarksOf(answer));
    // What is changed next starts from this one.
    await props.reading.arrived();
    return true;
  }
  function openPaper(doc_id: string) {
    // The dialog closes first. The paper itself is opened by whoever listens for the window event,
    // which carries only its id.
    dialog.close();
    announce("tolvo-open-document", { doc_id });
  }

  // The answer rows are walked by their `about` strings and not by the told objects.
  // `toldOfSource` makes new objects on each call, and `For` keeps a row only while its item is
  // the same value. With strings, a row and what is being entered in it outlive a new reading, and
  // the inner `Show` hands it the fresh answers.
  return (
    <Show when={source()}>
      {(shown) => (
        <SettingsPage>
          <SettingsHeader
            title={nameOf(shown(), all())}
            description="Ce que vous en dites vaut pour toutes ses pièces."
            onBack={props.onBack}
            actions={<SaveMark of={[record]} />}
          />
          <SettingsSection class="settings-rows">
            <SettingsRow title="Nom" description="Pour la reconnaître parmi les autres">
              <TolvoTextInput
                aria-label="Nom"
                placeholder={sourceKinds[shown().kind]}
                value={record.value()?.name ?? ""}
                onInput={(event) => record.type({ name: event.currentTarget.value })}
                onBlur={() => void record.settle()}
              />
            </SettingsRow>
            <SettingsSelectRow
              title="Type"
              description="Ce qui additionne ces ventes"
              options={kinds}
              current={record.value()?.kind}
              onSelect={(kind) => record.choose({ kind })}
            />
            <Show when={shown().paper}>
              {(paper) => (
                <SettingsRow title="Dernière pièce">
                  <SettingsValue>{paper().name}</SettingsValue>
                  <TolvoButton variant="secondary" onClick={() => openPaper(paper().id)}>
                    Ouvrir
                  </TolvoButton>
                </SettingsRow>
              )}
            </Show>
          </SettingsSection>
          <SettingsSection class="settings-rows" title="Ce que ses totaux comptent aussi">
            <For each={toldOfSource(shown(), all()).map(({ about }) => about)}>
              {(about) => (
                <Show when={toldOfSource(shown(), all()).find((one) => one.about === about)}>
                  {(told) => (
                    <AnswerRow
                      told={told()}
                      unsaved={unsaved}
                      onSave={(answer) =>
                        change({ answer: { about, ...answer } }, "Réponse enregistrée")
                      }
                    />
                  )}
                </Show>
              )}
            </For>
          </SettingsSection>
          <Show when={all().length > 1}>
            <JoinRow
              others={all()
                .filter((one) => one !== shown())
                .map((one) => ({ value: one.id, label: nameOf(one, all()) }))}
              onJoin={async (same_as) => {
                // The way back is taken only after a join that went through. After a failed one
                // the page stays, with the choice still made.
                if (await change({ same_as }, "Réunies en une seule")) props.onBack();
              }}
            />
          </Show>
        </SettingsPage>
      )}
    </Show>
  );
}

/** Its papers may have been read in other words, and taken for those of another one. */
function JoinRow(props: {
  /**
   * The sources to choose from, without the one that is shown. The caller leaves that one out by
   * identity, which works because both come from the same list.
   */
  others: readonly { readonly value: string; readonly label: string }[];
  onJoin: (id: string) => Promise<void>;
}) {
  // Undefined means that nothing is chosen. The form marks itself as entered by this, and Annuler
  // sets it back.
  const [chosen, choose] = createSignal<string>();
  const task = createTask();
  // Looked up in the current list: if the chosen source is no longer among the others, the name is
  // undefined and the two buttons disappear.
  const name = () => props.others.find(({ value }) => value === chosen())?.label;
  return (
    <SettingsSection class="settings-rows" title={"En double dans cette liste\u00a0?"}>
      <form
        data-entered={chosen() !== undefined}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // Read once, so that the task joins the source that was chosen when the form was sent.
          const id = chosen();
          if (id) void task.start(() => props.onJoin(id));
        }}
      >
        <SettingsSelectRow
          title="C’est la même que"
          description="Ses pièces rejoignent celles de l’autre, qui garde son nom et ses réponses."
          options={props.others}
          current={chosen()}
          placeholder="Choisir"
          disabled={task.running()}
          onSelect={choose}
        />
        <Show when={name()}>
          <SourceActions>
            <TolvoButton
              variant="ghost"
              disabled={task.running()}
              onClick={() => choose(undefined)}
            >
              Annuler
            </TolvoButton>
            <TolvoButton type="submit" disabled={task.running()}>
              {task.running() ? "Réunion..." : `Réunir avec «\u00a0${name()}\u00a0»`}
            </TolvoButton>
          </SourceActions>
        </Show>
      </form>
    </SettingsSection>
  );
}
