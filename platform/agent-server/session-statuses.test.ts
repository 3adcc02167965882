/*
 * Checks that a provider's pause in a sub-agent is also published for the session that started it,
 * and withdrawn afterwards.
 */
import { expect, test } from "vitest";
import type { Session, SessionStatus } from "./client/records";
import { SessionStatuses } from "./session-statuses";

test("a provider that lets a sub-agent wait is told where the user looks, until it answers", () => {
  const sessions = [{ id: "books" }, { id: "reader", parentID: "books" }] as Session[];
  const told: SessionStatus[] = [];
  const statuses = new SessionStatuses(
    (id) => sessions.find((session) => session.id === id),
    ({ payload }) => {
      if (payload.type !== "session.status" || payload.properties.sessionID !== "books") return;
      told.push(payload.properties.status);
    },
  );
  const pause = { type: "retry", attempt: 1, message: "La limite est atteinte.", next: 0 } as const;
  statuses.set("books", { type: "busy" });
  // The first busy isn't told to `books`, as no pause is involved; the pause and the busy that
  // ends it are, which makes three events with its own.
  for (const status of [{ type: "busy" }, pause, { type: "busy" }] as const) {
    statuses.set("reader", status);
  }
  expect(told).toEqual([{ type: "busy" }, pause, { type: "busy" }]);
});
