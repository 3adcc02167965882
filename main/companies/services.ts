/*
 * Ties the registry, databases, backups and pieces watcher of the companies together, and keeps
 * them in step when one operation touches several. The constructor wires their events to the
 * windows and to the agent server. Opening a company compares its folder with its database to tell
 * new books from lost ones. Making one either completes or is undone, while deleting one is first
 * written down in the registry, so that it can be taken up again after an interruption. Both
 * creation paths finish such a pending deletion before they enter the company.
 */
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type {
  ChannelImportCandidate,
  CompanyEntry,
  PostgresDsn,
  PostgresHealthEvent,
} from "../../bridge/companies";
import { subscriptions } from "../../bridge/methods";
import { type ReleaseChannel, releaseChannels } from "../../bridge/shell";
import { tellMissingFolder } from "../../platform/accounting/records/refusals";
import { makeFolder } from "../../platform/files";
import type { AgentServerRequests } from "../agent-server/requests";
import type { Application } from "../application";
import { scopedLogger } from "../logs/logger";
import { CompanyBackups } from "./backup/company-backups";
import { readManifest } from "./backup/restore-backup";
import { waitingFiles } from "./backup/waiting-files";
import {
  importChannelCompany,
  listChannelImportCandidates,
  type SourceChannel,
} from "./channel-import";
import { discardFolder } from "./files";
import { type CompanyFolders, channelFolders, runningFolders } from "./folders";
import { PiecesWatcher } from "./pieces/watcher";
import { CompanyDatabases } from "./postgres/databases";
import { PostgresTools, platformKey, postgresVersion } from "./postgres/tools";
import { Queue } from "./queue";
import { CompanyRegistry, checkListed, forgetWorkSession, getLastSessionSiren } from "./registry";
import { checkSiren } from "./siren";

const log = scopedLogger("companies");

/** What the main process does for the companies, over the folders of one release channel. */
export class CompanyServices {
  readonly folders: CompanyFolders;
  readonly registry: CompanyRegistry;
  readonly databases: CompanyDatabases;
  readonly backups: CompanyBackups;
  readonly pieces: PiecesWatcher;
  private readonly tellHealth: (event: PostgresHealthEvent) => void;
  /**
   * Keeps two deletions from overlapping, such as one resumed at the start and one that
   * `createCompany` waits for. Work inside this queue must not await `endDeletion`, which would
   * wait for itself.
   */
  private readonly deletions = new Queue();

  constructor(
    private readonly application: Pick<Application, "shell" | "channel" | "stores">,
    programFolder: string,
    private readonly agentServer: Pick<
      AgentServerRequests,
      "openBooks" | "leaveBooks" | "closeBooks" | "forgetConversations"
    >,
  ) {
    const { shell, channel, stores } = application;
    // The windows are looked up at each event, so those opened later are told as well.
    const push = (event: string) => (payload: unknown) => {
      for (const window of shell.windows.all()) window.push(event, payload);
    };
    this.tellHealth = push(subscriptions.onTolvoPostgresHealth);
    const resourceFolders = [
      shell.app.folders.resources,
      join(programFolder, "resources"),
      join(programFolder, "../../resources"),
    ];
    this.folders = runningFolders(shell.app, channel);
    this.registry = new CompanyRegistry(this.folders);
    this.databases = new CompanyDatabases({
      folders: this.folders,
      tools: new PostgresTools(postgresHomes(resourceFolders)),
      resourceFolders,
      // Each report from the databases passes through `withFolder` first, because a server can
      // answer while the company's folder is gone.
      onHealth: (event) => this.tellHealth(this.withFolder(event)),
      onClosed: (siren, next) => {
        const directory = this.folders.workdir(siren);
        // The agent server is told to leave the books when others come next, and to close them
        // when none do.
        return next ? agentServer.leaveBooks(directory) : agentServer.closeBooks(directory);
      },
    });
    this.backups = new CompanyBackups({
      folders: this.folders,
      databases: this.databases,
      registry: this.registry,
      // A function, so the store is opened when the backups ask for it and not while the services
      // are being built.
      settings: () => stores.open("ferrolin.settings.dat"),
      appVersion: shell.app.version,
      // The mark goes first, so that a window that reacts to "restored" doesn't find the company
      // still lost. If that fails, it is logged and the windows are told all the same, since the
      // books are back.
      onRestored: async (siren) => {
        await this.registry
          .setLost(siren, false)
          .catch((error) => log.error("restored books still count as lost", { siren, error }));
        this.tellHealth({ status: "restored", siren });
      },
    });
    this.pieces = new PiecesWatcher(push(subscriptions.onTolvoPiecesDetected));
  }

