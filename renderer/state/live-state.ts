import { createRoot, getOwner, onCleanup, untrack } from "solid-js";

const MAX_LIVE = 20;

/** Holds the state of the places visited last; what is given up stays stored and is read again. */
export function createLiveState<Place, State>(
  keyOf: (place: Place) => string,
  create: (place: Place) => State,
) {
  const owner = getOwner();
  const live = new Map<string, { state: State; dispose: () => void }>();

  function giveUp(key: string) {
    live.get(key)?.dispose();
    live.delete(key);
  }
  onCleanup(() => {
    for (const key of [...live.keys()]) giveUp(key);
  });

  return (place: Place): State => {
    const key = keyOf(place);
    const entry =
      live.get(key) ??
      untrack(() => createRoot((dispose) => ({ state: create(place), dispose }), owner));
    live.delete(key);
    live.set(key, entry);
    for (const oldest of live.keys()) {
      if (live.size <= MAX_LIVE) break;
      giveUp(oldest);
    }
    return entry.state;
  };
}

/** Stands for the session id where a folder has no session open. */
export const WORKSPACE_KEY = "__workspace__";

/** Files state of a session, or of its folder's new-session view, under the folder as it is given. */
export const legacySessionKey = (
  dir: string,
  name: string,
  id: string | undefined,
  version: string,
) => `${dir}/${name}${id ? `/${id}` : ""}.${version}`;
