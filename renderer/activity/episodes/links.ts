/*
 * Makes links from events to the documents they opened, sorted under three headings. Events with
 * another kind of target, such as a declaration, give none.
 */
import type { WorkflowIssueExample } from "../../data/workflow/issue-examples";
import { groupBy } from "../../foundation/values";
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
  // Stops at "#", so places within one document count as the same piece.
  const entityId = /^document:\/\/([^#]+)/.exec(target ?? "")?.[1];
  if (!entityId) return [];
  const group = typology === "documents" || typology === "accounting" ? typology : "other";
  const text = joinParts([title, detail]) ?? title;
  return [{ group, text, subject: { description: text }, entityType: "document", entityId }];
}

/** The pieces that events were about, each once under its heading. */
export function quickLinks(events: readonly ActivityEvent[]) {
  const links = groupBy(events.flatMap(linkOf), ({ group }): string => group);
  return Object.entries(labels).flatMap(([group, label]) => {
    // Done within a heading: a document met both as a piece and through a payment is listed under
    // each, with the text of its first event there.
    const pieces = groupBy(links.get(group) ?? [], ({ entityId }) => entityId);
    const examples = [...pieces.values()].flatMap(([first]) => first ?? []);
    return examples.length > 0 ? { label, examples } : [];
  });
}
