/*
 * Collects the keys of models that a newer release has displaced, or that are no longer recent.
 * One pass notes the newest recent release of each provider's family; the second picks each dated
 * model that isn't it.
 */
import type { Model, ModelRef } from "../../../platform/agent-server/client";
import { modelKey } from "./reference";

const RECENT_MONTHS = 6;

type Dated = ModelRef & Pick<Model, "family" | "release_date">;

/**
 * Gives milliseconds; setMonth carries over the year, so six months before March 2026 is September
 * 2025.
 */
function monthsFrom(now: Date, months: number): number {
  const date = new Date(now);
  return date.setMonth(date.getMonth() + months);
}

/** Models that choosers leave out unless asked: the old ones, and those with a newer one in their family. */
export function supersededModels(models: readonly Dated[], now: Date): ReadonlySet<string> {
  const [from, to] = [monthsFrom(now, -RECENT_MONTHS), monthsFrom(now, RECENT_MONTHS)];
  const newest = new Map<string, number>();
  const dated = models.flatMap((model) => {
    const released = Date.parse(model.release_date ?? "");
    // Without a readable date a model never counts as superseded.
    if (Number.isNaN(released)) return [];
    const family = `${model.providerID}\n${model.family ?? model.modelID}`;
    const isRecent = released > from && released < to;
    if (isRecent) newest.set(family, Math.max(released, newest.get(family) ?? 0));
    return [{ key: modelKey(model), family, released }];
  });
  // A family with nothing recent has no entry, so all its dated models are superseded.
  const superseded = dated.filter(({ family, released }) => released !== newest.get(family));
  return new Set(superseded.map(({ key }) => key));
}
