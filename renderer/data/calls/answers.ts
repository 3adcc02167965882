import type { ToolRefusal } from "../../../platform/accounting/records/refusals";

/** The answer of one tool call: what the tool tells, or why it refused. */
export type McpToolResult<Told = object> = (Told & { readonly status: "OK" }) | ToolRefusal;

export const isMcpError = (answer: McpToolResult): answer is ToolRefusal =>
  answer.status === "ERROR";

/** For people: `error` alone may be a code. */
export const mcpErrorText = ({ message, error }: ToolRefusal): string => message ?? error;

/** What the tool told; a refusal is thrown. */
export function answerOrThrow<Told extends object>(answer: McpToolResult<Told>): Told {
  if (isMcpError(answer)) throw new Error(mcpErrorText(answer));
  return answer;
}

/** What is left to look at after a change, as the tool says it. */
export const remarksOf = (answer: object): string | undefined => {
  const told: unknown = "to_check" in answer ? answer.to_check : undefined;
  return Array.isArray(told) ? told.join(" ") : undefined;
};
