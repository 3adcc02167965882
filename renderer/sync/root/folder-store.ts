/*
 * Builds the reactive store of one folder out of three sources. Small values come from storage and
 * are seeded at creation or once storage is ready; path, providers, MCP and language servers are
 * getters over cached queries; the rest starts empty for others to write through the handle. Two
 * signals, `isUsed` and `mcpEnabled`, decide when the queries may ask. It must be created under a
 * reactive owner, which ends its effects.
 */
import type { QueryClient } from "@tanstack/solid-query";
import { createEffect, createSignal, untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import type { ProviderList } from "../requests/provider-list";
import type {
  DirectoryHandle,
  DirectoryStore,
  ProjectMeta,
  VcsInfo,
} from "../stores/directory-store";
import { noPath } from "../stores/global-store";
import { observeQuery } from "../stores/observe-query";
import type { QueryOptionsApi } from "./queries";

export interface FolderStoreInput {
  readonly scope: string;
  readonly queryOptions: QueryOptionsApi;
  readonly queryClient: QueryClient;
  /** Serves folders whose own list of providers is empty. */
  readonly provider: () => ProviderList;
}

export interface FolderStore {
  readonly handle: DirectoryHandle;
  /** Keeps small values of the folder beyond this run. */
  readonly save: (values: { vcs?: VcsInfo; project?: ProjectMeta; icon?: string }) => void;
  /** Begins to load; folders that are only listed have nothing to load. */
  readonly use: () => void;
  readonly switchMcp: (on: boolean) => void;
}

/** A folder's store before anything is loaded, but for what an earlier run has kept. */
export function createFolderStore(directory: string, input: FolderStoreInput): FolderStore {
  const { scope, queryOptions, queryClient } = input;

  // Ties one named value to storage for this server and folder. Its `get` is untracked, so effects
  // below rerun when `ready` changes and not on every save.
  function remember<Value>(name: string) {
    const target = Persist.serverWorkspace(scope, directory, name, [`${name}.v1`]);
    const [state, setState, , ready] = persisted(target, createStore<{ value?: Value }>({}));
    return {
      get: () => untrack(() => state.value),
      set: (value: Value | undefined) => setState({ value } as { value?: Value }),
      ready,
    };
  }
  const vcs = remember<VcsInfo>("vcs");
  const project = remember<ProjectMeta>("project");
  const icon = remember<string>("icon");

  // Goes from false to true once and never back; `switchMcp` can turn its own signal both ways.
  const [isUsed, setUsed] = createSignal(false);
  const [mcpEnabled, switchMcp] = createSignal(false);
  const path = observeQuery(queryClient, () => ({
    ...queryOptions.path(directory),
    enabled: isUsed(),
  }));
  const provider = observeQuery(queryClient, () => ({
    ...queryOptions.providers(directory),
    enabled: isUsed(),
  }));
  const mcp = observeQuery(queryClient, () => ({
    ...queryOptions.mcp(directory),
    enabled: mcpEnabled(),
  }));
  // Needs no switch, because this query answers with an empty list without asking the server.
  const lsp = observeQuery(queryClient, () => queryOptions.lsp(directory));

  const [store, setStore]: DirectoryHandle = createStore<DirectoryStore>({
    project: "",
    projectMeta: project.get(),
    icon: icon.get(),
    // Being getters, these fields follow the query cache by themselves; a new answer shows without
    // any write to the store.
    get provider_ready() {
      return !provider().isPending;
    },
    get provider() {
      // An answer with no providers counts as none, so the shared list stands in for it, as it
      // does while the answer is pending.
      const own = provider().data;
      return own && own.all.size > 0 ? own : input.provider();
    },
    config: {},
    get path() {
      // Until the server answers, the folder itself stands as its directory and the other fields
      // are those of noPath.
      return path().data ?? { ...noPath, directory };
    },
    status: "loading",
    agent: [],
    command: [],
    session: [],
    sessionTotal: 0,
    session_status: {},
    // Reads through `this`, so it must be called on the store. A session without a status counts
    // as not working.
    session_working(sessionID): boolean {
      const status = this.session_status[sessionID];
      return status !== undefined && status.type !== "idle";
    },
    session_diff: {},
    todo: {},
    permission: {},
    question: {},
    get mcp_ready() {
      // Uses isLoading, not isPending: a query that is switched off is pending but not loading, so
      // a folder with MCP off counts as ready.
      return !mcp().isLoading;
    },
    get mcp() {
      return mcp().data ?? {};
    },
    get lsp_ready() {
      return !lsp().isPending;
    },
    get lsp() {
      return lsp().data ?? [];
    },
    vcs: vcs.get(),
    limit: 5,
    message: {},
    part: {},
    part_text_accum_delta: {},
  });

  /** What storage answers late still seeds a field that nothing else has filled. */
  function seedLate(field: "projectMeta" | "icon", kept: typeof project | typeof icon) {
    // Remembers the value at creation. If the field differs by the time storage is ready, someone
    // has set it meanwhile, and that newer value stays.
    const first = untrack(() => store[field]);
    createEffect(() => {
      if (kept.ready() && untrack(() => store[field]) === first) setStore({ [field]: kept.get() });
    });
  }
  seedLate("projectMeta", project);
  seedLate("icon", icon);
  createEffect(() => {
    // Only a saved value that names a branch is used, and only while the store has none, so it
    // cannot replace what the server told first.
    const kept = vcs.ready() ? vcs.get() : undefined;
    if (kept?.branch && !untrack(() => store.vcs)) setStore("vcs", kept);
  });

  return {
    handle: [store, setStore],
    save(values) {
      if (values.vcs) vcs.set(values.vcs);
      if (values.project) project.set(values.project);
      // Asks whether the key is present, not whether it has a value: an icon of undefined clears
      // the saved one, while leaving the key out keeps it.
      if ("icon" in values) icon.set(values.icon);
    },
    use: () => void setUsed(true),
    switchMcp,
  };
}
