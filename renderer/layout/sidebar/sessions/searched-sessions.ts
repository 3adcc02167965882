import { createEffect, createMemo, createSignal, onCleanup } from "solid-js";
import type { Session } from "../../../../platform/agent-server/client";
import { tellFailure } from "../../../forms/failure";
import { useLanguage } from "../../../foundation/language/context";
import { useGlobalSDK, useGlobalSync } from "../../../sync/bundles/contexts";
import { errorMessage } from "../../../sync/requests/server-error";

/**
 * All conversations of a company while something is searched. The store holds the latest alone, since
 * each change there is drawn at once: thousands would make every answer slow.
 */
export function createSearchedSessions(worktree: string, query: () => string) {
  const sync = useGlobalSync();
  const { event } = useGlobalSDK();
  const { t } = useLanguage();
  const [sessions, setSessions] = createSignal<readonly Session[]>([]);
  const isSearching = createMemo(() => query() !== "");

  createEffect(() => {
    if (!isSearching()) return;
    // Whatever changes meanwhile is in the store from then on, or gone.
    const changed = new Set<string>();
    const withoutChanged = (list: readonly Session[]) => list.filter(({ id }) => !changed.has(id));
    const stop = event.on(worktree, ({ type, properties }) => {
      if (type !== "session.updated" && type !== "session.deleted") return;
      changed.add(properties.info.id);
      setSessions(withoutChanged);
    });
    let isOver = false;
    onCleanup(() => {
      isOver = true;
      stop();
      setSessions([]);
    });

    async function load() {
      try {
        const { session } = sync.client(worktree);
        const { data } = await session.list({ directory: worktree, roots: true });
        if (!isOver) setSessions(withoutChanged(data));
      } catch (error) {
        const description = errorMessage(error, "Erreur inconnue", t);
        if (!isOver) tellFailure(description, "Impossible de charger les sessions");
      }
    }
    void load();
  });
  return sessions;
}
