/*
 * Renders a history as a list of cards, each with its title, who did it, how long ago, and the
 * rows it was about. A card with several rows or actions is folded, and its open state lives in
 * the shared set of open-rows under a name made from the card's id. Cards and rows are keyed by
 * id, so an element survives when a fresh object comes for the same thing. A click on the label of
 * a row with a target goes to openTarget.
 */
import { Key } from "@solid-primitives/keyed";
import { Show } from "solid-js";
import { frenchDays } from "../../platform/accounting/records/texts";
import { joined } from "../foundation/values";
import { OutlineIcon } from "../kit/icons/outline-icon";
import type { OutlineIconName } from "../kit/icons/outline-icons";
import { isRowOpen, toggleRow } from "./open-rows";
import { openTarget } from "./open-target";
import { frenchTimeAgo } from "./relative-time";
import "./history-cards.css";

/** One thing that was done to the books, or a series of them, as every history shows it. */
export interface HistoryCard {
  /** The same as long as the card is: it stays open while others come. */
  readonly id: string;
  readonly title: string;
  /** How many actions it gathers. */
  readonly count?: number;
  /**
   * Without one, the card shows a clipboard.
   */
  readonly icon?: OutlineIconName | undefined;
  readonly note?: string | undefined;
  readonly reason?: string;
  /**
   * USER, LLM or SYSTEM; any other code is shown as it stands, and an empty one as Système.
   */
  readonly actor: string;
  /** Milliseconds. */
  readonly at: number;
  readonly undone: boolean;
  readonly rows?: readonly HistoryRow[];
}

/** Something that an action was about. */
export interface HistoryRow {
  /**
   * Has to be unique within its card, as the rows are keyed by it.
   */
  readonly id: string;
  readonly label: string;
  readonly detail?: string | undefined;
  readonly amount?: string | undefined;
  /**
   * Milliseconds, shown just when the card folds.
   */
  readonly at: number;
  /** What a click opens. */
  readonly target?: string | undefined;
}

const actors: Readonly<Record<string, string>> = { USER: "Vous", LLM: "Agent", SYSTEM: "Système" };
const moments = frenchDays({ dateStyle: "long", timeStyle: "short" });
/**
 * An unreadable moment is NaN and leaves the text empty.
 */
const momentOf = (at: number) => (Number.isNaN(at) ? "" : moments(at));
/**
 * The clock is read when this runs, so an age on screen doesn't grow by itself.
 */
const ageOf = (at: number) => (Number.isNaN(at) ? "" : frenchTimeAgo(at, Date.now()));

export function TolvoHistoryCardList(props: { readonly cards: readonly HistoryCard[] }) {
  return (
    <ol class="history-cards" lang="fr">
      <Key each={props.cards} by="id">
        {(card) => <Card card={card()} />}
      </Key>
    </ol>
  );
}

function Card(props: { readonly card: HistoryCard }) {
  // The prefix keeps card ids apart from other names in the same set of open rows.
  const name = () => `history ${props.card.id}`;
  const isOpen = () => isRowOpen(name());
  const rows = () => props.card.rows ?? [];
  const count = () => props.card.count ?? 1;
  // One action on one row is shown openly, with no button. Two rows fold, and so does a single row
  // with a count of 3.
  const folds = () => rows().length > 1 || (rows().length === 1 && count() > 1);
  // Empty parts drop out before joining: an undone card of the user's with an unreadable moment
  // reads "Vous · annulé", with no gap between.
  const meta = () =>
    [
      actors[props.card.actor] ?? (props.card.actor || "Système"),
      ageOf(props.card.at),
      props.card.undone && "annulé",
    ].filter(Boolean);
  return (
    <li data-undone={props.card.undone ? "true" : undefined}>
      <span class="tolvo-canon-actionicon">
        <OutlineIcon name={props.card.icon ?? "clipboard-list"} size={14} />
      </span>
      <div>
        <header>
          <p>{props.card.title}</p>
          <Show when={count() > 1}>
            <span class="tolvo-canon-badge" data-tone="info">
              {count()} actions
            </span>
          </Show>
          <Show when={folds()}>
            <button
              type="button"
              aria-expanded={isOpen()}
              aria-label={isOpen() ? "Masquer les détails" : "Afficher les détails"}
              title={isOpen() ? "Masquer les détails" : "Afficher les détails"}
              onClick={() => toggleRow(name())}
            >
              <OutlineIcon name={isOpen() ? "chevron-down" : "chevron-right"} size={14} />
            </button>
          </Show>
        </header>
        <small title={momentOf(props.card.at)}>{meta().join(" · ")}</small>
        <Show when={props.card.note}>{(note) => <small data-slot="note">{note()}</small>}</Show>
        <Show when={props.card.reason}>{(reason) => <small>Motif&nbsp;: {reason()}</small>}</Show>
        <Show when={rows().length > 0 && (!folds() || isOpen())}>
          <ul>
            <Key each={rows()} by="id">
              {(row) => <Row row={row()} isAlone={!folds()} />}
            </Key>
          </ul>
        </Show>
      </div>
    </li>
  );
}

function Row(props: { readonly row: HistoryRow; readonly isAlone: boolean }) {
  return (
    <li>
      <span title={joined(props.row.label, props.row.detail)}>
        <Show when={props.row.target} fallback={props.row.label}>
          {(target) => (
            <button type="button" class="tolvo-canon-link" onClick={() => openTarget(target())}>
              {props.row.label}
            </button>
          )}
        </Show>
        <Show when={props.row.detail}>{(detail) => <small> · {detail()}</small>}</Show>
      </span>
      <data value={props.row.amount}>{props.row.amount}</data>
      {/* The card has told when. */}
      <Show when={!props.isAlone}>
        <time title={momentOf(props.row.at)}>{ageOf(props.row.at)}</time>
      </Show>
    </li>
  );
}
