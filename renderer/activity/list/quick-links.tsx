import { For } from "solid-js";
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

interface QuickLink {
  readonly group: keyof typeof labels;
  readonly text: string;
  readonly entityType: "document";
  readonly entityId: string;
}

function linkOf({ target, typology, title, detail }: ActivityEvent): QuickLink[] {
  const entityId = /^document:\/\/([^#]+)/.exec(target ?? "")?.[1];
  if (!entityId) return [];
  const group = typology === "documents" || typology === "accounting" ? typology : "other";
  return [{ group, text: joinParts([title, detail]) ?? "", entityType: "document", entityId }];
}

/** Each piece once, above the rows of a long episode. */
export function quickLinks(events: readonly ActivityEvent[]) {
  const links = groupBy(events.flatMap(linkOf), ({ group }) => group);
  return Object.entries(labels).flatMap(([group, label]) => {
    const pieces = groupBy(links.get(group) ?? [], ({ entityId }) => entityId);
    const examples = [...pieces.values()].flatMap(([first]) => first ?? []);
    return examples.length > 0 ? { label, examples } : [];
  });
}

export function QuickLinks(props: { readonly events: readonly ActivityEvent[] }) {
  return (
    <For each={quickLinks(props.events)}>
      {({ label, examples }) => (
        <div data-slot="activity-links">
          <p data-slot="activity-note">{`${label} : ${counted(examples.length, "lien")}`}</p>
          <WorkflowActionIssueExampleList examples={examples} isHeaded />
        </div>
      )}
    </For>
  );
}
