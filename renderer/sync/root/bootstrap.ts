/*
 * Fetches the server-wide answers through the query cache and fills a folder's store from requests
 * that run side by side. For a folder, what the global store already knows is written at once; the
 * loads from directoryLoads start after afterPaint. Sessions' status, version control and open
 * requests go through `read`, which plays the events that came meanwhile over the answer. The
 * status of a new folder goes from loading to partial, and to complete once none of the listed
 * loads has failed.
 */
import type { QueryClient } from "@tanstack/solid-query";
import { batch } from "solid-js";
import { reconcile, unwrap } from "solid-js/store";
import type { FerrolinClient, Project } from "../../../platform/agent-server/client";
import { groupBy } from "../../foundation/values";
import { searchById, sortById } from "../records/sorted";
import { retry } from "../requests/retry";
import { isNotFound } from "../requests/server-error";
import type { DirectoryEventTarget } from "../stores/directory-events";
import type { ServerGlobalStore } from "../stores/global-store";
import { mergeSession } from "../stores/session-list";
import { afterPaint } from "./after-paint";
import type { ReadAnswer } from "./answers";
import type { QueryOptionsApi } from "./queries";

/** Loads what a server holds for all folders; what fails keeps its last answer. */
export async function bootstrapGlobal(input: {
  queryOptions: QueryOptionsApi;
  queryClient: QueryClient;
  setProjects: (projects: Project[]) => void;
}): Promise<void> {
  const { queryOptions, queryClient, setProjects } = input;
  // With no stale time, fetchQuery asks the server even when the cache holds an answer.
  const fresh = { staleTime: 0 };
  // One failure neither stops the others nor rejects the result, so a caller learns nothing of it
  // here. The projects are handed on only when their own request succeeds.
  await Promise.allSettled([
    queryClient.fetchQuery({ ...queryOptions.globalConfig(), ...fresh }),
    queryClient.fetchQuery({ ...queryOptions.providers(null), ...fresh }),
    queryClient.fetchQuery({ ...queryOptions.path(null), ...fresh }),
    queryClient.fetchQuery({ ...queryOptions.projects(), ...fresh }).then(setProjects),
  ]);
}

/** The project whose folder this is, or that keeps it as a further one. */
const projectID = (directory: string, projects: readonly Project[]): string | undefined =>
  projects.find(
    (project) => project.worktree === directory || project.sandboxes?.includes(directory),
  )?.id;

interface SessionRequest {
  readonly id: string;
  readonly sessionID: string;
}

/**
 * A request without an id or a session has no place in the store, which files requests by session
 * and reconciles them by id, so it is dropped.
 */
const groupBySession = (requests: readonly SessionRequest[]) =>
  groupBy(
    requests.filter(({ id, sessionID }) => id && sessionID),
    ({ sessionID }) => sessionID,
  );

type Folder = Pick<DirectoryEventTarget, "directory" | "store" | "setStore" | "saveVcs">;

interface DirectoryBootstrap extends Folder {
  readonly mcp: boolean;
  readonly global: Pick<ServerGlobalStore, "config" | "path" | "project" | "provider">;
  readonly sdk: FerrolinClient<true>;
  readonly loadSessions: (directory: string) => Promise<void>;
  readonly read: ReadAnswer;
  readonly reportFailure: (error: unknown) => void;
  readonly queryOptions: QueryOptionsApi;
  readonly queryClient: QueryClient;
}

