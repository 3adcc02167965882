/*
 * Asks for confirmation before a deletion and shows why it was refused. `DeleteDialog` opens the
 * question in a dialog of its own and makes the submission; `DeleteQuestion` only draws a
 * submission it is given, so a form can show it in its own place.
 */
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogQuestion,
} from "../../kit/dialog/tolvo-dialog";
import { FormRefusal } from "../form-refusal";
import type { SaveResult } from "./entity-editor";
import { createSubmission } from "./submission";

/** Asks before records are deleted that no form shows. */
export function DeleteDialog(props: {
  readonly what: string;
  readonly remove: () => Promise<SaveResult>;
  readonly onDeleted: () => void;
}) {
  const dialog = useDialog();
  // There is no form to check, so `problem` finds nothing and the removal is sent at once. The
  // dialog closes before the caller hears of it, and this happens only on success: a refusal
  // leaves the question open with its reason.
  const deletion = createSubmission({ problem: () => undefined, send: props.remove }, () => {
    dialog.close();
    props.onDeleted();
  });
  return (
    <TolvoDialog lang="fr" title="Supprimer" fit variant="form">
      <DeleteQuestion what={props.what} deletion={deletion} onBack={dialog.close} />
    </TolvoDialog>
  );
}

/** Takes the place of a record's form until it is answered. */
export function DeleteQuestion(props: {
  /** "ce tiers", "ces 2 engagements" */
  readonly what: string;
  readonly deletion: ReturnType<typeof createSubmission>;
  readonly onBack: () => void;
}) {
  // Leaving by Escape goes the same way as "Annuler". The arrow reads `props.onBack` when it is
  // called, not when it is registered.
  useDialog().escapeBy(() => props.onBack());
  return (
    <>
      <TolvoDialogQuestion>
        <p>Voulez-vous vraiment supprimer {props.what}&nbsp;?</p>
        <p>
          Cette action est irréversible. Si cette entité est utilisée par d'autres éléments
          (documents, écritures...), la suppression sera refusée.
        </p>
      </TolvoDialogQuestion>
      <TolvoDialogActions>
        <FormRefusal reason={props.deletion.refused()?.error} />
        <TolvoButton variant="primary" onClick={props.onBack}>
          Annuler
        </TolvoButton>
        <TolvoButton
          variant="destructive"
          disabled={!props.deletion.isOpen()}
          onClick={props.deletion.submit}
        >
          {props.deletion.isSending() ? "Suppression..." : "Supprimer"}
        </TolvoButton>
      </TolvoDialogActions>
    </>
  );
}
