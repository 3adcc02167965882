/*
 * Checks at run time what the settings files and the headers of agents' files hold, since both are
 * parsed from disk as unknown values. The declared types tie the schemas to `Config` and
 * `AgentDefinition`, so a field whose type differs from theirs doesn't compile.
 */
import { z } from "zod";
import type { Config } from "./client/records";
import type { AgentDefinition } from "./host";

const action = z.enum(["allow", "ask", "deny"]);
const model = z.object({ providerID: z.string(), modelID: z.string() });

/**
 * Keys that aren't named here are dropped, not refused, and so are gone once the parsed result is
 * stored again. `permission` has three depths: "ask", { bash: "deny" } or { bash: { "git *":
 * "allow" } }.
 */
export const configSchema: z.ZodType<Config> = z.object({
  model: z.union([z.string(), model]).optional(),
  permission: z
    .union([action, z.record(z.string(), z.union([action, z.record(z.string(), action)]))])
    .optional(),
  snapshot: z.boolean().optional(),
  plugin: z.array(z.string()).optional(),
  disabled_providers: z.array(z.string()).optional(),
  provider: z
    .record(
      z.string(),
      z.object({
        npm: z.literal("@ai-sdk/openai-compatible"),
        name: z.string(),
        env: z.array(z.string()).optional(),
        models: z.record(z.string(), z.object({ name: z.string() })),
        options: z.object({
          baseURL: z.url({ protocol: /^https?$/ }),
          headers: z.record(z.string(), z.string()).optional(),
        }),
      }),
    )
    .optional(),
  mcp: z
    .record(
      z.string(),
      z.object({ command: z.array(z.string()).min(1), enabled: z.boolean().optional() }),
    )
    .optional(),
});

/** The header of an agent's file; the file is named after the agent. */
export const agentSchema: z.ZodType<Omit<AgentDefinition, "name" | "prompt">> = z.object({
  mode: z.enum(["primary", "subagent", "all"]),
  description: z.string().optional(),
  hidden: z.boolean().optional(),
  color: z.string().optional(),
  model: model.optional(),
  variant: z.string().optional(),
  tools: z.array(z.string()).optional(),
});
