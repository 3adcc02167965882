import { isMcpError, type McpToolResult, mcpErrorText } from "../data/calls/answers";
import { plainReason } from "../data/plain-reason";
import { tellFailure } from "../forms/failure";
import { tellDone } from "../forms/tell-done";

/** What a step of a declaration says: that nothing was sent, or what only the user can check. */
interface Told {
  readonly message?: string;
  readonly to_check?: readonly string[];
  /** Under which it can be taken back. */
  readonly presentation?: { readonly _correlation_id?: string };
}

type Outcome =
  | {
      readonly done: true;
      readonly message: string | undefined;
      readonly toCheck: readonly string[];
      readonly correlationId: string | undefined;
    }
  | {
      readonly done: false;
      readonly refusal: string;
      readonly lacksWork: boolean;
      readonly advice?: string | undefined;
    };

export async function outcomeOf(step: Promise<McpToolResult<Told>>): Promise<Outcome> {
  try {
    const answer = await step;
    if (isMcpError(answer)) {
      const lacksWork = answer.code === "incomplete_books";
      const { advice } = answer;
      return { done: false, refusal: mcpErrorText(answer), lacksWork, advice };
    }
    return {
      done: true,
      message: answer.message,
      toCheck: answer.to_check ?? [],
      correlationId: answer.presentation?._correlation_id,
    };
  } catch (error) {
    return { done: false, refusal: plainReason(error), lacksWork: false };
  }
}

/** Waits until a declaration was prepared or filed and tells how that went; true when it went well. */
export async function tellDeclarationStep(
  step: Promise<McpToolResult<Told>>,
  title: string,
): Promise<boolean> {
  const outcome = await outcomeOf(step);
  if (outcome.done) {
    tellDone(title, outcome.toCheck.join("\n") || outcome.message);
  } else tellFailure(outcome.refusal);
  return outcome.done;
}
