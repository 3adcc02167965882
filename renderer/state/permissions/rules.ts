import type { Session } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { isRecord, recordOf } from "../../foundation/values";

/** The user's switches. An absent one has no say; false is an explicit no. */
export type AutoAccept = Readonly<Record<string, boolean | undefined>>;

type Linked = Pick<Session, "id" | "parentID">;

/** Older releases filed a session's switch under its id alone. */
export const acceptKey = (sessionID: string, directory?: string): string =>
  directory ? `${base64Encode(directory)}/${sessionID}` : sessionID;

export const directoryAcceptKey = (directory: string): string => `${base64Encode(directory)}/*`;

const accepted = (autoAccept: AutoAccept, sessionID: string, directory?: string) =>
  autoAccept[acceptKey(sessionID, directory)] ??
  autoAccept[sessionID] ??
  (directory ? autoAccept[directoryAcceptKey(directory)] : undefined);

export const isDirectoryAutoAccepting = (autoAccept: AutoAccept, directory: string): boolean =>
  autoAccept[directoryAcceptKey(directory)] ?? false;

/** A session, its parent, the parent's parent and so on. */
function sessionLineage(sessions: readonly Linked[], sessionID: string): string[] {
  const parents = new Map(sessions.map(({ id, parentID }) => [id, parentID]));
  const lineage = new Set<string>();
  let current: string | undefined = sessionID;
  while (current && !lineage.has(current)) {
    lineage.add(current);
    current = parents.get(current);
  }
  return [...lineage];
}

/** The nearest switch decides. That of the folder holds for each session of its own, before parents. */
export function autoRespondsPermission(
  autoAccept: AutoAccept,
  sessions: readonly Linked[],
  permission: { readonly sessionID: string },
  directory?: string,
): boolean {
  for (const id of sessionLineage(sessions, permission.sessionID)) {
    const choice = accepted(autoAccept, id, directory);
    if (choice !== undefined) return choice;
  }
  return false;
}

/** Whether a rule of the agent's configuration can make it ask. */
function isNonAllowRule(rule: unknown): boolean {
  if (typeof rule === "string") return rule !== "" && rule !== "allow";
  return isRecord(rule) && Object.values(rule).some((action) => action !== "allow");
}

export const hasPermissionPromptRules = (permission: unknown): boolean =>
  isRecord(permission)
    ? Object.values(permission).some(isNonAllowRule)
    : isNonAllowRule(permission);

export function migratePermissions(stored: unknown): unknown {
  if (!isRecord(stored) || "autoAccept" in stored) return stored;
  return { ...stored, autoAccept: recordOf(stored.autoAcceptEdits) };
}
