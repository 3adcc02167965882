import { Show } from "solid-js";
import { getWorkflowDeadlinePresentation } from "../data/workflow/deadlines";

/** When something is due; a day that has passed stands out. */
export function Deadline(props: { day: string | null | undefined }) {
  const deadline = () => getWorkflowDeadlinePresentation(props.day);
  return (
    <Show when={deadline().label}>
      <small data-urgency={deadline().badge?.variant}>{deadline().label}</small>
    </Show>
  );
}
