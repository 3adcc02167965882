/*
 * Offers the tools over the Model Context Protocol and passes each call on to `respond`. Who calls
 * is read from the request's `_meta`, never from the arguments, and decides the form of the
 * result: models get text, pages the record alone. Failures travel as ordinary results with
 * `isError` set.
 */
import { Server } from "@modelcontextprotocol/sdk/server/index.js";
import {
  CallToolRequestSchema,
  type CallToolResult,
  ListToolsRequestSchema,
} from "@modelcontextprotocol/sdk/types.js";
import { passedOn } from "../passed-on";
import { describeArguments } from "./core/arguments";
import type { Company } from "./core/company";
import { type Progress, withProgress } from "./core/progress";
import { notFound } from "./core/refusal";
import type { Answer, Caller, Tool } from "./core/tool";
import { refused, respond } from "./respond";

/** Their answers may hold all lines of the books. */
const tables: ReadonlySet<string> = new Set(["query", "view"]);

export function createServer(tools: readonly Tool[], company: Company): Server {
  const server = new Server(
    { name: "vor-evovuz", version: "1.0.0" },
    { capabilities: { tools: {} } },
  );
  // Names must be unique: of two tools with one name, both would be listed but only the later one
  // called.
  const byName = new Map(tools.map((tool) => [tool.name, tool]));

  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: tools.map((tool) => ({
      name: tool.name,
      description: tool.description,
      inputSchema: { type: "object" as const, ...describeArguments(tool) },
    })),
  }));

  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { sendNotification }) => {
    const tool = byName.get(params.name);
    // No caller is passed here, so even a user gets this refusal as text.
    if (!tool) return toResult(refused(notFound("Cette fonction n’existe pas.")));
    const caller = callerOf(params._meta);
    // A function and not a promise, so that the work starts only once `withProgress` runs it.
    const answer = () => respond(tool, params.arguments, caller, company);
    const progressToken = params._meta?.progressToken;
    const tell = ({ done: progress, of: total }: Progress) => {
      const method = "notifications/progress";
      // A notification that can't be delivered is dropped; it must not fail the call or leave an
      // unhandled rejection.
      void sendNotification({ method, params: { progressToken, progress, total } }).catch(() => {});
    };
    const told = progressToken === undefined ? answer() : withProgress(tell, answer);
    const result = toResult(await told, caller);
    // Errors and answers to the agent never carry the mark.
    const isForPage = tables.has(tool.name) && caller.actor === "USER" && !result.isError;
    return { ...result, ...(isForPage && { _meta: { [passedOn.field]: true } }) };
  });
  return server;
}

function toResult(answer: Answer, caller?: Caller): CallToolResult {
  return {
    // Models read texts; pages read the record alone, which may hold a whole table.
    content: caller?.actor === "USER" ? [] : [{ type: "text", text: JSON.stringify(answer) }],
    structuredContent: answer,
    isError: answer.status === "ERROR",
  };
}

/**
 * Anything but the exact "USER" counts as the agent, and only a literal true as agreement. An
 * empty session becomes undefined; a folder that is not text is left out.
 */
function callerOf(meta: Readonly<Record<string, unknown>> | undefined): Caller {
  const session = meta?.["tolvo/session"];
  const folder = meta?.["tolvo/folder"];
  const said = meta?.["tolvo/said"];
  return {
    actor: meta?.["tolvo/actor"] === "USER" ? "USER" : "LLM",
    session: typeof session === "string" && session ? session : undefined,
    isAgreed: meta?.["tolvo/agreed"] === true,
    ...(typeof folder === "string" && { folder }),
    ...(typeof said === "string" && { said }),
  };
}
