/*
 * Builds the clients of one server and the reader of its events. Requests by these clients go
 * through the platform's fetch whatever the address is. The event connection uses it only for
 * plain http addresses beyond this machine, and otherwise keeps the client's default.
 */
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { usePlatform } from "../../foundation/platform/context";
import {
  createSdkForServer,
  type ServerAddress,
  type ServerConnection,
} from "../connections/connection";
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

/**
 * URL reports an IPv6 host with its brackets, so the entry needs them too.
 */
const loopback = ["localhost", "127.0.0.1", "[::1]"];

/** Remote plain addresses go through the platform: a page may not reach them by itself. */
function isRemotePlain(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return protocol === "http:" && !loopback.includes(hostname);
}

/** One server's client, and its events. */
export function createServerSdkContext(connection: ServerConnection, scope: string): ServerSdk {
  const { http } = connection;
  const transport = usePlatform().fetch as Transport;

  const createClient: ServerSdk["createClient"] = (clientOptions) =>
    createSdkForServer({ server: http, fetch: transport, ...clientOptions });

  return {
    scope,
    url: http.url,
    client: createClient({ throwOnError: true }),
    event: followServer(http, transport),
    createClient,
  };
}

function followServer(http: ServerAddress, transport: Transport): ServerEvents {
  const overPlatform = isRemotePlain(http.url);
  return createEventReader({
    url: http.url,
    transport: overPlatform ? "platform" : "webview",
    // Each call makes a new client, because the abort signal is set when the client is created.
    connect: (signal) =>
      createSdkForServer({ server: http, signal, ...(overPlatform && { fetch: transport }) }),
  });
}