/** Loads that write into the store; each runs by itself and may fail by itself. */
function directoryLoads(input: DirectoryBootstrap, seeded: { project: boolean; path: boolean }) {
  const { directory, mcp, global, sdk, store, setStore, read, queryOptions, queryClient } = input;

  /** Sessions that wait for an answer belong in the list, however old they are. */
  async function listWaiting(ids: Iterable<string>) {
    // Unwrapping reads the list without tracking it. Only sessions not yet listed are asked for,
    // one request each.
    const missing = [...ids].filter((id) => !searchById(unwrap(store).session, id).found);
    await Promise.all(
      missing.map((sessionID) =>
        read(
          directory,
          "session.",
          () => retry(() => sdk.session.get({ sessionID })),
          ({ data }) => mergeSession(input, data),
        ).catch((error: unknown) => {
          // A session that is gone by now is passed over. Any other error rejects the whole list,
          // and with it the load of requests that waited for it, so none of those requests is
          // written.
          if (!isNotFound(error)) throw error;
        }),
      ),
    );
  }

  const loadRequests = (
    kind: "permission" | "question",
    list: () => Promise<readonly SessionRequest[]>,
  ) =>
    read(
      directory,
      `${kind}.`,
      async () => {
        const grouped = groupBySession(await retry(list));
        // This is part of asking, not of showing: the sessions are merged into the list before
        // their requests appear in the store. It also means that events of this kind are still
        // collected while the sessions load.
        await listWaiting(grouped.keys());
        return grouped;
      },
      (grouped) => {
        const write = setStore as (...change: unknown[]) => void;
        // Sessions known to the store are visited along with those in the answer, so that requests
        // settled meanwhile disappear. With s1 and s2 in the store and s2 and s3 in the answer, s1
        // gets an empty list, s2 is reconciled by id and s3 is added.
        for (const sessionID of new Set([...Object.keys(unwrap(store)[kind]), ...grouped.keys()])) {
          write(kind, sessionID, reconcile(sortById(grouped.get(sessionID) ?? []), { key: "id" }));
        }
      },
    );

  // These are functions, not promises: nothing is asked until the caller runs them, and one that
  // rejects leaves the others running.
  return [
    () => input.loadSessions(directory),
    async () =>
      setStore("agent", await queryClient.ensureQueryData(queryOptions.agents(directory))),
    async () => setStore("config", reconcile((await retry(() => sdk.config.get())).data)),
    () =>
      read(
        directory,
        "session.",
        () => retry(() => sdk.session.status()),
        // A server that started anew no longer names what it worked on before.
        ({ data }) => setStore("session_status", reconcile(data)),
      ),
    async () => {
      // Asked only when the known projects did not name one for this folder.
      if (!seeded.project) setStore("project", (await retry(() => sdk.project.current())).data.id);
    },
    async () => {
      if (seeded.path) return;
      const path = await queryClient.ensureQueryData(queryOptions.path(directory));
      // The server may name the folder differently from the caller, so the project is looked up by
      // the name in its answer. A match replaces an id written earlier; without a match that id
      // stays.
      const project = projectID(path.directory || directory, global.project);
      if (project) setStore("project", project);
    },
    () =>
      read(
        directory,
        "vcs.",
        () => retry(() => sdk.vcs.get()),
        ({ data }) => {
          // Without data, both the store and the saved copy keep what they had.
          if (!data) return;
          setStore("vcs", reconcile(data));
          input.saveVcs(data);
        },
      ),
    async () => {
      // Commands are asked for only with MCP on; an answer without data empties the list.
      if (mcp) setStore("command", (await retry(() => sdk.command.list())).data ?? []);
    },
    () => loadRequests("permission", async () => (await sdk.permission.list()).data),
    () => loadRequests("question", async () => (await sdk.question.list()).data),
    async () => {
      // Nothing is written to the store here: its `mcp` field reads the query's cache, which this
      // request renews.
      if (mcp) await queryClient.fetchQuery({ ...queryOptions.mcp(directory), staleTime: 0 });
    },
  ];
}

/** Seeds a folder's store at once from what is known, then loads the rest in the background. */
export function bootstrapDirectory(input: DirectoryBootstrap): void {
  const { directory, global, store, setStore, reportFailure, queryOptions, queryClient } = input;
  // Taken before the status changes below. A folder that was complete stays so during a reload,
  // even if that reload fails.
  const wasLoading = store.status !== "complete";
  const project = projectID(directory, global.project);
  // The path counts as known only when the global path is this very folder; otherwise
  // directoryLoads asks for it and may correct the project.
  const seeded = { project: project !== undefined, path: global.path.directory === directory };

  batch(() => {
    if (project) setStore("project", project);
    if (Object.keys(store.config).length === 0 && Object.keys(global.config).length > 0) {
      // The clone keeps the two stores from sharing objects, since later changes to the folder's
      // config would otherwise alter the global one as well. An already filled config is left for
      // the request to renew.
      setStore("config", reconcile(structuredClone(unwrap(global.config))));
    }
    if (wasLoading) setStore("status", "partial");
  });

  // The caller does not wait for this part; failures reach it through reportFailure.
  void (async () => {
    await afterPaint();
    // This request stands outside the list of loads: its failure is reported but does not keep the
    // folder from becoming complete.
    queryClient
      .fetchQuery({ ...queryOptions.providers(directory), staleTime: 0 })
      .catch(reportFailure);
    const loads = directoryLoads(input, seeded).map((load) => load());
    // All loads are awaited, then only the first failure in list order is reported. A new folder
    // stays partial in that case, and a later bootstrap without failures can still complete it.
    const [failed] = (await Promise.allSettled(loads)).filter(
      (outcome) => outcome.status === "rejected",
    );
    if (failed) {
      console.error("Failed to finish bootstrap instance", failed.reason);
      reportFailure(failed.reason);
    } else if (wasLoading) {
      setStore("status", "complete");
    }
  })();
}
