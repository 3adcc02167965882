import { type Accessor, createEffect, createMemo, createSignal, on } from "solid-js";
import { isForUser } from "../../data/agent-views";
import type { AgentCall } from "../agent/calls";
import { isView } from "../agent/views";
import type { ShownSession } from "../shown-session";

/** Whether the agent has shown a view that another tab hides, since the user last looked there. */
export function createHiddenView(
  shown: Pick<ShownSession, "id">,
  calls: Accessor<readonly AgentCall[]>,
  isInFront: Accessor<boolean>,
): Accessor<boolean> {
  const [seenAt, setSeenAt] = createSignal(Date.now());
  createEffect(on([shown.id, isInFront], () => setSeenAt(Date.now()), { defer: true }));
  const isNews = ({ status, at, presentation }: AgentCall) =>
    status === "completed" && at > seenAt() && isView(presentation) && isForUser(presentation);
  return createMemo(() => !isInFront() && calls().some(isNews));
}
