/*
 * Takes two snapshots of one shape, the first from a window's store and the second from the
 * server's answers, so that a test can compare them directly once all work has settled. The return
 * type of held is that of shown, so a field added to one must be added to the other.
 */
import { unwrap } from "solid-js/store";
import type { FerrolinClient, Message, Part } from "../../../platform/agent-server/client";
import { sortById } from "../records/sorted";
import type { DirectorySync } from "../sessions/directory-sync";

/**
 * Both sides are sorted here by id, messages and parts alike, so the order in which they arrived
 * makes no difference.
 */
const conversation = (messages: readonly Message[], partsOf: (id: string) => readonly Part[]) =>
  sortById(messages).map((info) => ({ info, parts: sortById(partsOf(info.id)) }));

/** What a window shows of a folder, with the given conversations open. */
export function shown({ data }: DirectorySync, opened: readonly string[]) {
  const { session, sessionTotal, permission, question, message, part, todo } = unwrap(data);
  return {
    roots: session.filter(({ parentID }) => !parentID),
    total: sessionTotal,
    working: session.filter(({ id }) => data.session_working(id)).map(({ id }) => id),
    requests: [...Object.values(permission).flat(), ...Object.values(question).flat()],
    opened: opened.map((id) => ({
      todos: todo[id],
      messages: conversation(message[id] ?? [], (messageID) => part[messageID] ?? []),
    })),
  };
}

/** The same as the server holds it. */
export async function held(
  client: FerrolinClient<true>,
  opened: readonly string[],
): Promise<ReturnType<typeof shown>> {
  const { data: roots } = await client.session.list({ roots: true });
  const { data: statuses } = await client.session.status();
  const { data: permissions } = await client.permission.list();
  const { data: questions } = await client.question.list();
  // A session without a status counts as resting, just like an idle one.
  const working = Object.entries(statuses).filter(([, { type }]) => type !== "idle");
  return {
    roots: sortById(roots),
    total: roots.length,
    working: working.map(([id]) => id),
    requests: [...permissions, ...questions],
    opened: await Promise.all(
      opened.map(async (sessionID) => {
        // At most 80 messages are asked for, so a window that has loaded more of a conversation
        // would not compare equal.
        const { data } = await client.session.messages({ sessionID, limit: 80 });
        // Keeps the parts by message id, because conversation looks them up after sorting.
        const parts = new Map(data.map((entry) => [entry.info.id, entry.parts]));
        return {
          todos: (await client.session.todo({ sessionID })).data,
          messages: conversation(
            data.map(({ info }) => info),
            (id) => parts.get(id) ?? [],
          ),
        };
      }),
    ),
  };
}
