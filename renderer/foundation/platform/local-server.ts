import { directoryHeader } from "../../../platform/agent-server/client";
import { pause } from "../pause";
import type { ToolServerScope } from "./platform";

/** What this page knows of its local agent server, and the links that wait for a screen. */
interface TolvoGlobal {
  serverUrl?: string;
  serverPassword?: string;
  deepLinks?: string[];
}

declare global {
  interface Window {
    __TOLVO__?: TolvoGlobal;
  }
}

export function tolvoGlobal(): TolvoGlobal {
  window.__TOLVO__ ??= {};
  return window.__TOLVO__;
}

const ATTEMPTS = 10;
const WAIT_PER_ATTEMPT = 250;

/** Asks until the server was reached: any HTTP answer counts, only undelivered requests repeat. */
async function fetchWithRetry(url: string, init?: RequestInit): Promise<Response> {
  for (let attempt = 1; attempt < ATTEMPTS; attempt++) {
    try {
      return await fetch(url, init);
    } catch {
      await pause(WAIT_PER_ATTEMPT * attempt);
    }
  }
  return fetch(url, init).catch((cause) => {
    throw new Error(`Cannot reach ${url}`, { cause });
  });
}

/** What "Basic" authorisation carries; our servers' own user where none is named. */
export function authTokenFromCredentials(credentials: {
  readonly username?: string;
  readonly password?: string;
}): string {
  return btoa(`${credentials.username ?? "ferrolin"}:${credentials.password ?? ""}`);
}

export function buildTolvoSidecarHeaders(options: {
  contentType?: string;
  serverPassword?: string;
  directory?: string;
}): Record<string, string> {
  const { contentType, serverPassword: password, directory } = options;
  return {
    ...(contentType && { "Content-Type": contentType }),
    ...(password && { Authorization: `Basic ${authTokenFromCredentials({ password })}` }),
    ...(directory && { "x-ferrolin-directory": directoryHeader(directory) }),
  };
}

export async function resolveTolvoSidecarDirectory(
  scope: ToolServerScope & {
    lastSiren?: string;
    getCompanyWorkingDir?: (siren: string) => Promise<string>;
  },
): Promise<string | undefined> {
  if (scope.directory) return scope.directory;
  const siren = scope.siren ?? scope.lastSiren;
  if (!siren) return undefined;
  return scope.getCompanyWorkingDir?.(siren).catch(() => undefined);
}

/** Calls one of the local server's own routes for a folder; JSON in, the response out. */
export function callLocalServer(
  path: string,
  request: { method: "GET" | "POST"; directory?: string; body?: unknown },
): Promise<Response> {
  const { serverUrl, serverPassword } = tolvoGlobal();
  if (!serverUrl) return Promise.reject(new Error("Server URL not available"));
  const { method, directory, body } = request;
  return fetchWithRetry(serverUrl + path, {
    method,
    headers: buildTolvoSidecarHeaders({
      contentType: "application/json",
      serverPassword,
      directory,
    }),
    body: body === undefined ? undefined : JSON.stringify(body),
  });
}
