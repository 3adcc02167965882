import { FISCAL_FORM_DISPLAY } from "../../platform/accounting/records/fiscal-forms";
import { natureLabels, stageLabels } from "../../platform/accounting/records/labels";
import type { ToolPresentation } from "../../platform/accounting/records/presentation";
import type { ColumnKinds } from "../../platform/accounting/records/table-page";
import { type Fields, isRecord, recordOf } from "../foundation/values";

/** A view of the books that the agent opened, with the parameters that it went through. */
export interface AgentView {
  readonly id: string;
  readonly component: string;
  readonly name: string;
  label: string;
  /** Whether the side panel shows it; once shown it stays. */
  shown: boolean;
  readonly steps: AgentViewStep[];
}

/** One set of parameters of a view. */
interface AgentViewStep {
  readonly id: string;
  readonly label: string;
  readonly params: Fields;
  /** What the tool answered, for the detail of a piece. */
  data?: unknown;
  /** The same as a table, for every other view. */
  snapshot?: ViewStepSnapshot;
  /** When the call ended, in milliseconds. */
  at?: number;
}

export interface ViewStepSnapshot {
  readonly columns: readonly string[];
  /** How each column is written. */
  readonly kinds: ColumnKinds;
  readonly rows: readonly Fields[];
  readonly total?: number;
  readonly hasMore: boolean;
}

/** A step that the user picked, with the number of steps there were. */
interface ViewStepSelection {
  readonly stepId: string;
  readonly atCount: number;
}

/** The parts of a presentation that name a view. */
export type ViewPresentation = Pick<
  ToolPresentation,
  "label" | "params" | "filters" | "path" | "show" | "scope_label"
> & { readonly component: string; readonly name: string };

const parameterKey = (params: Fields = {}) =>
  Object.keys(params)
    .sort((left, right) => left.localeCompare(right))
    .map((key) => `${key}=${params[key]}`)
    .join("&");

export const viewStepId = ({ name, params }: ViewPresentation) =>
  `${name}::${parameterKey(params)}`;

/** Each piece is a view of its own; other views are one, whatever their parameters. */
export const viewIdentity = (presentation: ViewPresentation) =>
  presentation.component === "document-detail" ? viewStepId(presentation) : presentation.name;

const words: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  nature: natureLabels,
  effective_stage: stageLabels,
};
const wordOf = (key: string, value: string) =>
  key === "form_code" ? (FISCAL_FORM_DISPLAY[value]?.short ?? value) : words[key]?.[value];

export function viewStepLabel(presentation: ViewPresentation): string {
  const { component, filters, params, scope_label } = presentation;
  // The id of a piece says nothing beside its name.
  if (component === "document-detail") return "Vue complète";
  const shown = isRecord(filters) && Object.keys(filters).length > 0 ? filters : (params ?? {});
  const parts = Object.entries(shown)
    .filter(([, value]) => value !== undefined && value !== null && String(value) !== "")
    // The id of a period tells people nothing.
    .map(([key, value]) =>
      /^period_(id|mode)$/.test(key) && scope_label
        ? scope_label
        : (wordOf(key, String(value)) ?? `${key.replace(/_like$/, "")}\u00a0: ${value}`),
    );
  return parts.join(" · ") || "Vue complète";
}

function stepParams({ component, params, path, filters }: ViewPresentation): Fields {
  return component === "mdx" && path ? { ...params, path, filters: filters ?? {} } : { ...params };
}

/** The table that a view answered, if it answered one. */
export function viewStepSnapshot(output: unknown): ViewStepSnapshot | undefined {
  if (!isRecord(output)) return undefined;
  const { columns, column_kinds, rows, total, has_more } = output;
  if (!Array.isArray(columns) || columns.length === 0 || !Array.isArray(rows)) return undefined;
  return {
    columns: columns.map(String),
    kinds: recordOf(column_kinds) as ColumnKinds,
    rows: rows.filter((row): row is Fields => typeof row === "object" && row !== null),
    ...(typeof total === "number" && { total }),
    hasMore: Boolean(has_more),
  };
}

/** Whether the user is to see it; others the agent reads for itself. */
export const isForUser = ({ component, show }: ViewPresentation) =>
  component === "document-detail" || show === true;

/** Adds a result of the agent's tools to the views; a step that is there already is renewed. */
export function upsertViewStep(
  views: Map<string, AgentView>,
  presentation: ViewPresentation,
  extras: Pick<AgentViewStep, "data" | "snapshot" | "at"> = {},
): { view: AgentView; step: AgentViewStep } {
  const { component, name, label = name } = presentation;
  const id = viewIdentity(presentation);
  const view = views.get(id) ?? { id, component, name, label, shown: false, steps: [] };
  views.set(id, view);
  if (isForUser(presentation)) view.shown = true;
  view.label = label;

  const stepId = viewStepId(presentation);
  let step = view.steps.find((known) => known.id === stepId);
  if (!step) {
    step = { id: stepId, label: viewStepLabel(presentation), params: stepParams(presentation) };
    view.steps.push(step);
  }
  if (extras.data !== undefined) step.data = extras.data;
  if (extras.snapshot !== undefined) step.snapshot = extras.snapshot;
  if (extras.at !== undefined) step.at = extras.at;
  return { view, step };
}

/** The picked step, until the agent adds another one. */
export function resolveCurrentStep(
  { steps }: AgentView,
  selection?: ViewStepSelection | null,
): AgentViewStep | undefined {
  const picked =
    selection?.atCount === steps.length && steps.find(({ id }) => id === selection.stepId);
  return picked || steps.at(-1);
}
