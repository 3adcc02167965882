/*
 * Watches the route, its folder and its project, and hands each change of place to
 * `rememberProjectRoute`. The sources can also change while the user stays, so each run is
 * compared with the one before, kept in `last`. A move to a session also marks it as viewed and
 * unfolds its folder.
 */
import { createEffect, on } from "solid-js";
import { useNotification } from "../../state/notifications/context";
import { useServer } from "../../sync/connections/context";
import type { ProjectNavigation } from "./open-project";
import type { PageStore } from "./page-store";
import type { Place } from "./place";

/** Remembers where each project is left, and treats what the user opens as seen. */
export function rememberRoutes(
  { ready, page, setPage }: PageStore,
  { params, currentDir, currentProject }: Place,
  { rememberProjectRoute }: ProjectNavigation,
) {
  const server = useServer();
  const notification = useNotification();
  let last: { key: string; directory: string; root: string | undefined } | undefined;

  createEffect(
    on(
      [ready, () => params.dir, () => params.id, () => currentProject()?.worktree, currentDir],
      ([isReady, slug, id, root, directory]) => {
        // With `last` forgotten, coming back counts as a move, even to the same session.
        if (!isReady || !slug || !directory) {
          last = undefined;
          return;
        }
        const key = id ? `${slug}/${id}` : slug;
        const moved = last?.key !== key || last.directory !== directory;
        const sameRoot = last?.root === root;
        last = { key, directory, root };
        // `last` is already set here: if the project turns up later, the root differs from the one
        // kept, and the route is remembered then.
        if (!root) return;
        if (server.projects.last() !== root) server.projects.touch(root);
        if (!moved && sameRoot) return;
        rememberProjectRoute(directory, id, root);
        if (!moved || !id) return;
        notification.session.markViewed(id);
        // Only an explicit false is changed; a folder without an entry keeps its default.
        if (page.workspaceExpanded[directory] === false) {
          setPage("workspaceExpanded", directory, true);
        }
      },
    ),
  );
}
