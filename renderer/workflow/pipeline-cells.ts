/*
 * Works out what the pipeline grid says about its cells, a cell being one stage of one period, and
 * in which order the periods stand. Titles and snapshots read through cellOf, so a stage that a
 * lane lacks counts as "none". To spot changes, lanes become snapshots of plain texts by key, and
 * two snapshots are compared; the order of the rows plays no part in that.
 */
import type {
  PipelineStageCell,
  ProjectionLane,
} from "../../platform/accounting/records/plan-projection";
import {
  PROJECTION_STAGE_LABELS,
  PROJECTION_STAGES,
  type ProjectionStage,
} from "../../platform/accounting/records/workflow-actions";
import { counted } from "../foundation/plural";
import { joined } from "../foundation/values";
import { compareNullableDate } from "./orders";

/** How a cell is shown, and told. */
export const cellStates = {
  done: { mark: "check", text: "fait (prouvé)" },
  actionable: { mark: "circle", text: "actionnable" },
  blocked: { mark: "ban", text: "bloqué — en attente d'un prérequis" },
  info: { mark: "dot", text: "informatif" },
  none: { mark: "minus", text: "rien à signaler" },
} as const satisfies Readonly<Record<PipelineStageCell["state"], object>>;

const nothing: PipelineStageCell = { state: "none", count: 0, blocking: false };

export const cellOf = ({ stages }: ProjectionLane, stage: ProjectionStage) =>
  stages[stage] ?? nothing;

/**
 * These two states make a cell a button, and lift an open period to the front.
 */
export const canBeAsked = ({ state }: PipelineStageCell) =>
  state === "actionable" || state === "blocked";

/** Periods with something to do as they fall due, then those that are merely open; closed ones end the list. */
export function openFirst(lanes: readonly ProjectionLane[]): readonly ProjectionLane[] {
  // 0 for open with work, 1 for open without, 2 for not open, whatever its cells still say.
  const rankOf = ({ status, stages }: ProjectionLane) =>
    status !== "open" ? 2 : Object.values(stages).some(canBeAsked) ? 0 : 1;
  // Sorts a copy; within a rank a missing deadline goes behind any dated one.
  return lanes.toSorted(
    (one, other) =>
      rankOf(one) - rankOf(other) || compareNullableDate(one.deadline, other.deadline),
  );
}

export function cellTitle(lane: ProjectionLane, stage: ProjectionStage): string {
  const cell = cellOf(lane, stage);
  const { state, count, blocking } = cell;
  return joined(
    lane.label,
    `${PROJECTION_STAGE_LABELS[stage]} — ${cellStates[state].text}`,
    count > 0 && counted(count, "point"),
    blocking && "bloquant pour la déclaration",
    canBeAsked(cell) && "cliquer pour demander à l'agent",
  );
}

type CellSnapshot = ReadonlyMap<string, string>;

/**
 * Snapshots and the set of pulsed cells must share this key: "p1:bank" for the bank stage of
 * period "p1".
 */
export const cellKey = ({ period_id }: ProjectionLane, stage: ProjectionStage) =>
  `${period_id}:${stage}`;

export const snapshotPipelineCells = (lanes: readonly ProjectionLane[]): CellSnapshot =>
  new Map(
    lanes.flatMap((lane) =>
      PROJECTION_STAGES.map((stage) => {
        const { state, count, blocking } = cellOf(lane, stage);
        // A text and not the cell object, so that equal cells of two projections compare equal: 3
        // points to act on give "actionable 3 false".
        return [cellKey(lane, stage), `${state} ${count} ${blocking}`] as const;
      }),
    ),
  );

/** Cells that say something else than before; new ones aren't changes. */
export const diffPipelineCells = (before: CellSnapshot | undefined, now: CellSnapshot) =>
  new Set(
    [...now]
      .filter(([key, cell]) => before?.has(key) && before.get(key) !== cell)
      .map(([key]) => key),
  );
