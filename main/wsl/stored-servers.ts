/*
 * Reads and writes the list of WSL servers under one settings key, dropping entries without a
 * usable distribution name when reading.
 */
import type { WslServer } from "../../bridge/wsl";
import { recordOf } from "../../platform/unknown";
import type { SettingsStore } from "../settings/stores";

const key = "wslServers";

export function readServers(settings: SettingsStore): WslServer[] {
  const servers = recordOf(settings.get(key)).servers;
  if (!Array.isArray(servers)) return [];
  return servers.flatMap((item: unknown) => {
    const { id, distro } = recordOf(item);
    if (typeof distro !== "string" || !distro) return [];
    // An entry without an id gets the one addServer would give: "Ubuntu" becomes "wsl:Ubuntu".
    return [{ id: typeof id === "string" && id ? id : `wsl:${distro}`, distro }];
  });
}

export function storeServers(settings: SettingsStore, servers: readonly WslServer[]): void {
  settings.set(key, { servers });
}
