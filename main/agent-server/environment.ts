import { join } from "node:path";
import type { ReleaseChannel } from "../../bridge/shell";
import { loadShellEnv, userShell } from "./shell-env";

export interface AgentEnvOptions {
  readonly packaged: boolean;
  readonly channel: ReleaseChannel;
}

/** Test versions that users install beside their own must not share its folders. */
const isIsolated = ({ packaged, channel }: AgentEnvOptions) => packaged && channel === "beta";

/** Writes what the agent server inherits into this process's environment. */
export function prepareAgentEnv(userDataPath: string, options: AgentEnvOptions): void {
  // Meant for the user's own servers, they would lead every connection to a company's books astray.
  for (const name of Object.keys(process.env)) if (/^PG[A-Z]/.test(name)) delete process.env[name];
  const isolated = isIsolated(options);
  const stateHome = process.env.XDG_STATE_HOME ?? userDataPath;
  Object.assign(process.env, {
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

/**
 * Where data lie is settled before the login shell answers; the rest tells of the shell itself, of the
 * user's own database servers, or of another Node.
 */
const notTaken = /^(XDG|TOLVO|FERROLIN|VOR)_|^(PWD|OLDPWD|SHLVL|_|NODE_OPTIONS|PG[A-Z]+)$/;

/**
 * Takes over what only the login shell sets, and answers it. A long profile needs seconds: nothing
 * at the start may wait for this or depend on it.
 */
export async function takeShellVariables(
  options: AgentEnvOptions,
): Promise<Record<string, string>> {
  if (isIsolated(options) || process.platform === "win32") return {};
  const told = Object.entries((await loadShellEnv(userShell())) ?? {});
  const news = told.filter(([name, value]) => !notTaken.test(name) && process.env[name] !== value);
  const variables = Object.fromEntries(news);
  Object.assign(process.env, variables);
  return variables;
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
