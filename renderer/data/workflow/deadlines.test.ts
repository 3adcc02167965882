/*
 * Checks the French texts that tell a user about deadlines, closed periods and open issues.
 * Actions go in as small records and periods as rows turned into options, and the tests compare
 * labels, badges and order. The day is passed in where actions are grouped, so those results don't
 * depend on when the tests run.
 */
import { expect, test } from "vitest";
import type {
  IssueCode,
  IssueSubject,
} from "../../../platform/accounting/records/workflow-actions";
import { workflowAction } from "../testing/workflow-action";
import { toWorkContextOptions } from "../work-context/options";
import {
  buildWorkflowActionDeadlineGroups,
  getWorkflowPeriodHeaderMeta,
  getWorkflowSoftStateText,
  whenToDeclare,
} from "./deadlines";
import { buildWorkflowActionIssueSections } from "./issue-sections";

test("actions stand under the day they are due", () => {
  const due = (due_date: string | null, subject_key = "subject") =>
    workflowAction({ due_date, subject_key });
  // Months count from 0 in `Date`, so today is 15 May 2025 here, at nine in the morning; an action
  // due that day isn't late yet.
  const groups = buildWorkflowActionDeadlineGroups(
    [
      due("2025-05-14"),
      due("2025-05-15"),
      due("2024-05-16"),
      due("2025-05-16"),
      due("bientôt"),
      due(null),
    ].concat(due("2025-05-14", "other"), due(null, "other")),
    [],
    new Date(2025, 4, 15, 9),
  );
  // Groups keep the order of the input, not of the days. The year is shown just when it isn't the
  // current one, and a text that is no date is shown as it is. Two subjects due on 14 May make a
  // grouped entry; two without a date don't.
  expect(groups.map(({ label, badge, grouped }) => [label, badge?.text, grouped])).toEqual([
    ["Échéance dépassée 14/05", "En retard", true],
    ["Échéance aujourd'hui", "Aujourd'hui", false],
    ["Échéance dépassée 16/05/2024", "En retard", false],
    ["Échéance 16/05", undefined, false],
    ["Échéance bientôt", undefined, false],
    [null, undefined, false],
  ]);
});

// The wording follows the period's type: "Clôturé" for an EXERCICE, "Clôturée" for a row without a
// type. A due date is the "1re échéance" of an EXERCICE but a plain one for TVA, and a row with
// neither stage nor date has no heading text.
test.each([
  [{ stage: "closed", closed_at: "2024-06-01" }, "Clôturée le 01/06/2024"],
  [{ stage: "closed" }, "Clôturée"],
  [{ stage: "closed", period_type: "EXERCICE" }, "Clôturé"],
  [{ period_type: "EXERCICE", due_date: "2025-05-15" }, "1re échéance 15/05/2025"],
  [{ period_type: "TVA", due_date: "2025-05-15" }, "échéance 15/05/2025"],
  [{}, undefined],
])("a period %o is headed %s", (row, text) => {
  const [period] = toWorkContextOptions([{ period_id: "P", ...row }]);
  expect(getWorkflowPeriodHeaderMeta(period)?.text).toBe(text);
});

test("a period with soft points only says that nothing holds it up", () => {
  const [closed] = toWorkContextOptions([{ period_id: "P", stage: "closed" }]);
  expect(getWorkflowSoftStateText(closed, 0, 2)).toBe("Clôturée — reliquats à noter");
  expect(getWorkflowSoftStateText(null, 0, 2)).toContain("déclarable en mode dégradé");
  // A 1 as second argument is enough to give no text, although there are soft points too.
  expect(getWorkflowSoftStateText(null, 1, 3)).toBeUndefined();
});

test.each([
  ["TVA", "ready", /le reste peut attendre/],
  ["TVA", "blocked", /après les étapes/],
  // Odd balances and the like change what a year declares.
  ["EXERCICE", "ready", /^$/],
  ["EXERCICE", "blocked", /après les étapes/],
] as const)("whether a return for %s that is %s may go is said", (period_type, readiness, text) => {
  const [period] = toWorkContextOptions([{ period_id: "P", period_type }]);
  const actions = [workflowAction({ family: "declaration.prepare", readiness })];
  // The empty string stands in for no text, so that the row expecting /^$/ can use the same match
  // as the others.
  expect(whenToDeclare(period, actions) ?? "").toMatch(text);
  expect(whenToDeclare(period, [])).toBeUndefined();
});

test("what is wrong is listed in the order of the work, each by its day", () => {
  // A plain string becomes an example without a subject, whose name and day can be found just in
  // its text.
  const issue = (
    code: IssueCode,
    ...examples: (string | { text: string; subject: IssueSubject })[]
  ) => ({
    code,
    entity_ids: [],
    examples: examples.map((text) => (typeof text === "string" ? { text } : text)),
  });
  // The days are out of order on purpose of the sort: 3 August, 12 June, none, and 2 January,
  // which is given by the subject alone. The name "Hôtel sur Mer" contains "sur" itself and must
  // come out whole.
  const first = issue(
    "posting_error",
    "Écriture impossible sur Loyer : 3 août 2024",
    "Écriture impossible sur Bail du 12 juin 2024",
    "Écriture impossible sur Sans date",
    {
      text: "Écriture impossible sur Hôtel sur Mer 90,00 €",
      subject: { label: "Hôtel sur Mer", date: "2024-01-02T10:00" },
    },
  );
  const actions = [
    workflowAction({ caused_by: [first, issue("qualification_pending", "À préciser : Repas")] }),
    workflowAction({ id: "a2", caused_by: [first, issue("no_match", "Seul")] }),
  ];
  // Both actions carry the same posting errors, and each is listed once.
  const sections = buildWorkflowActionIssueSections(actions);
  // Posting errors come first in both actions but last here, so the order is that of the codes.
  // Within them the days run January, June, August, with the undated one at the end. The words
  // that the section label already says are cut from each item.
  expect(sections.map(({ label, items }) => [label, items.map(({ text }) => text)])).toEqual([
    ["À préciser", ["Repas"]],
    ["Titre", ["Seul"]],
    [
      "Écriture impossible",
      ["Hôtel sur Mer 90,00 €", "Bail du 12 juin 2024", "Loyer : 3 août 2024", "Sans date"],
    ],
  ]);
});
