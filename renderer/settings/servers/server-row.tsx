import { type JSX, type ParentProps, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { createIsCut } from "../../kit/cut-name/is-cut";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { type ServerConnection, serverName } from "../../sync/connections/connection";
import type { ServerHealth } from "../../sync/connections/health";
import "./servers.css";

/** Green for a server that answers, red for one that doesn't, grey until it is known. */
export const ServerHealthIndicator = (props: { health: ServerHealth | undefined }) => (
  <span class="server-health" data-healthy={props.health?.healthy} />
);

const PASSWORD = "••••••••";

/** A server by its name; a hint tells the address that the name hides, or has no room for. */
export function ServerRow(
  props: ParentProps<{
    conn: ServerConnection;
    status: ServerHealth | undefined;
    /** Takes the place of the version. */
    badge?: JSX.Element;
    showCredentials?: boolean;
    dimmed?: boolean;
  }>,
) {
  const { t } = useLanguage();
  const version = () => (props.status?.version ? `v${props.status.version}` : "");
  const http = () => (props.conn.type === "http" ? props.conn.http : undefined);

  const isCut = createIsCut(
    () => name,
    () => serverName(props.conn),
  );
  const name = (<span class="server-row-name">{serverName(props.conn)}</span>) as HTMLElement;
  const row = (
    <div class="server-row" data-dimmed={props.dimmed ? "true" : undefined}>
      <div class="server-row-text">
        {name}
        <Show when={props.showCredentials && http()}>
          {(address) => (
            <span
              class="server-row-credentials"
              data-empty={address().username ? undefined : "true"}
            >
              {address().username ?? t("server.row.noUsername")} {address().password && PASSWORD}
            </span>
          )}
        </Show>
      </div>
      <Show when={props.badge} fallback={<span class="server-row-version">{version()}</span>}>
        {props.badge}
      </Show>
      {props.children}
    </div>
  );
  return (
    // Alone in its element: the row goes in and out of the hint's wrapper.
    <div class="server-row-hint">
      <Tooltip
        placement="top-start"
        inactive={!isCut() && !props.conn.displayName}
        value={`${serverName(props.conn, true)} ${version()}`.trim()}
      >
        {row}
      </Tooltip>
    </div>
  );
}
