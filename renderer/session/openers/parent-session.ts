import { useNavigate } from "@solidjs/router";
import { createEffect, on } from "solid-js";
import { base64Encode } from "../../foundation/base64";
import { isRecord, readJson } from "../../foundation/values";
import { useSDK } from "../../sync/bundles/contexts";
import type { ShownSession } from "../shown-session";

/** Something to show, asked for in a sub-agent's session and done in that of its parent. */
export type ParentSessionAction =
  | { readonly type: "tab"; readonly tab: string }
  | { readonly type: "review"; readonly target: string }
  | { readonly type: "document"; readonly docID: string; readonly section?: string }
  | {
      readonly type: "declarations";
      readonly periodId: string | null;
      readonly formCode: string | null;
    }
  | { readonly type: "workflow-period"; readonly periodId: string | null };

/** Written before the route changes, read by the page that the route then shows. */
const PENDING_PARENT_SESSION_ACTION_KEY = "tolvo.pendingParentSessionAction";
const PENDING_REVIEW_TARGET_KEY = "tolvo.pendingReviewTarget";

/** False where there is no parent: the page then does it itself. */
export type HandToParent = (action: ParentSessionAction) => boolean;

export function createParentSession(shown: ShownSession): HandToParent {
  const { directory } = useSDK();
  const navigate = useNavigate();

  return (action) => {
    const sessionID = shown.parentID();
    if (!sessionID) return false;
    const pending = JSON.stringify({ directory, sessionID, action });
    sessionStorage.setItem(PENDING_PARENT_SESSION_ACTION_KEY, pending);
    navigate(`/${shown.dir() || base64Encode(directory)}/session/${sessionID}`);
    return true;
  };
}

/** What was left under the key for this page; it is taken away, and so done once. */
function takePending(key: string, place: { directory: string; sessionID: string }) {
  const text = sessionStorage.getItem(key);
  if (!text) return undefined;
  const pending = readJson(text);
  if (isRecord(pending)) {
    const { directory = place.directory, sessionID = place.sessionID } = pending;
    if (directory !== place.directory || sessionID !== place.sessionID) return undefined;
    if (!pending.action && !pending.target) return undefined;
  }
  sessionStorage.removeItem(key);
  return isRecord(pending) ? pending : undefined;
}

/** Does what other pages asked of this session before they led here. */
export function takePendingRequests(
  shown: ShownSession,
  perform: {
    readonly action: (action: ParentSessionAction) => void;
    readonly review: (target: string) => void;
  },
): void {
  const { directory } = useSDK();
  createEffect(
    on(shown.id, (sessionID) => {
      if (!sessionID) return;
      const place = { directory, sessionID };
      const target = takePending(PENDING_REVIEW_TARGET_KEY, place)?.target;
      const action = takePending(PENDING_PARENT_SESSION_ACTION_KEY, place)?.action;
      // After all that the change of session resets.
      queueMicrotask(() => {
        if (typeof target === "string") perform.review(target);
        if (isRecord(action)) perform.action(action as ParentSessionAction);
      });
    }),
  );
}
