import { isAbsolute } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import { unknownOutcome } from "../../accounting/records/refusals";
import { isRecord } from "../../unknown";
import type { Session } from "../client/records";
import type { ToolOutcome, ToolServers } from "../host";
import { writers } from "../tool-servers/book-changes";
import type { OfferedTool } from "./model-call";
import { meantPath } from "./paths";
import type { Questions } from "./questions";
import type { BuiltInTool, ToolScope } from "./tools/tool";
import { unlessStopped } from "./unless-stopped";

/** A tool of any origin, as a turn runs it. */
export interface RunnableTool extends OfferedTool {
  readonly parallel: boolean;
  run(input: Record<string, unknown>, scope: ToolScope): Promise<ToolOutcome>;
}

export function builtInTools(tools: readonly BuiltInTool[]): RunnableTool[] {
  return tools.map((tool) => ({
    name: tool.name,
    description: tool.description,
    inputSchema: z.toJSONSchema(tool.input, { io: "input" }),
    parallel: tool.parallel,
    async run(input, scope) {
      if (!tool.asksItself) await scope.require({ permission: tool.name, patterns: ["*"] });
      const { attachments, metadata, ...result } = await tool.run(input, scope);
      return {
        state: "completed",
        ...result,
        metadata: { ...metadata, ...(attachments && { attachments }) },
      };
    },
  }));
}

export async function serverTools(
  servers: ToolServers,
  directory: string,
  questions: Pick<Questions, "ask">,
  said: (session: Session) => string,
  /** How long a stopped turn waits for an action that is under way, in milliseconds. */
  patience: () => number,
): Promise<RunnableTool[]> {
  const offered = await servers.tools(directory);
  return offered.map((tool) => ({
    ...tool,
    parallel: false,
    async run(given, scope) {
      const { session, signal } = scope;
      await scope.require({ permission: tool.name, patterns: ["*"] });
      const input = await withFoundFile(given, scope);
      signal.throwIfAborted();
      // Never cancelled: half an action in the books would be worse than a late one.
      const call = servers.call(tool.name, input, {
        directory,
        sessionID: session.id,
        signal,
        ask: async (question) =>
          (await questions.ask(session, [question], signal))?.[0]?.join(", "),
        said: () => said(session),
      });
      if (writers.has(tool.name)) call.finally(scope.endCommands).catch(() => {});
      return unlessStopped(call, signal, async () => {
        await wait(patience(), undefined, { ref: false });
        return { state: "error", error: unknownOutcome, output: unknownOutcome, metadata: {} };
      });
    },
  }));
}

/**
 * The call with the file that it is about as it was found: what is taken into the books can be read there.
 * Fields stand in `params`, or beside it where a model forgets that.
 */
async function withFoundFile(
  input: Record<string, unknown>,
  scope: ToolScope,
): Promise<Record<string, unknown>> {
  const found = { ...input };
  if (isRecord(input.params)) found.params = await withFoundFile(input.params, scope);
  if (typeof input.path !== "string") return found;
  const path = meantPath(scope.session.directory, input.path);
  if (isAbsolute(path)) found.path = (await scope.locate(path, "import")).path;
  return found;
}

const systemErrors: Record<string, string> = {
  ENOENT: "Ce fichier ou ce dossier n’existe pas.",
  ENOTDIR: "Ce chemin passe par un fichier qui n’est pas un dossier.",
  EISDIR: "Ce chemin est celui d’un dossier.",
  EACCES: "L’accès à ce fichier est refusé.",
  EPERM: "L’accès à ce fichier est refusé.",
  ENOSPC: "Le disque est plein.",
};

/** What went wrong, for the user and the model alike. */
export function toolFailure(error: unknown): string {
  if (!(error instanceof Error)) return "L’outil a échoué.";
  const known = "code" in error ? systemErrors[String(error.code)] : undefined;
  return known ?? (error.message || "L’outil a échoué.");
}
