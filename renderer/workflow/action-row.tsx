import { Show } from "solid-js";
import { addDays, type Day, todayIso } from "../../platform/accounting/records/days";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import {
  getWorkflowActionBlockedByTitles,
  getWorkflowActionDisplayTitle,
  getWorkflowActionDueDate,
  getWorkflowActionFormCode,
  getWorkflowActionPeriodContext,
  getWorkflowActionUnlockTitles,
} from "../data/workflow/actions";
import {
  formatWorkflowPeriodDate,
  getWorkflowActionDeadlineBadge,
} from "../data/workflow/deadlines";
import { collectWorkflowActionIssueExamples } from "../data/workflow/issue-examples";
import { counted } from "../foundation/plural";
import { TolvoButton } from "../kit/button/tolvo-button";
import { getFiscalFormShortLabel } from "../state/suggestions/fiscal-forms";
import { WorkflowActionIssueExampleList } from "./issue-list";
import type { PlanDesk } from "./plan-desk";
import { type ListPlace, PlanRow } from "./plan-row";
import { WayButton } from "./way-button";
import { otherWayOf, toAllPeriods, wayOf } from "./ways";

/** In days. */
const SOON = 60;

interface ActionRowProps {
  readonly action: WorkflowAction;
  readonly desk: PlanDesk;
  readonly place: ListPlace;
  /** Name of the group, when this is its only action. */
  readonly groupName?: string;
  /** In a group, what tells the action from the others. */
  readonly title?: string | undefined;
}

/** One thing to do; opened, it says why and shows what it is about. */
export function ActionRow(props: ActionRowProps) {
  const periods = () => props.desk.periods();
  const title = () => props.title ?? getWorkflowActionDisplayTitle(props.action);
  const period = () => getWorkflowActionPeriodContext(props.action, periods())?.label;
  const dueDate = () => getWorkflowActionDueDate(props.action, periods());
  const form = () => getWorkflowActionFormCode(props.action);
  const waitsFor = () => getWorkflowActionBlockedByTitles(props.action, props.desk.actions());
  const unlocks = () => getWorkflowActionUnlockTitles(props.action, props.desk.actions());
  const isWaiting = () => props.action.readiness === "blocked";
  const database = useDatabase();
  /** What it waits for may stand in another period only. */
  const isHeldElsewhere = () => props.action.blocked_by.some((id) => !props.desk.actions().has(id));
  const way = () =>
    wayOf(props.action, database, props.desk.approval) ??
    (isHeldElsewhere() ? toAllPeriods : undefined);
  function ask() {
    const { prompt, period_id } = props.action.execution;
    props.desk.ask(prompt, period_id);
  }
  const meta = () => {
    const day = dueDate();
    // Among what is to do now a day says nothing when its heading has told it, or when it is far off.
    const isQuietNow = (day: Day) =>
      day === props.place.deadline ||
      day > addDays(todayIso(), SOON) ||
      getWorkflowActionDeadlineBadge(day);
    return [
      !props.place.hidePeriod && period() !== title() && period(),
      form() && !title().includes(`(${form()})`) && getFiscalFormShortLabel(form()),
      day &&
        !(props.place.isNow ? isQuietNow(day) : props.place.hideDeadline) &&
        `échéance ${formatWorkflowPeriodDate(day)}`,
      isWaiting()
        ? `en attente de ${counted(props.action.blocked_by.length, "action")}`
        : // What is to do now names them below.
          !props.place.isNow &&
          unlocks().length > 0 &&
          `débloque ${counted(unlocks().length, "action")}`,
    ].flatMap((part) => part || []);
  };
  return (
    <PlanRow
      names={[props.action.id, ...(props.groupName ? [props.groupName] : [])]}
      desk={props.desk}
      actions={[props.action]}
      family={props.action.family}
      title={title()}
      meta={meta()}
      dueDate={dueDate()}
      waitsFor={waitsFor()}
      place={props.place}
      isNested={props.title !== undefined}
      onAsk={ask}
    >
      <Show when={props.action.summary !== title()}>
        <p>{props.action.summary}</p>
      </Show>
      <p>{props.action.impact}</p>
      <DependencyHints
        waitsFor={isWaiting() ? waitsFor() : []}
        unlocks={props.place.isNow ? [] : unlocks()}
      />
      {/* Before the list: keys would pass each of its entries, and a month may have a hundred. */}
      <div class="plan-row-ways">
        <Show when={way()}>{(way) => <WayButton way={way()} />}</Show>
        <Show when={otherWayOf(props.action, database)}>{(way) => <WayButton way={way()} />}</Show>
        {/* One's own step weighs more, where there is one. */}
        <TolvoButton size="small" variant={way() ? "ghost" : "secondary"} onClick={ask}>
          Demander à l'agent
        </TolvoButton>
      </div>
      <WorkflowActionIssueExampleList examples={collectWorkflowActionIssueExamples(props.action)} />
    </PlanRow>
  );
}

const mostNamed = 4;

/** Each title once, however many periods it stands for. */
function named(titles: readonly string[]): string {
  const distinct = [...new Set(titles)];
  const more = distinct.length - mostNamed;
  const shown = distinct.slice(0, mostNamed);
  return [...shown, ...(more > 0 ? [`+${counted(more, "autre")}`] : [])].join(", ");
}

/** What has to be done before, and what can be done after. */
function DependencyHints(props: {
  readonly waitsFor: readonly string[];
  readonly unlocks: readonly string[];
}) {
  return (
    <>
      <Show when={props.waitsFor.length > 0}>
        <p>
          <span class="plan-row-hint">Bloqué par&nbsp;: </span>
          {named(props.waitsFor)}
        </p>
      </Show>
      <Show when={props.unlocks.length > 0}>
        <p>
          <span class="plan-row-hint">Débloque&nbsp;: </span>
          {named(props.unlocks)}
        </p>
      </Show>
    </>
  );
}
