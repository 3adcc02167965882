/** The prompts that this page is sending, by the ids of their messages. */
const underway = new Map<string, { readonly sessionID: string; readonly stop: AbortController }>();

/** Sends a prompt; as long as that takes, no window of the application believes it lost. */
export async function sendUnderway(
  { messageID, sessionID }: { messageID: string; sessionID: string },
  send: (signal: AbortSignal) => Promise<void>,
): Promise<void> {
  const stop = new AbortController();
  underway.set(messageID, { sessionID, stop });
  const sending = send(stop.signal).finally(() => underway.delete(messageID));
  // The browser lets go of it when the page dies.
  void navigator.locks.request(messageID, () => sending.catch(() => {}));
  return sending;
}

export async function isUnderway(messageID: string): Promise<boolean> {
  // Whoever noted it down begins to send it in the same breath.
  await Promise.resolve();
  if (underway.has(messageID)) return true;
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name }) => name === messageID);
}

/** What has not left for the agent server yet stays here. */
export function stopSending(sessionID: string): void {
  for (const sending of underway.values()) {
    if (sending.sessionID === sessionID) sending.stop.abort();
  }
}
