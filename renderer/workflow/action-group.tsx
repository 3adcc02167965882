/*
 * Draws a group of workflow actions as a single plan row that opens. The closed row is derived
 * from all the actions together: shared title and summary, periods, nearest deadline and what they
 * wait for. Opened, it shows either issue sections with their examples, or the ways to act
 * followed by one `ActionRow` for each action. Everything is an accessor over the props, so the
 * row follows the plan as it changes, and requests for help leave through the desk.
 */
import { Key } from "@solid-primitives/keyed";
import { For, Show } from "solid-js";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import {
  getWorkflowActionGroupSharedValues,
  intersectOrderedStringLists,
  type WorkflowActionGroup,
} from "../data/workflow/action-groups";
import {
  getWorkflowActionBlockedByTitles,
  getWorkflowActionDisplayTitle,
  getWorkflowActionFormCode,
  getWorkflowActionPeriodContext,
} from "../data/workflow/actions";
import { formatWorkflowPeriodDate } from "../data/workflow/deadlines";
import type { WorkflowIssueExample } from "../data/workflow/issue-examples";
import { buildWorkflowActionIssueSections } from "../data/workflow/issue-sections";
import { counted } from "../foundation/plural";
import { TolvoButton } from "../kit/button/tolvo-button";
import { summarizeFiscalFormCodes } from "../state/suggestions/fiscal-forms";
import { ActionRow } from "./action-row";
import { openerOf, WorkflowActionIssueExampleList } from "./issue-list";
import { compareNullableDate } from "./orders";
import type { PlanDesk } from "./plan-desk";
import { type ListPlace, PlanRow } from "./plan-row";
import { WayButton } from "./way-button";
import { wayOfAll } from "./ways";

interface ActionGroupRowProps {
  readonly name: string;
  readonly group: WorkflowActionGroup;
  readonly desk: PlanDesk;
  readonly place: ListPlace;
}

