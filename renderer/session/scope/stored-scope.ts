/*
 * Reads and writes a session's work scope in the metadata of its record. A new choice is merged
 * into the page's store first, then sent to the server through one promise chain that all sessions
 * of this instance share. If the server call fails, the earlier scope is put back in the page and
 * a notice is shown.
 */
import {
  decodeTolvoSessionWorkContextMetadata,
  mergeTolvoSessionWorkContextMetadata,
  resolveTolvoSessionWorkContextState,
} from "../../data/work-context/session-record";
import type { WorkContext } from "../../data/work-context/work-context";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import { mergeSession } from "../../sync/stores/session-list";
import { sameWorkContext } from "./work-context";

/** The scope in a session's record: it outlives the page, and sub-agents inherit it. */
export function createStoredScope() {
  const { client } = useSDK();
  const sync = useSync();
  const { t } = useLanguage();
  // Tail of the write queue. A failed update is caught inside its own step and resolves to false,
  // so the next write still gets its turn.
  let writing: Promise<unknown> = Promise.resolve();

  const recordOf = (sessionID: string) => sync.session.get(sessionID);

  /** In the page alone: what is chosen shows at once. */
  function show(sessionID: string, context: WorkContext) {
    const session = recordOf(sessionID);
    if (!session) return;
    const metadata = mergeTolvoSessionWorkContextMetadata(session.metadata, context);
    mergeSession({ store: sync.data, setStore: sync.set }, { ...session, metadata });
  }

  async function write(sessionID: string, context: WorkContext): Promise<void> {
    // Read when the write's turn comes, not when it was queued, so that metadata changed in
    // between goes into the merge.
    const others = recordOf(sessionID)?.metadata;
    const metadata = mergeTolvoSessionWorkContextMetadata(others, context);
    await client.session.update({ sessionID, metadata });
  }

  return {
    read: (sessionId: string) =>
      resolveTolvoSessionWorkContextState({ sessionId, sessions: sync.data.session }),

    /** One after the other: each write adds to what the last one left. False after a notice. */
    keep(sessionID: string, context: WorkContext): Promise<boolean> {
      const before = decodeTolvoSessionWorkContextMetadata(recordOf(sessionID)?.metadata);
      // Only a scope that is already in the record can end it here; without one, even the global
      // scope is written.
      if (before && sameWorkContext(before, context)) return Promise.resolve(true);
      show(sessionID, context);
      const written = writing.then(async () => {
        try {
          await write(sessionID, context);
          return true;
        } catch (error) {
          show(sessionID, before ?? { kind: "global" });
          tellFailure(formatServerError(error, t), "Période de travail non enregistrée");
          return false;
        }
      });
      writing = written;
      return written;
    },
  };
}
