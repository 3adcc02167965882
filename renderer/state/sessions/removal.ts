import { useNavigate, useParams } from "@solidjs/router";
import { batch, untrack } from "solid-js";
import type { Session } from "../../../platform/agent-server/client";
import { announce } from "../../foundation/window-events";
import type { SyncRoot } from "../../sync/root/sync-root";
import { removeSession } from "../../sync/stores/session-list";
import { sessionAfter } from "./order";

/** A session with everything below it, each once. */
function withDescendants(sessions: readonly Session[], id: string): string[] {
  const found = new Set([id]);
  // The set grows while it is walked: children come after their parents.
  for (const parent of found) {
    for (const session of sessions) if (session.parentID === parent) found.add(session.id);
  }
  return [...found];
}

/** Archives and deletes sessions; the window moves on when it showed one of them. */
export function createSessionRemoval(sync: Pick<SyncRoot, "client" | "loadedSessions">) {
  const navigate = useNavigate();
  const params = useParams<{ dir?: string; id?: string }>();

  function leave(
    session: Session,
    removed: readonly string[],
    next: string | undefined,
    isCounted = true,
  ) {
    const target = sync.loadedSessions(session.directory);
    const shown = untrack(() => params.id);
    batch(() => {
      if (shown && removed.includes(shown)) {
        navigate(`/${params.dir}/session${next ? `/${next}` : ""}`);
      }
      for (const each of target.store.session.filter(({ id }) => removed.includes(id))) {
        removeSession(target, each, isCounted);
      }
    });
    announce("ferrolin:session-tabs-removed", {
      directory: session.directory,
      sessionIDs: removed,
    });
  }

  const listed = ({ directory }: Session) =>
    untrack(() => [...sync.loadedSessions(directory).store.session]);

  return {
    async archive(session: Session): Promise<void> {
      const next = sessionAfter(listed(session), session);
      const { directory, id: sessionID } = session;
      await sync
        .client(directory)
        .session.update({ directory, sessionID, time: { archived: Date.now() } });
      leave(session, [sessionID], next);
    },
    /** False when the server kept it. */
    async remove(session: Session): Promise<boolean> {
      const sessions = listed(session);
      const { data } = await sync.client(session.directory).session.delete({
        sessionID: session.id,
      });
      if (!data) return false;
      const removed = withDescendants(sessions, session.id);
      // The server's news takes it off the count, whether it is still listed or not.
      leave(session, removed, sessionAfter(sessions, session), false);
      return true;
    },
    /** For one that another window deleted or archived; those below it are told one by one. */
    leaveRemoved(session: Session): void {
      leave(session, [session.id], sessionAfter(listed(session), session));
    },
  };
}
