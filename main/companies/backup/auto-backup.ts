import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import {
  type AutoBackupSettings,
  type BackupFrequency,
  backupFrequencies,
} from "../../../bridge/companies";
import { freePlace } from "../../../platform/accounting/core/working-folder";
import { keepNames, makeFolder, renameWhenFree } from "../../../platform/files";
import { recordOf } from "../../../platform/unknown";

/** A backup has it after its name until it is complete. */
export const unfinishedEnding = ".partial";

const day = 86_400_000;
const periods: Readonly<Record<BackupFrequency, number>> = {
  daily: day,
  weekly: 7 * day,
  monthly: 30 * day,
};

interface StoredSettings extends AutoBackupSettings {
  /** Which books the automatic backups hold. */
  readonly books: string | null;
}

/** Settings from whatever the store or a page gives. Nobody thinks of backups before the first loss. */
export function readSettings(value: unknown): StoredSettings {
  const { enabled, frequency, lastBackup, books } = recordOf(value);
  return {
    enabled: enabled !== false,
    frequency: backupFrequencies.find((known) => known === frequency) ?? "weekly",
    lastBackup: textOf(lastBackup),
    books: textOf(books),
  };
}

const textOf = (value: unknown) => (typeof value === "string" && value ? value : null);

export function isBackupDue(settings: AutoBackupSettings, now: number): boolean {
  if (!settings.enabled) return false;
  const last = Date.parse(settings.lastBackup ?? "");
  // A date far ahead was written under a wrong clock: waiting for it could take years.
  return Number.isNaN(last) || Math.abs(now - last) >= periods[settings.frequency];
}

const nameOf = (siren: string, date: Date) =>
  `tolvo-backup-${siren}-${date.toISOString().slice(0, 10).replaceAll("-", "")}`;

export const backupName = (siren: string, date: Date) => `${nameOf(siren, date)}.zip`;

/** Whether a file has a name that backups are given, by hand too. */
export function isBackup(name: string): boolean {
  return /^tolvo-backup-\d{9}-\d{8}(-[a-z-]+( \(\d+\))?)?\.zip(\.partial)?$/.test(name);
}

/** Those that the next ones may replace: all others in their folder are the user's. */
const isAutomatic = (name: string) => /^tolvo-backup-\d{9}-\d{8}\.zip$/.test(name);

/** Where the books go that an archive replaces: no automatic backup ever has this name. */
export async function placeBeforeImport(folder: string, siren: string): Promise<string> {
  await makeFolder(folder);
  return freePlace(folder, `${nameOf(siren, new Date())}-avant-import.zip`);
}

/** Books that were lost or replaced may be wanted back: the backups of the next ones leave theirs alone. */
export async function setApart(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const name of names.filter(isAutomatic)) {
    const place = await freePlace(folder, name.replace(".zip", "-anciens-livres.zip"));
    await renameWhenFree(join(folder, name), place);
  }
  await keepNames(folder);
}

/** Keeps the newest automatic backups of a folder, and nothing of those that were cut short. */
export async function pruneAutoBackups(folder: string, keep: number): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  const backups = await Promise.all(
    names.filter(isAutomatic).map(async (name) => {
      const path = join(folder, name);
      const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: undefined }));
      if (mtimeMs === undefined) return [];
      // Written under a wrong clock, it must not outlive those that follow.
      return [{ path, mtimeMs: mtimeMs > Date.now() + day ? 0 : mtimeMs }];
    }),
  );
  const newestFirst = backups.flat().sort((a, b) => b.mtimeMs - a.mtimeMs);
  const unfinished = names.filter((name) => name.endsWith(unfinishedEnding));
  const unwanted = [
    ...newestFirst.slice(keep).map(({ path }) => path),
    ...unfinished.map((name) => join(folder, name)),
  ];
  for (const path of unwanted) await rm(path).catch(() => undefined);
}
