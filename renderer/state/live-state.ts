import { type Accessor, createRoot, getOwner, onCleanup, untrack } from "solid-js";
import { createScopedCache } from "../sync/bundles/keyed";

const MAX_LIVE = 20;

/** Holds the state of the places visited last; what is given up stays stored and is read again. */
export function createLiveState<Place, State>(
  keyOf: (place: Place) => string,
  create: (place: Place) => State,
) {
  const owner = getOwner();
  const live = createScopedCache(
    (place: Place) => createRoot((dispose) => ({ state: create(place), dispose }), owner),
    { maxEntries: MAX_LIVE, identity: keyOf, dispose: ({ dispose }) => dispose() },
  );
  onCleanup(live.clear);
  return (place: Place): State => untrack(() => live.get(place)).state;
}

type Operations = Record<string, (...args: never[]) => unknown>;

/** The operations of whichever state is the current one at each call. */
export const following = <State extends Operations>(current: Accessor<State>): State =>
  new Proxy({} as State, {
    get: (_none, name: string) =>
      name in current() ? (...args: never[]) => current()[name]?.(...args) : undefined,
  });

/** Stands for the session id where a folder has no session open. */
export const WORKSPACE_KEY = "__workspace__";

/** Files state of a session, or of its folder's new-session view, under the folder as it is given. */
export const legacySessionKey = (
  dir: string,
  name: string,
  id: string | undefined,
  version: string,
) => `${dir}/${name}${id ? `/${id}` : ""}.${version}`;
