/*
 * Copies a company of another channel into this one. The books travel as a dump, from the source's
 * cluster to a temporary file and from there into a new cluster, while the working files are
 * copied one by one. `makeCompany` of the target frames the second half: it makes the entry and
 * calls back to have it filled.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { ChannelImportCandidate, CompanyEntry } from "../../bridge/companies";
import type { ReleaseChannel } from "../../bridge/shell";
import { copyWhole } from "../../platform/files";
import { dumpLimit, withDumpFile } from "./backup/dump-file";
import { loadDump } from "./backup/load-dump";
import { rewriteStorageUrls } from "./backup/storage-urls";
import { forEachFile } from "./files";
import type { CompanyFolders } from "./folders";
import type { CompanyDatabases } from "./postgres/databases";
import { readRegistry } from "./registry";
import { checkSiren } from "./siren";
import { listWorkingFiles } from "./working-files";

export interface SourceChannel {
  readonly channel: ReleaseChannel;
  readonly folders: CompanyFolders;
}

interface ImportTarget {
  readonly databases: CompanyDatabases;
  /** Leaves nothing when it isn't filled. */
  readonly makeCompany: (
    company: Pick<CompanyEntry, "siren" | "name">,
    fill: (entry: CompanyEntry) => Promise<void>,
  ) => Promise<CompanyEntry>;
}

export async function listChannelImportCandidates({
  channel,
  folders,
}: SourceChannel): Promise<ChannelImportCandidate[]> {
  const { companies } = await readRegistry(folders);
  return companies.map(({ siren, name, created_at }) => ({
    siren,
    name,
    created_at,
    sourceChannel: channel,
  }));
}

/** Makes an independent copy of another channel's company, which stays as it is. */
export async function importChannelCompany(
  { channel, folders }: SourceChannel,
  siren: string,
  target: ImportTarget,
): Promise<CompanyEntry> {
  // The number becomes part of folder paths below, so it is checked before any is built.
  checkSiren(siren);
  const { companies } = await readRegistry(folders);
  const source = companies.find((entry) => entry.siren === siren);
  if (!source) throw new Error(`Société ${siren} introuvable dans ${channel}`);

  return withDumpFile(async (dump) => {
    const { databases } = target;
    // Dumped before the company is made: a source that can't be read ends the import with nothing
    // to undo here.
    await databases.visit(folders.cluster(siren), (link) => link.dump(dump, dumpLimit));
    return target.makeCompany(source, async ({ workdir }) => {
      try {
        // The order matters from here: the server must run before its link can be had, the dump
        // brings the source's schema, which `migrate` then renews, and addresses can be rewritten
        // once their rows are loaded.
        await copyWorkingFiles(folders.workdir(siren), workdir);
        await databases.start(siren);
        const { link } = databases.current(siren);
        await loadDump(link, dump);
        await databases.migrate(link);
        await rewriteStorageUrls(link, workdir);
      } catch (error) {
        // Thrown on, not swallowed: the failure of this callback tells `makeCompany` to leave
        // nothing.
        throw new Error(
          `L’import s’est arrêté avant la fin.\n${error instanceof Error ? error.message : error}`,
        );
      }
    });
  });
}

async function copyWorkingFiles(source: string, target: string): Promise<void> {
  // Without a working folder the books are still imported, with no files.
  if (!existsSync(source)) return;
  await forEachFile(await listWorkingFiles(source), (file) =>
    copyWhole(join(source, file), join(target, file)),
  );
}
