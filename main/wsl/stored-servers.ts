import type { WslServer } from "../../bridge/wsl";
import type { SettingsStore } from "../settings/stores";

const key = "wslServers";

export function readServers(settings: SettingsStore): WslServer[] {
  const servers = asRecord(settings.get(key)).servers;
  if (!Array.isArray(servers)) return [];
  return servers.flatMap((item: unknown) => {
    const { id, distro } = asRecord(item);
    if (typeof distro !== "string" || !distro) return [];
    return [{ id: typeof id === "string" && id ? id : `wsl:${distro}`, distro }];
  });
}

export function storeServers(settings: SettingsStore, servers: readonly WslServer[]): void {
  settings.set(key, { servers });
}

function asRecord(value: unknown): Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null ? { ...value } : {};
}
