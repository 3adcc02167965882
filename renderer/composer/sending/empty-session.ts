import { useParams } from "@solidjs/router";
import { base64Encode } from "../../foundation/base64";
import { usePrompt } from "../../state/prompt/context";
import { useSDK } from "../../sync/bundles/contexts";

const KEY = "tolvo.newSessionAt";

/** When the page before this one began its last session. */
let before = Number(globalThis.sessionStorage?.getItem(KEY) ?? Number.NaN);

export const noteNewSession = () => sessionStorage.setItem(KEY, String(Date.now()));

/**
 * A page that ends between making a session and sending the first prompt leaves it empty: the prompt
 * is still in the field where it was written, and goes into another one.
 */
export function removeEmptySession(): void {
  const { client, directory } = useSDK();
  const prompt = usePrompt();
  const params = useParams<{ id?: string }>();
  const since = before;
  before = Number.NaN;
  sessionStorage.removeItem(KEY);

  async function remove() {
    const { data: sessions } = await client.session.list({ roots: true, limit: 5 });
    const latest = sessions.findLast(({ time }) => time.created >= since);
    if (!latest || latest.id === params.id) return;
    const draft = prompt.at({ dir: base64Encode(directory), id: latest.id });
    await draft.ready.promise;
    // Underway already: it comes back to the field of that session.
    if (draft.dirty() || Object.values(draft.sent.list()).some(Boolean)) return;
    const { data: messages } = await client.session.messages({ sessionID: latest.id, limit: 1 });
    if (messages.length === 0) await client.session.delete({ sessionID: latest.id });
  }
  if (since) void remove().catch(() => {});
}
