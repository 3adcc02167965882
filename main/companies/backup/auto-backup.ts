import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { type AutoBackupSettings, backupFrequencies } from "../../../bridge/companies";

/** A backup has it after its name until it is complete. */
export const unfinishedEnding = ".partial";

const day = 86_400_000;
const periods = { daily: day, weekly: 7 * day, monthly: 30 * day };

/** Settings from whatever the store or a page gives. */
export function readSettings(value: unknown): AutoBackupSettings {
  const { enabled, frequency, lastBackup } = asRecord(value);
  return {
    enabled: enabled === true,
    frequency: backupFrequencies.find((known) => known === frequency) ?? "weekly",
    lastBackup: typeof lastBackup === "string" && lastBackup ? lastBackup : null,
  };
}

function asRecord(value: unknown): Partial<Record<keyof AutoBackupSettings, unknown>> {
  return typeof value === "object" && value !== null ? value : {};
}

export function isBackupDue(settings: AutoBackupSettings, now: number): boolean {
  if (!settings.enabled) return false;
  const last = Date.parse(settings.lastBackup ?? "");
  // A date far ahead was written under a wrong clock: waiting for it could take years.
  return Number.isNaN(last) || Math.abs(now - last) >= periods[settings.frequency];
}

export function backupName(siren: string, date: Date): string {
  return `tolvo-backup-${siren}-${date.toISOString().slice(0, 10).replaceAll("-", "")}.zip`;
}

/** Whether a file has the name that backups are given, by hand too. */
export function isBackup(name: string): boolean {
  return /^tolvo-backup-\d{9}-\d{8}\.zip(\.partial)?$/.test(name);
}

/** Keeps the newest backups of a folder, and nothing of those that were cut short. */
export async function pruneAutoBackups(folder: string, keep: number): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  const backups = await Promise.all(
    names
      .filter((name) => name.endsWith(".zip"))
      .map(async (name) => {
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
