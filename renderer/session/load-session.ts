import { createEffect, on } from "solid-js";
import { pathKey } from "../foundation/storage/keys";
import { useSDK, useSync } from "../sync/bundles/contexts";
import { afterPaint } from "../sync/root/after-paint";
import { getSessionPrefetch } from "../sync/sessions/prefetch";
import type { ShownSession } from "./shown-session";

/** Messages that were read longer ago are read again: events may have been missed. */
const FRESH_MS = 15_000;

/** Failures leave the store as it was: the page shows what it has. */
const ignore = () => {};

/** Brings the session's messages into the store, and what it holds already up to date. */
export function loadShownSession(shown: ShownSession): void {
  const { scope, directory } = useSDK();
  const { data, session } = useSync();

  createEffect(
    on(shown.id, async (id) => {
      if (!id) return;
      const readAt = getSessionPrefetch(scope, pathKey(directory), id)?.at ?? 0;
      const isStale = data.message[id] !== undefined && Date.now() - readAt > FRESH_MS;
      const loading = session.sync(id).catch(ignore);
      if (!isStale) return;
      await Promise.all([loading, afterPaint()]);
      if (shown.id() === id) session.sync(id, { force: true }).catch(ignore);
    }),
  );
}

/** The agent's task list matters while it works, or waits for the user. */
export function refreshTodos(shown: ShownSession, isBlocked: () => boolean): void {
  const { data, session } = useSync();
  createEffect(
    on([shown.id, shown.statusType, isBlocked], async ([id, status, blocked]) => {
      if (!id || (status === "idle" && !blocked)) return;
      await afterPaint();
      if (shown.id() !== id) return;
      session.todo(id, { force: data.todo[id] !== undefined }).catch(ignore);
    }),
  );
}
