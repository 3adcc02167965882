import { isTolvoMcpError, type McpToolResult, mcpErrorText } from "../data/calls/answers";
import { showToast } from "../kit/toast/toast";

/** Waits until a declaration was prepared or filed and tells how that went; true when it went well. */
export async function tellDeclarationStep(
  step: Promise<McpToolResult>,
  done: string,
): Promise<boolean> {
  const refuse = (description: string) =>
    showToast({ variant: "error", title: "Erreur", description });
  try {
    const answer = await step;
    const isRefused = isTolvoMcpError(answer);
    if (isRefused) refuse(mcpErrorText(answer, "Action refusée"));
    else showToast({ variant: "success", title: done });
    return !isRefused;
  } catch (error) {
    refuse(String(error));
    return false;
  }
}
