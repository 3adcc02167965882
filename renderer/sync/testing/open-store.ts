/*
 * Builds a folder's store and the target that events are applied to, with the calls that lead
 * outside it recorded or left empty.
 */
import { createStore } from "solid-js/store";
import { clearSessionPrefetch } from "../sessions/prefetch";
import type { DirectoryEventTarget } from "../stores/directory-events";
import type { DirectoryStore } from "../stores/directory-store";

/** A folder's store without a server, and the folders that its events asked to load again. */
export function openStore(state: Partial<DirectoryStore> = {}) {
  // The cast hides that fields such as config and session_working are missing; a test that reads
  // them must pass them in. Given values win over the empty ones and are not copied.
  const [store, setStore] = createStore({
    session: [],
    sessionTotal: 0,
    session_status: {},
    session_diff: {},
    todo: {},
    permission: {},
    question: {},
    message: {},
    part: {},
    part_text_accum_delta: {},
    limit: 5,
    ...state,
  } as unknown as DirectoryStore);
  const pushed: string[] = [];
  const target: DirectoryEventTarget = {
    directory: "/a",
    store,
    setStore,
    opened: new Set(),
    push: (directory) => pushed.push(directory),
    setSessionTodo: () => {},
    saveVcs: () => {},
    forget: (sessionIDs) => clearSessionPrefetch("local", "/a", sessionIDs),
  };
  return { target, pushed };
}
