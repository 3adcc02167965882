/*
 * Shows four squares that travel from shape to shape on a timer. On each beat the component draws
 * the next shape, pairs squares with targets, plans the ways and hands them to move, which
 * animates the elements. An index means the same square in the current placement, the plan and the
 * list of elements, so their order must stay aligned. The timer runs only between mounting and
 * cleanup, and only while the document is visible.
 */
import { type Accessor, For, type JSX, onCleanup, onMount } from "solid-js";
import { mergedClasses } from "../classes";
import { prefersReducedMotion } from "../reduced-motion";
import { columnOf, GRID, rowOf } from "./grid";
import { assignTargets, type Plan, planMoves } from "./planner";
import { createShapeFeeder } from "./shapes";
import "./spinner-tetris.css";

const MIN_TEMPO_MS = 200;

interface TolvoSpinnerTetrisProps {
  /** "pixel" jumps from cell to cell, anything else slides. */
  variant?: "manhattan" | "pixel" | undefined;
  /**
   * Side of one square in pixels, 3 if not given.
   */
  cell?: number | undefined;
  /**
   * Space between two cells in pixels, 1 if not given.
   */
  gap?: number | undefined;
  /** Time between two shapes, in milliseconds. */
  tempo?: number | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
  style?: JSX.CSSProperties | string | undefined;
}

type Place = (cell: number) => string;

function slideKeyframes(path: readonly number[], place: Place): Keyframe[] {
  const easing = "cubic-bezier(0.45, 0, 0.55, 1)";
  // A path of three cells gets the offsets 0, 0.5 and 1. A path of one cell would divide by zero,
  // so move returns before that.
  return path.map((cell, step) => ({
    transform: place(cell),
    offset: step / (path.length - 1),
    easing,
  }));
}

/** Holds each cell for its step. */
function jumpKeyframes(path: readonly number[], place: Place): Keyframe[] {
  const steps = path.length - 1;
  return path.flatMap((cell, step) => {
    const transform = place(cell);
    const start = { transform, offset: step / steps };
    // The second keyframe repeats the cell until just before the next one begins, which leaves
    // almost no time to slide. With two steps the first cell holds from 0 to 0.4999.
    return step < steps ? [start, { transform, offset: (step + 1) / steps - 0.0001 }] : [start];
  });
}

/** Beats while the page is seen. */
function createBeat(tempo: Accessor<number>, beat: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function stop() {
    clearTimeout(timer);
    timer = undefined;
  }
  function start() {
    // A timer that is already running is kept, so repeated calls never start a second chain. The
    // tempo is read anew for each beat.
    timer ??= setTimeout(() => {
      // Cleared first, or the start below would take the fired timer for a running one.
      timer = undefined;
      beat();
      start();
    }, tempo());
  }
  // Coming back to the page waits a full tempo before the next beat.
  const follow = () => (document.hidden ? stop() : start());

  onMount(() => {
    document.addEventListener("visibilitychange", follow);
    follow();
  });
  onCleanup(() => {
    document.removeEventListener("visibilitychange", follow);
    stop();
  });
}

/** The agent is at work: four squares that regroup from one shape into the next. */
export function TolvoSpinnerTetris(props: TolvoSpinnerTetrisProps) {
  const cell = () => props.cell ?? 3;
  const gap = () => props.gap ?? 1;
  const tempo = () => Math.max(props.tempo ?? 780, MIN_TEMPO_MS);
  const side = () => `${GRID * cell() + (GRID - 1) * gap()}px`;
  const place: Place = (at) => {
    const unit = cell() + gap();
    return `translate(${columnOf(at) * unit}px, ${rowOf(at) * unit}px)`;
  };

  const nextShape = createShapeFeeder();
  // A plain variable, not a signal: the elements are created once from the first shape, and later
  // only their transforms change.
  let current = nextShape();
  const squares: HTMLElement[] = [];

  function move(plan: Plan) {
    const steps = (plan[0]?.length ?? 1) - 1;
    if (steps === 0) return;
    const isPixel = props.variant === "pixel";
    // All steps together take at most 0.8 of the tempo, so a move ends before the next beat. At
    // 200 ms and four steps a tick is 40 ms; at 780 ms a slide keeps its 130 ms.
    const tick = Math.min(isPixel ? 110 : 130, (0.8 * tempo()) / steps);
    const isStill = prefersReducedMotion();
    for (const [index, square] of squares.entries()) {
      const path = plan[index] ?? [];
      for (const animation of square.getAnimations()) animation.cancel();
      // The final place is set at once, beneath the animation, so the square rests there when the
      // animation ends. With reduced motion this is the whole move.
      square.style.transform = place(path.at(-1) ?? 0);
      if (isStill) continue;
      square.animate((isPixel ? jumpKeyframes : slideKeyframes)(path, place), {
        duration: steps * tick,
        fill: "backwards",
      });
    }
  }

  createBeat(tempo, () => {
    const target = assignTargets(current, nextShape());
    // If no plan is found, each square goes straight to its target in one step, even across
    // others.
    const straight = current.map((from, index) => [from, target[index] ?? from]);
    move(planMoves(current, target) ?? straight);
    // The next beat has to start from where the squares now stand.
    current = target;
  });

  return (
    <div
      data-component="tolvo-spinner-tetris"
      data-variant={props.variant ?? "manhattan"}
      classList={mergedClasses(props)}
      style={{
        width: side(),
        height: side(),
        ...(typeof props.style === "object" ? props.style : {}),
      }}
    >
      <For each={current}>
        {(at) => (
          <span
            ref={(element) => {
              squares.push(element);
              element.style.transform = place(at);
            }}
            style={{
              width: `${cell()}px`,
              height: `${cell()}px`,
              "border-radius": `${Math.max(0.5, 0.18 * cell())}px`,
            }}
          />
        )}
      </For>
    </div>
  );
}
