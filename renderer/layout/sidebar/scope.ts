import { createEffect, createSignal, onCleanup } from "solid-js";
import { resolveTolvoSessionWorkContextState } from "../../data/work-context/session-record";
import type { WorkContext } from "../../data/work-context/work-context";
import { listen } from "../../foundation/window-events";
import type { SidebarTarget } from "./target";

/** The scope of the session that is open, or of the start page. */
export function createSidebarScope({ sessionID, sessions }: SidebarTarget) {
  // Every assignment counts: the books may have changed with it.
  const [context, setContext] = createSignal<WorkContext>({ kind: "global" }, { equals: false });

  createEffect(() => {
    const id = sessionID();
    if (!id) {
      setContext({ kind: "global" });
      return;
    }
    const state = resolveTolvoSessionWorkContextState({ sessionId: id, sessions: sessions() });
    if (state.status === "pending") return;
    setContext(state.status === "resolved" ? state.context : { kind: "global" });
  });
  onCleanup(
    listen("tolvo-work-context-changed", ({ sessionId, context: changed }) => {
      if (sessionId === sessionID()) setContext(changed);
    }),
  );
  return context;
}
