/*
 * Keeps the list of open projects for each server scope in a store it is given, and moves state
 * from an older key to the "local" scope. The project functions hold no state of their own: they
 * ask for the scope, read its list and write a new one back, so several sets of them can work on
 * one store. The migration takes stored data of unknown shape, leaves its input unchanged and
 * returns the very same value when there is nothing to move.
 */
import type { SetStoreFunction, Store } from "solid-js/store";
import { isRecord } from "../../foundation/values";
import type { StoredServer } from "./server-list";

/** A project open in the sidebar. */
export interface ServerProject {
  readonly worktree: string;
  readonly expanded: boolean;
}

/** What is remembered of servers: the user's own, and for each scope its projects. */
export interface ServerRecord {
  list: StoredServer[];
  projects: Record<string, ServerProject[]>;
  lastProject: Record<string, string>;
}

export type ServerProjects = ReturnType<typeof createServerProjects>;

export function createServerProjects({
  scope,
  store,
  setStore,
}: {
  scope: () => string;
  store: Store<ServerRecord>;
  setStore: SetStoreFunction<ServerRecord>;
}) {
  const list = (): readonly ServerProject[] => store.projects[scope()] ?? [];
  const set = (projects: readonly ServerProject[]) => setStore("projects", scope(), [...projects]);
  const indexOf = (directory: string) =>
    list().findIndex((project) => project.worktree === directory);

  function setExpanded(directory: string, expanded: boolean) {
    const index = indexOf(directory);
    // An unknown directory gives index -1, which holds no project, so nothing is written.
    const project = list()[index];
    if (project) set(list().with(index, { ...project, expanded }));
  }

  return {
    list,
    open(directory: string) {
      // A new project goes to the front, expanded. One that is open already keeps its place and
      // its state.
      if (indexOf(directory) < 0) set([{ worktree: directory, expanded: true }, ...list()]);
    },
    close: (directory: string) => set(list().filter((project) => project.worktree !== directory)),
    expand: (directory: string) => setExpanded(directory, true),
    collapse: (directory: string) => setExpanded(directory, false),
    move(directory: string, toIndex: number) {
      const index = indexOf(directory);
      const project = list()[index];
      if (!project || index === toIndex) return;
      // The target index counts in the list without the project: moving /a to 1 in /a, /b, /c
      // gives /b, /a, /c.
      set(list().toSpliced(index, 1).toSpliced(toIndex, 0, project));
    },
    last: (): string | undefined => store.lastProject[scope()],
    touch: (directory: string) => setStore("lastProject", scope(), directory),
  };
}

const worktreeOf = (project: unknown) =>
  isRecord(project) && typeof project.worktree === "string" ? project.worktree : undefined;

/** Moves what a release filed under the local server's address to where it now belongs. */
export function migrateCanonicalLocalServerState(value: unknown, canonicalKey?: string): unknown {
  // With "local" as the old key, source and target would be the same entry, and the deletion at
  // the end would remove it.
  if (!canonicalKey || canonicalKey === "local" || !isRecord(value)) return value;
  const projects = isRecord(value.projects) ? { ...value.projects } : {};
  const lastProject = isRecord(value.lastProject) ? { ...value.lastProject } : {};
  const moved = projects[canonicalKey];
  const last = lastProject[canonicalKey];
  if (!Array.isArray(moved) && typeof last !== "string") return value;

  if (Array.isArray(moved)) {
    const own: unknown[] = Array.isArray(projects.local) ? projects.local : [];
    const known = new Set(own.map(worktreeOf));
    const added = moved.filter((project) => {
      const worktree = worktreeOf(project);
      // Entries without a readable worktree can't be compared, so they are kept rather than taken
      // for duplicates.
      if (worktree === undefined) return true;
      if (known.has(worktree)) return false;
      // Also catches a directory that occurs twice among the moved projects.
      known.add(worktree);
      return true;
    });
    projects.local = [...own, ...added];
  }
  // A last project that the local scope already has wins over the moved one.
  if (typeof last === "string" && typeof lastProject.local !== "string") lastProject.local = last;
  // With the old key gone, a second run finds nothing to move.
  delete projects[canonicalKey];
  delete lastProject[canonicalKey];
  return { ...value, projects, lastProject };
}
