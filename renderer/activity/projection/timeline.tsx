/*
 * Draws the agent's log as a slider with step buttons, a line for the current entry and a list
 * that unfolds. The position belongs to the parent: buttons, slider and list report an index
 * through `onScrub`, and the new position comes back as a prop. Without a position the timeline is
 * live and its last entry is the current one. Only the folding and the hovered index are kept
 * here.
 */
import { createSignal, For, Show } from "solid-js";
import { capitalise } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import type { BookChange } from "../records";
import type { ProjectionEntry } from "./entries";
import "./timeline.css";

interface TimelineProps {
  /**
   * Expected with the oldest first, since the last entry stands for the present.
   */
  readonly entries: readonly ProjectionEntry[];
  /** None while the screens follow the agent. */
  readonly position: number | undefined;
  /** The stage of the books that the agent works on. */
  readonly phase?: string | undefined;
  /**
   * The index counts in `entries`, also when it comes from the list, which is drawn in reverse.
   */
  readonly onScrub: (index: number) => void;
  readonly onLive: () => void;
  /**
   * Only asks for the undo; the button goes away once `isUndone` says so, and is disabled while
   * `undoing` names its entry.
   */
  readonly onUndo: (entry: ProjectionEntry) => void;
  readonly isUndone: (change: BookChange) => boolean;
  /** The entry that is being taken back. */
  readonly undoing?: string | undefined;
}

/**
 * Both formats are built once for the module: the time alone for entries, date and time for the
 * slider's hover label.
 */
const times = new Intl.DateTimeFormat("fr-FR", { timeStyle: "medium" });
const stamps = new Intl.DateTimeFormat("fr-FR", {
  day: "2-digit",
  month: "2-digit",
  year: "numeric",
  hour: "2-digit",
  minute: "2-digit",
  second: "2-digit",
});
/**
 * A time of 0 means unknown and is left blank, or it would read as a moment in 1970.
 */
const timeOf = ({ at }: ProjectionEntry) => (at ? times.format(at) : "");

/** What the agent did, step by step: each can be shown again. */
export function ProjectionTimeline(props: TimelineProps) {
  // This is -1 for an empty log, so `current` finds nothing and the fallback text appears.
  const last = () => props.entries.length - 1;
  // The cap keeps a position beyond the end on the last entry, for instance after the log was
  // replaced by a shorter one.
  const place = () => Math.min(props.position ?? last(), last());
  // Standing on the last entry isn't the same as being live: with a position set, the view stays
  // on replay until `onLive` leads the parent to clear it.
  const isLive = () => props.position === undefined;
  const current = () => props.entries[place()];
  // In percent: of five entries, index 1 lies at 25. A single entry would divide by zero, so it
  // counts as 100.
  const share = (index: number) => (last() > 0 ? (index / last()) * 100 : 100);
  const [isUnfolded, setUnfolded] = createSignal(false);
  // Undefined while the pointer is away; the lookup then uses -1, finds no entry and shows no
  // label.
  const [hovered, setHovered] = createSignal<number>();

  function hover({ clientX, currentTarget }: PointerEvent & { currentTarget: HTMLElement }) {
    const { left, width } = currentTarget.getBoundingClientRect();
    // Kept between 0 and 1 so that a pointer just outside the track still gives an end of it. With
    // five entries and a track of 200 px, 60 px from the left give 0.3 × 4 = 1.2, so index 1.
    const fraction = Math.min(1, Math.max(0, (clientX - left) / width));
    setHovered(Math.round(fraction * last()));
  }

  // With one entry the slider runs from 0 to 1 and stands at 1, so its thumb is at the right end;
  // `onInput` caps the value to the last index. The list pairs entries with their index before it
  // is reversed, so the mark and `onScrub` still refer to the original order.
  return (
    <section data-component="projection-timeline" aria-label="Journal de l'agent">
      <Show when={!isLive()}>
        <TolvoButton data-slot="timeline-live" size="small" onClick={() => props.onLive()}>
          Passer en direct
        </TolvoButton>
      </Show>
      <div data-slot="timeline-controls">
        <Step
          label="Étape précédente"
          icon="chevron-left"
          disabled={place() <= 0}
          onClick={() => props.onScrub(place() - 1)}
        />
        <Step
          label="Étape suivante"
          icon="chevron-right"
          disabled={isLive() || place() >= last()}
          onClick={() => props.onScrub(place() + 1)}
        />
        <span data-slot="timeline-track">
          <input
            type="range"
            aria-label="Étape"
            aria-valuetext={current()?.label}
            min={0}
            max={Math.max(last(), 1)}
            value={last() > 0 ? place() : 1}
            style={{ "--filled": `${share(place())}%` }}
            onInput={({ currentTarget }) =>
              props.onScrub(Math.min(currentTarget.valueAsNumber, last()))
            }
            onPointerMove={hover}
            onPointerLeave={() => setHovered(undefined)}
          />
          <Show when={props.entries[hovered() ?? -1]}>
            {(entry) => (
              <output style={{ left: `${share(hovered() ?? 0)}%` }}>
                {entry().at ? stamps.format(entry().at) : ""}
              </output>
            )}
          </Show>
        </span>
        <small>{isLive() ? "En direct" : "Replay"}</small>
      </div>
      <button
        type="button"
        data-slot="timeline-current"
        title={isUnfolded() ? "Replier le journal" : "Déplier le journal"}
        aria-expanded={isUnfolded()}
        onClick={() => setUnfolded(!isUnfolded())}
      >
        <Show when={props.phase}>
          {(phase) => (
            <span class="tolvo-canon-badge" title="Phase du pipeline sur laquelle opère l'agent">
              {capitalise(phase())}
            </span>
          )}
        </Show>
        <Show when={current()} fallback="Aucune activité">
          {(entry) => <Told entry={entry()} />}
        </Show>
      </button>
      <Show when={isUnfolded()}>
        <ol>
          <For each={props.entries.map((entry, index) => ({ entry, index })).toReversed()}>
            {({ entry, index }) => (
              <li data-current={index === place() ? "true" : undefined}>
                <button type="button" onClick={() => props.onScrub(index)}>
                  <Told entry={entry} />
                </button>
                <Show when={entry.change && !props.isUndone(entry.change)}>
                  <TolvoIconButton
                    icon="undo-2"
                    iconSize={14}
                    title="Annuler cette action"
                    aria-label={`Annuler cette action : ${entry.label}`}
                    disabled={props.undoing === entry.id}
                    onClick={() => props.onUndo(entry)}
                  />
                </Show>
              </li>
            )}
          </For>
        </ol>
      </Show>
    </section>
  );
}

/**
 * Reads its props inside the markup and doesn't destructure them, because in Solid that would
 * freeze `disabled` at its first value.
 */
function Step(props: {
  readonly label: string;
  readonly icon: "chevron-left" | "chevron-right";
  readonly disabled: boolean;
  readonly onClick: () => void;
}) {
  return (
    <TolvoIconButton
      icon={props.icon}
      title={props.label}
      aria-label={props.label}
      disabled={props.disabled}
      onClick={() => props.onClick()}
    />
  );
}

/**
 * Serves both the current line and the list. The full label is repeated as the title, and the
 * family is given to the mark as an attribute.
 */
const Told = (props: { readonly entry: ProjectionEntry }) => (
  <>
    <i data-slot="timeline-mark" data-family={props.entry.family} />
    <span title={props.entry.label}>{props.entry.label}</span>
    <time>{timeOf(props.entry)}</time>
  </>
);
