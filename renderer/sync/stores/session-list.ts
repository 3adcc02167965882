import { reconcile, unwrap } from "solid-js/store";
import type { Session } from "../../../platform/agent-server/client";
import { searchById, withRecord } from "../records/sorted";
import {
  cleanupDroppedSessionCaches,
  forgetSession,
  type LoadedSessions,
} from "../sessions/caches";
import { isInUse, trimSessions } from "../sessions/trim";
import type { DirectoryReader } from "./directory-store";

export interface SessionListTarget extends LoadedSessions {
  readonly store: DirectoryReader;
  /** Root sessions that a screen has loaded beyond the store's own limit. */
  readonly retainedLimit?: number | undefined;
}

type StoreAccess = Pick<SessionListTarget, "store" | "setStore">;

/** Sessions can be listed before anything tells that there are more, or less. */
function countRoots({ store, setStore }: StoreAccess, change = 0): void {
  const { session, sessionTotal } = unwrap(store);
  const listed = session.filter(({ parentID, time }) => !parentID && !time.archived).length;
  setStore("sessionTotal", Math.max(sessionTotal + change, listed));
}

/** Lists the sessions that are recent or in use; all that was loaded of the others goes. */
export function listSessions(
  target: SessionListTarget,
  sessions: readonly Session[],
  newRoots = 0,
): void {
  const { store, setStore, opened, retainedLimit = 0 } = target;
  const held = unwrap(store);
  const kept = trimSessions(sessions, {
    limit: Math.max(held.limit, retainedLimit),
    inUse: isInUse(held, opened),
  });
  for (const { id } of held.session) if (!searchById(kept, id).found) opened.delete(id);
  setStore("session", reconcile(kept, { key: "id" }));
  countRoots(target, newRoots);
  cleanupDroppedSessionCaches(target, kept);
}

/** True when the session stood in the list and was changed there. */
export function replaceSession({ store, setStore }: StoreAccess, session: Session): boolean {
  const { found, index } = searchById(unwrap(store).session, session.id);
  if (found) setStore("session", index, reconcile(session));
  return found;
}

/** Lists a session that a screen or a request needs, whatever its age. */
export function mergeSession(target: StoreAccess, session: Session): void {
  if (replaceSession(target, session)) return;
  target.setStore("session", withRecord(unwrap(target.store).session, session));
  countRoots(target);
}

/** The session leaves the list with all that is known of it. */
export function removeSession(target: SessionListTarget, session: Session, wasCounted: boolean) {
  const { store, setStore } = target;
  const { found, index } = searchById(unwrap(store).session, session.id);
  if (found) setStore("session", (sessions) => sessions.toSpliced(index, 1));
  countRoots(target, wasCounted && !session.parentID ? -1 : 0);
  forgetSession(target, session.id);
}
