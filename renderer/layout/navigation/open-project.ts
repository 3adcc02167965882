/*
 * Chooses what the window shows when a project is opened, and moves the router there.
 * `navigateToProject` finds the root, then tries in turn the remembered route, the latest root
 * session in the stores, the latest that the server lists, and at last the project's page without
 * a session. Candidates pass through `open`, which checks that their folder belongs to the project
 * and that their session, if they name one, exists. One that is shown is remembered under the
 * root, both in the page store and for this window.
 */
import { useNavigate } from "@solidjs/router";
import type { Session } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import { useLayout } from "../../state/layout/context";
import { effectiveWorkspaceOrder } from "../../state/layout/workspace-order";
import { latestRootSession } from "../../state/sessions/order";
import { buildProjectSessionHref, windowRoutes } from "../../state/sessions/remembered-routes";
import { useGlobalSDK, useGlobalSync } from "../../sync/bundles/contexts";
import { useServer } from "../../sync/connections/context";
import type { PageStore } from "./page-store";
import { type Place, projectOf, workspacesOf } from "./place";

interface Target {
  readonly directory: string;
  readonly id?: string | undefined;
}

/** Leads the window to projects and sessions, and remembers where each project was left. */
export function createProjectNavigation({ page, setPage }: PageStore, place: Place) {
  const navigate = useNavigate();
  const layout = useLayout();
  const server = useServer();
  const sync = useGlobalSync();
  const { client } = useGlobalSDK();

  function navigateWithSidebarReset(href: string) {
    navigate(href);
    layout.mobileSidebar.hide();
  }

  // Asks the open projects first, then the saved workspace orders, then the synced projects by the
  // id in the folder's store. A folder that none of them knows is its own root, so there is always
  // a result.
  function projectRoot(directory: string): string {
    const open = projectOf(layout.projects.list(), directory);
    if (open) return open.worktree;
    const key = pathKey(directory);
    const ordered = Object.entries(page.workspaceOrder).find(([root, folders]) =>
      [root, ...folders].some((folder) => pathKey(folder) === key),
    );
    if (ordered) return ordered[0];
    const { project: id } = sync.peek(directory, { bootstrap: false })[0];
    return sync.data.project.find((project) => project.id === id)?.worktree ?? directory;
  }

  // The project in view goes before the one that the folder would lead to; whoever means a certain
  // project has to pass its root to `rememberProjectRoute`.
  const activeProjectRoot = (directory: string) =>
    place.currentProject()?.worktree ?? projectRoot(directory);

  function rememberProjectRoute(
    directory: string,
    id?: string,
    root = activeProjectRoot(directory),
  ): string {
    // An empty or absent id leaves the key out altogether, which is why the store needs it cleared
    // by name below.
    const route = { directory, ...(id && { id }), at: Date.now() };
    // A store lays records over one another: the session left before has to go by name.
    setPage("lastProjectRoute", root, { id: undefined, ...route });
    windowRoutes.keep(root, route);
    return root;
  }

  async function navigateToProject(directory: string): Promise<void> {
    if (!directory) return;
    // One root serves the whole run: `show` passes it on, so that a session in a workspace is
    // remembered under this project, even while another one is in view.
    const root = projectRoot(directory);
    server.projects.touch(root);
    const project = layout.projects.list().find(({ worktree }) => worktree === root);
    // May be replaced further down by a list from the server. `canOpen` reads the variable at each
    // call, so later candidates are measured against the new list.
    let workspaces = project ? workspacesOf(project, page.workspaceOrder) : [root];
    const canOpen = (folder: string) =>
      folder !== "" && workspaces.some((each) => pathKey(each) === pathKey(folder));

    function show({ directory: folder, id }: Target) {
      rememberProjectRoute(folder, id, root);
      navigateWithSidebarReset(buildProjectSessionHref({ directory: folder, id }));
      // True means shown and ends the search; on false from `open` the caller goes on to its next
      // candidate.
      return true;
    }

    async function open(target: Target): Promise<boolean> {
      if (!canOpen(target.directory)) return false;
      const sessionID = target.id;
      if (!sessionID) return show(target);
      const [store] = sync.peek(target.directory, { bootstrap: false });
      if (store.session.some(({ id }) => id === sessionID)) return show(target);
      // Only a session that the store lacks is asked for, and a failed request counts as not
      // found. The folder in the answer replaces the target's, so it has to pass `canOpen` as
      // well.
      const session = await client.session.get({ sessionID }).then(
        ({ data }) => data,
        () => undefined,
      );
      return session && canOpen(session.directory)
        ? show({ directory: session.directory, id: session.id })
        : false;
    }

    // This window's own route goes before the one in the page store.
    const remembered = windowRoutes.read()[root] ?? page.lastProjectRoute[root];
    if (remembered) {
      // The server is asked for the worktrees only if the remembered folder is neither the root
      // nor a known workspace. A failed request counts as an empty list, so the search still goes
      // on.
      if (pathKey(remembered.directory) !== pathKey(root) && !canOpen(remembered.directory)) {
        const listed = await client.worktree.list({ directory: root }).then(
          ({ data }) => data ?? [],
          () => [],
        );
        workspaces = effectiveWorkspaceOrder(root, [root, ...listed], page.workspaceOrder[root]);
      }
      if (await open(remembered)) return;
      // Undefined deletes the key from a Solid store: a route that couldn't be shown isn't kept
      // there.
      setPage("lastProjectRoute", root, undefined);
    }

    // What the stores hold is tried before a list is fetched for each folder.
    const stores = workspaces.map((folder) => sync.peek(folder, { bootstrap: false })[0]);
    const known = latestRootSession(stores, Date.now());
    if (known && (await open(known))) return;

    // The folders are asked at the same time. Each failure becomes an empty list on its own, since
    // a single rejection would make `Promise.all` reject for all. The results have the fields
    // `path` and `session` like the stores, so `latestRootSession` can take either.
    const lists = await Promise.all(
      workspaces.map(async (folder) => ({
        path: { directory: folder },
        session: await client.session.list({ directory: folder }).then(
          ({ data }) => data ?? [],
          () => [],
        ),
      })),
    );
    const latest = latestRootSession(lists, Date.now());
    if (latest && (await open(latest))) return;
    // Nothing is remembered here, unlike in `show`; `rememberRoutes` notes the page once the route
    // has changed.
    navigateWithSidebarReset(buildProjectSessionHref({ directory: root }));
  }

  async function openProject(directory: string, shows = true): Promise<void> {
    // Comes first, because `navigateToProject` looks for the project and its workspaces in this
    // list. With `shows` false the window stays where it is.
    layout.projects.open(directory);
    if (shows) await navigateToProject(directory);
  }

  function navigateToSession(session: Pick<Session, "directory" | "id"> | undefined) {
    if (session) navigateWithSidebarReset(buildProjectSessionHref(session));
  }

  return {
    navigate,
    navigateWithSidebarReset,
    navigateToProject,
    navigateToSession,
    openProject,
    projectRoot,
    activeProjectRoot,
    rememberProjectRoute,
  };
}

export type ProjectNavigation = ReturnType<typeof createProjectNavigation>;
