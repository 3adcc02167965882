/*
 * Works out which agent, model and variant apply to the session in the route, or to the draft when
 * there is none. Explicit choices live in selections; what is shown is derived from them, with
 * fallbacks to the agent, the configuration, recent models and provider defaults. Setters write to
 * selections and, where it helps later sessions, to the models context as well. A model is current
 * only if it is listed and reads the required attachments.
 */
import { useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import type { ModelRef, UserMessage } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { createSimpleContext } from "../../kit/context";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { createAgentChoice, type Direction, neighbour } from "./agent-choice";
import { type ListedModel, useModels } from "./context";
import { useProviders } from "./providers";
import { tolvoParseModelRef, tolvoSupportsRequiredAttachments } from "./reference";
import { createSelections, type Selection } from "./selections";
import { cycleModelVariant, getConfiguredAgentVariant, resolveModelVariant } from "./variants";

const referenceOf = ({ id, provider }: ListedModel): ModelRef => ({
  providerID: provider.id,
  modelID: id,
});

/** The agent, the model and its variant for the session on screen, or for the next one. */
export const { provider: LocalProvider, use: useLocal } = createSimpleContext({
  name: "Local",
  init: () => {
    const { scope, directory } = useSDK();
    const { data } = useSync();
    const models = useModels();
    const providers = useProviders();
    const params = useParams<{ id?: string }>();
    const selections = createSelections({ scope, directory, sessionID: () => params.id });
    const agent = createAgentChoice(() => data.agent, selections);

    /** From the most particular choice to the first model that will do. */
    function* candidates(): Generator<ModelRef | undefined> {
      // Candidates are produced one at a time, so the memo that asks for them depends on later
      // sources only when the earlier ones have failed.
      yield selections.current()?.model;
      yield agent.current()?.model;
      const configured = data.config.model;
      yield typeof configured === "string" ? tolvoParseModelRef(configured) : configured;
      yield* models.recent.list();
      // Providers are taken in turn: the default of one, then its first fit model, before the next
      // provider is looked at.
      for (const { id: providerID, models: offered } of providers.connected()) {
        const modelID = providers.default()[providerID];
        yield modelID ? { providerID, modelID } : undefined;
        const first = Object.values(offered).find(tolvoSupportsRequiredAttachments);
        yield first && { providerID, modelID: first.id };
      }
    }
    const model = createMemo(() => {
      for (const candidate of candidates()) {
        // A gap, an unparsable reference and a model of an unconnected provider all end up as
        // undefined here and are passed over.
        const found = candidate && models.find(candidate);
        if (found && tolvoSupportsRequiredAttachments(found)) return found;
      }
      return undefined;
    });
    const reference = () => {
      const current = model();
      return current && referenceOf(current);
    };
    const recent = createMemo(() =>
      models.recent.list().flatMap((each) => models.find(each) ?? []),
    );

    const change = (fields: Selection) => {
      // Without a selection yet, the agent on screen is written along, so that a first change of
      // model or variant also fixes the agent it was made with.
      const current = selections.current() ?? { agent: agent.current()?.name };
      selections.set({ ...current, ...fields });
    };
    function setModel(chosen: ModelRef | undefined, options?: { recent?: boolean }) {
      change({ model: chosen && { providerID: chosen.providerID, modelID: chosen.modelID } });
      if (!chosen) return;
      // Choosing a model the user had hidden shows it again.
      models.setVisibility(chosen, true);
      if (options?.recent) models.recent.push(chosen);
    }

    const variants = createMemo(() => Object.keys(model()?.variants ?? {}));
    const selectedVariant = () => selections.current()?.variant;
    const configuredVariant = () => {
      const current = reference();
      return getConfiguredAgentVariant(
        agent.current(),
        current && { ...current, variants: variants() },
      );
    };
    const rememberedVariant = () => {
      const current = reference();
      const name = current && models.variant.get(current);
      // A remembered name counts only while the current model still offers it.
      return variants().find((offered) => offered === name);
    };
    function setVariant(name: string | undefined) {
      const current = reference();
      // An explicit none is kept as null, apart from undefined, which means no choice and lets the
      // agent's variant apply. The remembered name is cleared as well, since current falls back to
      // it.
      change({ variant: name ?? null });
      if (current) models.variant.set(current, name);
    }

    return {
      slug: () => base64Encode(directory),
      agent,
      model: {
        ready: models.ready,
        current: model,
        recent,
        list: models.list,
        cycle(direction: Direction) {
          const current = model();
          // Entries of recent are the very objects of the model list, as the current model is, so
          // they can be compared by identity. If the current model is not a recent one, nothing
          // happens; from the first of three, direction -1 leads to the third.
          const place = current ? recent().indexOf(current) : -1;
          const next = place < 0 ? undefined : neighbour(recent(), place, direction);
          if (next) setModel(referenceOf(next));
        },
        set: setModel,
        visible: models.visible,
        setVisibility: models.setVisibility,
        variant: {
          list: variants,
          selected: selectedVariant,
          configured: configuredVariant,
          // The order is the session's choice, the agent's variant, then the name remembered for
          // the model.
          current: () =>
            resolveModelVariant(variants(), selectedVariant(), configuredVariant()) ??
            rememberedVariant(),
          set: setVariant,
          cycle() {
            if (variants().length === 0) return;
            setVariant(cycleModelVariant(variants(), selectedVariant(), configuredVariant()));
          },
        },
      },
      session: {
        reset: selections.reset,
        // Passes on the agent and model as shown, fallbacks included, so the new session does not
        // depend on defaults that may change. The variant is only the chosen one; undefined leaves
        // the agent's in force.
        promote: (folder: string, id: string) =>
          selections.promote(folder, id, {
            agent: agent.current()?.name,
            model: reference(),
            variant: selectedVariant(),
          }),
        restore({ sessionID, agent, model }: UserMessage) {
          // A message without a variant was sent without one, so null keeps the agent's variant
          // from stepping in.
          const { providerID, modelID, variant = null } = model;
          const selection: Selection = { agent, model: { providerID, modelID }, variant };
          return selections.restore(sessionID, selection);
        },
      },
    };
  },
});