/** Several things to do as one: pieces to complete, returns to file, the same work of several periods. */
export function ActionGroupRow(props: ActionGroupRowProps) {
  const actions = () => props.group.actions;
  // What the actions have in common. A missing shared title changes several things below: the
  // heading, the form codes in `meta` and the name that each nested row gets.
  const shared = () => getWorkflowActionGroupSharedValues(actions());
  const title = () => props.group.label ?? shared().title ?? "Actions liées";
  // A summary that counts ("3 pièces") is true of one period, not of the group.
  const isCounted = () => actions().some(({ caused_by }) => caused_by.length > 0);
  // Also left out where it would only repeat the title.
  const summary = () => (isCounted() || shared().summary === title() ? null : shared().summary);
  // Actions without a period context drop out here, so this list may be shorter than that of the
  // actions and may be empty.
  const contexts = () =>
    actions().flatMap(
      (action) => getWorkflowActionPeriodContext(action, props.desk.periods()) ?? [],
    );
  // Each label once, in the order of the actions.
  const periods = () => [...new Set(contexts().map(({ label }) => label))];
  const isAcross = () => props.group.kind === "cross_period";
  // First date in the order of `compareNullableDate`, or null when no action has a period. Sorting
  // in place does no harm, since `map` has just made the array.
  const next = () =>
    contexts()
      .map(({ dueDate }) => dueDate)
      .sort(compareNullableDate)[0] ?? null;
  const waitsFor = () =>
    intersectOrderedStringLists(
      actions().map((action) => getWorkflowActionBlockedByTitles(action, props.desk.actions())),
    );
  // One action that is not blocked is enough for the group not to count as waiting.
  const isWaiting = () => actions().every(({ readiness }) => readiness === "blocked");
  // Parts that don't apply come out as false, null or an empty string, and the last `flatMap`
  // drops them. Actions in "Mars" and "Avril" name no period and say "prochaine échéance"; actions
  // in "Mars" alone name it and say "échéance", unless the place hides these. Form codes stand in
  // only where no shared title tells what the work is.
  const meta = () => {
    const { hidePeriod, hideDeadline } = props.place;
    const day = next();
    const several = isAcross() || periods().length > 1;
    return [
      !hidePeriod && !several && periods()[0],
      day &&
        !hideDeadline &&
        `${several ? "prochaine échéance" : "échéance"} ${formatWorkflowPeriodDate(day)}`,
      !shared().title &&
        summarizeFiscalFormCodes(actions().map(getWorkflowActionFormCode)).join(", "),
      isWaiting() &&
        waitsFor().length > 0 &&
        `en attente de ${counted(waitsFor().length, "action")}`,
    ].flatMap((part) => part || []);
  };
  // Only the family `document.validate` is shown by issue. An empty list, here or from the
  // builder, leads to the fallback with buttons and nested rows.
  const sections = () =>
    props.group.family === "document.validate" ? buildWorkflowActionIssueSections(actions()) : [];

  /** What tells an action from the others: its own name, or its period. */
  function nameOf(action: WorkflowAction): string {
    // Without a shared title the actions differ by their own titles. With one, repeating it would
    // tell nothing, so the scope's label is used, then "Société" for a company, then the summary.
    if (!shared().title) return getWorkflowActionDisplayTitle(action);
    const { type, label } = action.business_scope;
    return label ?? (type === "company" ? "Société" : action.summary);
  }

  // Passes null as the period, because a group may span several; their labels go into the text
  // instead. `trim` removes the space that a missing summary leaves at the end.
  function ask() {
    const places = periods().length > 0 ? ` pour ${periods().join(", ")}` : "";
    props.desk.ask(`Aidez-moi avec « ${title()} »${places}. ${summary() ?? ""}`.trim(), null);
  }

  const database = useDatabase();
  // May be undefined: then the agent's button is the only one and takes the stronger variant.
  const way = () => wayOfAll(actions(), database, props.desk.approval);

  return (
    <PlanRow
      names={[props.name]}
      desk={props.desk}
      actions={actions()}
      family={props.group.family ?? actions()[0]?.family ?? ""}
      title={title()}
      count={counted(actions().length, "action")}
      subtitle={summary()}
      meta={meta()}
      dueDate={next()}
      waitsFor={waitsFor()}
      place={props.place}
      onAsk={ask}
    >
      <Show
        when={sections().length > 0}
        fallback={
          <>
            <div class="plan-row-ways">
              <Show when={way()}>{(way) => <WayButton way={way()} />}</Show>
              <TolvoButton size="small" variant={way() ? "ghost" : "secondary"} onClick={ask}>
                Demander à l'agent
              </TolvoButton>
            </div>
            <ul>
              <Key each={actions()} by="id">
                {(action) => (
                  <ActionRow
                    action={action()}
                    desk={props.desk}
                    place={{ ...props.place, hidePeriod: isAcross() || props.place.hidePeriod }}
                    title={nameOf(action())}
                  />
                )}
              </Key>
            </ul>
          </>
        }
      >
        <For each={sections()}>
          {({ label, items }) => (
            <section>
              <IssueHead label={label} items={items} />
              <WorkflowActionIssueExampleList examples={items} isHeaded />
            </section>
          )}
        </For>
      </Show>
    </PlanRow>
  );
}

/** What is wrong with the pieces below. People click on it as on its first piece; keys find that one itself. */
function IssueHead(props: {
  readonly label: string;
  readonly items: readonly WorkflowIssueExample[];
}) {
  // The first item that has an opener decides; items without one are passed over. If none has any,
  // the label stays plain text. In `open()()` below, the first call reads the accessor that `Show`
  // hands over, the second runs the opener.
  const open = () => props.items.map(openerOf).find(Boolean);
  return (
    <h4>
      <Show when={open()} fallback={props.label}>
        {(open) => (
          <button type="button" tabindex={-1} onClick={() => open()()}>
            {props.label}
          </button>
        )}
      </Show>{" "}
      <small class="plan-count">{props.items.length}</small>
    </h4>
  );
}
