/*
 * Narrows a server's events and client to one folder. A single subscription on the server's stream
 * feeds two groups of handlers: those registered for the event's type run first, then those that
 * listen to everything. It ends with the reactive scope that created the context, while a handler
 * can be taken off earlier through the function its registration returned.
 */
import { onCleanup } from "solid-js";
import type { FolderPayload } from "../../../platform/agent-server/client";
import type { ServerSdk } from "./server-sdk";

type Type = FolderPayload["type"];
type PropertiesEvent<Name extends Type> = Extract<FolderPayload, { type: Name }>;

/** One folder's client, and its events by type. */
export function createDirSdkContext(directory: string, sdk: ServerSdk) {
  const byType = new Map<string, Set<(payload: FolderPayload) => void>>();
  const everything = new Set<(event: { name: Type; details: FolderPayload }) => void>();

  onCleanup(
    sdk.event.on(directory, (event) => {
      const payload = event as FolderPayload;
      for (const handler of byType.get(payload.type) ?? []) handler(payload);
      for (const handler of everything) handler({ name: payload.type, details: payload });
    }),
  );

  return {
    scope: sdk.scope,
    directory,
    client: sdk.createClient({ directory, throwOnError: true }),
    event: {
      on<Name extends Type>(type: Name, handler: (payload: PropertiesEvent<Name>) => void) {
        const handlers = byType.get(type) ?? new Set();
        // The cast holds because a handler is filed under its own type and only looked up by that
        // type.
        const own = handler as (payload: FolderPayload) => void;
        byType.set(type, handlers.add(own));
        // Handlers sit in a set, so a function registered twice for one type runs once per event,
        // and the first removal ends it for both.
        return () => void handlers.delete(own);
      },
      listen(handler: (event: { name: Type; details: FolderPayload }) => void) {
        everything.add(handler);
        return () => void everything.delete(handler);
      },
    },
    get url() {
      return sdk.url;
    },
    createClient: sdk.createClient,
  };
}
