import type { AuthMethod, AuthPrompt } from "../../../../platform/agent-server/client";
import { isRecord } from "../../../foundation/values";

/** A sign-in that the agent server has begun; the user goes on in the browser. */
export interface Authorization {
  readonly url: string;
  /** Whether the user brings a code back, or the server notices the end by itself. */
  readonly method: "code" | "auto";
  readonly instructions: string;
}

/** How far the chosen method has come. */
export type SignIn =
  | { readonly state: "choosing" }
  | { readonly state: "key"; readonly index: number }
  | { readonly state: "prompt"; readonly index: number }
  | { readonly state: "pending"; readonly index: number }
  | { readonly state: "browser"; readonly index: number; readonly authorization: Authorization }
  | { readonly state: "failed"; readonly index: number; readonly error: string };

export type Answers = Readonly<Record<string, string>>;

/** A question that hangs on one nobody answered isn't asked. */
function applies({ when }: AuthPrompt, answers: Answers): boolean {
  if (!when) return true;
  const answer = answers[when.key];
  if (answer === undefined) return false;
  return when.op === "eq" ? answer === when.value : answer !== when.value;
}

export const nextPrompt = (prompts: readonly AuthPrompt[], from: number, answers: Answers) =>
  prompts.findIndex((prompt, index) => index >= from && applies(prompt, answers));

/** What a failed call says, however deep it says it. */
export function signInError(error: unknown, fallback: string): string {
  const found = (value: unknown): string | undefined => {
    if (typeof value === "string") return value || undefined;
    if (!isRecord(value) && !(value instanceof Error)) return undefined;
    const { data, error: inner, message, cause } = value as Record<string, unknown>;
    const told = isRecord(data) && typeof data.message === "string" ? data.message : "";
    const body = isRecord(cause) ? cause.body : undefined;
    return told || found(body) || found(inner) || (message ? String(message) : undefined);
  };
  return found(error) ?? fallback;
}

export const confirmationCode = (instructions: string) =>
  instructions.slice(instructions.lastIndexOf(":") + 1).trim();

export const isMaxPlan = (provider: string, method: AuthMethod | undefined) =>
  provider === "anthropic" && /max/i.test(method?.label ?? "");
