import { useDatabase } from "../../data/context";
import { analyticsFromTab, docFromTab, openTabOfView } from "../../data/tabs";
import { leadToPlace } from "../../document/asked-place";
import { followIntoPanel } from "../../layout/panel-focus";
import { useFile } from "../../state/files/context";
import { CODE_MODE, canonicalTab } from "../../state/tabs/session-tabs";
import type { Panes } from "../panes";
import type { ShownSession } from "../shown-session";
import type { HandToParent } from "./parent-session";
import { tabOfPiece } from "./piece-address";

/** Opens tabs in the side panel; for a sub-agent's session, in that of its parent. */
export function createTabOpeners(shown: ShownSession, panes: Panes, handToParent: HandToParent) {
  const database = useDatabase();
  const file = useFile();

  /** Where the tab's file is; the source of a view has a tab of its own. */
  const addressOf = (tab: string) =>
    docFromTab(tab)?.url ?? (tab.endsWith(CODE_MODE) ? undefined : file.pathFromTab(tab));

  function openTab(asked: string) {
    if (handToParent({ type: "tab", tab: asked })) return;
    const tab = canonicalTab(file, asked);
    const former = openTabOfView(shown.tabs().all(), tab);
    if (former) shown.tabs().rename(former, tab);
    const address = addressOf(tab);
    // A piece has one tab, whatever it was called when it was opened.
    const open =
      address &&
      shown
        .tabs()
        .all()
        .find((other) => addressOf(other) === address);
    const follow = followIntoPanel();
    void shown.tabs().open(open || tab);
    panes.openPanel();
    follow();
  }

  async function openPiece(docId: string, section?: string, movement?: string) {
    if (handToParent({ type: "document", docID: docId, ...(section && { section }) })) return;
    const session = shown.sessionKey();
    const follow = followIntoPanel();
    await database.loadDocument(docId);
    const isOpen = (path: string) =>
      shown
        .tabs()
        .all()
        .some((tab) => addressOf(tab) === path);
    const tab = await tabOfPiece(database, docId, isOpen);
    // Whoever went on to another session doesn't want it there.
    if (shown.sessionKey() !== session) return;
    openTab(tab);
    follow();
    if (section) leadToPlace({ docId, section, movement });
  }

  /** Events name a view by its whole path, tabs by the one below the company's folder. */
  function closeView(path: string) {
    for (const tab of shown.tabs().all()) {
      const open = analyticsFromTab(tab)?.path;
      if (open && (path === open || path.endsWith(`/${open}`))) shown.tabs().close(tab);
    }
  }

  return { openTab, openPiece, closeView };
}

export type TabOpeners = ReturnType<typeof createTabOpeners>;
