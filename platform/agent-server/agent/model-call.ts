import { isRecord, readJson } from "../../unknown";
import type { Model } from "../client/records";
import type { ReadyModel } from "../providers";
import type { AssistantContent, Finish, Prompt, StreamPart } from "../providers/language-model";
import { RequestError } from "../request-error";
import type { Answer } from "./answer";
import { BrokenAnswer } from "./failure";
import { OwnMessage } from "./own-message";
import { unlessStopped } from "./unless-stopped";

export interface OfferedTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: Record<string, unknown>;
}

export interface ModelCall {
  readonly model: ReadyModel;
  readonly variant?: string | undefined;
  readonly system: string;
  readonly messages: Prompt;
  readonly tools: readonly OfferedTool[];
  readonly signal: AbortSignal;
}

export interface ModelAnswer {
  /** The model's own message, to be sent back while the work goes on. */
  readonly content: AssistantContent;
  /** Why the model came to its end. */
  readonly reason: Finish["finishReason"]["unified"];
}

/** Providers that charge for it keep what was sent up to here for the next call. */
const keep = { providerOptions: { anthropic: { cacheControl: { type: "ephemeral" } } } };

/** Providers send signs of life; after this time without any, the connection is dead. */
const longestSilence = 120_000;

/** Trying again would bring the same page. */
const signInPage =
  "Une page web a répondu à la place du modèle. Votre réseau vous demande sans doute de vous identifier\u00a0: faites-le dans votre navigateur, puis réessayez.";

/** Pages get the arguments of a call at most this often while they come in. */
const shownEvery = 250;

/**
 * One call of the model, recorded as it streams in; its tool calls are left pending. The prompt goes
 * to the provider as it is: the library above would check all of it anew at each step.
 */
export async function callModel(call: ModelCall, answer: Answer): Promise<ModelAnswer> {
  const { model, variant, signal } = call;
  const silence = new AbortController();
  const connected = await model.connect("turn");
  const prompt = call.messages.map((message, index) =>
    index === call.messages.length - 1 ? { ...message, ...keep } : message,
  );
  const options = variant === undefined ? undefined : model.info.variants?.[variant];
  const opened = connected.doStream({
    prompt: [{ role: "system", content: call.system, ...keep }, ...prompt],
    ...(call.tools.length > 0 && {
      tools: call.tools.map(({ name, description, inputSchema }) => ({
        type: "function",
        name,
        description,
        inputSchema,
      })),
      toolChoice: { type: "auto" },
    }),
    ...(options && { providerOptions: options as Finish["providerMetadata"] }),
    abortSignal: AbortSignal.any([signal, silence.signal]),
    // Signs of life are among them.
    includeRawChunks: true,
  });
  // Some models get their files in another form first: that takes a while, and knows of no signal.
  const { stream, response } = await unlessStopped(opened, signal);
  if (response?.headers?.["content-type"]?.startsWith("text/html")) {
    await stream.cancel();
    throw new RequestError("UnknownError", signInPage);
  }
  let timer: NodeJS.Timeout | undefined;
  let finish: Finish | undefined;
  const reader = new AnswerReader(answer);
  try {
    for await (const part of stream) {
      clearTimeout(timer);
      // A model on the user's own machine may read a long prompt before its first word.
      if (part.type !== "stream-start") {
        timer = setTimeout(() => silence.abort(new BrokenAnswer()), longestSilence);
      }
      if (part.type === "error") throw part.error;
      if (part.type === "finish") finish = part;
      else reader.read(part);
    }
  } catch (error) {
    silence.signal.throwIfAborted();
    throw error;
  } finally {
    clearTimeout(timer);
  }
  signal.throwIfAborted();
  const { unified: reason = "other", raw } = finish?.finishReason ?? {};
  if (!finish || (reason === "other" && raw === undefined)) throw new BrokenAnswer();
  answer.measure(measure(finish.usage, model.info));
  return { content: reader.own.content, reason };
}

/** Records what streams in, in the answer that pages see and in the model's own message. */
class AnswerReader {
  readonly own = new OwnMessage();
  private readonly incoming = new Map<string, { name: string; raw: string; shown: number }>();

  constructor(private readonly answer: Answer) {}

  read(part: StreamPart): void {
    const { answer, own } = this;
    switch (part.type) {
      case "text-start":
        own.write("text", part.id, "", part.providerMetadata);
        break;
      case "text-delta":
        own.write("text", part.id, part.delta, part.providerMetadata);
        answer.stream("text", part.id, part.delta);
        break;
      case "text-end":
        own.end("text", part.id, part.providerMetadata);
        answer.endStream("text", part.id);
        break;
      case "reasoning-start":
        own.write("reasoning", part.id, "", part.providerMetadata);
        break;
      case "reasoning-delta":
        own.write("reasoning", part.id, part.delta, part.providerMetadata);
        answer.stream("reasoning", part.id, part.delta);
        break;
      case "reasoning-end":
        own.end("reasoning", part.id, part.providerMetadata);
        answer.endStream("reasoning", part.id);
        break;
      case "tool-input-start":
        this.incoming.set(part.id, { name: part.toolName, raw: "", shown: Date.now() });
        answer.call(part.id, part.toolName, { status: "pending", input: {}, raw: "" });
        break;
      case "tool-input-delta":
        this.showArguments(part.id, part.delta);
        break;
      case "tool-call": {
        const { toolCallId, toolName, input: raw } = part;
        const input = readArguments(raw);
        own.call(toolCallId, toolName, input ?? {}, part.providerMetadata);
        // A call cut short or misspelt must not run with what is left of it.
        const refusal = "Les données de cet appel sont illisibles.";
        if (input) answer.call(toolCallId, toolName, { status: "pending", input, raw });
        else answer.refuse(toolCallId, toolName, {}, refusal);
      }
    }
  }

  private showArguments(id: string, delta: string): void {
    const call = this.incoming.get(id);
    if (!call) return;
    call.raw += delta;
    const now = Date.now();
    if (now - call.shown < shownEvery) return;
    call.shown = now;
    this.answer.call(id, call.name, { status: "pending", input: {}, raw: call.raw });
  }
}

function readArguments(raw: string): Record<string, unknown> | undefined {
  if (!raw.trim()) return {};
  const input = readJson(raw);
  return input === null ? {} : isRecord(input) ? input : undefined;
}

/**
 * The shares don't overlap: pages add them up. Prices are for a million tokens; providers usually ask
 * a tenth for what they have kept, and a quarter more for keeping it.
 */
function measure(
  { inputTokens, outputTokens }: Finish["usage"],
  { cost }: Model,
): Parameters<Answer["measure"]>[0] {
  const { total: sent = 0, cacheRead: read = 0, cacheWrite: write = 0 } = inputTokens;
  const { total: received = 0, reasoning = 0 } = outputTokens;
  const input = Math.max(0, sent - read - write);
  const output = Math.max(0, received - reasoning);
  const tokens = { input, output, reasoning, cache: { read, write } };
  if (!cost) return { tokens, cost: 0, hasUnknownPrice: true };
  const paid = (input + read * 0.1 + write * 1.25) * cost.input + received * cost.output;
  return { tokens, cost: paid / 1_000_000 };
}
