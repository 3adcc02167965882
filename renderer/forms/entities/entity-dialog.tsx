import { createSignal, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { newOne, told } from "../../foundation/plural";
import { type Fields, isSame } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";
import { FormRefusal } from "../form-refusal";
import { changeRecord } from "./change-record";
import { DeleteQuestion } from "./delete-question";
import { EditorHelpers } from "./editor-helpers";
import type { EntityConfig } from "./entity-config";
import { createEntityEditor, saveEntity } from "./entity-editor";
import { FormFields } from "./form-fields";
import { createSubmission } from "./submission";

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
  readonly onSuccess: () => void;
}

/** Makes, changes or deletes one record of the books. */
export function EntityCrudDialog(props: EntityDialogProps) {
  const database = useDatabase();
  const dialog = useDialog();
  const { config, record } = props;
  const editor = createEntityEditor({ config, initialValues: record?.values, isNew: !record });
  const name = config.label.toLowerCase();
  const title = config.action ? config.label : record ? `Modifier ${name}` : newOne(name);
  const [isDeletionAsked, askDeletion] = createSignal(false);

  const finish =
    (done: Parameters<typeof told>[1]) => (result: { readonly remarks?: string | undefined }) => {
      const { remarks: description } = result;
      showToast({ variant: "success", title: told(config.label, done), description });
      dialog.close();
      props.onSuccess();
    };
  const saving = createSubmission(
    {
      problem: editor.problem,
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
      send: () => database.deleteEntity(config.entityType as never, record?.id ?? ""),
    },
    finish("supprimé"),
  );
  const isUnchanged = () => record !== undefined && isSame(editor.data(), editor.knownData());
  return (
    <TolvoDialog
      lang="fr"
      title={isDeletionAsked() ? "Supprimer" : title}
      fit={isDeletionAsked()}
      variant="form"
      size={
        config.preview || config.fields.some(({ type }) => type === "lines") ? "large" : "normal"
      }
    >
      <Show
        when={!isDeletionAsked()}
        fallback={
          <DeleteQuestion name={name} deletion={deletion} onBack={() => askDeletion(false)} />
        }
      >
        <form
          class="entity-form"
          data-entered={Object.keys(editor.entered()).length > 0}
          onSubmit={(event) => {
            event.preventDefault();
            saving.submit();
          }}
        >
          <EditorHelpers editor={editor} />
          <FormFields
            config={config}
            values={editor.values()}
            setValue={editor.setValue}
            messages={saving.refused()?.fields}
          />
          <TolvoDialogActions>
            <Show when={record && config.deletable}>
              <TolvoButton variant="destructive" onClick={() => askDeletion(true)}>
                Supprimer
              </TolvoButton>
            </Show>
            <FormRefusal reason={saving.refused()?.error} />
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

function submitLabel(isThere: boolean, isRunning: boolean): string {
  if (isRunning) return isThere ? "Enregistrement..." : "Création...";
  return isThere ? "Enregistrer" : "Créer";
}
