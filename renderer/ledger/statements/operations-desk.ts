import { replaceEqualDeep } from "@tanstack/solid-query";
import { createEffect, createMemo, createSignal } from "solid-js";
import type { SourceFileRecord } from "../../../platform/accounting/records/pieces";
import { useDatabase } from "../../data/context";
import { createLeftWork } from "../../data/left-work";
import { createTask } from "../../forms/task";
import { joined } from "../../foundation/values";
import { showToast } from "../../kit/toast/toast";
import { createUnsavedWork } from "../../state/unsaved-work";
import { formatDisplay } from "../../tables/date-field/days";
import {
  type EditedOperation,
  editedOperations,
  editsOf,
  isOperationRight,
  type OperationEdit,
  withEdits,
  writtenOperations,
} from "../records/operations";

/** Under which corrections wait that were left without an answer. */
export const OPERATIONS = "operations";

function toldChange(lost: readonly EditedOperation[]) {
  const said = lost.map(({ date, label, amount }) => joined(formatDisplay(date), label, amount));
  return [
    "Ces opérations ont changé entre-temps\u00a0: vérifiez avant d'enregistrer.",
    ...(said.length > 0 ? [`À ressaisir si besoin\u00a0: ${said.join("\u00a0; ")}`] : []),
  ].join(" ");
}

const createCorrections = (id: string) => ({
  unsaved: createUnsavedWork(id),
  task: createTask(),
});
type Corrections = ReturnType<typeof createCorrections>;

const useLeftCorrections = createLeftWork<Corrections>(({ task }) => task.running());

/** The corrections of a piece on screen. */
export const useCorrections = (id: string): Corrections =>
  useLeftCorrections(id, () => createCorrections(id));

export interface CorrectedStatement {
  readonly file: SourceFileRecord;
  /** Lines behind approved entries. */
  readonly locked: ReadonlySet<number>;
  readonly corrections: Corrections;
}

/** A statement's lines while somebody corrects them: their corrections last until they are saved or left. */
export function createOperationsDesk(statement: CorrectedStatement, onEnd: () => void) {
  const database = useDatabase();
  const { unsaved, task } = statement.corrections;
  const read = () => statement.file.extract_json?.operations;
  let opened = read();
  const [stored, setStored] = createSignal(editedOperations(opened, statement.locked));
  const [rows, setRows] = createSignal<readonly EditedOperation[]>(stored());
  const [error, setError] = createSignal<string>();
  const edits = createMemo(() => editsOf(rows(), stored()));
  const numbers = createMemo(
    () => new Map(stored().map((row, index) => [row.stored, index + 1] as const)),
  );

  /** Takes corrections up on the lines as they are now. */
  function takeUp(left: readonly OperationEdit[]) {
    opened = read();
    const now = withEdits(setStored(editedOperations(opened, statement.locked)), left);
    setRows(now.rows);
    return now.lost;
  }
  const lost = takeUp(unsaved.read<readonly OperationEdit[]>(OPERATIONS) ?? []);
  if (lost.length > 0) setError(toldChange(lost));
  const keep = (left: readonly OperationEdit[]) =>
    unsaved.write(OPERATIONS, left.length > 0 ? left : undefined);
  createEffect(() => keep(edits()));

  /** Escape only leaves the window: what was typed comes back with it. */
  function leave() {
    keep([]);
    onEnd();
  }
  const save = () =>
    task.start(async () => {
      setError(undefined);
      const operations = writtenOperations(rows());
      // An answer that was lost may have done it; what others wrote since is not written over.
      const isDone = () => replaceEqualDeep(read(), operations) === read();
      const known = { extract_json: { operations: opened } };
      const result =
        isDone() || read() !== opened
          ? undefined
          : await database.patchEntity(
              "source_file",
              statement.file.id,
              { extract_json: { operations } },
              { known },
            );
      if (!result?.ok && !isDone()) {
        const refused = read() === opened ? result?.error : undefined;
        return setError(refused ?? toldChange(takeUp(edits())));
      }
      showToast({ variant: "success", title: "Opérations annotées mises à jour" });
      leave();
    });

  return {
    rows,
    setRows,
    /** How many lines the statement had when it was last read. */
    storedCount: () => stored().length,
    /** By which questions name a line; a new one has none yet. */
    numberOf: (row: EditedOperation) => row.stored && numbers().get(row.stored),
    error,
    isSaving: task.running,
    canSave: () => !task.running() && edits().length > 0 && rows().every(isOperationRight),
    save,
    leave,
  };
}
