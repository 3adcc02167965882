import { TolvoButton } from "../kit/button/tolvo-button";
import { useDialog } from "../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions } from "../kit/dialog/tolvo-dialog";

/** What taking entries back does to the books, in words that need no accountant. */
const consequence = (count: number) =>
  count > 1
    ? `Ses ${count} écritures validées ne s’effacent pas\u00a0: Tolvo en ajoute ${count} autres, qui les annulent dans vos comptes. C’est définitif.`
    : "Son écriture validée ne s’efface pas\u00a0: Tolvo en ajoute une autre, qui l’annule dans vos comptes. C’est définitif.";

/** Asks once before the entries of a piece or a movement are taken back. */
export function ReverseQuestion(props: {
  readonly title: string;
  /** What else comes of it. */
  readonly outcome?: string;
  readonly count: number;
  readonly onConfirm: () => void;
}) {
  const dialog = useDialog();
  const confirm = () => {
    dialog.close();
    props.onConfirm();
  };
  return (
    <TolvoDialog
      lang="fr"
      title={props.title}
      description={[props.outcome, consequence(props.count)].filter(Boolean).join(" ")}
      variant="form"
      fit
    >
      <TolvoDialogActions>
        <TolvoButton variant="ghost" autofocus onClick={() => dialog.close()}>
          Annuler
        </TolvoButton>
        <TolvoButton variant="destructive" onClick={confirm}>
          Contrepasser
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