  /** Books whose folder was moved away are no healthier than those whose server died. */
  private withFolder(event: PostgresHealthEvent): PostgresHealthEvent {
    // Only good news needs the check; other events already tell of trouble and pass unchanged.
    if (event.status !== "ok") return event;
    const { siren, port } = event;
    const workdir = this.folders.workdir(siren);
    if (existsSync(workdir)) return event;
    const error = tellMissingFolder(workdir);
    return { status: "failed", siren, port, error, consecutive_failures: 1 };
  }

  /**
   * A missing folder is made only for a listed company without a database. With a database, the
   * folder was probably moved, and an empty one in its place would hide that, so opening fails
   * instead.
   */
  async startCompanyPostgres(siren: string): Promise<PostgresDsn> {
    const workdir = this.folders.workdir(siren);
    if (!existsSync(workdir)) {
      await checkListed(this.folders, siren);
      if (this.databases.has(siren)) throw new Error(tellMissingFolder(workdir));
      await makeFolder(workdir);
    }
    // Its views come with the first opening.
    const hadBooks = existsSync(join(workdir, "views"));
    // Written down first: the empty books that take their place look like those of a new company.
    if (hadBooks && !this.databases.has(siren)) await this.registry.setLost(siren, true);
    const dsn = await this.databases.start(siren);
    // What a restore left waiting must not keep the company closed.
    await this.backups
      .finishRestore(siren)
      .catch((error) => log.error("restored files could not be placed", { siren, error }));
    // Asked after `finishRestore`, so that a restore completed just now is taken into account.
    if (await this.isLost(siren)) this.tellHealth({ status: "lost", siren });
    return dsn;
  }

  /** Until the books hold something again, be it from a backup or not. */
  private async isLost(siren: string): Promise<boolean> {
    // The mark is read first, so that the books of a company that isn't lost needn't be queried.
    // Once they hold pieces, the mark is cleared for good and later openings skip the query.
    if (!(await this.registry.isLost(siren))) return false;
    if (!(await this.backups.hasPieces(siren))) return true;
    await this.registry.setLost(siren, false);
    return false;
  }

  /** Tells an agent server that has just started which company is open. */
  async reopenBooks(): Promise<void> {
    const open = this.databases.status();
    if (!open) return;
    const { link } = this.databases.current(open.siren);
    await this.agentServer.openBooks(this.folders.workdir(open.siren), link.dsn);
  }

  async createCompany(siren: string, name: string | null): Promise<CompanyEntry> {
    // An entry marked as deleted is hidden from the list but still in the file, where it would
    // make `createCompanyEntry` refuse the SIREN as already taken.
    await this.endDeletion(siren);
    return this.registry.createCompanyEntry(siren, name);
  }

  /** Makes the company of a backup, or nothing. */
  async openBackup(path: string): Promise<CompanyEntry> {
    const { siren, name } = await readManifest(path);
    // Should we end before its books are there, the next opening tells how to get them.
    return this.makeCompany({ siren, name, state: "lost" }, async () => {
      // Restoring needs a running database. It is started directly, not through
      // `startCompanyPostgres`, which would tell the windows that the company is lost while its
      // books are on their way.
      await this.databases.start(siren);
      await this.backups.restoreCompanyBackup(path, false);
    });
  }

  /** Makes a company with all that fills it, or nothing. */
  async makeCompany(
    { siren, name, state }: Pick<CompanyEntry, "siren" | "name"> & { readonly state?: "lost" },
    fill: (entry: CompanyEntry) => Promise<void>,
  ): Promise<CompanyEntry> {
    await this.endDeletion(siren);
    const workdir = this.folders.workdir(siren);
    // Asks for the database, not the entry: books can outlive a lost list, and a failure further
    // down would remove them.
    if (this.databases.has(siren)) {
      throw new Error(
        `La comptabilité de ${name || siren} est déjà sur cet ordinateur. Ouvrez cette société, ou créez-la avec son numéro ${siren} pour la retrouver. Pour restaurer une sauvegarde, «\u00a0Importer\u00a0» est dans ses informations.`,
      );
    }
    // Must be read before the entry is created, because that makes `pieces` and `exports` in this
    // folder and it would then always seem to have been there.
    const hadFiles = existsSync(workdir);
    // What is made from here on goes again when it fails.
    await this.databases.refuseRemains(siren);
    const entry = await this.registry.createCompanyEntry(siren, name, state);
    try {
      await fill(entry);
    } catch (error) {
      await this.registry.removeEntry(siren);
      // With `hadFiles` true the company's folder stays, along with whatever `fill` added to it;
      // otherwise it goes with the database. The caller gets the first error once this is done.
      await this.removeBooks(siren, hadFiles);
      throw error;
    }
    return entry;
  }

