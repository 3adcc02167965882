/*
 * Draws the button that opens the workflow, with a badge for the count that the active action plan
 * and the work context options give together. A change in either recounts it, and the count's tone
 * picks the badge's colour name.
 */
import { createMemo, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { getWorkflowActionCounter } from "../../data/workflow/actions";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useSessionDesk } from "../desk";

const tones = { hard: "critical", soft: "warning", neutral: "neutral" } as const;

/** How much there is to do in the session's scope, and the way to it. */
export function TolvoWorkflowButton() {
  const { workContextOptions } = useDatabase();
  const { workflow, openWorkflow } = useSessionDesk();
  // While this gives nothing, the button stands without a badge.
  const counter = createMemo(() =>
    getWorkflowActionCounter(workflow.activeActionPlan(), workContextOptions()),
  );
  return (
    <TolvoButton size="small" onClick={openWorkflow}>
      <Show when={counter()}>
        {(count) => (
          <span class="tolvo-canon-badge" data-tone={tones[count().tone]}>
            {count().total}
          </span>
        )}
      </Show>
      Actions
    </TolvoButton>
  );
}
