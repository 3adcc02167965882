/*
 * Lets a user export a company's data to an archive, restore it from one, and set its automatic
 * backups. Exporting, importing and opening the folder each run in a task of their own, so that
 * one being busy leaves the buttons of the others usable. A restore goes from the file picker
 * through reading the archive to a question, and the question calls back into the code that
 * imports. The automatic settings live in a separate component, which reads them again after each
 * change instead of trusting what was clicked.
 */
import { createResource, createSignal, onMount, Show } from "solid-js";
import {
  type AutoBackupChoice,
  type AutoBackupSettings,
  type BackupFrequency,
  backupFrequencies,
} from "../../../../bridge/companies";
import { todayIso } from "../../../../platform/accounting/records/days";
import { createTask } from "../../../forms/task";
import { usePlatform } from "../../../foundation/platform/context";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { Switch } from "../../../kit/switch/switch";
import { showToast } from "../../../kit/toast/toast";
import { SettingsSection, SettingsValue } from "../../blocks/blocks";
import { backupAge } from "./books";
import { RestoreQuestion } from "./restore-question";

const frequencyLabels: Readonly<Record<BackupFrequency, string>> = {
  daily: "Quotidien",
  weekly: "Hebdomadaire",
  monthly: "Mensuel",
};
/**
 * Follows the order of backupFrequencies. The Record type above makes a frequency without a label
 * a type error.
 */
const frequencies = backupFrequencies.map((value) => ({ value, label: frequencyLabels[value] }));

/** Long enough to read what happens. */
const BEFORE_RELOAD = 500;

export function Backups(props: { siren: string }) {
  const platform = usePlatform();
  const dialog = useDialog();
  // The fetcher has no tracked source, so it runs once for the siren the component was created
  // with; a parent showing another company has to create the component anew. Reading a failed
  // Solid resource throws, which is why the folder row tests folder.error before it calls
  // folder().
  const [folder] = createResource(() => platform.getBackupsFolder(props.siren));
  const exporting = createTask("Erreur export");
  const importing = createTask("Erreur import");
  const opening = createTask();

  const exportBackup = () =>
    exporting.start(async () => {
      // On 2026-03-14 this gives 20260314, and for siren 552100554 the proposed name is
      // tolvo-backup-552100554-20260314.zip.
      const today = todayIso().replaceAll("-", "");
      const path = await platform.saveFilePickerDialog({
        title: "Exporter la sauvegarde",
        defaultPath: `tolvo-backup-${props.siren}-${today}.zip`,
      });
      // A closed picker gives no path: the task ends without an export and without a toast.
      if (!path) return;
      await platform.exportBackup(props.siren, path);
      showToast({ variant: "success", title: "Sauvegarde exportée" });
    });

  const importBackup = () =>
    importing.start(async () => {
      // The folder is asked for again here, within the task, so the import doesn't depend on the
      // resource above having loaded.
      const picked = await platform.openFilePickerDialog({
        title: "Importer une sauvegarde",
        extensions: ["zip"],
        defaultPath: await platform.getBackupsFolder(props.siren),
      });
      // The picker's answer may be one path, a list or nothing. An empty list gives undefined,
      // which stops at the next check just like a cancelled picker.
      const path = Array.isArray(picked) ? picked[0] : picked;
      if (!path) return;
      // Reading comes before the question, which shows the user what the archive holds. If reading
      // fails, no question opens and nothing is imported.
      const backup = await platform.readBackup(path);
      await dialog.push(() => (
        <RestoreQuestion backup={backup} restore={(withCopy) => restore(path, withCopy)} />
      ));
    });

  // Handed to the question as its way to act, possibly more than once: with a copy first, then
  // without one if the user agrees to that.
  async function restore(path: string, withCopy: boolean) {
    const outcome = await platform.importBackup(path, withCopy);
    // Any other outcome goes back to the question, which needs its status and reason to tell the
    // user and to offer the next step. The page must not reload then, or the message would be
    // lost.
    if (outcome.status !== "restored") return outcome;
    showToast({ variant: "success", title: "Sauvegarde restaurée — rechargement..." });
    await new Promise((resolve) => setTimeout(resolve, BEFORE_RELOAD));
    // The whole window still shows data from before the restore; reloading makes it read
    // everything anew.
    window.location.reload();
    return outcome;
  }

  return (
    <SettingsSection
      title="Sauvegarde"
      description="Exportez ou restaurez les données de la société (base de données, pièces, vues, rapports)."
    >
      <SettingsRow title="Exporter" description="Archive .zip complète de la société">
        <TolvoButton
          variant="secondary"
          disabled={exporting.running()}
          onClick={() => void exportBackup()}
        >
          {exporting.running() ? "Export..." : "Exporter"}
        </TolvoButton>
      </SettingsRow>
      <SettingsRow title="Importer" description="Restaurer depuis une archive (écrase les données)">
        <TolvoButton
          variant="secondary"
          disabled={importing.running()}
          onClick={() => void importBackup()}
        >
          {importing.running() ? "Import..." : "Importer"}
        </TolvoButton>
      </SettingsRow>
      <AutomaticBackup siren={props.siren} />
      <Show when={!folder.error && folder()}>
        {(path) => (
          <SettingsRow title="Dossier des sauvegardes automatiques" description={path()}>
            <TolvoButton
              variant="secondary"
              onClick={() => void opening.start(() => platform.openPath(path()))}
            >
              Ouvrir le dossier
            </TolvoButton>
          </SettingsRow>
        )}
      </Show>
    </SettingsSection>
  );
}

function AutomaticBackup(props: { siren: string }) {
  const platform = usePlatform();
  // Undefined until the first read succeeds; until then the switch shows as off and the rows for
  // frequency and last backup stay hidden.
  const [settings, setSettings] = createSignal<AutoBackupSettings>();
  const task = createTask();

  const read = async () => setSettings(await platform.getAutoBackupSettings(props.siren));
  // A failed first read is swallowed here and leaves the settings undefined. A failed read after a
  // change rejects inside the task instead.
  onMount(() => void read().catch(() => {}));

  // The choice is written as a whole, so the switch sends the current frequency along and the
  // frequency row sends enabled: true. Reading back afterwards also brings the date of the last
  // backup.
  const change = (choice: AutoBackupChoice) =>
    task.start(async () => {
      await platform.setAutoBackupSettings(props.siren, choice);
      await read();
    });
  const frequency = () => settings()?.frequency ?? "weekly";

  return (
    <>
      <SettingsRow
        title="Sauvegarde automatique"
        description="Au lancement de l'app, selon la fréquence choisie"
      >
        <Switch
          hideLabel
          checked={settings()?.enabled ?? false}
          onChange={(enabled) => void change({ enabled, frequency: frequency() })}
        >
          Sauvegarde automatique
        </Switch>
      </SettingsRow>
      <Show when={settings()?.enabled}>
        <SettingsSelectRow
          title="Fréquence"
          description="Rythme de sauvegarde automatique"
          options={frequencies}
          current={frequency()}
          onSelect={(next) => void change({ enabled: true, frequency: next })}
        />
        <SettingsRow
          title="Dernière sauvegarde"
          description="Dernière archive créée automatiquement"
        >
          <SettingsValue>{backupAge(settings()?.lastBackup)}</SettingsValue>
        </SettingsRow>
      </Show>
    </>
  );
}
