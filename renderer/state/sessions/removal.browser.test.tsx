/*
 * Deletes the five loaded sessions out of ten and checks that the total falls by five and not by
 * ten, although the store hears of each deletion twice: from the removal's own answer and from the
 * server's event.
 */
import { expect, test, vi } from "vitest";
import { directory, madeSession } from "../../composer/testing/open-composer";
import { useGlobalSync } from "../../sync/bundles/contexts";
import { openState } from "../testing/open-state";
import { createSessionRemoval } from "./removal";

test("a deleted session is taken off the count once", async () => {
  const time = { created: 1, updated: 1 };
  const sessions = Array.from({ length: 10 }, (_, index) =>
    madeSession({ id: `ses_${index}`, time }),
  );
  const { state, emit } = await openState({
    providers: [],
    answers: {
      "session.list": () => sessions,
      "session.delete": ({ sessionID }) => {
        // The event is emitted before the call answers, as the removal relies on it for the count.
        const index = sessions.findIndex(({ id }) => id === sessionID);
        for (const info of sessions.splice(index, 1)) {
          emit({ directory, payload: { type: "session.deleted", properties: { info } } });
        }
        return true;
      },
    },
    use: () => {
      const sync = useGlobalSync();
      return { removal: createSessionRemoval(sync), store: sync.child(directory)[0] };
    },
  });
  await vi.waitFor(() => expect(state.store.status).toBe("complete"));
  expect([state.store.session.length, state.store.sessionTotal]).toEqual([5, 10]);
  // Walks a copy, because the store's list shrinks with each removal.
  for (const session of [...state.store.session]) await state.removal.remove(session);
  // Five older ones wait below "Charger plus".
  await vi.waitFor(() => expect(state.store.sessionTotal).toBe(5));
  // Leaves time for a late second subtraction, which would push the total below 5.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([state.store.session.length, state.store.sessionTotal]).toEqual([0, 5]);
});
