/*
 * Turns the events of one working folder into changes of that folder's store. A table holds a
 * handler for each event type it knows: records go through putRecord and removeRecord, which keep
 * every list in order of id, and sessions go through the session list's helpers, so that the total
 * and the caches follow. Handlers look things up in the unwrapped store and write through
 * setStore, which is what tells the screens. Live events enter by applyDirectoryEvent; events that
 * are repeated over a fresh answer enter by replayDirectoryEvents, which keeps a session from
 * being taken off the total twice.
 */
import { produce, reconcile, unwrap } from "solid-js/store";
import type { FolderEvents, FolderPayload, Todo } from "../../../platform/agent-server/client";
import { diffs, isShownPart, normaliseMessage } from "../records/normalise";
import { searchById, withRecord } from "../records/sorted";
import { dropParts } from "../sessions/caches";
import type { DirectoryStore, VcsInfo } from "./directory-store";
import {
  listSessions,
  removeSession,
  replaceSession,
  type SessionListTarget,
} from "./session-list";

export interface DirectoryEventTarget extends SessionListTarget {
  readonly directory: string;
  /** Asks for the folder to be loaded again. */
  readonly push: (directory: string) => void;
  readonly setSessionTodo: (sessionID: string, todos: readonly Todo[]) => void;
  readonly saveVcs: (vcs: VcsInfo) => void;
}

/**
 * Every key is optional, so an event type without a handler is legal and does nothing.
 */
type Handlers = {
  readonly [Type in keyof FolderEvents]?: (
    properties: FolderEvents[Type],
    target: DirectoryEventTarget,
  ) => void;
};

/** Lists of records, each filed under the session or message that they belong to. */
type RecordLists = "message" | "part" | "permission" | "question";
/**
 * Ties the record to the list it is filed in, so that a part can't be put among the messages.
 */
type ItemOf<List extends RecordLists> = DirectoryStore[List][string][number];

/** Puts a record in its place; one that stands there already is changed field by field. */
function putRecord<List extends RecordLists>(
  { store, setStore }: DirectoryEventTarget,
  list: List,
  owner: string,
  item: ItemOf<List>,
): void {
  const items = unwrap(store)[list][owner] as ItemOf<List>[] | undefined;
  // The setter's overloads can't follow a list name that is generic, so the check rests on this
  // function's own parameters.
  const write = setStore as (...change: unknown[]) => void;
  if (!items) {
    write(list, owner, [item]);
    return;
  }
  // The index is the record's place or, when it isn't found, the place where it belongs: with only
  // r2 listed, r1 gets 0 and goes in before it.
  const { found, index } = searchById(items, item.id);
  // The ids are equal, so reconcile keeps the object and only readers of fields that differ run
  // again.
  if (found) write(list, owner, index, reconcile(item));
  else
    write(
      list,
      owner,
      produce((draft: ItemOf<List>[]) => void draft.splice(index, 0, item)),
    );
}

/**
 * Does nothing for an owner or an id that isn't loaded. A list that becomes empty stays under its
 * owner as an empty array.
 */
function removeRecord(
  { store, setStore }: DirectoryEventTarget,
  list: RecordLists,
  owner: string,
  id: string,
): void {
  const items = unwrap(store)[list][owner];
  if (!items) return;
  const { found, index } = searchById<{ id: string }>(items, id);
  const write = setStore as (...change: unknown[]) => void;
  if (found)
    write(
      list,
      owner,
      produce((draft: unknown[]) => void draft.splice(index, 1)),
    );
}

