import { createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";
import { createProjectionDirector, type StagedActivity } from "../../activity/projection/director";
import { type ProjectionEntry, projectionEntries } from "../../activity/projection/entries";
import {
  resetViewSnapshotModes,
  selectViewStep,
  setViewSnapshotMode,
} from "../../activity/views/view-steps";
import { useDatabase } from "../../data/context";
import type { createSessionWorkflow } from "../../data/workflow/session-workflow";
import { announce } from "../../foundation/window-events";
import { showToast } from "../../kit/toast/toast";
import { agentWork } from "../agent/agent-work";
import type { AgentCall } from "../agent/calls";
import { collectAgentViews } from "../agent/views";
import type { ReviewOpeners } from "../openers/open-review";
import { latestReviewTarget } from "../review/latest-target";
import { createPulse } from "../review/pulse";
import type { ReviewState } from "../review/review-state";
import type { ShownSession } from "../shown-session";

interface Staged {
  readonly shown: ShownSession;
  readonly calls: () => readonly AgentCall[];
  readonly review: ReviewState;
  readonly workflow: ReturnType<typeof createSessionWorkflow>;
  readonly openers: ReviewOpeners;
}

/** What the agent brought up last, for the small stage. */
type MiniScene = (
  | { readonly kind: "view"; readonly viewId: string }
  | { readonly kind: "document"; readonly docId: string }
  | { readonly kind: "actions" | "declarations" }
) & { readonly label: string };

/** What ended longer ago is history, and isn't staged. */
const FRESH_MS = 30_000;
const CHECKLIST_HOLD_MS = 1600;

/** Stages the agent's work on the review's screens, and shows it again step by step. */
export function createAgentProjection({ shown, calls, review, workflow, openers }: Staged) {
  const log = createMemo(() => calls().flatMap(projectionEntries));
  const [position, setPosition] = createSignal<number>();
  const [replayedView, setReplayedView] = createSignal<string>();
  const [scene, setScene] = createSignal<MiniScene>();
  const pulse = createPulse();
  const [activity, setActivity] = createSignal<StagedActivity>();
  const [undoing, setUndoing] = createSignal<string>();
  const database = useDatabase();
  const isReplaying = () => position() !== undefined;

  function stageScene(next: MiniScene) {
    setScene(next);
    pulse.start();
  }
  function showPlan(mode: "actions" | "pipeline", label: string) {
    review.show({ kind: "plan" });
    review.setPlanMode(mode);
    stageScene({ kind: "actions", label });
  }
  function openDeclarations(periodId: string | null, formCode: string | null, label?: string) {
    void openers.openDeclarations(periodId, formCode);
    const told = formCode ? `Déclarations · ${formCode}` : "Déclarations";
    stageScene({ kind: "declarations", label: label ?? told });
  }
  const director = createProjectionDirector({
    openView(viewId, stepId) {
      const view = collectAgentViews(calls()).find(({ id }) => id === viewId);
      if (isReplaying()) setReplayedView(viewId);
      if (view && stepId) selectViewStep(view, stepId);
      stageScene({ kind: "view", viewId, label: view?.label ?? "Vue" });
      if (isReplaying() || view?.shown) review.show({ kind: "view", viewId });
    },
    openDeclarations,
    focusActions: () => showPlan("actions", "Plan d'action"),
    openActionTarget(target, label) {
      const [, kind, place = ""] = /^(\w+):\/\/(.*)$/.exec(target) ?? [];
      if (kind === "document") {
        const [docId = "", section] = place.split("#");
        announce("tolvo-open-document", { doc_id: docId, ...(section && { section }) });
        stageScene({ kind: "document", docId, label: label ?? "Document" });
      } else if (kind === "declaration") {
        const [periodId, formCode] = place.split("/");
        openDeclarations(periodId || null, formCode || null, label);
      } else {
        showPlan("actions", label ?? "Plan d'action");
      }
    },
    showPipeline() {
      if (workflow.activePlanProjection()?.lanes.length) {
        showPlan("pipeline", "Pipeline · avancement");
      }
    },
    setActivity,
    setHighlight: workflow.resolved.setHighlight,
  });
  onCleanup(director.dispose);
  createEffect(
    on(
      shown.id,
      () => {
        setPosition(undefined);
        setReplayedView(undefined);
        setScene(undefined);
        director.setPaused(false);
      },
      { defer: true },
    ),
  );

  /** The last work on the books; what the agent only reads doesn't interrupt it. */
  const atWork = createMemo(() => {
    for (const call of calls().toReversed()) {
      const { key: id, status, mutations } = call;
      if (status !== "running" && mutations.length === 0) continue;
      const label = agentWork([{ ...call, status: "running" }]);
      if (label) return { id, label, status };
    }
    return undefined;
  });
  createEffect(
    on(
      () => JSON.stringify(atWork()),
      (_, before) => {
        const now = atWork();
        if (!now) return before !== undefined && director.project({ kind: "activity-end" });
        if (before !== undefined || now.status === "running") {
          director.project({ kind: "activity", activity: now });
        }
      },
    ),
  );
  createEffect(
    on(
      () => JSON.stringify(latestReviewTarget(calls())),
      () => {
        const target = latestReviewTarget(calls());
        if (target?.kind === "view") director.project(target);
        else if (target) director.project({ kind: "actions" });
      },
      { defer: true },
    ),
  );
  stageNewEntries(shown, log, director.project);

  function replay(entry: ProjectionEntry | undefined) {
    if (entry) director.replay(entry.replay);
  }
  return {
    log,
    position,
    replayedView,
    scene,
    pulses: pulse.isOn,
    activity,
    undoing,
    project: director.project,
    scrub(index: number) {
      const entry = log()[index];
      if (!entry) return;
      setPosition(index);
      director.setPaused(true);
      resetViewSnapshotModes();
      if (entry.replay.kind === "view") setViewSnapshotMode(entry.replay.viewId, true);
      replay(entry);
      workflow.resolved.setHighlight(entry.resolvedKey ?? null);
    },
    goLive() {
      setPosition(undefined);
      setReplayedView(undefined);
      resetViewSnapshotModes();
      workflow.resolved.setHighlight(null);
      director.setPaused(false);
      replay(log().at(-1));
    },
    async undo({ id, change }: ProjectionEntry) {
      if (!change) return;
      setUndoing(id);
      const result = await database.undoAction(change.correlationId, change.periodId);
      showToast(
        result.ok
          ? { variant: "success", title: "Action annulée" }
          : { variant: "error", title: "Annulation impossible", description: result.error },
      );
      setUndoing(undefined);
    },
  };
}

export type AgentProjection = ReturnType<typeof createAgentProjection>;

/** Of what comes while the session is on show, each record is opened, then the plan where it moved. */
function stageNewEntries(
  shown: ShownSession,
  log: () => readonly ProjectionEntry[],
  project: AgentProjection["project"],
) {
  let sessionID: string | undefined;
  const known = new Set<string>();
  createEffect(
    on([shown.id, log, shown.messagesReady], ([id, entries, isReady]) => {
      if (!isReady) return;
      const isFirst = id !== sessionID;
      sessionID = id;
      if (isFirst) known.clear();
      const added = entries.filter((entry) => !known.has(entry.id));
      for (const entry of added) known.add(entry.id);
      const fresh = added.filter(({ at }) => !at || Date.now() - at < FRESH_MS);
      if (!isFirst) untrack(() => stage(fresh, project));
    }),
  );
}

function stage(entries: readonly ProjectionEntry[], project: AgentProjection["project"]) {
  const actions = entries.filter(({ family }) => family === "action");
  const opening = actions.filter(({ replay }) => replay.kind === "action-target");
  for (const { replay } of opening) project(replay);
  const checks = entries.filter(({ family }) => family === "checklist");
  const nonceOf = (some: readonly ProjectionEntry[]) => some.map(({ id }) => id).join("|");
  if (checks.length > 0) {
    const nonce = nonceOf(checks);
    project({ kind: "actions", nonce, holdMs: CHECKLIST_HOLD_MS });
    if (checks.some(({ movesPeriod }) => movesPeriod)) project({ kind: "pipeline", nonce });
    return;
  }
  const rest = actions.filter(({ replay }) => replay.kind === "actions");
  if (rest.length > 0) project({ kind: "actions", nonce: nonceOf(rest) });
}
