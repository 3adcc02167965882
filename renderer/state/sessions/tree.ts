import type {
  PermissionRequest,
  QuestionRequest,
  Session,
} from "../../../platform/agent-server/client";
import { groupBy } from "../../foundation/values";

type Linked = Pick<Session, "id" | "parentID">;
type BySession<Request> = Readonly<Record<string, readonly Request[] | undefined>>;

/** The first request that waits in a session or below it; nearer sessions come first. */
export function sessionTreeRequest<Request>(
  sessions: readonly Linked[],
  requests: BySession<Request>,
  sessionID: string | undefined,
  accepts: (request: Request) => boolean = () => true,
): Request | undefined {
  if (!sessionID) return undefined;
  const children = groupBy(sessions, ({ parentID }) => parentID ?? "");
  const tree = new Set([sessionID]);
  // A set also yields what is added while it is walked.
  for (const id of tree) {
    const request = requests[id]?.find(accepts);
    if (request !== undefined) return request;
    for (const child of children.get(id) ?? []) tree.add(child.id);
  }
  return undefined;
}

export const sessionPermissionRequest = sessionTreeRequest<PermissionRequest>;
export const sessionQuestionRequest = sessionTreeRequest<QuestionRequest>;
