import { type Accessor, createComputed, createSignal, untrack } from "solid-js";
import type { ToolRefusal } from "../../../platform/accounting/records/refusals";
import { isMcpError, type McpToolResult, mcpErrorText } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { OpenBooks } from "../../data/open-books";
import { plainReason } from "../../data/plain-reason";
import { showToast } from "../../kit/toast/toast";

/** What a form goes by: it stays as it was read first, until `look` takes what stands there now. */
export function createSeen<Value>(read: Accessor<Value | undefined>) {
  const [seen, setSeen] = createSignal<Value>();
  const look = () => setSeen(() => untrack(read));
  createComputed(() => {
    if (read() !== undefined && untrack(seen) === undefined) look();
  });
  return [seen, look, setSeen] as const;
}

/** What is behind an unknown outcome: here it may be tried again. */
const lost = (error: unknown): ToolRefusal => ({
  status: "ERROR",
  error: plainReason(error instanceof Error && error.cause ? error.cause : error),
  code: "unknown_outcome",
});

interface Form {
  /** Others were quicker: it has to show what they did. */
  readonly onOutdated: () => void;
  readonly leave: () => void;
}

/**
 * Changes what settles a piece or a movement, once. The call names what the form has seen, and the books
 * refuse it when that has changed: so it may be sent again when its answer was lost. Fails with the reason.
 */
export function createSettling({ onOutdated, leave }: Form) {
  const database = useDatabase();
  let isUnsure = false;
  return async <Told extends object>(
    change: (books: OpenBooks) => Promise<McpToolResult<Told>>,
  ): Promise<Told | undefined> => {
    const send = () =>
      database
        .runMutation({ key: ["mutation"], leavesPlan: true, run: () => change(database) })
        .catch(lost);
    const isLost = (answer: McpToolResult<Told>) =>
      isMcpError(answer) && answer.code === "unknown_outcome";
    let answer = await send();
    if (isLost(answer)) {
      isUnsure = true;
      answer = await send();
    }
    if (!isMcpError(answer)) return answer;
    const reason = plainReason(mcpErrorText(answer));
    if (answer.code === "outdated" && isUnsure) {
      showToast({ title: "Rapprochement à vérifier", description: reason });
      leave();
      return undefined;
    }
    isUnsure = isLost(answer);
    if (answer.code === "outdated") onOutdated();
    throw new Error(reason);
  };
}
