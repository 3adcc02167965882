/*
 * Gives the window an SDK and a sync root for the server that was current when the SDK's provider
 * was set up. The root works through that SDK and turns what it hears about the books and views
 * into announcements for the window's screens. The SDK's provider therefore has to stand around
 * GlobalSyncProvider, and the one of the server bundles around both.
 */
import { useQueryClient } from "@tanstack/solid-query";
import { createContext, type ParentProps, untrack, useContext } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { announce } from "../../foundation/window-events";
import { createSimpleContext } from "../../kit/context";
import { useServer } from "../connections/context";
import { isOwnNews } from "../events/own-changes";
import { createSyncRoot, type SyncRoot } from "../root/sync-root";
import { useGlobal } from "./global";
import { createServerSdkContext, type ServerSdk } from "./server-sdk";

/** The window's active server; its events come over the connection that its bundle has open. */
export const { provider: GlobalSDKProvider, use: useGlobalSDK } = createSimpleContext({
  name: "GlobalSDK",
  init: (): ServerSdk => {
    const server = useServer();
    const { createServerCtx } = useGlobal();
    const { t } = useLanguage();
    // Read once and untracked: if another server becomes current, this SDK stays with the earlier
    // one until its provider is mounted again.
    const connection = untrack(() => server.current);
    if (!connection) throw new Error(t("error.globalSDK.noServerAvailable"));
    return createServerSdkContext(connection, "local", createServerCtx(connection).sdk.event);
  },
});

/** The root of the window: it alone tells the accounting screens that the books changed. */
function createGlobalSync(): SyncRoot {
  const { t } = useLanguage();
  return createSyncRoot({
    kind: {
      name: "GlobalSync",
      scope: "local",
      holdsConversations: false,
      alwaysMcp: true,
      reloadsAfterRunning: false,
      sessionsKey: loadSessionsQueryKey,
      // The `changes` only serve to decide whether the news counts as the window's own and is
      // dropped; listeners get the other fields without them.
      onDbChanged({ changes, ...news }) {
        if (!isOwnNews(changes)) announce("tolvo-db-changed", news);
      },
      // What was missed can't be told, so the announcement carries no details, and a listener that
      // filters by a field such as `tool` finds it undefined.
      onNewsMissed: () => announce("tolvo-db-changed", {}),
      onAnalyticsChanged: (change) => announce("tolvo-views-changed", change),
    },
    access: useGlobalSDK(),
    queryClient: useQueryClient(),
    translate: t,
  });
}

/** Watched by screens that show a folder's session list loading. */
const loadSessionsQueryKey = (directory: string) => [directory, "loadSessions"] as const;

/**
 * There is no default value, so a lookup outside the provider gives undefined, which useGlobalSync
 * turns into an error.
 */
const GlobalSyncContext = createContext<SyncRoot>();

export function GlobalSyncProvider(props: ParentProps) {
  // The root is made once per mounted provider, and all readers below it share that one.
  const sync = createGlobalSync();
  return <GlobalSyncContext.Provider value={sync}>{props.children}</GlobalSyncContext.Provider>;
}

export function useGlobalSync(): SyncRoot {
  const sync = useContext(GlobalSyncContext);
  if (!sync) throw new Error("useGlobalSync must be used within GlobalSyncProvider");
  return sync;
}
