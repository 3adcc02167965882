/*
 * Picks which of the agent's views to show and hands it to the panel, with the others to choose
 * from. Calls become views, the review's target names one of them, and without a match the most
 * recently read view stands in. A choice in the panel goes back through the review's target, so
 * both ways lead through the same state.
 */
import { createEffect, createMemo, on, Show } from "solid-js";
import { selectViewStep } from "../../activity/views/view-steps";
import { ViewsPanel } from "../../activity/views/views-panel";
import type { AgentView } from "../../data/agent-views";
import { collectAgentViews } from "../agent/views";
import { useSessionDesk } from "../desk";
import { PieceTab } from "../side-panel/piece-tab";
import type { ReviewTarget } from "./target";

/** Whoever comes back to the views finds the step that they have picked since. */
let followed: ReviewTarget | undefined;

/** The views that the agent opened: the one that was asked for, else the one it looked at last. */
export function AgentViews() {
  const { calls, review, projection, openTab } = useSessionDesk();
  const isReplayed = ({ id }: AgentView) => id === projection?.replayedView();
  const views = createMemo(() =>
    collectAgentViews(calls(), true).filter((view) => view.shown || isReplayed(view)),
  );
  const target = () => {
    const wanted = review.target();
    return wanted?.kind === "view" ? wanted : undefined;
  };
  // Sorted by the time of the last step, on a copy, since the memo's own array must keep its
  // order. A view without steps counts as 0 and comes first.
  const newest = () =>
    views().toSorted((one, other) => (one.steps.at(-1)?.at ?? 0) - (other.steps.at(-1)?.at ?? 0));
  const current = () => views().find(({ id }) => id === target()?.viewId) ?? newest().at(-1);

  createEffect(
    on(target, (wanted) => {
      const view = views().find(({ id }) => id === wanted?.viewId);
      // Compared by identity, against a variable that outlives the component: the same target seen
      // again after a return does not overwrite the step picked meanwhile.
      if (!view || !wanted?.stepId || wanted === followed) return;
      followed = wanted;
      selectViewStep(view, wanted.stepId);
    }),
  );
  return (
    <Show when={current()}>
      {(view) => (
        <ViewsPanel
          views={views()}
          current={view()}
          onSelect={(viewId) => review.show({ kind: "view", viewId })}
          openTab={openTab}
          piece={PieceTab}
        />
      )}
    </Show>
  );
}
