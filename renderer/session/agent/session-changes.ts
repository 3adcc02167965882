/*
 * Gathers the calls that changed something in the shown session, including those that the loaded
 * messages don't hold. The session id, cut history and the number of parts that hint at other
 * changes decide when the server is asked. Its answer lands in a signal, and the returned memo
 * merges that with the loaded calls, ordered by time.
 */
import { createEffect, createMemo, createSignal, on } from "solid-js";
import type { Part } from "../../../platform/agent-server/client";
import { leftKey } from "../../../platform/agent-server/client/lasting-tools";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import type { ShownSession } from "../shown-session";
import { type AgentCall, toCalls } from "./calls";

/**
 * A call whose time is missing or 0 sorts behind those that have one.
 */
const endOf = ({ at }: AgentCall) => at || Number.MAX_SAFE_INTEGER;

/** With those that changed the books before what is loaded of the conversation, and those of sub-agents. */
export function createSessionChanges(shown: ShownSession, calls: () => readonly AgentCall[]) {
  const { client } = useSDK();
  const { data } = useSync();
  const { t } = useLanguage();
  const [all, setAll] = createSignal<readonly AgentCall[]>([]);

  let readings = 0;
  async function read(sessionID: string) {
    // Each reading takes a number, so that a slow answer can't overwrite a later one: when reading
    // 1 answers after reading 2 began, it is dropped. The id is compared as well, because a
    // session that needs no reading doesn't raise the number.
    readings += 1;
    const reading = readings;
    try {
      const { data: changes } = await client.session.changes({ sessionID });
      if (reading === readings && shown.id() === sessionID)
        setAll(changes.flatMap((change) => toCalls(change, change.part)));
    } catch (error) {
      tellFailure(formatServerError(error, t), "Modifications incomplètes");
    }
  }
  // A sub-agent that failed or was stopped may have changed the books before, and so have answers that
  // were taken back.
  const tellsOfOthers = (part: Part) =>
    part.type === "tool"
      ? part.tool === "task" && !/pending|running/.test(part.state.status)
      : part.type === "text" && part.metadata?.[leftKey] !== undefined;
  // Kept as a count, so that a part that changes without altering the number causes no new
  // request.
  const others = createMemo(
    () => shown.messages().flatMap(({ id }) => data.part[id]?.filter(tellsOfOthers) ?? []).length,
  );
  // Without this, calls of the session that was left would be merged into the next one.
  createEffect(on(shown.id, () => setAll([])));
  createEffect(
    on([shown.id, shown.historyMore, others], ([sessionID, isCut, count]) => {
      if (sessionID && (isCut || count > 0)) void read(sessionID);
    }),
  );

  return createMemo(() => {
    // A call known from both sides counts once, and the loaded one wins.
    const loaded = new Set(calls().map(({ key }) => key));
    const unloaded = all().filter(({ key }) => !loaded.has(key));
    if (unloaded.length === 0) return calls();
    return [...unloaded, ...calls()].sort((one, other) => endOf(one) - endOf(other));
  });
}
