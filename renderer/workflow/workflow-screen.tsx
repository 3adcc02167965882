/*
 * Draws the plan of a period or of the whole company, with its history underneath. The newest plan
 * and projection pass through createPlanMotion, and the header, filters and body all derive from
 * what it shows, so they agree with each other. The body is the empty state, the pipeline or the
 * sections, in that order of precedence. A single desk carries prompts and approvals for both the
 * pipeline and the sections. The mode belongs to the parent, while the chosen filter is kept here.
 */
import { Key } from "@solid-primitives/keyed";
import { createEffect, createMemo, createSignal, Match, Show, Switch } from "solid-js";
import type { PlanProjection } from "../../platform/accounting/records/plan-projection";
import type {
  ActionPlan,
  WorkflowAction,
} from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import { getVisibleWorkflowActions, isWorkflowActionBlocking } from "../data/workflow/actions";
import {
  getWorkflowPeriodDeadlineBadge,
  getWorkflowPeriodHeaderMeta,
  getWorkflowSoftStateText,
  whenToDeclare,
} from "../data/workflow/deadlines";
import type { ResolvedKey } from "../data/workflow/resolved-store";
import {
  GLOBAL_WORKFLOW_ID,
  hasTolvoWorkflowSnapshot,
  shouldShowTolvoWorkflowLoading,
} from "../data/workflow/snapshot";
import { counted } from "../foundation/plural";
import { TolvoWorkflowHistory } from "../history/workflow-history";
import { Spinner } from "../kit/spinner/spinner";
import { TolvoBreadcrumbMenuSegment } from "../kit/work-screen/breadcrumb-menu";
import {
  TolvoBreadcrumb,
  TolvoBreadcrumbSeparator,
  TolvoWorkHead,
  TolvoWorkScreen,
  TolvoWorkScreenScroll,
} from "../kit/work-screen/work-screen";
import { useEntryApproval } from "./approve-entries";
import { EmptyPlan } from "./empty-plan";
import { Fold } from "./fold";
import { keepPlace } from "./kept-place";
import { isLate } from "./orders";
import { TolvoWorkflowPipeline } from "./pipeline";
import { createPlanDesk } from "./plan-desk";
import { createPlanMotion } from "./plan-motion";
import { WorkflowSections } from "./workflow-sections";
import "./workflow-screen.css";

/**
 * This is the mode asked for: "pipeline" is followed only while the projection has lanes, and
 * otherwise the actions are drawn.
 */
export type PlanMode = "actions" | "pipeline";

/**
 * The count on a filter button and the list below it come from the same array, so they can't
 * disagree.
 */
interface LensOption {
  readonly value: "all" | "hard" | "soft";
  readonly label: string;
  readonly actions: readonly WorkflowAction[];
}

interface ActionViewProps {
  /** None for the whole company. */
  readonly periodId: string | null;
  /**
   * Null means that there is no plan, which differs from a plan without actions: a reading error
   * is passed on only in the first case.
   */
  readonly actionPlan: ActionPlan | null;
  readonly planProjection: PlanProjection | null;
  readonly mode: PlanMode;
  /**
   * The screen doesn't switch by itself; it changes once the parent passes the new mode back.
   */
  readonly onMode: (mode: PlanMode) => void;
  /** The point that was just settled. */
  readonly highlighted?: ResolvedKey | null;
  /** What the agent is working on in the books. */
  readonly agentWork?: string | undefined;
  readonly onPromptAgent: (prompt: string, periodId: string | null) => void;
}

/**
 * The values must stay those of PlanMode, because the menu's selection is cast to that type
 * without a check.
 */
const modes = [
  { value: "actions", label: "Actions" },
  { value: "pipeline", label: "Pipeline" },
] as const;

