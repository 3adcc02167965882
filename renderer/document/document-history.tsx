import { createResource, onCleanup, Show } from "solid-js";
import { useDatabase } from "../data/context";
import type { DocumentHistoryEntry } from "../data/queries/histories";
import { joined } from "../foundation/values";
import { listen } from "../foundation/window-events";
import { TolvoHistoryCardList } from "../history/history-cards";
import { PlaceState } from "../kit/place-state/place-state";
import { formatAmount } from "../tables/amount";

/** Of many only their number would say something, and the summary tells it. */
const MOST_NAMED = 2;

/** Which movements of the bank an action was about: a statement has many. */
function movementsOf({ subjects }: DocumentHistoryEntry): readonly string[] {
  const moved = subjects.filter(({ entityType }) =>
    ["bank_transaction", "reconciliation_group"].includes(entityType),
  );
  return moved.length > MOST_NAMED
    ? []
    : moved.map(({ label, amount }) => joined(label, amount && formatAmount(Number(amount))));
}

/** Everything that was done to a piece, newest first. */
export function DocumentHistory(props: { readonly docId: string }) {
  const database = useDatabase();
  const [entries, { refetch }] = createResource(
    () => props.docId,
    (id) => database.loadDocumentHistory(id),
  );
  onCleanup(listen("tolvo-db-changed", () => void refetch()));
  const touchesOthers = (entities: readonly unknown[]) =>
    entities.some((one) => /^document:/.test(String(one)) && one !== `document:${props.docId}`);
  const cards = () =>
    (entries.latest ?? []).map((entry) => ({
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
  return (
    <Show
      when={cards().length > 0}
      fallback={
        <PlaceState
          state={entries.loading ? "waiting" : "empty"}
          message={entries.loading ? "Chargement..." : "Aucune action enregistrée."}
        />
      }
    >
      <TolvoHistoryCardList cards={cards()} />
    </Show>
  );
}
