import { For, Show } from "solid-js";
import { useLanguage } from "../foundation/language/context";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { relativeTime } from "./relative-time";
import "./history-cards.css";

/** One thing that was done to the books, as every history shows it. */
export interface HistoryCard {
  readonly id: string;
  readonly title: string;
  readonly note?: string | undefined;
  readonly actor: string;
  /** Milliseconds. */
  readonly at: number;
  readonly isCreation?: boolean | undefined;
  readonly undone: boolean;
}

const actors: Readonly<Record<string, string>> = { USER: "Vous", LLM: "Agent", SYSTEM: "Système" };
const moments = new Intl.DateTimeFormat("fr-FR", { dateStyle: "long", timeStyle: "short" });

export function TolvoHistoryCardList(props: { readonly cards: readonly HistoryCard[] }) {
  const { t } = useLanguage();
  const when = (at: number) => (Number.isNaN(at) ? "" : relativeTime(at, Date.now(), t));
  return (
    <ol class="history-cards">
      <For each={props.cards}>
        {(card) => (
          <li data-undone={card.undone ? "true" : undefined}>
            <span class="tolvo-canon-actionicon">
              <OutlineIcon name={card.isCreation ? "sparkles" : "clipboard-list"} size={14} />
            </span>
            <div>
              <p>{card.title}</p>
              <small title={Number.isNaN(card.at) ? "" : moments.format(card.at)}>
                {[actors[card.actor] ?? card.actor, when(card.at), card.undone && "annulé"]
                  .filter(Boolean)
                  .join(" · ")}
              </small>
              <Show when={card.note}>
                <small>{card.note}</small>
              </Show>
            </div>
          </li>
        )}
      </For>
    </ol>
  );
}
