/*
 * Draws an episode as a row that opens to its events, or straight to the facts if it has a single
 * one. `EpisodeRow` and `EventRow` share `Head` for the title and the arrow, `Facts` for what is
 * opened, and `Undo` and `Refusal` for taking back. Which rows are open is kept outside, in the
 * history's open rows, by key; what can be undone, and why not, is asked of `takeBack`. Nothing
 * here holds state of its own.
 */
import { For, type ParentProps, Show } from "solid-js";
import { blockingTitle } from "../../../platform/accounting/records/blockings";
import { counted } from "../../foundation/plural";
import { isRowOpen, toggleRow } from "../../history/open-rows";
import { openTarget } from "../../history/open-target";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { type ActivityEpisode, isOpen } from "../episodes/episodes";
import { typologies } from "../events/typologies";
import type { ActivityEvent } from "../records";
import { QuickLinks } from "./quick-links";
import type { TakeBack } from "./take-back";

/** Of more, links to their pieces come first, unless the title leads to the only one. */
const mostRows = 8;

interface RowProps {
  readonly takeBack: TakeBack;
}

/** Events that served one purpose; a single one is told by the row itself. */
export function EpisodeRow(props: RowProps & { readonly episode: ActivityEpisode }) {
  // The prefix keeps an episode apart from an event with the same key, as both are looked up in
  // the same open rows.
  const key = () => `episode:${props.episode.key}`;
  // Undefined for several events and for none, which is what the `Show` blocks below choose by.
  const single = () => (props.episode.events.length === 1 ? props.episode.events[0] : undefined);
  // True where opening would add nothing: no facts, no effects, no obstacle, and at most one
  // reason, which `Reasons` tells in full on the closed row. Without a single event the first
  // comparison is already false, so episodes of several keep their arrow.
  const isWhole = () => {
    const event = single();
    return (
      event?.facts.length === 0 &&
      event.effects.length === 0 &&
      props.episode.reasons.length < 2 &&
      !props.takeBack.obstacleOf(event)
    );
  };
  // Functions rather than values, since Solid tracks props where they are read; a constant would
  // keep the first icon while the episode goes on changing.
  const icon = () => typologies[props.episode.typology].icon;
  const tone = () => props.episode.tone;
  return (
    <li data-component="activity-episode" data-tone={tone()}>
      <span class="tolvo-canon-actionicon" data-tone={tone() === "success" ? undefined : tone()}>
        <OutlineIcon name={icon()} />
      </span>
      <div data-slot="activity-body">
        <Head
          openKey={key()}
          title={props.episode.title}
          target={props.episode.target}
          note={single() ? "" : counted(props.episode.events.length, "élément")}
          isWhole={isWhole()}
        >
          <Show when={single()}>
            {(event) => <Undo event={event()} takeBack={props.takeBack} />}
          </Show>
        </Head>
        <p data-slot="activity-summary">{props.episode.summary}</p>
        <Reasons reasons={props.episode.reasons} isOpen={isRowOpen(key())} />
        <Show when={single()}>
          {(event) => <Refusal event={event()} takeBack={props.takeBack} />}
        </Show>
        <Show when={isRowOpen(key())}>
          <Show
            when={single()}
            fallback={
              <>
                <Show when={props.episode.events.length > mostRows && !props.episode.target}>
                  <QuickLinks events={props.episode.events} />
                </Show>
                <ul>
                  <For each={props.episode.events}>
                    {(event) => (
                      <EventRow
                        event={event}
                        takeBack={props.takeBack}
                        reasonsAbove={props.episode.reasons.length}
                      />
                    )}
                  </For>
                </ul>
              </>
            }
          >
            {(event) => <Facts event={event()} takeBack={props.takeBack} />}
          </Show>
        </Show>
      </div>
    </li>
  );
}

interface EventRowProps extends RowProps {
  readonly event: ActivityEvent;
  /** One is that of all rows; where there is none, each row tells its own. */
  readonly reasonsAbove: number;
}

function EventRow(props: EventRowProps) {
  const key = () => `event:${props.event.key}`;
  // With no reason above, a row tells its own at once. With one above it stays silent, as that one
  // holds for all rows. With three above it tells its own only when opened, because the episode
  // just counts them.
  const tellsReason = () =>
    props.event.reasons.length > 0 &&
    (props.reasonsAbove === 0 || (props.reasonsAbove > 1 && isRowOpen(key())));
  return (
    <li
      data-component="activity-event"
      data-blocked={props.event.tone === "critical" ? "true" : undefined}
      data-undone={props.event.isUndone ? "true" : undefined}
    >
      <Head
        openKey={key()}
        title={props.event.title}
        target={props.event.target}
        note={props.event.detail}
      >
        <Show when={props.event.effects.some(isOpen)}>
          <small data-slot="activity-question">à vérifier</small>
        </Show>
        <Undo event={props.event} takeBack={props.takeBack} />
      </Head>
      <Show when={tellsReason()}>
        <p data-slot="activity-reason" data-cut={isRowOpen(key()) ? undefined : "true"}>
          {props.event.reasons.join(" · ")}
        </p>
      </Show>
      <Refusal event={props.event} takeBack={props.takeBack} />
      <Show when={isRowOpen(key())}>
        <p data-slot="activity-summary">{props.event.done}</p>
        <Facts event={props.event} takeBack={props.takeBack} />
      </Show>
    </li>
  );
}

