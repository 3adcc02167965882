import { onCleanup } from "solid-js";
import { produce, unwrap } from "solid-js/store";
import type { FolderPayload, ServerWidePayload } from "../../../platform/agent-server/client";
import type { ServerEvents } from "../events/event-reader";
import { dropUnopened } from "../sessions/caches";
import { clearSessionPrefetchDirectory } from "../sessions/prefetch";
import { applyDirectoryEvent, type DirectoryEventTarget } from "../stores/directory-events";
import { applyGlobalEvent, type ServerNews } from "../stores/global-events";
import type { ServerStore } from "./server-store";

/** A reconnection right after a bootstrap has nothing new to tell. */
const RECENT_BOOTSTRAP_MS = 1_500;

interface FollowingRoot {
  readonly scope: string;
  readonly news: ServerNews;
  readonly events: ServerEvents;
  /** Settles with the first connection: false when it keeps everybody waiting. */
  readonly connected: Promise<boolean>;
  readonly server: ServerStore;
  readonly directories: () => readonly string[];
  readonly targetOf: (directory: string) => DirectoryEventTarget | undefined;
  /** Has a folder loaded again. */
  readonly refresh: (directory: string) => void;
}

/** Keeps the stores at what the server tells, and loads them again where some of it was missed. */
export function followEvents(root: FollowingRoot): void {
  const { scope, events, connected, server, directories, targetOf } = root;

  let reloadTimer: ReturnType<typeof setTimeout> | undefined;
  /** Loads everything again, but soon after a bootstrap only once it is a while ago. */
  function reload() {
    clearTimeout(reloadTimer);
    // The clock may have been put back since.
    const age = Math.abs(Date.now() - server.loadedAt());
    if (age < RECENT_BOOTSTRAP_MS) {
      reloadTimer = setTimeout(reload, RECENT_BOOTSTRAP_MS - age);
      return;
    }
    void server.load();
    for (const directory of directories()) root.refresh(directory);
  }

  /** Whether the server has told, before it connects again, what nobody here could hear. */
  let missedEvents = events.isOpen();
  void connected.then((heard) => {
    if (!heard) missedEvents = true;
  });

  function refresh({ type }: ServerWidePayload) {
    if (type === "server.connected" && !missedEvents) {
      missedEvents = true;
      return;
    }
    // What was loaded before may have changed: who opens it next loads it again.
    for (const directory of directories()) {
      clearSessionPrefetchDirectory(scope, directory);
      const target = targetOf(directory);
      target?.setStore(produce((draft) => dropUnopened(draft, target.opened)));
    }
    if (type === "server.connected") root.news.onNewsMissed?.();
    reload();
  }

  const stopListening = events.listen(({ name, details }) => {
    if (name === "global") {
      const event = details as ServerWidePayload;
      applyGlobalEvent(event, {
        ...root.news,
        project: unwrap(server.store).project,
        setGlobalProject: server.setProjects,
        refresh: () => refresh(event),
      });
      return;
    }
    const target = targetOf(name);
    if (target) applyDirectoryEvent(details as FolderPayload, target);
  });

  onCleanup(() => {
    clearTimeout(reloadTimer);
    stopListening();
  });
}
