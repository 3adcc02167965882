/*
 * Stacks what a window needs once the boot answers are in: servers, global state, the connection
 * gate, then the routes. The order counts, because `ServerKey` reads the contexts of both the
 * server and the global provider. Everything from the router down belongs to one server's bundle
 * and is disposed with it.
 */
import { createMemoryHistory, MemoryRouter } from "@solidjs/router";
import { createEffect, createMemo, type ParentProps, Show, Suspense } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { GlobalProvider, useGlobal } from "../../sync/bundles/global";
import { ServerProvider, useServer } from "../../sync/connections/context";
import { useTheme } from "../../theme/context";
import { ConnectionGate } from "../connection-gate/connection-gate";
import { AppShellProviders } from "../providers";
import { preloadStart, routes } from "../routes";
import type { BootAnswers } from "./answers";
import { setMenuTrigger } from "./menu";

/** Builds everything below anew when another server becomes the active one, or is reached otherwise. */
function ServerKey(props: ParentProps) {
  const server = useServer();
  const { createServerCtx } = useGlobal();
  // The keyed `Show` below compares the bundle itself: another object disposes the children and
  // builds them again, and without a current server nothing is drawn.
  const bundle = createMemo(() => server.current && createServerCtx(server.current));
  return (
    <Show when={bundle()} keyed>
      {(_bundle) => props.children}
    </Show>
  );
}

/** Draws nothing: ties the window's menu and background to what the page shows. */
function Inner() {
  const command = useCommand();
  const theme = useTheme();
  // The menu keeps a single trigger, so a shell that is built anew replaces the one of the shell
  // before it.
  setMenuTrigger((id) => command.trigger(id));
  createEffect(() => {
    // Both reads serve only to subscribe. Computed styles are not reactive, so without them the
    // effect would not run again when the theme changes.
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
    <AppShellProviders>
      <Suspense fallback={<div class="app-loading" />}>
        <Inner />
        {props.children}
      </Suspense>
    </AppShellProviders>
  );
}

/** The window once the desktop has answered: its servers, then the gate, then the routes. */
export function AppInterface(props: { answers: BootAnswers }) {
  preloadStart();
  // The history is created inside `ServerKey`: a rebuild for another server starts with a fresh
  // one and forgets the route that was open.
  return (
    <ServerProvider servers={props.answers.servers} defaultServer={props.answers.defaultServer}>
      <GlobalProvider>
        <ConnectionGate>
          <ServerKey>
            <MemoryRouter history={createMemoryHistory()} root={RouterRoot}>
              {routes}
            </MemoryRouter>
          </ServerKey>
        </ConnectionGate>
      </GlobalProvider>
    </ServerProvider>
  );
}
