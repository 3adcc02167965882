/*
 * Describes the server's answers as query options, so that a bootstrap, a store and a screen
 * asking for the same thing share one cache entry. Keys begin with the scope, which keeps the
 * answers of different servers apart, and those for a folder go on with its name. The load
 * functions also bring answers into shape, so what lies in the cache is already sorted, filtered
 * or normalized where that is needed.
 */
import type { QueryObserverOptions } from "@tanstack/solid-query";
import type {
  Agent,
  Config,
  FerrolinClient,
  McpStatus,
  PathInfo,
  Project,
} from "../../../platform/agent-server/client";
import { isRecord } from "../../foundation/values";
import { sortById } from "../records/sorted";
import { normalizeProviderList, type ProviderList } from "../requests/provider-list";
import { retry } from "../requests/retry";

/** Test projects of older releases, which no screen should list. */
const TEST_PROJECT = "ferrolin-test";

/**
 * Typed as unknown so that `includes` accepts a value not yet checked.
 */
const modes: readonly unknown[] = ["subagent", "primary", "all"];

function isAgent(value: unknown): value is Agent {
  return isRecord(value) && typeof value.name === "string" && modes.includes(value.mode);
}

/**
 * Takes a single agent, an array or a record of agents. The single one is tested first, as
 * Object.values would take it apart. From a record with one agent and a number, only the agent
 * remains; null or a string gives an empty list.
 */
function normalizeAgentList(value: unknown): Agent[] {
  if (isAgent(value)) return [value];
  if (typeof value !== "object" || value === null) return [];
  return Object.values(value).filter(isAgent);
}

type Throwing = FerrolinClient<true>;

/**
 * Makes key and function required, which the library leaves optional, so callers can pass these
 * options straight to fetchQuery.
 */
interface Query<Data> extends QueryObserverOptions<Data> {
  readonly queryKey: readonly unknown[];
  readonly queryFn: () => Promise<Data>;
}

/** What the stores, the bootstraps and the screens load, each answer shared under its key. */
export function makeQueryOptionsApi(
  scope: string,
  server: Throwing,
  sdkFor: (directory: string) => Throwing,
) {
  // A null directory means the server as a whole. It also stands in the key, so that answer never
  // mixes with a folder's.
  const client = (directory: string | null) => (directory === null ? server : sdkFor(directory));
  // The query's own retries are off because most loads wrap themselves in `retry`; both together
  // would multiply the attempts.
  const options = <Data>(key: readonly unknown[], load: () => Promise<Data>): Query<Data> => ({
    queryKey: [scope, ...key],
    queryFn: load,
    retry: false,
    // Events tell what changes: coming back to the window is no reason to ask for every folder again.
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  });

  return {
    globalConfig: () =>
      options<Config>(["config"], () => retry(async () => (await server.global.config.get()).data)),
    projects: () =>
      options<Project[]>(["project"], () =>
        retry(async () => {
          const { data } = await server.project.list();
          // Projects without a folder are left out too, as there is nothing to open.
          return sortById(data).filter(
            ({ worktree }) => worktree && !worktree.includes(TEST_PROJECT),
          );
        }),
      ),
    providers: (directory: string | null) =>
      options<ProviderList>([directory, "providers"], () =>
        retry(async () => normalizeProviderList((await client(directory).provider.list()).data)),
      ),
    path: (directory: string | null) =>
      options<PathInfo>([directory, "path"], () =>
        retry(async () => (await client(directory).path.get()).data),
      ),
    agents: (directory: string) =>
      options<Agent[]>([directory, "agents"], () =>
        retry(async () => normalizeAgentList((await client(directory).app.agents()).data)),
      ),
    // Not wrapped in `retry`: a failure shows after a single attempt. An answer without data
    // becomes an empty record.
    mcp: (directory: string) =>
      options<Record<string, McpStatus>>(
        [directory, "mcp"],
        async () => (await client(directory).mcp.status()).data ?? {},
      ),
    /** This server follows no language servers. */
    lsp: (directory: string) => options<never[]>([directory, "lsp"], async () => []),
    /** Watched by screens that show a session list loading. */
    sessions: (directory: string) => ({ queryKey: [scope, directory, "loadSessions"] }),
  };
}

/**
 * Derived from the function, so a new query is known to all users of the type without a second
 * declaration.
 */
export type QueryOptionsApi = ReturnType<typeof makeQueryOptionsApi>;
