/*
 * Decides which model providers can be used and hands out models ready to call. Everything starts
 * from `all()`, which rebuilds the list from the catalogue, the configuration, the stored keys and
 * the environment at each call, so a new key or setting counts at once and there is no cache to
 * clear. The listing, `model` and `firstModel` read that list; `model` checks the choice and
 * returns a `connect` that loads the library later. What lasts between calls is the credentials
 * file, and the middleware and test provider made once in `createProviders`.
 */
import { z } from "zod";
import type { Config, Model, ModelRef, Provider, ProviderEntry } from "../client/records";
import type { Operation } from "../operation";
import { RequestError } from "../request-error";
import { connectCompatible, type KnownProvider, knownProviders, namedModel } from "./catalogue";
import { Credentials } from "./credentials";
import { pagesInsteadOfPdf } from "./instead-of-pdf";
import type { LanguageModelV3 } from "./language-model";
import { patientFetch } from "./patient-fetch";
import { legibleWhenRefused } from "./refused-files";
import { ScriptedProvider } from "./scripted";

export type ProviderOperation =
  | "provider.list"
  | "provider.auth"
  | "provider.oauth.authorize"
  | "provider.oauth.callback"
  | "auth.set"
  | "auth.remove";

interface ProvidersOptions {
  /** The effective configuration, read anew at each use. */
  config(): Config;
  /** Takes the provider out of the stored `disabled_providers`. */
  enable(providerID: string): void;
  /** The credentials file, `auth.json`; made on first use. */
  readonly credentials: string;
  readonly env: Record<string, string | undefined>;
}

/** A model whose provider is connected. */
export interface ReadyModel extends ModelRef {
  readonly providerName: string;
  /** Where a provider that the user declared is asked. */
  readonly host?: string;
  readonly info: Model;
  /** Loads the provider's library on first use. */
  connect(purpose: "turn" | "title"): Promise<LanguageModelV3>;
}

export interface Providers {
  /** By the names under which the client library calls them. */
  readonly operations: Record<ProviderOperation, Operation>;
  /** Refuses an unknown model and a provider that is not connected. */
  model(choice: ModelRef): ReadyModel;
  /** The default model of the first connected provider. */
  firstModel(): ModelRef | undefined;
  /** Environment for child processes: without provider keys and the server's password. */
  childEnvironment(): Record<string, string>;
}

/** A provider with what is needed to reach it. */
interface Reachable {
  readonly record: Provider;
  readonly connected: boolean;
  readonly host?: string;
  /**
   * `purpose` matters to the test provider alone; the other two kinds ignore it.
   */
  connect(modelID: string, purpose: "turn" | "title"): Promise<LanguageModelV3>;
}

const providerID = z.string().regex(/^[a-z0-9][a-z0-9_-]*$/);
const setAuth = z.object({
  providerID,
  auth: z.object({ type: z.literal("api"), key: z.string().min(1) }),
});

