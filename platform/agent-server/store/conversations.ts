import type { FolderPayload, Message, Part, ServerEvent, Session, Todo } from "../client/records";
import type { Conversations } from "../host";
import { type IdPrefix, idAbove, newID } from "../ids";
import { RequestError } from "../request-error";
import { type Database, together } from "./database";
import { projectID } from "./projects";
import { conversationQueries } from "./queries";
import { RecentConversations, type StoredMessage } from "./recent-conversations";
import { StreamedParts } from "./streamed-parts";

interface SessionFilter {
  directory: string;
  roots?: boolean;
  archived?: boolean;
  limit?: number;
}

export class ConversationStore implements Conversations {
  /**
   * A flush hands over several parts, which are stored in one transaction, so all of them are
   * written or none.
   */
  private readonly streamed = new StreamedParts((parts) =>
    together(this.database, () => {
      for (const part of parts) this.storePart(part);
    }),
  );
  /** Ids given out, which may not be stored yet. */
  private readonly latestIDs = new Map<string, string>();
  private readonly sessions = new Map<string, Session>();
  private readonly recent = new RecentConversations();
  private readonly queries;
  /** What pages hear once all of it is stored. */
  private held: ServerEvent[] | undefined;

  constructor(
    private readonly database: Database,
    private readonly publish: (event: ServerEvent) => void,
  ) {
    this.queries = conversationQueries(database);
  }

  /**
   * Runs the work in one transaction and holds back its events until that has succeeded. If the
   * work throws, the events are dropped with it, so pages don't hear of changes that were rolled
   * back.
   */
  together<Result>(work: () => Result): Result {
    const events: ServerEvent[] = [];
    this.held = events;
    let result: Result;
    try {
      result = together(this.database, work);
    } catch (error) {
      // It knows some that were never stored.
      this.sessions.clear();
      throw error;
    } finally {
      this.held = undefined;
    }
    // Only now, with `held` reset, so that a change made in answer to one of these events is
    // published directly.
    for (const event of events) this.publish(event);
    return result;
  }

  session(id: string): Session | undefined {
    const session = this.sessions.get(id) ?? this.queries.session(id)[0];
    if (session) this.sessions.set(id, session);
    return session;
  }

  /** As `session`, for requests that can't go on without it. */
  existing(id: string): Session {
    const session = this.session(id);
    if (!session) throw new RequestError("NotFoundError", "Cette conversation n’existe plus.");
    return session;
  }

  list({ directory, roots, archived, limit }: SessionFilter): Session[] {
    const query = roots ? this.queries.rootSessions : this.queries.allSessions;
    // A limit of -1 means no limit to SQLite.
    return query(projectID(directory), archived ? 1 : 0, limit ?? -1);
  }

  createSession(input: Parameters<Conversations["createSession"]>[0]): Session {
    const now = Date.now();
    const { directory, parentID, metadata } = input;
    const kind = parentID ? "Child" : "New";
    const session: Session = {
      id: newID("ses"),
      projectID: projectID(directory),
      directory,
      ...(parentID && { parentID }),
      title: input.title ?? `${kind} session - ${new Date(now).toISOString()}`,
      ...(metadata && { metadata }),
      time: { created: now, updated: now },
    };
    return this.storeSession(session, "session.created");
  }

  updateSession(id: string, change: Parameters<Conversations["updateSession"]>[1]): Session {
    const session = this.existing(id);
    // `time` comes last in the record, so a change can't bring its own, and each update moves the
    // session up in the list.
    const time = { ...session.time, updated: Date.now() };
    return this.storeSession({ ...session, ...change, time }, "session.updated");
  }

  /** What the user changes in the list of sessions doesn't move the session up in it. */
  arrangeSession(
    id: string,
    { archived, ...change }: Partial<Pick<Session, "title" | "metadata">> & { archived?: number },
  ): Session {
    const session = this.existing(id);
    const { archived: before, ...time } = session.time;
    // Leaving `archived` out keeps the former value, 5 stores 5, and 0 drops the field. It has to
    // be dropped and not stored as 0, since `storeSession` counts any defined value as archived.
    const after = archived ?? before;
    return this.storeSession(
      { ...session, ...change, time: { ...time, ...(after && { archived: after }) } },
      "session.updated",
    );
  }

