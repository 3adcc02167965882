/*
 * Lists what the agent's calls changed in the books, and lets the user open a changed record or
 * take back the call behind it. The calls are flattened to items, grouped by domain and reduced to
 * one row for each key. Each item carries the correlation id of its call, which ties a row to its
 * undo button and to the state shared by all rows of that call.
 */
import { createMemo, createSignal, For, Show } from "solid-js";
import type { Activity, ActivityItem } from "../../../platform/accounting/records/changes";
import type { UndoChange } from "../../activity/undo-change";
import { groupBy } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import type { AgentCall } from "../agent/calls";

interface ChangesScreenProps {
  readonly calls: readonly AgentCall[];
  /**
   * Its promise has to give a truthy value only when the change was taken back, since that alone
   * marks the rows as undone.
   */
  readonly onUndo: UndoChange;
}

interface Change extends ActivityItem {
  /** Names the call that made it, which is taken back as a whole. */
  readonly correlationId: string | undefined;
  /**
   * Taken from the call's first workflow effect, and null when there is none.
   */
  readonly periodId: string | null;
}

/** The agent's changes by area of the books; of the same record the last one stands. */
function collectChanges(calls: readonly AgentCall[]) {
  // A call without a presentation or without activity adds nothing.
  const told = calls.flatMap(({ presentation }) =>
    (presentation?._tolvo_activity ?? []).map(({ domain, label, items }: Activity) => ({
      domain,
      label,
      items: items.map(
        (item): Change => ({
          ...item,
          correlationId: presentation?._correlation_id,
          periodId: presentation?._workflow_effects?.[0]?.period_id ?? null,
        }),
      ),
    })),
  );
  // A Map keeps the place of a key's first entry but the value of its last. Keys a, b, a give two
  // rows, a before b, and row a has the label, detail and correlation id of the third item.
  return [...groupBy(told, ({ domain }) => domain).values()].map((activities) => ({
    label: activities[0]?.label,
    changes: [
      ...new Map(
        activities.flatMap(({ items }) => items).map((item) => [item.key, item] as const),
      ).values(),
    ],
  }));
}

function open({ target }: ActivityItem) {
  const [, doc_id, section] = /^document:\/\/([^#]+)(?:#(.+))?$/.exec(target ?? "") ?? [];
  const [, periodId, formCode] = /^declaration:\/\/([^/]+)\/(.+)$/.exec(target ?? "") ?? [];
  if (doc_id) announce("tolvo-open-document", { doc_id, ...(section && { section }) });
  else if (periodId)
    announce("tolvo-open-declarations", { periodId, ...(formCode && { formCode }) });
}

/** What the agent changed in the books, in this session, each with a way to take it back. */
export function ChangeFacts(props: ChangesScreenProps) {
  const areas = createMemo(() => collectChanges(props.calls));
  // Holds ids of calls, not of rows, so one undo turns all rows of that call to "Annulée". It
  // lives as long as this component.
  const [undone, setUndone] = createSignal<readonly string[]>([]);
  const [running, setRunning] = createSignal<string>();

  // While an id is running, the buttons of all rows are disabled, so one undo ends before the next
  // begins. After a falsy answer the row keeps its button and can be tried again.
  async function undo(correlationId: string, periodId: string | null) {
    setRunning(correlationId);
    if (await props.onUndo(correlationId, periodId)) setUndone((ids) => [...ids, correlationId]);
    setRunning(undefined);
  }

  return (
    <Show
      when={areas().length > 0}
      fallback={
        <PlaceState
          state="empty"
          message="Aucune modification de la comptabilité dans cette session."
        />
      }
    >
      <For each={areas()}>
        {({ label, changes }) => (
          <section>
            <h3>{label}</h3>
            <ul data-slot="fact-list">
              <For each={changes}>
                {(change) => (
                  <li>
                    <span data-slot="fact-text">
                      <Show when={change.target} fallback={change.label}>
                        <button type="button" class="tolvo-canon-link" onClick={() => open(change)}>
                          {change.label}
                        </button>
                      </Show>
                      <small>{change.detail}</small>
                    </span>
                    <Show when={change.correlationId}>
                      {(id) => (
                        <Show
                          when={!undone().includes(id())}
                          fallback={<span class="tolvo-canon-badge">Annulée</span>}
                        >
                          <TolvoButton
                            size="small"
                            aria-label={`Annuler : ${change.label}`}
                            disabled={running() !== undefined}
                            onClick={() => void undo(id(), change.periodId)}
                          >
                            Annuler
                          </TolvoButton>
                        </Show>
                      )}
                    </Show>
                  </li>
                )}
              </For>
            </ul>
          </section>
        )}
      </For>
    </Show>
  );
}
