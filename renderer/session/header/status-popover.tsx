/*
 * Gathers the health of the agent server, an MCP server and the database into one dot on a button,
 * with the separate states in its popover. Health has three values, and the unknown one is kept
 * apart from failure throughout, so a service that hasn't reported yet raises no alarm. When
 * something is down, a button offers to reconnect.
 */
import { Show } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { Popover } from "../../kit/popover/popover";
import { createReconnection } from "../../layout/company-route/closed-books";
import { useSync } from "../../sync/bundles/contexts";
import { useGlobal } from "../../sync/bundles/global";
import { useServer } from "../../sync/connections/context";

/** Undefined while it isn't known. */
type Health = boolean | undefined;

/** The services that a session needs, and a way to bring the company's database back. */
export function StatusPopover() {
  const platform = usePlatform();
  const server = useServer();
  const global = useGlobal();
  const { data } = useSync();
  const { isReconnecting, reconnect } = createReconnection();

  // Undefined as long as there is no health entry for the current server.
  const agent = (): Health => global.servers.health[server.key]?.healthy;
  const tools = (): Health => {
    const status = data.mcp["vor-evovuz"]?.status;
    // Absent or disabled is no failure, so both read as unknown; any other status than "connected"
    // counts as down.
    return !status || status === "disabled" ? undefined : status === "connected";
  };
  // Looks for false itself, so undefined doesn't count as down.
  const isDown = () => [agent(), tools(), platform.dbReady()].includes(false);
  const summary = (): Health => {
    if (isDown()) return false;
    // The tools aren't needed here: agent true, database true and tools unknown give true. With
    // the agent still unknown the whole is unknown too.
    return agent() && platform.dbReady() ? true : undefined;
  };

  return (
    <Popover
      placement="bottom-end"
      class="service-status"
      triggerAs={TolvoButton}
      triggerProps={{ variant: "ghost", size: "small" }}
      trigger={
        <>
          <Dot status={summary()} />
          Status
        </>
      }
    >
      <Service name="Agent" status={agent()} />
      <Service name="MCP Tolvo" status={tools()} isOptional />
      <Service name="PostgreSQL" status={platform.dbReady()} isOptional />
      <Show when={platform.dbError()}>
        <p data-slot="service-error">{platform.dbError()}</p>
      </Show>
      <Show when={isDown() || isReconnecting()}>
        <TolvoButton variant="primary" size="small" disabled={isReconnecting()} onClick={reconnect}>
          {isReconnecting() ? "Reconnexion..." : "Reconnecter"}
        </TolvoButton>
      </Show>
    </Popover>
  );
}

/**
 * "inactif" is written for an optional service of unknown state; a failed one is told by its dot
 * alone.
 */
function Service(props: { name: string; status: Health; isOptional?: boolean }) {
  return (
    <div data-slot="service">
      <Dot status={props.status} />
      {props.name}
      <Show when={props.isOptional && props.status === undefined}>
        <span data-slot="service-state">inactif</span>
      </Show>
    </div>
  );
}

/**
 * An undefined status leaves the attribute off, which keeps unknown distinct from "false" for
 * styling. Hidden from assistive tools, as it carries no text.
 */
const Dot = (props: { status: Health }) => (
  <span data-slot="service-dot" data-status={props.status} aria-hidden="true" />
);
