import type { QueryClient } from "@tanstack/solid-query";
import { createSignal, untrack } from "solid-js";
import { createStore, produce, reconcile, unwrap } from "solid-js/store";
import type { Project, Todo } from "../../../platform/agent-server/client";
import { noProviders } from "../requests/provider-list";
import { noPath, type ServerGlobalStore } from "../stores/global-store";
import { observeQuery } from "../stores/observe-query";
import { bootstrapGlobal } from "./bootstrap";
import type { QueryOptionsApi } from "./queries";

/** The store of what a server holds for all folders, and its loading. */
export function createServerStore(queryClient: QueryClient, queryOptions: QueryOptionsApi) {
  // Stays 0 until the first load has ended, which ready reads as false.
  const [loadedAt, setLoadedAt] = createSignal(0);
  const config = observeQuery(queryClient, queryOptions.globalConfig);
  const provider = observeQuery(queryClient, () => queryOptions.providers(null));
  const path = observeQuery(queryClient, () => queryOptions.path(null));

  const [store, setStore] = createStore<ServerGlobalStore>({
    get ready() {
      return loadedAt() > 0;
    },
    project: [],
    session_todo: {},
    provider_auth: {},
    get path() {
      return path().data ?? noPath;
    },
    get provider() {
      return provider().data ?? noProviders;
    },
    get config() {
      return config().data ?? {};
    },
  });

  // Matched by id, so a project that did not change keeps its object and only real differences
  // notify screens.
  const setProjects = (projects: readonly Project[]) =>
    setStore("project", reconcile([...projects], { key: "id" }));

  let loading = Promise.resolve();

  return {
    store,
    setStore,
    setProjects,
    setSessionTodo(sessionID: string, todos?: readonly Todo[]) {
      if (todos) setStore("session_todo", sessionID, reconcile([...todos], { key: "id" }));
      else if (unwrap(store).session_todo[sessionID]) {
        // Reached only when the session has an entry, so clearing it a second time writes nothing.
        setStore(
          "session_todo",
          produce((all) => void delete all[sessionID]),
        );
      }
    },
    /** One load after the other: a running one may not know what has changed since. */
    load(): Promise<void> {
      loading = loading
        .then(() => bootstrapGlobal({ queryOptions, queryClient, setProjects }))
        .then(() => void setLoadedAt(Date.now()));
      return loading;
    },
    // Untracked, so an effect that asks for the time does not run again after each load.
    loadedAt: () => untrack(loadedAt),
  };
}

export type ServerStore = ReturnType<typeof createServerStore>;
