import { type Accessor, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import type { PlanProjection } from "../../platform/accounting/records/plan-projection";
import type {
  ActionPlan,
  WorkflowAction,
} from "../../platform/accounting/records/workflow-actions";
import { flattenWorkflowActions } from "../data/workflow/action-plan";
import { prefersReducedMotion } from "../kit/reduced-motion";
import type { Motion } from "./plan-desk";

const ENTER_MS = 520;
const EXIT_MS = 460;

interface ShownPlan {
  readonly actionPlan: ActionPlan;
  readonly planProjection: PlanProjection | null;
}

interface Frame {
  /** What the plan is of: the page may ask for another one that isn't read yet. */
  readonly place: string;
  readonly shown: ShownPlan | undefined;
  readonly entering: ReadonlySet<string>;
  readonly exiting: ReadonlySet<string>;
}

const none: ReadonlySet<string> = new Set();
const idsOf = (shown: ShownPlan | undefined) =>
  new Set(flattenWorkflowActions(shown?.actionPlan).map(({ id }) => id));
const missingIn = (ids: ReadonlySet<string>, others: ReadonlySet<string>) =>
  new Set([...ids].filter((id) => !others.has(id)));

/**
 * The plan as it is drawn. What is done leaves first, each action from its own place; then the new plan
 * comes as a whole. So nothing jumps under the pointer while the agent works.
 */
export function createPlanMotion(
  newest: Accessor<ShownPlan | undefined>,
  /** Another period, or the whole company, begins anew. */
  scope: Accessor<string>,
) {
  let place = untrack(scope);
  const still = (shown: ShownPlan | undefined): Frame => ({
    place,
    shown,
    entering: none,
    exiting: none,
  });
  const [frame, setFrame] = createSignal(still(untrack(newest)));
  let timer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(timer));
  function later(milliseconds: number, next: () => void) {
    clearTimeout(timer);
    timer = setTimeout(next, milliseconds);
  }

  function enter() {
    const shown = untrack(newest);
    const entering = missingIn(idsOf(shown), idsOf(frame().shown));
    setFrame({ ...still(shown), entering });
    later(ENTER_MS, () => setFrame(({ shown }) => still(shown)));
  }

  function follow(next: ShownPlan) {
    const { shown, exiting: leaving } = frame();
    const exiting = shown && !prefersReducedMotion() ? missingIn(idsOf(shown), idsOf(next)) : none;
    if (!shown) setFrame(still(next));
    else if (exiting.size === 0) enter();
    else {
      setFrame({ ...still(shown), exiting });
      if (leaving.size === 0) later(EXIT_MS, enter);
    }
  }

  createEffect(
    on(
      [newest, scope],
      ([next, nextPlace]) => {
        if (nextPlace !== place) {
          place = nextPlace;
          clearTimeout(timer);
          setFrame(still(next));
        } else if (next) {
          follow(next);
        }
      },
      { defer: true },
    ),
  );

  return {
    shown: () => frame().shown,
    place: () => frame().place,
    motionOf({ id }: WorkflowAction): Motion {
      if (frame().exiting.has(id)) return "exiting";
      return frame().entering.has(id) ? "entering" : undefined;
    },
  };
}
