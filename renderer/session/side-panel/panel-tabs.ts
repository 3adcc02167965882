import { createMemo } from "solid-js";
import { useDatabase } from "../../data/context";
import { parseInventory } from "../../data/workflow/inventory";
import { useFile } from "../../state/files/context";
import { canonicalTab } from "../../state/tabs/session-tabs";
import { createSessionTabs } from "../../state/tabs/side-panel-tabs";
import type { Panes } from "../panes";
import type { ShownSession } from "../shown-session";
import { faceOfTab } from "./tab-face";

/** The side panel's tabs as they are shown. */
export function createPanelTabs(shown: ShownSession, panes: Panes) {
  const file = useFile();
  const database = useDatabase();
  const derived = createSessionTabs({
    tabs: shown.tabs,
    pathFromTab: file.pathFromTab,
    normalizeTab: (tab) => canonicalTab(file, tab),
    review: panes.isWide,
    // The work on the company can always be looked at.
    hasReview: () => true,
  });

  const inventoryOf = (periodId: string) => {
    const inventory = database.workflowDataForPeriod(periodId)?.inventory;
    return inventory && Object.keys(inventory).length > 0 ? parseInventory(inventory) : null;
  };
  const faceOf = (tab: string) => faceOfTab(tab, { pathOf: file.pathFromTab, inventoryOf });

  return {
    ...derived,
    faceOf,
    /** A sub-agent's session shows its own work alone. */
    shownTab: createMemo(() => (shown.isChild() ? "review" : derived.activeTab())),
    /** Those that have a place in the strip. */
    listed: createMemo(() => derived.openedTabs().filter((tab) => faceOf(tab) !== undefined)),
  };
}

export type PanelTabs = ReturnType<typeof createPanelTabs>;
