import { Match, Switch } from "solid-js";
import { agentPhase } from "../../activity/projection/entries";
import { AgentMiniStage } from "../../activity/projection/mini-stage";
import { ViewActivity } from "../../activity/views/view-activity";
import { collectAgentViews } from "../agent/views";
import { useSessionDesk } from "../desk";
import { viewTarget } from "../review/target";
import { PieceTab } from "../side-panel/piece-tab";
import { screens } from "../side-panel/screens";
import type { AgentProjection } from "./projection";

/** What the agent brought up last, in small beside the conversation. */
export function MiniStage(props: { readonly projection: AgentProjection }) {
  const { calls, review, workflow, openReview } = useSessionDesk();
  const scene = () => props.projection.scene();
  const viewId = () => {
    const shown = scene();
    return shown?.kind === "view" ? shown.viewId : undefined;
  };
  const view = () => {
    const id = viewId();
    return id === undefined
      ? undefined
      : collectAgentViews(calls(), true).find((shown) => shown.id === id);
  };
  const docId = () => {
    const shown = scene();
    return shown?.kind === "document" ? shown.docId : undefined;
  };
  return (
    <AgentMiniStage
      label={scene()?.label ?? ""}
      activity={props.projection.activity()}
      phase={agentPhase(props.projection.log())}
      remaining={workflow.activePlanProjection()?.counts.subjects_actionable ?? 0}
      pulses={props.projection.pulses()}
      onOpen={() => {
        const id = viewId();
        openReview(id ? viewTarget(id) : "__workflow__");
      }}
    >
      <Switch>
        <Match when={view()}>{(shown) => <ViewActivity view={shown()} piece={PieceTab} />}</Match>
        <Match when={docId()} keyed>
          {(id) => <PieceTab docId={id} />}
        </Match>
        <Match when={scene()?.kind === "actions"}>
          <screens.plan
            periodId={workflow.panelPeriodId()}
            actionPlan={workflow.activeActionPlan()}
            planProjection={workflow.activePlanProjection()}
            mode={review.planMode()}
            onMode={review.setPlanMode}
            onPromptAgent={() => {}}
          />
        </Match>
        <Match when={scene()?.kind === "declarations"}>
          <screens.declarations
            periodId={workflow.panelPeriodId()}
            desk={review.declarations}
            openTab={() => {}}
          />
        </Match>
      </Switch>
    </AgentMiniStage>
  );
}
