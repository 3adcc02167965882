/*
 * Keeps one bundle for each listed server, under the key of its connection. A bundle is made when
 * someone first asks for it or when the effect finds its server in the list, and it is replaced
 * when the connection's address or login differs. Each lives in a reactive root of its own, so it
 * outlasts the screen that asked, and is disposed of when its server leaves the list or the
 * provider ends. The settings hold a separate choice of server, which falls back to the first in
 * the list.
 */
import { createEffect, createRoot, createSignal, getOwner, onCleanup, untrack } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { createSimpleContext } from "../../kit/context";
import { ServerConnection } from "../connections/connection";
import { useServer } from "../connections/context";
import { useServerHealth } from "../connections/health";
import { announceNews } from "./books-news";
import { createServerCtx, type ServerBundle } from "./server-bundle";

/** The bundles of all listed servers, and the one that the settings show. */
export const { provider: GlobalProvider, use: useGlobal } = createSimpleContext({
  name: "Global",
  init: () => {
    const server = useServer();
    const platform = usePlatform();
    const { t } = useLanguage();
    const owner = getOwner();
    const bundles = new Map<
      string,
      { bundle: ServerBundle; access: string; dispose: () => void }
    >();
    const [settingsKey, setSettingsKey] = createSignal<string>();

    function bundleOf(connection: ServerConnection): ServerBundle {
      const key = ServerConnection.key(connection);
      // The key of an http server is its URL alone, so a changed password shows only in this text.
      const access = JSON.stringify(connection.http);
      const known = bundles.get(key);
      if (known?.access === access) return known.bundle;
      // The server has another password by now.
      known?.dispose();
      // The provider's owner is passed along so that contexts are found from there, whoever asks
      // first. Disposal stays manual: a detached root doesn't end with that owner, hence the
      // cleanup below.
      return createRoot((dispose) => {
        const projects = server.projects.forServer(key);
        // This is asked again at each event, so a bundle made while another server was current
        // begins to announce once its own is. Only a plain false from the platform holds the news
        // back.
        const news = announceNews(() => {
          const current = untrack(() => server.current);
          const isOwn = current !== undefined && ServerConnection.key(current) === key;
          // While another window has its company open, these are news of that one.
          return isOwn && untrack(platform.dbReady) !== false;
        });
        const bundle = createServerCtx(connection, server.scope(key), projects, news, t);
        bundles.set(key, { bundle, access, dispose });
        return bundle;
      }, owner);
    }

    // What is read while a bundle is made must not become a dependency of the effect or screen
    // that asks for it.
    const createBundle = (connection: ServerConnection) => untrack(() => bundleOf(connection));

    createEffect(() => {
      const listed = new Set(server.list.map(ServerConnection.key));
      for (const connection of server.list) createBundle(connection);
      // Entries may be deleted from a map during its iteration; the remaining ones are still
      // visited.
      for (const [key, { dispose }] of bundles) {
        if (listed.has(key)) continue;
        bundles.delete(key);
        dispose();
      }
    });
    onCleanup(() => {
      for (const { dispose } of bundles.values()) dispose();
      bundles.clear();
    });

    const selected = () =>
      server.list.find((connection) => ServerConnection.key(connection) === settingsKey()) ??
      server.list[0];
    // Writes the fallback into the signal: when the chosen server leaves the list, the key becomes
    // that of the first one, or undefined if the list is empty.
    createEffect(() => {
      const connection = selected();
      setSettingsKey(connection && ServerConnection.key(connection));
    });

    return {
      servers: {
        list: () => server.list,
        health: useServerHealth(
          () => server.list,
          () => true,
        ),
      },
      settings: {
        server: {
          get key() {
            return settingsKey();
          },
          selected,
          set: setSettingsKey,
        },
      },
      createServerCtx: createBundle,
    };
  },
});
