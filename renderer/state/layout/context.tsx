/*
 * Keeps one reactive record of how the window is arranged and hands it to the interface as a
 * single object. The record is read from storage, migrated and put in a store that the panels, the
 * sessions and the hand-off share. The router's location gives the route, and the route gives the
 * session key, the tabs shown and the usage screen that the platform is told. As the page hides,
 * the shown tabs are also put aside, and the migration of the next load lays them over the stored
 * ones.
 */
import { useLocation } from "@solidjs/router";
import { createEffect, createMemo, onCleanup } from "solid-js";
import { createStore } from "solid-js/store";
import { usePlatform } from "../../foundation/platform/context";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import { createSimpleContext } from "../../kit/context";
import { useServer } from "../../sync/connections/context";
import { keepOwnTabs, withOwnTabs } from "./own-tabs";
import { createPanels } from "./panels";
import { createProjects } from "./projects";
import { defaultLayout, type LayoutRecord, migrateLayout } from "./record";
import { currentRoute, tolvoSessionStateKeyFromRoute } from "./route";
import { createSessions } from "./sessions";
import { tolvoUsageScreenFromRoute } from "./usage-screen";

/** The arrangement of the window, and how each session was left. */
export const { provider: LayoutProvider, use: useLayout } = createSimpleContext({
  name: "Layout",
  gate: false,
  init: () => {
    const platform = usePlatform();
    const server = useServer();
    const location = useLocation();
    const scope = server.scope();
    const [layout, setLayout, , ready] = persisted(
      {
        ...Persist.serverGlobal(scope, "layout", ["layout.v6"]),
        // The window's own tabs are laid on after the migration, so that for the same session key
        // they replace what another window stored last.
        migrate: (stored) => withOwnTabs(migrateLayout(stored)),
      },
      createStore<LayoutRecord>(defaultLayout()),
    );

    const route = createMemo(() => {
      const shown = currentRoute(location.pathname, location.search);
      return shown.type === "home" ? shown : { ...shown, server: server.key };
    });

    const shownKey = createMemo(() => tolvoSessionStateKeyFromRoute(route(), scope));
    const shownTabs = () => layout.sessionTabs[shownKey() ?? ""];
    const usageScreen = createMemo(() => tolvoUsageScreenFromRoute(route(), shownTabs()?.active));
    const leave = () => {
      // A route without a session key, such as home or a draft, leaves nothing behind, and neither
      // does a session that has no tabs yet.
      const [key, tabs] = [shownKey(), shownTabs()];
      if (key && tabs) keepOwnTabs(key, tabs);
    };
    window.addEventListener("pagehide", leave);
    onCleanup(() => window.removeEventListener("pagehide", leave));
    createEffect(() => platform.recordUsageScreen?.(usageScreen()));

    return {
      ready,
      route,
      ...createPanels(layout, setLayout),
      ...createSessions(layout, setLayout, ready),
      projects: createProjects(),
      /** Lets the tabs of a new-session view follow into the session that it becomes. */
      handoff: {
        tabs: () => layout.handoff.tabs,
        setTabs: (dir: string, id: string) =>
          setLayout("handoff", "tabs", { scope, dir, id, at: Date.now() }),
        clearTabs: () => setLayout("handoff", "tabs", undefined),
      },
    };
  },
});
