import { createMemo, createSignal, untrack } from "solid-js";
import type { UserMessage } from "../../../platform/agent-server/client";
import { searchById } from "../../sync/records/sorted";

/** So many turns are listed when a conversation opens, and come at a time when one reads further back. */
const STEP = 40;

/** The latest turns of a conversation: a long one opens as quickly as a short one. */
export function createShownTurns(all: () => readonly UserMessage[]) {
  const [firstID, setFirstID] = createSignal(untrack(all).at(-STEP)?.id ?? "");
  const start = createMemo(() => searchById(all(), firstID()).index);

  /** Without an id, those that come later are shown too. */
  function startAt(index: number) {
    const next = Math.max(0, index);
    setFirstID((next > 0 && all()[next]?.id) || "");
    return next;
  }

  return {
    questions: createMemo(() => (start() > 0 ? all().slice(start()) : all())),
    /** How many are still hidden. */
    showOlder: () => untrack(() => startAt(start() - STEP)),
    showAll: () => setFirstID(""),
    /** Lists a turn with some before it, so that one can read on upwards. */
    showTo(id: string) {
      if (id < untrack(firstID)) untrack(() => startAt(searchById(all(), id).index - STEP));
    },
  };
}
