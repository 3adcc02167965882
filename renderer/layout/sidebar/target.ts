import { useNavigate, useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { openTabOfView } from "../../data/tabs";
import { base64Encode } from "../../foundation/base64";
import { SessionStateKey } from "../../foundation/storage/keys";
import { useLayout } from "../../state/layout/context";
import { resolveTolvoSidebarSessionTarget } from "../../state/sessions/remembered-routes";
import { useServer } from "../../sync/connections/context";
import type { DirectoryReader } from "../../sync/stores/directory-store";
import { followIntoPanel } from "../panel-focus";
import { useShell } from "../shell";

/** The session in which the sidebar opens what is chosen: the shown one, else the one left last. */
export function createSidebarTarget(worktree: string, folder: DirectoryReader) {
  const params = useParams<{ dir?: string; id?: string }>();
  const navigate = useNavigate();
  const layout = useLayout();
  const server = useServer();
  const { store } = useShell();
  const slug = base64Encode(worktree);

  const target = createMemo(() => {
    const shown = folder.session.find(({ id }) => id === params.id);
    return resolveTolvoSidebarSessionTarget({
      projectSlug: slug,
      ...(params.dir && { routeSlug: params.dir }),
      ...(params.id && { routeSessionID: shown?.parentID ?? params.id }),
      ...(store.page.lastProjectRoute[worktree]?.id && {
        rememberedSessionID: store.page.lastProjectRoute[worktree]?.id,
      }),
    });
  });
  const key = () => SessionStateKey.from(server.scope(), target().sessionKey);
  const tabs = layout.tabs(key);
  const { reviewPanel } = layout.view(key);

  return {
    slug,
    sessionID: () => target().sessionID,
    activeTab: () => tabs.active(),
    /** An open view goes by its present name and icon. */
    nameView(tab: string) {
      const open = openTabOfView(tabs.all(), tab);
      if (open && open !== tab) tabs.rename(open, tab);
    },
    async openTab(tab: string) {
      const { href, sessionID } = target();
      const follow = followIntoPanel();
      await tabs.open(tab);
      tabs.setActive(tab);
      if (!reviewPanel.opened()) reviewPanel.open();
      if (params.dir !== slug || params.id !== sessionID) navigate(href);
      layout.mobileSidebar.hide();
      follow();
    },
  };
}

export type SidebarTarget = ReturnType<typeof createSidebarTarget>;
