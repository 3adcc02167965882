import type { Session } from "../../../platform/agent-server/client";
import { byId } from "../records/sorted";
import type { DirectoryStore } from "../stores/directory-store";

const SESSION_RECENT_WINDOW = 4 * 60 * 60 * 1000;
export const SESSION_RECENT_LIMIT = 50;

const sessionUpdatedAt = (session: Session) => session.time.updated ?? session.time.created;

const compareSessionRecent = (a: Session, b: Session) =>
  sessionUpdatedAt(b) - sessionUpdatedAt(a) || byId(a, b);

/** The latest sessions that were updated after a moment, each once. */
function takeRecentSessions(
  sessions: readonly Session[],
  limit: number,
  cutoff: number,
): Session[] {
  const recent = new Map<string, Session>();
  for (const session of sessions) {
    if (session.id && !recent.has(session.id) && sessionUpdatedAt(session) > cutoff) {
      recent.set(session.id, session);
    }
  }
  return [...recent.values()].sort(compareSessionRecent).slice(0, limit);
}

/** Sessions that screens have open or that wait for the user must stay, whatever their age. */
export function isInUse(
  { permission, question }: Pick<DirectoryStore, "permission" | "question">,
  opened: ReadonlySet<string>,
) {
  return ({ id }: Session): boolean =>
    opened.has(id) || [permission, question].some((requests) => Boolean(requests[id]?.length));
}

/** What a folder's list keeps: the latest, what is in use, and what waits for an answer. */
export function trimSessions(
  sessions: readonly Session[],
  options: {
    limit: number;
    inUse: (session: Session) => boolean;
    now?: number;
  },
): Session[] {
  const { inUse } = options;
  const limit = Math.max(0, options.limit);
  const cutoff = (options.now ?? Date.now()) - SESSION_RECENT_WINDOW;
  const active = sessions.filter((session) => session.id && !session.time.archived);
  const roots = active.filter((session) => !session.parentID).sort(compareSessionRecent);
  const older = roots.slice(limit);
  const keptRoots = new Set([
    ...roots.slice(0, limit),
    ...takeRecentSessions(older, SESSION_RECENT_LIMIT, cutoff),
    ...older.filter(inUse),
  ]);
  const rootIDs = new Set([...keptRoots].map((root) => root.id));
  const keptChildren = active.filter(
    (session) =>
      session.parentID !== undefined &&
      (rootIDs.has(session.parentID) || inUse(session) || sessionUpdatedAt(session) > cutoff),
  );
  return [...keptRoots, ...keptChildren].sort(byId);
}
