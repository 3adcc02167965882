import { ReactiveMap } from "@solid-primitives/map";
import { replaceEqualDeep } from "@tanstack/solid-query";
import { type Accessor, untrack } from "solid-js";
import { errorText } from "../../foundation/values";
import { sameCompany } from "../answers-in-order";
import type { Books } from "../books";
import { runTolvoQueryReload } from "../queries/registry";
import {
  emptyWorkflowSnapshot,
  GLOBAL_WORKFLOW_ID,
  hasFields,
  parseWorkflowPresentationData,
  type WorkflowSnapshot,
} from "./snapshot";

/** Screens that open together ask for the same snapshot once. */
const WORKFLOW_STATUS_FRESH_MS = 5_000;

interface Scope {
  readonly boundSessionId: () => string | null;
  /** The period that is read when none is named. */
  readonly inventoryPeriodId: Accessor<string | null>;
}

/** The state of the work, of each period and of the whole company, as it was read last. */
export function createWorkflowSnapshots({ road, calls, company, queries }: Books, scope: Scope) {
  const periods = new ReactiveMap<string, WorkflowSnapshot>();
  const [globalWorkflowData, setGlobal] = company.workflow;
  /** Those whose reading began after the last change of the books. */
  const current = new Set<string>();

  function store(id: string, snapshot: WorkflowSnapshot) {
    if (id === GLOBAL_WORKFLOW_ID) setGlobal((known) => replaceEqualDeep(known, snapshot));
    else periods.set(id, replaceEqualDeep(periods.get(id), snapshot));
  }

  function hasData(id: string): boolean {
    if (id !== GLOBAL_WORKFLOW_ID) return periods.has(id);
    const { periodStatus, inventory, checklist } = globalWorkflowData();
    return periodStatus !== null || hasFields(inventory) || hasFields(checklist);
  }

  async function read(id: string): Promise<void> {
    const query = ["workflow", id];
    const isSameCompany = sameCompany(company);
    current.add(id);
    queries.started(
      query,
      untrack(() => hasData(id)),
    );
    const sessionId = scope.boundSessionId();
    const periodId = id === GLOBAL_WORKFLOW_ID ? undefined : id;
    try {
      const answer = await calls.mcpCall(
        "workflow_status",
        { read_only: true, ...(periodId ? { period_id: periodId } : { scope: "global" }) },
        { sessionId },
      );
      const snapshot = parseWorkflowPresentationData(answer);
      if (!isSameCompany()) return;
      untrack(() => store(id, snapshot));
      queries.succeeded(query);
    } catch (error) {
      if (!isSameCompany()) return;
      queries.failed(query, errorText(error));
      // Closed books are no fault: the window offers to open them again.
      if (untrack(road.platform.dbReady) !== false) {
        console.error("[refreshWorkflowSnapshot]", error);
      }
    }
  }

  async function refreshWorkflowSnapshot(periodId?: string | null): Promise<void> {
    const id = periodId ?? untrack(scope.inventoryPeriodId);
    if (!id) return;
    const query = ["workflow", id];
    const entry = queries.registerQuery(query, () => read(id));
    const readAt = untrack(() => queries.queryState(query)?.updatedAt) ?? 0;
    const isCurrent = current.has(id);
    if (isCurrent && Date.now() - readAt < WORKFLOW_STATUS_FRESH_MS) return;
    await runTolvoQueryReload(entry, { revalidate: !isCurrent });
  }

  type Parts = [
    checklist?: WorkflowSnapshot["checklist"] | null,
    inventory?: WorkflowSnapshot["inventory"] | null,
    actionPlan?: WorkflowSnapshot["actionPlan"] | null,
    planProjection?: WorkflowSnapshot["planProjection"],
    periodStatus?: WorkflowSnapshot["periodStatus"],
  ];

  const toSnapshot = (...parts: Parts): WorkflowSnapshot => {
    const [checklist, inventory, actionPlan, planProjection = null, periodStatus = null] = parts;
    return {
      checklist: checklist ?? emptyWorkflowSnapshot.checklist,
      inventory: inventory ?? emptyWorkflowSnapshot.inventory,
      actionPlan: actionPlan ?? emptyWorkflowSnapshot.actionPlan,
      planProjection,
      periodStatus,
    };
  };

  return {
    workflowDataForPeriod: (periodId: string) => periods.get(periodId),
    globalWorkflowData,
    setWorkflowForPeriod: (periodId: string, ...parts: Parts) =>
      untrack(() => store(periodId, toSnapshot(...parts))),
    setGlobalWorkflowSummary: (...parts: Parts) =>
      untrack(() => store(GLOBAL_WORKFLOW_ID, toSnapshot(...parts))),
    loadInventory: refreshWorkflowSnapshot,
    loadGlobalWorkflowSummary: () => refreshWorkflowSnapshot(GLOBAL_WORKFLOW_ID),
    dropPeriods(periodIds: ReadonlySet<string>) {
      for (const id of periodIds) periods.delete(id);
    },
    booksChanged: () => current.clear(),
    reset: () => periods.clear(),
  };
}
