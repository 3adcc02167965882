import { appendFileSync, readFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import type { Finish, LanguageModelV3, StreamPart } from "./language-model";

/**
 * Answers written in advance, for tests without network. `FERROLIN_TEST_PROVIDER` names a JSON
 * file; the provider `test` with its model `scripted` then answers from it:
 *
 *     {
 *       "title": "Facture Dupont",
 *       "answers": [
 *         [{ "reasoning": "Je lis la pièce." }, { "tool": "read", "input": { "filePath": "a.pdf" } }],
 *         "Tout est en ordre.",
 *         { "when": "TVA", "steps": [{ "wait": 200 }, { "text": "La déclaration est prête." }] }
 *       ],
 *       "calls": "/tmp/calls.jsonl"
 *     }
 *
 * - Each call of the model takes the first answer left. One with `when` waits for a conversation
 *   whose last message of the user holds that text, and then goes before the others: so several
 *   sessions or sub-agents can run at once.
 * - Steps: `text`, `reasoning`, `tool` with its `input` (a text is sent as it is, so it can be broken
 *   JSON), `wait` (milliseconds, ends with the turn),
 *   `fail` {`status`?, `message`?, `retryAfter`? (milliseconds)}: without a status the network fails.
 *   `end` names another reason for the end than the usual one, as "length".
 *   `usage` {`input`, `output`} sets the tokens counted.
 * - A file that has changed starts again from its first answer: write a new one for the next prompt.
 * - `title` names new sessions; without it they keep their first name.
 * - `calls`: file that gets one line of JSON, {`prompt`, `tools`}, for each call.
 */
const step = z.union([
  z.strictObject({ text: z.string() }),
  z.strictObject({ reasoning: z.string() }),
  z.strictObject({
    tool: z.string(),
    input: z.union([z.string(), z.record(z.string(), z.unknown())]).default({}),
  }),
  z.strictObject({ wait: z.number() }),
  z.strictObject({
    fail: z.strictObject({
      status: z.number().optional(),
      message: z.string().default("Panne prévue par le test"),
      retryAfter: z.number().optional(),
    }),
  }),
  z.strictObject({ end: z.enum(["stop", "length", "content-filter"]) }),
  z.strictObject({ usage: z.strictObject({ input: z.number(), output: z.number() }) }),
]);
type Step = z.infer<typeof step>;

const steps = z.union([z.string().transform((text): Step[] => [{ text }]), z.array(step)]);

const script = z.strictObject({
  title: z.string().optional(),
  answers: z.array(
    z.union([
      steps.transform((steps) => ({ when: undefined, steps })),
      z.strictObject({ when: z.string(), steps }),
    ]),
  ),
  calls: z.string().optional(),
});

type CallOptions = Parameters<LanguageModelV3["doStream"]>[0];

export class ScriptedProvider {
  private text = "";
  private script: z.infer<typeof script> = { answers: [] };

  constructor(private readonly file: string) {}

  model(purpose: "turn" | "title"): LanguageModelV3 {
    return {
      specificationVersion: "v3",
      provider: "test",
      modelId: "scripted",
      supportedUrls: {},
      doGenerate: () => Promise.reject(new Error("Scripted answers are streamed")),
      doStream: async (options) => {
        const answer = purpose === "title" ? this.title() : this.next(options);
        return { stream: streamOf(play(answer, options.abortSignal)) };
      },
    };
  }

  private title(): Step[] {
    this.load();
    if (this.script.title) return [{ text: this.script.title }];
    return [{ fail: { status: 400, message: "Aucun titre préparé" } }];
  }

  private next(options: CallOptions): Step[] {
    this.load();
    if (this.script.calls) {
      const tools = options.tools?.map((tool) => tool.name);
      appendFileSync(
        this.script.calls,
        `${JSON.stringify({ prompt: options.prompt, tools }, bytesAsBase64)}\n`,
      );
    }
    const asked = lastRequest(options.prompt);
    const { answers } = this.script;
    const meant = answers.findIndex(({ when }) => when !== undefined && asked.includes(when));
    const index = meant >= 0 ? meant : answers.findIndex(({ when }) => when === undefined);
    const [answer] = index >= 0 ? answers.splice(index, 1) : [];
    if (answer) return answer.steps;
    return [{ fail: { status: 400, message: `Aucune réponse préparée pour « ${asked} »` } }];
  }

  private load(): void {
    const text = readFileSync(this.file, "utf8");
    if (text === this.text) return;
    this.script = script.parse(JSON.parse(text));
    this.text = text;
  }
}

function bytesAsBase64(this: Record<string, unknown>, key: string, value: unknown): unknown {
  // A buffer turns itself into a list of numbers before it gets here as `value`.
  const bytes = this[key];
  return bytes instanceof Uint8Array ? Buffer.from(bytes).toString("base64") : value;
}

function lastRequest(prompt: CallOptions["prompt"]): string {
  const message = prompt.findLast(({ role }) => role === "user");
  if (message?.role !== "user") return "";
  return message.content.flatMap((part) => (part.type === "text" ? [part.text] : [])).join("\n");
}

function streamOf(parts: AsyncGenerator<StreamPart>): ReadableStream<StreamPart> {
  return new ReadableStream({
    async pull(controller) {
      const { done, value } = await parts.next();
      if (done) controller.close();
      else controller.enqueue(value);
    },
  });
}

let calls = 0;

async function* play(answer: Step[], signal?: AbortSignal): AsyncGenerator<StreamPart> {
  yield { type: "stream-start", warnings: [] };
  let usage = { input: 100, output: 20 };
  let finish: Finish["finishReason"]["unified"] = "stop";
  for (const [index, step] of answer.entries()) {
    const id = String(index);
    if ("wait" in step) await wait(step.wait, undefined, { signal });
    else if ("usage" in step) usage = step.usage;
    else if ("end" in step) finish = step.end;
    else if ("fail" in step) throw await failure(step.fail);
    else if ("tool" in step) {
      calls += 1;
      const input = typeof step.input === "string" ? step.input : JSON.stringify(step.input);
      yield { type: "tool-call", toolCallId: `call_${calls}`, toolName: step.tool, input };
      finish = "tool-calls";
    } else {
      const [kind, text] =
        "text" in step ? (["text", step.text] as const) : (["reasoning", step.reasoning] as const);
      yield { type: `${kind}-start`, id };
      for (const delta of text.match(/\S*\s*/g) ?? []) {
        if (delta) yield { type: `${kind}-delta`, id, delta };
      }
      yield { type: `${kind}-end`, id };
    }
  }
  yield {
    type: "finish",
    finishReason: { unified: finish, raw: finish },
    usage: {
      inputTokens: { total: usage.input, noCache: usage.input, cacheRead: 0, cacheWrite: 0 },
      outputTokens: { total: usage.output, text: usage.output, reasoning: 0 },
    },
  };
}

async function failure(fail: {
  status?: number | undefined;
  message: string;
  retryAfter?: number | undefined;
}): Promise<Error> {
  const { APICallError } = await import("ai");
  return new APICallError({
    message: fail.message,
    url: "test:",
    requestBodyValues: {},
    ...(fail.status !== undefined && { statusCode: fail.status }),
    ...(fail.retryAfter !== undefined && {
      responseHeaders: { "retry-after-ms": String(fail.retryAfter) },
    }),
  });
}
