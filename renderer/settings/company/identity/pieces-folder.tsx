/*
 * Lets the user set, change or remove the folder that is watched for new pieces. The folder shown
 * comes from the props and isn't kept here, so both actions end by announcing that the companies
 * changed. They share one task, which disables both buttons while one of them runs.
 */
import { Show } from "solid-js";
import { createTask } from "../../../forms/task";
import { usePlatform } from "../../../foundation/platform/context";
import { announce } from "../../../foundation/window-events";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { showToast } from "../../../kit/toast/toast";
import { SettingsSection } from "../../blocks/blocks";

/** The folder in which the user drops new pieces. */
export function PiecesFolder(props: { siren: string; folder: string | null }) {
  const platform = usePlatform();
  const task = createTask();

  const change = () =>
    task.start(async () => {
      const title = "Dossier de dépôt des pièces";
      const picked = await platform.openDirectoryPickerDialog({ title, multiple: false });
      // The result may be a list or a single path, and both are brought down to one. An empty
      // result means that nothing was picked, and all stays as it was.
      const folder = Array.isArray(picked) ? picked[0] : picked;
      if (!folder) return;
      // The folder is stored before the watcher starts, since the start is given only the
      // company's number and not the path.
      await platform.setPiecesFolder(props.siren, folder);
      await platform.startPiecesWatcher(props.siren);
      // Reached only when both calls went through: if one of them rejects, neither the event nor
      // the notice follows.
      announce("companies-changed");
      showToast({ title: "Dossier configuré", description: folder });
    });

  const remove = () =>
    task.start(async () => {
      // The reverse of setting it: first the stored folder is cleared, then the watcher stops, and
      // only then the change is announced.
      await platform.clearPiecesFolder(props.siren);
      await platform.stopPiecesWatcher();
      announce("companies-changed");
      showToast({ title: "Dossier retiré" });
    });

  return (
    <SettingsSection
      title="Pièces"
      description="Désigne un dossier où déposer les pièces (factures, relevés, notes de frais…). Les fichiers ajoutés (PDF, photos, CSV, XLSX, XML, OFX…) sont détectés et proposés à l'import depuis l'écran nouvelle session."
    >
      <SettingsRow title="Dossier de dépôt" description={props.folder || "Aucun dossier configuré"}>
        <Show when={props.folder}>
          <TolvoButton variant="secondary" disabled={task.running()} onClick={() => void remove()}>
            Retirer
          </TolvoButton>
        </Show>
        <TolvoButton variant="secondary" disabled={task.running()} onClick={() => void change()}>
          {props.folder ? "Changer" : "Configurer"}
        </TolvoButton>
      </SettingsRow>
    </SettingsSection>
  );
}
