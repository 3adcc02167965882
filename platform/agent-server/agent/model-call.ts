import type { AssistantModelMessage, LanguageModelUsage, ModelMessage, ToolSet } from "ai";
import type { AssistantMessage, Model } from "../client/records";
import type { ReadyModel } from "../providers";
import type { Answer } from "./answer";

export interface OfferedTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: Record<string, unknown>;
}

export interface ModelCall {
  readonly model: ReadyModel;
  readonly variant?: string | undefined;
  readonly system: string;
  readonly messages: ModelMessage[];
  readonly tools: readonly OfferedTool[];
  readonly signal: AbortSignal;
}

/** Providers that charge for it keep what was sent up to here for the next call. */
const keep = { anthropic: { cacheControl: { type: "ephemeral" } } };

/**
 * One call of the model, recorded as it streams in; its tool calls are left pending. Gives the
 * model's own messages.
 */
export async function callModel(call: ModelCall, answer: Answer): Promise<AssistantModelMessage[]> {
  const { streamText, tool, jsonSchema } = await import("ai");
  const tools: ToolSet = Object.fromEntries(
    call.tools.map(({ name, description, inputSchema }) => [
      name,
      tool({ description, inputSchema: jsonSchema(inputSchema) }),
    ]),
  );
  const result = streamText({
    model: await call.model.connect("turn"),
    system: { role: "system", content: call.system, providerOptions: keep },
    messages: call.messages.map((message, index) =>
      index === call.messages.length - 1 ? { ...message, providerOptions: keep } : message,
    ),
    tools,
    maxRetries: 0,
    abortSignal: call.signal,
    providerOptions: providerOptions(call.model.info, call.variant),
    // Failures come through the stream as well.
    onError: () => {},
  });
  for await (const part of result.fullStream) {
    switch (part.type) {
      case "text-delta":
        answer.stream("text", part.id, part.text);
        break;
      case "text-end":
        answer.endStream("text", part.id);
        break;
      case "reasoning-delta":
        answer.stream("reasoning", part.id, part.text);
        break;
      case "reasoning-end":
        answer.endStream("reasoning", part.id);
        break;
      case "tool-input-start":
        answer.call(part.id, part.toolName, { status: "pending", input: {}, raw: "" });
        break;
      case "tool-call": {
        const input = isRecord(part.input) ? part.input : {};
        if (part.invalid) {
          answer.refuse(part.toolCallId, part.toolName, input, reasonOf(part.error));
          break;
        }
        const raw = JSON.stringify(input);
        answer.call(part.toolCallId, part.toolName, { status: "pending", input, raw });
        break;
      }
      case "abort":
        call.signal.throwIfAborted();
        break;
      case "error":
        throw part.error;
    }
  }
  call.signal.throwIfAborted();
  answer.measure(measure(await result.usage, call.model.info));
  const { messages } = await result.response;
  return messages.filter((message) => message.role === "assistant");
}

/** A call cut short or misspelt must not run with what is left of it. */
function reasonOf(error: unknown): string {
  const isUnknown = error instanceof Error && error.name === "AI_NoSuchToolError";
  return isUnknown ? "Cet outil n’existe pas." : "Les données de cet appel sont illisibles.";
}

function providerOptions(model: Model, variant: string | undefined) {
  const options = variant === undefined ? undefined : model.variants?.[variant];
  return options as Parameters<typeof import("ai").streamText>[0]["providerOptions"];
}

/** The shares don't overlap: pages add them up. Prices are for a million tokens. */
function measure(
  usage: LanguageModelUsage,
  { cost }: Model,
): Pick<AssistantMessage, "tokens" | "cost"> {
  const { cacheReadTokens: read = 0, cacheWriteTokens: write = 0 } = usage.inputTokenDetails;
  const reasoning = usage.outputTokenDetails.reasoningTokens ?? 0;
  const sent = usage.inputTokens ?? 0;
  const received = usage.outputTokens ?? 0;
  return {
    tokens: {
      input: Math.max(0, sent - read - write),
      output: Math.max(0, received - reasoning),
      reasoning,
      cache: { read, write },
    },
    cost: cost ? (sent * cost.input + received * cost.output) / 1_000_000 : 0,
  };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
