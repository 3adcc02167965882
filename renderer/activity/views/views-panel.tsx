/*
 * Shows one agent view under a breadcrumb of two menus. The first lists the views with their steps
 * nested below, the second only the steps of the current view. Both end in pickStep, which writes
 * to the shared selection that currentViewStep reads back, while the choice of the view itself is
 * left to the owner through onSelect.
 */
import { type Component, Show } from "solid-js";
import type { AgentView } from "../../data/agent-views";
import { counted } from "../../foundation/plural";
import { TolvoBreadcrumbMenuSegment } from "../../kit/work-screen/breadcrumb-menu";
import {
  TolvoBreadcrumb,
  TolvoBreadcrumbSeparator,
  TolvoWorkHead,
  TolvoWorkScreen,
} from "../../kit/work-screen/work-screen";
import { ViewActivity } from "./view-activity";
import { currentViewStep, selectViewStep, setViewSnapshotMode } from "./view-steps";

interface ViewsPanelProps {
  readonly views: readonly AgentView[];
  readonly current: AgentView;
  readonly onSelect: (viewId: string) => void;
  readonly openTab: (tab: string) => void;
  readonly piece: Component<{ readonly docId: string }>;
}

/** Between a view's id and that of one of its steps. */
const SEPARATOR = "\u001f";

/** The views that the agent showed, with a way to each and to each of its steps. */
export function ViewsPanel(props: ViewsPanelProps) {
  const stepsOf = ({ steps }: AgentView) => steps.map(({ id, label }) => ({ value: id, label }));
  const step = () => currentViewStep(props.current);

  // The snapshot mode belongs to the view, not the step, so it would carry over to the picked
  // step. It is switched off when that step has no snapshot or isn't found, and otherwise stays as
  // it was.
  function pickStep(view: AgentView, stepId: string) {
    selectViewStep(view, stepId);
    const picked = view.steps.find(({ id }) => id === stepId);
    if (!picked?.snapshot) setViewSnapshotMode(view.id, false);
  }
  // The value is either a view id alone or a view id, the separator and a step id. A view that is
  // no longer listed is ignored. With a view id alone, the step selected earlier in that view is
  // left untouched.
  function pick(value: string) {
    const [viewId, stepId] = value.split(SEPARATOR);
    const view = props.views.find(({ id }) => id === viewId);
    if (!view) return;
    props.onSelect(view.id);
    if (stepId) pickStep(view, stepId);
  }
  // A view with a single step gets no submenu, since picking the view already leads there.
  const options = () =>
    props.views.map((view) => ({
      value: view.id,
      label: view.label,
      children:
        view.steps.length > 1
          ? stepsOf(view).map(({ value, label }) => ({
              value: view.id + SEPARATOR + value,
              label,
            }))
          : undefined,
    }));

  return (
    <TolvoWorkScreen>
      <TolvoWorkHead>
        <TolvoBreadcrumb>
          <TolvoBreadcrumbMenuSegment
            variant="ancestor"
            value={props.current.id}
            activeValues={[props.current.id + SEPARATOR + step()?.id]}
            label={props.current.label}
            options={options()}
            onSelect={pick}
          />
          <TolvoBreadcrumbSeparator />
          <TolvoBreadcrumbMenuSegment
            variant="leaf"
            value={step()?.id ?? ""}
            label={step()?.label ?? ""}
            options={stepsOf(props.current)}
            onSelect={(stepId) => pickStep(props.current, stepId)}
          />
        </TolvoBreadcrumb>
        <Show when={props.views.length > 0}>
          <small data-slot="activity-note">{counted(props.views.length, "vue")}</small>
        </Show>
      </TolvoWorkHead>
      <ViewActivity view={props.current} openTab={props.openTab} piece={props.piece} />
    </TolvoWorkScreen>
  );
}
