import { createFerrolinClient, type FerrolinClient } from "../../../platform/agent-server/client";
import { authTokenFromCredentials } from "../../foundation/platform/local-server";

/** How a page reaches a server; the URL has no trailing slash. */
export interface ServerAddress {
  readonly url: string;
  readonly username?: string;
  readonly password?: string;
}

interface Common {
  readonly http: ServerAddress;
  readonly displayName?: string;
}

/** One agent server that this window can reach. */
export type ServerConnection = Common &
  (
    | { readonly type: "http" }
    | { readonly type: "sidecar"; readonly variant: "base" }
    | { readonly type: "sidecar"; readonly variant: "wsl"; readonly distro: string }
    | { readonly type: "ssh"; readonly host: string }
  );

const withoutScheme = (url: string) => url.replace(/^https?:\/\//, "");

function isLocalHost(url: string): boolean {
  const host = withoutScheme(url).split(":")[0] ?? "";
  return host === "localhost" || host === "127.0.0.1";
}

export const ServerConnection = {
  /** Names the server everywhere: two connections with one key are one server. */
  key(connection: ServerConnection): string {
    switch (connection.type) {
      case "http":
        return connection.http.url;
      case "ssh":
        return `ssh:${connection.host}`;
      case "sidecar":
        return connection.variant === "wsl" ? `wsl:${connection.distro}` : "sidecar";
    }
  },
  builtin: (connection?: ServerConnection) =>
    connection?.type === "sidecar" && connection.variant === "base",
  local: (connection?: ServerConnection) =>
    ServerConnection.builtin(connection) ||
    (connection?.type === "http" && isLocalHost(connection.http.url)),
};

/** The address as it is stored, or nothing for an empty text. */
export function normalizeServerUrl(text: string): string | undefined {
  const trimmed = text.trim();
  if (!trimmed) return undefined;
  const url = /^https?:\/\//.test(trimmed) ? trimmed : `http://${trimmed}`;
  return url.replace(/\/+$/, "");
}

export function serverName(connection?: ServerConnection, ignoreDisplayName = false): string {
  if (!connection) return "";
  if (connection.displayName && !ignoreDisplayName) return connection.displayName;
  return withoutScheme(connection.http.url).replace(/\/+$/, "");
}

type ClientOptions<Throws extends boolean> = Omit<
  Parameters<typeof createFerrolinClient<Throws>>[0],
  "baseUrl" | "headers"
>;

/** A client of one server, with its authorisation when it has a password. */
export function createSdkForServer<Throws extends boolean = false>({
  server,
  headers,
  ...options
}: ClientOptions<Throws> & {
  server: ServerAddress;
  headers?: HeadersInit;
}): FerrolinClient<Throws> {
  return createFerrolinClient<Throws>({
    ...(options as ClientOptions<Throws>),
    baseUrl: server.url,
    headers: {
      ...Object.fromEntries(new Headers(headers)),
      ...(server.password && { authorization: `Basic ${authTokenFromCredentials(server)}` }),
    },
  });
}
