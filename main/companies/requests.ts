/*
 * Connects the channels that pages call to the company services. A table of handlers, typed by the
 * bridge's API, passes each request on to the registry, databases, backups, pieces watcher or file
 * functions, and adds little beyond defaults and reshaped answers. Dropped files first have their
 * target folder worked out, and one channel for them is registered apart from the table.
 */
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename } from "node:path";
import type { CompanyApi } from "../../bridge/api";
import { companyRequests, composedChannels } from "../../bridge/methods";
import type { PageMessages } from "../../platform/shell/shell";
import { answerRequests, explaining, type Handlers } from "../requests";
import { saveDroppedFile, saveDroppedPath } from "./drops/drops";
import { getLastSessionSiren } from "./registry";
import type { CompanyServices } from "./services";
import { listDir, readTextFile, writeTextFile } from "./text-files";

/** Answers what pages ask of the companies. */
export function registerCompanyIpc(page: PageMessages, companies: CompanyServices): void {
  const { folders, registry, databases, backups, pieces } = companies;
  const messages = explaining(page);

  /** A workspace goes one day, and conversations still name what was dropped in it. */
  const dropPlace = (workdir: string) => {
    // For `/old/place/123456789` the last part is a SIREN, so the drop goes to that company's
    // present folder if it exists. Any other path, or a company without a folder, keeps the path
    // that was given.
    const siren = basename(workdir);
    const company = /^\d{9}$/.test(siren) && folders.workdir(siren);
    return company && existsSync(company) ? company : workdir;
  };

  const handlers: Handlers<CompanyApi, typeof companyRequests> = {
    // Creating and deleting go through the services instead of the registry, because a deletion
    // that was cut short has to be finished along with them.
    createCompany: (_caller, siren, name) => companies.createCompany(siren, name),
    listCompanies: () => registry.listCompanies(),
    deleteCompany: (_caller, siren) => companies.deleteCompany(siren),
    getCompanyWorkingDir: (_caller, siren) => registry.getCompanyWorkingDir(siren),
    getLastSessionSiren: () => getLastSessionSiren(folders),
    setCompanyName: (_caller, siren, name) => registry.setCompanyName(siren, name),
    // A folder left out becomes an empty text, which the registry refuses with "Chemin vide".
    // Going back to no chosen folder is a request of its own, `clearPiecesFolder`.
    setPiecesFolder: (_caller, siren, folder = "") => registry.setPiecesFolder(siren, folder),
    clearPiecesFolder: (_caller, siren) => registry.clearPiecesFolder(siren),
    listChannelImportCandidates: (_caller, channel) =>
      companies.listChannelImportCandidates(channel),
    importCompanyFromChannel: (_caller, channel, siren) =>
      companies.importChannelCompany(channel, siren),

    startPostgresServer: (_caller, siren) => companies.startCompanyPostgres(siren),
    stopPostgresServer: () => databases.stop(),
    getPostgresStatus: () => databases.status(),
    testPostgresConnection: () => databases.test(),

    exportBackup: (_caller, siren, destination) => backups.writeCompanyBackup(siren, destination),
    readBackup: (_caller, zip) => backups.readBackup(zip),
    // Anything but a literal `true` counts as no copy, so a page that leaves the choice out gets a
    // restore without one.
    importBackup: (_caller, zip, withCopy) => backups.restoreCompanyBackup(zip, withCopy === true),
    openBackup: (_caller, zip) => companies.openBackup(zip),
    getBackupsFolder: (_caller, siren) => backups.getBackupsFolder(siren),
    getAutoBackupSettings: (_caller, siren) => backups.getAutoBackupSettings(siren),
    setAutoBackupSettings: (_caller, siren, choice) => backups.setAutoBackupSettings(siren, choice),
    checkAutoBackup: (_caller, siren) => backups.checkAutoBackup(siren),

    startPiecesWatcher: (_caller, siren) => companies.startPiecesWatcher(siren),
    stopPiecesWatcher: () => pieces.stop(),
    // Pages get a pair of SIREN and folder, or the empty status unchanged when there is nothing to
    // report.
    getPiecesWatcherStatus: () => {
      const watched = pieces.status();
      return watched && [watched.siren, watched.folder];
    },
    rescanPiecesFolder: () => pieces.rescan(),

    readTextFile: (_caller, path) => readTextFile(path),
    writeTextFile: async (_caller, path, text) => {
      // This has to come before the write: it throws when the path lies in the folder of a company
      // that isn't there.
      folders.checkPlace(path);
      await writeTextFile(path, text);
    },
    // `force` makes a path that is already gone count as deleted. Without `recursive`, a folder
    // given here fails; `deleteDir` is for those.
    deleteFile: (_caller, path) => rm(path, { force: true }),
    deleteDir: (_caller, path) => rm(path, { recursive: true, force: true }),
    listDir: (_caller, path) => listDir(path),

    // The page gets just the path of the saved file, whereas `saveChatDropData` below answers with
    // the whole result.
    saveChatDrop: async (_caller, workdir, name = "", bytes) =>
      (await saveDroppedFile(dropPlace(workdir), name, new Uint8Array(bytes))).path,
    saveChatDropPath: (_caller, workdir, source) => saveDroppedPath(dropPlace(workdir), source),
  };
  answerRequests(messages, companyRequests, handlers);
  // It isn't in the typed table, so its arguments arrive as unknown values and are cast here. It
  // shares `dropPlace` with the other two, so the three kinds of drop end up in the same folder.
  messages.handle(composedChannels.saveChatDropData, (_caller, workdir, name, bytes) =>
    saveDroppedFile(
      dropPlace(workdir as string),
      name as string,
      new Uint8Array(bytes as Uint8Array),
    ),
  );
}
