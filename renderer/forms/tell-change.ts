import { isMcpError, type McpToolResult, mcpErrorText } from "../data/calls/answers";
import type { OpenBooks } from "../data/open-books";
import { plainReason } from "../data/plain-reason";
import { listen } from "../foundation/window-events";
import { createRefusals } from "./refusals";

/** Of changes: over once one is made, or another company shown. */
export const refusals = createRefusals();

listen("tolvo-company-scope-changed", () => refusals.set([]));

/**
 * Carries out one change of the books and tells a refusal, `refused` above its reason. Gives the answer of
 * a change that was made, once screens have read what it touched.
 */
export async function tellChange<Told extends object>(
  books: OpenBooks | undefined,
  change: (books: OpenBooks) => Promise<McpToolResult<Told>>,
  refused?: string,
): Promise<Told | undefined> {
  if (!books) return undefined;
  try {
    const answer = await books.runMutation({
      key: ["mutation"],
      // It may leave a period with nothing to do, or close it.
      invalidate: [["work-contexts"]],
      run: () => change(books),
    });
    if (!isMcpError(answer)) {
      refusals.set([]);
      return answer;
    }
    refusals.add(plainReason(mcpErrorText(answer)), refused);
  } catch (error) {
    refusals.add(plainReason(error));
  }
  return undefined;
}
