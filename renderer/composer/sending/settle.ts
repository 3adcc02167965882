import { useParams } from "@solidjs/router";
import { createEffect } from "solid-js";
import type { Message } from "../../../platform/agent-server/client";
import { usePrompt } from "../../state/prompt/context";
import { contextItemKey } from "../../state/prompt/context-items";
import type { PromptSession, SentPrompt } from "../../state/prompt/draft";
import { isPromptEqual } from "../../state/prompt/parts";
import { useSync } from "../../sync/bundles/contexts";
import { Identifier } from "../../sync/records/identifier";
import { isUnderway } from "./underway";

const commentKeys = ({ comments }: SentPrompt) => comments.map(contextItemKey).sort().join("\n");

const isSame = (a: SentPrompt, b: SentPrompt) =>
  isPromptEqual(a.prompt, b.prompt) && commentKeys(a) === commentKeys(b);

/**
 * The id to send a prompt under. One that was given back may have arrived all the same: under its first
 * id it runs once, unless the conversation went on without it.
 */
export function messageIDFor(
  draft: PromptSession,
  prompt: SentPrompt,
  messages: readonly Message[] = [],
): string {
  const returned = Object.entries(draft.sent.list()).filter(([, sent]) => sent?.isBack);
  const [earlier] = returned.find(([, sent]) => sent && isSame(sent, prompt)) ?? [];
  for (const [messageID] of returned) draft.sent.forget(messageID);
  const newest = messages.at(-1)?.id;
  return earlier && (newest ?? "") <= earlier ? earlier : Identifier.after("message", newest);
}

/**
 * A window that ended while it sent a prompt, or a connection that broke, leaves open whether it arrived.
 * The conversation tells: what it lacks goes back into the field, what it has leaves it.
 */
export function settleSentPrompts(): void {
  const prompt = usePrompt();
  const sync = useSync();
  const params = useParams<{ dir: string; id?: string }>();

  async function settle(sessionID: string, draft: PromptSession, messageID: string) {
    if (await isUnderway(messageID)) return;
    const sent = draft.sent.list()[messageID];
    if (!sent) return;
    const messages = sync.data.message[sessionID] ?? [];
    const isListed = messages.some(({ id }) => id === messageID);
    // The first ones may not be loaded: a conversation that went on that far had the prompt.
    const isEarlier = sync.session.history.more(sessionID) && messageID < (messages[0]?.id ?? "");
    if (isListed || isEarlier) draft.sent.forget(messageID);
    else if (!sent.isBack) draft.sent.takeBack(messageID);
    if (isListed && sent.isBack) draft.leave(sent);
  }

  createEffect(() => {
    const { dir, id } = params;
    const draft = prompt.at({ dir, id });
    const sent = Object.keys(draft.sent.list());
    if (!id || sent.length === 0 || !draft.ready() || !sync.data.message[id]) return;
    for (const messageID of sent) void settle(id, draft, messageID);
  });
}
