/*
 * Reads the window's address into a typed route and derives from it the key for session state.
 * Both steps are pure functions, so the key can be recomputed whenever the address changes.
 * Whatever doesn't fit a known form becomes the home route, which has no key.
 */
import { decode64 } from "../../foundation/base64";
import { SessionRouteKey, SessionStateKey } from "../../foundation/storage/keys";

/** What the window's address shows. */
export type AppRoute =
  | { readonly type: "home" }
  | { readonly type: "draft"; readonly draftID: string }
  | {
      readonly type: "session";
      readonly dir: string;
      readonly dirBase64: string;
      readonly sessionId: string;
    }
  | { readonly type: "dir-new-sesssion"; readonly dir: string; readonly dirBase64: string };

export function currentRoute(pathname: string, search: string): AppRoute {
  // Dropping empty parts makes leading and trailing slashes harmless: /YQ/session/ gives YQ and
  // session, hence a new-session view.
  const [first, second, sessionId] = pathname.split("/").filter(Boolean);
  if (first === "new-session") {
    const draftID = new URLSearchParams(search).get("draftId");
    return draftID ? { type: "draft", draftID } : { type: "home" };
  }
  const dir = decode64(first);
  if (!first || !dir || second !== "session") return { type: "home" };
  return sessionId
    ? { type: "session", dir, dirBase64: first, sessionId }
    : { type: "dir-new-sesssion", dir, dirBase64: first };
}

export function tolvoSessionStateKeyFromRoute(route: AppRoute, scope: string): string | undefined {
  if (route.type !== "session" && route.type !== "dir-new-sesssion") return undefined;
  const sessionID = route.type === "session" ? route.sessionId : undefined;
  // Uses the encoded segment, not the decoded folder. Without a session id the result is the key
  // of the folder itself.
  return SessionStateKey.from(scope, SessionRouteKey.fromRoute(route.dirBase64, sessionID));
}
