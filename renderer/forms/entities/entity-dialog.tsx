import { createSignal, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { newOne } from "../../foundation/plural";
import type { Fields } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";
import { DeleteButton } from "../delete-button";
import { tellFailure } from "../failure";
import { createTask } from "../task";
import { EditorHelpers } from "./editor-helpers";
import type { EntityConfig } from "./entity-config";
import {
  createEntityEditor,
  type Refused,
  refusedBy,
  type SaveResult,
  saveEntity,
} from "./entity-editor";
import { FormFields } from "./form-fields";

interface EntityDialogProps {
  readonly config: EntityConfig;
  /** The record to change; without one a new one is made. */
  readonly entityId?: string | undefined;
  readonly initialValues?: Fields | undefined;
  readonly title?: string | undefined;
  /** Takes the answers in place of the record's own way to the books. */
  readonly onSubmit?: ((data: Fields) => Promise<SaveResult>) | undefined;
  readonly onSuccess: () => void;
}

/** Makes, changes or deletes one record of the books. */
export function EntityCrudDialog(props: EntityDialogProps) {
  const database = useDatabase();
  const dialog = useDialog();
  const { config, entityId: id, initialValues } = props;
  const editor = createEntityEditor({ config, initialValues, isNew: !id });
  const stored = id ? { id, data: editor.data() } : undefined;
  const [refused, setRefused] = createSignal<Refused>();
  const saving = createTask();
  const name = config.label.toLowerCase();
  const title = () =>
    props.title ?? (config.action ? config.label : id ? `Modifier ${name}` : newOne(name));
  const isUnchanged = () =>
    stored !== undefined && JSON.stringify(editor.data()) === JSON.stringify(stored.data);

  function finish(done: string, remarks?: string) {
    showToast({ variant: "success", title: `${config.label} ${done}`, description: remarks });
    dialog.close();
    props.onSuccess();
  }
  const submit = () =>
    saving.start(async () => {
      const problem = editor.problem();
      if (problem) return setRefused(refusedBy(problem));
      setRefused(undefined);
      const data = editor.data();
      const result = await (props.onSubmit?.(data) ?? saveEntity(database, config, data, stored));
      if (result.ok) finish(id ? "modifié(e)" : "créé(e)", result.remarks);
      else setRefused(refusedBy(result.error, result.validationErrors));
    });
  async function remove() {
    const result = await database.deleteEntity(config.entityType as never, id ?? "");
    if (result.ok) finish("supprimé(e)");
    else tellFailure(result.error);
    return result.ok;
  }
  return (
    <TolvoDialog
      lang="fr"
      title={title()}
      variant="form"
      size={
        config.preview || config.fields.some(({ type }) => type === "lines") ? "large" : "normal"
      }
    >
      <form
        class="entity-form"
        onSubmit={(event) => {
          event.preventDefault();
          void submit();
        }}
      >
        <EditorHelpers editor={editor} />
        <FormFields
          config={config}
          values={editor.values()}
          setValue={editor.setValue}
          messages={refused()?.fields}
        />
        <TolvoDialogActions>
          <Show when={id && config.deletable}>
            <DeleteButton remove={remove} startsOver />
          </Show>
          <Show when={refused()}>
            {(told) => (
              <span class="tolvo-canon-message" data-tone="critical" role="alert">
                {told().error}
              </span>
            )}
          </Show>
          <TolvoButton type="submit" variant="primary" disabled={saving.running() || isUnchanged()}>
            {submitLabel(id !== undefined, saving.running())}
          </TolvoButton>
        </TolvoDialogActions>
      </form>
    </TolvoDialog>
  );
}

function submitLabel(isThere: boolean, isRunning: boolean): string {
  if (isRunning) return isThere ? "Enregistrement..." : "Création...";
  return isThere ? "Enregistrer" : "Créer";
}
