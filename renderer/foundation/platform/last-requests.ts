import type { Api } from "../../../bridge/api";
import { atPageEnd } from "../page-end";

let isEnding = false;
atPageEnd(() => {
  isEnding = true;
  setTimeout(() => {
    isEnding = false;
  });
});

/** Sends requests; those of a page's last moment go by the application, since the browser drops them. */
export const fetchUntilTheEnd =
  ({ sendLast }: Pick<Api, "sendLast">) =>
  async (input: RequestInfo | URL, init: RequestInit = {}): Promise<Response> => {
    const { method, headers, body } = init;
    if (!isEnding || input instanceof Request || method !== "POST" || typeof body !== "string") {
      return fetch(input, init);
    }
    const request = { url: String(input), headers: Object.fromEntries(new Headers(headers)), body };
    const answer = await sendLast(request);
    return new Response(answer.body, { status: answer.status });
  };
