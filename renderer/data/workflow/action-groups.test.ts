/*
 * Checks how actions are gathered under headings, and how the examples of their issues are cut
 * down to distinct ones. Both grouping functions get the same list, so their two expected results
 * show what gathering across periods changes.
 */
import { expect, test } from "vitest";
import { ofPeriod, workflowAction } from "../testing/workflow-action";
import { groupWorkflowActions, groupWorkflowActionsAcrossPeriods } from "./action-groups";
import { collectWorkflowActionIssueExamples } from "./issue-examples";

const actions = [
  ofPeriod("P1"),
  workflowAction({ id: "submit", family: "declaration.submit" }),
  workflowAction({ id: "fec", family: "document.collect", alternative_group: "opening_balances" }),
  ofPeriod("P2"),
  workflowAction({ id: "prepare", family: "declaration.prepare" }),
  workflowAction({ id: "alone", subject_key: "alone", title: "Seule" }),
];

test("actions are gathered by alternatives, by family, and by subject over several periods", () => {
  const shown = (group: ReturnType<typeof groupWorkflowActions>[number]) =>
    [group.id, group.kind, group.label, group.actions.length].join(" | ");
  // "submit" and "prepare" aren't neighbours, yet they share one heading, which stands second,
  // where "submit" was.
  expect(groupWorkflowActions(actions).map(shown)).toEqual([
    "single:a-P1 | single |  | 1",
    "family:declaration | family | Déclarations | 2",
    "alt:opening_balances | alternative | Reprendre les comptes | 1",
    "single:a-P2 | single |  | 1",
    "single:alone | single |  | 1",
  ]);
  // Just the single groups are keyed anew by subject. P1 and P2 share a subject and become one;
  // "alone" stays single but now has its title as label.
  expect(groupWorkflowActionsAcrossPeriods(actions).map(shown)).toEqual([
    "xp:subject | cross_period | Titre | 2",
    "family:declaration | family | Déclarations | 2",
    "alt:opening_balances | alternative | Reprendre les comptes | 1",
    "xp:alone | single | Seule | 1",
  ]);
});

test("examples that lead to the same piece or view count once", () => {
  const piece = { entity_type: "document", entity_id: "d1" } as const;
  const action = workflowAction({
    caused_by: [
      {
        code: "no_match",
        entity_ids: ["d1"],
        examples: [
          { text: " Première ", ...piece },
          { text: "Autre texte", ...piece },
          { text: " " },
          { text: "Vue", view_name: "tiers" },
        ],
      },
      { code: "tiers_missing", entity_ids: [], examples: [], preview: "Aperçu" },
    ],
  });
  // Both texts about document d1 lead to one piece, so the first, trimmed, stands for it. The
  // blank example is dropped, and an issue without examples gives its preview, with no code.
  expect(collectWorkflowActionIssueExamples(action)).toEqual([
    { text: "Première", code: "no_match", entityType: "document", entityId: "d1" },
    { text: "Vue", code: "no_match", viewName: "tiers" },
    { text: "Aperçu" },
  ]);
});
