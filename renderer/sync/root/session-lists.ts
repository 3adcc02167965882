/*
 * Fills a folder's store with its root sessions and remembers, by path key, the limit that the
 * last answer was listed with. load takes turns for each folder, holds the store and runs ask
 * through the query client; ask either trims what is held or requests a longer list. An answer is
 * merged with the held sessions that it cannot speak for. Failures go to onFailure, so the promise
 * of load resolves after them too.
 */
import type { QueryClient } from "@tanstack/solid-query";
import { batch } from "solid-js";
import { unwrap } from "solid-js/store";
import type { Session } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import { sortById } from "../records/sorted";
import { estimateRootSessionTotal, loadRootSessionsWithFallback } from "../sessions/root-sessions";
import { isInUse, SESSION_RECENT_LIMIT } from "../sessions/trim";
import type { DirectoryEventTarget } from "../stores/directory-events";
import { listSessions } from "../stores/session-list";
import type { ReadAnswer } from "./answers";

interface SessionListOptions {
  readonly limit?: number;
  /** Asks the server even for a list that is long enough: it may have changed unheard. */
  readonly fresh?: boolean;
}

interface SessionListsInput {
  readonly queryClient: QueryClient;
  readonly queryKey: (directory: string) => readonly unknown[];
  readonly list: (query: { directory: string; roots: true; limit?: number }) => Promise<Session[]>;
  readonly read: ReadAnswer;
  /** Keeps the folder's store for as long as its list loads. */
  readonly hold: (directory: string) => { target: DirectoryEventTarget; release: () => void };
  readonly onFailure: (directory: string, error: unknown) => void;
}

/** Sessions that an answer with root sessions says nothing about. */
function notAskedFor(
  answer: Awaited<ReturnType<typeof loadRootSessionsWithFallback>>,
  held: readonly Session[],
  inUse: (session: Session) => boolean,
): Session[] {
  // A full page may have more behind it: with a limit of 50, 50 sessions prove nothing, while 49
  // are all there are.
  const isWhole = !answer.limited || answer.data.length < answer.limit;
  const known = new Set(answer.data.map(({ id }) => id));
  // Oldest first, so a parent is judged before its children. If a whole answer holds r1, its child
  // c1 stays and becomes known, and then so does c1's own child. A partial answer keeps children
  // anyway, and root sessions only while in use.
  return held
    .toSorted((a, b) => a.time.created - b.time.created)
    .filter((session) => {
      if (known.has(session.id)) return false;
      // A child goes with the session that it works for.
      const stays = isWhole
        ? known.has(session.parentID ?? "")
        : session.parentID || inUse(session);
      if (stays) known.add(session.id);
      return stays;
    });
}

/** Loads the session lists of folders, each folder's once at a time. */
export function createSessionLists(input: SessionListsInput) {
  const { queryClient, queryKey, read } = input;
  const loads = new Map<string, Promise<void>>();
  /** How many root sessions were asked for last. */
  const limits = new Map<string, number>();

  async function ask(target: DirectoryEventTarget, { limit = 0, fresh }: SessionListOptions) {
    const { directory, store, opened } = target;
    const key = pathKey(directory);
    // The raw object behind the store, so the session list read when the answer arrives is the
    // current one.
    const held = unwrap(store);
    // Worked out on each call, since the store's limit can change while a request runs.
    const wanted = () => Math.max(held.limit, limit, limits.get(key) ?? 0);

    // With 20 remembered and 10 asked for, 20 is wanted and the held list is only trimmed again.
    // Asking for 40 differs from 20 and goes to the server, as does a folder with nothing
    // remembered.
    if (!fresh && limits.get(key) === wanted()) {
      batch(() => listSessions({ ...target, retainedLimit: wanted() }, held.session));
      return;
    }
    await read(
      directory,
      "session.",
      () =>
        loadRootSessionsWithFallback({
          directory,
          limit: wanted() + SESSION_RECENT_LIMIT,
          list: input.list,
        }),
      (answer) => {
        const roots = sortById(answer.data).filter((session) => !session.time.archived);
        const others = notAskedFor(answer, held.session, isInUse(held, opened));
        const total = estimateRootSessionTotal({ ...answer, count: roots.length });
        target.setStore("sessionTotal", total);
        listSessions({ ...target, retainedLimit: wanted() }, [...roots, ...others]);
        // Noted only once an answer is applied, so a failed request does not pass for a loaded
        // list.
        limits.set(key, wanted());
      },
    );
  }

  async function load(directory: string, options: SessionListOptions = {}): Promise<void> {
    const key = pathKey(directory);
    const running = loads.get(key);
    // Checked again after the wait: of several callers waiting, the first to go on starts its load
    // and the others wait for that one.
    if (running) {
      await running;
      return load(directory, options);
    }
    const { target, release } = input.hold(directory);
    const loading = queryClient
      .fetchQuery({
        queryKey: queryKey(directory),
        // The sessions go into the store; the query gets null because a query function may not
        // return undefined.
        queryFn: () => ask(target, options).then(() => null),
        staleTime: 0,
        retry: false,
      })
      .then(
        () => {},
        (error: unknown) => input.onFailure(directory, error),
      )
      .finally(() => {
        // Cleared before the release, so isLoading already answers false when the store is let go.
        loads.delete(key);
        release();
      });
    loads.set(key, loading);
    return loading;
  }

  return {
    load,
    isLoading: (key: string) => loads.has(key),
    limit: (directory: string) => limits.get(pathKey(directory)),
    // Takes a path key, as isLoading does, whereas load and limit take a directory and derive the
    // key themselves.
    forget: (key: string) => void limits.delete(key),
  };
}
