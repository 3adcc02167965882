import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { getWorkflowActionPeriodId, isWorkflowActionExecutable } from "../data/workflow/actions";
import { counted } from "../foundation/plural";

type Actions = readonly WorkflowAction[];

export const isApproval = (action: WorkflowAction) =>
  action.subject_key === "entries.approve" && isWorkflowActionExecutable(action);

export const approvalLabel = (count: number) => `Valider ${counted(count, "écriture")}`;

/** Entries that wait, each with the piece that it books. */
export const entriesOf = (actions: Actions) =>
  actions.flatMap(({ caused_by }) =>
    caused_by.flatMap(({ entity_ids, entry_ids = [] }) =>
      entry_ids.map((id, place) => ({ id, piece: entity_ids[place] ?? "" })),
    ),
  );

/** By period, as the tool takes them: it may have more, which came since or stand with a shorter one. */
export const approvableIn = (actions: Actions, unsaved: ReadonlySet<string>) =>
  actions.flatMap((action) => {
    const period_id = getWorkflowActionPeriodId(action);
    const ready = entriesOf([action]).filter(({ piece }) => !unsaved.has(piece));
    return period_id && ready.length > 0
      ? [{ action, period_id, entry_ids: ready.map(({ id }) => id) }]
      : [];
  });

/** What the plan calls these pieces. */
export const namesOf = (actions: Actions, pieces: ReadonlySet<string>) => {
  const examples = actions.flatMap(({ caused_by }) =>
    caused_by.flatMap((one) => one.examples ?? []),
  );
  const named = examples.filter(({ entity_id }) => entity_id && pieces.has(entity_id));
  return [...new Set(named.map(({ subject, text }) => subject?.label ?? text))].join(", ");
};
