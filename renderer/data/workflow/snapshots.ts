import { type Accessor, untrack } from "solid-js";
import { sameCompany } from "../answers-in-order";
import type { Books } from "../books";
import {
  emptyWorkflowSnapshot,
  GLOBAL_WORKFLOW_ID,
  parseWorkflowPresentationData,
  type WorkflowSnapshot,
} from "./snapshot";

/** Screens that open together ask for the same snapshot once. */
const WORKFLOW_STATUS_FRESH_MS = 5_000;

/** The state of the work, of each period and of the whole company, as it was read last. */
export function createWorkflowSnapshots(
  { road, calls, company, queries }: Books,
  /** The period that is read when none is named. */
  inventoryPeriodId: Accessor<string | null>,
) {
  async function read(id: string): Promise<WorkflowSnapshot> {
    const isSameCompany = sameCompany(company);
    const scope = id === GLOBAL_WORKFLOW_ID ? { scope: "global" as const } : { period_id: id };
    try {
      const answer = await calls.mcpCall("workflow_status", { read_only: true, ...scope });
      return parseWorkflowPresentationData(answer);
    } catch (error) {
      // Closed books are no fault: the window offers to open them again.
      if (isSameCompany() && untrack(road.platform.dbReady) !== false) {
        console.error("[refreshWorkflowSnapshot]", error);
      }
      throw error;
    }
  }

  const workOn = queries.createKind("workflow", read, {
    onAnswer(snapshot, id) {
      if (id === GLOBAL_WORKFLOW_ID) company.workflow = snapshot;
    },
  });
  // The next session begins with what the last one knew.
  if (company.workflow) workOn(GLOBAL_WORKFLOW_ID).show(company.workflow);

  async function loadInventory(periodId?: string | null): Promise<void> {
    const id = periodId ?? untrack(inventoryPeriodId);
    if (!id) return;
    const work = workOn(id);
    const { readAt = 0 } = untrack(work.status);
    if (work.isCurrent() && Date.now() - readAt < WORKFLOW_STATUS_FRESH_MS) return;
    await queries.renew(work);
  }

  return {
    workOn,
    workflowDataForPeriod: (periodId: string) => workOn(periodId).value(),
    globalWorkflowData: () => workOn(GLOBAL_WORKFLOW_ID).value() ?? emptyWorkflowSnapshot,
    loadInventory,
    loadGlobalWorkflowSummary: () => loadInventory(GLOBAL_WORKFLOW_ID),
  };
}
