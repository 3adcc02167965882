/*
 * Shows the workflow screen for one period from the snapshot that the database holds. A load is
 * requested when the tab comes into view without a snapshot, and on database changes while it is
 * in view.
 */
import { createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";
import { useDatabase } from "../../data/context";
import { parseActionPlan } from "../../data/workflow/action-plan";
import { hasTolvoWorkflowSnapshot } from "../../data/workflow/snapshot";
import { listen } from "../../foundation/window-events";
import type { PlanMode } from "../../workflow/workflow-screen";
import { useSessionDesk } from "../desk";
import { screens } from "./screens";

/** What there is to do for a period, whatever the session works on. */
export function PeriodTab(props: { tab: string; periodId: string }) {
  const database = useDatabase();
  const { scope, panelTabs, askAgent } = useSessionDesk();
  const snapshot = () => database.workflowDataForPeriod(props.periodId);
  const actionPlan = createMemo(() => parseActionPlan(snapshot()?.actionPlan));
  const [mode, setMode] = createSignal<PlanMode>("actions");
  // A session that is still being restored counts as not shown; when restoring ends, this turns
  // true and the effect below runs.
  const isShown = () => panelTabs.activeTab() === props.tab && !scope.restoring();

  // Once for each time it is shown: a reading that fails isn't tried over and over.
  createEffect(
    on(createMemo(isShown), (shown) => {
      // The snapshot is read inside the handler of on, which doesn't track it. Tracking it would
      // start another load whenever a failed one left the snapshot changed but unusable.
      if (shown && !hasTolvoWorkflowSnapshot(snapshot()))
        void database.loadInventory(props.periodId);
    }),
  );
  onCleanup(
    listen("tolvo-db-changed", () => {
      if (isShown()) void database.loadInventory(props.periodId);
    }),
  );
  return (
    <screens.plan
      periodId={props.periodId}
      actionPlan={actionPlan()}
      planProjection={snapshot()?.planProjection ?? null}
      mode={mode()}
      onMode={setMode}
      onPromptAgent={(prompt, periodId) => void askAgent(prompt, periodId)}
    />
  );
}
