/*
 * Wires the WSL parts together when the application starts, and hands back a function that stops
 * the servers. Other systems than Windows get stubs and a stop function that does nothing, so the
 * caller need not tell them apart.
 */
import type { Application } from "../application";
import { scopedLogger } from "../logs/logger";

/** Starts the agent servers in WSL; answers how to stop them. */
export async function startWslServers({ shell, stores }: Application): Promise<() => void> {
  const { app, messages } = shell;
  const { registerWslServerIpc, registerWslServerStubs } = await import("./requests");
  if (app.platform !== "windows") {
    registerWslServerStubs(messages);
    return () => undefined;
  }
  const [{ WslServerManager }, { spawnWslServer }] = await Promise.all([
    import("./manager"),
    import("./server"),
  ]);
  const log = scopedLogger("main");
  const manager = new WslServerManager({
    expectedVersion: app.version,
    // Opened at each use and not once, so the manager holds no store of its own.
    settings: () => stores.open(),
    log,
    startServer: (distro) => {
      log.info("spawning wsl sidecar", { distro });
      return spawnWslServer(distro, {
        packaged: app.packaged,
        onLine: (stream, text) => log.info("wsl sidecar", { distro, stream, text }),
      });
    },
  });
  registerWslServerIpc(messages, manager);
  // Follows the registration, so that pages can already ask for the state while servers start.
  manager.initialize();
  return () => manager.stopAll();
}
