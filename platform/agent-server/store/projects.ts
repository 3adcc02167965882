import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import type { Project, ServerEvent } from "../client/records";
import { RequestError } from "../request-error";
import { isUnderGit } from "../workspaces/branch";
import type { Database } from "./database";
import { records } from "./records";

/** Every working folder is a project of its own, but for workspaces, which belong to their company's. */
export class Projects {
  /** The text under which each folder was first named: pages compare folders as text. */
  private readonly texts = new Map<string, string>();
  /** The own folder of the project that a workspace belongs to. */
  private readonly roots = new Map<string, string>();
  private readonly all;
  private readonly byID;
  private readonly save;
  private readonly remove;

  constructor(
    database: Database,
    private readonly publish: (event: ServerEvent) => void,
    private readonly moved: {
      conversations(from: string, to: string): void;
      failure(error: unknown): void;
    },
  ) {
    this.all = records<Project>(database, "SELECT record FROM project ORDER BY rowid");
    this.byID = records<Project>(database, "SELECT record FROM project WHERE id = ?");
    this.save = database.prepare(
      `INSERT INTO project (id, record) VALUES (?, ?)
       ON CONFLICT (id) DO UPDATE SET record = excluded.record`,
    );
    this.remove = database.prepare("DELETE FROM project WHERE id = ?");
    for (const { worktree, sandboxes } of this.all()) {
      for (const folder of [worktree, ...sandboxes]) this.texts.set(folderKey(folder), folder);
      for (const folder of sandboxes) this.roots.set(folderKey(folder), worktree);
    }
    for (const { worktree } of this.all()) if (existsSync(worktree)) this.bringAlong(worktree);
    for (const { worktree } of this.all()) this.leaveLostWorkspaces(worktree);
  }

  /** The one text of a folder, however this request writes it. */
  folder(text: string): string {
    const key = folderKey(text);
    const known = this.texts.get(key);
    if (known !== undefined) return known;
    this.texts.set(key, text);
    this.bringAlong(text);
    return text;
  }

  /** On a new computer, or under another account, a company has the same number in another home. */
  private bringAlong(directory: string): void {
    const company = companyIn(directory);
    if (!company) return;
    const id = projectID(directory);
    try {
      for (const former of this.all()) {
        if (companyIn(former.worktree) !== company || existsSync(former.worktree)) continue;
        for (const folder of [former.worktree, ...former.sandboxes]) {
          this.moved.conversations(folder, directory);
          this.roots.delete(folderKey(folder));
        }
        if (this.byID(id).length === 0) {
          this.store({ ...former, id, worktree: directory, sandboxes: [] });
        }
        this.remove.run([former.id]);
      }
    } catch (error) {
      // A full disk must not close all conversations: the next start tries again.
      this.moved.failure(error);
    }
  }

  /** Somebody else deleted them, or took the folder from git's care: nobody would find their conversations. */
  private leaveLostWorkspaces(worktree: string): void {
    if (!existsSync(worktree)) return;
    const isThere = (workspace: string) => existsSync(workspace) && isUnderGit(worktree);
    try {
      this.changeWorkspaces(worktree, (all) => all.filter(isThere));
    } catch (error) {
      this.moved.failure(error);
    }
  }

  list(): Project[] {
    return this.all().map(told);
  }

  /** The own folder of the project that a folder belongs to. */
  root(directory: string): string {
    return this.roots.get(folderKey(directory)) ?? directory;
  }

  current(directory: string): Project {
    const worktree = this.root(directory);
    const id = projectID(worktree);
    const [known] = this.byID(id);
    if (!known) return this.store({ id, worktree, sandboxes: [] });
    const project = told(known);
    // Pages learn it from the one that asked.
    return project.vcs === known.vcs ? project : this.store(project);
  }

  /** Conversations of a workspace that goes are the company's from then on. */
  changeWorkspaces(worktree: string, change: (all: readonly string[]) => string[]): void {
    const project = this.current(worktree);
    const sandboxes = change(project.sandboxes);
    const left = project.sandboxes.filter((folder) => !sandboxes.includes(folder));
    if (left.length === 0 && sandboxes.length === project.sandboxes.length) return;
    for (const folder of left) {
      this.moved.conversations(folder, worktree);
      this.roots.delete(folderKey(folder));
    }
    for (const folder of sandboxes) this.roots.set(folderKey(folder), worktree);
    this.store({ ...project, sandboxes });
  }

  update(id: string, change: Pick<Project, "name" | "icon">): Project {
    const [known] = this.byID(id);
    if (!known) throw new RequestError("NotFoundError", "Ce dossier n’est pas connu.");
    const { name, ...rest } = { ...known, ...change };
    return this.store(name ? { ...rest, name } : rest);
  }

  private store(record: Project): Project {
    const project = told(record);
    this.save.run([project.id, JSON.stringify(project)]);
    this.publish({ payload: { type: "project.updated", properties: project } });
    return project;
  }
}

/** Looked up each time: users put folders under git, and take them away, whenever they like. */
function told({ vcs: _former, ...project }: Project): Project {
  return { ...project, ...(isUnderGit(project.worktree) && { vcs: "git" }) };
}

export function projectID(directory: string): string {
  return createHash("sha256").update(folderKey(directory)).digest("hex").slice(0, 32);
}

/** What stays of a company's folder wherever the data lie: "tolvo-agent/companies/123456789". */
function companyIn(directory: string): string | undefined {
  return /[^/]+\/companies\/\d{9}$/.exec(folderKey(directory))?.[0];
}

/** Equal for the texts of one folder: the slash kind, on Windows, and a last slash don't count. */
export function folderKey(text: string): string {
  const path = /^([a-z]:|\\)/i.test(text) ? text.replaceAll("\\", "/") : text;
  return path.replace(/(?<=.)\/+$/, "");
}
