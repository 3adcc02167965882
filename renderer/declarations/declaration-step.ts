import { isMcpError, type McpToolResult, mcpErrorText } from "../data/calls/answers";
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
    if (isMcpError(answer)) {
      refuse(mcpErrorText(answer));
      return false;
    }
    showToast({ variant: "success", title: done });
    return true;
  } catch (error) {
    refuse(String(error));
    return false;
  }
}
