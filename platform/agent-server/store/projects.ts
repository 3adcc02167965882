import { createHash } from "node:crypto";
import type { Project, ServerEvent } from "../client/records";
import { RequestError } from "../request-error";
import type { Database } from "./database";
import { records } from "./records";

/** Every working folder is a project of its own. */
export class Projects {
  /** The text under which each folder was first named: pages compare folders as text. */
  private readonly texts = new Map<string, string>();
  private readonly all;
  private readonly byID;
  private readonly save;

  constructor(
    database: Database,
    private readonly publish: (event: ServerEvent) => void,
  ) {
    this.all = records<Project>(database, "SELECT record FROM project ORDER BY rowid");
    this.byID = records<Project>(database, "SELECT record FROM project WHERE id = ?");
    this.save = database.prepare(
      `INSERT INTO project (id, record) VALUES (?, ?)
       ON CONFLICT (id) DO UPDATE SET record = excluded.record`,
    );
    for (const { worktree } of this.all()) this.texts.set(folderKey(worktree), worktree);
  }

  /** The one text of a folder, however this request writes it. */
  folder(text: string): string {
    const key = folderKey(text);
    const known = this.texts.get(key);
    if (known === undefined) this.texts.set(key, text);
    return known ?? text;
  }

  list(): Project[] {
    return this.all();
  }

  current(directory: string): Project {
    const id = projectID(directory);
    const [known] = this.byID(id);
    return known ?? this.store({ id, worktree: directory, sandboxes: [] });
  }

  update(id: string, change: Pick<Project, "name" | "icon">): Project {
    const [known] = this.byID(id);
    if (!known) throw new RequestError("NotFoundError", "Ce dossier n’est pas connu.");
    const { name, ...rest } = { ...known, ...change };
    return this.store(name ? { ...rest, name } : rest);
  }

  private store(project: Project): Project {
    this.save.run([project.id, JSON.stringify(project)]);
    this.publish({ payload: { type: "project.updated", properties: project } });
    return project;
  }
}

export function projectID(directory: string): string {
  return createHash("sha256").update(folderKey(directory)).digest("hex").slice(0, 32);
}

/** Equal for the texts of one folder: the slash kind, on Windows, and a last slash don't count. */
export function folderKey(text: string): string {
  const path = /^([a-z]:|\\)/i.test(text) ? text.replaceAll("\\", "/") : text;
  return path.replace(/(?<=.)\/+$/, "");
}
