/*
 * Turns a flat list of workflow actions into the ordered groups of a plan and draws them.
 * `arrangeActions` groups them, sorts the actions inside each group, then sorts the groups by
 * urgency. The list component runs it in a memo and picks a row for each result: a group of one
 * action becomes a plain `ActionRow`, a larger one an `ActionGroupRow`.
 */
import { Key } from "@solid-primitives/keyed";
import { createMemo, Show } from "solid-js";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import type { WorkContextOption } from "../data/work-context/options";
import {
  groupWorkflowActions,
  groupWorkflowActionsAcrossPeriods,
} from "../data/workflow/action-groups";
import {
  compareWorkflowActionsForDisplay,
  isWorkflowActionBlocking,
} from "../data/workflow/actions";
import { ActionGroupRow } from "./action-group";
import { ActionRow } from "./action-row";
import { isLate } from "./orders";
import type { PlanDesk } from "./plan-desk";
import type { ListPlace } from "./plan-row";

interface TolvoWorkflowActionListProps {
  readonly actions: readonly WorkflowAction[];
  readonly desk: PlanDesk;
  readonly place: ListPlace;
  /** Shows the same work of several periods as one. */
  readonly acrossPeriods?: boolean;
}

/** Related actions as groups: what is late comes first, then what holds up the returns. */
export function arrangeActions(
  actions: readonly WorkflowAction[],
  periods: readonly WorkContextOption[],
  acrossPeriods: boolean,
) {
  // One action decides for its whole group: a group with a single late action ranks 0, even if the
  // others are neither late nor blocking.
  const rank = (some: readonly WorkflowAction[]) =>
    some.some((action) => isLate(action, periods))
      ? 0
      : some.some(isWorkflowActionBlocking)
        ? 1
        : 2;
  const groups = (acrossPeriods ? groupWorkflowActionsAcrossPeriods : groupWorkflowActions)(
    actions,
  );
  // Inside a group each comparison counts only when the one before gives 0: display order, then
  // blocking actions first, then the higher score. `toSorted` leaves the group's own array as it
  // was. The last sort is stable, so groups of equal rank keep the order in which grouping
  // returned them.
  return groups
    .map((group) => ({
      ...group,
      actions: group.actions.toSorted(
        (left, right) =>
          compareWorkflowActionsForDisplay(left, right, periods) ||
          Number(isWorkflowActionBlocking(right)) - Number(isWorkflowActionBlocking(left)) ||
          right.priority.score - left.priority.score,
      ),
    }))
    .sort((left, right) => rank(left.actions) - rank(right.actions));
}

export function TolvoWorkflowActionList(props: TolvoWorkflowActionListProps) {
  // Each run makes new group objects, so the rows below are keyed by `id`; keyed by object, they
  // would be built anew and lose their state.
  const groups = createMemo(() =>
    arrangeActions(props.actions, props.desk.periods(), props.acrossPeriods ?? false),
  );
  // The place's name is part of it, so a group shown under two differently named places gets two
  // names. A lone action carries this name beside its own id.
  const nameOf = (group: { id: string }) => `${props.place.name} ${group.id}`;
  return (
    <ul class="plan-list">
      <Key each={groups()} by="id">
        {(group) => (
          <Show
            when={group().actions.length === 1 ? group().actions[0] : undefined}
            fallback={
              <ActionGroupRow
                name={nameOf(group())}
                group={group()}
                desk={props.desk}
                place={props.place}
              />
            }
          >
            {(action) => (
              <ActionRow
                groupName={nameOf(group())}
                action={action()}
                desk={props.desk}
                place={props.place}
              />
            )}
          </Show>
        )}
      </Key>
    </ul>
  );
}
