import type { Message, Part, Session, Todo } from "../client/records";
import type { Database } from "./database";
import { records } from "./records";

/**
 * A new message or part gets the highest sequence of its session or message plus one: after 1, 2
 * and 3 comes 4, and the first gets 1. Saving a known id again changes `open` and `record` but
 * keeps its place. Ids are read through `json_quote` because a bare id isn't JSON that `records`
 * could parse.
 */
export function conversationQueries(database: Database) {
  // The condition becomes part of the SQL text, so only fixed text may come here. Callers bind
  // project, archived and limit; the id settles the order of sessions with equal times.
  const sessions = (condition: string) =>
    records<Session>(
      database,
      `SELECT record FROM session WHERE project = ? AND archived = ? ${condition}
       ORDER BY updated DESC, id LIMIT ?`,
    );
  const run = (statement: string) => database.prepare(statement);
  // Lists of statements work only when all are run, as no foreign key clears the rest.
  // `renameFolder` replaces text within the JSON, so both folders must be bound as JSON writes
  // them: a backslash stands doubled there.
  return {
    session: records<Session>(database, "SELECT record FROM session WHERE id = ?"),
    sessionsOf: records<Session>(database, "SELECT record FROM session WHERE project = ?"),
    renameFolder: ["part", "message", "todo"].map((table) =>
      run(`UPDATE ${table} SET record = replace(record, ?, ?) WHERE session = ?`),
    ),
    children: records<Session>(database, "SELECT record FROM session WHERE parent = ?"),
    rootSessions: sessions("AND parent IS NULL"),
    allSessions: sessions(""),
    saveSession: run(
      `INSERT INTO session (id, project, parent, updated, archived, record)
       VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET project = excluded.project,
         updated = excluded.updated, archived = excluded.archived, record = excluded.record`,
    ),
    deleteAll: ["part", "message", "todo"]
      .map((table) => run(`DELETE FROM ${table} WHERE session = ?`))
      .concat(run("DELETE FROM session WHERE id = ?")),
    sequences: records<number>(
      database,
      `SELECT sequence FROM message WHERE session = ? AND sequence < ?
       ORDER BY sequence DESC LIMIT ?`,
    ),
    messages: records<Message>(
      database,
      `SELECT record FROM message WHERE session = ? AND sequence >= ? AND sequence < ?
       ORDER BY sequence`,
    ),
    parts: records<Part>(
      database,
      `SELECT part.record FROM message JOIN part
         ON part.session = message.session AND part.message = message.id
       WHERE message.session = ? AND message.sequence >= ? AND message.sequence < ?
       ORDER BY message.sequence, part.sequence`,
    ),
    lastMessageID: records<string>(
      database,
      "SELECT json_quote(id) FROM message WHERE session = ? ORDER BY id DESC LIMIT 1",
    ),
    lastPartID: records<string>(
      database,
      "SELECT json_quote(id) FROM part WHERE session = ? ORDER BY id DESC LIMIT 1",
    ),
    saveMessage: run(
      `INSERT INTO message (session, id, sequence, open, record)
       VALUES (?, ?, (SELECT coalesce(max(sequence), 0) + 1 FROM message WHERE session = ?), ?, ?)
       ON CONFLICT (session, id) DO UPDATE SET open = excluded.open, record = excluded.record`,
    ),
    savePart: run(
      `INSERT INTO part (session, id, message, sequence, open, record)
       VALUES (?, ?, ?,
         (SELECT coalesce(max(sequence), 0) + 1 FROM part WHERE session = ? AND message = ?), ?, ?)
       ON CONFLICT (session, id) DO UPDATE SET open = excluded.open, record = excluded.record`,
    ),
    removeMessage: [
      run("DELETE FROM part WHERE session = ? AND message = ?"),
      run("DELETE FROM message WHERE session = ? AND id = ?"),
    ],
    removePart: run("DELETE FROM part WHERE session = ? AND id = ?"),
    saveTodos: run(
      `INSERT INTO todo (session, record) VALUES (?, ?)
       ON CONFLICT (session) DO UPDATE SET record = excluded.record`,
    ),
    todos: records<Todo[]>(database, "SELECT record FROM todo WHERE session = ?"),
    leftOpen: records<string>(
      database,
      `SELECT json_quote(session) FROM message WHERE open
       UNION SELECT json_quote(session) FROM part WHERE open`,
    ),
  };
}
