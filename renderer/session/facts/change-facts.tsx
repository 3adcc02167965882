import { createMemo, For, Show } from "solid-js";
import type { Activity, ActivityItem } from "../../../platform/accounting/records/changes";
import { groupBy } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { PlaceState } from "../../kit/place-state/place-state";
import type { AgentCall } from "../agent/calls";

/** The agent's changes by area of the books; of the same record the last one stands. */
export function collectActivities(calls: readonly AgentCall[]) {
  const told = calls.flatMap(({ presentation }) => presentation?._tolvo_activity ?? []);
  return [...groupBy(told, ({ domain }: Activity) => domain)].map(([domain, activities]) => ({
    domain,
    label: activities[0]?.label ?? domain,
    items: [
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

/** What the agent changed in the books, in this session. */
export function ChangeFacts(props: { calls: readonly AgentCall[] }) {
  const activities = createMemo(() => collectActivities(props.calls));
  return (
    <Show
      when={activities().length > 0}
      fallback={<PlaceState state="empty" message="Aucune modification dans cette session." />}
    >
      <For each={activities()}>
        {({ label, items }) => (
          <section>
            <h3>{label}</h3>
            <ul data-slot="fact-list">
              <For each={items}>
                {(item) => (
                  <li>
                    <span data-slot="fact-text">
                      <Show when={item.target} fallback={item.label}>
                        <button type="button" class="tolvo-canon-link" onClick={() => open(item)}>
                          {item.label}
                        </button>
                      </Show>
                      <small>{item.detail}</small>
                    </span>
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
