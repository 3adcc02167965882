/*
 * Gathers workflow actions into the groups under which they are shown. Each action gets a heading
 * whose id is the key of a Map, so actions with equal ids meet in one group. Gathering across
 * periods works on that result and merges single groups by subject. The remaining functions find
 * what several actions or lists of texts have in common.
 */
import type { WorkflowAction } from "../../../platform/accounting/records/workflow-actions";
import { getWorkflowActionDisplayTitle } from "./actions";

type Actions = readonly WorkflowAction[];

/**
 * A family that has no entry here and doesn't begin with "declaration." gets no heading, so its
 * actions stand alone.
 */
const FAMILY_GROUP_LABELS: Readonly<Record<string, string>> = {
  "document.collect": "Pièces à importer",
  "document.validate": "Pièces à traiter",
};

const ALTERNATIVE_GROUP_LABELS: Readonly<Record<string, string>> = {
  opening_balances: "Reprendre les comptes",
};

/** Actions that are shown together. */
export interface WorkflowActionGroup {
  /**
   * Starts with the sort of group, as in "alt:", "family:" or "xp:", so that keys of different
   * sorts can't meet in one Map.
   */
  readonly id: string;
  readonly kind: "single" | "alternative" | "family" | "cross_period";
  readonly alternativeGroup?: string | null;
  readonly family: string | null;
  /**
   * Null for a single action until groups are gathered across periods, which gives it the action's
   * title.
   */
  readonly label: string | null;
  readonly actions: Actions;
}

function familyGroupForAction({ family }: WorkflowAction) {
  if (family.startsWith("declaration.")) {
    return { key: "declaration", label: "Déclarations", family: "declaration" };
  }
  const label = FAMILY_GROUP_LABELS[family];
  return label ? { key: family, label, family } : null;
}

type Heading = Omit<WorkflowActionGroup, "actions">;

function headingOf(action: WorkflowAction): Heading {
  const { id, alternative_group: alternativeGroup } = action;
  // Alternatives come before families: an action of "document.collect" with the alternative group
  // "opening_balances" goes under "alt:opening_balances", not under "family:document.collect".
  if (alternativeGroup) {
    const label = ALTERNATIVE_GROUP_LABELS[alternativeGroup] ?? "Alternatives";
    const kind = "alternative";
    return { id: `alt:${alternativeGroup}`, kind, alternativeGroup, family: null, label };
  }
  const group = familyGroupForAction(action);
  if (!group) return { id: `single:${id}`, kind: "single", family: null, label: null };
  const { key, family, label } = group;
  return { id: `family:${key}`, kind: "family", family, label };
}

/** Groups stand where their first member was. */
export function groupWorkflowActions(actions: Actions): WorkflowActionGroup[] {
  const groups = new Map<string, WorkflowActionGroup>();
  for (const action of actions) {
    const heading = headingOf(action);
    const group = groups.get(heading.id) ?? { ...heading, actions: [] };
    // Setting a key that a Map already has keeps its place, which is what holds a group where its
    // first member stood.
    groups.set(heading.id, { ...group, actions: [...group.actions, action] });
  }
  return [...groups.values()];
}

/** The same, with the actions on one subject in several periods as one group. */
export function groupWorkflowActionsAcrossPeriods(actions: Actions): WorkflowActionGroup[] {
  const groups = new Map<string, WorkflowActionGroup>();
  for (const group of groupWorkflowActions(actions)) {
    const [action] = group.actions;
    // Alternatives and families pass through whole, even with one member, and are never merged by
    // subject.
    if (group.kind !== "single" || !action) {
      groups.set(group.id, group);
      continue;
    }
    const id = `xp:${action.subject_key}`;
    const known = groups.get(id);
    // The first action of a subject makes a single group; a second turns it into "cross_period"
    // but keeps the first one's label and place.
    groups.set(
      id,
      known
        ? { ...known, kind: "cross_period", actions: [...known.actions, action] }
        : { ...group, id, label: getWorkflowActionDisplayTitle(action) },
    );
  }
  return [...groups.values()];
}

interface WorkflowActionGroupSharedValues {
  readonly title: string | null;
  readonly summary: string | null;
}

/** What all have in common, or null. */
function shared<Value>(actions: Actions, read: (action: WorkflowAction) => Value): Value | null {
  const [first, ...others] = actions.map(read);
  return first && others.every((value) => value === first) ? first : null;
}

/**
 * An empty list, or an empty text as first value, gives null like values that differ.
 */
export const getWorkflowActionGroupSharedValues = (
  actions: Actions,
): WorkflowActionGroupSharedValues => ({
  title: shared(actions, getWorkflowActionDisplayTitle),
  summary: shared(actions, ({ summary }) => summary),
});

/** The texts of the first list that all others have too. */
export function intersectOrderedStringLists(lists: readonly (readonly string[])[]): string[] {
  // The order is the first list's, each text once: [a, b, a] and [b, a] give [a, b]. No lists give
  // an empty result.
  const [first = [], ...others] = lists;
  return [...new Set(first)].filter((text) => others.every((list) => list.includes(text)));
}
