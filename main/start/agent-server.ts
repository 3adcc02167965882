import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { AgentServer } from "../agent-server/agent-server";
import { needsMigration } from "../agent-server/data-home";
import { inheritableEnv } from "../agent-server/environment";
import { sidecarPathEnv } from "../agent-server/paths";
import { type AgentServerRequests, agentServerRequests } from "../agent-server/requests";
import { spawnSidecar } from "../agent-server/spawn";
import type { Application } from "../application";
import { runningFolders } from "../companies/folders";
import { log } from "../logs/logger";
import { ensureLoopbackNoProxy } from "../network/loopback";
import { choosePort } from "../network/port";
import { queueUsageEvent, usageEnvironment } from "../usage/usage";
import { type LoadingTask, startLoadingTask } from "./loading-task";

const hostname = "127.0.0.1";

export interface AgentServerStart extends LoadingTask {
  readonly server: AgentServer;
  readonly requests: AgentServerRequests;
  /** This start makes the server's own database, which can take a while. */
  readonly needsMigration: boolean;
}

interface AgentServerEvents {
  onSqliteProgress(progress: unknown): void;
  /** The server had ended and runs again: what it was told has to be told once more. */
  onReturn(): void;
}

/** Starts the agent server of this machine after its window; rejects only when it has no port to listen on. */
export async function startAgentServer(
  { shell: { app }, channel, userData }: Application,
  programFolder: string,
  firstPicture: Promise<void>,
  { onSqliteProgress, onReturn }: AgentServerEvents,
): Promise<AgentServerStart> {
  const migrates = needsMigration();
  const port = await choosePort();
  const url = `http://${hostname}:${port}`;
  // Both stay the same when it has to start again, so that pages find it where it was.
  const password = randomUUID();

  const spawn = async () => {
    const { resources } = app.folders;
    log.info("spawning sidecar", { url });
    ensureLoopbackNoProxy();
    const paths = await sidecarPathEnv({
      platform: app.platform,
      packaged: app.packaged,
      channel,
      resources,
      application: programFolder,
      userData,
      dataDir: runningFolders(app, channel).root,
    });
    return spawnSidecar(app, {
      script: join(programFolder, "sidecar.js"),
      hostname,
      port,
      password,
      userDataPath: userData,
      needsMigration: migrates,
      env: { ...inheritableEnv(), ...paths, ...usageEnvironment(), TOLVO_RESOURCES_DIR: resources },
      onSqliteProgress,
      onStdout: (message) => log.info("sidecar stdout", { message }),
      onStderr: (message) => log.warn("sidecar stderr", { message }),
      onExit: (code) => {
        log.warn("sidecar exited", { code });
        if (code === 0) return;
        const errorCode = `exit_${code}`;
        queueUsageEvent({ event: "sidecar_failed", where: "sidecar", status: "failed", errorCode });
      },
    });
  };
  const server = new AgentServer(spawn, onReturn);
  const start = async () => {
    // Where it makes its database first, the window waits for it.
    if (!migrates) await firstPicture;
    return server.start();
  };
  return {
    ...startLoadingTask({ url, password }, start),
    server,
    requests: agentServerRequests(url, password),
    needsMigration: migrates,
  };
}
