import { join } from "node:path";
import type { AutoBackupChoice, AutoBackupSettings } from "../../../bridge/companies";
import type { SettingsStore } from "../../settings/stores";
import type { CompanyFolders } from "../folders";
import type { CompanyDatabases } from "../postgres/databases";
import { Queue } from "../queue";
import type { CompanyRegistry } from "../registry";
import { checkSiren } from "../siren";
import { backupName, isBackupDue, pruneAutoBackups, readSettings } from "./auto-backup";
import { finishRestore, restoreBackup } from "./restore-backup";
import { waitingFiles } from "./waiting-files";
import { writeBackup } from "./write-backup";

const keptBackups = 3;

interface BackupsOptions {
  readonly folders: CompanyFolders;
  readonly databases: CompanyDatabases;
  readonly registry: CompanyRegistry;
  readonly settings: () => SettingsStore;
  readonly appVersion: string;
  readonly onRestored: (siren: string) => void;
}

/** Backups of the company whose database runs. */
export class CompanyBackups {
  /** One at a time: a backup taken during a restore would mix old books with new files. */
  private readonly runs = new Queue();
  /** The company of the backup that is being written. */
  private written: string | undefined;

  constructor(private readonly options: BackupsOptions) {}

  writeCompanyBackup(siren: string, destination: string): Promise<string> {
    return this.runs.run(() => this.write(siren, destination));
  }

  restoreCompanyBackup(path: string): Promise<string> {
    return this.runs.run(async () => {
      const { databases } = this.options;
      const { siren, link } = databases.current();
      const target = {
        ...this.target(siren),
        renew: () => databases.renew(link),
        migrate: () => databases.migrate(link),
        onReplaced: () => this.options.onRestored(siren),
      };
      await this.whileOpen(siren, () => restoreBackup(path, target));
      return siren;
    });
  }

  /** Takes the files of a restore that was cut short to their place. */
  async finishRestore(siren: string): Promise<void> {
    // A company opens at once, whatever backup is at work.
    const isWritten = this.written === siren;
    if (isWritten || (await waitingFiles(this.options.folders, siren)).length === 0) return;
    await this.runs.run(() => {
      const target = this.target(siren);
      return target.link.alone(() => finishRestore(target));
    });
  }

  private target(siren: string) {
    const { folders, databases, registry } = this.options;
    const { link } = databases.current(siren);
    const setName = (name: string) => registry.setCompanyName(siren, name);
    return { siren, link, folders, setName };
  }

  getAutoBackupSettings(siren: string): AutoBackupSettings {
    return readSettings(this.options.settings().get(settingsKey(siren)));
  }

  setAutoBackupSettings(siren: string, choice: AutoBackupChoice): void {
    const { lastBackup } = this.getAutoBackupSettings(siren);
    this.options.settings().set(settingsKey(siren), { ...readSettings(choice), lastBackup });
  }

  /** Writes the automatic backup when it is due; answers whether it did. */
  checkAutoBackup(siren: string): Promise<boolean> {
    return this.runs.run(async () => {
      const now = new Date();
      if (!isBackupDue(this.getAutoBackupSettings(siren), now.getTime())) return false;
      const folder = this.options.folders.backups(siren);
      await this.write(siren, join(folder, backupName(siren, now)));
      // The user may have changed the settings meanwhile.
      const settings = this.getAutoBackupSettings(siren);
      const lastBackup = new Date().toISOString();
      this.options.settings().set(settingsKey(siren), { ...settings, lastBackup });
      await pruneAutoBackups(folder, keptBackups);
      return true;
    });
  }

  private async write(siren: string, destination: string): Promise<string> {
    const { folders, databases, appVersion } = this.options;
    checkSiren(siren);
    const { link } = databases.current(siren);
    const source = { siren, link, folders, appVersion };
    this.written = siren;
    try {
      await this.whileOpen(siren, () => writeBackup(source, destination));
    } finally {
      this.written = undefined;
    }
    return destination;
  }

  /** Another window may open another company, which ends the server under the work. */
  private async whileOpen(siren: string, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (this.options.databases.status()?.siren === siren) throw error;
      throw new Error(
        "La société a été fermée avant la fin. Rouvrez-la et vérifiez ses livres, puis recommencez si nécessaire.",
        { cause: error },
      );
    }
  }
}

function settingsKey(siren: string): string {
  return `autoBackup.${checkSiren(siren)}`;
}
