import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, realpath, rm, rmdir, writeFile } from "node:fs/promises";
import { basename, dirname, join, relative, resolve, sep } from "node:path";
import { makeFolder } from "../../files";
import type { FileDiff, ServerEvent } from "../client/records";
import { RequestError } from "../request-error";
import { folderKey, type Projects, projectID } from "../store/projects";
import { branchOf, isUnderGit } from "./branch";
import type { Git } from "./git";

interface WorkspacesOptions {
  /** Below it lies every workspace, and nothing else. */
  readonly folder: string;
  readonly projects: Pick<Projects, "root" | "current" | "changeWorkspaces">;
  readonly git: Git;
  /** Ends what works in a folder that is about to change or to go. */
  leave(directory: string): Promise<void>;
  publish(event: ServerEvent): void;
}

export type ChangedFile = Pick<FileDiff, "file" | "status">;

/** Beside a workspace while it is made. */
const unfinished = "unfinished";
/** Among git's own files of a workspace while its files are deleted. */
const removal = "tolvo-removal";

const branchNamed = (name: string) => `espace-${name}`;

const kinds: Readonly<Record<string, ChangedFile["status"]>> = { A: "added", D: "deleted" };

/**
 * Further working trees of a company's folder that its users keep under git. They hold views, reports and
 * notes; the books and their pieces stay in the company's own folder.
 */
