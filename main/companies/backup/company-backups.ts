import { join } from "node:path";
import type {
  AutoBackupChoice,
  AutoBackupSettings,
  BackupManifest,
  RestoreOutcome,
} from "../../../bridge/companies";
import { makeFolder } from "../../../platform/files";
import { explainFailure } from "../../failures";
import { scopedLogger } from "../../logs/logger";
import type { SettingsStore } from "../../settings/stores";
import type { CompanyFolders } from "../folders";
import type { CompanyDatabases } from "../postgres/databases";
import { Queue } from "../queue";
import type { CompanyRegistry } from "../registry";
import { checkSiren } from "../siren";
import {
  backupName,
  isBackupDue,
  placeBeforeImport,
  pruneAutoBackups,
  readSettings,
  setApart,
} from "./auto-backup";
import { checkOwner, finishRestore, readManifest, restoreBackup } from "./restore-backup";
import { waitingFiles } from "./waiting-files";
import { writeBackup } from "./write-backup";

const log = scopedLogger("companies");
const keptBackups = 3;

interface BackupsOptions {
  readonly folders: CompanyFolders;
  readonly databases: CompanyDatabases;
  readonly registry: CompanyRegistry;
  readonly settings: () => SettingsStore;
  readonly appVersion: string;
  readonly onRestored: (siren: string) => Promise<void>;
}

/** The cluster and the schema are made anew with the books, and only then. */
const readBooks = `SELECT EXISTS (SELECT FROM document) AS "hasPieces",
  system_identifier || '/' || 'public'::regnamespace::oid AS id FROM pg_control_system()`;

class NotCopied extends Error {}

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

  /** What a backup says of itself; one of another company is refused. */
  async readBackup(path: string): Promise<BackupManifest> {
    const manifest = await readManifest(path);
    await checkOwner(manifest, this.options.databases.current());
    return manifest;
  }

  /** Without a copy, what is replaced is gone for good. */
  restoreCompanyBackup(path: string, withCopy: boolean): Promise<RestoreOutcome> {
    return this.runs.run(async () => {
      const { databases } = this.options;
      const { siren, link } = databases.current();
      const target = {
        ...this.target(siren),
        renew: () => databases.renew(link),
        migrate: () => databases.migrate(link),
        beforeReplacing: () => (withCopy ? this.keepPresent(siren) : Promise.resolve()),
        onReplaced: () => this.options.onRestored(siren),
      };
      try {
        await this.whileOpen(siren, () => restoreBackup(path, target));
        return { status: "restored" };
      } catch (error) {
        if (error instanceof NotCopied) return { status: "uncopied", reason: error.message };
        log.error("a backup could not be restored", { siren, error });
        throw error;
      }
    });
  }

  private async keepPresent(siren: string): Promise<void> {
    try {
      await this.write(siren, await placeBeforeImport(this.options.folders.backups(siren), siren));
    } catch (error) {
      // A company that was closed meanwhile has nothing to restore into either.
      if (this.options.databases.status()?.siren !== siren) throw error;
      const explained = explainFailure(error);
      throw new NotCopied(explained instanceof Error ? explained.message : String(explained));
    }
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

  /** Made where it is missing: people open it, and the file dialog begins there. */
  async getBackupsFolder(siren: string): Promise<string> {
    const folder = this.options.folders.backups(siren);
    await makeFolder(folder);
    return folder;
  }

  async hasPieces(siren: string): Promise<boolean> {
    return (await this.readBooks(siren)).hasPieces;
  }

  private async readBooks(siren: string): Promise<{ hasPieces: boolean; id: string }> {
    const { link } = this.options.databases.current(siren);
    const books = await link.query<{ hasPieces: boolean; id: string }>(readBooks);
    if (!books)
      throw new Error("La comptabilité ne répond pas pour l’instant. Réessayez dans un moment.");
    return books;
  }

  getAutoBackupSettings(siren: string): AutoBackupSettings {
    return this.settings(siren);
  }

  setAutoBackupSettings(siren: string, { enabled, frequency }: AutoBackupChoice): void {
    const choice = readSettings({ enabled: enabled === true, frequency });
    const { lastBackup, books } = this.settings(siren);
    this.store(siren, { ...choice, lastBackup, books });
  }

  /** A company made anew under the number of a deleted one begins as any other. */
  forgetSettings(siren: string): void {
    this.options.settings().delete(settingsKey(siren));
  }

  private settings(siren: string) {
    return readSettings(this.options.settings().get(settingsKey(siren)));
  }

  private store(siren: string, settings: ReturnType<typeof readSettings>): void {
    this.options.settings().set(settingsKey(siren), settings);
  }

  /** Writes the automatic backup when it is due; answers whether it did. */
  checkAutoBackup(siren: string): Promise<boolean> {
    return this.runs.run(async () => {
      // Another window may just have closed the company that asks.
      const isOpen = this.options.databases.status()?.siren === siren;
      if (!isOpen || !this.settings(siren).enabled) return false;
      const { id, hasPieces } = await this.readBooks(siren);
      // Empty books are no loss, but may have come after one.
      if (!hasPieces) return false;
      const folder = this.options.folders.backups(siren);
      if (this.settings(siren).books !== id) {
        await setApart(folder);
        this.store(siren, { ...this.settings(siren), books: id, lastBackup: null });
      }
      const now = new Date();
      if (!isBackupDue(this.settings(siren), now.getTime())) return false;
      await this.write(siren, join(folder, backupName(siren, now)));
      // The user may have changed the settings meanwhile.
      this.store(siren, { ...this.settings(siren), lastBackup: new Date().toISOString() });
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
        "La société a été fermée avant la fin. Rouvrez-la et vérifiez sa comptabilité, puis recommencez si nécessaire.",
        { cause: error },
      );
    }
  }
}

function settingsKey(siren: string): string {
  return `autoBackup.${checkSiren(siren)}`;
}
