import { z } from "zod";

/**
 * What the providers' libraries throw, known by its shape so that they need not be loaded. A failure
 * in the middle of an answer is the provider's own record, with a type or a code but no status.
 */
export const thrown = z.object({
  name: z.string().optional().catch(undefined),
  message: z.string().catch(""),
  statusCode: z.number().optional().catch(undefined),
  requestBodyValues: z.unknown().optional(),
  responseHeaders: z.record(z.string(), z.string()).optional().catch(undefined),
  responseBody: z.string().optional().catch(undefined),
  type: z.string().optional().catch(undefined),
  code: z.unknown().optional(),
  cause: z.object({ code: z.string() }).optional().catch(undefined),
});
export type Thrown = z.infer<typeof thrown>;

/** The conversation no longer fits into the model's window. */
export function isTooLong(error: unknown): boolean {
  const { message, responseBody = "", code } = thrown.safeParse(error).data ?? {};
  return /context.(length|window|size)|maximum (context|model length)|prompt is too long|token count.+exceeds/i.test(
    `${message} ${responseBody} ${code}`,
  );
}
