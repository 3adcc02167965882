/*
 * Shows one record of the books in a dialog and sends what is entered there. The editor holds the
 * entered values, and two submissions stand beside it: one saves the form, the other deletes the
 * record, and both end in the same success step. The deletion question takes the form's place in
 * the same dialog. Since the editor lives outside that switch, going back shows the form again
 * with its entries. Props are read once at the start, so an open dialog stays with the record it
 * was given.
 */
import { createEffect, createSignal, on, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { newOne, thisOne, told } from "../../foundation/plural";
import { type Fields, isSame } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import type { DialogProps } from "../../kit/dialog/dialog";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";
import { createUnsavedWork } from "../../state/unsaved-work";
import { FormRefusal } from "../form-refusal";
import { keepEntered } from "../keep-entered";
import { changeRecord } from "./change-record";
import { DeleteQuestion } from "./delete-question";
import { EditorHelpers } from "./editor-helpers";
import type { EntityConfig } from "./entity-config";
import { createEntityEditor, type SaveResult, saveEntity } from "./entity-editor";
import { focusRefused } from "./focus-refused";
import { FormFields } from "./form-fields";
import { InvoiceTotal } from "./invoice-total";
import { createSubmission } from "./submission";

/**
 * `values` is a snapshot that fills the form, while `read` asks again, so the two can differ once
 * somebody else has saved.
 */
interface StoredRecord {
  readonly id: string;
  /** As it was when the form opened. */
  readonly values: Fields;
  /** As the books have it now; nothing once it is gone. */
  readonly read: () => Promise<Fields | undefined>;
}

interface EntityDialogProps {
  readonly config: EntityConfig;
  /** The record to change; without one a new one is made. */
  readonly record?: StoredRecord | undefined;
  /** What a new one begins with. */
  readonly proposed?: Fields;
  /**
   * Runs after a save and after a deletion alike, also when an action answered that nothing had to
   * be written.
   */
  readonly onSuccess?: () => void;
}

/** Makes, changes or deletes one record of the books. */
export function EntityCrudDialog(props: EntityDialogProps) {
  const database = useDatabase();
  const dialog = useDialog();
  const { config, record, proposed } = props;
  const initialValues = record?.values ?? proposed;
  const editor = createEntityEditor({ config, initialValues, isNew: !record });
  // A stored record is kept by its id, a new one by its action or else its type, so two new
  // records of one type share a key while a change to record 42 has `record:42` for itself.
  const kept = record ? `record:${record.id}` : `new:${config.action ?? config.entityType}`;
  // For a new record the second argument spells out the proposal, `{}` if there is none, so forms
  // opened with different proposals are told apart. Only a stored record hands over `knownData`.
  keepEntered(createUnsavedWork(kept), record ? "form" : JSON.stringify(proposed ?? {}), {
    ...editor,
    ...(record && { stored: editor.knownData }),
  });
  const name = config.label.toLowerCase();
  const title = config.action ? config.label : record ? `Modifier ${name}` : newOne(name);
  const [isDeletionAsked, askDeletion] = createSignal(false);

  // Called once per submission with its participle, it gives the handler that runs when the books
  // have accepted.
  const finish =
    (done: Parameters<typeof told>[1]) => (result: Extract<SaveResult, { ok: true }>) => {
      const { id: doc_id, remarks: description } = result;
      // The empty string only satisfies the type: the button that calls this is offered just when
      // there is a `doc_id`.
      const open = () =>
        announce("tolvo-open-document", { doc_id: doc_id ?? "", section: "asked" });
      showToast({
        variant: "success",
        // A count that the books had already leaves no piece.
        title: config.action && !doc_id ? "Aucune écriture nécessaire" : told(config.label, done),
        description,
        // What a tool of its own writes is a piece.
        ...(config.action && doc_id && { actions: [{ label: "Ouvrir", onClick: open }] }),
      });
      dialog.close();
      props.onSuccess?.();
    };
  const saving = createSubmission(
    {
      problem: editor.problem,
      // The editor is read when the form is sent, not when the dialog is built. A new record goes
      // to `saveEntity` without a known state, so it is created whole instead of patched.
      send: () =>
        record
          ? changeRecord(database, editor, record.id, record.read)
          : saveEntity(database, config, editor.data()),
    },
    finish(record ? "modifié" : "créé"),
  );
  const deletion = createSubmission(
    {
      problem: () => undefined,
      // The empty id is never sent: the question is reached only by the delete button, which needs
      // a record and a deletable configuration.
      send: () => database.deleteEntity(config.entityType as never, record?.id ?? ""),
    },
    finish("supprimé"),
  );
  // What was wrong is being put right.
  createEffect(on(editor.values, saving.forgetRefusal, { defer: true }));
  // Compares what would be sent now with what would be sent without any entry, so typing a value
  // and taking it back disables the button again. A new record never counts as unchanged and can
  // be sent just as proposed.
  const isUnchanged = () => record !== undefined && isSame(editor.data(), editor.knownData());
  return (
    <TolvoDialog
      lang="fr"
      title={isDeletionAsked() ? "Supprimer" : title}
      fit={isDeletionAsked()}
      variant="form"
      size={dialogSize(config)}
    >
      <Show
        when={!isDeletionAsked()}
        fallback={
          <DeleteQuestion
            what={thisOne(name)}
            deletion={deletion}
            onBack={() => askDeletion(false)}
          />
        }
      >
        <form
          class="entity-form"
          data-entered={Object.keys(editor.entered()).length > 0}
          ref={(form) => focusRefused(form, saving.refused)}
          // Enter that closed a list or a calendar, and is still held, isn't meant for the form.
          onKeyDown={(event) => {
            // A textarea is left out, as holding Enter there is a way to type several empty lines.
            if (event.key === "Enter" && event.repeat && !isMultiline(event.target))
              event.preventDefault();
          }}
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load a page in place of
            // the running window.
            event.preventDefault();
            saving.submit();
          }}
        >
          <EditorHelpers editor={editor} />
          <FormFields
            config={config}
            values={editor.values()}
            setValue={editor.setValue}
            onTake={editor.choose}
            messages={saving.refused()?.fields}
          />
          <TolvoDialogActions>
            <Show when={record && config.deletable}>
              <TolvoButton variant="destructive" onClick={() => askDeletion(true)}>
                Supprimer
              </TolvoButton>
            </Show>
            <FormRefusal reason={saving.refused()?.error} />
            <Show when={config.preview === "invoice" && !saving.refused()}>
              <InvoiceTotal values={editor.values()} />
            </Show>
            <TolvoButton
              type="submit"
              variant="primary"
              disabled={!saving.isOpen() || isUnchanged()}
            >
              {submitLabel(record !== undefined, saving.isSending())}
            </TolvoButton>
          </TolvoDialogActions>
        </form>
      </Show>
    </TolvoDialog>
  );
}

function dialogSize({ preview, fields }: EntityConfig): DialogProps["size"] {
  // The widest table of lines decides: 6 columns give "wide", 1 to 5 give "large", and none gives
  // "normal" unless there is a preview. With no fields at all the maximum is -Infinity, which also
  // ends as "normal".
  const columns = Math.max(...fields.map((field) => field.fields?.length ?? 0));
  if (columns > 5) return "wide";
  return preview || columns > 0 ? "large" : "normal";
}

const isMultiline = (target: EventTarget) => target instanceof HTMLTextAreaElement;

function submitLabel(isThere: boolean, isRunning: boolean): string {
  if (isRunning) return isThere ? "Enregistrement..." : "Création...";
  return isThere ? "Enregistrer" : "Créer";
}
