/*
 * Draws the current step of an agent's view, either as a piece or as an MDX page. The view and its
 * step pass through createShownStep as a pair, and the drawing reads only the pair that comes out,
 * so it lags behind the props while a step is held or fading. A key made from that pair and the
 * data mode decides when the content is built anew.
 */
import { type Component, Match, Show, Suspense, Switch } from "solid-js";
import { periodNamed } from "../../../platform/accounting/records/source-request";
import { LazyMdxRenderer } from "../../analytics/mdx/lazy-renderer";
import type { AgentView } from "../../data/agent-views";
import { recordOf } from "../../foundation/values";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { PlaceState } from "../../kit/place-state/place-state";
import { createShownStep } from "./shown-step";
import { currentViewStep, setViewSnapshotMode, showsSnapshot } from "./view-steps";
import "./view-activity.css";

interface ViewActivityProps {
  readonly view: AgentView;
  readonly openTab?: ((tab: string) => void) | undefined;
  /** Draws a piece with its file. */
  readonly piece: Component<{ readonly docId: string }>;
}

const moments = new Intl.DateTimeFormat("fr-FR", {
  day: "2-digit",
  month: "2-digit",
  hour: "2-digit",
  minute: "2-digit",
});

/** A view or piece that the agent looked at, as it looked at it last or as the user picked. */
export function ViewActivity(props: ViewActivityProps) {
  // View and step travel together, so a swap never pairs the step of one view with the component
  // of another.
  const current = () => ({ view: props.view, step: currentViewStep(props.view) });
  /** A piece follows the books by itself: drawn anew, it would lose the user's place in it. */
  const drawingOf = ({ view, step }: ReturnType<typeof current>) =>
    [view.id, step?.id, view.component === "document-detail" ? "" : step?.at].join("\u001f");
  const { shown, isFading } = createShownStep(current, drawingOf);
  const step = () => shown().step;
  // Both are needed: the view is switched to its snapshot and the shown step has one. A view left
  // in snapshot mode therefore falls back to live data on a step without a snapshot.
  const isSnapshot = () => showsSnapshot(shown().view.id) && step()?.snapshot !== undefined;
  const mode = () => (isSnapshot() ? "agent" : "live");
  /** Viewers begin anew with each of them. */
  const viewKey = () => `${drawingOf(shown())}\u001f${mode()}`;

  const Mdx = () => {
    // This reads the pair once, when the component is built. That is enough because the keyed Show
    // around it builds it again whenever the view, the step, its time or the mode changes.
    const { view, step: drawn } = shown();
    // Filter values of any type are turned into strings below, so 2026 reaches the renderer as
    // "2026".
    const filters = Object.entries(recordOf(drawn?.params.filters));
    return (
      <LazyMdxRenderer
        path={String(drawn?.params.path ?? "")}
        // The one that the heading names: the window may stand on another.
        period={periodNamed(drawn?.params ?? {})}
        viewKey={viewKey()}
        initialFilters={Object.fromEntries(filters.map(([key, value]) => [key, String(value)]))}
        openTab={props.openTab}
        agentSnapshot={isSnapshot() ? drawn?.snapshot : undefined}
        viewDataMode={{
          available: drawn?.snapshot !== undefined,
          mode: mode(),
          // The switch is stored by view id outside this component. Changing it changes the mode,
          // and with it viewKey, so the page starts afresh on the other data.
          setMode: (next) => setViewSnapshotMode(view.id, next === "agent"),
          agentTitle: drawn?.at
            ? `Recherche de ${moments.format(drawn.at)}`
            : "Recherche reçue par l'agent",
        }}
      />
    );
  };

  return (
    <div data-component="view-activity" data-fading={isFading() ? "true" : undefined}>
      <Suspense fallback={<ViewLoading label={shown().view.label} />}>
        <Show when={viewKey()} keyed>
          <Switch
            fallback={
              <PlaceState
                state="empty"
                message={`Vue «\u00a0${shown().view.name}\u00a0» non supportée`}
              />
            }
          >
            <Match when={shown().view.component === "document-detail"}>
              <props.piece docId={String(step()?.params.doc_id)} />
            </Match>
            <Match when={shown().view.component === "mdx"}>
              <Mdx />
            </Match>
          </Switch>
        </Show>
      </Suspense>
    </div>
  );
}

function ViewLoading(props: { readonly label: string }) {
  return (
    <p data-slot="view-loading">
      <OutlineIcon name="file-text" />
      {props.label || "Chargement de la vue…"}
    </p>
  );
}
