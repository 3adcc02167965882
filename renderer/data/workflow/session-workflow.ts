/*
 * Derives what a session page shows of its workflow from the database's snapshots: checklist,
 * inventory, action plan, number of actions and declarations ready to file. The scope's accessors
 * choose between the company's snapshot and that of the selected period, and memos recompute when
 * either changes. One effect asks for a missing snapshot, another clears the highlight outside a
 * company session. It has to be created under a reactive owner, with which its memos and effects
 * are disposed.
 */
import { type Accessor, createEffect, createMemo, on, untrack } from "solid-js";
import type { PlanProjection } from "../../../platform/accounting/records/plan-projection";
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import type { Fields } from "../../foundation/values";
import type { Database } from "../database";
import { flattenWorkflowActions, parseActionPlan } from "./action-plan";
import {
  getWorkflowActionCounter,
  getWorkflowActionFormCode,
  getWorkflowActionPeriodId,
} from "./actions";
import {
  countableTolvoDeclarationDepositRows,
  declarationDepositTarget,
} from "./declarations-to-deposit";
import { parseInventory } from "./inventory";
import { createWorkflowResolvedStore } from "./resolved-store";
import {
  hasTolvoWorkflowSnapshot,
  type PeriodStatus,
  shouldLoadTolvoWorkflowForActiveTab,
  type WorkflowSnapshot,
} from "./snapshot";

/** What the session page knows of its scope. */
interface SessionScope {
  readonly isCompanySession: Accessor<boolean>;
  readonly viewMode: Accessor<"global" | "period">;
  readonly selectedPeriodId: Accessor<string | null>;
  /** Whether the session's work context is still being brought back. */
  readonly restoring: Accessor<boolean>;
  readonly activeReviewTarget: Accessor<string | null | undefined>;
  /** What the agent's last action changed in the scope, if it told. */
  readonly latestWorkflowEffects: Accessor<unknown>;
}

/** A snapshot as the page reads it: parts that hold nothing are null. */
interface ScopeWorkflow {
  readonly checklist: Fields | null;
  readonly inventory: WorkflowInventory | null;
  readonly periodStatus: PeriodStatus | null;
}

const nothing: ScopeWorkflow = { checklist: null, inventory: null, periodStatus: null };

/**
 * The arrays serve as a sign that a part was really filled: a checklist without groups or an
 * inventory without phases becomes null, and so doesn't count as something known.
 */
function toScopeWorkflow(snapshot: WorkflowSnapshot | undefined): ScopeWorkflow {
  if (!snapshot) return nothing;
  const { checklist, inventory, periodStatus } = snapshot;
  return {
    checklist: Array.isArray(checklist.groups) ? checklist : null,
    inventory: Array.isArray(inventory.phases) ? parseInventory(inventory) : null,
    periodStatus,
  };
}

/**
 * An empty list of groups or phases still counts, because it's the presence of the part that is
 * tested.
 */
const holdsAny = (workflow: ScopeWorkflow) => Object.values(workflow).some(Boolean);

/** The state of the work in a session's scope, and the figures of the dock above the composer. */
export function createSessionWorkflow(
  database: Pick<
    Database,
    | "globalWorkflowData"
    | "workflowDataForPeriod"
    | "loadInventory"
    | "loadGlobalWorkflowSummary"
    | "workContextOptions"
  >,
  scope: SessionScope,
) {
  const periodId = scope.selectedPeriodId;
  // Without a selected period there is no period snapshot, and the database isn't asked for one.
  const periodSnapshot = () => {
    const id = periodId();
    return id ? database.workflowDataForPeriod(id) : undefined;
  };
  const activeSnapshot = () =>
    scope.viewMode() === "global" ? database.globalWorkflowData() : periodSnapshot();

  // Both scopes are kept whatever the view mode, as the summary below accepts either.
  const company = createMemo(() => toScopeWorkflow(database.globalWorkflowData()));
  const period = createMemo(() => toScopeWorkflow(periodSnapshot()));
  const activeActionPlan = createMemo(() => parseActionPlan(activeSnapshot()?.actionPlan));
  const activePlanProjection = (): PlanProjection | null =>
    activeSnapshot()?.planProjection ?? null;

  // Only these three sources run the effect again. The snapshot is read untracked, so its arrival,
  // or a later change of it, doesn't start another load.
  createEffect(
    on([scope.activeReviewTarget, periodId, scope.restoring], ([activeDiff, id, restoring]) => {
      const held = untrack(id ? periodSnapshot : database.globalWorkflowData);
      const hasWorkflowSnapshot = hasTolvoWorkflowSnapshot(held);
      if (!shouldLoadTolvoWorkflowForActiveTab({ activeDiff, restoring, hasWorkflowSnapshot }))
        return;
      // What is loaded depends on whether a period is selected, not on the view mode.
      void (id ? database.loadInventory(id) : database.loadGlobalWorkflowSummary());
    }),
  );

  const resolved = createWorkflowResolvedStore();
  /** The period that the panels show; none for the whole company. */
  const panelPeriodId = () => (scope.viewMode() === "period" ? periodId() : null);
  createEffect(() => {
    if (!scope.isCompanySession()) resolved.setHighlight(null);
  });

  const hasSummary = createMemo(() => {
    // Outside a company session this comes first, so effects or snapshots left from before can't
    // bring the figures back.
    if (!scope.isCompanySession()) return false;
    // Effects told by the agent are enough on their own, even before any snapshot holds something.
    return Boolean(scope.latestWorkflowEffects()) || holdsAny(period()) || holdsAny(company());
  });
  const actionCount = createMemo(() => {
    // Undefined means that nothing is known, while 0 means that the work is known and no action
    // was counted.
    if (!hasSummary()) return undefined;
    const counter = getWorkflowActionCounter(activeActionPlan(), database.workContextOptions());
    return counter?.total ?? 0;
  });

  const declarationsToDeposit = createMemo(() => {
    const { inventory } = scope.viewMode() === "global" ? company() : period();
    // Prepared, and yet incomplete: that is told with the actions.
    const waiting = flattenWorkflowActions(activeActionPlan()).filter(
      ({ blocked_by }) => blocked_by.length > 0,
    );
    // Both form code and period must match, so a blocked return for one period doesn't hide the
    // same form in another. Codes are in upper case here and compared exactly. Inside the
    // callback, periodId is the row's own value and hides the accessor of that name.
    return countableTolvoDeclarationDepositRows(inventory, periodId()).filter(
      ({ code, periodId }) =>
        !waiting.some(
          (one) =>
            getWorkflowActionFormCode(one) === code && getWorkflowActionPeriodId(one) === periodId,
        ),
    );
  });

  return {
    company,
    period,
    activeActionPlan,
    activePlanProjection,
    resolved,
    panelPeriodId,
    /** Nothing outside of a company session, or before anything is known. */
    actionCount,
    declarationsToDeposit,
    // Built from the filtered list, so a blocked declaration neither becomes the target nor turns
    // a single one into a summary.
    declarationsTarget: () => declarationDepositTarget(declarationsToDeposit(), periodId()),
  };
}
