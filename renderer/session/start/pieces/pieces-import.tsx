/*
 * Shows the state of a company's drop folder and hands the paths of its new pieces to the caller
 * as one prompt. createDropFolder holds the state, and the view picks one of four displays from
 * it: choose a folder, scanning, nothing left, or import. A click on import goes straight through,
 * or first asks when some pieces date from outside of the open exercises.
 */
import { Match, Show, Switch } from "solid-js";
import { counted } from "../../../foundation/plural";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogQuestion,
} from "../../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../../kit/icons/outline-icon";
import { createDropFolder } from "./drop-folder";
import { buildImportPrompt, folderStatus } from "./pending";

interface ImportProps {
  readonly siren: string;
  readonly onImport: (prompt: string) => void;
}

/** The pieces that wait in the company's folder, and one click to hand them to the agent. */
export function PiecesImport(props: ImportProps) {
  // The siren is read once, at creation, so another company needs a new instance of this
  // component.
  const pieces = createDropFolder(props.siren);
  const dialog = useDialog();
  // Empty while the folder is still being looked through, too; only found() tells the two cases
  // apart.
  const waiting = () => pieces.found()?.pending ?? [];

  // The list is read when this runs, so pieces that arrive while the question is open are sent as
  // well.
  const importAll = () => props.onImport(buildImportPrompt(waiting().map(({ path }) => path)));
  function confirmAndImport() {
    // Also 0 while no open exercise is known, and then nothing is asked.
    const outside = pieces.outside();
    if (outside === 0) importAll();
    else dialog.show(() => <ConfirmImport outside={outside} onConfirm={importAll} />);
  }

  // The first match wins, so the order counts. A missing folder goes first, because pieces found
  // earlier may still be held and would offer an import. The scan goes before the empty case,
  // because waiting() is empty during both. A folder not known yet shows as a scan.
  return (
    <section
      data-slot="start-pieces"
      data-has-folder={pieces.folder() ? "" : undefined}
      aria-live="polite"
    >
      <Switch>
        <Match when={pieces.folder() === null || pieces.isMissing()}>
          <TolvoButton disabled={pieces.isChoosing()} onClick={() => void pieces.choose()}>
            <OutlineIcon name="folder-plus" />
            {pieces.isChoosing() ? "Ouverture..." : "Configurer le dossier de dépôt des pièces"}
          </TolvoButton>
          <Show when={pieces.isMissing()}>
            <p data-slot="start-note" data-tone="warning" title={pieces.folder() ?? undefined}>
              <OutlineIcon name="triangle-alert" />
              Dossier introuvable
            </p>
          </Show>
        </Match>
        <Match when={!pieces.found()}>
          <p data-slot="start-note">Scan du dossier de pièces...</p>
        </Match>
        <Match when={waiting().length === 0}>
          <p data-slot="start-note">{folderStatus(pieces.found()?.count ?? 0)}</p>
        </Match>
        <Match when={waiting().length > 0}>
          <TolvoButton variant="primary" onClick={confirmAndImport}>
            <OutlineIcon name="folder-input" />
            Importer {counted(waiting().length, "pièce")}
          </TolvoButton>
          <Show when={pieces.outside() > 0}>
            <p data-slot="start-note" data-tone="warning">
              <OutlineIcon name="triangle-alert" />
              {pieces.outside()} hors exercice ouvert
            </p>
          </Show>
        </Match>
      </Switch>
    </section>
  );
}

/**
 * Warns without filtering: confirming sends all waiting pieces, not just those outside. The count
 * is fixed at the click that opened the question.
 */
function ConfirmImport(props: { outside: number; onConfirm: () => void }) {
  const dialog = useDialog();
  // Noun and verb change together: "1 pièce détectée a", "2 pièces détectées ont".
  const subject = () => (props.outside > 1 ? "pièces détectées ont" : "pièce détectée a");
  return (
    <TolvoDialog lang="fr" title="Importer des pièces hors exercice ouvert" variant="form" fit>
      <TolvoDialogQuestion>
        {props.outside} {subject()} une date de modification en dehors d'un exercice ouvert.{" "}
        {props.outside > 1 ? "Elles seront quand même envoyées" : "Elle sera quand même envoyée"} à
        l'import.
      </TolvoDialogQuestion>
      <TolvoDialogActions>
        <TolvoButton onClick={() => dialog.close()}>Annuler</TolvoButton>
        <TolvoButton
          variant="primary"
          onClick={() => {
            dialog.close();
            props.onConfirm();
          }}
        >
          Importer quand même
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
