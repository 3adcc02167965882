/*
 * Wraps the platform's fetch, or the global one, so that requests carry Basic credentials when the
 * current server has a password.
 */
import { usePlatform } from "../../foundation/platform/context";
import { authTokenFromCredentials } from "../../foundation/platform/local-server";
import { useServer } from "../../sync/connections/context";

export type AuthFetcher = (input: RequestInfo | URL, init?: RequestInit) => Promise<Response>;

function withAuthHeader(init: RequestInit | undefined, auth: string): RequestInit {
  // Copying into new Headers leaves the caller's init untouched; set then replaces an
  // Authorization it already had.
  const headers = new Headers(init?.headers);
  headers.set("Authorization", auth);
  return { ...init, headers };
}

/** Sends requests to the current server with its password, if it has one. */
export function useAuthFetcher(): AuthFetcher {
  const platform = usePlatform();
  const server = useServer();
  // The server is looked up at each request, so a fetcher kept for long follows a change of
  // server.
  return (input, init) => {
    const send: AuthFetcher = platform.fetch ?? fetch;
    const http = server.current?.http;
    if (!http?.password) return send(input, init);
    return send(input, withAuthHeader(init, `Basic ${authTokenFromCredentials(http)}`));
  };
}
