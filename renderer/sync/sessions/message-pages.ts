/*
 * Keeps a folder's message lists filled page by page, with a small reactive record per session of
 * how far loading has got. A read goes through loadMessages, which notes the running promise, then
 * readPage, which tracks loading and failure, then showPage, which merges the page with messages
 * not yet confirmed and writes it to the directory store. Each page shown is also noted in the
 * prefetch records, and seedFromPrefetch takes the opposite way, turning such a record into page
 * state without a request.
 */
import { $PROXY, batch, untrack } from "solid-js";
import { createStore, produce, reconcile, unwrap } from "solid-js/store";
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import { isShownPart, normaliseMessage } from "../records/normalise";
import { mergeById, searchById, sortById } from "../records/sorted";
import { retry } from "../requests/retry";
import { isNotFound } from "../requests/server-error";
import type { ReadAnswer } from "../root/answers";
import type { DirectoryReader, DirectoryWriter } from "../stores/directory-store";
import { dropParts, dropStreamedText } from "./caches";
import type { MessagePage, OptimisticMessages } from "./optimistic";
import { getSessionPrefetch, setSessionPrefetch } from "./prefetch";

const initialMessagePageSize = 80;
const historyMessagePageSize = 200;

interface PageState {
  readonly limit?: number;
  readonly cursor?: string;
  readonly complete?: boolean;
  readonly loading?: boolean;
}

/**
 * The cursor travels in a response header, and its absence is what marks the history as complete.
 * Entries without an id are dropped first, because parts are filed under the message id. Messages
 * and parts are sorted by id here, before mergeById and searchById work on them.
 */
export async function fetchMessages(
  client: FerrolinClient<true>,
  query: { sessionID: string; limit: number; before?: string },
): Promise<MessagePage> {
  const { data, response } = await retry(() => client.session.messages(query));
  const entries = data.filter(({ info }) => info?.id);
  const cursor = response.headers.get("x-next-cursor") ?? undefined;
  return {
    messages: sortById(entries.map(({ info }) => normaliseMessage(info))),
    parts: new Map(entries.map(({ info, parts }) => [info.id, sortById(parts)])),
    cursor,
    complete: cursor === undefined,
  };
}

/** What the store holds already isn't walked through once more when the list is set. */
const asHeld = <Item extends object>(item: Item): Item =>
  (item as { readonly [$PROXY]?: Item })[$PROXY] ?? item;

interface MessagePagesInput {
  readonly scope: string;
  readonly directory: string;
  readonly client: FerrolinClient<true>;
  readonly read: ReadAnswer;
  readonly store: DirectoryReader;
  readonly setStore: DirectoryWriter;
  readonly optimistic: OptimisticMessages;
  /** Answers about other sessions come too late. */
  readonly isTracked: (sessionID: string) => boolean;
}

