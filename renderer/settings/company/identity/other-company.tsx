/*
 * Tells whether a changed legal form crosses the line between a sole trader and a company, and
 * asks what is meant by it. The dialog offers three ways out: cancel, correct the mistake or
 * create a new company. It does neither of the last two itself but runs the function it was given.
 */
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogQuestion,
} from "../../../kit/dialog/tolvo-dialog";

/**
 * Compared letter by letter with the legal form. From this to "SAS" is another company, from "SAS"
 * to "SARL" is not, and an empty form on either side never is.
 */
const soleTrader = "Entrepreneur individuel";

/** Nobody turns into his own company: it has another number, and books of its own. */
export const isOtherCompany = (before: string, after: string) =>
  before !== "" && after !== "" && (before === soleTrader) !== (after === soleTrader);

/** Asks whether a sole trader founded a company, or was never one. */
export function OtherCompany(props: { create: () => void; correct: () => void }) {
  const dialog = useDialog();
  // Makes a click handler that closes the dialog before it runs the action, so whatever the action
  // opens comes after this question is gone.
  const choose = (action: () => void) => () => {
    dialog.close();
    action();
  };
  return (
    <TolvoDialog lang="fr" title="Est-ce une autre entreprise&nbsp;?" variant="form" fit>
      <TolvoDialogQuestion>
        <p>
          Une entreprise individuelle et la société que crée son exploitant ont chacune leur SIREN
          et leurs comptes. Ceux qui sont tenus ici restent tels quels.
        </p>
      </TolvoDialogQuestion>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" onClick={dialog.close}>
          Annuler
        </TolvoButton>
        <TolvoButton variant="secondary" onClick={choose(props.correct)}>
          Non, corriger l’erreur
        </TolvoButton>
        <TolvoButton variant="primary" autofocus onClick={choose(props.create)}>
          Nouvelle société
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
