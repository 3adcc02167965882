/*
 * Tests a model against a typed query and puts a list of models in order under their providers.
 * Sorting comes before grouping, so each group takes its models already in order, and its provider
 * is read from its first model.
 */
import { groupBy } from "../../foundation/values";
import { findsWords, wordsText } from "../../kit/plain-text";
import type { ListedModel } from "../../state/models/context";
import { providerRank } from "../../state/models/providers";

export function modelMatches({ name, id, provider }: ListedModel, query: string): boolean {
  return findsWords(query)(wordsText([name, id, provider.name, provider.id].join(" ")));
}

/**
 * A comparison counts when those before it give 0. The provider's id comes before the model's
 * name, so that two providers of one name do not mix their models.
 */
const modelSort = (a: ListedModel, b: ListedModel): number =>
  providerRank(a.provider.id) - providerRank(b.provider.id) ||
  a.provider.name.localeCompare(b.provider.name) ||
  a.provider.id.localeCompare(b.provider.id) ||
  a.name.localeCompare(b.name);

interface ProviderGroup {
  readonly provider: ListedModel["provider"];
  readonly models: readonly ListedModel[];
}

/** The models under their providers, those that most people use first. */
export const groupModels = (models: readonly ListedModel[]): ProviderGroup[] =>
  [...groupBy(models.toSorted(modelSort), ({ provider }) => provider.id).values()].flatMap(
    ([first, ...others]) => (first ? { provider: first.provider, models: [first, ...others] } : []),
  );
