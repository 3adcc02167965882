/*
 * Builds, for one folder, a function that reduces a session to a single mark or to none. The first
 * check that holds wins: a permission to grant, a question, work under way, an unseen error, then
 * anything else unseen.
 */
import type { Session } from "../../../../platform/agent-server/client";
import { useNotification } from "../../../state/notifications/context";
import { usePermission } from "../../../state/permissions/context";
import { messageAgentColor } from "../../../state/sessions/appearance";
import { sessionQuestionRequest, sessionTreeRequest } from "../../../state/sessions/tree";
import type { DirectoryReader } from "../../../sync/stores/directory-store";

export type SessionMark =
  | { readonly kind: "working"; readonly tint: string | undefined }
  | { readonly kind: "permission" | "question" | "failed" | "unread" };

/** What a session has to tell from outside: the one thing that matters most now. */
export function createSessionMarks(folder: DirectoryReader) {
  const notification = useNotification();
  const permission = usePermission();

  // Requests that get an automatic response are left out, since nobody has to act on them.
  const waits = ({ id, directory }: Session) =>
    sessionTreeRequest(
      folder.session,
      folder.permission,
      id,
      (request) => !permission.autoResponds(request, directory),
    ) !== undefined;

  function works({ id }: Session): boolean {
    const status = folder.session_status[id];
    if (status && status.type !== "idle") return true;
    const last = folder.message[id]?.findLast((message) => message.role === "assistant");
    // An answer without a numeric completion time counts as work even if the status is idle or
    // absent. Without any assistant message, the role check fails and the session counts as
    // resting.
    return last?.role === "assistant" && typeof last.time.completed !== "number";
  }

  return (session: Session): SessionMark | undefined => {
    if (waits(session)) return { kind: "permission" };
    if (sessionQuestionRequest(folder.session, folder.question, session.id)) {
      return { kind: "question" };
    }
    if (works(session)) {
      return { kind: "working", tint: messageAgentColor(folder.message[session.id], folder.agent) };
    }
    // Asked before the count, or a session with an unseen error could show as merely unread.
    if (notification.session.unseenHasError(session.id)) return { kind: "failed" };
    return notification.session.unseenCount(session.id) > 0 ? { kind: "unread" } : undefined;
  };
}
