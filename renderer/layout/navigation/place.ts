/*
 * Derives from the route where the user is. The `dir` parameter gives a folder, the folder its
 * project, the project the folders to list, and these their sessions. The steps are memos, so a
 * change in the route, the synced data or the page store passes down the chain. A clock runs
 * beside them and moves `sortNow`. `createPlace` uses the router and several contexts, so it has
 * to be called within them.
 */
import { useParams } from "@solidjs/router";
import { createMemo, createSignal, onCleanup } from "solid-js";
import { decode64 } from "../../foundation/base64";
import { pathKey } from "../../foundation/storage/keys";
import { useLayout } from "../../state/layout/context";
import { effectiveWorkspaceOrder } from "../../state/layout/workspace-order";
import { sortedRootSessions } from "../../state/sessions/order";
import { useGlobalSync } from "../../sync/bundles/contexts";
import type { PageStore } from "./page-store";

const MINUTE = 60_000;

interface WorkspaceProject {
  readonly worktree: string;
  readonly sandboxes?: readonly string[] | undefined;
}

/** A project's folders: its own, then its further workspaces in the user's order. */
export function workspacesOf(
  { worktree, sandboxes = [] }: WorkspaceProject,
  order: Readonly<Record<string, readonly string[] | undefined>>,
): string[] {
  // The order is looked up by the project's own folder; without a saved one, undefined is passed
  // on.
  return effectiveWorkspaceOrder(worktree, [worktree, ...sandboxes], order[worktree]);
}

/** The project that a folder belongs to, be it one of its workspaces or its own folder. */
export function projectOf<Project extends WorkspaceProject>(
  projects: readonly Project[],
  directory: string,
): Project | undefined {
  // Workspaces are searched in all projects before own folders: if /b is a workspace of /a and
  // also a project itself, /b belongs to /a. Paths are compared by their keys.
  const key = pathKey(directory);
  return (
    projects.find(({ sandboxes }) => sandboxes?.some((folder) => pathKey(folder) === key)) ??
    projects.find(({ worktree }) => pathKey(worktree) === key)
  );
}

/** Where the user is: the folder, its project, and the sessions that the sidebar lists for it. */
export function createPlace({ page }: PageStore) {
  const params = useParams<{ dir?: string; id?: string }>();
  const sync = useGlobalSync();
  const layout = useLayout();

  const currentDir = createMemo(() => {
    // Without a folder in the route this is an empty string, which `currentProject` takes as no
    // project.
    const directory = decode64(params.dir);
    if (!directory) return "";
    // The path in the folder's store goes before the one in the route, which serves as long as the
    // store has none.
    return sync.peek(directory, { bootstrap: false })[0].path.directory || directory;
  });

  const currentProject = createMemo(() => {
    const directory = currentDir();
    if (!directory) return undefined;
    const projects = layout.projects.list();
    const found = projectOf(projects, directory);
    if (found) return found;
    // A folder that no open project lists is traced by the id in its store: the id leads to a
    // worktree, and that to the open project. If the id is unknown, the worktree is undefined and
    // matches nothing.
    const { project: id } = sync.peek(directory, { bootstrap: false })[0];
    const worktree = sync.data.project.find((project) => project.id === id)?.worktree;
    return projects.find((project) => project.worktree === worktree);
  });

  const workspaceSetting = createMemo(() => {
    const project = currentProject();
    // Without git this is false, whatever the sidebar's setting.
    return project?.vcs === "git" && layout.sidebar.workspaces(project.worktree)();
  });

  const visibleSessionDirs = createMemo(() => {
    const project = currentProject();
    if (!project) return [];
    if (!workspaceSetting()) return [project.worktree];
    // Where nothing is saved, only the project's own folder counts as unfolded, and the folder the
    // user is in is listed even if it is folded. With /a, /a-1 and /a-2, no saved state and the
    // user in /a-2, the result is /a and /a-2.
    return workspacesOf(project, page.workspaceOrder).filter(
      (folder) =>
        (page.workspaceExpanded[folder] ?? folder === project.worktree) ||
        pathKey(folder) === pathKey(currentDir()),
    );
  });

  // The time is read when the memo runs and doesn't make it run again; that takes a change in the
  // folders or their stores.
  const currentSessions = createMemo(() =>
    visibleSessionDirs().flatMap((folder) => sortedRootSessions(sync.child(folder)[0], Date.now())),
  );

  const [sortNow, setSortNow] = createSignal(Date.now());
  let clock: ReturnType<typeof setInterval> | undefined;
  // Waits for the end of the current minute, so that the interval ticks at full minutes: 20
  // seconds into one, the wait is 60,000 - 20,000 = 40,000 ms.
  const firstMinute = setTimeout(
    () => {
      setSortNow(Date.now());
      clock = setInterval(() => setSortNow(Date.now()), MINUTE);
    },
    MINUTE - (Date.now() % MINUTE),
  );
  // Either timer may be the one that is pending. Before the first full minute `clock` is
  // undefined, and clearing that does nothing.
  onCleanup(() => {
    clearTimeout(firstMinute);
    clearInterval(clock);
  });

  return {
    params,
    currentDir,
    currentProject,
    workspaceSetting,
    visibleSessionDirs,
    currentSessions,
    /** The time by which lists of sessions are sorted; it moves on once a minute. */
    sortNow,
  };
}

export type Place = ReturnType<typeof createPlace>;
