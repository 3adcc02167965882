/*
 * Gathers the examples that an action's causes give, in one flat shape and without duplicates.
 * Each cause yields its examples, or its preview when it has none; their texts are trimmed, empty
 * fields removed, and an identity string computed by which repeats are dropped. The whole identity
 * is exported so that sections can drop repeats by a stricter rule.
 */
import type {
  IssueExample,
  WorkflowAction,
  WorkflowIssue,
} from "../../../platform/accounting/records/workflow-actions";

/** One thing that an action is about: an invoice without third party, a movement without match. */
export interface WorkflowIssueExample {
  readonly text: string;
  readonly code?: WorkflowIssue["code"];
  readonly entityType?: IssueExample["entity_type"];
  readonly entityId?: IssueExample["entity_id"];
  readonly viewName?: IssueExample["view_name"];
  readonly filters?: IssueExample["filters"];
  readonly subject?: IssueExample["subject"];
}

/**
 * A missing part stays as an empty place, so that a value can't slide into its neighbour's
 * position and match something else.
 */
const joinIdentity = (...parts: (string | undefined)[]) =>
  parts.map((part) => part ?? "").join("::");

/**
 * Absent and empty records give the same "{}", but the order of keys counts: the same filters
 * written in another order are different.
 */
const json = (record: object | undefined) => JSON.stringify(record ?? {});

/** Everything of an example: two that differ in nothing else are one. */
export const wholeIdentity = (example: WorkflowIssueExample, ...before: string[]) =>
  joinIdentity(
    ...before,
    example.text,
    example.code,
    example.entityType,
    example.entityId,
    example.viewName,
    json(example.filters),
    json(example.subject),
  );

/** Examples of one thing in the same place are one, whatever is said of it; a statement has many. */
function identityOf(example: WorkflowIssueExample): string {
  // The text is left out for an entity or a view, so two wordings about one invoice in one view
  // are a single example. Without either, only the text and the other fields can tell examples
  // apart.
  const { entityType, entityId, viewName, filters, subject } = example;
  if (entityType && entityId) {
    return joinIdentity("entity", entityType, entityId, viewName, json(filters), json(subject));
  }
  return viewName ? joinIdentity("view", viewName, json(filters)) : wholeIdentity(example);
}

const present = <Value extends object>(record: Value): Value =>
  Object.fromEntries(
    Object.entries(record).filter(([, value]) => value !== undefined && value !== null),
  ) as Value;

function examplesOf({ code, preview, examples }: WorkflowIssue): WorkflowIssueExample[] {
  // A preview carries neither code nor entity, so it is told apart by its text alone.
  if (!examples?.length) return preview ? [{ text: preview }] : [];
  return examples.map((example) => ({
    text: example.text,
    code,
    entityType: example.entity_type,
    entityId: example.entity_id,
    viewName: example.view_name,
    filters: example.filters,
    subject: example.subject,
  }));
}

export function collectWorkflowActionIssueExamples(action: WorkflowAction): WorkflowIssueExample[] {
  const examples = new Map<string, WorkflowIssueExample>();
  for (const candidate of (action.caused_by ?? []).flatMap(examplesOf)) {
    const text = candidate.text?.trim();
    if (!text) continue;
    // Trimming comes before the identity, or stray spaces would make two examples of one.
    const example = present({ ...candidate, text });
    const identity = identityOf(example);
    // The first wording met is the one kept.
    if (!examples.has(identity)) examples.set(identity, example);
  }
  return [...examples.values()];
}
