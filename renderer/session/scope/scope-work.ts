/*
 * Tells whether a scope's workflow data is already held and loads it on request, from a period's
 * inventory or the company-wide summary. A change to the books from elsewhere starts a refresh
 * while the data is wanted: sync the remote context, reread the period options, then load the
 * scope.
 */
import { onCleanup, untrack } from "solid-js";
import { useDatabase } from "../../data/context";
import type { WorkScope } from "../../data/work-context/work-context";
import { hasTolvoWorkflowSnapshot } from "../../data/workflow/snapshot";
import { listen } from "../../foundation/window-events";

/** What there is to do in a scope: read when it is first needed, and again when others change the books. */
export function createScopeWork(sessionID: () => string | undefined, isWanted: () => boolean) {
  const database = useDatabase();

  const has = (scope: WorkScope) =>
    untrack(() =>
      hasTolvoWorkflowSnapshot(
        scope.kind === "period"
          ? database.workflowDataForPeriod(scope.periodId)
          : database.globalWorkflowData(),
      ),
    );
  const load = (scope: WorkScope) =>
    scope.kind === "period"
      ? database.loadInventory(scope.periodId)
      : database.loadGlobalWorkflowSummary();

  async function refresh(): Promise<void> {
    const current = database.currentWorkContext();
    const sessionId = sessionID() ?? null;
    try {
      await database.ensureRemoteWorkContextSynced(current, { sessionId });
    } catch {
      // A failed sync ends the refresh quietly: neither the options nor the workflow is read
      // again.
      return;
    }
    await database.loadWorkContextOptions({ includeClosed: true, force: true });
    // The context is asked for anew instead of reusing `current`, because it can change during the
    // two awaits.
    await load(database.currentWorkContext());
  }
  onCleanup(
    listen("tolvo-db-changed", (news) => {
      // An event without news counts as a change from elsewhere, since undefined differs from
      // "mutation".
      if (news?.source !== "mutation" && isWanted()) void untrack(refresh);
    }),
  );

  return { has, load };
}
