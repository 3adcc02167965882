/*
 * Puts together what one server needs: a query cache, the SDK, the stores that mirror it and its
 * project list. The order follows from the dependencies: the sync root works through the SDK, and
 * the project list takes folder stores and known projects from the sync. The platform is looked up
 * from context on the way, so this has to run under an owner that provides it.
 */
import { QueryClient } from "@tanstack/solid-query";
import { usePlatform } from "../../foundation/platform/context";
import { pathKey } from "../../foundation/storage/keys";
import type { Translate } from "../../i18n/template";
import { ServerConnection } from "../connections/connection";
import type { ServerProjects } from "../connections/server-projects";
import { companyNameOf } from "../requests/company-name";
import { createSyncRoot } from "../root/sync-root";
import { createDirectorySync } from "../sessions/directory-sync";
import type { ServerNews } from "../stores/global-events";
import { createRefCountMap } from "./keyed";
import { createProjectList } from "./project-list";
import { createServerSdkContext, type ServerSdk } from "./server-sdk";

/** The root of a listed server, with the folders that screens work in. */
function createServerSyncContext(input: {
  sdk: ServerSdk;
  news: ServerNews;
  queryClient: QueryClient;
  translate: Translate;
}) {
  const { sdk, ...rest } = input;
  const platform = usePlatform();
  const nameOf = (directory: string) => companyNameOf(platform, directory);
  const root = createSyncRoot({ access: sdk, nameOf, ...rest });
  // Folders are shared by their pathKey, so two spellings that give the same key get one context,
  // made with the spelling that came first. When the last scope that uses it ends, that key goes
  // to disableMcp, not the directory as it was written.
  const createDirSyncContext = createRefCountMap(
    (directory: string) =>
      createDirectorySync(directory, {
        scope: root.scope,
        data: root.data,
        child: root.child,
        client: root.client,
        events: sdk.event,
        read: root.read,
        loadedSessions: root.loadedSessions,
        setSessionTodo: root.todo.set,
        toggleMcp: root.toggleMcp,
      }),
    (key) => root.disableMcp(String(key)),
    pathKey,
  );
  return {
    ...root,
    // Copied with the others it would stay false for ever.
    get ready() {
      return root.ready;
    },
    createDirSyncContext,
    mcp: { toggle: root.toggleMcp },
  };
}

/** Everything of one listed server; it lives while the server is listed. */
export function createServerCtx(
  connection: ServerConnection,
  scope: string,
  projects: ServerProjects,
  news: ServerNews,
  translate: Translate,
) {
  // With these off, coming back to a screen or window leaves cached data as it is, even when
  // stale, until something invalidates or refetches it. A query without data still loads when it
  // is mounted.
  const queryClient = new QueryClient({
    defaultOptions: {
      queries: { refetchOnReconnect: false, refetchOnMount: false, refetchOnWindowFocus: false },
    },
  });
  const sdk = createServerSdkContext(connection, scope);
  const sync = createServerSyncContext({ sdk, news, queryClient, translate });

  // In `projects`, the spread has to come first: `list` then replaces the plain accessor with the
  // one that adds what the server knows, and the other members pass through.
  return {
    queryClient,
    sdk,
    sync,
    isLocal: ServerConnection.local(connection),
    projects: { ...projects, list: createProjectList(projects.list, sync) },
  };
}

export type ServerBundle = ReturnType<typeof createServerCtx>;
