import type { LastRequest } from "../../bridge/shell";

const LIMIT = 5_000;

const underWay = new Set<Promise<unknown>>();

/** The browser drops what a page sends as it ends, so this process sends it. */
export function sendLast({ url, headers, body }: LastRequest) {
  const signal = AbortSignal.timeout(LIMIT);
  const answer = fetch(url, { method: "POST", headers, body, signal }).then(async (response) => ({
    status: response.status,
    body: await response.text(),
  }));
  underWay.add(answer);
  const forget = () => void underWay.delete(answer);
  answer.then(forget, forget);
  return answer;
}

/** Books and servers stay open until then. */
export const lastRequestsSent = () => Promise.allSettled(underWay);
