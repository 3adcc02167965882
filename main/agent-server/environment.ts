import { join } from "node:path";
import type { ReleaseChannel } from "../../bridge/shell";
import { loadShellEnv, userShell } from "./shell-env";

export interface AgentEnvOptions {
  readonly packaged: boolean;
  readonly channel: ReleaseChannel;
}

/** Writes what the agent server inherits into this process's environment. */
export async function prepareAgentEnv(
  userDataPath: string,
  { packaged, channel }: AgentEnvOptions,
): Promise<void> {
  // Test versions that users install beside their own must not share its folders.
  const isolated = packaged && channel === "beta";
  const stateHome = process.env.XDG_STATE_HOME ?? userDataPath;
  const probed = !isolated && process.platform !== "win32";
  const shellEnv = probed ? await loadShellEnv(userShell()) : undefined;

  Object.assign(process.env, shellEnv, {
    FERROLIN_EXPERIMENTAL_ICON_DISCOVERY: String(!isolated),
    FERROLIN_EXPERIMENTAL_FILEWATCHER: String(!isolated),
    ...(isolated && { FERROLIN_EXPERIMENTAL_DISABLE_FILEWATCHER: "true" }),
    FERROLIN_EXPERIMENTAL_BACKGROUND_SUBAGENTS: "true",
    FERROLIN_CLIENT: "desktop",
    ...(isolated
      ? {
          XDG_DATA_HOME: join(userDataPath, "xdg-data"),
          XDG_CONFIG_HOME: join(userDataPath, "xdg-config"),
          XDG_CACHE_HOME: join(userDataPath, "xdg-cache"),
          XDG_STATE_HOME: join(userDataPath, "xdg-state"),
        }
      : { XDG_STATE_HOME: stateHome }),
  });
}

/** This process's environment, without what would disturb a child. */
export function inheritableEnv(env: NodeJS.ProcessEnv = process.env): Record<string, string> {
  const disturbing = new Set(["DEBUG", ...(process.platform === "linux" ? ["LD_PRELOAD"] : [])]);
  return Object.fromEntries(
    Object.entries(env).filter(
      (entry): entry is [string, string] => entry[1] !== undefined && !disturbing.has(entry[0]),
    ),
  );
}
