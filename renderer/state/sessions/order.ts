import type { Session } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";

const RECENT_MS = 60_000;

type Compare = (a: Session, b: Session) => number;

const activeAt = ({ time }: Session) => time.updated ?? time.created;

/** Sessions at work stand first in a fixed order, so that rows don't jump; then the latest. */
function byRecency(now: number, compareIds: (a: string, b: string) => number): Compare {
  const isRecent = (session: Session) => activeAt(session) > now - RECENT_MS;
  return (a, b) => {
    const recent = isRecent(a);
    if (recent !== isRecent(b)) return recent ? -1 : 1;
    return recent ? compareIds(a.id, b.id) : activeAt(b) - activeAt(a);
  };
}

export const compareSessionsByRecency: Compare = (a, b) =>
  byRecency(Date.now(), (one, other) => one.localeCompare(other))(a, b);

const sortSessions = (now: number): Compare =>
  byRecency(now, (a, b) => (a < b ? -1 : Number(a > b)));

interface SessionStore {
  readonly session?: readonly Session[];
  readonly path: { readonly directory: string };
}

export const isRootVisibleSession = (session: Session, directory: string): boolean =>
  pathKey(session.directory) === pathKey(directory) && !session.parentID && !session.time.archived;

export const roots = ({ session = [], path }: SessionStore): Session[] =>
  session.filter((each) => isRootVisibleSession(each, path.directory));

export const sortedRootSessions = (store: SessionStore, now: number): Session[] =>
  roots(store).sort(sortSessions(now));

export const latestRootSession = (
  stores: readonly SessionStore[],
  now: number,
): Session | undefined => stores.flatMap(roots).sort(sortSessions(now))[0];

/**
 * Where the window goes when a session leaves it: to the one that it belongs to, else to the next root
 * session or the one before it. Lists are sorted by id, so the place of one that is gone is known.
 */
export function sessionAfter(
  sessions: readonly Session[],
  { id, parentID }: Pick<Session, "id" | "parentID">,
): string | undefined {
  if (parentID && sessions.some((session) => session.id === parentID)) return parentID;
  const others = sessions.filter(
    (session) => session.id !== id && !session.parentID && !session.time.archived,
  );
  return (others.find((session) => session.id > id) ?? others.at(-1))?.id;
}
