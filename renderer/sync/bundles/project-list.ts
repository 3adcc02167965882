import { type Accessor, createMemo, getOwner, mapArray, runWithOwner } from "solid-js";
import type { Project } from "../../../platform/agent-server/client";
import type { ServerProject } from "../connections/server-projects";
import type { SyncRoot } from "../root/sync-root";

type ListedProject = Partial<Project> & ServerProject;

/**
 * The open projects with what their server knows of them. Each stays the same record until it changes,
 * and holds its folder's store: stores given up and made again for every look would never come to rest.
 */
export function createProjectList(
  projects: Accessor<readonly ServerProject[]>,
  sync: Pick<SyncRoot, "child" | "data">,
): Accessor<ListedProject[]> {
  const owner = getOwner();

  function create() {
    const worktrees = () => projects().map(({ worktree }) => worktree);
    const stores = createMemo(
      mapArray(worktrees, (worktree) => sync.child(worktree, { bootstrap: false })[0]),
    );
    return createMemo(
      mapArray(projects, (project, index) =>
        createMemo((): ListedProject => {
          const store = stores()[index()];
          const known = sync.data.project.find(({ id, worktree }) =>
            store?.project ? id === store.project : worktree === project.worktree,
          );
          const icon = store?.icon ? { ...known?.icon, override: store.icon } : known?.icon;
          return { ...known, ...project, ...(icon && { icon }) };
        }),
      ),
    );
  }

  // Servers whose projects nobody looks at load nothing for them.
  let listed: ReturnType<typeof create> | undefined;
  return () => {
    listed ??= runWithOwner(owner, create);
    return listed?.().map((project) => project()) ?? [];
  };
}
