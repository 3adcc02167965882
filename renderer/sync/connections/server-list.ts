import { normalizeServerUrl, type ServerAddress, ServerConnection } from "./connection";

/** What older and present releases keep of a server that the user added. */
export type StoredServer = string | ServerAddress | ServerConnection;

const isConnection = (entry: Exclude<StoredServer, string>): entry is ServerConnection =>
  "type" in entry;

export function toConnection(entry: StoredServer): ServerConnection {
  if (typeof entry === "string") return { type: "http", http: { url: entry } };
  return isConnection(entry) ? entry : { type: "http", http: entry };
}

export const storedUrl = (entry: StoredServer) => toConnection(entry).http.url;

export const withPassword = (
  connection: ServerConnection,
  password: string | undefined,
): ServerConnection =>
  password ? { ...connection, http: { ...connection.http, password } } : connection;

/** The same connection without its secret, and the secret by itself. */
export function splitPassword(
  connection: ServerConnection,
): [ServerConnection, string | undefined] {
  const { password, ...http } = connection.http;
  return [{ ...connection, http }, password || undefined];
}

/** The page's own servers first, each once; what the user stored of one wins. */
export function resolveServerList(input: {
  stored: readonly StoredServer[];
  props: readonly ServerConnection[];
}): ServerConnection[] {
  const servers = new Map(input.props.map((own) => [ServerConnection.key(own), own]));
  for (const connection of input.stored.map(toConnection)) {
    const key = ServerConnection.key(connection);
    const known = servers.get(key);
    const http = { ...known?.http, ...connection.http };
    servers.set(key, { ...known, ...connection, http } as ServerConnection);
  }
  return [...servers.values()];
}

export function nextServerAfterRemoval(
  servers: readonly ServerConnection[],
  removed: string,
  fallback: string,
): string {
  const left = servers.map(ServerConnection.key).filter((key) => key !== removed);
  return left.includes(fallback) ? fallback : (left[0] ?? fallback);
}

/** The stored list with a server added, or replaced where it stands. */
export function storeServer(
  stored: readonly StoredServer[],
  connection: ServerConnection,
): StoredServer[] {
  const index = stored.findIndex((entry) => storedUrl(entry) === connection.http.url);
  return index < 0 ? [...stored, connection] : stored.with(index, connection);
}

export function normalizeConnection(connection: ServerConnection): ServerConnection | undefined {
  const url = normalizeServerUrl(connection.http.url);
  if (!url) return undefined;
  const { authToken: _, ...rest } = connection as ServerConnection & { authToken?: unknown };
  return { ...rest, http: { ...connection.http, url } } as ServerConnection;
}
