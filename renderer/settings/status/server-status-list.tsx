/*
 * Draws a button for each known server, in the order that `listServersByHealth` gives, and below
 * them a button that opens the dialog for managing servers. Health comes from the shared
 * `servers.health` record, and one lookup feeds the indicator, the row and the button's disabled
 * state. A click hands the row's connection to `switchServer`. The dialog is shown together with
 * `refresh` from the default-server hook, which also supplies the key for the default tag.
 */
import { For, lazy, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { TolvoTag } from "../../kit/tag/tag";
import { useGlobal } from "../../sync/bundles/global";
import { ServerConnection } from "../../sync/connections/connection";
import { useServer } from "../../sync/connections/context";
import { useDefaultServer } from "../servers/default-server";
import { listServersByHealth } from "../servers/order";
import { ServerHealthIndicator, ServerRow } from "../servers/server-row";
import { useSwitchServer } from "../servers/switch-server";

/**
 * The dialog's module is loaded when it is first rendered, so the list doesn't wait for it.
 */
const DialogSelectServer = lazy(() => import("../servers/select-server"));

/** The window's servers, to go to another one. */
export function ServerStatusList() {
  const dialog = useDialog();
  const server = useServer();
  const { servers } = useGlobal();
  const { t } = useLanguage();
  const { defaultKey, refresh } = useDefaultServer();
  const switchServer = useSwitchServer();
  // Undefined for a server that has no entry yet. The rows test for `=== false`, so such a server
  // stays clickable and only one known to be unhealthy is disabled.
  const healthOf = (connection: ServerConnection) =>
    servers.health[ServerConnection.key(connection)];

  // The default tag compares keys, while the check mark compares objects: it shows only if
  // `server.current` is the very connection in the list.
  return (
    <>
      <For each={listServersByHealth(servers.list(), server.key, servers.health)}>
        {(connection) => (
          <button
            type="button"
            class="status-row"
            disabled={healthOf(connection)?.healthy === false}
            onClick={() => switchServer(connection)}
          >
            <ServerHealthIndicator health={healthOf(connection)} />
            <ServerRow
              conn={connection}
              status={healthOf(connection)}
              dimmed={healthOf(connection)?.healthy === false}
              badge={
                ServerConnection.key(connection) === defaultKey() && (
                  <TolvoTag>{t("common.default")}</TolvoTag>
                )
              }
            >
              <Show when={connection === server.current}>
                <OutlineIcon name="check" />
              </Show>
            </ServerRow>
          </button>
        )}
      </For>
      <TolvoButton size="small" onClick={() => dialog.show(() => <DialogSelectServer />, refresh)}>
        {t("status.popover.action.manageServers")}
      </TolvoButton>
    </>
  );
}
