import type { LanguageModel } from "ai";

/** A model as the `ai` library speaks to it. */
export type LanguageModelV3 = Extract<LanguageModel, { specificationVersion: "v3" }>;

export type Prompt = Parameters<LanguageModelV3["doStream"]>[0]["prompt"];
export type PromptMessage = Prompt[number];
export type UserContent = Extract<PromptMessage, { role: "user" }>["content"];
export type AssistantContent = Extract<PromptMessage, { role: "assistant" }>["content"];

/** One piece of an answer that streams in. */
export type StreamPart =
  Awaited<ReturnType<LanguageModelV3["doStream"]>>["stream"] extends ReadableStream<infer Part>
    ? Part
    : never;
export type Finish = Extract<StreamPart, { type: "finish" }>;
