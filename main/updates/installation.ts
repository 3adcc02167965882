import { accessSync, constants, existsSync, readFileSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { writeWhole } from "../../platform/files";

/**
 * The folder that a user unpacked: versions side by side, and notes that the start file reads. Nothing else
 * in it is ours, and only folders of versions are ever deleted.
 */
const versions = "versions";

export const isVersion = (name: string) => /^\d+\.\d+\.\d+$/.test(name);

export const isNewer = (version: string, than: string) =>
  version.localeCompare(than, "en", { numeric: true }) > 0;

export const versionFolder = (installation: string, version: string) =>
  join(installation, versions, version);

/** Where this application is installed, when this user may change what is there. */
export function ownInstallation(): string | undefined {
  const starter = process.env.TOLVO_STARTER;
  if (!starter) return undefined;
  const folder = dirname(starter);
  try {
    accessSync(folder, constants.W_OK);
    accessSync(join(folder, versions), constants.W_OK);
    return folder;
  } catch {
    return undefined;
  }
}

/** Has the next start try another version. */
export const tryNext = (installation: string, version: string) =>
  writeWhole(join(installation, "next"), version);

/** The version that had its try just before this start, if it failed. */
export function failedTry(installation = ownInstallation()): string | undefined {
  const [tried] = installation ? readNote(installation, "tried") : [];
  return installation && tried && hasFailed(installation, tried) ? tried : undefined;
}

export const hasFailed = (installation: string, version: string) =>
  readNote(installation, "failed").includes(version);

/** From now on this version starts: it works. The one before it stays, should somebody want it back. */
export async function acceptVersion(installation: string, version: string): Promise<void> {
  if (!readNote(installation, "current").includes(version)) {
    await writeWhole(join(installation, "current"), version);
  }
  await rm(join(installation, "tried"), { force: true });
  const names = (await readdir(join(installation, versions))).filter(isVersion);
  const older = names.filter((name) => isNewer(version, name));
  const former = older.find((name) => !older.some((other) => isNewer(other, name)));
  const done = names.filter((name) => older.includes(name) || hasFailed(installation, name));
  for (const name of done) {
    if (name === former || name === version) continue;
    await rm(versionFolder(installation, name), { recursive: true, force: true });
  }
}

/** One version a line. */
function readNote(installation: string, name: string): string[] {
  const path = join(installation, name);
  return existsSync(path) ? readFileSync(path, "utf8").split("\n") : [];
}
