import {
  decodeTolvoSessionWorkContextMetadata,
  mergeTolvoSessionWorkContextMetadata,
  resolveTolvoSessionWorkContextState,
  workContextStorageKey,
} from "../../data/work-context/session-record";
import type { WorkContext } from "../../data/work-context/work-context";
import { useLanguage } from "../../foundation/language/context";
import { showToast } from "../../kit/toast/toast";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import { mergeSession } from "../../sync/stores/session-list";
import { sameWorkContext } from "./work-context";

/**
 * Where sessions keep their scope: the page's own copy is there at once, the session's metadata
 * outlive the page and are inherited by sub-agents.
 */
export function createStoredScope() {
  const { client } = useSDK();
  const sync = useSync();
  const { t } = useLanguage();
  let writing: Promise<unknown> = Promise.resolve();

  async function write(sessionID: string, context: WorkContext) {
    const metadata = sync.session.get(sessionID)?.metadata;
    const stored = decodeTolvoSessionWorkContextMetadata(metadata);
    if (stored && sameWorkContext(stored, context)) return;
    const merged = mergeTolvoSessionWorkContextMetadata(metadata, context);
    const { data } = await client.session.update({ sessionID, metadata: merged });
    mergeSession({ store: sync.data, setStore: sync.set }, data);
  }

  return {
    read: (sessionId: string | undefined) =>
      resolveTolvoSessionWorkContextState({
        ...(sessionId && { sessionId }),
        sessions: sync.data.session,
        readStoredContext: (id) => localStorage.getItem(workContextStorageKey(id)),
      }),

    keepLocally: (sessionID: string, context: WorkContext) =>
      localStorage.setItem(workContextStorageKey(sessionID), JSON.stringify(context)),

    /** One after the other: each write adds to what the last one left. False after a notice. */
    keepWithSession(sessionID: string, context: WorkContext): Promise<boolean> {
      const written = writing.then(async () => {
        try {
          await write(sessionID, context);
          return true;
        } catch (error) {
          showToast({
            variant: "error",
            title: "Contexte periode non enregistre",
            description: formatServerError(error, t),
          });
          return false;
        }
      });
      writing = written;
      return written;
    },
  };
}
