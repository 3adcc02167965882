import { type Fields, isRecord } from "../../foundation/values";

/** The answer of one tool call: what the tool tells, or why it refused. */
export interface McpToolResult extends Fields {
  readonly status?: unknown;
  readonly error?: unknown;
  readonly message?: unknown;
  /** Wraps the rest, where a tool does so. */
  readonly output?: unknown;
}

const refuses = (status: unknown) => status === "ERROR" || status === "error";
const given = (value: unknown) => value !== undefined && value !== null;

export const mcpPayload = (answer: McpToolResult): McpToolResult =>
  isRecord(answer.output) ? answer.output : answer;

export function isMcpError(answer: McpToolResult): boolean {
  const payload = mcpPayload(answer);
  return refuses(payload.status ?? answer.status) || Boolean(payload.error ?? answer.error);
}

export function mcpErrorText(answer: McpToolResult, fallback: string): string {
  const payload = mcpPayload(answer);
  return String(payload.error ?? answer.error ?? payload.message ?? answer.message ?? fallback);
}

export function mcpValidationErrors(answer: McpToolResult): readonly unknown[] | undefined {
  const { validation_errors } = mcpPayload(answer);
  return Array.isArray(validation_errors) ? validation_errors : undefined;
}

export const isTolvoMcpError = (answer: McpToolResult) =>
  refuses(answer.status) || given(answer.error);

export function throwTolvoMcpError(answer: McpToolResult, fallback: string): never {
  throw new Error(String(answer.error ?? answer.message ?? fallback));
}

/** What the plain reads take for a failure. */
export function refuseFailedRead(answer: McpToolResult, fallback: string): void {
  if (answer.status === "ERROR") throwTolvoMcpError(answer, fallback);
}
