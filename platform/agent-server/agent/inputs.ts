/*
 * Holds the zod schemas for the arguments of requests, and the function that applies them. `check`
 * takes unknown data and either returns it parsed or throws a `RequestError`. `InputOf` derives
 * its types from the same schemas, so changing a schema changes the type its users see.
 */
import { z } from "zod";
import type { PromptPart } from "../client/records";
import { RequestError } from "../request-error";

/**
 * `id("prt")` takes `prt_1a` but refuses `prt_`, `msg_1a` and `prt_1-a`, since the pattern must
 * match from start to end.
 */
const id = (prefix: string) => z.string().regex(new RegExp(`^${prefix}_\\w+$`));
const range = z.object({ value: z.string(), start: z.number(), end: z.number() });
const partID = { id: id("prt").optional() };

const part = z.discriminatedUnion("type", [
  z.object({
    ...partID,
    type: z.literal("text"),
    text: z.string(),
    synthetic: z.boolean().optional(),
    ignored: z.boolean().optional(),
    metadata: z.record(z.string(), z.unknown()).optional(),
  }),
  z.object({
    ...partID,
    type: z.literal("file"),
    mime: z.string(),
    url: z.string().regex(/^(data:|file:\/\/)/),
    filename: z.string().optional(),
    source: z.object({ type: z.literal("file"), path: z.string(), text: range }).optional(),
  }),
  z.object({
    ...partID,
    type: z.literal("agent"),
    name: z.string(),
    source: range.optional(),
  }),
]) satisfies z.ZodType<PromptPart>;

const sessionID = z.string();
const model = z.object({ providerID: z.string(), modelID: z.string() });

/**
 * A prompt needs at least one part. A shell command is trimmed before its length is checked, so
 * one made of spaces is refused.
 */
export const inputs = {
  session: z.object({ sessionID }),
  prompt: z.object({
    sessionID,
    messageID: id("msg").optional(),
    agent: z.string().optional(),
    model: model.optional(),
    variant: z.string().optional(),
    parts: z.array(part).min(1),
  }),
  shell: z.object({
    sessionID,
    agent: z.string().optional(),
    model: model.optional(),
    command: z.string().trim().min(1),
  }),
  summarize: z.object({ sessionID, ...model.shape }),
  message: z.object({ sessionID, messageID: z.string() }),
  permission: z.object({
    sessionID,
    permissionID: z.string(),
    response: z.enum(["once", "always", "reject"]),
  }),
  reply: z.object({ requestID: z.string(), answers: z.array(z.array(z.string())) }),
  reject: z.object({ requestID: z.string() }),
};

export type InputOf<Name extends keyof typeof inputs> = z.infer<(typeof inputs)[Name]>;

export function check<Schema extends z.ZodType>(schema: Schema, args: unknown): z.infer<Schema> {
  const checked = schema.safeParse(args);
  if (checked.success) return checked.data;
  // Only the first issue is told, by its path, such as `parts.0.url`. The path is empty when the
  // arguments as a whole have the wrong type, hence "corps".
  const [issue] = checked.error.issues;
  throw new RequestError(
    "BadRequestError",
    `Demande mal formée (${issue?.path.join(".") || "corps"}).`,
  );
}
