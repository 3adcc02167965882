/*
 * Shows what was done to one document as a list of cards. A reading keyed by the document's id
 * loads the entries, each becomes a card with a note, and a switch picks the list, an empty
 * notice, a failure or a waiting state.
 */
import { Match, Switch } from "solid-js";
import { useDatabase } from "../data/context";
import type { DocumentHistoryEntry } from "../data/queries/histories";
import { joined } from "../foundation/values";
import { TolvoHistoryCardList } from "../history/history-cards";
import { UnreadHistory } from "../history/unread-history";
import { PlaceState } from "../kit/place-state/place-state";
import { formatAmount } from "../tables/amount";

/** Of many only their number would say something, and the summary tells it. */
const MOST_NAMED = 2;

/** Which movements of the bank an action was about: a statement has many. */
function movementsOf({ subjects }: DocumentHistoryEntry): readonly string[] {
  // Other subjects of the action are left out, so they don't count towards the limit either.
  const moved = subjects.filter(({ entityType }) =>
    ["bank_transaction", "reconciliation_group"].includes(entityType),
  );
  // Two movements are named, three give an empty list.
  return moved.length > MOST_NAMED
    ? []
    : moved.map(({ label, amount }) => joined(label, amount && formatAmount(Number(amount))));
}

/** Everything that was done to a piece, newest first. */
export function DocumentHistory(props: { readonly docId: string }) {
  const database = useDatabase();
  const entries = database.reading(
    () => JSON.stringify(["document-history", props.docId]),
    () => database.loadDocumentHistory(props.docId),
  );
  // Entities are compared as strings such as "document:d1"; the piece's own entry and other kinds
  // don't count.
  const touchesOthers = (entities: readonly unknown[]) =>
    entities.some((one) => /^document:/.test(String(one)) && one !== `document:${props.docId}`);
  const cards = () =>
    (entries.value() ?? []).map((entry) => ({
      id: entry.correlationId,
      title: entry.summary,
      actor: entry.actor,
      at: entry.actionAt,
      icon: entry.isCreation ? ("sparkles" as const) : undefined,
      undone: entry.undone,
      note: joined(
        ...movementsOf(entry),
        entry.otherEntitiesCount > 0 &&
          touchesOthers(entry.entities) &&
          "Affecte aussi d'autres documents",
      ),
    }));
  // The first match wins: an empty array is truthy and reaches the empty notice, while undefined
  // falls through to the failure or the waiting state.
  return (
    <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
      <Match when={cards().length > 0}>
        <TolvoHistoryCardList cards={cards()} />
      </Match>
      <Match when={entries.value()}>
        <PlaceState state="empty" message="Aucune action enregistrée." />
      </Match>
      <Match when={entries.failure()}>
        <UnreadHistory reading={entries} />
      </Match>
    </Switch>
  );
}
