import { thisOne } from "../../foundation/plural";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialogActions, TolvoDialogQuestion } from "../../kit/dialog/tolvo-dialog";
import { FormRefusal } from "../form-refusal";
import type { createSubmission } from "./submission";

/** Takes the place of a record's form until it is answered. */
export function DeleteQuestion(props: {
  readonly name: string;
  readonly deletion: ReturnType<typeof createSubmission>;
  readonly onBack: () => void;
}) {
  useDialog().escapeBy(() => props.onBack());
  return (
    <>
      <TolvoDialogQuestion>
        <p>Voulez-vous vraiment supprimer {thisOne(props.name)} ?</p>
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
