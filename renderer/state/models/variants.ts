import type { Agent, ModelRef } from "../../../platform/agent-server/client";
import { sameModel } from "./reference";

/** A variant's name; null when the user wants none, absent when nobody chose. */
export type VariantChoice = string | null | undefined;

export function resolveModelVariant(
  offered: readonly string[],
  selected: VariantChoice,
  configured: string | undefined,
): string | undefined {
  if (selected === null) return undefined;
  return [selected, configured].find((name) => name !== undefined && offered.includes(name));
}

/** The variant that an agent wants of its own model. */
export function getConfiguredAgentVariant(
  agent: Pick<Agent, "model" | "variant"> | undefined,
  model: (ModelRef & { readonly variants: readonly string[] }) | undefined,
): string | undefined {
  if (!agent?.model || !agent.variant || !model || !sameModel(agent.model, model)) return undefined;
  return model.variants.includes(agent.variant) ? agent.variant : undefined;
}

/** What follows: the user passes through having none, but not from a variant that the agent set. */
export function cycleModelVariant(
  offered: readonly string[],
  selected: VariantChoice,
  configured: string | undefined,
): string | undefined {
  const [first] = offered;
  if (selected === null) return first;
  if (selected !== undefined && offered.includes(selected)) {
    return offered[offered.indexOf(selected) + 1];
  }
  // An unknown variant stands before the first one.
  return offered[offered.indexOf(configured ?? "") + 1] ?? first;
}
