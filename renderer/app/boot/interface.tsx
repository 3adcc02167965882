import { createMemoryHistory, MemoryRouter, Route } from "@solidjs/router";
import { createEffect, lazy, type ParentProps, Show, Suspense } from "solid-js";
import { CommandProvider, useCommand } from "../../foundation/commands/context";
import { SettingsProvider } from "../../foundation/settings/context";
import { ServerSDKProvider, ServerSyncProvider } from "../../sync/bundles/contexts";
import { GlobalProvider } from "../../sync/bundles/global";
import { GlobalSDKProvider, GlobalSyncProvider } from "../../sync/bundles/window-sync";
import { ServerProvider, useServer } from "../../sync/connections/context";
import { useTheme } from "../../theme/context";
import { ConnectionGate } from "../connection-gate/connection-gate";
import type { BootAnswers } from "./answers";
import { setMenuTrigger } from "./menu";

const HomeRoute = lazy(() => import("../../layout/start/home"));

/** Builds everything below anew when another server becomes the active one. */
export function ServerKey(props: ParentProps) {
  const server = useServer();
  return (
    <Show when={server.key} keyed>
      {(_key) => props.children}
    </Show>
  );
}

/** Services that the whole shell shares. */
export function AppShellProviders(props: ParentProps) {
  return (
    <SettingsProvider>
      <CommandProvider>{props.children}</CommandProvider>
    </SettingsProvider>
  );
}

/** Draws nothing: ties the window's menu and background to what the page shows. */
function Inner() {
  const command = useCommand();
  const theme = useTheme();
  setMenuTrigger((id) => command.trigger(id));
  createEffect(() => {
    theme.themeId();
    theme.mode();
    const style = getComputedStyle(document.documentElement);
    const background = style.getPropertyValue("--background-base").trim();
    if (background) void window.api.setBackgroundColor(background);
  });
  return null;
}

function RouterRoot(props: ParentProps) {
  return (
    <ServerSDKProvider>
      <ServerSyncProvider>
        <AppShellProviders>
          <Suspense fallback={<div class="app-loading" />}>
            <Inner />
            {props.children}
          </Suspense>
        </AppShellProviders>
      </ServerSyncProvider>
    </ServerSDKProvider>
  );
}

export function AppInterface(props: { answers: BootAnswers }) {
  // Fetched while the splash shows, so that nothing blank follows it.
  void HomeRoute.preload();
  return (
    <ServerProvider servers={props.answers.servers} defaultServer={props.answers.defaultServer}>
      <GlobalProvider>
        <ConnectionGate>
          <ServerKey>
            <GlobalSDKProvider>
              <GlobalSyncProvider>
                <MemoryRouter history={createMemoryHistory()} root={RouterRoot}>
                  <Route path="/" component={HomeRoute} />
                </MemoryRouter>
              </GlobalSyncProvider>
            </GlobalSDKProvider>
          </ServerKey>
        </ConnectionGate>
      </GlobalProvider>
    </ServerProvider>
  );
}
