/*
 * Looks up the deletion of one piece by its id and offers to undo it. The first row found gives
 * both the day shown and the id that the button hands to bringBack; with no row, the screen says
 * that the document can't be found. A successful undo announces the piece's own id so that it gets
 * opened, a failed one is told to the user.
 */
import { Show } from "solid-js";
import { formatDay } from "../../platform/accounting/records/days";
import { useDatabase } from "../data/context";
import { tellFailure } from "../forms/failure";
import { createTask } from "../forms/task";
import { announce } from "../foundation/window-events";
import { TolvoButton } from "../kit/button/tolvo-button";
import { PlaceState } from "../kit/place-state/place-state";
import { deletionSql } from "./deletion-sql";

/** The notice that offers to take a deletion back is soon gone; the history still leads here. */
export function MissingPiece(props: { readonly docId: string }) {
  const database = useDatabase();
  const task = createTask();
  const found = database.rows(() => deletionSql(props.docId));
  // Takes the id of the deletion row, not that of the piece: undoAction works on the former, the
  // announcement needs the latter.
  async function bringBack(id: string) {
    const result = await database.undoAction(id);
    if (result.ok) announce("tolvo-open-document", { doc_id: props.docId });
    else tellFailure(result.error, "Annulation impossible");
  }
  return (
    <Show
      when={found.value()?.[0]}
      fallback={<PlaceState state="empty" message="Document introuvable." />}
    >
      {(deletion) => (
        <PlaceState state="empty" message={`Pièce supprimée le ${formatDay(deletion().day)}.`}>
          <TolvoButton
            disabled={task.running()}
            onClick={() => void task.start(() => bringBack(deletion().id))}
          >
            Rétablir la pièce
          </TolvoButton>
        </PlaceState>
      )}
    </Show>
  );
}
