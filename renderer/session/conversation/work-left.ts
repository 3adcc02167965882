import type { SessionActivity } from "../../activity/activity";
import type { AgentCall } from "../agent/calls";
import type { ShownSession } from "../shown-session";

/** How much of what was done for the messages that the user has rolled back still stands in the books. */
export function countWorkLeft(
  shown: ShownSession,
  calls: readonly AgentCall[],
  activity: Pick<SessionActivity, "events">,
): number {
  const marker = shown.info()?.revert?.messageID;
  if (!marker) return 0;
  const done = new Set(
    calls.flatMap(({ turn, presentation }) =>
      turn >= marker && presentation?._correlation_id ? presentation._correlation_id : [],
    ),
  );
  return activity
    .events()
    .filter(
      ({ isUndone, changes }) =>
        !isUndone && changes.some(({ correlationId }) => done.has(correlationId)),
    ).length;
}
