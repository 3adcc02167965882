/*
 * Keeps the stored list of tabs and moves the window when a tab is opened, replaced or closed. The
 * methods alter the list through `change`, which takes a function from the old list to the new
 * one. Where a tab gives way to another, `startTransition` joins the new list and the new route
 * into one update, and a draft's stored data is deleted after that. Session tabs are told apart by
 * `tabKey`, drafts by their id.
 */
import { useLocation, useNavigate } from "@solidjs/router";
import { createEffect, startTransition } from "solid-js";
import { createStore } from "solid-js/store";
import { decode64 } from "../../foundation/base64";
import { usePlatform } from "../../foundation/platform/context";
import { persisted, removePersisted } from "../../foundation/storage/persisted";
import { draftPersistedKeys, Persist } from "../../foundation/storage/targets";
import { createSimpleContext } from "../../kit/context";
import { ServerConnection } from "../../sync/connections/connection";
import { useServer } from "../../sync/connections/context";
import { uuid } from "../../sync/records/identifier";
import {
  type DraftTab,
  isDraft,
  migrateWindowTabs,
  type SessionTab,
  tabHref,
  tabKey,
  type WindowTab,
} from "./window-tabs";

type SessionPlace = Omit<SessionTab, "type">;
type DraftPlace = Omit<DraftTab, "type" | "draftID">;

/** The window's strip of open sessions and drafts, over all its servers. */
export const { provider: TabsProvider, use: useTabs } = createSimpleContext({
  name: "Tabs",
  gate: false,
  init: () => {
    const platform = usePlatform();
    const server = useServer();
    const location = useLocation();
    const navigate = useNavigate();
    const [store, setStore, , ready] = persisted(
      { ...Persist.global("tabs"), migrate: migrateWindowTabs(server.key) },
      createStore<WindowTab[]>([]),
    );
    /** The strip adds the route's session by itself: a tab on its way out must not come back so. */
    const closing = new Set<string>();

    const change = (next: (tabs: readonly WindowTab[]) => readonly WindowTab[]) =>
      setStore((tabs) => next(tabs) as WindowTab[]);

    // The server becomes active before the route changes, so that the page opens on the server its
    // tab belongs to. Without a tab the window goes to the start page.
    function show(tab: WindowTab | undefined) {
      if (tab && tab.server !== server.key) server.setActive(tab.server);
      navigate(tab ? tabHref(tab) : "/");
    }
    function removeDraftData(draftID: string) {
      for (const key of draftPersistedKeys()) {
        removePersisted(Persist.draft(draftID, key), platform);
      }
    }

    // Drops tabs whose server is no longer in the list, but waits for the stored tabs first. The
    // server list is read ahead of `ready`, so the effect runs again when either changes.
    createEffect(() => {
      const listed = new Set(server.list.map(ServerConnection.key));
      if (ready()) change((tabs) => tabs.filter((tab) => listed.has(tab.server)));
    });

    return {
      store,
      ready,
      addSessionTab(place: SessionPlace) {
        const tab: SessionTab = { type: "session", ...place };
        const key = tabKey(tab);
        if (closing.has(key)) return;
        // A tab that is already there gives back the same list: no duplicate, no change of order.
        change((tabs) => (tabs.some((other) => tabKey(other) === key) ? tabs : [...tabs, tab]));
      },
      // The draft must be in the strip; a missing one throws.
      draft(draftID: string): DraftTab {
        const draft = store.find(isDraft(draftID));
        if (!draft) throw new Error(`Draft not found: ${draftID}`);
        return draft;
      },
      newDraft(place: DraftPlace, prompt?: string) {
        const draft: DraftTab = { type: "draft", draftID: uuid(), ...place };
        change((tabs) => [...tabs, draft]);
        // The prompt can be joined with "&" because a draft's address already has a query, its
        // draftId.
        navigate(tabHref(draft) + (prompt ? `&prompt=${encodeURIComponent(prompt)}` : ""));
      },
      updateDraft: (draftID: string, fields: Partial<DraftPlace>) =>
        change((tabs) => tabs.map((tab) => (isDraft(draftID)(tab) ? { ...tab, ...fields } : tab))),
      async promoteDraft(draftID: string, place: SessionPlace) {
        const session: SessionTab = { type: "session", ...place };
        // Looked up before the transition. A draft promoted in the background must not pull the
        // window to its session.
        const shown = location.pathname === "/new-session" && location.query.draftId === draftID;
        await startTransition(() => {
          // Swapped in place, so the tab keeps its position in the strip.
          change((tabs) => tabs.map((tab) => (isDraft(draftID)(tab) ? session : tab)));
          if (shown) show(session);
        });
        // The page may still use the draft's data until the transition is over.
        removeDraftData(draftID);
      },
      async removeTab(index: number) {
        const tab = store[index];
        if (!tab) return;
        const key = tabKey(tab);
        // Chosen while the tab is still listed: the right neighbour, else the left one. In A, B, C
        // closing B leads to C and closing C to B; the only tab leads to the start page.
        const neighbour = store[index + 1] ?? store[index - 1];
        closing.add(key);
        await startTransition(() => {
          change((tabs) => tabs.toSpliced(index, 1));
          show(neighbour);
        });
        closing.delete(key);
        if (tab.type === "draft") removeDraftData(tab.draftID);
      },
      // Draft data goes first, while the tabs that name the drafts can still be walked.
      removeServer(key: string) {
        for (const tab of store) {
          if (tab.server === key && tab.type === "draft") removeDraftData(tab.draftID);
        }
        change((tabs) => tabs.filter((tab) => tab.server !== key));
        if (key === server.key) navigate("/");
      },
      // The input names no server, so it is taken to mean the active one; tabs of other servers
      // stay even with the same session id.
      async removeSessions(input: { directory: string; sessionIDs: readonly string[] }) {
        const isOwn = (tab: WindowTab) => tab.type === "session" && tab.server === server.key;
        const isRemoved = (tab: WindowTab) =>
          tab.type === "session" &&
          isOwn(tab) &&
          input.sessionIDs.includes(tab.sessionId) &&
          decode64(tab.dirBase64) === input.directory;
        const stays = (tab: WindowTab) => isOwn(tab) && !isRemoved(tab);
        // When the window shows none of these sessions, `place` is -1 and `current` is undefined,
        // so the window stays where it is and `next` goes unused.
        const place = store.findIndex((tab) => isOwn(tab) && tabHref(tab) === location.pathname);
        const current = store[place];
        // Looks to the right first, then for the nearest on the left, passing over drafts and
        // other servers' tabs. In A, B, C, D with B shown and B and C removed, D is next; if D
        // goes too, it is A.
        const next = store.slice(place).find(stays) ?? store.slice(0, place).findLast(stays);
        await startTransition(() => {
          change((tabs) => tabs.filter((tab) => !isRemoved(tab)));
          if (current && isRemoved(current)) show(next);
        });
      },
    };
  },
});
