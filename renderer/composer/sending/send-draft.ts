import { batch } from "solid-js";
import type { FerrolinClient, ModelRef, UserMessage } from "../../../platform/agent-server/client";
import type { PromptContextItem } from "../../state/prompt/context-items";
import type { Prompt } from "../../state/prompt/parts";
import { isTransientError, retry } from "../../sync/requests/retry";
import type { DirectorySync } from "../../sync/sessions/directory-sync";
import { buildRequestParts } from "../request/request-parts";

/** A prompt with all that the agent has to know of it. */
export interface FollowupDraft {
  readonly sessionID: string;
  readonly sessionDirectory: string;
  readonly prompt: Prompt;
  readonly context: readonly PromptContextItem[];
  readonly agent: string;
  readonly model: ModelRef;
  readonly variant?: string | undefined;
}

interface SendInput {
  readonly client: FerrolinClient<true>;
  readonly sync: DirectorySync;
  readonly draft: FollowupDraft;
  readonly messageID: string;
  /** What the server must know first. */
  readonly before?: () => Promise<void>;
  readonly signal: AbortSignal;
}

/** An agent server that died is back within seconds. */
export const outage = { attempts: 10, maxDelay: 2_000 };

function untilStopped(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    signal.addEventListener("abort", () => reject(signal.reason), { once: true });
  });
}

/**
 * Shows the message at once and hands it to the agent server. A lost connection leaves open whether it
 * arrived: the server runs one message id once, so it is simply sent again.
 */
export async function sendFollowupDraft(input: SendInput): Promise<void> {
  const { client, sync, draft, messageID, before, signal } = input;
  const { sessionID, agent, model, variant } = draft;
  const { requestParts, optimisticParts } = buildRequestParts({ ...draft, messageID });
  const message: UserMessage = {
    id: messageID,
    sessionID,
    role: "user",
    time: { created: Date.now() },
    agent,
    model: { ...model, ...(variant && { variant }) },
  };
  const wasIdle = !sync.data.session_working(sessionID);
  const setIdle = (idle: boolean) => {
    if (wasIdle) sync.set("session_status", sessionID, { type: idle ? "idle" : "busy" });
  };

  batch(() => {
    setIdle(false);
    sync.session.optimistic.add({ sessionID, message, parts: optimisticParts });
  });
  try {
    const stopped = untilStopped(signal);
    stopped.catch(() => {});
    const send = async () => {
      signal.throwIfAborted();
      if (before) await Promise.race([before(), stopped]);
      const choice = { agent, model, ...(variant && { variant }) };
      await client.session.promptAsync({ sessionID, messageID, ...choice, parts: requestParts });
    };
    await retry(send, {
      ...outage,
      retryIf: (error) => !signal.aborted && isTransientError(error),
    });
  } catch (error) {
    batch(() => {
      setIdle(true);
      sync.session.optimistic.remove({ sessionID, messageID });
    });
    throw error;
  }
}
