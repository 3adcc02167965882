/*
 * Queues what the agent brings on screen and hands it to the executors one piece at a time.
 * `project` puts an event in the slot of its key; `pump` takes the first slot, shows it and holds
 * the stage with a timer that pumps again. News of the activity already on stage skips the queue
 * unless the director is paused or another activity event waits. During a pause events go on
 * gathering, and `replay` still shows what it is given.
 */
import type { ResolvedKey } from "../../data/workflow/resolved-store";

/** Something that the agent's work brings on screen. A new `nonce` makes the same thing count again. */
export type ProjectionEvent = (
  | { readonly kind: "view"; readonly viewId: string; readonly stepId?: string }
  | {
      readonly kind: "declarations";
      readonly periodId: string | null;
      readonly formCode: string | null;
    }
  | { readonly kind: "actions"; readonly nonce?: string }
  | {
      readonly kind: "action-target";
      readonly target: string;
      readonly label?: string;
      readonly nonce?: string;
    }
  | { readonly kind: "pipeline"; readonly nonce?: string }
  | { readonly kind: "activity"; readonly activity: AgentActivity }
  | { readonly kind: "activity-end" }
) & { readonly holdMs?: number };

/** A tool at work on the books. */
interface AgentActivity {
  readonly id: string;
  readonly label: string;
  readonly status: "running" | "completed";
  readonly resolvedKey?: ResolvedKey | undefined;
}

export interface StagedActivity extends AgentActivity {
  /**
   * Kept through later updates of the same id, so that elapsed time counts from the first showing.
   */
  readonly startedAt: number;
}

interface ProjectionExecutors {
  openView(viewId: string, stepId?: string): void;
  openDeclarations(periodId: string | null, formCode: string | null): void;
  focusActions(): void;
  openActionTarget(target: string, label?: string): void;
  showPipeline(): void;
  setActivity(activity: StagedActivity | undefined): void;
  setHighlight(key: ResolvedKey | null): void;
}

const MIN_STAGE_MS = 800;
const ACTIVITY_MIN_VISIBLE_MS = 900;
const ACTIVITY_SETTLE_MS = 520;

/** Events of one key take each other's place while they wait. */
function keyOf(event: ProjectionEvent): string {
  // Different targets wait side by side, while an end shares the slot of activities and so
  // replaces one that still waits.
  if (event.kind === "action-target") return `${event.kind}:${event.target}`;
  return event.kind === "activity-end" ? "activity" : event.kind;
}

function signatureOf({ holdMs: _, ...event }: ProjectionEvent): string {
  if (event.kind !== "activity") return JSON.stringify(event);
  // A changed label or `resolvedKey` alone doesn't make an activity new; its id and status decide.
  const { id, status } = event.activity;
  return JSON.stringify([event.kind, id, status]);
}

/** Puts the agent's work on screen piece by piece, each for long enough to be seen. */
export function createProjectionDirector(
  executors: ProjectionExecutors,
  isObserved = () => !document.hidden,
) {
  // Setting a key that already waits keeps its place in the map: with a view, then declarations
  // waiting, a newer view still goes first.
  const queue = new Map<string, ProjectionEvent>();
  // The last signature shown for each key, by which repeats are known.
  const presented = new Map<string, string>();
  let stage: ReturnType<typeof setTimeout> | undefined;
  let isPaused = false;
  let isDisposed = false;
  /** Events that waited through a pause pass without a stop. */
  let hurried = 0;
  let onStage: StagedActivity | undefined;
  let shownAt = 0;
  let ending: ReturnType<typeof setTimeout> | undefined;

  function endActivity() {
    clearTimeout(ending);
    // A tool that completes after 300 ms stays 600 + 520 ms more; one that ran for over 900 ms
    // stays just the 520.
    const rest = Math.max(0, ACTIVITY_MIN_VISIBLE_MS - (Date.now() - shownAt));
    ending = setTimeout(() => {
      onStage = undefined;
      executors.setActivity(undefined);
      executors.setHighlight(null);
    }, rest + ACTIVITY_SETTLE_MS);
  }

  function stageActivity(activity: AgentActivity) {
    const former = onStage?.id === activity.id ? onStage : undefined;
    const now = Date.now();
    if (!former || activity.status === "running") shownAt = now;
    // An end still pending from before would otherwise take the new activity down.
    clearTimeout(ending);
    onStage = { ...activity, startedAt: former?.startedAt ?? now };
    executors.setActivity(onStage);
    if (activity.resolvedKey) executors.setHighlight(activity.resolvedKey);
    if (!former) executors.focusActions();
    if (activity.status === "completed") endActivity();
  }

  // Checks neither pause nor queue and records no signature, so a replay leaves what counts as
  // shown untouched.
  function present(event: ProjectionEvent) {
    switch (event.kind) {
      case "view":
        return executors.openView(event.viewId, event.stepId);
      case "declarations":
        return executors.openDeclarations(event.periodId, event.formCode);
      case "actions":
        return executors.focusActions();
      case "action-target":
        return executors.openActionTarget(event.target, event.label);
      case "pipeline":
        return executors.showPipeline();
      case "activity":
        return stageActivity(event.activity);
      case "activity-end":
        return onStage && endActivity();
    }
  }

  function pump() {
    const [next] = queue;
    if (isPaused || stage !== undefined || !next) return;
    const [key, event] = next;
    queue.delete(key);
    const signature = signatureOf(event);
    // Checked again here, because a waiting event may have been replaced by the one that was shown
    // last. It still takes its hold.
    if (presented.get(key) !== signature) {
      presented.set(key, signature);
      present(event);
    }
    const isHurried = hurried > 0;
    if (isHurried) hurried -= 1;
    const hold = isHurried || !isObserved() ? 0 : (event.holdMs ?? MIN_STAGE_MS);
    // The timer runs even when nothing else waits, so an event that arrives during the hold can't
    // cut it short.
    stage = setTimeout(() => {
      stage = undefined;
      pump();
    }, hold);
  }

  return {
    /** Shows an event when its turn comes. */
    project(event: ProjectionEvent) {
      if (isDisposed) return;
      const key = keyOf(event);
      const signature = signatureOf(event);
      const isWaiting = queue.has(key);
      if (
        event.kind === "activity" &&
        event.activity.id === onStage?.id &&
        !isPaused &&
        !isWaiting
      ) {
        presented.set(key, signature);
        return stageActivity(event.activity);
      }
      // A repeat is dropped only if nothing waits under its key; otherwise it must replace the
      // newer event that waits, or that one would be shown last.
      if (!isWaiting && presented.get(key) === signature) return;
      queue.set(key, event);
      pump();
    },
    /** Shows an event at once, whatever waits. */
    replay: present,
    setPaused(next: boolean) {
      if (isPaused === next) return;
      isPaused = next;
      // A running stage timer may still fire, but `pump` does nothing while paused.
      if (next) return clearTimeout(ending);
      hurried = queue.size;
      clearTimeout(stage);
      stage = undefined;
      // The pause cancelled this end, so it is set again; time spent paused counts as time
      // visible.
      if (onStage?.status === "completed") endActivity();
      pump();
    },
    dispose() {
      // Without this, a late `project` would start timers again.
      isDisposed = true;
      queue.clear();
      clearTimeout(stage);
      clearTimeout(ending);
    },
  };
}
