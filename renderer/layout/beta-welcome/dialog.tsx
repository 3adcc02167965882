/*
 * Shows the welcome text of a beta, with a box that stops it from coming back at launch. Ticking
 * the box changes a signal and stores nothing yet. The button's handler reads that signal, stores
 * the choice through `onDismiss` if it is set, and then closes the dialog. The paragraph with the
 * links is left out where the community address is not set.
 */
import { createSignal, Show } from "solid-js";
import { isSetAddress, supportUrls } from "../../../bridge/addresses";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { Checkbox } from "../../kit/checkbox/checkbox";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { Link } from "../../kit/link/link";
import "./dialog.css";

/** Says what a beta asks of its users, until they have read enough of it. */
export default function DialogTolvoBetaWelcome(props: { onDismiss: () => Promise<void> }) {
  const dialog = useDialog();
  const [isLast, setLast] = createSignal(false);

  // Saving comes before closing. If `onDismiss` rejects, the close is not reached: the dialog
  // stays open with its box ticked, and another press tries again. The button's empty catch keeps
  // that rejection from going unhandled. With the box unticked nothing is stored, so a later start
  // may greet again.
  async function begin() {
    if (isLast()) await props.onDismiss();
    dialog.close();
  }

  return (
    <TolvoDialog lang="fr" title="Bienvenue dans la beta de Tolvo&nbsp;!" variant="form" fit>
      <TolvoDialogBody class="beta-welcome">
        <p>
          Merci de participer à la beta. Vos retours permettent d'améliorer Tolvo sur des dossiers
          réels et de rendre l'application plus fiable.
        </p>
        <Show when={isSetAddress(supportUrls.community)}>
          <p>
            Un problème, une question, une idée&nbsp;? Le mieux est de l'écrire dans{" "}
            <Link href={supportUrls.community}>la discussion de la communauté</Link>. Pour suivre le
            projet&nbsp;: <Link href={supportUrls.news}>ses actualités</Link> et{" "}
            <Link href={supportUrls.videos}>ses vidéos</Link>.
          </p>
        </Show>
        <p>
          Vos données restent sur votre machine&nbsp;: documents comptables et informations
          personnelles ne me sont pas transmis.
        </p>
        <p>
          Pendant la beta, conservez votre logiciel actuel comme référence et comparez les résultats
          avant toute utilisation en production.
        </p>
        <Checkbox checked={isLast()} onChange={setLast}>
          Ne plus afficher au lancement
        </Checkbox>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <TolvoButton
          variant="primary"
          size="small"
          autofocus
          onClick={() => begin().catch(() => {})}
        >
          C'est parti
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