/** Loads the messages of a folder's sessions, the newest page first and older ones on demand. */
export function createMessagePages(input: MessagePagesInput) {
  const { scope, directory, client, read, store, setStore, optimistic, isTracked } = input;
  const [pages, setPages] = createStore<Record<string, PageState>>({});
  const running = new Map<string, Promise<void>>();

  // A newest page replaces the list, an older one is merged into it. With m1 to m3 held, a newest
  // page of m2 to m4 leaves m2 to m4 and m1 is gone; the same page prepended would leave all four.
  function showPage(sessionID: string, loaded: MessagePage, prepend: boolean) {
    const page = optimistic.mergeInto(loaded, sessionID);
    const held = unwrap(store).message[sessionID] ?? [];
    const messages = mergeById(prepend ? held : [], page.messages);
    const gone = held.filter(({ id }) => !searchById(messages, id).found);
    const shown = page.messages.map(
      ({ id }) => [id, (page.parts.get(id) ?? []).filter(isShownPart)] as const,
    );
    // The limit counts the whole list after merging, not the page: 80 held and 200 older ones give
    // 280. The cursor is always among the fields, even when undefined, so that merging into the
    // page state clears the one before.
    const state = { limit: messages.length, cursor: page.cursor, complete: page.complete };
    // Who sees that this page isn't enough asks for the next one at once.
    const loading = false;
    // One batch, so that nothing reactive sees the new list with the old parts or with the old
    // cursor.
    batch(() => {
      setStore("message", sessionID, reconcile(messages.map(asHeld), { key: "id" }));
      setStore(
        produce((draft) => {
          for (const { id } of gone) dropParts(draft, id);
          for (const [id, parts] of shown) {
            // Stored parts take the place of streamed text, so the text goes before they are
            // written below. A message without a part to show loses its parts entry instead.
            if (parts.length > 0) dropStreamedText(draft, id);
            else dropParts(draft, id);
          }
        }),
      );
      for (const [id, parts] of shown) {
        if (parts.length > 0) setStore("part", id, reconcile(parts, { key: "id" }));
      }
      setPages(sessionID, { ...state, loading });
    });
    setSessionPrefetch({ scope: scope, directory: pathKey(directory), sessionID, ...state });
  }

  async function readPage(sessionID: string, limit: number, before?: string) {
    // Merges into the state: limit and cursor of earlier pages stay usable while this one loads,
    // and on a first load the limit stays undefined, which isLoaded takes as not loaded.
    setPages(sessionID, { loading: true });
    try {
      await read(
        directory,
        "message.",
        () => fetchMessages(client, { sessionID, limit, ...(before && { before }) }),
        (page) => {
          if (isTracked(sessionID)) showPage(sessionID, page, before !== undefined);
        },
      );
    } catch (error) {
      setPages(sessionID, { loading: false });
      // A session that was let go meanwhile may well be missing on the server, so that one error
      // is swallowed. Any other error, and a missing session that is still tracked, reaches the
      // caller.
      if (isTracked(sessionID) || !isNotFound(error)) throw error;
    } finally {
      // Runs after success and failure alike. An answer for an untracked session skips showPage,
      // so without this its entry would stay behind with loading set.
      if (!isTracked(sessionID)) setPages(produce((draft) => void delete draft[sessionID]));
    }
  }

  async function loadMessages(sessionID: string, limit: number, before?: string) {
    const own = readPage(sessionID, limit, before);
    running.set(sessionID, own);
    // A later load may have taken the place in the map, so a load removes just its own promise.
    // Awaiting the result of finally passes a failure on to the caller.
    await own.finally(() => running.get(sessionID) === own && running.delete(sessionID));
  }

  return {
    isLoaded: (sessionID: string) =>
      untrack(() => pages[sessionID]?.limit) !== undefined &&
      unwrap(store).message[sessionID] !== undefined,
    /** As much as is shown already, with what events have added. */
    async loadNewest(sessionID: string) {
      // Waits first, whatever the outcome, since the running load can change how many messages are
      // shown. The count is read afterwards: 12 shown ask for 80, 280 shown ask for 280, so a
      // refresh doesn't shorten the list.
      await running.get(sessionID)?.catch(() => {});
      const shown = unwrap(store).message[sessionID]?.length ?? 0;
      await loadMessages(sessionID, Math.max(initialMessagePageSize, shown));
    },
    /** The next page, or the one that is on its way already. */
    async loadOlder(sessionID: string, count = historyMessagePageSize) {
      // Copying inside untrack keeps the caller from subscribing to the page state. An unknown
      // session spreads to an empty object, and then nothing is requested. Joining a running load
      // also means sharing its failure, and no further page is asked for afterwards.
      const { loading, complete, cursor } = untrack(() => ({ ...pages[sessionID] }));
      if (loading) await running.get(sessionID);
      else if (!complete && cursor !== undefined) await loadMessages(sessionID, count, cursor);
    },
    /** A session that was fetched ahead of time needs no first page. */
    seedFromPrefetch(sessionID: string) {
      const entry = getSessionPrefetch(scope, pathKey(directory), sessionID);
      const known = untrack(() => pages[sessionID]?.limit) !== undefined;
      // The record alone isn't enough: the messages must still be in the store, and page state
      // from a real load must not be overwritten.
      if (!entry || known || !unwrap(store).message[sessionID]) return;
      const { limit, cursor, complete } = entry;
      setPages(sessionID, { limit, cursor, complete, loading: false });
    },
    forget(sessionIDs: readonly string[]) {
      setPages(
        produce((draft) => {
          for (const sessionID of sessionIDs) delete draft[sessionID];
        }),
      );
    },
    hasOlder(sessionID: string) {
      // Read through the stores without untrack, unlike isLoaded, so that whatever shows the
      // answer follows it.
      const page = pages[sessionID];
      if (!store.message[sessionID] || page?.limit === undefined || page.complete) return false;
      return page.cursor !== undefined;
    },
    isLoading: (sessionID: string) => pages[sessionID]?.loading ?? false,
  };
}
