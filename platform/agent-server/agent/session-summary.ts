/*
 * Keeps the figures of a session up to date as its files change. After a step that changed files,
 * the request is saved with its own diffs, the diff of the given entries is published, and the
 * session gets new totals with the new file count.
 */
import type { Session, SessionSummary, UserMessage } from "../client/records";
import { totalsOf } from "../client/totals";
import type { AgentHost, Conversations } from "../host";
import { changedFiles } from "./changed-files";
import type { Entry } from "./conversation";

/**
 * The totals are counted anew from all messages; the file count is taken over from the stored
 * summary unless the caller passes a newer one.
 */
export function summaryOf(
  conversations: Conversations,
  { id, summary }: Session,
  files = summary?.files ?? 0,
): SessionSummary {
  const entries = conversations.messages(id);
  const totals = totalsOf(entries.map(({ info }) => info));
  return { files, ...totals };
}

/** After a step of the agent's: pages count the files that it changed. */
export function tellChanges(
  host: AgentHost,
  session: Session,
  request: UserMessage,
  entries: readonly Entry[],
): void {
  // The last entry alone decides, so a step without changes saves and publishes nothing.
  if (changedFiles(entries.slice(-1)).length === 0) return;
  const files = tellFiles(host, session, request, entries);
  const summary = summaryOf(host.conversations, session, files);
  host.conversations.updateSession(session.id, { summary });
}

/** Pages list the files that a question led to change. */
function tellFiles(
  { conversations, publish }: AgentHost,
  { id: sessionID, directory }: Session,
  request: UserMessage,
  entries: readonly Entry[],
): number {
  // Answers point to their request by parentID. If an earlier question changed one file and this
  // one two others, the request lists two and the returned count is three.
  const own = entries.filter(({ info }) => "parentID" in info && info.parentID === request.id);
  conversations.saveMessage({ ...request, summary: { diffs: changedFiles(own) } });
  const diff = changedFiles(entries);
  publish({ directory, payload: { type: "session.diff", properties: { sessionID, diff } } });
  return diff.length;
}
