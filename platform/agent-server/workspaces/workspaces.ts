import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, realpath, rmdir } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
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

const kinds: Readonly<Record<string, ChangedFile["status"]>> = { A: "added", D: "deleted" };

/**
 * Further working trees of a company's folder that its users keep under git. They hold views, reports and
 * notes; the books and their pieces stay in the company's own folder.
 */
export class Workspaces {
  constructor(private readonly options: WorkspacesOptions) {}

  list(directory: string): string[] {
    return this.options.projects.current(directory).sandboxes;
  }

  async create(directory: string): Promise<{ directory: string; branch: string }> {
    const { folder, projects, git, publish } = this.options;
    const root = projects.root(directory);
    await this.requireCommit(root);
    const name = randomBytes(3).toString("hex");
    const branch = `espace-${name}`;
    // The last name stays: by it, screens know the company.
    const workspace = join(folder, projectID(root), name, basename(root));
    await mkdir(dirname(workspace), { recursive: true, mode: 0o700 });
    await git(root, "worktree", "add", "-b", branch, workspace);
    projects.changeWorkspaces(root, (all) => [...all, workspace]);
    // Before the answer: nobody has to wait for a workspace that they know.
    publish({ directory: workspace, payload: { type: "worktree.ready", properties: {} } });
    return { directory: workspace, branch };
  }

  /** What the workspace holds stays on its branch, and its conversations go on in the company's folder. */
  async remove(directory: string, workspace: string): Promise<true> {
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
    await this.commitAll(workspace);
    // Never by force: git then refuses what came after the commit.
    await git(root, "worktree", "remove", workspace);
    await rmdir(dirname(workspace)).catch(() => {});
    projects.changeWorkspaces(root, (all) => all.filter((one) => !isSame(one, workspace)));
    return true;
  }

  /** Gives the workspace the files of the company's folder, as a step that its branch can take back. */
  async reset(directory: string, workspace: string): Promise<true> {
    const { projects, git, leave } = this.options;
    const root = projects.root(directory);
    await this.requireOwn(root, workspace);
    await leave(workspace);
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
    if (!isUnderGit(directory)) return [];
    const root = projects.root(directory);
    const isWorkspace = root !== directory;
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

  private async requireCommit(root: string): Promise<void> {
    if (!isUnderGit(root)) {
      throw new RequestError("BadRequestError", "Ce dossier n’est pas suivi par git.");
    }
    if ((await this.options.git(root, "rev-list", "--all", "--max-count=1")) !== "") return;
    throw new RequestError(
      "BadRequestError",
      "Ce dossier n’a pas encore de commit : faites-en un, puis recommencez.",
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
      "Ce dossier n’est pas un espace de travail de Tolvo : il reste tel quel.",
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
