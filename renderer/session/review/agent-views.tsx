import { createMemo, For, Match, Show, Switch } from "solid-js";
import { resolveCurrentStep, type ViewStepSnapshot } from "../../data/agent-views";
import type { Fields } from "../../foundation/values";
import { PlaceState } from "../../kit/place-state/place-state";
import { collectAgentViews } from "../agent/views";
import { useSessionDesk } from "../desk";
import { FactSheet } from "../facts/fact-sheet";
import { ViewFacts } from "../facts/view-facts";
import { createWholeView } from "../facts/whole-view";
import { PieceTab } from "../side-panel/piece-tab";

/** The views that the agent opened; the last one it showed comes first. */
export function AgentViews() {
  const { calls, review } = useSessionDesk();
  const views = createMemo(() => collectAgentViews(calls(), true).filter((view) => view.shown));
  const target = () => {
    const wanted = review.target();
    return wanted?.kind === "view" ? wanted : undefined;
  };
  const view = () => views().find(({ id }) => id === target()?.viewId) ?? views().at(-1);
  const step = () => {
    const shown = view();
    if (!shown) return undefined;
    const stepId = target()?.stepId;
    return resolveCurrentStep(shown, stepId ? { stepId, atCount: shown.steps.length } : null);
  };
  return (
    <>
      <Show when={views().length > 1}>
        <div data-slot="agent-views">
          <For each={views()}>
            {({ id, label }) => (
              <button
                type="button"
                class="tolvo-canon-btn"
                data-size="compact"
                data-variant={view()?.id === id ? "secondary" : "ghost"}
                aria-pressed={view()?.id === id}
                onClick={() => review.show({ kind: "view", viewId: id })}
              >
                {label}
              </button>
            )}
          </For>
        </div>
      </Show>
      {/* By its id: each call of the agent tells all steps anew, and the user is reading one. */}
      <Show when={step()?.id} keyed>
        <Switch fallback={<PlaceState state="empty" message="Aucune donnée" />}>
          <Match when={step()?.params.doc_id}>
            {(docId) => <PieceTab docId={String(docId())} />}
          </Match>
          <Match when={step()?.snapshot}>
            {(table) => (
              <AgentTable
                name={view()?.name ?? ""}
                title={view()?.label ?? ""}
                note={step()?.label ?? ""}
                params={step()?.params ?? {}}
                table={table()}
              />
            )}
          </Match>
        </Switch>
      </Show>
    </>
  );
}

interface AgentTableProps {
  readonly name: string;
  readonly title: string;
  readonly note: string;
  readonly params: Fields;
  readonly table: ViewStepSnapshot;
}

/** What the agent read. Of long views that is the beginning alone: the user gets all of it. */
function AgentTable(props: AgentTableProps) {
  const whole = createWholeView(() => {
    // Added for the screen that shows the view's file.
    const { path, filters, ...params } = props.params;
    return props.table.hasMore ? { name: props.name, params } : undefined;
  });
  const isWhole = () => whole.columns().length > 0;
  const note = () => {
    const { rows, total, hasMore } = props.table;
    const isCut = hasMore && total && !isWhole();
    return isCut ? `Les ${rows.length} premières lignes sur ${total}` : props.note;
  };
  return (
    <div data-component="view-facts">
      <FactSheet title={props.title} note={note()} />
      <ViewFacts
        columns={isWhole() ? whole.columns() : props.table.columns}
        kinds={isWhole() ? whole.kinds() : props.table.kinds}
        rows={isWhole() ? whole.rows() : props.table.rows}
      />
    </div>
  );
}
