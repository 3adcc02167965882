/*
 * Turns the server's answer about providers into a map by id and leaves out deprecated models. The
 * answer itself isn't changed, and its other fields are carried over.
 */
import type { AnswerOf, Provider } from "../../../platform/agent-server/client";

type ProviderAnswer = AnswerOf<"provider.list">;

/** The providers as screens read them: by id, without models on their way out. */
export type ProviderList = Omit<ProviderAnswer, "all"> & {
  readonly all: ReadonlyMap<string, Provider>;
};

export const noProviders: ProviderList = { all: new Map(), connected: [], default: {} };

/**
 * A provider whose models are all deprecated stays in the map, with no models. Of two providers
 * with one id, the later counts.
 */
export function normalizeProviderList(answer: ProviderAnswer): ProviderList {
  const all = answer.all.map((provider) => {
    const models = Object.entries(provider.models).filter(
      ([, model]) => model.status !== "deprecated",
    );
    return [provider.id, { ...provider, models: Object.fromEntries(models) }] as const;
  });
  return { ...answer, all: new Map(all) };
}
