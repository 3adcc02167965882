/*
 * Plays a model provider over HTTP on the local machine. Each request for a completion is reduced
 * to a `ModelQuestion`, recorded, and answered by the callback if it offers tools, or with a fixed
 * title if not. The answer goes out as server-sent events, or as a plain JSON error for a refusal.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export interface ToolCall {
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
}

/** What a provider says instead of answering. */
interface Refusal {
  readonly status: number;
  readonly message: string;
}

/** What the model does next: say something, or use tools and go on from their answers. */
export type ModelAnswer = string | readonly ToolCall[] | Refusal;

/** One call of the model, as an agent sends it. */
export interface ModelQuestion {
  readonly model: string;
  /** The last thing that the user wrote. */
  readonly prompt: string;
  /** What the tools answered since, in their order. */
  readonly results: readonly string[];
  readonly tools: readonly string[];
}

export interface ChatServer {
  /** Base address for a custom provider. */
  readonly address: string;
  /**
   * Grows while the server runs, and holds the requests for titles too.
   */
  readonly questions: readonly ModelQuestion[];
  stop(): Promise<void>;
}

/** A provider on the own machine that speaks the usual chat protocol; `answer` is its model. */
export async function startChatServer(
  answer: (question: ModelQuestion) => ModelAnswer | Promise<ModelAnswer>,
  port = 0,
): Promise<ChatServer> {
  const questions: ModelQuestion[] = [];
  const server = createServer(async (request, response) => {
    if (!request.url?.endsWith("/chat/completions")) {
      response.writeHead(404).end();
      return;
    }
    const question = readQuestion(await readBody(request));
    // Recorded before the answer is awaited, so a test can see a question that is still open.
    questions.push(question);
    // Requests without tools ask for a title only.
    stream(response, question.tools.length > 0 ? await answer(question) : "Mes premières pièces");
  });
  await new Promise<void>((resolve) => server.listen(port, "127.0.0.1", resolve));
  // Port 0 lets the system pick a free one, known only once the server listens.
  const { port: opened } = server.address() as AddressInfo;
  return {
    address: `http://127.0.0.1:${opened}/v1`,
    questions,
    stop: () =>
      new Promise((resolve) => {
        // `close` waits for open connections, and an unfinished stream would hold it up.
        server.closeAllConnections();
        server.close(() => resolve());
      }),
  };
}

interface ChatBody {
  readonly model: string;
  readonly messages: readonly { readonly role: string; readonly content: unknown }[];
  readonly tools?: readonly { readonly function: { readonly name: string } }[];
}

async function readBody(request: IncomingMessage): Promise<ChatBody> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  // Joined before decoding, since a chunk may end in the middle of a character.
  return JSON.parse(Buffer.concat(chunks).toString());
}

function textOf(content: unknown): string {
  if (typeof content === "string") return content;
  if (!Array.isArray(content)) return "";
  // A part without text still takes a line: texts "a" and "b" around an image give "a\n\nb".
  return content.map((part: { text?: string }) => part.text ?? "").join("\n");
}

function readQuestion({ model, messages, tools = [] }: ChatBody): ModelQuestion {
  // For system, user, assistant, tool this is 1, so the results hold the one tool message. Without
  // a user message it is -1: the prompt is empty and the slice takes all messages.
  const last = messages.findLastIndex(({ role }) => role === "user");
  return {
    model,
    prompt: textOf(messages[last]?.content),
    results: messages
      .slice(last + 1)
      .filter(({ role }) => role === "tool")
      .map(({ content }) => textOf(content)),
    tools: tools.map((tool) => tool.function.name),
  };
}

function stream(response: ServerResponse, answer: ModelAnswer) {
  // Tool calls are an object too, but an array has no "status" and goes on below.
  if (typeof answer === "object" && "status" in answer) {
    const { status, message } = answer;
    response.writeHead(status, { "Content-Type": "application/json" });
    response.end(JSON.stringify({ error: { message } }));
    return;
  }
  response.writeHead(200, { "Content-Type": "text/event-stream" });
  const send = (delta: object, finish_reason: string | null = null) => {
    const chunk = { id: "1", object: "chat.completion.chunk", created: 0, model: "essai" };
    const choices = [{ index: 0, delta, finish_reason }];
    response.write(`data: ${JSON.stringify({ ...chunk, choices })}\n\n`);
  };
  if (typeof answer === "string") {
    // "Mes premières pièces" goes out as "Mes ", "premières ", "pièces": the spaces stay, so the
    // pieces join up again. An empty answer sends only the closing chunk.
    for (const content of answer.match(/\S+\s*/g) ?? []) send({ role: "assistant", content });
    send({}, "stop");
  } else {
    // The index starts at 0 in each answer, so the random part keeps ids of different answers
    // apart.
    const tool_calls = answer.map(({ tool, input }, index) => ({
      index,
      id: `call-${index}-${Math.random().toString(36).slice(2)}`,
      type: "function",
      function: { name: tool, arguments: JSON.stringify(input) },
    }));
    send({ role: "assistant", tool_calls });
    send({}, "tool_calls");
  }
  response.end("data: [DONE]\n\n");
}
