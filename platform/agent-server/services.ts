/*
 * Builds the parts of the server from the environment and connects them. Changes go out through
 * one event hub, whose `publish` is handed to the parts that have news, and shared lookups such as
 * the configuration are passed as functions, so that each use asks for the current value.
 * Conversations that an earlier run left open are recovered before the services are returned.
 * Closing goes the other way: the agent first, then tool servers and watcher, then events, and the
 * database last.
 */
import { join } from "node:path";
import { type AgentRuntime, createAgent } from "./agent";
import { Configuration } from "./config";
import { type Environment, type Homes, homes } from "./environment";
import { EventHub } from "./event-hub";
import { FolderWatcher } from "./folder-watcher";
import { type Log, openLog } from "./log";
import { createProviders, type Providers } from "./providers";
import { SessionStatuses } from "./session-statuses";
import { ConversationStore } from "./store/conversations";
import { closeDatabase, openDatabase } from "./store/database";
import { Projects } from "./store/projects";
import { Accounting } from "./tool-servers/accounting";
import { AgentTools } from "./tool-servers/agent-tools";
import { BookChanges } from "./tool-servers/book-changes";
import { ToolServerPool } from "./tool-servers/pool";
import { openGit } from "./workspaces/git";
import { Workspaces } from "./workspaces/workspaces";

/** All that the server consists of, without its way to the outside. */
export interface Services {
  readonly homes: Homes;
  readonly log: Log;
  readonly events: EventHub;
  readonly projects: Projects;
  readonly workspaces: Workspaces;
  readonly conversations: ConversationStore;
  readonly statuses: SessionStatuses;
  /** Absent where folders aren't to be watched. */
  readonly folders: FolderWatcher | undefined;
  readonly configuration: Configuration;
  readonly toolServers: ToolServerPool;
  readonly accounting: Accounting;
  readonly agent: AgentRuntime;
  readonly providers: Providers;
  close(): Promise<void>;
}

/** What one step of the closing may take; the whole server has five seconds. */
const stepLimit = 2200;

export function openServices(env: Environment): Services {
  const places = homes(env);
  const log = openLog(join(places.data, "log"));
  const database = openDatabase({
    path: env.FERROLIN_DB === ":memory:" ? ":memory:" : join(places.data, "ferrolin.db"),
    // `parentPort` exists only in a utility process of Electron; started otherwise, the server
    // drops the progress.
    onProgress: (progress) => process.parentPort?.postMessage({ type: "sqlite", progress }),
    onSetAside: (path) => log.info("database set aside", { path }),
    isReturn: env.TOLVO_RETURNED === "1",
  });
  // An empty variable counts as unset, here and for the other optional paths.
  const data = env.TOLVO_DATA_DIR || undefined;

  const events = new EventHub();
  const { publish } = events;
  const conversations = new ConversationStore(database, publish);
  // Projects find out that a folder has moved, while the conversations own the sessions in it, so
  // the move is handed over through this callback.
  const projects = new Projects(database, publish, {
    conversations: (from, to) => conversations.moveSessions(from, to),
    failure: (error) => log.failure("moved folder", error),
  });
  const root = (directory: string) => projects.root(directory);
  const session = (id: string) => conversations.session(id);
  const statuses = new SessionStatuses(session, publish);
  const configuration = new Configuration({
    shipped: env.FERROLIN_CONFIG_DIR || undefined,
    stored: join(places.config, "ferrolin.json"),
    data,
    root,
  });
  const config = () => configuration.config();
  const providers = createProviders({
    config,
    enable: (id) => configuration.enableProvider(id),
    credentials: join(places.data, "auth.json"),
    env,
  });
  const toolServers = new ToolServerPool({
    config,
    accounting: env.VOR_EVOVUZ_BIN || undefined,
    data,
    root,
    childEnvironment: () => providers.childEnvironment(),
    publish,
  });
  const isWatching =
    env.FERROLIN_EXPERIMENTAL_FILEWATCHER === "true" &&
    env.FERROLIN_EXPERIMENTAL_DISABLE_FILEWATCHER !== "true";
  const folders = isWatching ? new FolderWatcher(publish, log) : undefined;
  const changes = new BookChanges(publish);
  const accounting = new Accounting(toolServers, changes, conversations, folders, root);
  const agent = createAgent(
    {
      conversations,
      toolServers: new AgentTools(toolServers, accounting, (id, directory) => {
        // Without a directory the reason is undefined, which ends the wait in the statuses.
        const reason = directory && closedBooks(configuration.company(directory)?.name);
        statuses.wait(id, reason);
      }),
      config: configuration,
      publish,
      setStatus: (id, status) => statuses.set(id, status),
    },
    providers,
  );
  const workspaces = new Workspaces({
    folder: join(places.data, "worktrees"),
    projects,
    git: openGit(() => providers.childEnvironment()),
    // Turns in the folder are aborted before the watcher lets go of it, so that no agent goes on
    // working in a folder that is being left.
    async leave(directory) {
      const sessions = conversations.list({ directory });
      await Promise.all(sessions.map(({ id }) => agent.abort(id)));
      await folders?.leave(directory);
    },
    publish,
  });
  for (const id of conversations.leftOpen()) {
    try {
      agent.recover(id);
    } catch (error) {
      // One spoiled conversation must not keep all the others closed.
      log.failure("recovery", error);
    }
  }

  return {
    homes: places,
    log,
    events,
    projects,
    workspaces,
    conversations,
    statuses,
    folders,
    configuration,
    toolServers,
    accounting,
    agent,
    providers,
    async close() {
      // The agent comes first because its turns use the tool servers and the store that close
      // after it. Two steps of at most 2200 ms make 4400, which leaves 600 of the five seconds for
      // the rest.
      await within(stepLimit, agent.stop());
      await within(stepLimit, Promise.all([toolServers.close(), folders?.close()]));
      events.close();
      try {
        // Streamed text may still be in memory only, so it has to be written before the database
        // closes.
        conversations.flush();
        closeDatabase(database);
      } catch (error) {
        log.failure("closing", error);
      }
    },
  };
}

/**
 * With the name Atelier it reads "En attente : la société Atelier n'est pas ouverte."; an absent
 * or empty name gives "cette société".
 */
function closedBooks(name: string | null | undefined): string {
  return `En attente\u00a0: ${name ? `la société ${name}` : "cette société"} n'est pas ouverte.`;
}

/**
 * Waits for the work or the limit, whichever comes first. A failure of the work counts as its end,
 * so the next step of the closing still runs. Late work isn't cancelled, only no longer waited
 * for, and the timer is cleared so that it can't keep the process alive.
 */
async function within(limit: number, work: Promise<unknown>): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise((resolve) => {
    timer = setTimeout(resolve, limit);
  });
  await Promise.race([work.catch(() => {}), late]).finally(() => clearTimeout(timer));
}
