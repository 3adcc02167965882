import { createStore, reconcile } from "solid-js/store";
import { type AgentView, resolveCurrentStep } from "../../data/agent-views";

interface Selection {
  readonly stepId: string;
  /** How many steps the view had: with the next one the agent has gone on. */
  readonly atCount: number;
}

// A view is on show in several places at once, which all go along.
const [selections, setSelections] = createStore<Record<string, Selection>>({});
const [snapshots, setSnapshots] = createStore<Record<string, boolean>>({});

export const currentViewStep = (view: AgentView) => resolveCurrentStep(view, selections[view.id]);

export const selectViewStep = ({ id, steps }: AgentView, stepId: string) =>
  setSelections(id, { stepId, atCount: steps.length });

/** Whether a view shows the rows that the agent received, in place of the books' own. */
export const showsSnapshot = (viewId: string) => snapshots[viewId] ?? false;
export const setViewSnapshotMode = (viewId: string, isOn: boolean) => setSnapshots(viewId, isOn);

export const resetViewSnapshotModes = () => setSnapshots(reconcile({}));

export function resetViewStepSelections() {
  setSelections(reconcile({}));
  resetViewSnapshotModes();
}
