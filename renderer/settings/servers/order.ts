import { ServerConnection } from "../../sync/connections/connection";
import type { ServerHealth } from "../../sync/connections/health";

type HealthByKey = Readonly<Record<string, ServerHealth | undefined>>;

/** The window's own server first, then those that answer, then those that nobody has heard of yet. */
export function listServersByHealth(
  servers: readonly ServerConnection[],
  active: string,
  health: HealthByKey,
): ServerConnection[] {
  const rank = (server: ServerConnection) => {
    const key = ServerConnection.key(server);
    if (key === active) return -1;
    const healthy = health[key]?.healthy;
    return healthy === undefined ? 1 : healthy ? 0 : 2;
  };
  return servers.toSorted((a, b) => rank(a) - rank(b));
}