/** What there is to do for a period or the whole company, and below it what was done. */
export function ActionView(props: ActionViewProps) {
  const database = useDatabase();
  const periods = database.workContextOptions;
  // The company page has no period id, yet it needs a key for its query state and its place, so a
  // fixed id takes over from null.
  const scope = () => props.periodId ?? GLOBAL_WORKFLOW_ID;
  /** The page goes from one company to another. */
  const place = () => `${database.directory} ${scope()}`;
  // Undefined when no option has this id, for instance while the periods are still unread. The
  // title and the header count then fall back to their company wording, even on a period page.
  const period = () => periods().find(({ periodId }) => periodId === props.periodId);

  // Plan and projection travel as one object so that they are handed over together. Without a plan
  // the result is undefined, whatever the projection holds.
  const newest = createMemo(() => {
    const { actionPlan, planProjection } = props;
    return actionPlan ? { actionPlan, planProjection } : undefined;
  });
  // From here on, read the plan through motion.shown() and not from the props; mixing the two
  // could draw rows and counts from different plans.
  const motion = createPlanMotion(newest, place);
  const plan = () => motion.shown()?.actionPlan ?? null;
  const projection = () => motion.shown()?.planProjection ?? null;
  const desk = createPlanDesk({
    plan,
    periods,
    motionOf: motion.motionOf,
    highlighted: () => props.highlighted ?? null,
    approval: useEntryApproval(periods),
    // An action's own period comes first, then that of the page. An action without a period asks
    // with "P1" on the page of P1, and with null on the company page.
    ask: (prompt, periodId) => props.onPromptAgent(prompt, periodId ?? props.periodId),
  });

  const actions = createMemo(() => getVisibleWorkflowActions(plan(), periods()));
  // Hard and soft split the visible actions without overlap: of 5 actions with 2 blocking, hard
  // has 2 and soft has 3.
  const hard = createMemo(() => actions().filter(isWorkflowActionBlocking));
  const soft = createMemo(() => actions().filter((action) => !isWorkflowActionBlocking(action)));
  /** Something late keeps the screen from saying that nothing is urgent. */
  const hasLate = createMemo(() => actions().some((action) => isLate(action, periods())));
  // Only the value is stored. The options are rebuilt with each plan, so a stored option would go
  // on showing its old actions.
  const [chosen, setLens] = createSignal<LensOption["value"]>("all");
  const lenses = () => {
    const all: readonly LensOption[] = [
      { value: "all", label: "Tout", actions: actions() },
      { value: "hard", label: "Bloquants", actions: hard() },
      { value: "soft", label: "À noter", actions: soft() },
    ];
    // "all" stays even when empty, so there is always a filter to fall back to. With 3 actions and
    // none blocking, the buttons are "Tout 3" and "À noter 3".
    return all.filter(({ value, actions }) => value === "all" || actions.length > 0);
  };
  // Undefined once the chosen filter has run empty. The sections then receive all the actions, so
  // nothing blank is drawn before the effect resets the choice.
  const lens = () => lenses().find(({ value }) => value === chosen());
  // Nothing is left of what was chosen: the rest comes back, and stays.
  createEffect(() => {
    // This can't loop, since "all" is always among the options and the next run finds it.
    if (!lens()) setLens("all");
  });

  const hasLanes = () => (projection()?.lanes.length ?? 0) > 0;
  // The parent's mode is left alone when the lanes disappear, so the pipeline returns along with
  // them.
  const showsLanes = () => props.mode === "pipeline" && hasLanes();
  const title = () => period()?.label ?? "Toutes les périodes";
  const reading = () => database.queryState(["workflow", scope()]);
  const snapshot = () =>
    props.periodId ? database.workflowDataForPeriod(props.periodId) : database.globalWorkflowData();
  // Visible actions depend on the periods, so an empty list proves nothing until those are read;
  // the first condition covers that. In the second, an error counts as settled just as a finished
  // read does, which lets a failed read reach the empty state with its error.
  const isLoading = () =>
    (plan() !== null && actions().length === 0 && !database.hasReadPeriods()) ||
    shouldShowTolvoWorkflowLoading({
      hasRenderedActionPlan: plan() !== null,
      queryLoading: reading()?.loading ?? false,
      querySettled: Boolean(reading()?.updatedAt || reading()?.error),
      hasWorkflowSnapshot: hasTolvoWorkflowSnapshot(snapshot()),
    });

  // The first Match wins, so a plan without actions shows the empty state even in pipeline mode,
  // and the header is hidden too. Filter buttons are keyed by value to keep their DOM nodes, and
  // with them the focus, when the options are rebuilt. The pipeline is keyed by the place of the
  // motion, so another place gets a fresh one. The scroll key joins place, mode and filter, which
  // gives each combination its own. History waits until loading is over.
  return (
    <TolvoWorkScreen lang="fr" class="workflow-screen" testId="workflow-screen">
      <Show when={actions().length > 0}>
        <TolvoWorkHead>
          <TolvoBreadcrumb>
            <Show
              when={hasLanes()}
              fallback={<span class="tolvo-canon-breadcrumb-leaf">{title()}</span>}
            >
              <span class="tolvo-canon-breadcrumb-ancestor">{title()}</span>
              <TolvoBreadcrumbSeparator />
              <TolvoBreadcrumbMenuSegment
                variant="leaf"
                value={showsLanes() ? "pipeline" : "actions"}
                label={showsLanes() ? "Pipeline" : "Actions"}
                options={modes}
                onSelect={(mode) => props.onMode(mode as PlanMode)}
              />
            </Show>
          </TolvoBreadcrumb>
          <Show
            when={period()}
            fallback={<small class="plan-count">{counted(actions().length, "action")}</small>}
          >
            <small class="plan-count">{getWorkflowPeriodHeaderMeta(period())?.text}</small>
            <Show when={getWorkflowPeriodDeadlineBadge(period())}>
              {(badge) => (
                <span class="tolvo-canon-badge" data-tone={badge().variant}>
                  {badge().text}
                </span>
              )}
            </Show>
          </Show>
          <Show when={props.agentWork}>
            {(work) => (
              <small class="plan-count workflow-agent" title={`Outil ${work()}`}>
                <Spinner />
                <span>{work()}</span>
              </small>
            )}
          </Show>
          <Show when={!showsLanes()}>
            {/* biome-ignore lint/a11y/useSemanticElements: a fieldset has a look of its own */}
            <div
              role="group"
              class="tolvo-canon-segmented"
              data-variant="plain"
              aria-label="Filtre des actions"
            >
              <Key each={lenses()} by="value">
                {(option) => (
                  <button
                    type="button"
                    aria-pressed={chosen() === option().value}
                    onClick={() => setLens(option().value)}
                  >
                    {option().label}{" "}
                    <span class="tolvo-canon-tab-count">{option().actions.length}</span>
                  </button>
                )}
              </Key>
            </div>
            <Show
              when={!hasLate() && getWorkflowSoftStateText(period(), hard().length, soft().length)}
            >
              {(text) => (
                <p class="plan-count">
                  {text()}
                  <Show when={period() && whenToDeclare(period(), actions())}>
                    {(advice) => <>. {advice()}</>}
                  </Show>
                </p>
              )}
            </Show>
          </Show>
        </TolvoWorkHead>
      </Show>
      <TolvoWorkScreenScroll ref={keepPlace(() => `${place()} ${props.mode} ${chosen()}`)}>
        <Switch
          fallback={
            <WorkflowSections
              actions={lens()?.actions ?? actions()}
              projection={projection()}
              desk={desk}
              isPeriod={props.periodId !== null}
              period={period()}
            />
          }
        >
          <Match when={actions().length === 0}>
            <EmptyPlan
              isLoading={isLoading()}
              error={plan() ? undefined : reading()?.error}
              period={period()}
              openPeriods={periods().filter(({ stage }) => stage !== "closed").length}
            />
          </Match>
          <Match when={showsLanes() && projection()}>
            {(projection) => (
              <Show when={motion.place()} keyed>
                {(place) => (
                  <TolvoWorkflowPipeline projection={projection()} place={place} onAsk={desk.ask} />
                )}
              </Show>
            )}
          </Match>
        </Switch>
        <Show when={!isLoading()}>
          <Show
            when={props.periodId}
            fallback={
              <div class="plan-past">
                <Fold id="history" label="Historique">
                  <TolvoWorkflowHistory periodId={null} />
                </Fold>
              </div>
            }
          >
            {(periodId) => <TolvoWorkflowHistory periodId={periodId()} />}
          </Show>
        </Show>
      </TolvoWorkScreenScroll>
    </TolvoWorkScreen>
  );
}
