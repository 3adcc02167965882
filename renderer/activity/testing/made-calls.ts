/*
 * Turns short descriptions of agent calls into full ReadCall records for tests. Each MadeCall is
 * spread over three parts of its record: the activity item says what was done, the workflow
 * effects carry the blockings added and resolved, and the mutations carry the changed rows. A
 * call's place in the argument list gives its correlation id, so reordering the arguments changes
 * the ids.
 */
import type { BlockingCode } from "../../../platform/accounting/records/blockings";
import type { ActivityDomain, RowMutation } from "../../../platform/accounting/records/changes";
import type { ReadCall } from "../events/read-call";

export interface MadeCall {
  /** Tool, action and record. */
  readonly key: string;
  readonly domain?: ActivityDomain;
  readonly label: string;
  readonly detail?: string;
  readonly target?: string;
  readonly reason?: string;
  readonly status?: "ok" | "blocked";
  readonly rows?: Readonly<Record<string, readonly RowMutation[]>>;
  readonly added?: readonly (readonly [entityId: string, code: BlockingCode])[];
  readonly resolved?: MadeCall["added"];
  readonly at?: number;
}

/**
 * The default turns an omitted list into an empty one, so both blocking lists are there in every
 * record. The entity type is "document" whatever the domain of the call.
 */
const points = (pairs: MadeCall["added"] = []) =>
  pairs.map(([entity_id, code]) => ({ entity_type: "document" as const, entity_id, code }));

const unchanged = {
  phase_before: null,
  phase_after: null,
  declaration_states_changed: [],
  declarable_changed: false,
  closable_changed: false,
  submitted: false,
  final_entry_generated: false,
  period_finalized: false,
};

/** Calls of the agent as the accounting tools answer them; the first one is "act_0". */
export const madeCalls = (...calls: readonly MadeCall[]): ReadCall[] =>
  calls.map(({ domain = "documents", rows = {}, added, resolved, ...call }, index) => {
    // Calls that give no time all get 0, so nothing but their place in the list tells them apart
    // in time.
    const { key, label, detail, target, reason, status = "ok", at = 0 } = call;
    // Without a reason the item has no mandate key at all, rather than an empty mandate.
    const mandate = reason ? { mandate: { reason, basisKind: "ui_click" } } : {};
    const item = {
      key,
      label,
      status,
      ...mandate,
      ...(detail && { detail }),
      ...(target && { target }),
    };
    return {
      tool: "",
      input: {},
      output: "",
      at,
      status: "completed" as const,
      presentation: {
        _correlation_id: `act_${index}`,
        _tolvo_activity: [{ domain, label: domain, items: [item] }],
        _workflow_effects: [
          {
            period_id: "per_1",
            messages: [],
            stage_before: null,
            stage_after: null,
            resolved_blockings: points(resolved),
            added_blockings: points(added),
            transitions: unchanged,
          },
        ],
      },
      mutations: Object.entries(rows).map(([table, changes]) => ({
        table,
        changes,
        inserts: changes.length,
        updates: 0,
        deletes: 0,
      })),
    };
  });
