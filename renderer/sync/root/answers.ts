import { batch } from "solid-js";
import type { FolderPayload } from "../../../platform/agent-server/client";
import { pathKey } from "../../foundation/storage/keys";
import type { ServerEvents } from "../events/event-reader";
import { type DirectoryEventTarget, replayDirectoryEvents } from "../stores/directory-events";

/** Asks about a folder and shows the answer; `kind` is how the names of its events begin. */
export type ReadAnswer = <Answer>(
  directory: string,
  kind: "message." | "permission." | "question." | "session." | "todo." | "vcs.",
  ask: () => Promise<Answer>,
  show: (answer: Answer) => void,
) => Promise<void>;

const LONGEST_WAIT_MS = 1_000;

/** True when events arrive; false when the stream keeps everybody waiting. */
export function firstConnection(events: Pick<ServerEvents, "on" | "isOpen">): Promise<boolean> {
  if (events.isOpen()) return Promise.resolve(true);
  return new Promise((done) => {
    setTimeout(() => done(false), LONGEST_WAIT_MS);
    const stop = events.on("global", ({ type }) => {
      if (type !== "server.connected") return;
      stop();
      done(true);
    });
  });
}

/**
 * An answer is older than the events that came while it was on its way: they go over it again. For
 * that, nothing is asked before events are heard, and asked once more when the stream broke.
 */
export function createAnswerReader(
  events: Pick<ServerEvents, "listen">,
  connected: Promise<unknown>,
  targetOf: (directory: string) => DirectoryEventTarget | undefined,
): ReadAnswer {
  return async (directory, kind, ask, show) => {
    await connected;
    const key = pathKey(directory);
    let told: FolderPayload[] = [];
    let isComplete = false;
    const stop = events.listen(({ name, details }) => {
      if (details.type === "server.connected") isComplete = false;
      // Without the end of a session, its last events would bring it back.
      const counts = details.type.startsWith(kind) || details.type === "session.deleted";
      if (counts && pathKey(name) === key) {
        // The store may hold the event's own records, which the answer will alter.
        told.push(structuredClone(details as FolderPayload));
      }
    });
    try {
      while (!isComplete) {
        told = [];
        isComplete = true;
        const answer = await ask();
        if (!isComplete) continue;
        batch(() => {
          show(answer);
          const target = targetOf(directory);
          if (target) replayDirectoryEvents(told, target);
        });
      }
    } finally {
      stop();
    }
  };
}
