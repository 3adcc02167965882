import {
  type AgentEnvOptions,
  inheritableEnv,
  takeShellVariables,
} from "../agent-server/environment";
import { log } from "../logs/logger";
import type { AgentServerStart } from "./agent-server";

/**
 * Takes in what may need seconds: the variables of the user's login shell, then the authorities and
 * proxies for requests to others. Nothing waits for them.
 */
export async function completeSurroundings(
  options: AgentEnvOptions,
  started: Promise<AgentServerStart>,
): Promise<void> {
  try {
    const variables = inheritableEnv(await takeShellVariables(options));
    const { server, requests } = await started;
    if (Object.keys(variables).length > 0 && server.tell(variables)) await requests.renew();
    const { applyNetworkSettings } = await import("../network/outgoing");
    await applyNetworkSettings((text, error) => log.warn(text, { error }));
  } catch (error) {
    log.error("surroundings are incomplete", { error });
  }
}
