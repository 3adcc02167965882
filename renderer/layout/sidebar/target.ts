/*
 * Works out in which folder and session the sidebar opens things, and opens tabs there. The target
 * is derived from the route, the folder and the route last left in the project. The state of tabs
 * and review panel is looked up by the target's key, so it changes along with it.
 */
import { useNavigate, useParams } from "@solidjs/router";
import { type Accessor, createMemo } from "solid-js";
import { openTabOfView } from "../../data/tabs";
import { base64Encode } from "../../foundation/base64";
import { pathKey, SessionStateKey } from "../../foundation/storage/keys";
import { announce } from "../../foundation/window-events";
import { useLayout } from "../../state/layout/context";
import { resolveTolvoSidebarSessionTarget } from "../../state/sessions/remembered-routes";
import { useGlobalSync } from "../../sync/bundles/contexts";
import { useServer } from "../../sync/connections/context";
import { followIntoPanel } from "../panel-focus";
import { useShell } from "../shell";

/**
 * Where the company's pieces open. Workspaces may be turned off while the conversation of one is on screen:
 * it goes on there.
 */
export function useShownFolder(worktree: string): Accessor<string> {
  const { place } = useShell();
  // While another project is on screen its directory has no bearing here, and the worktree itself
  // is the folder.
  return () => (place.currentProject()?.worktree === worktree ? place.currentDir() : worktree);
}

/** The session in which the sidebar opens what is chosen: the folder's shown one, else the one left last. */
export function createSidebarTarget(worktree: string, folder: Accessor<string>) {
  const params = useParams<{ dir?: string; id?: string }>();
  const navigate = useNavigate();
  const layout = useLayout();
  const server = useServer();
  const sync = useGlobalSync();
  const { store } = useShell();
  const sessions = () => sync.child(folder())[0].session;

  const target = createMemo(() => {
    // For a child session its parent stands in as the route's session: on B, whose parent is A,
    // the resolver is given A. An id that the folder's list lacks is passed on unchanged.
    const shown = sessions().find(({ id }) => id === params.id);
    const left = store.page.lastProjectRoute[worktree];
    // The route is remembered by project, while a project may have several folders. A session left
    // in another folder must not be taken for one of this folder.
    const isLeftHere = left && pathKey(left.directory) === pathKey(folder());
    return resolveTolvoSidebarSessionTarget({
      projectSlug: base64Encode(folder()),
      ...(params.dir && { routeSlug: params.dir }),
      ...(params.id && { routeSessionID: shown?.parentID ?? params.id }),
      ...(isLeftHere && left.id && { rememberedSessionID: left.id }),
    });
  });
  // Handed over as a function, so that tabs and panel can follow a target that changes.
  const key = () => SessionStateKey.from(server.scope(), target().sessionKey);
  const tabs = layout.tabs(key);
  const { reviewPanel } = layout.view(key);

  return {
    sessions,
    sessionID: () => target().sessionID,
    activeTab: () => tabs.active(),
    /** An open view goes by its present name and icon. */
    nameView(tab: string) {
      // Renames only if the view is open under another tab value; a view that isn't open is left
      // alone.
      const open = openTabOfView(tabs.all(), tab);
      if (open && open !== tab) tabs.rename(open, tab);
    },
    async openTab(tab: string) {
      // Read before the await, so the navigation below uses the target of the moment of the call
      // even if the route changes meanwhile.
      const { href, sessionID, routeOwnedByProject } = target();
      const follow = followIntoPanel();
      await tabs.open(tab);
      tabs.setActive(tab);
      if (!reviewPanel.opened()) reviewPanel.open();
      if (!routeOwnedByProject || params.id !== sessionID) navigate(href);
      layout.mobileSidebar.hide();
      announce("tolvo-show-panel");
      follow();
    },
  };
}

export type SidebarTarget = ReturnType<typeof createSidebarTarget>;
