/*
 * Lists the model providers offered without configuration and knows how to open a model at each of
 * them. Entries are plain data plus a `connect` that imports its library when called, so listing
 * the providers loads none of these libraries. `providers/index.ts` supplies the key, adds
 * middleware and takes the first model as the default. Endpoints that the user declares pass
 * through `namedModel` and `connectCompatible` instead, and the latter also serves OpenRouter.
 */
import type { Model } from "../client/records";
import type { LanguageModelV3 } from "./language-model";

export interface KnownProvider {
  readonly id: string;
  readonly name: string;
  /** Variables that may hold its key, the usual one first. */
  readonly env: readonly string[];
  /** The first one is the default. */
  readonly models: readonly Model[];
  connect(modelID: string, apiKey: string): Promise<LanguageModelV3>;
}

/**
 * Shared by every model here, so images and PDFs are announced even for a model that the user
 * merely named. Middleware added in `index.ts` converts or replaces what an endpoint does not
 * take.
 */
const readsDocuments = { text: true, image: true, pdf: true, audio: false, video: false };

/**
 * The context is a cautious figure: a conversation is summed up before it gets there. No release
 * date: pages hide models half a year after it, and the list is only as new as the application.
 */
function model(
  id: string,
  name: string,
  context: number,
  more: Pick<Model, "cost" | "variants"> = {},
): Model {
  const capabilities = { input: readsDocuments, reasoning: true };
  // `more` is spread last and adds just what it holds: a model without a price has no `cost` key
  // at all, rather than a zero.
  return { id, name, capabilities, limit: { context }, ...more };
}

/** In US dollars for a million tokens, as of December 2026. */
const price = (input: number, output: number) => ({ input, output });

/** A model that the user named, of which nothing else is known. */
export function namedModel(id: string, name: string): Model {
  // Without `variants` no effort levels are on offer, and the context is set below every figure in
  // the catalogue.
  return {
    id,
    name,
    capabilities: { input: readsDocuments, reasoning: false },
    limit: { context: 128_000 },
  };
}

const levels = ["low", "medium", "high"] as const;

/**
 * Builds one entry per level. For `claude`, `low` becomes `{ anthropic: { effort: "low" } }`,
 * where the outer key is the provider name under which the `ai` library passes options on.
 */
function variants(options: (level: string) => Record<string, unknown>): Model["variants"] {
  return Object.fromEntries(levels.map((level) => [level, options(level)]));
}

const claude = variants((effort) => ({ anthropic: { effort } }));
const gpt = variants((reasoningEffort) => ({ openai: { reasoningEffort } }));
const gemini = variants((thinkingLevel) => ({ google: { thinkingConfig: { thinkingLevel } } }));

/**
 * Order matters twice: the first connected provider gives the default, and its first model is the
 * one chosen. With keys for OpenAI and Google alone, and nothing configured, that is
 * `gpt-6-astra`.
 */
export const knownProviders: readonly KnownProvider[] = [
  {
    id: "anthropic",
    name: "Anthropic",
    env: ["ANTHROPIC_API_KEY"],
    models: [
      model("claude-sonnet-5-5", "Claude Sonnet 5.5", 200_000, { variants: claude }),
      model("claude-opus-5-5", "Claude Opus 5.5", 200_000, {
        cost: price(4, 20),
        variants: claude,
      }),
      model("claude-haiku-5-5", "Claude Haiku 5.5", 200_000, { variants: claude }),
    ],
    async connect(modelID, apiKey) {
      const { createAnthropic } = await import("@ai-sdk/anthropic");
      return createAnthropic({ apiKey })(modelID);
    },
  },
  {
    id: "openai",
    name: "OpenAI",
    env: ["OPENAI_API_KEY"],
    models: [
      model("gpt-6-astra", "GPT-6 Astra", 272_000, { cost: price(10, 50), variants: gpt }),
      model("gpt-6.1-sol", "GPT-6.1 Sol", 272_000, { variants: gpt }),
      model("gpt-6.1-terra", "GPT-6.1 Terra", 272_000, { variants: gpt }),
    ],
    async connect(modelID, apiKey) {
      const { createOpenAI } = await import("@ai-sdk/openai");
      // `responses` picks OpenAI's Responses API, whereas `connectCompatible` speaks chat
      // completions.
      return createOpenAI({ apiKey }).responses(modelID);
    },
  },
  {
    id: "google",
    name: "Google",
    env: ["GOOGLE_GENERATIVE_AI_API_KEY", "GEMINI_API_KEY"],
    models: [
      model("gemini-4-argon", "Gemini 4 Argon", 1_000_000, { variants: gemini }),
      model("gemini-4-carbon", "Gemini 4 Carbon", 1_000_000, { variants: gemini }),
      model("gemini-3.8-flash", "Gemini 3.8 Flash", 1_000_000, {
        cost: price(0.75, 3.75),
        variants: gemini,
      }),
    ],
    async connect(modelID, apiKey) {
      const { createGoogleGenerativeAI } = await import("@ai-sdk/google");
      return createGoogleGenerativeAI({ apiKey })(modelID);
    },
  },
  {
    id: "openrouter",
    name: "OpenRouter",
    env: ["OPENROUTER_API_KEY"],
    models: [
      model("anthropic/claude-sonnet-4.5", "Claude Sonnet 4.5", 200_000, { cost: price(3, 15) }),
      model("openai/gpt-5", "GPT-5", 272_000, { cost: price(1.25, 10) }),
      model("google/gemini-2.5-pro", "Gemini 2.5 Pro", 1_000_000, { cost: price(1.25, 10) }),
    ],
    connect: (modelID, apiKey) =>
      connectCompatible("openrouter", modelID, {
        baseURL: "https://openrouter.ai/api/v1",
        apiKey,
      }),
  },
  {
    id: "vercel",
    name: "Vercel AI Gateway",
    env: ["AI_GATEWAY_API_KEY"],
    models: [
      model("anthropic/claude-sonnet-5.5", "Claude Sonnet 5.5", 200_000, { variants: claude }),
      model("openai/gpt-6-astra", "GPT-6 Astra", 272_000, { cost: price(10, 50), variants: gpt }),
      model("google/gemini-4-argon", "Gemini 4 Argon", 1_000_000, { variants: gemini }),
    ],
    async connect(modelID, apiKey) {
      const { createGateway } = await import("ai");
      return createGateway({ apiKey })(modelID);
    },
  },
];

export async function connectCompatible(
  name: string,
  modelID: string,
  settings: {
    baseURL: string;
    apiKey?: string;
    headers?: Record<string, string>;
    /**
     * Replaces the transport; `index.ts` passes `patientFetch` here for endpoints that are slow to
     * begin.
     */
    fetch?: typeof fetch;
  },
): Promise<LanguageModelV3> {
  const { createOpenAICompatible } = await import("@ai-sdk/openai-compatible");
  // `includeUsage` asks for token counts in streamed answers, which such endpoints otherwise tend
  // to leave out.
  return createOpenAICompatible({ name, includeUsage: true, ...settings })(modelID);
}
