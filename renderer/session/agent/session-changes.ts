import { createEffect, createMemo, createSignal, on } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { showToast } from "../../kit/toast/toast";
import { useSDK } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import type { ShownSession } from "../shown-session";
import { type AgentCall, toCalls } from "./calls";

const endOf = ({ at }: AgentCall) => at || Number.MAX_SAFE_INTEGER;

/** With those that changed the books before what is loaded of the conversation, and those of sub-agents. */
export function createSessionChanges(shown: ShownSession, calls: () => readonly AgentCall[]) {
  const { client } = useSDK();
  const { t } = useLanguage();
  const [all, setAll] = createSignal<readonly AgentCall[]>([]);

  async function read(sessionID: string) {
    try {
      const { data } = await client.session.changes({ sessionID });
      if (shown.id() === sessionID) setAll(data.flatMap((change) => toCalls(change, change.part)));
    } catch (error) {
      showToast({
        variant: "error",
        title: "Seules les dernières modifications sont affichées",
        description: formatServerError(error, t),
      });
    }
  }
  const tasks = createMemo(
    () => calls().filter(({ tool, status }) => tool === "task" && status === "completed").length,
  );
  createEffect(on(shown.id, () => setAll([])));
  createEffect(
    on([shown.id, shown.historyMore, tasks], ([sessionID, isCut, ended]) => {
      if (sessionID && (isCut || ended > 0)) void read(sessionID);
    }),
  );

  return createMemo(() => {
    const loaded = new Set(calls().map(({ key }) => key));
    const others = all().filter(({ key }) => !loaded.has(key));
    if (others.length === 0) return calls();
    return [...others, ...calls()].sort((one, other) => endOf(one) - endOf(other));
  });
}
