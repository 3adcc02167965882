import { QueryClient, QueryClientProvider } from "@tanstack/solid-query";
import type { ParentProps } from "solid-js";
import { render } from "solid-js/web";
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { LanguageProvider } from "../../foundation/language/context";
import { PlatformProvider } from "../../foundation/platform/context";
import { pagePlatform } from "../../foundation/testing/page-platform";
import {
  SDKProvider,
  ServerSDKProvider,
  ServerSyncProvider,
  useSDK,
  useServerSync,
  useSync,
} from "../bundles/contexts";
import { GlobalProvider } from "../bundles/global";
import type { ServerAddress } from "../connections/connection";
import { ServerProvider } from "../connections/context";
import type { SyncRoot } from "../root/sync-root";
import type { DirectorySync } from "../sessions/directory-sync";

/** What the screens of a folder stand on. */
export function Providers(props: ParentProps<{ server: ServerAddress; directory: string }>) {
  return (
    <PlatformProvider value={pagePlatform}>
      <LanguageProvider locale="fr">
        <QueryClientProvider client={new QueryClient()}>
          <ServerProvider
            defaultServer={props.server.url}
            servers={[{ type: "http", http: props.server }]}
          >
            <GlobalProvider>
              <ServerSDKProvider>
                <ServerSyncProvider>
                  <SDKProvider directory={props.directory}>{props.children}</SDKProvider>
                </ServerSyncProvider>
              </ServerSDKProvider>
            </GlobalProvider>
          </ServerProvider>
        </QueryClientProvider>
      </LanguageProvider>
    </PlatformProvider>
  );
}

export interface TestWindow {
  /** What the screens of the folder read. */
  readonly sync: DirectorySync;
  /** What they read of the whole server. */
  readonly root: SyncRoot;
  readonly client: FerrolinClient<true>;
  close(): void;
}

let windows = 0;

/** A window's whole sync tree over a real server, without screens. */
export async function openWindow(
  { url, ...access }: ServerAddress,
  directory: string,
): Promise<TestWindow> {
  // An address of its own: what a page keeps for a server would be shared by all windows here.
  const server = { ...access, url: `${url}/${++windows}` };
  const host = document.createElement("div");
  let close = () => {};
  const screen = await new Promise<Omit<TestWindow, "close">>((resolve) => {
    const Screen = () => {
      resolve({
        sync: useSync(),
        root: useServerSync(),
        client: useSDK().client,
      });
      return null;
    };
    close = render(
      () => (
        <Providers server={server} directory={directory}>
          <Screen />
        </Providers>
      ),
      host,
    );
  });
  return { ...screen, close };
}
