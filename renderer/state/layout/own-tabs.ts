import { isRecord } from "../../foundation/values";
import type { SessionTabs } from "../tabs/session-tabs";

const OWN_TABS = "tolvo.windowTabs";

/** For the next load of this window: other windows store their tabs in the same place. */
export const keepOwnTabs = (sessionKey: string, tabs: SessionTabs) =>
  sessionStorage.setItem(OWN_TABS, JSON.stringify({ [sessionKey]: tabs }));

/** The stored arrangement with the tabs that this window showed when it was loaded anew. */
export function withOwnTabs(stored: unknown): unknown {
  const kept = sessionStorage.getItem(OWN_TABS);
  sessionStorage.removeItem(OWN_TABS);
  if (!kept || !isRecord(stored)) return stored;
  const sessionTabs = isRecord(stored.sessionTabs) ? stored.sessionTabs : {};
  return { ...stored, sessionTabs: { ...sessionTabs, ...JSON.parse(kept) } };
}
