import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import { isAccountingTab } from "../../data/tabs";
import { useFile } from "../../state/files/context";
import { canonicalTab } from "../../state/tabs/session-tabs";
import { createSessionTabs } from "../../state/tabs/side-panel-tabs";
import type { ShownSession } from "../shown-session";

/** What decides on the room that a tab needs. */
export type TabContent = "piece" | "table";

/** A tab as long as it is open. */
export interface OpenTab {
  /** Holds the path of its file: when that is filed elsewhere, the id changes and the screen stays. */
  readonly id: Accessor<string>;
  readonly rename: (id: string) => void;
  readonly close: () => void;
  readonly content: Accessor<TabContent>;
  readonly setContent: (content: TabContent) => void;
  /** The conversation gives way to it. */
  readonly isWhole: Accessor<boolean>;
  readonly setWhole: (isWhole: boolean) => void;
}

/** The side panel's tabs as they are shown. */
export function createPanelTabs(shown: ShownSession) {
  const file = useFile();
  const isKnown = (tab: string) =>
    tab === "context" || Boolean(file.pathFromTab(tab)) || isAccountingTab(tab);
  const derived = createSessionTabs({
    tabs: () => ({ active: shown.tabs().active, all: () => shown.tabs().all().filter(isKnown) }),
    pathFromTab: file.pathFromTab,
    normalizeTab: (tab) => canonicalTab(file, tab),
    review: () => true,
    // The work on the company can always be looked at.
    hasReview: () => true,
  });

  const open = new Map<string, OpenTab>();
  function make(first: string): OpenTab {
    const [id, setId] = createSignal(first);
    const [content, setContent] = createSignal<TabContent>("table");
    const [isWhole, setWhole] = createSignal(false);
    const tab: OpenTab = {
      id,
      rename(next) {
        const before = untrack(id);
        if (next === before) return;
        batch(() => {
          // Where it is open already, that tab is shown in place of this one.
          if (!shown.tabs().all().includes(next)) {
            open.delete(before);
            open.set(next, tab);
            setId(next);
          }
          shown.tabs().rename(before, next);
        });
      },
      close: () => shown.tabs().close(id()),
      content,
      setContent,
      isWhole,
      setWhole,
    };
    open.set(first, tab);
    return tab;
  }

  const tabOf = (id: string) => open.get(id) ?? make(id);
  const active = createMemo(() => {
    const id = derived.activeFileTab();
    return id === undefined ? undefined : tabOf(id);
  });
  return {
    ...derived,
    tabOf,
    activeContent: (): TabContent => active()?.content() ?? "table",
    isActiveWhole: () => active()?.isWhole() ?? false,
    /** With the conversation again. */
    shareRoom: () => active()?.setWhole(false),
  };
}

export type PanelTabs = ReturnType<typeof createPanelTabs>;
