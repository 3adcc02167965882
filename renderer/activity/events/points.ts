import type { PeriodEffects } from "../../../platform/accounting/records/changes";
import { groupBy } from "../../foundation/values";
import type { ActivityEffect } from "../records";

interface Point extends ActivityEffect {
  /** Place of the call that raised or settled it last. */
  readonly order: number;
}

/** Every period of a change tells the same questions. */
const stepsOf = ([effects]: readonly PeriodEffects[], order: number) => [
  ...(effects?.resolved_blockings ?? []).map((one) => ({
    ...one,
    kind: "resolved" as const,
    order,
  })),
  ...(effects?.added_blockings ?? []).map((one) => ({ ...one, kind: "added" as const, order })),
];

/** What a session changed in the open questions; what it both raised and settled is forgotten. */
export function pointsOf(calls: readonly (readonly PeriodEffects[])[]): Point[] {
  const steps = groupBy(calls.flatMap(stepsOf), ({ entity_id, code }) => `${entity_id} ${code}`);
  return [...steps.values()].flatMap((same) => {
    const [first, last] = [same[0], same.at(-1)];
    if (!first || !last || first.kind !== last.kind) return [];
    const { kind, code, entity_id: entityId, order } = last;
    return [{ kind, code, entityId, order }];
  });
}
