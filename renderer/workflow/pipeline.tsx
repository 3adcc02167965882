/*
 * Draws the grid of periods by stages and marks the cells that changed since it was last shown.
 * The rows come from a signal and not straight from the props: on return the grid starts with the
 * lanes remembered for its place, waits a moment, then swaps in the newest ones and pulses the
 * differences. Later projections take the same route without the wait. A cell with something to do
 * is a button that hands a ready prompt and its period to onAsk.
 */
import { createEffect, createSignal, For, on, onCleanup, Show, untrack } from "solid-js";
import type {
  PlanProjection,
  ProjectionLane,
} from "../../platform/accounting/records/plan-projection";
import {
  PROJECTION_STAGE_LABELS,
  PROJECTION_STAGES,
  type ProjectionStage,
} from "../../platform/accounting/records/workflow-actions";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { Tooltip } from "../kit/tooltip/tooltip";
import { LaneBadge } from "./lane-badge";
import {
  canBeAsked,
  cellKey,
  cellOf,
  cellStates,
  cellTitle,
  diffPipelineCells,
  openFirst,
  snapshotPipelineCells,
} from "./pipeline-cells";
import "./pipeline.css";

/**
 * How long one who comes back sees the old grid before the newest replaces it.
 */
const FLIP_HOLD_MS = 650;
const PULSE_MS = 1600;

const abbreviations: Readonly<Record<ProjectionStage, string>> = {
  bank: "bq.",
  documents: "pj.",
  qualification: "qual.",
  reconciliation: "rap.",
  entries: "écr.",
  closing: "clôt.",
  declaration: "décl.",
};

/** What was shown last of each period, so that one who comes back sees what has changed since. */
const lastSeen = new Map<string, readonly ProjectionLane[]>();

interface TolvoWorkflowPipelineProps {
  readonly projection: PlanProjection;
  /** Names the period or company on show; stays the same for the life of the grid. */
  readonly place: string;
  readonly onAsk: (prompt: string, periodId: string | null) => void;
}

/** Each period on its way through the stages of the work. */
export function TolvoWorkflowPipeline(props: TolvoWorkflowPipelineProps) {
  const newest = () => openFirst(props.projection.lanes);
  // Read once and untracked, as lastSeen is read and written under this key for as long as the
  // grid lives.
  const place = untrack(() => props.place);
  // The old lanes if this place was shown before; otherwise there is nothing to compare with, and
  // the newest go in at once.
  const [lanes, setLanes] = createSignal(lastSeen.get(place) ?? untrack(newest));
  const [pulsed, setPulsed] = createSignal<ReadonlySet<string>>(new Set());
  // Serves first for the hold before the swap, later for the end of a pulse.
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Leaving during the hold cancels the swap, so lastSeen keeps the old lanes and the change is
  // still told next time.
  onCleanup(() => clearTimeout(timer));

  function showNewest() {
    const next = untrack(newest);
    // Has to run before setLanes, while lanes() is still what is on screen. A cell that goes from
    // "actionable 3 false" to "done 0 false" is in the set; the cells of a period new to the grid
    // aren't.
    const changed = diffPipelineCells(snapshotPipelineCells(lanes()), snapshotPipelineCells(next));
    lastSeen.set(place, next);
    setLanes(next);
    clearTimeout(timer);
    if (changed.size === 0) return;
    setPulsed(changed);
    timer = setTimeout(() => setPulsed(new Set<string>()), PULSE_MS);
  }
  if (lastSeen.has(place)) timer = setTimeout(showNewest, FLIP_HOLD_MS);
  else lastSeen.set(place, untrack(newest));
  // Without defer this would run on mount and swap the lanes at once, past the hold. A projection
  // that arrives during the hold does swap at once, and showNewest then cancels the waiting timer.
  createEffect(on(newest, showNewest, { defer: true }));

  return (
    <div class="workflow-pipeline">
      <table class="tolvo-table" data-layout="fixed">
        <thead>
          <tr>
            <th class="workflow-lane">Chaînes</th>
            <For each={PROJECTION_STAGES}>
              {(stage) => (
                <th class="workflow-stage" aria-label={PROJECTION_STAGE_LABELS[stage]}>
                  <Tooltip value={PROJECTION_STAGE_LABELS[stage]} placement="top">
                    {abbreviations[stage]}
                  </Tooltip>
                </th>
              )}
            </For>
          </tr>
        </thead>
        <tbody>
          <For each={lanes()}>
            {(lane) => (
              <tr data-status={lane.status}>
                <th scope="row" class="workflow-lane">
                  <div class="workflow-lane-name">
                    <span title={lane.label}>{lane.label}</span>
                    <LaneBadge lane={lane} isBare />
                  </div>
                  <Show when={lane.notes.length > 0}>
                    <small class="workflow-lane-notes" title={lane.notes.join(" · ")}>
                      + {lane.notes.join(" · ")}
                    </small>
                  </Show>
                </th>
                <For each={PROJECTION_STAGES}>
                  {(stage) => (
                    <td class="workflow-stage">
                      <Tooltip value={cellTitle(lane, stage)} placement="top">
                        <Cell
                          lane={lane}
                          stage={stage}
                          isPulsed={pulsed().has(cellKey(lane, stage))}
                          onAsk={props.onAsk}
                        />
                      </Tooltip>
                    </td>
                  )}
                </For>
              </tr>
            )}
          </For>
        </tbody>
      </table>
      <Show when={props.projection.company.length > 0}>
        <p>Société&nbsp;: {props.projection.company.map(({ title }) => title).join(" · ")}</p>
      </Show>
    </div>
  );
}

function Cell(props: {
  readonly lane: ProjectionLane;
  readonly stage: ProjectionStage;
  readonly isPulsed: boolean;
  readonly onAsk: (prompt: string, periodId: string | null) => void;
}) {
  const cell = () => cellOf(props.lane, props.stage);
  // Actionable, blocked and informative cells show their number even at 0; the other two show the
  // mark alone.
  const hasCount = () => cell().state !== "done" && cell().state !== "none";
  // A function, because Solid's JSX makes real nodes, and the button and the plain span each need
  // their own.
  const marks = () => (
    <>
      <Show when={hasCount()}>
        <span>{cell().count}</span>
      </Show>
      <OutlineIcon name={cellStates[cell().state].mark} size={12} />
    </>
  );
  // An undefined value leaves the attribute out.
  const look = () => ({
    class: "workflow-cell",
    "data-state": cell().state,
    "data-blocking": cell().blocking ? "true" : undefined,
    "data-pulse": props.isPulsed ? "true" : undefined,
  });
  const ask = () =>
    props.onAsk(
      `Traite l'étape « ${PROJECTION_STAGE_LABELS[props.stage]} » de ${props.lane.label}.`,
      props.lane.period_id,
    );
  return (
    <Show when={canBeAsked(cell())} fallback={<span {...look()}>{marks()}</span>}>
      <button
        type="button"
        {...look()}
        aria-label={cellTitle(props.lane, props.stage)}
        onClick={ask}
      >
        {marks()}
      </button>
    </Show>
  );
}
