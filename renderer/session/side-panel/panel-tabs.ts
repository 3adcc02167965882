import { type Accessor, batch, createSignal, untrack } from "solid-js";
import { useFile } from "../../state/files/context";
import { canonicalTab } from "../../state/tabs/session-tabs";
import { createSessionTabs } from "../../state/tabs/side-panel-tabs";
import type { Panes } from "../panes";
import type { ShownSession } from "../shown-session";

/** A tab as long as it is open. */
export interface OpenTab {
  /** Another one once what it shows is filed elsewhere: its screen stays. */
  readonly id: Accessor<string>;
  readonly rename: (id: string) => void;
  readonly close: () => void;
}

/** The side panel's tabs as they are shown. */
export function createPanelTabs(shown: ShownSession, panes: Panes) {
  const file = useFile();
  const derived = createSessionTabs({
    tabs: shown.tabs,
    pathFromTab: file.pathFromTab,
    normalizeTab: (tab) => canonicalTab(file, tab),
    review: panes.isWide,
    // The work on the company can always be looked at.
    hasReview: () => true,
  });

  const open = new Map<string, OpenTab>();
  function make(first: string): OpenTab {
    const [id, setId] = createSignal(first);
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
    };
    open.set(first, tab);
    return tab;
  }

  return { ...derived, tabOf: (id: string) => open.get(id) ?? make(id) };
}

export type PanelTabs = ReturnType<typeof createPanelTabs>;
