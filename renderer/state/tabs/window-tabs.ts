import { isRecord } from "../../foundation/values";

/** One tab of the window's strip. */
export type WindowTab = SessionTab | DraftTab;

export interface SessionTab {
  readonly type: "session";
  /** Key of its agent server. */
  readonly server: string;
  /** The folder as routes have it. */
  readonly dirBase64: string;
  readonly sessionId: string;
}

/** A session that begins with its first message. */
export interface DraftTab {
  readonly type: "draft";
  readonly draftID: string;
  readonly server: string;
  readonly directory?: string;
}

const draftHref = (draftID: string) => `/new-session?draftId=${encodeURIComponent(draftID)}`;

export const tabHref = (tab: WindowTab): string =>
  tab.type === "draft" ? draftHref(tab.draftID) : `/${tab.dirBase64}/session/${tab.sessionId}`;

export const tabKey = (tab: WindowTab): string =>
  tab.type === "draft" ? `draft:${tab.draftID}` : `${tab.server}\n${tabHref(tab)}`;

/** Older releases knew one server only. */
export const migrateWindowTabs =
  (server: string) =>
  (stored: unknown): unknown =>
    Array.isArray(stored)
      ? stored.map((tab) => (isRecord(tab) && !("server" in tab) ? { ...tab, server } : tab))
      : stored;

export const isDraft =
  (draftID: string) =>
  (tab: WindowTab): tab is DraftTab =>
    tab.type === "draft" && tab.draftID === draftID;
