/*
 * Draws the alert that goes with a return: a refused or otherwise ended step kept by the desk, or,
 * while the return waits to be filed, the remarks read for it. `told` chooses between the two, and
 * the obstacles, notes, amounts and prompt below are taken from its result. Entries awaiting
 * approval are gathered into one block, while other obstacles stand one by one. Settling something
 * here ends in `onReady`; dismissed notes and typed amounts go to the desk, which decides what
 * remains to be shown.
 */
import { For, type JSX, Show } from "solid-js";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import {
  getWorkflowActionDisplayTitle,
  getWorkflowActionPeriodContext,
} from "../data/workflow/actions";
import { collectWorkflowActionIssueExamples } from "../data/workflow/issue-examples";
import { counted } from "../foundation/plural";
import { announce } from "../foundation/window-events";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { entriesOf, isApproval } from "../workflow/approval";
import { useEntryApproval } from "../workflow/approve-entries";
import { isOneStep } from "../workflow/decisions";
import { WorkflowActionIssueExampleList } from "../workflow/issue-list";
import { WayButton } from "../workflow/way-button";
import { type Way, wayOf, wayOfAll } from "../workflow/ways";
import type { DeclarationDesk } from "./desk";
import { MissingAmounts } from "./missing-amounts";
import { Remark } from "./remark";
import { createRemarks } from "./remarks";
import type { DeclarationRow } from "./rows";

/** Something to do before, in the plan's words; what one click settles is settled here. */
function Obstacle(props: { readonly action: WorkflowAction; readonly onDone: () => void }) {
  const database = useDatabase();
  const approval = useEntryApproval(database.workContextOptions);
  // Without a way there is no button, just the title and summary. A way that takes several steps
  // is left unwrapped, so going there doesn't report the obstacle as done, and its examples are
  // listed instead.
  const way = () => {
    const found = wayOf(props.action, database, approval);
    return found && isOneStep(props.action) ? thenGoOn(found, props) : found;
  };
  return (
    <>
      <p>
        <span class="tolvo-canon-alert-title">{getWorkflowActionDisplayTitle(props.action)}</span>
        <br />
        {props.action.summary}
      </p>
      <Show when={!isOneStep(props.action)}>
        <WorkflowActionIssueExampleList
          examples={collectWorkflowActionIssueExamples(props.action)}
        />
      </Show>
      <Show when={way()}>{(way) => <WayButton way={way()} />}</Show>
    </>
  );
}

/** Each period has its own in the plan, and a yearly return waits for all of them. */
function WaitingEntries(props: {
  readonly actions: readonly WorkflowAction[];
  readonly onDone: () => void;
}) {
  const database = useDatabase();
  const approval = useEntryApproval(database.workContextOptions);
  // An action whose period has no context adds no label; its entries are still passed to the
  // count.
  const periods = () =>
    props.actions.flatMap(
      (one) => getWorkflowActionPeriodContext(one, database.workContextOptions())?.label ?? [],
    );
  const text = () => {
    const are = [
      "écriture attend votre validation",
      "écritures attendent votre validation",
    ] as const;
    // Counts entries, not actions: one action may stand for several.
    const told = counted(entriesOf(props.actions).length, ...are);
    // A single period needs no name. With labels A and B the sentence ends in ": A, B."
    return periods().length > 1 ? `${told}\u00a0: ${periods().join(", ")}.` : `${told}.`;
  };
  return (
    <>
      <p>{text()}</p>
      <Show when={wayOfAll(props.actions, database, approval)}>
        {(way) => <WayButton way={thenGoOn(way(), props)} />}
      </Show>
      {/* Approved, they are final. */}
      <WorkflowActionIssueExampleList
        examples={props.actions.flatMap(collectWorkflowActionIssueExamples)}
      />
    </>
  );
}

/**
 * Returns a copy of the way that reports back once it has been gone. Choices are wrapped in the
 * same manner, however deep, so picking one of them reports too.
 */
const thenGoOn = (way: Way, props: { readonly onDone: () => void }): Way => ({
  ...way,
  async go() {
    // Props are live in Solid: taken before the wait, the callback is the one in place at the
    // click, even if the row has changed by the time `go` ends.
    const { onDone } = props;
    // If this rejects, `onDone` isn't called, and the error reaches whoever called `go`.
    await way.go();
    onDone();
  },
  ...(way.choices && { choices: way.choices.map((choice) => thenGoOn(choice, props)) }),
});