/**
 * The children go among the tools, before the arrow, so buttons and marks stay in reach while the
 * row is closed.
 */
interface HeadProps extends ParentProps {
  readonly openKey: string;
  readonly title: string;
  readonly target: string | undefined;
  /**
   * An empty note is left out like a missing one; an episode of one event relies on that.
   */
  readonly note: string | undefined;
  /** There is nothing to open. */
  readonly isWhole?: boolean;
}

/** A title that leads to what it names, and what opens the rest. */
function Head(props: HeadProps) {
  // `isWhole` is optional, and event rows don't pass it, so they always have an arrow. The arrow,
  // its `aria-expanded` and the opened part must use the same key, or they would disagree.
  return (
    <div data-slot="activity-head">
      <span data-slot="activity-name">
        <span data-slot="activity-title">
          <Linked target={props.target}>{props.title}</Linked>
        </span>
        <Show when={props.note}>
          <small data-slot="activity-note">{props.note}</small>
        </Show>
      </span>
      <span data-slot="activity-tools">
        {props.children}
        <Show when={!props.isWhole}>
          <TolvoIconButton
            icon={isRowOpen(props.openKey) ? "chevron-down" : "chevron-right"}
            iconSize={14}
            aria-expanded={isRowOpen(props.openKey)}
            aria-label={`Détails : ${props.title}`}
            onClick={() => toggleRow(props.openKey)}
          />
        </Show>
      </span>
    </div>
  );
}

/**
 * Without a target the children stand as plain text, so callers needn't check for one.
 */
function Linked(props: ParentProps<{ readonly target: string | undefined }>) {
  return (
    <Show when={props.target} fallback={props.children}>
      {(target) => (
        <button type="button" data-slot="activity-link" onClick={() => openTarget(target())}>
          {props.children}
        </button>
      )}
    </Show>
  );
}

function Reasons(props: { readonly reasons: readonly string[]; readonly isOpen: boolean }) {
  // Two or more reasons are only counted here and listed once the row is open. The first is read
  // without a check because the `Show` below draws nothing for an empty list.
  const short = () =>
    props.reasons.length > 1
      ? `Motifs\u00a0: ${props.reasons.length} décisions client`
      : `Motif\u00a0: ${props.reasons[0]}`;
  return (
    <Show when={props.reasons.length > 0}>
      <p data-slot="activity-reason">{short()}</p>
      <Show when={props.isOpen && props.reasons.length > 1}>
        <ul data-slot="activity-reason">
          <For each={props.reasons}>{(reason) => <li>{reason}</li>}</For>
        </ul>
      </Show>
    </Show>
  );
}

/**
 * Keyed by the `kind` of an effect, so a new kind needs its label here.
 */
const effectLabels = { added: "Blocage ajouté", resolved: "Blocage résolu" };

/**
 * Facts come first, then effects, then what stands in the way of undoing. Answered effects are
 * left out.
 */
function Facts(props: RowProps & { readonly event: ActivityEvent }) {
  return (
    <ul data-slot="activity-facts">
      <For each={props.event.facts}>
        {({ text, target }) => (
          <li>
            <Linked target={target}>{text}</Linked>
          </li>
        )}
      </For>
      <For each={props.event.effects.filter(({ isAnswered }) => !isAnswered)}>
        {({ kind, code }) => (
          <li>{`Effet\u00a0: ${effectLabels[kind]} · ${blockingTitle(code)}`}</li>
        )}
      </For>
      <Show when={props.takeBack.obstacleOf(props.event)}>
        {(obstacle) => <li data-slot="activity-obstacle">{obstacle()}</li>}
      </Show>
    </ul>
  );
}

/**
 * An undone event shows a badge in place of the button; otherwise the button appears only if
 * `takeBack` offers it for this event.
 */
function Undo(props: RowProps & { readonly event: ActivityEvent }) {
  // Taking back one event may take others with it: a size of 3 gives "Annuler les 3", a size of 1
  // just "Annuler".
  const label = () => {
    const size = props.takeBack.sizeOf(props.event);
    return size > 1 ? `Annuler les ${size}` : "Annuler";
  };
  // `isBusy` isn't asked about one event, so a running undo disables the buttons of all rows.
  // `void` marks that the click doesn't wait for the result.
  return (
    <Show when={!props.event.isUndone} fallback={<span class="tolvo-canon-badge">Annulée</span>}>
      <Show when={props.takeBack.isOffered(props.event)}>
        <TolvoButton
          size="small"
          variant="ghost"
          aria-label={`${label()} : ${props.event.title}`}
          disabled={props.takeBack.isBusy()}
          onClick={() => void props.takeBack.run(props.event)}
        >
          {label()}
        </TolvoButton>
      </Show>
    </Show>
  );
}

/**
 * Stands outside the opened part of its row, so a refused undo is seen even if that row is closed;
 * `role="alert"` lets screen readers announce it when it appears.
 */
function Refusal(props: RowProps & { readonly event: ActivityEvent }) {
  return (
    <Show when={props.takeBack.refusalOf(props.event)}>
      {(reason) => (
        <p
          role="alert"
          class="tolvo-canon-message"
          data-slot="activity-refusal"
          data-tone="critical"
        >
          {reason()}
        </p>
      )}
    </Show>
  );
}