  /** A folder that lies elsewhere now keeps its sessions, with the files that they name. */
  moveSessions(from: string, to: string): void {
    const sessions = this.queries.sessionsOf(projectID(from));
    if (sessions.length === 0) return;
    together(this.database, () => {
      for (const session of sessions) {
        // Messages name the folder in two spellings, as plain text inside JSON and as a file
        // address, and each needs its own replacement.
        for (const form of [inJson, inAddress]) {
          for (const rename of this.queries.renameFolder) {
            rename.run([form(from), form(to), session.id]);
          }
        }
        this.storeSession(
          { ...session, projectID: projectID(to), directory: to },
          "session.updated",
        );
        // The cached messages still have the old paths; the next read takes them from the
        // database.
        this.recent.forget(session.id);
      }
    });
  }

  /** A session and those of its sub-agents, the session first. */
  family(id: string): Session[] {
    // Goes down through sub-agents of sub-agents; a session without children gives only itself.
    const children = this.queries.children(id).flatMap((child) => this.family(child.id));
    return [this.existing(id), ...children];
  }

  deleteSession(id: string): void {
    // Collected before anything is deleted, as neither the children nor their records could be
    // found afterwards.
    const sessions = this.family(id);
    together(this.database, () => {
      for (const { id } of sessions) for (const remove of this.queries.deleteAll) remove.run([id]);
    });
    for (const session of sessions) {
      this.sessions.delete(session.id);
      this.recent.forget(session.id);
      this.streamed.drop((part) => part.sessionID === session.id);
      // The session is passed along because it can no longer be looked up by its id, and `tell`
      // stays silent about sessions that it can't find.
      this.tell(session.id, { type: "session.deleted", properties: { info: session } }, session);
    }
  }

  messages(sessionID: string): StoredMessage[] {
    return this.recent.read(sessionID, () => this.page(sessionID).messages);
  }

  /** The newest messages before the cursor, in conversation order. */
  page(
    sessionID: string,
    limit = Number.MAX_SAFE_INTEGER,
    before = Number.MAX_SAFE_INTEGER,
  ): { messages: StoredMessage[]; next?: number } {
    try {
      // The page is read from the database, so streamed text has to be there first.
      this.flush();
    } catch {
      // On a full disk what was stored can still be read.
    }
    // One more than asked for shows whether older messages remain. With four messages and a limit
    // of 3, four are found, three shown, and `next` is the sequence of the oldest shown. The cap
    // keeps the default limit within what the query is given as a number.
    const found = this.queries.sequences(sessionID, before, Math.min(limit + 1, 2 ** 31));
    const shown = found.slice(0, limit);
    const first = shown.at(-1);
    if (first === undefined) return { messages: [] };
    const messages = this.queries
      .messages(sessionID, first, before)
      .map((info): StoredMessage => ({ info, parts: [] }));
    const byID = new Map(messages.map((message) => [message.info.id, message]));
    // Parts are fetched for the same range in one query and then sorted to their messages by id,
    // instead of one query for each message.
    for (const part of this.queries.parts(sessionID, first, before)) {
      byID.get(part.messageID)?.parts.push(part);
    }
    return { messages, ...(found.length > limit && { next: first }) };
  }

  nextMessageID(sessionID: string): string {
    return this.nextID("msg", sessionID, this.queries.lastMessageID(sessionID)[0]);
  }

  nextPartID(sessionID: string): string {
    return this.nextID("prt", sessionID, this.queries.lastPartID(sessionID)[0]);
  }

  saveMessage(message: Message): void {
    const { sessionID, id } = message;
    // A late result of a deleted session has no place any more.
    if (!this.session(sessionID)) return;
    // Marks an answer that has no end yet; messages of the user count as complete from the start.
    const open = message.role === "assistant" && message.time.completed === undefined;
    this.queries.saveMessage.run([sessionID, id, sessionID, Number(open), JSON.stringify(message)]);
    this.recent.saveMessage(message);
    this.tell(sessionID, { type: "message.updated", properties: { info: message } });
  }

  savePart(part: Part): void {
    if (!this.session(part.sessionID)) return;
    // An older streamed copy would otherwise overwrite the finished part at the next flush.
    this.streamed.drop(({ id }) => id === part.id);
    this.storePart(part);
    this.recent.savePart(part);
    this.tell(part.sessionID, { type: "message.part.updated", properties: { part } });
  }