  /** The automatic backups stay. */
  async deleteCompany(siren: string): Promise<void> {
    // Marking comes first: if the removal fails or the application ends, the mark remains and
    // `finishDeletions` tries again.
    await this.registry.markDeleted(siren);
    await this.endDeletion(siren);
  }

  /** Ends what was cut short when the application last ended. */
  async finishDeletions(): Promise<void> {
    for (const siren of await this.registry.listDeleted()) {
      // Caught for each company, so that one that can't be removed doesn't keep the others, or the
      // start, waiting on its error.
      await this.endDeletion(siren).catch((error) =>
        log.error("a deleted company could not be removed", { siren, error }),
      );
    }
  }

  private endDeletion(siren: string): Promise<void> {
    return this.deletions.run(async () => {
      // Looked up inside the queue, not before: an earlier turn may have finished this deletion,
      // and the company may since have been made anew. Without this check its new books would go.
      if (!(await this.registry.listDeleted()).includes(siren)) return;
      if ((await getLastSessionSiren(this.folders)) === siren) {
        await forgetWorkSession(this.folders);
      }
      // A company made anew would find them in its list.
      await this.agentServer.forgetConversations(this.folders.workdir(siren));
      await this.removeBooks(siren, false);
      this.backups.forgetSettings(siren);
      // Comes last, because the entry is what lets an interrupted deletion be found. Each step
      // before it may therefore run again on a company that is already partly removed.
      await this.registry.removeEntry(siren);
    });
  }

  private async removeBooks(siren: string, keepsFiles: boolean): Promise<void> {
    try {
      await this.databases.remove(siren);
    } finally {
      // Files are discarded even when the database couldn't be removed, and that error still
      // reaches the caller. What a restore left waiting goes in both cases; the folder named after
      // the SIREN goes only when `keepsFiles` is false.
      const waiting = await waitingFiles(this.folders, siren);
      for (const name of keepsFiles ? waiting : [...waiting, siren]) {
        await discardFolder(join(this.folders.workingFolders, name));
      }
    }
  }

  async startPiecesWatcher(siren: string): Promise<void> {
    checkSiren(siren);
    const companies = await this.registry.listCompanies();
    const company = companies.find((entry) => entry.siren === siren);
    // Null stands both for a company without a chosen folder and for one that isn't listed.
    await this.pieces.start(siren, company?.pieces_folder ?? null);
  }

  listChannelImportCandidates(channel: ReleaseChannel): Promise<ChannelImportCandidate[]> {
    return listChannelImportCandidates(this.source(channel));
  }

  async importChannelCompany(channel: ReleaseChannel, siren: string): Promise<CompanyEntry> {
    return importChannelCompany(this.source(channel), siren, this);
  }

  private source(channel: ReleaseChannel): SourceChannel {
    // It becomes part of a path, and comes from a page.
    if (!releaseChannels.includes(channel)) throw new Error(`Canal inconnu\u00a0: ${channel}`);
    // `channelFolders` ignores `TOLVO_DATA_DIR`, which `runningFolders` may follow, so the source
    // is the channel's usual folder even when this application works elsewhere.
    return { channel, folders: channelFolders(this.application.shell.app, channel) };
  }
}

/**
 * Lists the places for PostgreSQL with the one from the environment first and the user's home
 * last. With three resource folders that makes five paths, or four when the variable is unset or
 * empty.
 */
function postgresHomes(resourceFolders: readonly string[]): string[] {
  return [
    ...(process.env.TOLVO_POSTGRES_HOME ? [process.env.TOLVO_POSTGRES_HOME] : []),
    ...resourceFolders.map((folder) => join(folder, "postgres", platformKey(), postgresVersion)),
    join(homedir(), ".vendrel/postgresql", postgresVersion),
  ];
}
