import { isMcpError, type McpToolResult, mcpErrorText } from "../data/calls/answers";
import { plainReason } from "../data/plain-reason";
import { tellFailure } from "../forms/failure";
import { listen } from "../foundation/window-events";
import { showToast, toaster } from "../kit/toast/toast";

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
  | { readonly done: false; readonly refusal: string; readonly lacksWork: boolean };

export async function outcomeOf(step: Promise<McpToolResult<Told>>): Promise<Outcome> {
  try {
    const answer = await step;
    if (isMcpError(answer)) {
      const lacksWork = answer.code === "incomplete_books";
      return { done: false, refusal: mcpErrorText(answer), lacksWork };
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

/** The notice of the last step: what one offers to take back, the next one may have built on. */
let told: number | undefined;
function endTold() {
  if (told !== undefined) toaster.dismiss(told);
  told = undefined;
}
// In another company it would mislead, and nothing could be taken back.
listen("tolvo-company-scope-changed", endTold);

/** Long enough to read what goes with it, or to take back what was clicked too soon. */
export function tellDone(title: string, description?: string, takeBack?: () => void) {
  endTold();
  told = showToast({
    ...{ variant: "success", title, description, duration: 12_000 },
    ...(takeBack && { actions: [{ label: "Annuler", onClick: takeBack }] }),
  });
}
