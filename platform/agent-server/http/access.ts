import { createHash, timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { RequestError } from "../request-error";

export interface AccessRules {
  readonly hostname: string;
  readonly username: string;
  /** Absent or empty: nobody is asked for one. */
  readonly password?: string;
  /** Origins of the pages that may call. */
  readonly cors: readonly string[];
}

const loopback = /^(127\.0\.0\.1|localhost|\[?::1\]?)$/;

/**
 * A page of any website can send requests to this machine, under a name of its own that leads here
 * too. Only our pages and programs get further than this.
 */
export function checkCaller(request: IncomingMessage, rules: AccessRules): void {
  if (loopback.test(rules.hostname) && !isLocalName(request.headers.host)) {
    throw new RequestError("ForbiddenError", "Ce nom de serveur n’est pas servi.");
  }
  const { origin } = request.headers;
  if (origin !== undefined && !rules.cors.includes(origin)) {
    throw new RequestError("ForbiddenError", "Cette page n’a pas accès au serveur.");
  }
}

export function checkPassword(request: IncomingMessage, rules: AccessRules): void {
  if (!rules.password) return;
  const [, given = ""] = /^basic +(.*)$/i.exec(request.headers.authorization ?? "") ?? [];
  const credentials = Buffer.from(given, "base64");
  const expected = digest(`${rules.username}:${rules.password}`);
  // Browsers write accents in Latin-1, programs in UTF-8.
  const matches = (["latin1", "utf8"] as const).map((encoding) =>
    timingSafeEqual(digest(credentials.toString(encoding)), expected),
  );
  if (!matches.includes(true)) {
    throw new RequestError("UnauthorizedError", "Le mot de passe du serveur est incorrect.");
  }
}

/** Sent with every answer to a page, errors included: without them it could not read any. */
export function crossOriginHeaders(
  request: IncomingMessage,
  { cors }: AccessRules,
): Record<string, string> {
  const { origin } = request.headers;
  if (origin === undefined || !cors.includes(origin)) return {};
  return {
    "Access-Control-Allow-Origin": origin,
    "Access-Control-Expose-Headers": "x-next-cursor",
    Vary: "Origin",
  };
}

export function preflightHeaders(request: IncomingMessage): Record<string, string> {
  return {
    "Access-Control-Allow-Methods": "GET, POST",
    "Access-Control-Allow-Headers":
      "Authorization, Content-Type, accept, Last-Event-ID, x-ferrolin-directory, x-tolvo-session-id",
    "Access-Control-Max-Age": "7200",
    ...(request.headers["access-control-request-private-network"] && {
      "Access-Control-Allow-Private-Network": "true",
    }),
  };
}

function isLocalName(host = ""): boolean {
  const name = host.replace(/:\d*$/, "").toLowerCase();
  return loopback.test(name) || name.endsWith(".localhost");
}

function digest(text: string): Buffer {
  return createHash("sha256").update(text).digest();
}
