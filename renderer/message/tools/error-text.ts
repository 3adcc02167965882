import { capitalise } from "../../foundation/values";

interface FailedCall {
  /** The whole text, as it is copied. */
  readonly text: string;
  /** What failed, where the text says so before a colon. */
  readonly cause: string | undefined;
  readonly body: string;
}

/** Takes apart what a failed call said of itself: "Error: read File not found: /a.txt". */
export function readError(tool: string, error: string): FailedCall {
  const text = error.replace(/^Error:\s*/, "").trim();
  const tail = text.startsWith(`${tool} `) ? text.slice(tool.length + 1) : text;
  const [first = "", ...others] = tail.split(": ");
  const cause = others.length > 0 && first.trim() ? capitalise(first.trim()) : undefined;
  return { text, cause, body: others.join(": ").trim() || text };
}
