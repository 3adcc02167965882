/*
 * Joins the models of the connected providers with what the user did with them: visibility, recent
 * choices and remembered variants, all kept in one persisted store. The list is derived from the
 * providers, while the store holds only references, which may name a model that is not listed now;
 * find then gives undefined. Where the user made no choice about visibility, the rule for
 * superseded models decides.
 */
import { createMemo } from "solid-js";
import { createStore } from "solid-js/store";
import type { Model, ModelRef, Provider } from "../../../platform/agent-server/client";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { createSimpleContext } from "../../kit/context";
import { useProviders } from "./providers";
import { modelKey, sameModel, variantKey } from "./reference";
import { supersededModels } from "./visibility";

const RECENT_LIMIT = 5;
const latestMark = "(latest)";

/** A model as screens list it. */
export interface ListedModel extends Model {
  readonly provider: Provider;
  readonly latest: boolean;
}

interface ModelsRecord {
  /** What the user shows and hides. */
  user: readonly (ModelRef & { readonly visibility: "show" | "hide" })[];
  /** The latest first. */
  recent: readonly ModelRef[];
  /** The variant chosen last for each model. */
  variant: Record<string, string | undefined>;
}

/** The models of all connected providers, and what the user made of them. */
export const { provider: ModelsProvider, use: useModels } = createSimpleContext({
  name: "Models",
  gate: false,
  init: () => {
    const providers = useProviders();
    const [store, setStore, , ready] = persisted(
      Persist.global("model", ["model.v1"]),
      createStore<ModelsRecord>({ user: [], recent: [], variant: {} }),
    );

    // The mark moves from the name into a flag: "Large (latest)" is listed as "Large" with latest
    // set to true.
    const list = createMemo(() =>
      providers.connected().flatMap((provider) =>
        Object.values(provider.models).map(
          (model): ListedModel => ({
            ...model,
            provider,
            name: model.name.replace(latestMark, "").trim(),
            latest: model.name.includes(latestMark),
          }),
        ),
      ),
    );
    const references = () =>
      list().map((model) => ({ ...model, providerID: model.provider.id, modelID: model.id }));
    // The date is read only when this memo runs, so a model that grows old while the window stays
    // open is noticed at the next change of the list.
    const superseded = createMemo(() => supersededModels(references(), new Date()));

    return {
      ready,
      list,
      find: ({ providerID, modelID }: ModelRef): ListedModel | undefined =>
        list().find(({ id, provider }) => id === modelID && provider.id === providerID),
      visible(model: ModelRef): boolean {
        const choice = store.user.find((other) => sameModel(other, model))?.visibility;
        // A stored choice wins either way, so "show" keeps even a superseded model visible.
        return choice ? choice === "show" : !superseded().has(modelKey(model));
      },
      setVisibility({ providerID, modelID }: ModelRef, shown: boolean) {
        const entry = { providerID, modelID, visibility: shown ? "show" : "hide" } as const;
        setStore("user", (user) => {
          const place = user.findIndex((other) => sameModel(other, entry));
          // An existing entry is replaced at its place, which keeps one entry for each model;
          // visible reads only the first match.
          return place < 0 ? [...user, entry] : user.with(place, entry);
        });
      },
      recent: {
        list: () => store.recent,
        push: ({ providerID, modelID }: ModelRef) =>
          setStore("recent", (recent) => {
            const model = { providerID, modelID };
            const others = recent.filter((other) => !sameModel(other, model));
            // With a, b, c, d, e stored, pushing c gives c, a, b, d, e, and pushing f gives f, a,
            // b, c, d.
            return [model, ...others].slice(0, RECENT_LIMIT);
          }),
      },
      variant: {
        get: (model: ModelRef) => store.variant[variantKey(model)],
        set: (model: ModelRef, name: string | undefined) =>
          setStore("variant", variantKey(model), name),
      },
    };
  },
});