  appendText(part: Part, delta: string): void {
    const { id: partID, messageID, sessionID } = part;
    if (!this.session(sessionID)) return;
    this.streamed.keep(part);
    this.recent.savePart(part);
    // `part` already contains the delta, so the offset is where it begins: "Bonjour" with the
    // delta "jour" gives 7 - 4 = 3. A page can tell from it whether it has missed a piece.
    const offset = "text" in part ? part.text.length - delta.length : 0;
    this.tell(sessionID, {
      type: "message.part.delta",
      properties: { sessionID, messageID, partID, field: "text", delta, offset },
    });
  }

  removeMessage(sessionID: string, messageID: string): void {
    if (!this.session(sessionID)) return;
    // Dropped before the rows go, or a flush could store parts of a message that no longer exists.
    this.streamed.drop((part) => part.messageID === messageID);
    together(this.database, () => {
      for (const remove of this.queries.removeMessage) remove.run([sessionID, messageID]);
    });
    this.recent.removeMessage(sessionID, messageID);
    this.tell(sessionID, { type: "message.removed", properties: { sessionID, messageID } });
  }

  removePart({ sessionID, messageID, id: partID }: Part): void {
    if (!this.session(sessionID)) return;
    this.streamed.drop(({ id }) => id === partID);
    this.queries.removePart.run([sessionID, partID]);
    // The whole conversation leaves the cache and is read again when next needed.
    this.recent.forget(sessionID);
    const properties = { sessionID, messageID, partID };
    this.tell(sessionID, { type: "message.part.removed", properties });
  }

  saveTodos(sessionID: string, todos: Todo[]): void {
    if (!this.session(sessionID)) return;
    this.queries.saveTodos.run([sessionID, JSON.stringify(todos)]);
    this.tell(sessionID, { type: "todo.updated", properties: { sessionID, todos } });
  }

  todos(sessionID: string): Todo[] {
    return this.queries.todos(sessionID)[0] ?? [];
  }

  /** Sessions with an answer or a tool call that never ended. */
  leftOpen(): string[] {
    return this.queries.leftOpen();
  }

  flush(): void {
    this.streamed.flush();
  }

  private storePart(part: Part): void {
    const { sessionID, messageID, id } = part;
    // A tool call that waits or runs counts as open, so that it can be found after a sudden end.
    const open =
      part.type === "tool" && (part.state.status === "pending" || part.state.status === "running");
    this.queries.savePart.run([
      sessionID,
      id,
      messageID,
      sessionID,
      messageID,
      Number(open),
      JSON.stringify(part),
    ]);
  }

  private storeSession(session: Session, type: "session.created" | "session.updated"): Session {
    const { id, projectID, parentID, time } = session;
    this.queries.saveSession.run([
      id,
      projectID,
      parentID ?? null,
      time.updated,
      Number(time.archived !== undefined),
      JSON.stringify(session),
    ]);
    // Cached before telling, because `tell` looks the session up for its folder. After a move the
    // event thus goes to the new folder.
    this.sessions.set(id, session);
    this.tell(id, { type, properties: { info: session } });
    return session;
  }

  /**
   * Ids have to rise within a session, also when several are given out before the first is stored.
   * So the next one goes above the greater of the last stored and the last given, kept apart by
   * prefix and session.
   */
  private nextID(prefix: IdPrefix, sessionID: string, stored: string | undefined): string {
    const key = `${prefix} ${sessionID}`;
    const given = this.latestIDs.get(key) ?? "";
    const id = idAbove(prefix, stored && stored > given ? stored : given || undefined);
    this.latestIDs.set(key, id);
    return id;
  }

  /**
   * Events carry the folder of their session. Inside `together` they are collected, otherwise
   * published at once.
   */
  private tell(sessionID: string, payload: FolderPayload, session = this.session(sessionID)): void {
    if (!session) return;
    const event = { directory: session.directory, payload };
    if (this.held) this.held.push(event);
    else this.publish(event);
  }
}

/** A path as texts in the records have it, and as the addresses of files do. */
const inJson = (path: string) => JSON.stringify(path).slice(1, -1);
/**
 * `C:\A b` becomes `C:/A%20b`: everything is encoded first, then the separators and the colon of
 * the drive are put back.
 */
const inAddress = (path: string) =>
  encodeURIComponent(path).replaceAll("%5C", "/").replaceAll("%2F", "/").replace("%3A/", ":/");
