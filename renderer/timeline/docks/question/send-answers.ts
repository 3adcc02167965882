/*
 * Sends the reply to one question request or its rejection, and turns the outcome into a boolean,
 * so that callers need no catch. Both go through send, which lets one call run at a time.
 */
import { createSignal } from "solid-js";
import { tellFailure } from "../../../forms/failure";
import { useLanguage } from "../../../foundation/language/context";
import { useSDK } from "../../../sync/bundles/contexts";
import { errorMessage } from "../../../sync/requests/server-error";

const PATIENCE_MS = 8_000;
const NO_ANSWER =
  "Le Local Server n'a pas répondu. La question reste disponible, vous pouvez réessayer.";

/** Answers a request, or puts it aside; a failure is told, and can be tried again. */
export function createQuestionReply(requestID: string, onSubmit?: () => void) {
  const { client } = useSDK();
  const { t } = useLanguage();
  const [isSending, setSending] = createSignal(false);

  /** Whether the server has taken it. */
  async function send(call: (signal: AbortSignal) => Promise<unknown>): Promise<boolean> {
    if (isSending()) return false;
    const signal = AbortSignal.timeout(PATIENCE_MS);
    setSending(true);
    // Runs before the server has answered, so also for an attempt that then fails, and again when
    // it is repeated.
    onSubmit?.();
    try {
      await call(signal);
      return true;
    } catch (error) {
      // An aborted signal means that the time ran out; other errors bring their own words.
      const description = signal.aborted ? NO_ANSWER : errorMessage(error, String(error), t);
      tellFailure(description, t("common.requestFailed"));
      return false;
    } finally {
      setSending(false);
    }
  }

  return {
    isSending,
    reply: (answers: string[][]) =>
      send((signal) => client.question.reply({ requestID, answers }, { signal })),
    reject: () => send((signal) => client.question.reject({ requestID }, { signal })),
  };
}
