/*
 * Decides where the application keeps its data and derives every company path from that one root.
 * runningFolders picks the root, either a developer's choice or the user data folder of the
 * platform with a name for the channel, and CompanyFolders builds the rest from it. Paths of a
 * single company pass through checkSiren before the number becomes part of them.
 */
import { existsSync } from "node:fs";
import { chmod } from "node:fs/promises";
import { homedir } from "node:os";
import { join, relative, sep } from "node:path";
import type { ReleaseChannel } from "../../bridge/shell";
import { tellMissingFolder } from "../../platform/accounting/records/refusals";
import { makeFolder } from "../../platform/files";
import type { ShellApp } from "../../platform/shell/shell";
import { checkSiren } from "./siren";

type Host = Pick<ShellApp, "platform" | "packaged"> & {
  readonly folders: Pick<ShellApp["folders"], "appData">;
};

/** Where the companies of a release channel lie on disk. */
export class CompanyFolders {
  readonly registry: string;
  readonly workSession: string;
  readonly workingFolders: string;
  readonly clusters: string;
  readonly allBackups: string;

  constructor(readonly root: string) {
    this.registry = join(root, "companies.json");
    this.workSession = join(root, "current-work-session.json");
    this.workingFolders = join(root, "companies");
    this.clusters = join(root, "postgres-embedded");
    this.allBackups = join(root, "backups");
  }

  workdir(siren: string): string {
    return join(this.workingFolders, checkSiren(siren));
  }

  cluster(siren: string): string {
    return join(this.clusters, checkSiren(siren));
  }

  backups(siren: string): string {
    return join(this.allBackups, checkSiren(siren));
  }

  /** A text that is written into a folder that was moved away would make it anew. */
  checkPlace(path: string): void {
    // For "companies/123456789/a.txt" under the root this gives "123456789". A path outside the
    // working folders begins with "..", fails the pattern below and is let through.
    const [siren = ""] = relative(this.workingFolders, path).split(sep);
    if (!/^\d{9}$/.test(siren) || existsSync(this.workdir(siren))) return;
    throw new Error(tellMissingFolder(this.workdir(siren)));
  }

  /** Many systems leave home folders open to every account of the machine. */
  async closeToOthers(): Promise<void> {
    for (const folder of [this.workingFolders, this.clusters, this.allBackups]) {
      await makeFolder(folder, 0o700);
      // The mode given above serves a new folder; this also closes one that was there before.
      await chmod(folder, 0o700);
    }
  }
}

/** The folders of the running application; developers may place them elsewhere. */
export function runningFolders(host: Host, channel: ReleaseChannel): CompanyFolders {
  // A packaged application ignores the variable, and an empty value counts as none.
  const chosen = host.packaged ? undefined : process.env.TOLVO_DATA_DIR;
  return chosen ? new CompanyFolders(chosen) : channelFolders(host, channel);
}

export function channelFolders(host: Host, channel: ReleaseChannel): CompanyFolders {
  // Each channel has its own root, so a test release doesn't touch the data of "prod".
  const name = channel === "prod" ? "tolvo-agent" : `tolvo-agent-${channel}`;
  return new CompanyFolders(join(userData(host), name));
}

function userData({ platform, folders }: Host): string {
  // An empty variable falls back to the default like a missing one, hence || below.
  const { LOCALAPPDATA, XDG_DATA_HOME } = process.env;
  if (platform === "windows") return LOCALAPPDATA || folders.appData;
  if (platform === "linux") return XDG_DATA_HOME || join(homedir(), ".local/share");
  return folders.appData;
}
