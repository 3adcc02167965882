/*
 * Shows the agent's scene in small, with its status, the last label and what is left to do. The
 * scene is inert and hidden from assistive technology, which leaves the button as the one control.
 * A clock that ticks only while a tool runs drives the elapsed time.
 */
import { children, createEffect, createSignal, type JSX, onCleanup, Show } from "solid-js";
import { counted } from "../../foundation/plural";
import { capitalise } from "../../foundation/values";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { joinParts } from "../events/text";
import type { StagedActivity } from "./director";
import "./mini-stage.css";

interface MiniStageProps {
  /** What the agent brought up last. */
  readonly label: string;
  readonly activity: StagedActivity | undefined;
  readonly phase: string | undefined;
  readonly remaining: number;
  /** Whether it has just changed. */
  readonly pulses: boolean;
  readonly onOpen: () => void;
  /** The scene itself, in its usual size. */
  readonly children: JSX.Element;
}

/** "1:15", also beyond an hour. */
function formatElapsed(startedAt: number, now: number): string {
  // `now` can lag behind a fresh `startedAt`, hence the floor at zero. 3,700 seconds give "61:40".
  const seconds = Math.max(0, Math.floor((now - startedAt) / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/** The agent's work in small, while its panel is closed. */
export function AgentMiniStage(props: MiniStageProps) {
  const [now, setNow] = createSignal(Date.now());
  // A completed activity may still be on stage, but here it already counts as idle.
  const running = () => (props.activity?.status === "running" ? props.activity : undefined);
  createEffect(() => {
    if (!running()) return;
    // The clock stood still while nothing ran, so it is set before the first tick a second later.
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), 1000);
    onCleanup(() => clearInterval(timer));
  });
  const status = () => {
    const activity = running();
    if (!activity) return "Tolvo est en veille";
    return `Tolvo travaille · ${activity.label} · ${formatElapsed(activity.startedAt, now())}`;
  };
  // A `remaining` of zero adds no part; without a phase either, the line is left out.
  const ahead = () =>
    joinParts([
      props.phase && capitalise(props.phase),
      props.remaining > 0 && `${counted(props.remaining, "sujet")} à faire`,
    ]);
  // Resolves the children once. The scene is read twice below, as condition and as content, and
  // reading the prop directly could build it twice.
  const scene = children(() => props.children);
  return (
    <aside
      data-component="agent-mini-stage"
      data-pulse={props.pulses ? "true" : undefined}
      lang="fr"
    >
      <div data-slot="mini-stage-screen" aria-hidden="true" inert>
        <Show when={scene()} fallback={<OutlineIcon name="monitor" size={24} />}>
          <div data-slot="mini-stage-canvas">{scene()}</div>
        </Show>
      </div>
      <div data-slot="mini-stage-text">
        <span data-running={running() ? "true" : undefined}>{status()}</span>
        <strong>{props.label}</strong>
        <Show when={ahead()}>
          <small>{ahead()}</small>
        </Show>
      </div>
      <button
        type="button"
        title="Ouvrir l'espace de travail"
        aria-label="Ouvrir l'espace de travail"
        onClick={() => props.onOpen()}
      />
    </aside>
  );
}
