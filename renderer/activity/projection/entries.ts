/*
 * Turns a completed call of the agent into entries of a log, each with the event that shows it
 * again. `projectionEntries` takes the first way that fits the presentation: declarations, then a
 * named view, and otherwise changes to the books. For those, `changeEntries` tells the groups of
 * activity first and then what became of the period. `agentPhase` reads a log built this way from
 * its end to find the stage of the work.
 */
import type {
  Activity,
  ActivityDomain,
  ActivityItem,
} from "../../../platform/accounting/records/changes";
import type { ToolPresentation } from "../../../platform/accounting/records/presentation";
import {
  PROJECTION_STAGE_LABELS,
  type ProjectionStage,
} from "../../../platform/accounting/records/workflow-actions";
import {
  type ViewPresentation,
  viewIdentity,
  viewStepId,
  viewStepLabel,
} from "../../data/agent-views";
import type { ResolvedKey } from "../../data/workflow/resolved-store";
import { counted } from "../../foundation/plural";
import { effectsOf, recordsIn } from "../events/effects";
import { joinParts } from "../events/text";
import { declarationPresentationFormCode } from "../form-code";
import type { BookChange } from "../records";
import type { ProjectionEvent } from "./director";

/** Something that the agent did in the session, as it can be shown again. */
export interface ProjectionEntry {
  /**
   * Starts with the key of the call; actions and checklists add a suffix, since one call can give
   * several entries.
   */
  readonly id: string;
  /** When it ended, in milliseconds; 0 when unknown. */
  readonly at: number;
  readonly family: "declaration" | "view" | "checklist" | "action";
  readonly label: string;
  readonly domain?: ActivityDomain;
  /** What can be taken back. */
  readonly change?: BookChange;
  /** A question that was settled. */
  readonly resolvedKey?: ResolvedKey | undefined;
  /** Whether a period got further. */
  readonly movesPeriod?: boolean;
  readonly replay: ProjectionEvent;
}

/** What is read of a call of the agent. */
interface ProjectedCall {
  readonly key: string;
  readonly status: "running" | "completed";
  readonly at: number;
  readonly presentation: ToolPresentation | undefined;
}

/** Of a call that worked on more records, their group alone is told. */
const MAX_PROJECTED_TARGETS_PER_GROUP = 6;

export function projectionEntries({
  key,
  status,
  at,
  presentation = {},
}: ProjectedCall): ProjectionEntry[] {
  if (status !== "completed") return [];
  const { action, component, name, label, period_id: periodId = null } = presentation;
  // Must come before the view below: a presentation with the component "declarations" and a name
  // would pass that test too.
  if (action === "open_declarations" || component === "declarations") {
    const formCode = declarationPresentationFormCode(presentation);
    const replay = { kind: "declarations", periodId, formCode } as const;
    const told = joinParts(["Déclarations", formCode]) ?? "";
    return [{ id: key, at, family: "declaration", label: told, replay }];
  }
  if (component && name) {
    const view: ViewPresentation = { ...presentation, component, name };
    const step = viewStepLabel(view);
    const replay = { kind: "view", viewId: viewIdentity(view), stepId: viewStepId(view) } as const;
    // A step label that merely says the view is complete is left out.
    const told = joinParts([label ?? name, step !== "Vue complète" && step]) ?? "";
    return [{ id: key, at, family: "view", label: told, replay }];
  }
  return changeEntries(key, at, presentation);
}

function changeEntries(key: string, at: number, presentation: ToolPresentation): ProjectionEntry[] {
  const correlationId = presentation._correlation_id;
  const [effects] = effectsOf(presentation);
  const periodId = effects?.period_id ?? null;
  // Entries of one call share its correlation id, so they all name the same change to take back.
  // Without an id they offer none.
  const common = { at, ...(correlationId && { change: { correlationId, periodId } }) };
  const resolved = effects?.resolved_blockings ?? [];
  const lifted = resolved.length > 0 ? counted(resolved.length, "blocage levé") : undefined;
  // A message of the effects goes before the count of lifted questions; with neither, there is no
  // checklist entry.
  const checked = effects?.messages[0] ?? lifted;

  const groups = recordsIn<Activity>(presentation._tolvo_activity);
  const actions = groups.flatMap(({ domain, ...one }, group): ProjectionEntry[] => {
    const items = recordsIn<ActivityItem>(one.items);
    // What became of the period is told below, in its own words.
    if (domain === "workflow" && checked) return [];
    const told = { ...common, family: "action" as const, domain };
    // Copies the target to `to`, where its type no longer allows it to be missing.
    const targeted = items.flatMap((item) => (item.target ? [{ ...item, to: item.target }] : []));
    const nameOf = ({ label, detail }: (typeof items)[number]) =>
      joinParts([label, detail?.split(" · ")[0]]) ?? label;
    // With one to six targets each gets its own entry, and items without a target go untold. With
    // none, or seven and more, a single entry stands for the group.
    if (targeted.length > 0 && targeted.length <= MAX_PROJECTED_TARGETS_PER_GROUP) {
      return targeted.map((item, index) => {
        const id = `${key}:action:${group}:${index}`;
        const label = nameOf(item);
        // The nonce gives this event another signature than an entry of a different call on the
        // same target.
        const replay = { kind: "action-target", target: item.to, label, nonce: id } as const;
        return { ...told, id, label, replay };
      });
    }
    const [first, ...others] = items;
    if (!first) return [];
    const id = `${key}:action:${group}`;
    // Counts all items of the group, with or without a target: seven items read as the first one's
    // name and "(+6)".
    const label = `${nameOf(first)}${others.length > 0 ? ` (+${others.length})` : ""}`;
    return [{ ...told, id, label, replay: { kind: "actions", nonce: id } }];
  });
  if (!checked) return actions;

  const [first] = resolved;
  // Without transitions both phases are undefined and therefore equal, which doesn't count as a
  // move.
  const { phase_before, phase_after, declarable_changed, closable_changed, period_finalized } =
    effects?.transitions ?? {};
  // The checklist goes after the actions and carries no domain, so `agentPhase` passes over it to
  // the action before.
  return [
    ...actions,
    {
      ...common,
      id: `${key}:checklist`,
      family: "checklist",
      label: checked,
      resolvedKey: first && {
        periodId,
        entityType: first.entity_type,
        entityId: first.entity_id,
        code: first.code,
      },
      movesPeriod:
        resolved.length + (effects?.added_blockings.length ?? 0) > 0 ||
        phase_before !== phase_after ||
        Boolean(declarable_changed || closable_changed || period_finalized),
      replay: { kind: "actions" },
    },
  ];
}

/**
 * Some domains share a stage. One that isn't listed gives undefined, and the search goes on to an
 * older entry.
 */
const stageOf: Partial<Readonly<Record<ActivityDomain, ProjectionStage>>> = {
  banque: "bank",
  rapprochement: "reconciliation",
  documents: "documents",
  tiers: "documents",
  comptabilite: "entries",
  fiscal: "declaration",
  declarations: "declaration",
  workflow: "closing",
};

/** The stage of the books that the agent works on, as its last changes and returns tell. */
export function agentPhase(log: readonly ProjectionEntry[]): string | undefined {
  for (const { family, domain } of log.toReversed()) {
    // Declaration entries have no domain, so their family decides; views have neither and are
    // passed over.
    const stage = family === "declaration" ? "declaration" : domain && stageOf[domain];
    if (stage) return PROJECTION_STAGE_LABELS[stage];
  }
  // Reached with an empty log, or one that holds nothing but views, for example.
  return undefined;
}
