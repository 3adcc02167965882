import { decode64 } from "../../foundation/base64";
import { SessionStateKey } from "../../foundation/storage/keys";
import { createPathHelpers, type PathHelpers } from "../files/paths";

/** The side-panel tabs of one session, or of a folder's new-session view. */
export interface SessionTabs {
  /** In display order, each once; "review" is never among them. */
  readonly all: readonly string[];
  /** May be a tab that isn't listed. */
  readonly active?: string;
  /** Open tabs that were active before, the latest at the end; never empty. */
  readonly history?: readonly string[];
}

const unique = (tabs: readonly string[]) => [...new Set(tabs)];

export function normalizeTolvoSessionTabHistory({
  all,
  active,
  history = [],
}: SessionTabs): string[] | undefined {
  const latestFirst = unique(history.toReversed());
  const kept = latestFirst.filter((tab) => tab && tab !== active && all.includes(tab)).reverse();
  return kept.length > 0 ? kept : undefined;
}

function withHistory(tabs: SessionTabs): SessionTabs {
  const history = normalizeTolvoSessionTabHistory(tabs);
  return { all: tabs.all, active: tabs.active, ...(history && { history }) };
}

export const nextTolvoSessionTabsForAll = (
  current: SessionTabs | undefined,
  all: readonly string[],
): SessionTabs => withHistory({ ...current, all });

export function nextTolvoSessionTabsForActive(
  current: SessionTabs | undefined,
  tab: string | undefined,
): SessionTabs {
  const { all, active, history = [] } = current ?? { all: [] };
  const left = tab !== undefined && active !== undefined && active !== tab;
  return withHistory({ all, active: tab, history: left ? [...history, active] : history });
}

export function nextTolvoSessionTabsForOpen(
  current: SessionTabs | undefined,
  tab: string,
): SessionTabs {
  const open = current?.all ?? [];
  const others = open.filter((other) => other !== tab);
  const all =
    tab === "review"
      ? others
      : tab === "context"
        ? [tab, ...others]
        : open.includes(tab)
          ? open
          : [...open, tab];
  return nextTolvoSessionTabsForActive({ ...current, all }, tab);
}

export function nextTolvoSessionTabsForClose(current: SessionTabs, tab: string): SessionTabs {
  const { all, active, history } = current;
  const remaining = tab === "review" ? all : all.filter((other) => other !== tab);
  if (tab !== active) return withHistory({ all: remaining, active, history });

  const before = normalizeTolvoSessionTabHistory({ all: remaining, active: tab, history });
  const place = all.indexOf(tab);
  const neighbour = place < 0 ? remaining[0] : (all[place - 1] ?? all[place + 1]);
  return withHistory({ all: remaining, active: before?.at(-1) ?? neighbour, history: before });
}

/** What a tab shows has moved; it may be open at its new place too. */
export function renameTab(
  { all, active, history }: SessionTabs,
  tab: string,
  next: string,
): SessionTabs {
  const renamed = (other: string) => (other === tab ? next : other);
  return withHistory({
    all: unique(all.map(renamed)),
    active: active && renamed(active),
    history: history?.map(renamed),
  });
}

/** Marks the tab of a view's source, beside the tab that draws the view. */
export const CODE_MODE = "?mode=code";

/** Gives each file one tab, whether it was named by its whole path or below the session's folder. */
export function canonicalTab({ tab: tabOf }: Pick<PathHelpers, "tab">, tab: string): string {
  // Pieces without a file of their own.
  if (tab.startsWith("file://internal://")) return tab.replace("file://", "doc://");
  if (!tab.startsWith("file://")) return tab;
  return tabOf(tab) + (tab.endsWith(CODE_MODE) ? CODE_MODE : "");
}

export function tabNormalizer(sessionKey: string): (tab: string) => string {
  const [segment] = SessionStateKey.route(sessionKey).split("/");
  const directory = decode64(segment);
  if (!directory) return (tab) => tab;
  const files = createPathHelpers(() => directory);
  return (tab) => canonicalTab(files, tab);
}

export function normalizeStoredSessionTabs(sessionKey: string, tabs: SessionTabs): SessionTabs {
  const normalize = tabNormalizer(sessionKey);
  return withHistory({
    all: unique(tabs.all.map(normalize)),
    active: tabs.active === undefined ? undefined : normalize(tabs.active),
    history: tabs.history?.map(normalize),
  });
}
