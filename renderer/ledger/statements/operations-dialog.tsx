import { createSignal, Show } from "solid-js";
import type { SourceFileRecord } from "../../../platform/accounting/records/pieces";
import { useDatabase } from "../../data/context";
import { formatDate } from "../../forms/document-values";
import { FieldControl } from "../../forms/entities/field-control";
import { createTask } from "../../forms/task";
import { textOf } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { SectionFlexTable } from "../../kit/section/flex-table";
import { showToast } from "../../kit/toast/toast";
import {
  type EditedOperation,
  editedOperations,
  isOperationRight,
  newOperation,
  writtenOperation,
} from "../records/operations";
import "../../forms/entities/entity-form.css";

const columns = [
  { key: "date", label: "Date", type: "date", width: "148px" },
  { key: "label", label: "Libellé", type: "text", width: "440px" },
  { key: "amount", label: "Montant", type: "number", align: "right", width: "128px" },
  { key: "remove", label: "", type: "text", align: "right", width: "40px" },
] as const;

/** Corrects, adds and takes out lines of a statement; those behind approved entries stand still. */
export function OperationsDialog(props: {
  readonly file: SourceFileRecord;
  readonly locked: ReadonlySet<number>;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  const task = createTask();
  const stored = editedOperations(props.file.extract_json?.operations, props.locked);
  const [rows, setRows] = createSignal<readonly EditedOperation[]>(stored);
  const [error, setError] = createSignal<string>();
  const written = () => rows().map(writtenOperation);
  const isChanged = () =>
    rows().length !== stored.length ||
    written().some((operation, index) => operation !== stored[index]?.stored);

  const save = () =>
    task.start(async () => {
      const patch = { extract_json: { operations: written() } };
      const result = await database.patchEntity("source_file", props.file.id, patch);
      if (!result.ok) return setError(result.error);
      showToast({ variant: "success", title: "Opérations annotées mises à jour" });
      dialog.close();
    });
  /** The final balance stays last. */
  function add() {
    const last = rows().at(-1);
    const place = last?.isBalance ? rows().length - 1 : rows().length;
    setRows(rows().toSpliced(place, 0, newOperation(last?.poste ?? "PRINCIPAL")));
  }
  const isFixed = (row: EditedOperation, key: string) =>
    row.isLocked || (row.isBalance && key === "label");
  return (
    <TolvoDialog
      title="Éditer les opérations annotées"
      description="Un débit s'écrit avec un signe moins."
      variant="form"
      size="x-large"
      focus="dialog"
    >
      <TolvoDialogBody lang="fr" class="entity-lines">
        <SectionFlexTable
          columns={columns}
          rows={rows()}
          renderCell={({ key, label, type }, row, position) => (
            <Show
              when={key !== "remove" && key}
              fallback={
                <Show when={!row().isLocked && !row().isBalance}>
                  <button
                    type="button"
                    class="tolvo-canon-iconbtn"
                    data-variant="ghost"
                    aria-label={`Supprimer la ligne ${position + 1}`}
                    onClick={() => setRows(rows().toSpliced(position, 1))}
                  >
                    <OutlineIcon name="trash" />
                  </button>
                </Show>
              }
            >
              {(field) => (
                <Show
                  when={!isFixed(row(), key)}
                  fallback={
                    <span class="statement-fixed">
                      {key === "date" ? formatDate(row().date) : row()[field()]}
                    </span>
                  }
                >
                  <FieldControl
                    field={{ key, label, type }}
                    value={row()[field()]}
                    name={`${label}, ligne ${position + 1}`}
                    density="compact"
                    tone={isOperationRight(row()) || row()[field()] ? undefined : "critical"}
                    onChange={(value) =>
                      setRows(rows().with(position, { ...row(), [key]: textOf(value) }))
                    }
                  />
                </Show>
              )}
            </Show>
          )}
        />
        <TolvoButton variant="ghost" size="small" icon="plus-small" onClick={add}>
          Ajouter une opération
        </TolvoButton>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <Show when={error()}>
          <span class="tolvo-canon-message" data-tone="critical" role="alert">
            {error()}
          </span>
        </Show>
        <TolvoButton variant="ghost" disabled={task.running()} onClick={dialog.close}>
          Annuler
        </TolvoButton>
        <TolvoButton
          variant="primary"
          disabled={task.running() || !isChanged() || !rows().every(isOperationRight)}
          onClick={() => void save()}
        >
          {task.running() ? "Enregistrement..." : "Enregistrer"}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