export class Workspaces {
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: WorkspacesOptions) {}

  list(directory: string): string[] {
    return this.options.projects.current(directory).sandboxes;
  }

  create(directory: string): Promise<{ directory: string; branch: string }> {
    return this.inTurn(() => this.make(directory));
  }

  private async make(directory: string): Promise<{ directory: string; branch: string }> {
    const { folder, projects, git, publish } = this.options;
    const root = projects.root(directory);
    await this.requireCommit(root);
    await this.removeUnfinished(root);
    const name = randomBytes(3).toString("hex");
    const branch = branchNamed(name);
    // The last name stays: by it, screens know the company.
    const workspace = join(folder, projectID(root), name, basename(root));
    await makeFolder(dirname(workspace), 0o700);
    await writeFile(join(dirname(workspace), unfinished), "");
    await git(root, "worktree", "add", "-b", branch, workspace);
    // First: a workspace that somebody knows never passes for an unfinished one.
    await rm(join(dirname(workspace), unfinished));
    projects.changeWorkspaces(root, (all) => [...all, workspace]);
    // Before the answer: nobody has to wait for a workspace that they know.
    publish({ directory: workspace, payload: { type: "worktree.ready", properties: {} } });
    return { directory: workspace, branch };
  }

  /** What the workspace holds stays on its branch, and its conversations go on in the company's folder. */
  remove(directory: string, workspace: string): Promise<true> {
    return this.inTurn(() => this.takeAway(directory, workspace));
  }

  private async takeAway(directory: string, workspace: string): Promise<true> {
    const { projects, git, leave } = this.options;
    const root = projects.root(directory);
    if (!existsSync(workspace)) {
      // Somebody was quicker: git still takes its branch for one in use.
      await git(root, "worktree", "prune");
      projects.changeWorkspaces(root, (all) => all.filter((one) => existsSync(one)));
      return true;
    }
    await this.requireOwn(root, workspace);
    await leave(workspace);
    await this.mend(root, workspace);
    await this.commitAll(workspace);
    const leaving = await this.gitPath(workspace, removal);
    await writeFile(leaving, "");
    try {
      // Never by force: git then refuses what came after the commit.
      await git(root, "worktree", "remove", workspace);
    } catch (error) {
      await rm(leaving, { force: true });
      throw error;
    }
    await rmdir(dirname(workspace)).catch(() => {});
    projects.changeWorkspaces(root, (all) => all.filter((one) => !isSame(one, workspace)));
    return true;
  }

  /** Gives the workspace the files of the company's folder, as a step that its branch can take back. */
  reset(directory: string, workspace: string): Promise<true> {
    return this.inTurn(() => this.giveBack(directory, workspace));
  }

  private async giveBack(directory: string, workspace: string): Promise<true> {
    const { projects, git, leave } = this.options;
    const root = projects.root(directory);
    await this.requireOwn(root, workspace);
    await leave(workspace);
    await this.mend(root, workspace);
    await this.commitAll(workspace);
    const target = (await git(root, "rev-parse", "HEAD")).trim();
    const message = "Réinitialisation de l’espace de travail";
    const parents = ["-p", "HEAD", "-p", target];
    const made = await git(workspace, "commit-tree", `${target}^{tree}`, ...parents, "-m", message);
    await git(workspace, "reset", "--hard", made.trim());
    return true;
  }

  /** What the company's folder would get if the workspace's branch were merged now. */
  async changes(directory: string): Promise<ChangedFile[]> {
    const { projects, git } = this.options;
    const root = projects.root(directory);
    const isWorkspace = root !== directory;
    // A workspace that git no longer knows may hold anything: git then says so.
    if (!isWorkspace && !isUnderGit(root)) return [];
    const target = (await git(root, "rev-parse", "HEAD")).trim();
    const base = (await git(directory, "merge-base", "HEAD", target)).trim();
    const compared = ["--name-status", "--no-renames", "--no-ext-diff", "-z", base];
    const changed = (await git(directory, "diff", ...compared)).split("\0");
    const ignored = isWorkspace ? [] : ["--exclude-standard"];
    const added = await git(directory, "ls-files", "--others", "-z", ...ignored);
    return [
      ...changed.flatMap((letter, index): ChangedFile[] => {
        const file = changed[index + 1];
        return index % 2 === 0 && file ? [{ file, status: kinds[letter] ?? "modified" }] : [];
      }),
      ...added
        .split("\0")
        .filter(Boolean)
        .map((file) => ({ file, status: "added" }) as const),
    ];
  }

  /** Two that work on one folder would take each other's locks for forgotten ones. */
  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.last.then(work);
    this.last = result.catch(() => undefined);
    return result;
  }

  /** Clears away what a killed program left in a workspace: git would refuse all further work. */
  private async mend(root: string, workspace: string): Promise<void> {
    const { git } = this.options;
    // A removal may have begun with the file by which git knows the folder.
    if (!isUnderGit(workspace)) await git(root, "worktree", "repair");
    const branch = branchOf(workspace);
    const locked = ["index", "HEAD", "ORIG_HEAD", ...(branch ? [`refs/heads/${branch}`] : [])];
    for (const name of locked) {
      await rm(await this.gitPath(workspace, `${name}.lock`), { force: true });
    }
    // Its branch isn't to lose the files that were deleted already.
    const leaving = await this.gitPath(workspace, removal);
    if (!existsSync(leaving)) return;
    await git(workspace, "checkout-index", "--all", "--quiet");
    await rm(leaving);
  }

  private async gitPath(workspace: string, name: string): Promise<string> {
    return resolve(
      workspace,
      (await this.options.git(workspace, "rev-parse", "--git-path", name)).trim(),
    );
  }

  /** Workspaces whose making was cut short: nobody has ever seen them. */
  private async removeUnfinished(root: string): Promise<void> {
    const { folder, git } = this.options;
    const own = join(folder, projectID(root));
    for (const name of await readdir(own).catch(() => [])) {
      if (!existsSync(join(own, name, unfinished))) continue;
      const workspace = join(own, name, basename(root));
      try {
        // A git that outlived its server may still write there.
        await rm(workspace, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 });
      } catch {
        continue;
      }
      // Twice: git keeps a lock on a folder until it is complete.
      const forget = ["worktree", "remove", "--force", "--force", workspace];
      await git(root, ...forget).catch(() => {});
      await git(root, "branch", "-D", branchNamed(name)).catch(() => {});
      await rm(join(own, name), { recursive: true, force: true });
    }
  }

  private async requireCommit(root: string): Promise<void> {
    if (!isUnderGit(root)) {
      throw new RequestError("BadRequestError", "Ce dossier n’est pas suivi par git.");
    }
    if ((await this.options.git(root, "rev-list", "--all", "--max-count=1")) !== "") return;
    throw new RequestError(
      "BadRequestError",
      "Ce dossier n’a pas encore de commit\u00a0: faites-en un, puis recommencez.",
    );
  }

  /** Neither the company's folder nor a working tree of the user, whatever is asked. */
  private async requireOwn(root: string, workspace: string): Promise<void> {
    const { folder, projects } = this.options;
    const isKnown = projects.current(root).sandboxes.some((one) => isSame(one, workspace));
    if (isKnown) {
      const way = relative(await realpath(folder), await realpath(workspace)).split(sep);
      if (way.length === 3 && way[0] === projectID(root)) return;
    }
    throw new RequestError(
      "BadRequestError",
      "Ce dossier n’est pas un espace de travail de Tolvo\u00a0: il reste tel quel.",
    );
  }

  /** Ignored files too: whatever the folder holds would go with it. */
  private async commitAll(workspace: string): Promise<void> {
    const { git } = this.options;
    await git(workspace, "add", "--all", "--force");
    if ((await git(workspace, "status", "--porcelain", "-z")) !== "") {
      await git(workspace, "commit", "--message", "Fichiers de l’espace de travail");
    }
    // The agent may have left the branch; commits that no branch holds are lost one day.
    if (branchOf(workspace) === undefined) {
      await git(workspace, "switch", "--create", `espace-${randomBytes(3).toString("hex")}`);
    }
  }
}

const isSame = (one: string, other: string) => folderKey(one) === folderKey(other);
