import type { Protocol } from "devtools-protocol";
import { PAGE_ORIGIN } from "./messages";
import type { PageAnswer } from "./page-files";

const LIMIT = 30_000;

/** Set by the connection itself, and wrong once the body is unpacked. */
const connectionHeaders = ["content-encoding", "content-length", "transfer-encoding", "connection"];

/**
 * Carries a page's request out from here, for servers that do not let pages call them, and answers
 * the page as if the server had named its origin.
 */
export async function relayRequest(request: Protocol.Network.Request): Promise<PageAnswer> {
  const asked = header(request.headers, "access-control-request-headers");
  const permission = {
    "access-control-allow-origin": PAGE_ORIGIN,
    "access-control-allow-headers": asked ?? Object.keys(request.headers).join(", "),
  };
  if (request.method === "OPTIONS") {
    return { status: 204, headers: permission, body: new Uint8Array() };
  }
  try {
    const response = await fetch(request.url, {
      method: request.method,
      headers: withoutPageTraces(request.headers),
      body: request.postData ?? null,
      signal: AbortSignal.timeout(LIMIT),
    });
    const headers = Object.fromEntries(response.headers);
    for (const name of connectionHeaders) delete headers[name];
    const body = new Uint8Array(await response.arrayBuffer());
    return { status: response.status, headers: { ...headers, ...permission }, body };
  } catch {
    const headers = { ...permission, "content-type": "text/plain" };
    return { status: 502, headers, body: Buffer.from("Bad gateway") };
  }
}

function header(headers: Protocol.Network.Headers, wanted: string): string | undefined {
  return Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1];
}

function withoutPageTraces(headers: Protocol.Network.Headers): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => !/^(origin|referer|sec-.*)$/i.test(name)),
  );
}
