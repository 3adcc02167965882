import { For } from "solid-js";
import { counted } from "../../foundation/plural";
import { WorkflowActionIssueExampleList } from "../../workflow/issue-list";
import { quickLinks } from "../episodes/links";
import type { ActivityEvent } from "../records";

/** A short way to the pieces of a long episode, closed since the rows below it name them too. */
export function QuickLinks(props: { readonly events: readonly ActivityEvent[] }) {
  return (
    <For each={quickLinks(props.events)}>
      {({ label, examples }) => (
        <details data-slot="activity-links">
          <summary>{`${label}\u00a0: ${counted(examples.length, "lien")}`}</summary>
          <WorkflowActionIssueExampleList examples={examples} />
        </details>
      )}
    </For>
  );
}
