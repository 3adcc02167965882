/*
 * Joins the parts that read and change the books of one folder into the single object that screens
 * use. Reads are kept by `queries`, tool calls go out through `calls`, and changes pass through
 * `runner`, which asks back for the keys to follow and whether the screens have ended. Two window
 * events reach in from outside: news of changed books leads to reading again, and a change of
 * company to forgetting. State has three lifetimes: the bound session belongs to the module, the
 * work context to the folder's memory, the inventory period to this instance.
 */
import { createSignal, onCleanup, untrack } from "solid-js";
import { pause } from "../foundation/pause";
import { listen } from "../foundation/window-events";
import { getSirenFromWorktree } from "../state/layout/company-folder";
import type { Books } from "./books";
import { type BooksRoad, createToolCalls } from "./calls/tool-calls";
import { forgetCompany, memoryOf } from "./company-memory";
import { createDocuments } from "./documents/documents";
import { createAccountingActions } from "./mutations/actions";
import { createMutationRunner } from "./mutations/runner";
import { withReadings } from "./open-books";
import { createHistories } from "./queries/histories";
import { createPathLookups } from "./queries/path-lookups";
import { createQueries, type QueryKey } from "./queries/queries";
import { createTables } from "./queries/tables";
import { createUnused } from "./unused";
import { createPeriodOptions } from "./work-context/period-options";
import { createRemoteSync } from "./work-context/remote-sync";
import type { WorkContext } from "./work-context/work-context";
import { GLOBAL_WORKFLOW_ID } from "./workflow/snapshot";
import { createWorkflowSnapshots } from "./workflow/snapshots";

/** The chat session for which the tools are called; it stays while its screens are made anew. */
let boundSession: string | null = null;
/**
 * Handed on as a function, so a session bound after the database was made is still seen.
 */
const boundSessionId = () => boundSession;

/** Everything that screens read and change of the books of one folder. */
export function createDatabase(road: BooksRoad) {
  const { directory } = road.sdk;
  const company = memoryOf(directory);
  // Read through a function or after a wait, since it may turn true while work is under way.
  let closed = false;
  onCleanup(() => {
    closed = true;
  });

  const queries = createQueries();
  const [workContext, setWorkContext] = company.workContext;
  const [inventoryPeriodId, setInventoryPeriodId] = createSignal<string | null>(null);

  // A named period wins over the work context. While period "p1" is worked on, no argument gives
  // ["workflow", "p1"] and "p2" gives ["workflow", "p2"]; null counts as no argument. `untrack`
  // keeps a caller's effect from running again when the context changes.
  const workflowInvalidationKey = (periodId?: string | null): QueryKey => {
    const current = untrack(workContext);
    const scope = current.kind === "period" ? current.periodId : GLOBAL_WORKFLOW_ID;
    return ["workflow", periodId ?? scope];
  };
  // Built anew at each call, because its last key depends on what is worked on at that moment.
  const followedKeys = () => [["document"], ["view"], workflowInvalidationKey()];

  const runner = createMutationRunner(queries, {
    followedKeys,
    closed: () => closed,
  });
  const calls = createToolCalls(road, { boundSessionId, currentChange: runner.currentChange });
  const books: Books = { road, calls, company, queries };

  const ensureRemoteWorkContextSynced = createRemoteSync(books, boundSessionId);
  const lookups = createPathLookups(books);
  const documents = createDocuments(books);
  const workflow = createWorkflowSnapshots(books, inventoryPeriodId);
  const periods = createPeriodOptions(books, {
    removed(periodIds) {
      for (const id of periodIds) workflow.workOn(id).forget();
    },
    // Both signals must go, or `currentPeriodId` would still give the removed period to an undo.
    currentRemoved() {
      setWorkContext({ kind: "global" });
      setInventoryPeriodId(null);
    },
  });
  const actions = createAccountingActions({
    calls,
    runMutation: runner.runMutation,
    revalidateQueries: queries.revalidateQueries,
    workflowInvalidationKey,
    dropDocument: (docId) => documents.pieceOf(docId).forget(),
    // The period of the work context comes first, then the one of the inventory; null when neither
    // is set.
    currentPeriodId() {
      const current = untrack(workContext);
      return current.kind === "period" ? current.periodId : untrack(inventoryPeriodId);
    },
  });

  // Leaves the bound session as it is, since that one isn't tied to the folder.
  function forget() {
    forgetCompany(company);
    lookups.forgetPaths();
    queries.reset();
    setInventoryPeriodId(null);
  }

  onCleanup(
    listen("tolvo-db-changed", (news) => {
      // Stands before the check of the source, so paths are forgotten after the page's own changes
      // too.
      lookups.forgetPaths();
      // After a change of its own the page has read again what it touched.
      if (news?.source === "mutation") return;
      void queries.revalidateQueries(followedKeys());
    }),
  );
  onCleanup(
    listen("tolvo-company-scope-changed", async (scope) => {
      // Its own books, opened anew, are read again with the news that follows.
      if (scope?.siren !== getSirenFromWorktree(directory)) forget();
      // Without a scope there is nothing to load; what had to be forgotten is gone by now.
      if (scope?.mode !== "company") return;
      await pause(50);
      // Screens of the company that was left are about to end.
      const own = getSirenFromWorktree(directory) ?? scope.siren;
      if (!closed && own === scope.siren) await periods.loadWorkContextOptions();
    }),
  );

  const { runMutation, isPending } = runner;

  return {
    ...withReadings({ directory, ...calls, runMutation, isPending }),
    ...createUnused(books, { documents, workflow, runner, workflowInvalidationKey }),
    ...createTables(books),
    ...createHistories(books, boundSessionId),
    queryState: queries.queryState,
    revalidateQueries: queries.revalidateQueries,
    resolveDocumentByPath: lookups.resolveDocumentByPath,
    resolveDeclarationArtifactByPath: lookups.resolveDeclarationArtifactByPath,

    documentDetail: documents.documentDetail,
    loadDocument: documents.loadDocument,

    workflowDataForPeriod: workflow.workflowDataForPeriod,
    globalWorkflowData: workflow.globalWorkflowData,
    loadInventory: workflow.loadInventory,
    loadGlobalWorkflowSummary: workflow.loadGlobalWorkflowSummary,

    ...periods,
    currentWorkContext: workContext,
    setCurrentWorkContext: (context: WorkContext) => void setWorkContext(context),
    inventoryPeriodId,
    persistInventoryPeriodId: (periodId: string | null) => void setInventoryPeriodId(periodId),
    // Outlives this instance, as the variable is the module's; null unbinds.
    bindWorkflowSession(sessionId: string | null) {
      boundSession = sessionId;
    },
    ensureRemoteWorkContextSynced,

    ...actions,
    areSentTaken: runner.areSentTaken,
  };
}

export type Database = ReturnType<typeof createDatabase>;
