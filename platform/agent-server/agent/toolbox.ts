import { isAbsolute } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import type { ToolOutcome, ToolServers } from "../host";
import { unknownOutcome } from "../request-error";
import type { OfferedTool } from "./model-call";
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
  /** How long a stopped turn waits for an action that is under way, in milliseconds. */
  patience: () => number,
): Promise<RunnableTool[]> {
  const offered = await servers.tools(directory);
  return offered.map((tool) => ({
    ...tool,
    parallel: false,
    async run(input, scope) {
      const { session, signal } = scope;
      await scope.require({ permission: tool.name, patterns: ["*"] });
      // A file taken into the books can be read there.
      const path = fileOf(input);
      if (path !== undefined) await scope.locate(path, "import");
      signal.throwIfAborted();
      // Never cancelled: half an action in the books would be worse than a late one.
      const call = servers.call(tool.name, input, { directory, sessionID: session.id, signal });
      return unlessStopped(call, signal, async () => {
        await wait(patience(), undefined, { ref: false });
        return { state: "error", error: unknownOutcome, output: unknownOutcome, metadata: {} };
      });
    },
  }));
}

/** The file anywhere on this machine that a call is about. */
function fileOf(input: Record<string, unknown>): string | undefined {
  const given = z.object({ path: z.string() });
  const { path } = given.safeParse(input.params ?? input).data ?? {};
  return path !== undefined && isAbsolute(path) ? path : undefined;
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
