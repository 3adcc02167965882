import { join } from "node:path";
import { createAgent } from "./agent";
import { Configuration } from "./config";
import { type Environment, homes } from "./environment";
import { EventHub } from "./event-hub";
import { listenHttp } from "./http/listener";
import { openLog } from "./log";
import { createProviders } from "./providers";
import { createHandler } from "./routes";
import { SessionStatuses } from "./session-statuses";
import { ConversationStore } from "./store/conversations";
import { openDatabase } from "./store/database";
import { Projects } from "./store/projects";
import { Accounting } from "./tool-servers/accounting";
import { AgentTools } from "./tool-servers/agent-tools";
import { BookChanges } from "./tool-servers/book-changes";
import { ToolServerPool } from "./tool-servers/pool";

export interface ListenOptions {
  port: number;
  hostname: string;
  username?: string;
  password?: string;
  /** Origins of the pages that may call. */
  cors?: readonly string[];
}

export interface Listener {
  readonly port: number;
  /** Ends within five seconds; each call gives the same result. */
  stop(): Promise<void>;
}

/** What one step of the stop may take. */
const stepLimit = 2200;

export async function listen(
  options: ListenOptions,
  env: Environment = process.env,
): Promise<Listener> {
  const places = homes(env);
  const log = openLog(join(places.data, "log"));
  const database = openDatabase({
    path: env.FERROLIN_DB === ":memory:" ? ":memory:" : join(places.data, "ferrolin.db"),
    onProgress: (progress) => process.parentPort?.postMessage({ type: "sqlite", progress }),
    onSetAside: (path) => log.info("unreadable database set aside", { path }),
  });

  const events = new EventHub();
  const { publish } = events;
  const conversations = new ConversationStore(database, publish);
  const session = (id: string) => conversations.session(id);
  const statuses = new SessionStatuses(session, publish);
  const configuration = new Configuration({
    shipped: env.FERROLIN_CONFIG_DIR || undefined,
    stored: join(places.config, "ferrolin.json"),
    data: env.TOLVO_DATA_DIR || undefined,
  });
  const providers = createProviders({
    config: () => configuration.config(),
    enable: (id) => configuration.enableProvider(id),
    credentials: join(places.data, "auth.json"),
    env,
  });
  const toolServers = new ToolServerPool({
    config: () => configuration.config(),
    accounting: env.VOR_EVOVUZ_BIN || undefined,
    data: env.TOLVO_DATA_DIR || undefined,
    childEnvironment: () => providers.childEnvironment(),
    publish,
  });
  const accounting = new Accounting(toolServers, new BookChanges(publish), session);
  const agent = createAgent(
    {
      conversations,
      toolServers: new AgentTools(toolServers, accounting),
      config: configuration,
      publish,
      setStatus: (id, status) => statuses.set(id, status),
    },
    providers,
  );
  for (const id of conversations.leftOpen()) agent.recover(id);

  const services = {
    homes: places,
    projects: new Projects(database, publish),
    conversations,
    statuses,
    configuration,
    toolServers,
    accounting,
    agent,
    providers,
    publish,
  };
  const {
    port,
    hostname,
    username = env.FERROLIN_SERVER_USERNAME || "ferrolin",
    password = env.FERROLIN_SERVER_PASSWORD,
    cors = [],
  } = options;
  const rules = { hostname, username, cors, ...(password && { password }) };
  const http = await listenHttp({ port, ...rules }, createHandler(services, events), log).catch(
    (error: unknown) => {
      events.close();
      database.close();
      throw error;
    },
  );

  // One failed request or turn must not end all the others.
  const survive = (error: unknown) => log.failure("uncaught", error);
  process.on("uncaughtException", survive);
  process.on("unhandledRejection", survive);
  log.info("listening", { port: http.port });

  async function end(): Promise<void> {
    const closed = http.close();
    await within(stepLimit, agent.stop());
    await within(stepLimit, toolServers.close());
    events.close();
    await closed;
    conversations.flush();
    database.close();
    process.off("uncaughtException", survive);
    process.off("unhandledRejection", survive);
  }
  let ending: Promise<void> | undefined;
  return {
    port: http.port,
    stop() {
      ending ??= end();
      return ending;
    },
  };
}

async function within(limit: number, work: Promise<unknown>): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise((resolve) => {
    timer = setTimeout(resolve, limit);
  });
  await Promise.race([work, late]).finally(() => clearTimeout(timer));
}
