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

/** Resolves when events arrive; a stream that does not open keeps nobody waiting for long. */
export function firstConnection(events: Pick<ServerEvents, "on">): Promise<void> {
  return new Promise((done) => {
    setTimeout(done, LONGEST_WAIT_MS);
    const stop = events.on("global", ({ type }) => {
      if (type !== "server.connected") return;
      stop();
      done();
    });
  });
}

/**
 * An answer is older than the events that came while it was on its way: they go over it again. For
 * that, nothing is asked before events are heard.
 */
export function createAnswerReader(
  events: Pick<ServerEvents, "listen">,
  connected: Promise<void>,
  targetOf: (directory: string) => DirectoryEventTarget | undefined,
): ReadAnswer {
  return async (directory, kind, ask, show) => {
    await connected;
    const key = pathKey(directory);
    const told: FolderPayload[] = [];
    const stop = events.listen(({ name, details }) => {
      if (details.type.startsWith(kind) && pathKey(name) === key) {
        // The store may hold the event's own records, which the answer will alter.
        told.push(structuredClone(details as FolderPayload));
      }
    });
    try {
      const answer = await ask();
      batch(() => {
        show(answer);
        const target = targetOf(directory);
        if (target) replayDirectoryEvents(told, target);
      });
    } finally {
      stop();
    }
  };
}
