import { setTimeout as wait } from "node:timers/promises";
import type { LocalServerCredentials } from "../../bridge/shell";
import { serverUsername } from "../agent-server/health";
import type { SidecarHandle } from "../agent-server/spawn";
import { log } from "../logs/logger";
import { recordErrorEvent } from "../usage/usage";

const healthLimit = 30_000;

export interface LoadingTask {
  /** Settles with the start of the agent server. */
  readonly credentials: Promise<LocalServerCredentials>;
  /** Ends when the server answers, has failed or lets wait too long; never rejects. */
  readonly ended: Promise<void>;
}

/** Starts the agent server and waits until pages can use it. */
export function startLoadingTask(
  { url, password }: { url: string; password: string },
  start: () => Promise<SidecarHandle>,
): LoadingTask {
  log.info("sidecar connection started", { url });
  const started = start();
  const credentials = started.then(() => ({ url, username: serverUsername, password }));
  const ended = started.then(untilHealthy).catch((error: unknown) => {
    log.error("loading task failed", { error });
    recordErrorEvent("app_start_failed", error, "app_start");
  });
  return { credentials, ended };
}

async function untilHealthy({ health }: SidecarHandle): Promise<void> {
  const limit = new AbortController();
  const late = async () => {
    await wait(healthLimit, undefined, { signal: limit.signal });
    throw new Error(`The agent server gave no sign of health within ${healthLimit}ms`);
  };
  try {
    await Promise.race([health.wait, late()]);
  } catch (error) {
    log.error("sidecar health check failed", { error });
    recordErrorEvent("sidecar_failed", error, "sidecar_health");
  } finally {
    limit.abort();
  }
  log.info("loading task finished");
}
