import { reconcile } from "solid-js/store";
import type { FerrolinClient, Todo } from "../../../platform/agent-server/client";
import { diffs } from "../records/normalise";
import { retry } from "../requests/retry";
import { isNotFound } from "../requests/server-error";
import type { ReadAnswer } from "../root/answers";
import type { DirectoryReader, DirectoryWriter } from "../stores/directory-store";
import { mergeSession } from "../stores/session-list";

interface SessionReadsInput {
  readonly directory: string;
  readonly client: FerrolinClient<true>;
  readonly read: ReadAnswer;
  readonly store: DirectoryReader;
  readonly setStore: DirectoryWriter;
  readonly setSessionTodo: (sessionID: string, todos: readonly Todo[]) => void;
  /** Answers about other sessions come too late. */
  readonly isTracked: (sessionID: string) => boolean;
}

/** Reads what the server holds of a session besides its messages. */
export function createSessionReads(input: SessionReadsInput) {
  const { directory, client, read, store, setStore, setSessionTodo, isTracked } = input;

  return {
    async session(sessionID: string) {
      try {
        await read(
          directory,
          "session.",
          () => retry(() => client.session.get({ sessionID })),
          ({ data }) => {
            // Merged into the session list rather than set, and an answer without data leaves the
            // list as it is.
            if (isTracked(sessionID) && data) mergeSession({ store, setStore }, data);
          },
        );
      } catch (error) {
        // A session that is gone from the server is no failure once nobody tracks it. For a
        // tracked one the error is passed on, as is every other error.
        if (isTracked(sessionID) || !isNotFound(error)) throw error;
      }
    },
    diff: (sessionID: string) =>
      read(
        directory,
        "session.",
        () => retry(() => client.session.diff({ sessionID })),
        ({ data }) => {
          if (!isTracked(sessionID)) return;
          // Matched by file, so entries for the same file are updated in place and what shows them
          // isn't rebuilt.
          setStore("session_diff", sessionID, reconcile(diffs(data), { key: "file" }));
        },
      ),
    todo: (sessionID: string) =>
      read(
        directory,
        "todo.",
        () => retry(() => client.session.todo({ sessionID })),
        ({ data }) => {
          if (!isTracked(sessionID)) return;
          const todos = data ?? [];
          setStore("todo", sessionID, reconcile(todos, { key: "id" }));
          // The same list goes to a second holder besides the folder's store; both writes stand
          // behind the tracking check, so neither gets a late answer.
          setSessionTodo(sessionID, todos);
        },
      ),
  };
}
