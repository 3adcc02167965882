import { PAGE_ORIGIN } from "../../platform/shell/messages";
import { serverUsername } from "../agent-server/health";
import { ensureLoopbackNoProxy } from "../network/loopback";
import { type FromSidecar, isToSidecar, type ToSidecar } from "./messages";
import { loadServerRuntime } from "./server-runtime";

const parent = process.parentPort;
if (!parent) throw new Error("Sidecar parent port unavailable");

let server: { stop(): Promise<void> } | undefined;

const post = (message: FromSidecar) => parent.postMessage(message);
/** On the next turn, so that the last message still leaves. */
const exit = (code: number) => setImmediate(() => process.exit(code));

// A terminal interrupts all processes at once; the main process then ends this one in order.
process.on("SIGINT", () => {});

parent.on("message", ({ data }) => {
  if (!isToSidecar(data)) return;
  if (data.type === "start") void start(data);
  else if (data.type === "stop") void stop();
  else void learn(data.variables);
});

async function start(message: Extract<ToSidecar, { type: "start" }>): Promise<void> {
  const { hostname, port, password, userDataPath } = message;
  process.env.FERROLIN_SERVER_USERNAME = serverUsername;
  process.env.FERROLIN_SERVER_PASSWORD = password;
  process.env.XDG_STATE_HOME ||= userDataPath;
  ensureLoopbackNoProxy();
  try {
    const runtime = await loadServerRuntime(process.env.TOLVO_RESOURCES_DIR ?? "");
    const cors = [PAGE_ORIGIN];
    server = await runtime.listen({ hostname, port, username: serverUsername, password, cors });
    post({ type: "ready" });
  } catch (failure) {
    const { message: text, stack } =
      failure instanceof Error ? failure : { message: String(failure), stack: undefined };
    post({ type: "error", error: { message: text, stack } });
    exit(1);
    return;
  }
  // The first window waits for the server, not for what the server's requests to others need.
  await reachOthers();
}

/** The server reads its environment each time anew: only proxies have to be told. */
async function learn(variables: Readonly<Record<string, string>>): Promise<void> {
  Object.assign(process.env, variables);
  await reachOthers();
}

async function reachOthers(): Promise<void> {
  const { applyNetworkSettings } = await import("../network/outgoing");
  await applyNetworkSettings((text, error) => console.warn(text, error));
}

async function stop(): Promise<void> {
  const running = server;
  server = undefined;
  await running?.stop().catch((error: unknown) => console.warn("agent server stop failed", error));
  post({ type: "stopped" });
  exit(0);
}