/** Why a step was refused, or what a return says until it is filed: too long for a notice that goes by itself. */
export function StepNotes(props: {
  readonly row: DeclarationRow;
  readonly desk: DeclarationDesk;
  /** The return before stands above it. */
  readonly isAmongOthers?: boolean;
  /** Something that was in the way is done. */
  readonly onReady: () => void;
  /** The place that they take where there are any. */
  readonly frame: (notes: JSX.Element) => JSX.Element;
}) {
  const isOpen = () => props.row.standing === "to_file";
  // Without an id the reading has no name to ask for, so rows that aren't to be filed read no
  // remarks. These are the plain remarks, kept under another name than those read for filing.
  const remarks = createRemarks(useDatabase(), () =>
    isOpen() ? props.row.declaration?.id : undefined,
  );
  // A step kept by the desk goes before the remarks. Undefined means that nothing is drawn, not
  // even the frame.
  const told = () => {
    const { row, desk } = props;
    const step = desk.stepOf(row);
    // A refusal for missing work is tied to the row's obstacles. When the plan no longer lists
    // any, the condition below fails and `told` goes on as if there were no step: a row still to
    // be prepared then shows nothing.
    const lacksWork = step?.kind === "refused" && step.lacksWork;
    // Once that work is done elsewhere, the refusal no longer holds.
    if (step && step.kind !== "running" && !(lacksWork && !row.obstacles)) {
      // Obstacles are listed just for a refusal that lacks work. Amounts stay empty, as they come
      // with the remarks.
      return { ...step, obstacles: (lacksWork && row.obstacles) || [], amounts: [] };
    }
    if (!isOpen()) return undefined;
    // Until the remarks have arrived both are empty, yet obstacles from the plan can already show.
    const { to_tell = [], before } = remarks.value() ?? {};
    // Its badge says "Incomplète" as long as they are there.
    const obstacles = row.obstacles ?? [];
    // `toCheck` puts a failed reading in front as a note of its own, so the failure is visible
    // here. Notes already read are left out, as is `before` when the earlier return stands above.
    const notes = remarks
      .toCheck()
      .filter((note) => !desk.isRead(row, note) && !(props.isAmongOthers && note === before));
    // Amounts count as well: with no obstacle and each note dismissed, one amount to tell keeps
    // the alert open.
    if (obstacles.length + notes.length + to_tell.length === 0) return undefined;
    return { kind: "to_check", notes, obstacles, amounts: to_tell } as const;
  };
  // Decides tone and role together: a refusal interrupts as an `alert`, anything else is announced
  // as a `status`.
  const isRefusal = () => told()?.kind === "refused";
  // Taken out of the obstacles to be approved together; the list below filters by the same test,
  // so none appears twice.
  const approvals = () => told()?.obstacles.filter(isApproval) ?? [];
  const notes = () => told()?.notes ?? [];
  // Needed only beside listed obstacles, where the notes of a refusal are hidden. A refusal
  // without obstacles shows its notes instead.
  const advice = () => {
    const state = told();
    return state?.kind === "refused" && state.obstacles.length > 0 ? state.advice : undefined;
  };
  const summaries = () => told()?.obstacles.map(({ summary }) => summary) ?? [];
  /** What only the user knows is told to the agent, who writes it into the return. */
  const askAgent = (notes: readonly string[]) => {
    // `notes` here is the parameter, not the accessor above: the button passes the obstacles'
    // summaries followed by the notes.
    const { label, periodId } = props.row;
    const prompt = `Aidez-moi à compléter la déclaration « ${label} ». ${notes.join(" ")}`;
    announce("tolvo-inject-prompt", { prompt, periodId });
  };
  // `told` builds a new object at each change. As `Show` isn't keyed, its child stays in place and
  // reads the new state through `state()`, so the alert isn't rebuilt while there is something to
  // tell.
  return (
    <Show when={told()}>
      {(state) =>
        props.frame(
          <div
            class="tolvo-canon-alert"
            role={isRefusal() ? "alert" : "status"}
            data-tone={isRefusal() ? "critical" : "warning"}
          >
            <div class="tolvo-canon-alert-body tolvo-canon-alert-text">
              <Show when={state().obstacles.length > 0}>
                <p>
                  {isRefusal()
                    ? "À régler avant de préparer cette déclaration\u00a0:"
                    : "Les comptes de cette période ne sont pas complets, et ces montants peuvent encore changer\u00a0:"}
                </p>
                <Show when={approvals().length > 0}>
                  <WaitingEntries actions={approvals()} onDone={props.onReady} />
                </Show>
                <For each={state().obstacles.filter((action) => !isApproval(action))}>
                  {(action) => <Obstacle action={action} onDone={props.onReady} />}
                </For>
              </Show>
              <Show when={advice()}>{(text) => <Remark text={text()} named={undefined} />}</Show>
              {/* A refusal only counts what the points above say. */}
              <Show when={!isRefusal() || state().obstacles.length === 0}>
                <For each={state().notes}>
                  {(note) => <Remark text={note} named={remarks.value()?.named} />}
                </For>
              </Show>
              <Show when={state().amounts.length > 0}>
                <MissingAmounts
                  amounts={state().amounts}
                  typed={props.desk.typedFor(props.row)}
                  onType={(text) => props.desk.type(props.row, text)}
                  onTold={(told) => props.desk.complete(props.row, told)}
                />
              </Show>
              <Show when={!isRefusal()}>
                <button
                  type="button"
                  class="tolvo-canon-alert-link"
                  onClick={() => askAgent([...summaries(), ...notes()])}
                >
                  Demander à l'agent
                </button>
              </Show>
            </div>
            {/* What only the user knows stays to be told, and so does what is missing. */}
            <Show when={notes().length > 0}>
              <TolvoIconButton
                icon="x"
                aria-label="Masquer"
                onClick={() => props.desk.hide(props.row, notes())}
              />
            </Show>
          </div>,
        )
      }
    </Show>
  );
}
