import type { FerrolinClient } from "../../../platform/agent-server/client";
import { usePlatform } from "../../foundation/platform/context";
import { createSdkForServer, type ServerConnection } from "../connections/connection";
import { createEventReader, type ServerEvents } from "../events/event-reader";

type Transport = typeof fetch;

export interface ServerSdk {
  readonly scope: string;
  readonly url: string;
  /** Rejects what the server refuses; bound to no folder. */
  readonly client: FerrolinClient<true>;
  readonly event: ServerEvents;
  createClient<Throws extends boolean = false>(options: {
    directory?: string;
    throwOnError?: Throws;
  }): FerrolinClient<Throws>;
}

const loopback = ["localhost", "127.0.0.1", "[::1]"];

/** Remote plain addresses go through the platform: a page may not reach them by itself. */
function isRemotePlain(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return protocol === "http:" && !loopback.includes(hostname);
}

interface ServerSdkOptions {
  readonly pausesWithPage: boolean;
  readonly streamsOverPlatform?: boolean;
}

/** One server's client and the reader of its events. */
export function createServerSdkContext(
  connection: ServerConnection,
  scope: string,
  options: ServerSdkOptions = { pausesWithPage: true },
): ServerSdk {
  const { http } = connection;
  const transport = usePlatform().fetch as Transport;
  const overPlatform = options.streamsOverPlatform ?? isRemotePlain(http.url);

  const createClient: ServerSdk["createClient"] = (clientOptions) =>
    createSdkForServer({ server: http, fetch: transport, ...clientOptions });

  return {
    scope,
    url: http.url,
    client: createClient({ throwOnError: true }),
    event: createEventReader({
      url: http.url,
      transport: overPlatform ? "platform" : "webview",
      pausesWithPage: options.pausesWithPage,
      connect: (signal) =>
        createSdkForServer({ server: http, signal, ...(overPlatform && { fetch: transport }) }),
    }),
    createClient,
  };
}