const handlers: Handlers = {
  "server.instance.disposed": (_properties, { directory, push }) => push(directory),

  "session.created": ({ info }, target) => {
    // A session that is listed already is only changed, so it can't be counted a second time.
    if (replaceSession(target, info)) return;
    // Only roots are counted, so a child adds 0.
    listSessions(target, withRecord(unwrap(target.store).session, info), info.parentID ? 0 : 1);
  },
  "session.updated": ({ info }, target) => {
    // For a session that isn't listed, the two times tell whether it still counts. If it was
    // updated after it was archived, it left earlier and the total stays; otherwise this event is
    // taken as the archiving itself and a root takes one off.
    const { archived, updated } = info.time;
    if (archived === undefined) {
      if (replaceSession(target, info)) return;
      listSessions(target, withRecord(unwrap(target.store).session, info));
      return;
    }
    const { session } = unwrap(target.store);
    const { found, index } = searchById(session, info.id);
    // An archived session can be listed because a screen needs it, through mergeSession. The same
    // archive time again must neither remove it nor lower the total.
    if (found && session[index]?.time.archived === archived) return;
    // One that works on in the archive was taken off the count before.
    removeSession(target, info, found || archived >= updated);
  },
  "session.deleted": ({ info }, target) =>
    removeSession(target, info, info.time.archived === undefined),
  "session.diff": ({ sessionID, diff }, { setStore }) =>
    setStore("session_diff", sessionID, reconcile(diffs(diff), { key: "file" })),
  "session.status": ({ sessionID, status }, { setStore }) =>
    setStore("session_status", sessionID, reconcile(status)),
  "todo.updated": ({ sessionID, todos }, { setStore, setSessionTodo }) => {
    setStore("todo", sessionID, reconcile(todos, { key: "id" }));
    setSessionTodo(sessionID, todos);
  },

  "message.updated": ({ info }, target) =>
    putRecord(target, "message", info.sessionID, normaliseMessage(info)),
  "message.removed": ({ sessionID, messageID }, target) => {
    removeRecord(target, "message", sessionID, messageID);
    // Runs even if the message wasn't listed, because parts are stored without a check that their
    // message is there.
    target.setStore(produce((store) => dropParts(store, messageID)));
  },
  "message.part.updated": ({ part }, target) => {
    // Parts that aren't shown never enter the store, so later deltas for them find nothing and are
    // dropped.
    if (!isShownPart(part)) return;
    // Screens prefer the accumulated text to the part's own, so an old "Bon" left here would hide
    // a whole "Bonsoir".
    dropAccumulatedText(target, part.id);
    putRecord(target, "part", part.messageID, part);
  },
  "message.part.removed": ({ messageID, partID }, target) => {
    dropAccumulatedText(target, partID);
    removeRecord(target, "part", messageID, partID);
    // Only a list that has just become empty loses its key; one that was never loaded gives
    // undefined and returns here.
    if (unwrap(target.store).part[messageID]?.length !== 0) return;
    target.setStore(
      "part",
      produce((parts) => void delete parts[messageID]),
    );
  },
  "message.part.delta": ({ messageID, partID, delta, offset }, { store, setStore }) => {
    const parts = unwrap(store).part[messageID] ?? [];
    const { found, index } = searchById(parts, partID);
    const part = parts[index];
    if (!found || !part || !("text" in part)) return;
    // A page read meanwhile may hold this text already; after a gap the whole part will come.
    const known = part.text.length - offset;
    // With "Bonjo" loaded, "jour" at offset 3 gives known = 5 - 3 = 2, so only "ur" is added. With
    // "Bon" and offset 5 it is -2, a gap, and the delta is dropped. When known reaches the delta's
    // length, nothing in it is new.
    if (known < 0 || known >= delta.length) return;
    const text = part.text + delta.slice(known);
    // Both copies get the same full text: the next delta is measured against the part's own, while
    // the screens show this one first.
    setStore("part_text_accum_delta", partID, text);
    (setStore as (...change: unknown[]) => void)("part", messageID, index, "text", text);
  },

  "vcs.branch.updated": ({ branch }, { store, setStore, saveVcs }) => {
    if (store.vcs?.branch === branch) return;
    // The other fields are kept, and without an earlier value the branch stands alone.
    const vcs = { ...unwrap(store).vcs, branch };
    setStore("vcs", vcs);
    saveVcs(vcs);
  },

  "permission.asked": (request, target) =>
    putRecord(target, "permission", request.sessionID, request),
  "permission.replied": ({ sessionID, requestID }, target) =>
    removeRecord(target, "permission", sessionID, requestID),
  "question.asked": (request, target) => putRecord(target, "question", request.sessionID, request),
  "question.replied": ({ sessionID, requestID }, target) =>
    removeRecord(target, "question", sessionID, requestID),
  "question.rejected": ({ sessionID, requestID }, target) =>
    removeRecord(target, "question", sessionID, requestID),
};

/**
 * Checks first, so that a part without accumulated text causes no write.
 */
function dropAccumulatedText({ store, setStore }: DirectoryEventTarget, partID: string): void {
  if (unwrap(store).part_text_accum_delta[partID] === undefined) return;
  setStore(
    "part_text_accum_delta",
    produce((texts) => void delete texts[partID]),
  );
}

/** Changes the store to what the server now holds, without asking it. */
export function applyDirectoryEvent(event: FolderPayload, target: DirectoryEventTarget): void {
  // The lookup loses the link between an event's type and its properties, which the table's own
  // type has already checked.
  const handler = handlers[event.type] as
    | ((properties: unknown, target: DirectoryEventTarget) => void)
    | undefined;
  handler?.(event.properties, target);
}

/** Applies events once more, over an answer that may hold some of them already. */
export function replayDirectoryEvents(
  events: readonly FolderPayload[],
  target: DirectoryEventTarget,
): void {
  for (const event of events) {
    const leaves =
      event.type === "session.deleted" ||
      (event.type === "session.updated" && event.properties.info.time.archived !== undefined);
    // Asked anew for each event, since those replayed before it may have changed the list.
    const isListed = (id: string) => searchById(unwrap(target.store).session, id).found;
    // A session that is gone from the answer was taken off its count, too.
    if (leaves && !isListed(event.properties.info.id)) {
      // The false leaves the total alone but still clears what was loaded. If the answer already
      // says 8 after a deletion, the usual handler would make it 7.
      removeSession(target, event.properties.info, false);
    } else applyDirectoryEvent(event, target);
  }
}
