import { For } from "solid-js";
import type { WorkflowIssueExample } from "../../data/workflow/issue-examples";
import { counted } from "../../foundation/plural";
import { groupBy } from "../../foundation/values";
import { WorkflowActionIssueExampleList } from "../../workflow/issue-list";
import { joinParts } from "../events/text";
import type { ActivityEvent } from "../records";

const labels = {
  documents: "Pièces",
  accounting: "Écritures comptables",
  other: "Autres accès liés",
} as const;

interface QuickLink extends WorkflowIssueExample {
  readonly group: keyof typeof labels;
  readonly entityId: string;
}

function linkOf({ target, typology, title, detail }: ActivityEvent): QuickLink[] {
  const entityId = /^document:\/\/([^#]+)/.exec(target ?? "")?.[1];
  if (!entityId) return [];
  const group = typology === "documents" || typology === "accounting" ? typology : "other";
  const text = joinParts([title, detail]) ?? title;
  return [{ group, text, subject: { description: text }, entityType: "document", entityId }];
}

/** Each piece once. */
function quickLinks(events: readonly ActivityEvent[]) {
  const links = groupBy(events.flatMap(linkOf), ({ group }) => group);
  return Object.entries(labels).flatMap(([group, label]) => {
    const pieces = groupBy(links.get(group) ?? [], ({ entityId }) => entityId);
    const examples = [...pieces.values()].flatMap(([first]) => first ?? []);
    return examples.length > 0 ? { label, examples } : [];
  });
}

/** A short way to the pieces of a long episode, closed since the rows below it name them too. */
export function QuickLinks(props: { readonly events: readonly ActivityEvent[] }) {
  return (
    <For each={quickLinks(props.events)}>
      {({ label, examples }) => (
        <details data-slot="activity-links">
          <summary>{`${label} : ${counted(examples.length, "lien")}`}</summary>
          <WorkflowActionIssueExampleList examples={examples} />
        </details>
      )}
    </For>
  );
}
