/*
 * Asks before a backup replaces the current books, and carries the restore out through the
 * function it was given. The first try wants a copy of the current state. If that doesn't end in a
 * restore, the dialog stays open with the reason and its button offers to go on without a copy. So
 * losing the current state takes a second, explicit press.
 */
import { createSignal, Show } from "solid-js";
import type { BackupManifest, RestoreOutcome } from "../../../../bridge/companies";
import { frenchDays } from "../../../../platform/accounting/records/texts";
import { createTask } from "../../../forms/task";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogQuestion,
} from "../../../kit/dialog/tolvo-dialog";
import "./restore-question.css";

/**
 * Gives the day in long form with the time, since several backups may come from the same day.
 */
const moment = frenchDays({ dateStyle: "long", timeStyle: "short" });

/** Asks before a backup takes the place of the books, and once more when these can't be copied first. */
export function RestoreQuestion(props: {
  backup: BackupManifest;
  restore: (withCopy: boolean) => Promise<RestoreOutcome>;
}) {
  const dialog = useDialog();
  const task = createTask("Erreur import");
  // Holds why the copy failed. It drives the warning and the button's label, and it decides
  // whether the next try asks for a copy.
  const [uncopied, setUncopied] = createSignal<string>();

  const restore = () =>
    task.start(async () => {
      // The first press calls `restore(true)`. Once a reason is set, the next one calls
      // `restore(false)`. If the call throws, no reason is set, and another press asks for the
      // copy again.
      const outcome = await props.restore(uncopied() === undefined);
      if (outcome.status === "restored") dialog.close();
      else setUncopied(outcome.reason);
    });

  // The focus starts on Annuler, so a quick Enter gives up and restores nothing. Both buttons are
  // disabled while the restore runs.
  return (
    <TolvoDialog lang="fr" title="Restaurer cette sauvegarde&nbsp;?" variant="form" fit>
      <TolvoDialogQuestion>
        <p>
          {props.backup.date
            ? `Elle date du ${moment(new Date(props.backup.date))}. La comptabilité revient à ce moment-là.`
            : "Sa date n’est pas connue. Elle prend la place de la comptabilité actuelle."}
        </p>
        <Show
          when={uncopied()}
          fallback={
            <p>L’état actuel est d’abord copié dans le dossier des sauvegardes automatiques.</p>
          }
        >
          {(reason) => (
            <p class="tolvo-canon-alert restore-uncopied" data-tone="warning" role="alert">
              L’état actuel n’a pas pu être copié, et rien n’a changé. Sans copie, il sera perdu.{" "}
              {reason()}
            </p>
          )}
        </Show>
      </TolvoDialogQuestion>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" autofocus disabled={task.running()} onClick={dialog.close}>
          Annuler
        </TolvoButton>
        <TolvoButton variant="destructive" disabled={task.running()} onClick={() => void restore()}>
          {task.running() ? "Restauration..." : uncopied() ? "Restaurer sans copie" : "Restaurer"}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
