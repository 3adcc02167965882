/*
 * Loads the newest actions of a period as one growing page and shows them as cards. The reading's
 * key holds the period and the limit, so a change to either asks for another page. `shown` lays
 * that page over what stood there before, `workflowCards` groups the result, and the button raises
 * the limit. While a page is still to come, the entries already shown for the same period stay in
 * place.
 */
import { createEffect, createMemo, createSignal, on, Show } from "solid-js";
import { useDatabase } from "../data/context";
import type { WorkflowHistoryEntry } from "../data/queries/histories";
import { TolvoButton } from "../kit/button/tolvo-button";
import { TolvoHistoryCardList } from "./history-cards";
import { UnreadHistory } from "./unread-history";
import { workflowCards } from "./workflow-cards";
import "./workflow-history.css";

const PAGE = 50;

interface Shown {
  readonly periodId: string | null;
  readonly entries: readonly WorkflowHistoryEntry[];
  readonly hasMore: boolean;
}

/** What was done to the books for a period, or for the whole company, by the user and by the agent. */
export function TolvoWorkflowHistory(props: { readonly periodId: string | null }) {
  const database = useDatabase();
  const [limit, setLimit] = createSignal(PAGE);
  const periodId = () => props.periodId;
  // Another period starts again at one page. The first run is deferred because the signal already
  // holds `PAGE`.
  createEffect(on(periodId, () => setLimit(PAGE), { defer: true }));
  const newest = database.reading(
    () => JSON.stringify(["history", periodId(), limit()]),
    () => database.loadWorkflowHistory({ periodId: periodId(), limit: limit() }),
  );

  /** What newer actions push out of the page goes on below it: somebody may be reading there. */
  const shown = createMemo<Shown | undefined>((before) => {
    // Entries of another period are dropped here, so the two are never mixed.
    const last = before?.periodId === periodId() ? before : undefined;
    const page = newest.value();
    if (!page) return last;
    // With 50 entries shown, a new action pushes the oldest out of the page; being older than the
    // page's new end, it is kept below and 51 are shown.
    const end = page.entries.at(-1)?.actionAt ?? 0;
    const older = page.hasMore
      ? (last?.entries.filter(({ actionAt }) => actionAt < end) ?? [])
      : [];
    // Once older entries are kept, the page's own `hasMore` may only mean those, so the earlier
    // answer still holds.
    return {
      periodId: periodId(),
      entries: [...page.entries, ...older],
      hasMore: older.length > 0 ? Boolean(last?.hasMore) : page.hasMore,
    };
  });
  const cards = createMemo(() => workflowCards(shown()?.entries ?? []));
  // A failure counts only while there is no page to show.
  const isUnread = () => !newest.value() && newest.failure() !== undefined;

  return (
    <section class="workflow-history" aria-label="Historique">
      <Show
        when={cards().length > 0 || isUnread()}
        fallback={<p>{shown() ? "Aucune action enregistrée." : "Chargement..."}</p>}
      >
        <TolvoHistoryCardList cards={cards()} />
      </Show>
      <Show when={isUnread()}>
        <UnreadHistory reading={newest} />
      </Show>
      <Show when={shown()?.hasMore && !isUnread()}>
        <TolvoButton
          variant="ghost"
          size="small"
          disabled={!newest.value()}
          onClick={() => setLimit((shown()?.entries.length ?? 0) + PAGE)}
        >
          {newest.value() ? "Charger plus" : "Chargement..."}
        </TolvoButton>
      </Show>
    </section>
  );
}