export function createProviders(options: ProvidersOptions): Providers {
  const { env } = options;
  // Made once, because the converter remembers the PDFs it has read; one made per connection would
  // read them again.
  const always = pagesInsteadOfPdf();
  const whenRefused = legibleWhenRefused();
  const credentials = new Credentials(options.credentials);
  const scripted = env.FERROLIN_TEST_PROVIDER
    ? new ScriptedProvider(env.FERROLIN_TEST_PROVIDER)
    : undefined;

  // The first variable with a non-empty value wins, in the order given: with `GEMINI_API_KEY`
  // alone set, Google gets that one.
  const fromEnv = (names: readonly string[] = []) =>
    names.map((name) => env[name]).find((value) => value);

  function known(provider: KnownProvider): Reachable {
    const stored = credentials.key(provider.id);
    // A stored key goes before the environment. `source` says `env` only when the environment
    // supplied the key; with no key at all it says `api`, and `connected` is false.
    const key = stored ?? fromEnv(provider.env);
    return {
      record: record(provider, stored === undefined && key ? "env" : "api", provider.models),
      connected: key !== undefined,
      async connect(modelID) {
        const { wrapLanguageModel } = await import("ai");
        const model = await provider.connect(modelID, key ?? "");
        return wrapLanguageModel({ model, middleware: whenRefused });
      },
    };
  }

  function configured([id, entry]: [string, ProviderEntry]): Reachable {
    const models = Object.entries(entry.models).map(([id, { name }]) => namedModel(id, name));
    const apiKey = credentials.key(id) ?? fromEnv(entry.env);
    // A declared endpoint counts as connected even without a key, as a server on the user's own
    // machine may need none.
    return {
      record: record({ id, name: entry.name }, "config", models),
      connected: true,
      host: hostOf(entry.options.baseURL),
      async connect(modelID) {
        const { extractReasoningMiddleware, wrapLanguageModel } = await import("ai");
        // The order of the spreads lets a stored or environment key win over one in `options`;
        // when there is no such key, `options` is left alone. `fetch` comes last, so the
        // configuration cannot replace it.
        const settings = { ...entry.options, ...(apiKey && { apiKey }), fetch: patientFetch };
        const model = await connectCompatible(id, modelID, settings);
        // Many models that people run themselves write what they think into their answer.
        const thoughts = extractReasoningMiddleware({ tagName: "think" });
        // Middleware earlier in the list changes the prompt first, so PDFs have become pages
        // before `whenRefused` sees the files.
        return wrapLanguageModel({ model, middleware: [always, thoughts, whenRefused] });
      },
    };
  }

  function all(): Reachable[] {
    const config = options.config();
    const disabled = new Set(config.disabled_providers);
    const own = config.provider ?? {};
    // The test provider comes first and so gives the default when it is present. A configured
    // entry with the id of a catalogue entry replaces it instead of appearing twice. Disabling is
    // applied last, to all three groups: the record stays listed and only `connected` turns false.
    return [
      ...(scripted ? [testProvider(scripted)] : []),
      ...knownProviders.filter(({ id }) => !(id in own)).map(known),
      ...Object.entries(own).map(configured),
    ].map((provider) =>
      disabled.has(provider.record.id) ? { ...provider, connected: false } : provider,
    );
  }

  return {
    operations: {
      "provider.list": () => {
        // `default` names the first model of each provider, connected or not; a provider without
        // models is left out.
        const providers = all();
        return {
          all: providers.map(({ record }) => record),
          connected: providers.flatMap(({ connected, record }) => (connected ? [record.id] : [])),
          default: Object.fromEntries(
            providers.flatMap(({ record }) =>
              Object.keys(record.models)
                .slice(0, 1)
                .map((model) => [record.id, model]),
            ),
          ),
        };
      },
      // Every provider offered here takes a key, which is what a missing id says.
      "provider.auth": () => ({}),
      "provider.oauth.authorize": refuseSignIn,
      "provider.oauth.callback": refuseSignIn,
      "auth.set": ({ args }) => {
        const input = setAuth.safeParse(args);
        if (!input.success) throw new RequestError("BadRequestError", "Cette clé est incomplète.");
        credentials.set(input.data.providerID, input.data.auth.key);
        // Without this, a provider in `disabled_providers` would stay unconnected despite its new
        // key.
        options.enable(input.data.providerID);
        return null;
      },
      "auth.remove": ({ args }) => {
        const input = z.object({ providerID }).safeParse(args);
        if (!input.success) throw new RequestError("BadRequestError", "Fournisseur inconnu.");
        // A key in the environment still connects the provider afterwards.
        credentials.remove(input.data.providerID);
        return null;
      },
    },

    model(choice) {
      const providers = all();
      const provider = providers.find(({ record }) => record.id === choice.providerID);
      const info = provider?.record.models[choice.modelID];
      // Existence is checked before connection, so an unknown model of an unconnected provider is
      // reported as unknown. An unknown provider gives an empty list of suggestions.
      if (!provider || !info) {
        throw new RequestError(
          "ProviderModelNotFoundError",
          `Le modèle «\u00a0${choice.modelID}\u00a0» n’existe pas. Choisissez-en un autre.`,
          { ...choice, suggestions: Object.keys(provider?.record.models ?? {}) },
        );
      }
      const { name } = provider.record;
      if (!provider.connected) {
        throw new RequestError(
          "ProviderAuthError",
          `${name} n’est pas connecté. Ajoutez sa clé dans Paramètres, «\u00a0Fournisseurs\u00a0».`,
          { providerID: choice.providerID },
        );
      }
      return {
        ...choice,
        providerName: name,
        ...(provider.host && { host: provider.host }),
        info,
        // The key was read when `model` ran; one saved between that moment and `connect` is not
        // used by this object.
        connect: (purpose) => provider.connect(choice.modelID, purpose),
      };
    },

    firstModel() {
      for (const { connected, record } of all()) {
        const [modelID] = Object.keys(record.models);
        if (connected && modelID) return { providerID: record.id, modelID };
      }
      return undefined;
    },

    childEnvironment() {
      const keys = new Set([
        "FERROLIN_SERVER_PASSWORD",
        ...knownProviders.flatMap((provider) => provider.env),
        ...Object.values(options.config().provider ?? {}).flatMap((entry) => entry.env ?? []),
      ]);
      // Drops unset variables, names that the catalogue or the configuration declares, the
      // password, and names ending in `_API_KEY` in upper or lower case. The last rule also
      // catches keys of providers that are not listed here, such as `MISTRAL_API_KEY`.
      const kept = Object.entries(env).filter(
        (entry): entry is [string, string] =>
          entry[1] !== undefined && !keys.has(entry[0]) && !/_API_KEY$/i.test(entry[0]),
      );
      return Object.fromEntries(kept);
    },
  };
}

/**
 * `host` keeps an explicit port; text that does not parse as a URL is shown as it stands.
 */
const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).host : address);

function record(
  { id, name }: { id: string; name: string },
  source: Provider["source"],
  models: readonly Model[],
): Provider {
  // Insertion order holds for ids that are not plain integers, so the first model stays the
  // default. A later model with the same id overwrites the earlier one.
  return { id, name, source, models: Object.fromEntries(models.map((model) => [model.id, model])) };
}

function testProvider(scripted: ScriptedProvider): Reachable {
  const models = [
    { ...namedModel("scripted", "Réponses préparées"), cost: { input: 1, output: 2 } },
  ];
  return {
    record: record({ id: "test", name: "Essais" }, "custom", models),
    connected: true,
    connect: async (_modelID, purpose) => scripted.model(purpose),
  };
}

function refuseSignIn(): never {
  throw new RequestError(
    "BadRequestError",
    "Ce fournisseur se connecte avec une clé d’API, sans passer par le navigateur.",
  );
}
